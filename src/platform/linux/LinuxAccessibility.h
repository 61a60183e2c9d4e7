// Other apps' windows over AT-SPI, the accessibility service of Linux desktops. Whole windows are read on one worker,
// single elements on another: a large window holds up no click.
#pragma once

#include "base/Worker.h"
#include "platform/Accessibility.h"
#include "platform/linux/LinuxDisplays.h"

namespace orvane {

class LinuxAccessibility : public Accessibility {
public:
    LinuxAccessibility(const XServer& server, const LinuxDisplays& displays);
    ~LinuxAccessibility() override;

    void switchOn() override;
    Task<std::vector<ElementHandle>> windows(int pid) override;
    Task<std::vector<quint64>> windowIds(ElementHandle window) override;
    Task<std::optional<ElementHandle>> focused(int pid) override;
    Task<std::optional<QUrl>> page(ElementHandle window) override;
    Task<ElementTree> tree(ElementHandle root, ElementTree::Limits limits, std::stop_token stop) override;
    Task<std::optional<ElementFacts>> read(ElementHandle element) override;
    Task<std::optional<ElementHandle>> parent(ElementHandle element) override;
    Task<std::vector<Choice>> choices(ElementHandle list) override;
    Task<bool> press(ElementHandle element, std::stop_token stop) override;
    Task<bool> focus(ElementHandle element, std::stop_token stop) override;
    Task<bool> setText(ElementHandle field, QString text, std::stop_token stop) override;
    Task<bool> insertText(ElementHandle field, QString text, std::stop_token stop) override;

private:
    class Bus;

    bool m_isOn = false;
    std::unique_ptr<Bus> m_bus;
    Worker m_single{"elements"};
    Worker m_whole{"windows"};
};

} // namespace orvane
