// Reads documents from others. The first byte chooses the format.
#include "base/HTMLText.h"
#include "formats/CSV.h"
#include "formats/OldWord.h"
#include "formats/RichText.h"
#include "formats/XMLText.h"
#include "formats/ZipReader.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

// The first byte picks a reader and the rest is its input, which may be empty. The first six
// branches drop what they read, so only a crash, a sanitizer report or a slow run can fail there.
void fuzz(QByteArrayView input) {
    if (input.isEmpty()) return;
    auto bytes = input.sliced(1).toByteArray();
    // Where char is signed, bytes from 0x80 up give a remainder of zero or less: 0xFF is -1 and
    // lands in the default branch.
    switch (input.front() % 7) {
    case 0:
        if (auto archive = ZipReader::open(bytes)) {
            for (const auto& name : archive->names()) archive->data(name);
        }
        return;
    case 1: {
        static const XMLText::Rules rules{{"p", {XMLText::Rule::Kind::paragraph, "", true}},
                                          {"c", {XMLText::Rule::Kind::cell}},
                                          {"r", {XMLText::Rule::Kind::row}},
                                          {"x", {XMLText::Rule::Kind::omitted}}};
        XMLText::read(bytes, rules);
        return;
    }
    case 2:
        // The fixed opening gives every input a valid RTF start, so mutations go into what follows
        // it.
        RichText::read("{\\rtf1 " + bytes);
        return;
    case 3:
        OldWord::read(bytes);
        return;
    case 4:
        HTMLText::document(QString::fromUtf8(bytes));
        return;
    case 5:
        CSV::rows(QString::fromUtf8(bytes), ',');
        return;
    default:
        // A table must survive writing and reading again.
        if (auto sheets = Sheet::read(bytes)) {
            auto again = Sheet::read(Sheet::written(*sheets));
            if (!again || again->size() != sheets->size()) std::abort();
        }
    }
}

} // namespace orvane
