// The clipboard of the X server. Qt writes it, and serves it as long as Orvane runs. We read it ourselves, because Qt would block
// the main thread while another app thinks.
#pragma once

#include "base/Worker.h"
#include "platform/Clipboard.h"
#include "platform/linux/XServer.h"

namespace orvane {

class LinuxClipboard : public Clipboard {
public:
    Task<QString> text() override;
    void setText(const QString& text) override;
    Task<std::optional<ClipboardForms>> forms() override;
    void setForms(const ClipboardForms& forms) override;
    int changeCount() const override;

private:
    // A connection of its own, which only reports changes.
    const XServer m_changes;
    mutable bool m_isCounting = false;
    mutable int m_count = 0;
    Worker m_worker{"clipboard"};
};

} // namespace orvane
