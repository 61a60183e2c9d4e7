#include "screen/PersonsText.h"

#include "base/Text.h"
#include "request/Doubts.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/Judge.h"
#include "screen/ReadBack.h"
#include "screen/ScreenTask.h"
#include "tools/TaskPlan.h"

#include <map>

namespace orvane {

using Element = ScreenSnapshot::Element;
using PersonsText::Known;

namespace {

// Counts the letters of the words that `text` lacks, with a blank for each. New words may stand anywhere. A digit weighs as much
// as ten letters: another account number is no correction of the spelling. In a sheet, numbers change all the time.
qsizetype lettersLost(const QString& theirs, const QString& text, int digitWeight = 10) {
    std::map<QString, int> kept;
    for (const auto& word : Text::words(ReadBack::normalized(text))) ++kept[word];
    qsizetype lost = 0;
    for (const auto& word : Text::words(ReadBack::normalized(theirs))) {
        if (--kept[word] < 0)
            lost += Text::length(word) + 1 + (digitWeight - 1) * std::ranges::count_if(word, [](QChar one) {
                                                 return one.isDigit();
                                             });
    }
    return lost;
}

Known::Text* find(const UINode& field, const RequestScope& scope) {
    auto& texts = *scope->part<Known>().texts;
    auto found = std::ranges::find(texts, field, &Known::Text::field);
    return found == texts.end() ? nullptr : &*found;
}

// Whether the new text lacks more than a request for a change explains.
bool losesMuch(const QString& theirs, const QString& text, const RequestScope& scope, bool isSheet = false) {
    if (scope->part<Understanding>().onlyAsks()) return !text.contains(theirs.trimmed());
    bool keepsAll = !isSheet && RequestWords::asksToAdd(scope->context.currentWords());
    // In a short note, half is already much.
    return lettersLost(theirs, text, isSheet ? 1 : 10)
           > (keepsAll ? 0 : std::min<qsizetype>(80, theirs.size() / 2));
}

using Document = Known::Document;

// Parts that are gone were deleted, unless the document was scrolled: then none of the others is at its old place.
void update(Document& document, const std::map<QString, Document::Part>& shown) {
    auto& parts = document.parts;
    bool isScrolled = !shown.empty() && std::ranges::none_of(shown, [&](const auto& one) {
        auto before = parts.find(one.first);
        return before != parts.end() && before->second.isShown && before->second.place == one.second.place;
    });
    std::erase_if(parts, [&](const auto& one) { return one.second.isShown && !isScrolled; });
    for (auto& [name, part] : parts) part.isShown = false;
    for (const auto& [name, part] : shown) parts.insert_or_assign(name, part);
}

QString written(const Document& document) {
    std::vector<const Document::Part*> all;
    for (const auto& [name, part] : document.parts) all.push_back(&part);
    std::ranges::stable_sort(all, {},
                             [](const auto* one) { return std::pair(one->place.y(), one->place.x()); });
    std::vector<QString> texts;
    for (const auto* one : all) texts.push_back(one->text);
    return Text::joined(texts, "\n");
}

// All that the look shows of documents, by document and part. The person sees a message before it goes.
std::map<QString, Document> documentsIn(const ScreenSnapshot& look) {
    std::map<QString, Document> all;
    std::set<int> ofMessages;
    for (const auto& area : ComposeReader::areas(look))
        ofMessages.insert(area.fields.begin(), area.fields.end());
    auto add = [&](const QString& name, bool isSheet) -> Document& {
        return all.try_emplace(look.appId + "\n" + name, look.appId, isSheet).first->second;
    };
    for (const auto& one : look.elements) {
        auto text = one.value.value_or("");
        if (one.role == Role::table && !look.hasWebContent()) add(one.label(), true);
        if (!one.parent || !one.frame || ofMessages.contains(one.index)) continue;
        const auto& around = look.elements[size_t(*one.parent)];
        auto place = one.frame->topLeft();
        // The cells of a sheet are new elements for each look, and called "B3 60".
        if (one.role == Role::cell && around.role == Role::table && !look.hasWebContent() && !text.isEmpty())
            add(around.label(), true).parts[one.label().section(' ', 0, 0)] = {text, place};
        if (one.role == Role::textArea && one.subrole != Subrole::terminal)
            add(around.node.handle().id, false).parts[one.node.handle().id] = {text, place};
    }
    return all;
}

bool isUncalledFor(const QString& label, const RequestScope& scope) {
    return scope->part<Understanding>().onlyAsks() && !scope->context.wasSaid(label);
}

// Nobody can know what "Claim" does.
bool mayChangePage(const Element& control, const ScreenSnapshot& look) {
    return (control.role == Role::button || control.role == Role::checkBox)
           && !look.siteOf(control.index).isEmpty() && !PressWords::onlyShow(control.label())
           && !PressWords::leaveAsItIs(control.label());
}

// Whether a press changes a tick: its own, or the only control in a row.
bool ticks(const Element& control, const ScreenSnapshot& look) {
    auto isTick = [](const Element& one) {
        return one.role == Role::checkBox || one.role == Role::radioButton;
    };
    if (control.role != Role::row) return isTick(control);
    auto isControl = [](const Element& one) { return ElementRoles::acts(one.role); };
    auto inside = look.subtree(control.index);
    return std::ranges::count_if(inside, isControl) == 1 && std::ranges::count_if(inside, isTick) == 1;
}

} // namespace

void PersonsText::begin(const Known& known, const RequestScope& scope) {
    auto& texts = *known.texts;
    std::erase_if(texts, [](const auto& one) { return !one.isWritten && one.theirs == one.now; });
    constexpr size_t most = 200;
    if (texts.size() > most) texts.erase(texts.begin(), texts.end() - most);
    std::erase_if(*known.documents, [](const auto& one) { return one.second.theirs == one.second.now; });
    scope->part<Known>() = {.texts = known.texts, .documents = known.documents};
}

void PersonsText::noteSeen(const ScreenSnapshot& look, const RequestScope& scope) {
    auto& [texts, documents, hasActed] = scope->part<Known>();
    for (const auto& one : look.elements) {
        if (!ElementRoles::editable.contains(one.role) || one.subrole == Subrole::terminal) continue;
        auto* known = find(one.node, scope);
        if (!known && one.role != Role::textArea) continue;
        auto text = one.value.value_or("");
        if (!known) known = &texts->emplace_back(one.node, look.appId, text, text);
        // What an earlier request took away is still lost.
        if (!hasActed && (text != known->now || !losesMuch(known->theirs, text, scope))) known->theirs = text;
        known->now = text;
    }
    for (const auto& [name, shown] : documentsIn(look)) {
        auto [found, isNew] = documents->try_emplace(name, shown.appId, shown.isSheet);
        auto& document = found->second;
        update(document, shown.parts);
        auto text = written(document);
        bool isTheirs = text != document.now || !losesMuch(document.theirs, text, scope, document.isSheet);
        if (isNew || (!hasActed && isTheirs)) document.theirs = text;
        document.now = text;
    }
}

void PersonsText::noteWritten(const UINode& field, const QString& text, const RequestScope& scope) {
    auto* known = find(field, scope);
    if (!known) known = &scope->part<Known>().texts->emplace_back(field, QString(), QString(), text);
    known->isWritten = true;
}

void PersonsText::noteAgreed(const ScreenSnapshot& look, const RequestScope& scope) {
    for (auto& one : *scope->part<Known>().texts) {
        if (one.appId == look.appId) one.theirs = one.now;
    }
    for (auto& [name, one] : *scope->part<Known>().documents) {
        if (one.appId == look.appId) one.theirs = one.now;
    }
}

QString PersonsText::lost(const Element& field, const ScreenSnapshot& look, const QString& text,
                          const RequestScope& scope) {
    if (field.role != Role::textArea || ComposeReader::area(field.index, look)) return {};
    auto theirs = field.value.value_or("");
    if (const auto* known = find(field.node, scope); known && known->now == theirs) theirs = known->theirs;
    return losesMuch(theirs, text, scope) ? theirs.trimmed() : QString();
}

QString PersonsText::replacing(const QString& theirs, int shown, const RequestScope& scope) {
    return L10n::format(L10n::Key::replacesText, scope->part<TaskPlan>().language,
                        {qint64(Text::length(theirs)), ScreenSnapshot::clip(theirs, shown)});
}

std::optional<QString> PersonsText::doubt(const Element& control, const ScreenSnapshot& look,
                                          const RequestScope& scope) {
    auto label = control.label();
    if (!mayChangePage(control, look) || !isUncalledFor(label, scope)
        || !scope->part<Doubts>().isNew("press " + label))
        return {};
    return "the person only asked something, and " + ScreenSnapshot::quoted(label, 60)
           + " may change something on " + look.siteOf(control.index)
           + ". Call again if it only shows what they asked about.";
}

QString PersonsText::atStake(const Element& control, const ScreenSnapshot& look, const RequestScope& scope) {
    static const Phrases runs{"run",   "step", "execute",  "build",    "compile",
                              "debug", "chạy", "thực thi", "biên dịch"},
        saves{"save", "lưu"}, all{"all", "tất cả"}, reloads{"reload", "refresh", "tải lại"};
    auto label = control.label();
    bool isTicked = ticks(control, look);
    if (!ElementRoles::acts(control.role) && !isTicked) return {};
    // A tick in a toolbar only changes what is shown.
    bool isSetting = isTicked && !look.hasAncestor(control.index, Role::toolbar)
                     && (look.siteOf(control.index).isEmpty() || ComposeReader::isInPageOfApp(control, look));
    // A question about the page in front needs no button on another, where the person may be signed in.
    bool isOnOtherPage = scope->part<ScreenTask>().hasChangedTab && mayChangePage(control, look);
    bool isUncalled = isUncalledFor(label, scope);
    auto language = scope->part<TaskPlan>().language;
    auto site = look.siteOf(control.index);
    auto uncalled = [&] {
        return L10n::format(L10n::Key::writesForQuestion, language, {site.isEmpty() ? look.appName : site});
    };
    if ((isSetting || isOnOtherPage) && isUncalled) return uncalled();
    // "Save As…" only opens a dialog, and that one asks before it replaces a file.
    bool isSaved =
        saves.begins(label) && !label.endsWith("…") && !label.endsWith("...") && !FileDialog::isIn(look);
    bool isRun = runs.isWrittenIn(label);
    std::vector<QString> texts;
    constexpr int mostShown = 600;
    bool isReloaded = reloads.begins(label) && look.siteOf(control.index).isEmpty();
    for (const auto& one : look.elements) {
        bool isOnPage = one.role == Role::textArea && !look.siteOf(one.index).isEmpty();
        auto text = isReloaded && isOnPage ? one.value.value_or("").trimmed() : QString();
        if (!text.isEmpty()) texts.push_back(replacing(text, mostShown, scope));
    }
    for (const auto& one : *scope->part<Known>().texts) {
        // The person may have opened the file anew or in another program. The address of a page is no program.
        for (const auto& shown : look.elements) {
            auto text = shown.value.value_or("");
            bool isField = ElementRoles::editable.contains(shown.role) && !text.trimmed().isEmpty();
            if (isRun && one.isWritten && isField && !look.hasAncestor(shown.index, Role::toolbar)
                && (shown.node == one.field || 2 * lettersLost(one.now, text) < one.now.size()))
                texts.push_back(text);
        }
    }
    // "Save All", and the question of a window that closes.
    bool savesOthers = all.isIn(label) || look.elements.front().subrole == Subrole::dialog;
    auto here = isSaved ? documentsIn(look) : std::map<QString, Document>();
    for (const auto& [name, one] : *scope->part<Known>().documents) {
        bool isHere = here.contains(name) || (savesOthers && one.appId == look.appId);
        if (isSaved && isHere && losesMuch(one.theirs, one.now, scope, one.isSheet))
            texts.push_back(replacing(one.theirs, mostShown, scope));
    }
    std::ranges::sort(texts);
    texts.erase(std::ranges::unique(texts).begin(), texts.end());
    // What runs may have been written before Orvane started, and not all that a Save would lose is text.
    if (texts.empty() && (isRun || isSaved) && isUncalled) return uncalled();
    // Some apps do not tell what their documents hold, and a file manager starts programs.
    bool isBlind =
        isTool(control, look) && site.isEmpty() && std::ranges::none_of(look.elements, [&](auto& one) {
            return ElementRoles::editable.contains(one.role) && !look.hasAncestor(one.index, Role::toolbar);
        });
    bool hasChanged = isSaved && here.empty() && scope->part<Known>().hasActed;
    if (texts.empty() && isBlind && (isRun || hasChanged) && !scope->context.wasSaid(label))
        return L10n::text(L10n::Key::cannotSee, language);
    return Text::joined(texts, "\n").trimmed();
}

} // namespace orvane
