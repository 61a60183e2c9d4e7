// Qt's keys as the X server numbers them.
#pragma once

#include "platform/linux/XServer.h"

#include <QKeyCombination>

namespace orvane::XKeys {

uint16_t modifiers(Qt::KeyboardModifiers modifiers);
// What stands on a key: a letter in its small form, Return, F1. 0 for one that has no name here.
xcb_keysym_t symbol(Qt::Key key);
// What types this character.
xcb_keysym_t symbol(char32_t character);
// The key on which the symbol stands; 0 when the keyboard has none.
xcb_keycode_t keycode(const XServer& server, xcb_keysym_t symbol);
// The same in one of the person's layouts, with Shift where it needs that. Nothing where it stands on none of these.
struct Stroke {
    xcb_keycode_t key;
    bool withShift;
};
std::optional<Stroke> stroke(const XServer& server, xcb_keysym_t symbol, int layout);
inline xcb_keycode_t keycode(const XServer& server, Qt::Key key) { return keycode(server, symbol(key)); }

} // namespace orvane::XKeys
