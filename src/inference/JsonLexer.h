// A piece of JSON that looks the same everywhere, such as the inside of a text, as an automaton over bytes. It
// continues as long as the next byte fits.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace orvane {

struct JsonLexer {
    // The inside of a text: well-formed UTF-8 and escapes, surrogates in pairs.
    static const JsonLexer text;
    // White space between two tokens: a blank, or one or two line breaks with up to 20 blanks. A model can write as it
    // learnt to, but not forever.
    static const JsonLexer gap;
    // At most 16 digits before and after the point and two in the exponent, so that every number can be parsed.
    static const JsonLexer integer;
    static const JsonLexer number;

    // One state. The piece begins in the first.
    struct Part {
        // The part to which each byte leads, or `none` where it does not fit.
        std::array<uint8_t, 256> next;
        // Whether the piece may be over here, and the fewest bytes until it may.
        bool mayEnd = false;
        uint8_t toEnd = 0;
    };
    static constexpr uint8_t none = 255;
    std::vector<Part> parts;
};

} // namespace orvane
