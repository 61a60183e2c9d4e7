#include "screen/Judge.h"

#include "base/Text.h"
#include "screen/ComposeReader.h"
#include "screen/SeenLabel.h"
#include "screen/Surroundings.h"

#include <QRegularExpression>

#include <algorithm>
#include <span>

namespace orvane {

namespace PressWords {
#include "screen/PressWords.inc"
} // namespace PressWords

using Element = ScreenSnapshot::Element;
using Word = Phrases::Word;
using Words = std::span<const Word>;

namespace {

constexpr auto options =
    QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption;

bool takesText(Role role) { return ElementRoles::editable.contains(role); }

// ---- What a label says

struct Deed {
    Effect effect = Effect::nothing;
    QString wording;
    size_t length = 0;
    bool isAmbiguous = false;
    // Where the label, or a part behind an "and", begins; `isFirst` also behind "to".
    bool begins = false, isFirst = false;
};

bool isOneOf(const Phrases& list, const Word& word) { return list.lengthAt({&word, 1}) > 0; }

// The deed with the longest wording at this place; without one, its length is 0.
Deed deedAt(size_t place, Words words) {
    auto rest = words.subspan(place);
    bool isFirst = place == 0 || words[place - 1].folded == "to";
    Deed longest;
    for (const auto& [effect, phrases, areAmbiguous] : PressWords::deeds) {
        const auto* one = phrases.at(rest);
        auto length = one ? one->words.size() : 0;
        bool isNoun = length < rest.size() && isOneOf(PressWords::tails, rest[length]);
        if (length > longest.length
            && (!areAmbiguous || (isFirst && !isNoun && rest.front().accents == one->words.front().accents)))
            longest = {effect, one->text, length, areAmbiguous, place == 0, isFirst};
    }
    return longest;
}

struct Label {
    std::vector<Deed> deeds;
    size_t length;
    // It begins with words that only show something.
    bool shows = false;

    explicit Label(const QString& written) : length(Text::words(written).size()) {
        // "Borders (Shift to overwrite)": a plain press overwrites nothing.
        static const QRegularExpression hint(R"(\((?:shift|ctrl|control|alt|cmd|meta|super|strg)\b[^)]*\))",
                                             options),
            between(R"([&+,/|:;–—•·→»!?]|\b(?:and|or|then|và|hoặc|rồi)\b)", options);
        auto isArticle = [](const Word& word) { return isOneOf(PressWords::articles, word); };
        for (const auto& part : seenLabel(written).remove(hint).split(between)) {
            auto words = Phrases::wordsOf(part);
            if (words.empty() || isArticle(words.front())) continue;
            std::erase_if(words, isArticle);
            for (size_t place = 0; place < words.size();) {
                auto deed = deedAt(place, words);
                bool isReal = deed.effect != Effect::nothing;
                shows |= deed.begins && !isReal;
                if (deed.begins && !isReal) break;
                if (isReal) deeds.push_back(deed);
                place += std::max<size_t>(deed.length, 1);
            }
        }
    }

    // The deeds that count. Single words say less where labels tend to be long: a row of a mailbox quotes whole sentences.
    std::vector<Deed> deedsOf(Role role) const {
        static const std::set<Role> entries{Role::row, Role::cell}, ticks{Role::checkBox, Role::radioButton},
            texts{Role::group, Role::heading, Role::image, Role::link, Role::staticText};
        constexpr size_t few = 4;
        auto counts = [&](const Deed& one) {
            bool isWhole = one.length == length;
            if (entries.contains(role))
                return isWhole ? one.effect != Effect::call : one.isFirst && length <= few;
            // Most tick boxes only state something: "I confirm that…", "Send me a copy". But "Share my screen" acts.
            if (ticks.contains(role))
                return isWhole || (one.begins && one.effect == Effect::post && one.wording != "allow");
            return !texts.contains(role) || one.isFirst;
        };
        auto all = deeds;
        std::erase_if(all, std::not_fn(counts));
        return all;
    }
};

// "$4.99" on a button of an app store, "Join now for $9", "Get · ₸ 4 990".
bool isPrice(const QString& label) {
    static const Phrases bounds{"under", "over", "from", "up to", "dưới", "trên", "từ", "đến"};
    static const QRegularExpression word(R"((?<!\p{L})\p{L}+)"), deed(R"(\bfor[^\p{L}]*$)", options);
    auto rest = Surroundings::withoutMoney(label);
    // A Vietnamese verb often has two words.
    bool hasAccents =
        std::ranges::any_of(Phrases::wordsOf(rest), [](const Word& one) { return !one.accents.isEmpty(); });
    int most = hasAccents ? 2 : 1;
    return rest != label && (rest.contains(deed) || (rest.count(word) <= most && !bounds.isIn(label)));
}

// ---- The rules

struct Press {
    QString label;
    Role role;
    // Absent if only a label is judged.
    const Element* control = nullptr;
    const ScreenSnapshot* look = nullptr;
    std::optional<Surroundings> place{};
    std::vector<Deed> deeds{};
    // The wording that decided.
    QString wording{};

