// The elements in the windows of the simulated desktop, and how they react. Elements without a place are stacked in their
// window, in reading order. Those that do not fit need scrolling.
//
//     mail.window().elements = {{.role = Role::textArea, .title = "Message"},
//                               {.role = Role::button, .title = "Send", .onPress = [&] { sent = true; }}};
//     …
//     EXPECT_EQ(mail["Message"].value, "Hello");
#pragma once

#include "platform/Accessibility.h"

#include <list>

namespace orvane {

struct SimulatedElement {
    enum class Writing {
        lands,
        // The app accepts the text but shows the old one.
        ignored,
        refused,
    };

    Role role = Role::group;
    QString title;
    std::optional<QString> value;
    std::list<SimulatedElement> children;
    Subrole subrole = Subrole::none;
    QString description;
    QString placeholder;
    QString identifier;
    std::optional<QRectF> frame;
    bool enabled = true;
    bool isDefault = false;
    std::optional<QUrl> address;
    bool selected = false;

    // For texts that are set. Typed and pasted texts always land.
    Writing writing = Writing::lands;
    // How the app changes any new text: it formats a number or shortens the text.
    std::function<QString(QString)> alters;
    // Called after a press or a click.
    std::function<void()> onPress;
    bool canBePressed = true;
    bool takesFocus = true;
    // Called when it gets the keyboard.
    std::function<void()> onFocus;
    // A menu that does not open. Its entries are only listed on request.
    bool staysClosed = false;
    // Called for a key while it has the keyboard. True when the app handled the key itself.
    std::function<bool(QKeyCombination)> onKey;

    // Set by the desktop, and changed by each redraw.
    int id = 0;
    bool isAllSelected = false;
    bool isCaretAtStart = false;

    void write(const QString& text) { value = alters ? alters(text) : text; }
};

} // namespace orvane
