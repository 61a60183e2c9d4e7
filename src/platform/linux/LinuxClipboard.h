// The clipboard of the X server. Written through Qt, which answers for it as long as Orvane runs; read by
// ourselves, since Qt would hold up the main thread while another app thinks.
#pragma once

#include "base/Worker.h"
#include "platform/Clipboard.h"

namespace orvane {

class LinuxClipboard : public Clipboard {
public:
    Task<QString> text() override;
    void setText(const QString& text) override;

private:
    Worker m_worker{"clipboard"};
};

} // namespace orvane
