#include "screen/PersonsText.h"

#include "base/Text.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "screen/ComposeReader.h"
#include "screen/ReadBack.h"
#include "tools/TaskPlan.h"

#include <map>

namespace orvane {

using Element = ScreenSnapshot::Element;
using PersonsText::Document;
using PersonsText::Known;

namespace {

// Counts the letters of the words that `text` lacks, with a blank for each. New words may stand anywhere. A digit weighs as much
// as ten letters: another account number is no correction of the spelling. In a sheet, numbers change all the time.
qsizetype lettersLost(const QString& theirs, const QString& text, bool isSheet = false) {
    std::map<QString, int> kept;
    for (const auto& word : Text::words(ReadBack::normalized(text))) ++kept[word];
    qsizetype lost = 0;
    for (const auto& word : Text::words(ReadBack::normalized(theirs))) {
        auto digits = std::ranges::count_if(word, [](QChar one) { return one.isDigit(); });
        if (--kept[word] < 0) lost += Text::length(word) + 1 + (isSheet ? 0 : 9 * digits);
    }
    return lost;
}

QString textOf(const Document& document, QString Document::Part::*state) {
    std::vector<const Document::Part*> all;
    for (const auto& [name, part] : document.parts) all.push_back(&part);
    std::ranges::stable_sort(all, {},
                             [](const auto* one) { return std::pair(one->place.y(), one->place.x()); });
    std::vector<QString> texts;
    for (const auto* one : all) texts.push_back(one->*state);
    return Text::joined(texts, "\n").trimmed();
}

// Whether the document lacks more than a request for a change explains.
bool losesMuch(const Document& document, const RequestScope& scope) {
    auto theirs = textOf(document, &Document::Part::theirs), now = textOf(document, &Document::Part::now);
    if (scope->part<Understanding>().onlyAsks()) return !now.contains(theirs);
    // In a short note, half is already much.
    return lettersLost(theirs, now, document.isSheet) > std::min<qsizetype>(80, theirs.size() / 2);
}

// Parts that are gone were deleted, unless the document was scrolled: then none of the others is at its old place.
void update(Document& document, const std::map<QString, Document::Part>& shown) {
    auto& parts = document.parts;
    bool isScrolled = !shown.empty() && std::ranges::none_of(shown, [&](const auto& one) {
        auto before = parts.find(one.first);
        return before != parts.end() && before->second.isShown && before->second.place == one.second.place;
    });
    for (auto& [name, part] : parts) {
        if (part.isShown && !isScrolled) part.now.clear();
        part.isShown = false;
    }
    for (const auto& [name, part] : shown) {
        auto& known = parts.try_emplace(name, part).first->second;
        known = {known.theirs, part.now, part.place};
    }
}

void agree(Document& document) {
    for (auto& [name, part] : document.parts) part.theirs = part.now;
}

QString nameOf(const Element& part, const ScreenSnapshot& look) {
    const auto& around = look.elements[size_t(*part.parent)];
    // The cells of a sheet are new elements for each look.
    return look.appId + "\n" + (around.role == Role::table ? around.label() : around.node.handle().id);
}

// The texts of messages, which the person sees before they go.
std::set<int> messagesIn(const ScreenSnapshot& look) {
    std::set<int> all;
    for (const auto& area : ComposeReader::areas(look)) all.insert(area.fields.begin(), area.fields.end());
    return all;
}

// All that the look shows of documents, by document and part.
std::map<QString, Document> documentsIn(const ScreenSnapshot& look, const std::set<int>& without) {
    std::map<QString, Document> all;
    for (const auto& one : look.elements) {
        bool isSheet = one.role == Role::table && !look.hasWebContent();
        if (isSheet) all.try_emplace(look.appId + "\n" + one.label(), look.appId, true);
        if (!one.parent || !one.frame || without.contains(one.index)) continue;
        auto document = all.find(nameOf(one, look));
        auto text = one.value.value_or("");
        Document::Part part{text, text, one.frame->topLeft()};
        // Called "B3 60".
        bool isCell = one.role == Role::cell && document != all.end() && !text.isEmpty();
        if (isCell) document->second.parts[one.label().section(' ', 0, 0)] = part;
        if (one.role == Role::textArea && one.subrole != Subrole::terminal)
            all.try_emplace(nameOf(one, look), look.appId).first->second.parts[one.node.handle().id] = part;
    }
    return all;
}

} // namespace

void PersonsText::begin(const Known& known, const RequestScope& scope) {
    std::erase_if(*known.documents, [](const auto& one) {
        return std::ranges::all_of(one.second.parts,
                                   [](const auto& part) { return part.second.theirs == part.second.now; });
    });
    constexpr size_t most = 100;
    auto& written = *known.written;
    if (written.size() > most) written.erase(written.begin(), written.end() - most);
    scope->part<Known>() = {known.documents, known.written};
}

void PersonsText::noteSeen(const ScreenSnapshot& look, const RequestScope& scope) {
    auto& known = scope->part<Known>();
    for (const auto& [name, shown] : documentsIn(look, messagesIn(look))) {
        auto& document = known.documents->try_emplace(name, shown.appId, shown.isSheet).first->second;
        auto before = textOf(document, &Document::Part::now);
        update(document, shown.parts);
        // What an earlier request took away is still lost.
        bool isTheirs = textOf(document, &Document::Part::now) != before || !losesMuch(document, scope);
        if (!known.hasActed && isTheirs) agree(document);
    }
}

void PersonsText::noteWritten(const QString& text, const RequestScope& scope) {
    scope->part<Known>().written->push_back(text);
}

void PersonsText::noteAgreed(const ScreenSnapshot& look, const RequestScope& scope) {
    for (auto& [name, one] : *scope->part<Known>().documents) {
        if (one.appId == look.appId) agree(one);
    }
}

static Document::Part* partOf(const Element& field, const ScreenSnapshot& look, const RequestScope& scope) {
    auto& documents = *scope->part<Known>().documents;
    auto document = field.parent ? documents.find(nameOf(field, look)) : documents.end();
    if (document == documents.end()) return nullptr;
    auto part = document->second.parts.find(field.node.handle().id);
    return part == document->second.parts.end() ? nullptr : &part->second;
}

void PersonsText::noteWanted(const Element& field, const ScreenSnapshot& look, const QString& text,
                             const RequestScope& scope) {
    auto* part = partOf(field, look, scope);
    // A text may not go bit by bit.
    if (part && text.size() >= part->theirs.size()) part->theirs = text;
}

QString PersonsText::lost(const Element& field, const ScreenSnapshot& look, const QString& text,
                          const RequestScope& scope) {
    auto theirs = field.value.value_or("");
    bool asksToAdd = RequestWords::asksToAdd(scope->context.currentWords());
    // "Allergies: penicillin, latex, nuts"
    bool isList = asksToAdd && field.role == Role::textField && Text::words(theirs).size() > 3;
    if ((field.role != Role::textArea && !isList) || ComposeReader::area(field.index, look)) return {};
    const auto* part = partOf(field, look, scope);
    if (part && part->now == theirs) theirs = part->theirs;
    auto numbers = [](const QString& words) { return words.count(QRegularExpression("\\d")); };
    // Another account number is no better wording.
    constexpr int ofAccount = 8;
    QString kept;
    for (const auto& word : Text::words(theirs)) kept += text.contains(word) ? word : QString();
    bool isOther = scope->part<Understanding>().onlyAsks() ? !text.contains(theirs.trimmed())
                   : asksToAdd
                       ? 2 * lettersLost(theirs, text) > theirs.size()
                       : 5 * text.size() < theirs.size() || numbers(theirs) - numbers(kept) >= ofAccount;
    return isOther ? theirs.trimmed() : QString();
}

std::vector<QString> PersonsText::lostBySave(const ScreenSnapshot& look, bool all,
                                             const RequestScope& scope) {
    std::vector<QString> texts;
    // With its menu open, "Send" in it, an empty document looks like a message.
    auto here = documentsIn(look, {});
    for (const auto& [name, one] : *scope->part<Known>().documents) {
        bool isSaved = here.contains(name) || (all && one.appId == look.appId);
        if (isSaved && losesMuch(one, scope)) texts.push_back(textOf(one, &Document::Part::theirs));
    }
    return texts;
}

std::vector<QString> PersonsText::written(const ScreenSnapshot& look, const RequestScope& scope) {
    std::vector<QString> texts;
    for (const auto& one : look.elements) {
        auto text = one.value.value_or("");
        // The person may have opened the file anew or in another program. The address of a page is no text.
        auto isThere = [&](const QString& own) { return 2 * lettersLost(own, text) < own.size(); };
        if (ElementRoles::editable.contains(one.role) && !text.trimmed().isEmpty()
            && !look.hasAncestor(one.index, Role::toolbar)
            && std::ranges::any_of(*scope->part<Known>().written, isThere))
            texts.push_back(text);
    }
    return texts;
}

QString PersonsText::replacing(const QString& theirs, int shown, const RequestScope& scope) {
    return L10n::format(L10n::Key::replacesText, scope->part<TaskPlan>().language,
                        {qint64(Text::length(theirs)), ScreenSnapshot::clip(theirs, shown)});
}

} // namespace orvane
