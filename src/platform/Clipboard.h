// What the person copied last, and where "Copy" puts things. Main thread.
#pragma once

#include "base/Task.h"

#include <map>
#include <optional>

namespace orvane {

// The same thing in every form that its owner offers: "text/plain" in UTF-8, "text/html", "image/png".
using ClipboardForms = std::map<QString, QByteArray>;

// A text that lies there for a moment only: programs that keep a history leave it out.
inline ClipboardForms passingText(const QString& text) {
    return {{"text/plain", text.toUtf8()}, {"x-kde-passwordManagerHint", "secret"}};
}

class Clipboard {
public:
    virtual ~Clipboard() = default;

    // The plain text; empty when there is none. The app that owns it is asked, so this waits, a second at
    // most.
    virtual Task<QString> text() = 0;
    virtual void setText(const QString& text) = 0;

    // All forms, so that they can be put back after something else lay there for a moment. Nothing when they cannot all be
    // had: there is too much, or their owner takes too long.
    virtual Task<std::optional<ClipboardForms>> forms() = 0;
    // None clears it.
    virtual void setForms(const ClipboardForms& forms) = 0;
    // Rises whenever anybody puts something there, Orvane too.
    virtual int changeCount() const = 0;
};

} // namespace orvane
