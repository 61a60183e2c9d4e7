// A live handle on one element of another app's window. A snapshot tells what it was; this asks the app what it is now.
//
//     auto now = co_await element.node.read();
//     if (!now) co_return ToolResult::failed("Element 3 is gone from the window.");
//     bool pressed = co_await element.node.press(scope.stop);
#pragma once

#include "platform/Accessibility.h"

namespace orvane {

class UINode {
public:
    UINode(Accessibility& port, ElementHandle handle) : m_port(&port), m_handle(std::move(handle)) {}

    // Nothing once the element has gone.
    Task<std::optional<ElementFacts>> read() const { return m_port->read(m_handle); }

    Task<bool> press(std::stop_token stop) const { return m_port->press(m_handle, std::move(stop)); }
    Task<bool> focus(std::stop_token stop) const { return m_port->focus(m_handle, std::move(stop)); }
    Task<bool> setValue(QString text, std::stop_token stop) const {
        return m_port->setText(m_handle, std::move(text), std::move(stop));
    }

    const ElementHandle& handle() const { return m_handle; }
    bool operator==(const UINode& other) const { return m_handle == other.m_handle; }

private:
    Accessibility* m_port;
    ElementHandle m_handle;
};

} // namespace orvane
