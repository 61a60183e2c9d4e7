// The clipboard of the X server. Written through Qt, which answers for it as long as Orvane runs; read by
// ourselves, since Qt would hold up the main thread while another app thinks.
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
    // A connection of its own on which the changes are told.
    const XServer m_changes;
    mutable bool m_isCounting = false;
    mutable int m_count = 0;
    Worker m_worker{"clipboard"};
};

} // namespace orvane
