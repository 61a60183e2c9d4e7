#include "acting/PersonsText.h"

#include "base/Text.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"
#include "screen/ReadBack.h"

#include <map>

namespace orvane {

using Element = ScreenSnapshot::Element;

namespace {

struct Kept {
    std::vector<std::pair<UINode, QString>> texts;
};

QString personsIn(const Element& field, const RequestScope& scope) {
    for (const auto& [node, text] : scope->part<Kept>().texts) {
        if (node == field.node) return text;
    }
    auto text = field.value.value_or("");
    for (const auto& typed : scope->part<ScreenTask>().typed) {
        if (typed.field == field.node && !typed.text.isEmpty()) text.remove(typed.text);
    }
    return text.trimmed();
}

// Counts the letters of the words that `text` lacks, with a blank for each. New words may stand anywhere.
qsizetype lettersLost(const QString& theirs, const QString& text) {
    std::map<QString, int> kept;
    for (const auto& word : Text::words(ReadBack::normalized(text))) ++kept[word];
    qsizetype lost = 0;
    for (const auto& word : Text::words(ReadBack::normalized(theirs))) {
        if (--kept[word] < 0) lost += Text::length(word) + 1;
    }
    return lost;
}

} // namespace

QString PersonsText::lost(const Element& field, const ScreenSnapshot& look, const QString& text,
                          const RequestScope& scope) {
    // When something is to be added, every word counts, but only in a text: not in a number, a date or an old search.
    bool isAddedTo = field.role == Role::textArea && RequestWords::asksToAdd(scope->context.currentWords());
    if (!ElementRoles::editable.contains(field.role) || ComposeReader::area(field.index, look)) return {};
    auto theirs = personsIn(field, scope);
    // In a short note, half is already much.
    qsizetype little = field.role == Role::textArea ? std::min<qsizetype>(80, theirs.size() / 2) : 80;
    if (isAddedTo) little = 0;
    return lettersLost(theirs, text) > little ? theirs : QString();
}

QString PersonsText::selected(const ScreenSnapshot& look, const RequestScope& scope) {
    if (!scope->part<ScreenTask>().hasSelectedAll) return {};
    QString longest;
    for (const auto& one : look.elements) {
        auto text = lost(one, look, {}, scope);
        if (text.size() > longest.size()) longest = text;
    }
    return longest;
}

void PersonsText::noteReplaced(const Element& field, const ScreenSnapshot& look, const QString& text,
                               const RequestScope& scope) {
    auto theirs = personsIn(field, scope);
    bool wasAsked = !lost(field, look, text, scope).isEmpty();
    auto& texts = scope->part<Kept>().texts;
    std::erase_if(texts, [&](const auto& one) { return one.first == field.node; });
    if (!theirs.isEmpty() && !wasAsked) texts.emplace_back(field.node, theirs);
}

} // namespace orvane
