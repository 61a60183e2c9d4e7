// A piece of JSON that looks the same wherever it stands, such as the inside of a text, as an automaton over bytes. It
// goes on for as long as the next byte fits.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace orvane {

struct JsonLexer {
    // What stands between two quotation marks: well-formed UTF-8 and escapes, surrogates in pairs.
    static const JsonLexer text;
    // White space between two tokens: a blank, or a line break or two with up to 20 blanks, so that a model
    // can write as it learnt to but cannot go on for ever.
    static const JsonLexer gap;
    // At most 16 digits before and after the point, and two in the exponent: every one of them can be read.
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
