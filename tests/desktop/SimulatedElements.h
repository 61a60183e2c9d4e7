// What stands in the windows of the simulated desktop, and how it reacts. Elements that are given no place stand below
// one another in their window, in reading order; what does not fit needs scrolling.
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
        // The app says that it took the text, and shows the old one.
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

    // For a text that is set. What is typed or pasted always lands.
    Writing writing = Writing::lands;
    // What the app makes of a new text, however it came: a number with its points, a shorter one.
    std::function<QString(QString)> alters;
    // After a press or a click.
    std::function<void()> onPress;
    bool canBePressed = true;
    bool takesFocus = true;
    // A menu that does not open: its entries are told only to who asks for them.
    bool staysClosed = false;
    // A key while it has the keyboard; true when the app has done something of its own with it.
    std::function<bool(QKeyCombination)> onKey;

    // Given by the desktop: another one after each redraw.
    int id = 0;
    bool isAllSelected = false;
    bool isCaretAtStart = false;

    void write(const QString& text) { value = alters ? alters(text) : text; }
};

} // namespace orvane
