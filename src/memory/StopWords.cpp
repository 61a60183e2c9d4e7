/*
 * Picks one of three word lists for a whole text, then tests single words against it. The
 * constructor settles the choice once; `contains` only looks words up. Both the lists and the
 * tested words are split and folded by Phrases, so their keys can be compared directly.
 */
#include "memory/StopWords.h"

#include "memory/SentenceEmbedding.h"

#include <QSet>

#include <algorithm>

namespace orvane {

namespace {

constexpr auto vietnamese =
    "của cho tôi bạn mình không được một những các này kia đó với trong trên dưới khi nếu thì là có và hay "
    "hoặc nhưng rồi đã đang sẽ vào ra từ đến ở về như rất lắm nhé nha ạ ơi gì nào đâu sao thế vậy cũng chỉ "
    "lại hãy giúp hỏi anh em mấy nhỉ";
// Without accents these are other words as well: "bao hanh" is a warranty.
constexpr auto vietnameseWithAccents = "chị ai bao nhiêu bị nên phải chưa đi hôm còn";
constexpr auto english =
    "the and for that this with from are was were have has had not but you your can will would could should "
    "what when where why how who which into about please just some any its our their does did or there a i "
    "am an as at be by do go he if in is it me my no of on so to up us we s t m re ve ll d";

QSet<QString> setOf(const char* words, bool withAccents) {
    QSet<QString> set;
    // The key is the folded word followed by its accents. `contains` has to build its key in the
    // same way, or accented words would never be found.
    for (const auto& word : Phrases::wordsOf(words))
        set.insert(withAccents ? word.folded + word.accents : word.folded);
    return set;
}

} // namespace

StopWords::StopWords(const QString& text) {
    bool hasAccents =
        std::any_of(text.begin(), text.end(), [](QChar c) { return c.unicode() >= 0x80 && c.isLetter(); });
    // Accents count only once the text looks Vietnamese: an "é" in any other text leaves it
    // English.
    m_writing = !looksVietnamese(text) ? Writing::english
                : hasAccents           ? Writing::vietnamese
                                       : Writing::withoutAccents;
}

bool StopWords::contains(const Phrases::Word& word) const {
    // Built at the first call and shared by all objects. `inHaste` takes the first Vietnamese list
    // only.
    static const auto inEnglish = setOf(english, true),
                      inVietnamese = setOf(vietnamese, true) + setOf(vietnameseWithAccents, true),
                      inHaste = setOf(vietnamese, false);
    switch (m_writing) {
    case Writing::english:
        return inEnglish.contains(word.folded + word.accents);
    case Writing::vietnamese:
        return inVietnamese.contains(word.folded + word.accents);
    case Writing::withoutAccents:
        return inHaste.contains(word.folded);
    }
    return false;
}

} // namespace orvane
