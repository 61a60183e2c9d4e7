/*
 * Builds the tables that let an automaton read texts, white space and numbers one byte at a time.
 * Each description starts from a table where no byte fits and adds its transitions through on;
 * lexer then derives the distance to the nearest permitted end. A later on replaces an earlier one
 * for the same byte, so wide ranges come first and their exceptions after them. The count of parts
 * given to lexer has to cover all enumerators and runs of digits.
 */
#include "inference/JsonLexer.h"

#include <algorithm>
#include <functional>
#include <string_view>

namespace orvane {

static JsonLexer lexer(int parts, const std::function<void(JsonLexer&)>& describe) {
    JsonLexer lexer;
    lexer.parts.resize(size_t(parts));
    for (auto& part : lexer.parts) part.next.fill(JsonLexer::none);
    describe(lexer);
    // Computes `toEnd` from the end backwards.
    constexpr uint8_t unknown = 255;
    // Parts that may end are 0 away, and each pass takes the best neighbour plus one until nothing
    // shrinks. In a text, digit4 gets 1, digit3 2, digit2 3 and digit1 4.
    for (auto& part : lexer.parts) part.toEnd = part.mayEnd ? 0 : unknown;
    for (bool changed = true; changed;) {
        changed = false;
        for (auto& part : lexer.parts) {
            for (uint8_t next : part.next) {
                if (next == JsonLexer::none || lexer.parts[next].toEnd == unknown) continue;
                auto through = uint8_t(lexer.parts[next].toEnd + 1);
                if (through >= part.toEnd) continue;
                part.toEnd = through;
                changed = true;
            }
        }
    }
    return lexer;
}

// In the part `from`, the bytes from `first` to `last` lead to the part `to`.
static void on(JsonLexer& lexer, int from, int first, int last, int to) {
    std::fill(&lexer.parts[size_t(from)].next[size_t(first)],
              &lexer.parts[size_t(from)].next[size_t(last)] + 1, uint8_t(to));
}

static void on(JsonLexer& lexer, int from, std::string_view bytes, int to) {
    for (char byte : bytes) on(lexer, from, uint8_t(byte), uint8_t(byte), to);
}

static constexpr std::string_view hexDigits = "0123456789abcdefABCDEF";

const JsonLexer JsonLexer::text = lexer(20, [](JsonLexer& text) {
    enum {
        characters,
        escape,
        // "\u" and four digits; the first surrogate of a pair demands the second.
        digit1,
        digit2,
        digit3,
        digit4,
        digit2AfterD,
        highDigit3,
        highDigit4,
        lowEscape,
        lowU,
        lowDigit1,
        lowDigit2,
        // UTF-8: this many bytes must still follow, or the next one has a narrower range.
        oneMore,
        twoMore,
        threeMore,
        afterE0,
        afterED,
        afterF0,
        afterF4,
    };
    text.parts[characters].mayEnd = true;
    // The range takes in the quotation mark and the backslash, which the next lines change: the
    // first belongs to whatever follows the text, the second begins an escape. Bytes below 0x20
    // keep none.
    on(text, characters, 0x20, 0x7e, characters);
    text.parts[characters].next['"'] = none;
    on(text, characters, "\\", escape);
    on(text, escape, "\"\\bfnrt", characters);
    on(text, escape, "u", digit1);

    on(text, digit1, hexDigits, digit2);
    on(text, digit1, "dD", digit2AfterD);
    on(text, digit2, hexDigits, digit3);
    on(text, digit3, hexDigits, digit4);
    on(text, digit4, hexDigits, characters);
    on(text, digit2AfterD, "01234567", digit3);
    on(text, digit2AfterD, "89abAB", highDigit3);
    on(text, highDigit3, hexDigits, highDigit4);
    on(text, highDigit4, hexDigits, lowEscape);
    on(text, lowEscape, "\\", lowU);
    on(text, lowU, "u", lowDigit1);
    on(text, lowDigit1, "dD", lowDigit2);
    on(text, lowDigit2, "cdefCDEF", digit3);

    on(text, characters, 0xc2, 0xdf, oneMore);
    on(text, characters, 0xe0, 0xe0, afterE0);
    on(text, characters, 0xe1, 0xef, twoMore);
    // Overrides the entry for 0xed just set. Its next byte stops at 0x9f, since higher ones would
    // encode surrogates; afterE0 and afterF0 refuse overlong forms, and afterF4 anything beyond
    // U+10FFFF.
    on(text, characters, 0xed, 0xed, afterED);
    on(text, characters, 0xf0, 0xf0, afterF0);
    on(text, characters, 0xf1, 0xf3, threeMore);
    on(text, characters, 0xf4, 0xf4, afterF4);
    on(text, oneMore, 0x80, 0xbf, characters);
    on(text, twoMore, 0x80, 0xbf, oneMore);
    on(text, threeMore, 0x80, 0xbf, twoMore);
    on(text, afterE0, 0xa0, 0xbf, oneMore);
    on(text, afterED, 0x80, 0x9f, oneMore);
    on(text, afterF0, 0x90, 0xbf, twoMore);
    on(text, afterF4, 0x80, 0x8f, twoMore);
});

const JsonLexer JsonLexer::gap = lexer(24, [](JsonLexer& gap) {
    enum { start, blank, lineBreak, twoLineBreaks, indented };
    // Even the start may end, so no white space at all fits too.
    for (auto& part : gap.parts) part.mayEnd = true;
    on(gap, start, " ", blank);
    on(gap, start, "\n", lineBreak);
    on(gap, lineBreak, "\n", twoLineBreaks);
    on(gap, lineBreak, " \t", indented);
    on(gap, twoLineBreaks, " \t", indented);
    // One part for each blank taken, numbered 4 to 23; the last leads nowhere, which sets the
    // limit of 20.
    for (int blanks = 1; blanks < 20; ++blanks) on(gap, indented + blanks - 1, " \t", indented + blanks);
});

static constexpr int maxDigits = 16;

// A run of digits, the first of which was taken already, in the parts from `first` on.
static void digits(JsonLexer& number, int first, int count) {
    for (int digit = 0; digit < count; ++digit) {
        number.parts[size_t(first + digit)].mayEnd = true;
        // The last part has no way on for a digit, so with a count of 16 a seventeenth does not
        // fit.
        if (digit + 1 < count) on(number, first + digit, '0', '9', first + digit + 1);
    }
}

// whole has to stay last, as its run of digits takes the numbers 3 to 18, and zero right before
// it, as the loops in number run from zero across them.
enum { numberStart, minus, zero, whole };

static void wholeNumber(JsonLexer& number) {
    on(number, numberStart, "-", minus);
    for (int from : {numberStart, minus}) {
        // zero leads to no further digit, so 0 and -0 fit but 012 does not.
        on(number, from, "0", zero);
        on(number, from, '1', '9', whole);
    }
    number.parts[zero].mayEnd = true;
    digits(number, whole, maxDigits);
}

const JsonLexer JsonLexer::integer = lexer(whole + maxDigits, wholeNumber);

const JsonLexer JsonLexer::number = lexer(whole + 2 * maxDigits + 6, [](JsonLexer& number) {
    enum {
        point = whole + maxDigits,
        fraction,
        exponent = fraction + maxDigits,
        exponentSign,
        exponentZero,
        exponentDigits,
    };
    wholeNumber(number);
    for (int from = zero; from < whole + maxDigits; ++from) on(number, from, ".", point);
    on(number, point, '0', '9', fraction);
    digits(number, fraction, maxDigits);
    for (int from = zero; from < exponent; ++from) {
        // A digit is due after the point, so 1.e5 does not fit, while 1e5 and 1.5e5 do.
        if (from != point) on(number, from, "eE", exponent);
    }
    on(number, exponent, "+-", exponentSign);
    for (int from : {exponent, exponentSign}) {
        on(number, from, "0", exponentZero);
        on(number, from, '1', '9', exponentDigits);
    }
    number.parts[exponentZero].mayEnd = true;
    digits(number, exponentDigits, 2);
});

} // namespace orvane
