#pragma once

#include "base/Task.h"

#include <map>
#include <optional>

namespace orvane {

// The same content in every format that its owner offers: "text/plain" in UTF-8, "text/html", "image/png".
using ClipboardForms = std::map<QString, QByteArray>;

// A text that is on the clipboard only briefly: clipboard managers leave it out of their history.
inline ClipboardForms passingText(const QString& text) {
    return {{"text/plain", text.toUtf8()}, {"x-kde-passwordManagerHint", "secret"}};
}

class Clipboard {
public:
    virtual ~Clipboard() = default;

    // The plain text; empty when there is none. Asks the app that owns it, so this takes up to a second.
    virtual Task<QString> text() = 0;
    virtual void setText(const QString& text) = 0;

    // All formats, to restore them after the clipboard was used briefly. Nothing when some are missing: the content is too
    // large, or its owner too slow.
    virtual Task<std::optional<ClipboardForms>> forms() = 0;
    // An empty map clears the clipboard.
    virtual void setForms(const ClipboardForms& forms) = 0;
    // Rises with every change, Orvane's own included.
    virtual int changeCount() const = 0;
};

} // namespace orvane
