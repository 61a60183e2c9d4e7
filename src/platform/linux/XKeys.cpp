/*
 * Translates Qt's keys and modifiers and single characters into the symbols and masks of X, and
 * finds the key on the current keyboard that produces a symbol. A symbol of 0 means that there is
 * none, and the searches then find nothing.
 */
#include "platform/linux/XKeys.h"

#include <map>

#include <xcb/xcb_keysyms.h>

namespace orvane {

uint16_t XKeys::modifiers(Qt::KeyboardModifiers modifiers) {
    uint16_t mask = 0;
    if (modifiers & Qt::ShiftModifier) mask |= XCB_MOD_MASK_SHIFT;
    if (modifiers & Qt::ControlModifier) mask |= XCB_MOD_MASK_CONTROL;
    if (modifiers & Qt::AltModifier) mask |= XCB_MOD_MASK_1;
    if (modifiers & Qt::MetaModifier) mask |= XCB_MOD_MASK_4;
    return mask;
}

xcb_keysym_t XKeys::symbol(Qt::Key key) {
    static const std::map<Qt::Key, xcb_keysym_t> named{
        {Qt::Key_Return, 0xFF0D},      {Qt::Key_Enter, 0xFF0D},     {Qt::Key_Tab, 0xFF09},
        {Qt::Key_Escape, 0xFF1B},      {Qt::Key_Backspace, 0xFF08}, {Qt::Key_Delete, 0xFFFF},
        {Qt::Key_Home, 0xFF50},        {Qt::Key_Left, 0xFF51},      {Qt::Key_Up, 0xFF52},
        {Qt::Key_Right, 0xFF53},       {Qt::Key_Down, 0xFF54},      {Qt::Key_PageUp, 0xFF55},
        {Qt::Key_PageDown, 0xFF56},    {Qt::Key_End, 0xFF57},       {Qt::Key_Shift, 0xFFE1},
        {Qt::Key_Control, 0xFFE3},     {Qt::Key_Alt, 0xFFE9},       {Qt::Key_Meta, 0xFFEB},
        {Qt::Key_MicMute, 0x1008FFB2},
    };
    if (auto found = named.find(key); found != named.end()) return found->second;
    constexpr xcb_keysym_t f1 = 0xFFBE;
    // F5 gives 0xFFBE + 4 = 0xFFC2.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F35) return f1 + (key - Qt::Key_F1);
    // Qt names letter keys by their capitals, but X lists the small letter for a key without
    // Shift: Key_A, 0x41, gives 0x61.
    return key < 0x80 ? QChar(char16_t(key)).toLower().unicode() : 0;
}

xcb_keysym_t XKeys::symbol(char32_t character) {
    if (character == '\n') return symbol(Qt::Key_Return);
    if (character == '\t') return symbol(Qt::Key_Tab);
    bool isLatin = (character >= 0x20 && character < 0x7F) || (character >= 0xA0 && character < 0x100);
    // Latin-1 characters are their own symbols. Others get the prefix for Unicode: the euro sign,
    // 0x20AC, gives 0x010020AC.
    return isLatin ? character : 0x01000000 | character;
}

xcb_keycode_t XKeys::keycode(const XServer& server, xcb_keysym_t symbol) {
    if (symbol == 0 || !server.isConnected()) return 0;
    auto* symbols = xcb_key_symbols_alloc(server.connection());
    std::unique_ptr<xcb_keycode_t, FreeReply> codes(xcb_key_symbols_get_keycode(symbols, symbol));
    xcb_key_symbols_free(symbols);
    // Several keys may give the symbol, and the first is taken. 0 is no valid key code.
    return codes ? *codes : xcb_keycode_t(0);
}

std::optional<XKeys::Stroke> XKeys::stroke(const XServer& server, xcb_keysym_t symbol, int layout) {
    if (symbol == 0 || !server.isConnected()) return {};
    auto* symbols = xcb_key_symbols_alloc(server.connection());
    const auto* setup = xcb_get_setup(server.connection());
    std::optional<Stroke> found;
    // An int, because an 8-bit key code would wrap round after 255 and the loop might not end.
    for (int key = setup->min_keycode; key <= setup->max_keycode && !found; ++key) {
        // Each layout has two columns.
        for (bool withShift : {false, true}) {
            auto code = xcb_keycode_t(key);
            // Layout 1 has columns 2 and 3, the latter with Shift. The check of `found` keeps a
            // hit without Shift from being replaced by one with it.
            if (!found && xcb_key_symbols_get_keysym(symbols, code, 2 * layout + withShift) == symbol)
                found = Stroke{code, withShift};
        }
    }
    xcb_key_symbols_free(symbols);
    return found;
}

} // namespace orvane