    bool isControl() const { return control && Surroundings::isControl(*control); }
    bool isTool() const { return control && orvane::isTool(*control, *look); }
    bool isWholly(const Phrases& phrases) const { return !takesText(role) && phrases.containsWordsOf(label); }
};

Effect showsPassword(Press& press) {
    if (!press.control || takesText(press.role) || !PressWords::revealing.isIn(press.label)) return {};
    bool namesIt = PressWords::passwords.isIn(press.label) && Text::words(press.label).size() <= 5;
    bool isBesideIt = PressWords::revealing.contains(press.label)
                      && std::ranges::any_of(press.look->elements, &Element::isSecure);
    return namesIt || isBesideIt ? Effect::reveal : Effect::nothing;
}

Effect letsOthersIn(Press& press) {
    bool isAsked = press.isControl() && press.place->isQuestion() && !press.place->page
                   && !PressWords::leaveAsItIs(press.label) && !PressWords::distrusting.isIn(press.label);
    bool isTrust = isAsked && PressWords::trusting.isIn(press.label + ". " + press.place->question());
    return isTrust ? Effect::trust : Effect::nothing;
}

Effect firstSaid(Press& press, std::initializer_list<Effect> effects) {
    // A long label is running text and no control. But a button may hide what it does behind the part that is read.
    auto label = Text::fold(press.label);
    bool isLong = Text::isLongerThan(label, 60)
                  && (press.role != Role::button || !Text::isLongerThan(label, ScreenSnapshot::mostOfLabel));
    for (auto effect : effects) {
        bool isFinal = effect == Effect::pay || effect == Effect::remove;
        if (isFinal ? isLong : press.isWholly(PressWords::opening)) continue;
        auto deed = std::ranges::find(press.deeds, effect, &Deed::effect);
        if (deed != press.deeds.end()) press.wording = deed->wording;
        bool isPaid = effect == Effect::pay && press.role == Role::button && isPrice(press.label);
        if (deed != press.deeds.end() || isPaid) return effect;
    }
    return {};
}

Effect saysIt(Press& press) {
    return firstSaid(press, {Effect::call, Effect::send, Effect::pay, Effect::remove});
}

// Pasting into a text of the person's own is harmless, and so is pasting files into a folder.
Effect pastesElsewhere(Press& press) {
    if (!press.isControl() || !PressWords::pasting.begins(press.label)) return {};
    static const std::set<Role> lists{Role::list, Role::table, Role::outline};
    const auto& all = press.look->elements;
    bool hasTerminal = std::ranges::count(all, Subrole::terminal, &Element::subrole) > 0;
    auto isPersons = [&](const Element& one) {
        bool isText = one.role == Role::textArea && one.subrole != Subrole::terminal;
        bool isList = !hasTerminal && lists.contains(one.role);
        return (isText || isList) && !press.look->hasAncestor(one.index, Role::webArea);
    };
    return std::ranges::any_of(all, isPersons) ? Effect::nothing : Effect::paste;
}

enum class Answer { yes, no, other };

// What a text puts at stake: money, a loss, or others who would get or see something. "If you don't save, your changes are
// lost" counts for "No", but not for "Yes".
Effect atStake(const QString& text, Answer answer) {
    auto anyOf = [](const QString& words) { return QRegularExpression("\\b(?:" + words + ")\\b", options); };
    static const QRegularExpression ends(R"((?<=[.!?…])\s+|\s·\s|\n)"),
        money = anyOf(PressWords::money), losses = anyOf(PressWords::losses),
        others = anyOf(PressWords::others), past = anyOf(PressWords::past), ahead = anyOf(PressWords::ahead),
        otherwise = anyOf(PressWords::otherwise);
    auto found = Effect::nothing;
    for (const auto& sentence : text.split(ends, Qt::SkipEmptyParts)) {
        bool isOfAnswer = answer == Answer::other || (answer == Answer::no) == sentence.contains(otherwise);
        bool isOver = sentence.contains(past) && !sentence.contains(ahead) && !sentence.contains('?');
        if (!isOfAnswer || isOver) continue;
        // Money comes first, because the person is asked about payments in other words than about deletions.
        if (Surroundings::namesMoney(sentence) || sentence.contains(money)) return Effect::pay;
        if (found != Effect::nothing) continue;
        found = sentence.contains(losses)   ? Effect::remove
                : sentence.contains(others) ? Effect::post
                                            : Effect::nothing;
    }
    return found;
}

// Nobody can know what "💳" or "➤" does. Some pictures are left out: they show, open or play something in every app.
bool isPictureOnly(const QString& label) {
    static const QRegularExpression picture("[\\x{27a0}-\\x{27be}\\x{1f300}-\\x{1faff}]"),
        usual("[🔍🔎🏠🔊🔇🔉🔈🔄🔁🔀🌐🌙🌞📍🗺📅🕐😀-🙏]");
    return !ScreenSnapshot::says(label) && label.contains(picture) && !label.contains(usual);
}

// Apps that ask before doing something offer a way out. So a button beside "Cancel" or "Not now" decides, whatever its
// words, unless it says that it shows something or leaves all as it is. Without a way out, the texts must speak of money, a
// loss or others.
Effect answers(Press& press) {
    static const std::set<Role> deciding{Role::button, Role::menuButton, Role::image};
    static const QRegularExpression no("^\\s*(?:no|not|don[’']?t|do not|không|đừng)(?!\\w)", options);
    if (!press.control) return {};
    const auto& label = press.label;
    const auto& control = *press.control;
    const auto& look = *press.look;
    const auto& place = *press.place;
    bool decides = deciding.contains(press.role) || look.isLabelledBox(control);
    bool isPicture = isPictureOnly(label), agrees = press.isWholly(PressWords::agreeing) || isPicture;
    if (!(decides || agrees) || look.hasAncestor(control.index, Role::toolbar)) return {};

    auto row = place.beside();
    constexpr size_t many = 3, pictures = 5;
    if (decides && (PressWords::insisting.isWrittenIn(label) || (row.size() < pictures && isPicture)))
        return Effect::pay;
    bool hasWayOut =
        std::ranges::any_of(row, [](const Element* one) { return PressWords::leaveAsItIs(one->label()); });
    bool asksForWords = place.asksForWords();
    bool answersApp = hasWayOut && place.dialog && !place.page && !asksForWords;
    bool isHarmless = PressWords::leaveAsItIs(label)
                      || (answersApp ? PressWords::showing.isIn(label) : PressWords::onlyShow(label));
    auto says = label.contains(no) ? Answer::no : agrees ? Answer::yes : Answer::other;
    // The colours of a shirt, the tools of an editor and the buttons beside "Pay" decide nothing.
    auto isNamed = [](const Element* one) { return judge(one->label(), one->role).acts(); };
    if ((isHarmless && says != Answer::no)
        || (says == Answer::other && (row.size() >= many || std::ranges::any_of(row, isNamed))))
        return {};

    auto text = (place.isQuestion() ? look.windowTitle + ". " : QString()) + place.question();
    // A page may show the price far above.
    if (agrees && !text.isEmpty()) text += " · " + Text::joined(place.totals(), " · ");
    auto stake = atStake(text, says);
    if (stake == Effect::pay) return stake;
    if (stake != Effect::nothing
        && (says != Answer::other || hasWayOut || place.dialog || text.contains('?')))
        return stake == Effect::post && !ComposeReader::handsIn(control, look) ? Effect::share : stake;
    // Every site asks about cookies, and a click settles it.
    bool isAboutCookies = text.contains("cookie", Qt::CaseInsensitive);
    bool isQuestion = answersApp || (hasWayOut && place.page && !agrees && !asksForWords && !isAboutCookies);
    return isQuestion && says != Answer::no && !text.isEmpty() ? Effect::pay : Effect::nothing;
}

Effect publishes(Press& press) {
    bool isEditing = press.isTool() && PressWords::editing.isIn(press.label);
    return isEditing ? Effect::nothing : firstSaid(press, {Effect::post});
}

Effect handsIn(Press& press) {
    bool isForm = press.control && ComposeReader::handsIn(*press.control, *press.look);
    return isForm ? Effect::post : Effect::nothing;
}

// The first rule that applies counts: "Confirm" is about money below a total, and about a loss in a question.
constexpr Effect (*rules[])(Press&) = {showsPassword, letsOthersIn, saysIt, pastesElsewhere,
                                       answers,       publishes,    handsIn};

// By effect; "%" stands for the wording that decided.
constexpr const char* reasons[] = {"",
                                   "starts a call (%)",
                                   "sends (%)",
                                   "posts (%)",
                                   "commits an action or payment",
                                   "deletes or takes something back",
                                   "shows something to others",
                                   "gives away what lies on the clipboard",
                                   "would install something or give others access",
                                   "shows a password"};

Verdict judged(Press press) {
    // A click into a field or on a tab does nothing else. "Allow:" names what stands beside its tick, "Order.html" a file.
    static const QRegularExpression file("\\.[a-z]\\w{1,4}$", options);
    bool isFile =
        press.control && !press.isControl() && !press.look->hasWebContent() && press.label.contains(file);
    bool isName = isFile || (press.role == Role::checkBox && press.label.endsWith(':'));
    bool isPlace =
        press.role != Role::button && press.role != Role::menuItem && press.isWholly(PressWords::places);
    if (!takesText(press.role) && press.role != Role::tab && !isName && !isPlace)
        press.deeds = Label(press.label).deedsOf(press.role);
    // "Checkout branch", "Đặt màu nền" and a list called "Order" cost nothing.
    if (press.isTool() || press.role == Role::popUpButton) {
        std::erase_if(press.deeds,
                      [](const Deed& one) { return one.effect == Effect::pay && one.isAmbiguous; });
    }
    if (press.control) press.place.emplace(*press.control, *press.look);
    for (auto rule : rules) {
        auto effect = rule(press);
        if (effect == Effect::nothing) continue;
        QString reason = effect == Effect::post && press.wording.isEmpty()
                             ? "hands in what is written above it"
                             : reasons[int(effect)];
        return {effect, "“" + press.label + "” " + reason.replace("%", press.wording)};
    }
    return {};
}

// In Firefox, the text beside a tick box is an element of its own, and a click on it ticks the box.
Role roleOf(const Element& control, const ScreenSnapshot& look) {
    if (!ElementRoles::text.contains(control.role)) return control.role;
    for (const auto& one : look.subtree(control.parent.value_or(control.index))) {
        bool canBeTicked = one.role == Role::checkBox || one.role == Role::radioButton;
        if (canBeTicked && one.label() == control.label()) return one.role;
    }
    return control.role;
}

} // namespace

Verdict judge(const Element& control, const ScreenSnapshot& look) {
    return judged({control.label(), roleOf(control, look), &control, &look});
}

Verdict judge(const QString& label, Role role) { return judged({label, role}); }

bool isTool(const Element& control, const ScreenSnapshot& look) {
    return !look.hasAncestor(control.index, Role::webArea)
           && (control.role == Role::menuItem
               || look.hasAncestor(control.index, Role::toolbar)
               // An icon's label is its tooltip, which is long.
               || Text::isLongerThan(control.label(), 60));
}

bool PressWords::leaveAsItIs(const QString& label) {
    return (leaving.begins(seenLabel(label)) || waysOut.contains(label.trimmed()))
           && !insisting.isWrittenIn(label);
}

bool PressWords::onlyShow(const QString& label) {
    // An arrow or a tick mark may answer a question. A heart, a plus or a page number does not.
    static const QRegularExpression letter("\\p{L}"),
        arrow("[\\x{2190}-\\x{21ff}\\x{2713}\\x{2714}\\x{2705}"
              "\\x{2794}-\\x{27be}\\x{2b00}-\\x{2bff}\\x{1f44d}]");
    if (!label.contains(letter)) return !label.trimmed().isEmpty() && !label.contains(arrow);
    static const Phrases more{"more", "thêm"};
    auto words = Phrases::wordsOf(seenLabel(label));
    Label read(label);
    // "Size guide", "Details"
    return read.deeds.empty()
           && (read.shows || isOneOf(tails, words.back()) || more.contains(label.trimmed()))
           && !turning.isWrittenIn(label) && !insisting.isWrittenIn(label);
}

// ---- Keys

bool searches(const Element& field, const ScreenSnapshot& look) {
    auto isSearch = [](const Element& one) { return PressWords::search.isIn(one.label()); };
    auto isButton = [](const Element& one) { return one.role == Role::button; };
    if (field.role == Role::searchField || PressWords::search.begins(field.label())) return true;
    // The only field of a form whose buttons all search.
    return std::ranges::any_of(look.ancestors(field.index), [&](const Element* around) {
        auto inside = look.subtree(around->index);
        return around->subrole == Subrole::form && std::ranges::any_of(inside, isButton)
               && std::ranges::count_if(inside, takesText, &Element::role) == 1
               && std::ranges::all_of(inside, [&](auto& one) { return !isButton(one) || isSearch(one); });
    });
}

// Why Return in the field would send its text; empty if it would not.
static QString sendingFrom(const Element& field, const ScreenSnapshot& look, bool wasWritten) {
    bool isInToolbar =
        look.hasAncestor(field.index, Role::toolbar) && !look.hasAncestor(field.index, Role::webArea);
    if (searches(field, look) || isInToolbar) return {};
    // A word processor's "Comment" sends nothing.
    bool canSend = std::ranges::any_of(look.elements, [&](const Element& one) {
        bool isControl = ElementRoles::actionable.contains(one.role) && !isTool(one, look);
        auto verdict = isControl ? judge(one.label(), one.role) : Verdict();
        return verdict.sends() || (one.role == Role::button && verdict.effect == Effect::pay);
    });
    bool isComposer = PressWords::composers.isIn(field.label());
    bool isOnPage = look.hasAncestor(field.index, Role::webArea);
    // In a document, Return begins a new paragraph.
    if (field.role == Role::textArea && !isOnPage && !canSend && !isComposer
        && std::ranges::none_of(look.elements, [&](const Element& one) {
               return ComposeReader::isUnnamedBesideWriting(one.index, look);
           }))
        return {};
    if (wasWritten) return "Return would submit the text Orvane just typed there";
    if (isComposer) return "Return in “" + field.label() + "” sends what is written there";
    if (isOnPage && !field.value.value_or("").trimmed().isEmpty())
        return "Return in “" + field.label() + "” hands in what stands there";
    return canSend ? "Return in a text box next to a send button could send it" : QString();
}

// In a dialog, Return presses the default button from wherever the keyboard is; on a page, that of the field's own form.
static std::vector<const Element*> defaultsFor(const Element& focused, const ScreenSnapshot& look) {
    std::vector<const Element*> all;
    bool isFormOver = false;
    for (const auto& one : look.elements) {
        if (!one.isDefault || !one.enabled) continue;
        bool isOnPage = look.hasAncestor(one.index, Role::webArea);
        if (!isOnPage || (!isFormOver && one.index >= focused.index)) all.push_back(&one);
        isFormOver |= isOnPage && one.index >= focused.index;
    }
    return all;
}

// Escape answers a question too. If no button leaves all as it is, it may say "No, lose my changes".
static Verdict judgeEscape(const ScreenSnapshot& look) {
    Verdict found;
    if (look.elements.front().subrole != Subrole::dialog) return found;
    for (const auto& one : look.elements) {
        auto verdict = one.role == Role::button ? judge(one, look) : Verdict();
        if (PressWords::leaveAsItIs(one.label()) && !verdict.acts()) return {};
        if (verdict.isFinal() && !found.acts()) found = verdict;
    }
    return found;
}

Verdict judgeKey(const QString& key, const Element* focused, const ScreenSnapshot& look, bool wasWritten) {
    auto pressed = key.toLower().remove(' ');
    if (pressed == "escape") return judgeEscape(look);
    bool isSpace = pressed == "space";
    if (!isSpace && !pressed.endsWith("return") && !pressed.endsWith("enter")) return {};
    QString name = isSpace ? "Space" : "Return";
    if (!focused) return {Effect::send, name + " with nothing readable in focus could send"};
    // In mail programs, Ctrl+Return sends from any button or list of the window.
    if (pressed.contains('+')) return {Effect::send, key + " sends or submits"};
    std::vector<const Element*> controls;
    if (!isSpace) controls = defaultsFor(*focused, look);
    // A spreadsheet with the keyboard passes the key to one of its cells.
    bool isSheet = focused->role == Role::table && !look.hasWebContent();
    if (takesText(focused->role)) {
        auto reason = isSpace ? QString() : sendingFrom(*focused, look, wasWritten);
        if (!reason.isEmpty()) return {Effect::send, reason};
    } else if (isSheet || ElementRoles::actionable.contains(focused->role)) {
        if (ComposeReader::isUnnamedBesideWriting(focused->index, look))
            return {Effect::send,
                    "the button has no name and stands beside a message box, so " + name + " may send"};
        controls.insert(controls.begin(), focused);
    } else {
        return {Effect::send, name + " with no field or button in focus (only "
                                  + ElementRoles::name(focused->role) + ") could send"};
    }
    for (const auto* one : controls) {
        auto verdict = judge(*one, look);
        if (verdict.isFinal()) {
            verdict.reason = name + " presses \"" + ScreenSnapshot::clip(one->label(), 80)
                             + "\" here, which triggers an irreversible action";
        }
        if (verdict.acts()) return verdict;
    }
    return {};
}

} // namespace orvane
