// Qt's keys as the X server numbers them.
#pragma once

#include "platform/linux/XServer.h"

#include <QKeyCombination>

namespace orvane::XKeys {

uint16_t modifiers(Qt::KeyboardModifiers modifiers);
// The symbol on a key: a lower-case letter, Return, F1. 0 for a key that is not known here.
xcb_keysym_t symbol(Qt::Key key);
// The symbol that types this character.
xcb_keysym_t symbol(char32_t character);
// The key that has the symbol; 0 if the keyboard has none.
xcb_keycode_t keycode(const XServer& server, xcb_keysym_t symbol);
// The key that types a symbol in one of the person's layouts, and whether it needs Shift. Nothing if there is none.
struct Stroke {
    xcb_keycode_t key;
    bool withShift;
};
std::optional<Stroke> stroke(const XServer& server, xcb_keysym_t symbol, int layout);
inline xcb_keycode_t keycode(const XServer& server, Qt::Key key) { return keycode(server, symbol(key)); }

} // namespace orvane::XKeys
