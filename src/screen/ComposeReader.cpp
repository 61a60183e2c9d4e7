/*
 * Works out from a snapshot of a window where a message is being written, which control would send
 * it, and whether a button hands in a form. An element's subtree is the range of numbers from its
 * index up to, but not including, its end, so containment is a comparison of numbers. Writing
 * gathers the fields and sending controls, and areas groups them for the questions about e-mails
 * and contact forms. The judgement on web forms starts from a button instead and looks back at
 * what was filled in above it. Results hold numbers or pointers that belong to the snapshot passed
 * in.
 */
#include "screen/ComposeReader.h"

#include "base/Text.h"
#include "screen/Surroundings.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace orvane {

// isEmail needs a field that matches this list or the next one, while messageField looks for a
// field that matches neither.
const Phrases ComposeReader::recipientWords{"to",  "recipient",  "recipients", "cc",
                                            "bcc", "người nhận", "tới",        "đến"};
const Phrases ComposeReader::subjectWords{"subject", "title", "tiêu đề", "chủ đề"};

// An ancestor that is a toolbar makes the element a tool, unless its label has a recipient or
// subject word. A search word outweighs that exception, so a toolbar field to search by subject is
// still a tool.
bool ComposeReader::isInToolbar(const ScreenSnapshot::Element& element, const ScreenSnapshot& look) {
    if (!look.hasAncestor(element.index, Role::toolbar)) return false;
    auto label = element.label();
    bool isOfLetter = recipientWords.isIn(label) || subjectWords.isIn(label);
    return !isOfLetter || PressWords::search.isIn(label);
}

// A field refused here is missing from the areas and from the filled fields of a form. Password
// fields are among those refused, which is why FilledForm has to note them separately.
bool ComposeReader::isWritingField(const ScreenSnapshot::Element& element, const ScreenSnapshot& look) {
    return ElementRoles::editable.contains(element.role) && element.role != Role::searchField
           && !element.isSecure() && !PressWords::search.isIn(element.label()) && !isInToolbar(element, look);
}

namespace {

// A window's writing fields and sending controls. Judges each element once, because there are thousands.
class Writing {
public:
    // Goes through the elements in snapshot order, so the lists come out ascending, as the binary
    // searches below need. The snapshot is held by reference and must outlive this object.
    explicit Writing(const ScreenSnapshot& look) : m_look(look) {
        for (const auto& one : look.elements) {
            if (ComposeReader::isWritingField(one, look)) fields.push_back(one.index);
            // A role in both sets counts only as a field. Otherwise the words in a text field's
            // label could turn it into a sending control.
            if (!ElementRoles::actionable.contains(one.role) || ElementRoles::editable.contains(one.role))
                continue;
            auto verdict = judge(one.label(), one.role);
            // A word processor's "Comment" and "Share" do not send its text, nor does a tick at "Sign with watermark".
            bool isOfDocument =
                verdict.effect == Effect::post
                && (isTool(one, look)
                    || (one.role == Role::checkBox && !look.hasAncestor(one.index, Role::webArea)));
            // Calls are kept apart, so that a call button beside a text does not pass for the
            // control that sends it.
            if (verdict.sends() && !isOfDocument)
                (verdict.effect == Effect::call ? m_calls : m_sends).push_back(one.index);
        }
    }

    std::vector<int> fields;

    // Climbs outwards from the field and stops at the first element that holds a send or call
    // control. With a field 12 and a Send button 15, a group from 10 to 14 holds no control, so
    // the next one, from 8 to 20, becomes the area, with all writing fields from 8 to 19.
    std::optional<ComposeReader::ComposeArea> area(int field) const {
        if (!std::ranges::binary_search(fields, field)) return {};
        for (const auto* around : m_look.ancestors(field)) {
            auto sends = within(m_sends, *around), calls = within(m_calls, *around);
            if (!sends.empty() || !calls.empty()) {
                // One of the two lists may be empty here, and front() on an empty vector is
                // undefined.
                auto first = [](const std::vector<int>& all) {
                    return all.empty() ? std::nullopt : std::optional(all.front());
                };
                // Takes in the neighbouring fields as well. Fields that stop at the same element
                // therefore give equal areas, which areas reduces to one.
                return ComposeReader::ComposeArea{within(fields, *around), first(sends), first(calls)};
            }
            // Tested after the search, so the page itself can still be the area, but the browser's
            // own controls outside it cannot.
            if (around->role == Role::webArea) return {};
        }
        return {};
    }

private:
    // Needs an ascending list. From 3, 7 and 12, an element that runs from 5 to 12 gets only 7:
    // the first search stops at 7, the second at 12, which is already outside.
    static std::vector<int> within(const std::vector<int>& all, const ScreenSnapshot::Element& around) {
        return {std::ranges::lower_bound(all, around.index), std::ranges::lower_bound(all, around.end)};
    }

    const ScreenSnapshot& m_look;
    std::vector<int> m_sends, m_calls;
};

} // namespace

// Tests the one field first, because building Writing judges every element of the window.
std::optional<ComposeReader::ComposeArea> ComposeReader::area(int field, const ScreenSnapshot& look) {
    const auto* element = look.element(field);
    return element && isWritingField(*element, look) ? Writing(look).area(field) : std::nullopt;
}

// Areas come in the order of the first field that led to each, so the last one returned belongs
// furthest down in reading order.
std::vector<ComposeReader::ComposeArea> ComposeReader::areas(const ScreenSnapshot& look) {
    Writing writing(look);
    std::vector<ComposeArea> all;
    for (int field : writing.fields) {
        auto area = writing.area(field);
        if (area && !std::ranges::count(all, *area)) all.push_back(std::move(*area));
    }
    return all;
}

// An area with nothing but a call control is no e-mail. The area must come from this same
// snapshot, because its field numbers are looked up in it.
bool ComposeReader::isEmail(const ComposeArea& area, const ScreenSnapshot& look) {
    return area.send && std::ranges::any_of(area.fields, [&](int field) {
               auto label = look.element(field)->label();
               return recipientWords.isIn(label) || subjectWords.isIn(label);
           });
}

bool ComposeReader::hasKeyboard(const ComposeArea& area, const ScreenSnapshot& look) {
    // The focus may be on an element inside the field, so its whole subtree is asked.
    return std::ranges::any_of(area.fields, [&](int field) {
        return std::ranges::any_of(look.subtree(field), &ElementFacts::focused);
    });
}

std::optional<ComposeReader::ComposeArea> ComposeReader::currentEmail(const ScreenSnapshot& look,
                                                                      const ScreenTask& task) {
    auto emails = areas(look);
    std::erase_if(emails, [&](const ComposeArea& area) { return !isEmail(area, look); });
    // The task remembers the button by its node, while an area knows only its number in this
    // snapshot, so the node is looked up to compare them. The send control is certain to be there,
    // because isEmail has already required it.
    auto isWritten = [&](const ComposeArea& area) {
        return task.letter.sendButton && look.element(*area.send)->node == *task.letter.sendButton;
    };
    // Goes through all e-mails before the keyboard is considered, so a letter written for the
    // request wins even if the focus has moved to another one.
    for (const auto& area : emails) {
        if (isWritten(area)) return area;
    }
    for (const auto& area : emails) {
        if (hasKeyboard(area, look)) return area;
    }
    return emails.empty() ? std::nullopt : std::optional(emails.back());
}

const ScreenSnapshot::Element* ComposeReader::messageField(const ComposeArea& area,
                                                           const ScreenSnapshot& look) {
    // Goes backwards, because address and subject rows usually stand above the message. With To,
    // Subject and a text below them, the last field is returned at once.
    for (auto field = area.fields.rbegin(); field != area.fields.rend(); ++field) {
        const auto* element = look.element(*field);
        auto label = element->label();
        if (!recipientWords.isIn(label) && !subjectWords.isIn(label)) return element;
    }
    return nullptr;
}

// Excludes a browser's own buttons and other tabs. Mail programs show pages too, but not their addresses.
static bool isInPage(const ScreenSnapshot::Element& element, const ScreenSnapshot& look) {
    auto isBrowsed = [&](const ScreenSnapshot::Element& page) {
        static const std::set<QString> schemes{"http", "https", "file"};
        if (page.role != Role::webArea || !page.address || !schemes.contains(page.address->scheme()))
            return false;
        auto place = page.address->isLocalFile() ? page.address->fileName() : page.address->host();
        if (place.startsWith("www.")) place = place.sliced(4);
        return std::ranges::any_of(look.elements, [&](const ScreenSnapshot::Element& field) {
            return ElementRoles::editable.contains(field.role)
                   && !look.hasAncestor(field.index, Role::webArea)
                   && field.value.value_or("").contains(place, Qt::CaseInsensitive);
        });
    };
    auto page = std::ranges::find_if(look.elements, isBrowsed);
    // Without a browsed page there is nothing to tell apart, so every element passes. Otherwise
    // only those inside the first such page do, which shuts out the browser's own controls.
    return page == look.elements.end() || (element.index > page->index && element.index < page->end);
}

// "New message", "Write a new message", but not "New message from Lan".
static bool opensMessage(const QString& label) {
    static const Phrases verbs{"compose", "soạn", "soạn thư", "viết thư"};
    static const std::vector<QString> ends{"new message", "new email", "new mail", "new e mail",
                                           "compose",     "soạn thư",  "thư mới",  "tin nhắn mới",
                                           "soạn",        "viết thư"};
    // Removes a note in brackets at the end, so "Compose (Ctrl+N)" is read as "Compose".
    static const QRegularExpression shortcut(R"(\s*\([^()]*\)\s*$)");
    auto words = Text::words(Text::fold(QString(label).remove(shortcut)));
    // Long labels are sentences or titles rather than commands. "Write a new message" has four
    // words and passes by its ending; "New message from Lan" also has four, but neither its first
    // word nor its ending fits.
    if (words.empty() || words.size() > 5) return false;
    auto said = Text::joined(words, " ");
    return verbs.contains(words.front()) || std::ranges::any_of(ends, [&](const QString& end) {
               auto wanted = Text::fold(end);
               // The space before the ending makes it start at a word, so "decompose" does not
               // pass for "compose".
               return said == wanted || said.endsWith(" " + wanted);
           });
}

const ScreenSnapshot::Element* ComposeReader::composeControl(const ScreenSnapshot& look) {
    static const std::set<Role> buttons{Role::button, Role::link, Role::menuButton, Role::menuItem};
    // A label such as "Send new message" would fit by its ending, so whatever judge takes for
    // sending is left out. isInPage comes last because it searches the whole window.
    auto opens = [&](const ScreenSnapshot::Element& one) {
        return buttons.contains(one.role) && (opensMessage(one.label()) || opensMessage(one.description))
               && !judge(one.label(), one.role).sends() && isInPage(one, look);
    };
    // The first match in reading order wins. The pointer leads into the snapshot and is valid only
    // as long as that is.
    auto found = std::ranges::find_if(look.elements, opens);
    return found == look.elements.end() ? nullptr : &*found;
}

// Labels of the fields in which a form asks who writes.
static const Phrases writerWords{"your name", "your email", "your e mail", "full name", "first name",
                                 "name",      "email",      "e mail",      "họ tên",    "họ và tên",
                                 "tên",       "phone",      "điện thoại"};

namespace {

// The fields filled in above a form's submit button.
struct FilledForm {
    // `fields` counts the writing fields that are not empty, and `texts` those among them with a
    // word or a long number.
    int texts = 0, fields = 0;
    bool hasMessage = false, hasPassword = false, saysWho = false, isTicked = false;

    FilledForm(const ScreenSnapshot::Element& button, const ScreenSnapshot& look) {
        // A short number or a date is no text.
        static const QRegularExpression words(R"(\p{L}{2}|\d{7})");
        // Walks back from the button towards the start of the window, until it meets another
        // default button or a web page.
        for (int i = button.index - 1; i >= 0; --i) {
            const auto& one = *look.element(i);
            // Fields above another form's button belong to that form.
            if (one.isDefault || one.role == Role::webArea) break;
            // Noted before the test below, which skips password fields. An empty password field
            // counts too.
            hasPassword |= one.isSecure();
            isTicked |= one.role == Role::checkBox && one.value == "1";
            auto text = one.value.value_or("").trimmed();
            if (!ComposeReader::isWritingField(one, look) || text.isEmpty()) continue;
            ++fields;
            // Two letters in a row or seven digits in a row make a text: "ok" counts, but "42" and
            // "12/05/2019" do not.
            texts += text.contains(words);
            hasMessage |= one.role == Role::textArea;
            saysWho |= writerWords.isIn(one.label());
        }
    }

    // The form asks for one name and has a way out beside the button, as for a new folder.
    bool isName(const ScreenSnapshot::Element& button, const ScreenSnapshot& look) const {
        // A button without a parent is given the whole window, which starts at element 0.
        auto beside = look.subtree(button.parent.value_or(0));
        return fields == 1 && !hasMessage && std::ranges::any_of(beside, [](const auto& one) {
                   return one.role == Role::button && PressWords::leaveAsItIs(one.label());
               });
    }

    // A form to sign in asks who the person is, and no more.
    bool signsIn(const ScreenSnapshot& look) const {
        static const Phrases words{"sign in", "log in", "login", "đăng nhập"};
        auto speaks = [](const ScreenSnapshot::Element& one) {
            return one.role == Role::heading && words.isIn(one.name());
        };
        // A user name with a password gives one field, because the password is not counted in
        // `fields`. A second filled field or a filled text area means that more is asked than who
        // the person is.
        return !hasMessage && fields <= 1
               && (hasPassword || words.isIn(look.windowTitle) || std::ranges::any_of(look.elements, speaks));
    }
};

} // namespace

bool ComposeReader::isInPageOfApp(const ScreenSnapshot::Element& control, const ScreenSnapshot& look) {
    static const std::set<QString> schemes{"about", "chrome", "resource"};
    // Sites can fill about:blank and about:srcdoc with content of their own, so these do not count
    // as pages of the app.
    static const std::set<QString> madeBySites{"blank", "srcdoc"};
    auto around = look.ancestors(control.index);
    // The nearest page decides, so in a frame the frame's address counts and not that of the page
    // around it.
    auto page = std::ranges::find(around, Role::webArea, &ScreenSnapshot::Element::role);
    return page != around.end() && (*page)->address && schemes.contains((*page)->address->scheme())
           && !madeBySites.contains((*page)->address->path());
}

bool ComposeReader::handsIn(const ScreenSnapshot::Element& button, const ScreenSnapshot& look) {
    // These buttons fetch an answer and leave nothing on the site.
    static const Phrases asking{"translate", "calculate", "convert", "check",
                                "go",        "look up",   "dịch",    "tính"};
    static const Phrases onward{"next",   "continue",  "sign in",  "log in",   "log on",
                                "verify", "tiếp theo", "tiếp tục", "đăng nhập"};
    auto label = button.label();
    // "Go" may also send a message, if it is not the form's default button. So may "Reply" beside "Cancel".
    bool isBesideCancel = std::ranges::any_of(Surroundings(button, look).beside(), [](const auto* one) {
        return PressWords::leaveAsItIs(one->label());
    });
    // Applies to buttons that are not the default: the label must agree to something, or a way out
    // such as Cancel must stand beside it and the label must not merely show something.
    bool isYes =
        button.role == Role::button
        && (PressWords::agreeing.contains(label) || (isBesideCancel && !PressWords::onlyShow(label)));
    // A default button passes unless its label asks for an answer; any other must be a yes. These
    // tests come before FilledForm, which reads back through the elements above the button.
    if (!look.hasAncestor(button.index, Role::webArea) || ElementRoles::editable.contains(button.role)
        || isInPageOfApp(button, look) || PressWords::search.isIn(label)
        || (button.isDefault ? asking.isIn(label) : !isYes))
        return false;
    FilledForm form(button, look);
    if ((onward.isIn(label) && form.signsIn(look)) || form.isName(button, look)) return false;
    // Without the mark of a default button, only a filled text area is proof enough.
    if (!button.isDefault) return form.hasMessage;
    // A default "Next" below a filled "City" hands nothing in yet, but below a filled "Your name"
    // it does, through `saysWho`. With a label that is neither onward nor only for showing, any
    // text or tick is enough.
    bool isUnclear = !PressWords::onlyShow(label) && !onward.isIn(label) && (form.texts > 0 || form.isTicked);
    return form.hasMessage || form.saysWho || isUnclear;
}

bool ComposeReader::isContactForm(int send, const ScreenSnapshot& look) {
    if (!look.hasAncestor(send, Role::webArea)) return false;
    auto all = areas(look);
    // The control must be the first one that sends in its area. An area with only a call has no
    // value here and cannot match.
    auto area = std::ranges::find(all, std::optional(send), &ComposeArea::send);
    if (area == all.end()) return false;
    bool asksWho = false;
    // One recipient field settles it, since the text then goes to somebody the person names. Empty
    // fields count here too, because only labels are read.
    for (int field : area->fields) {
        auto label = look.element(field)->label();
        if (recipientWords.isIn(label)) return false;
        asksWho |= writerWords.isIn(label);
    }
    return asksWho;
}

bool ComposeReader::isUnnamedBesideWriting(int element, const ScreenSnapshot& look) {
    static const std::set<Role> buttons{Role::button, Role::menuButton, Role::link, Role::image};
    // Parts of a window that hold unrelated things. The climb below ends at them, so a text field
    // elsewhere in the window is not taken for a neighbour.
    static const std::set<Role> farApart{Role::window,  Role::webArea,    Role::list,    Role::table,
                                         Role::outline, Role::splitGroup, Role::tabGroup};
    const auto* control = look.element(element);
    // An arrow or a paper plane is no name, but the signs of a calculator are.
    static const QString calculates("+-−±×÷*/=√%().,");
    // "=" and "7" are names, an arrow is not. The test for emptiness is needed because all_of is
    // true for an empty label.
    auto isNamed = [](const QString& label) {
        bool isSum = std::ranges::all_of(label, [](QChar one) { return calculates.contains(one); });
        return (isSum && !label.isEmpty())
               || std::ranges::any_of(label, [](QChar one) { return one.isLetterOrNumber(); });
    };
    if (!control || !buttons.contains(control->role) || isNamed(control->label())
        || !control->value.value_or("").isEmpty())
        return false;
    auto around = look.ancestors(element);
    // Looks at no more than six elements around the control, and tests each for being too wide
    // before searching it.
    for (size_t i = 0; i < around.size() && i < 6; ++i) {
        if (farApart.contains(around[i]->role)) return false;
        if (std::ranges::any_of(look.subtree(around[i]->index),
                                [&](const auto& one) { return isWritingField(one, look); }))
            return true;
    }
    return false;
}

QString ComposeReader::fileName(const QString& shown) {
    // Only the gap is matched, as the ending stands in a lookahead: "report .pdf (17K)" becomes
    // "report.pdf (17K)". A dot with a space after it is left alone.
    static const QRegularExpression gap(R"(\s+(?=\.[^\s.]+(?:\s|$)))");
    return QString(shown).remove(gap).trimmed();
}

bool ComposeReader::shows(const QString& fileName, const QString& text) {
    auto shown = Text::fold(ComposeReader::fileName(text));
    if (shown.contains(Text::fold(fileName))) return true;
    // For a name that was cut, the start of its stem is enough. "quarterly-report-2019.pdf" has a
    // stem of 21 characters, so a text with "quarterly-report" shows it. A stem below 12, as in
    // "notes.pdf", is too common a word and needs the full name.
    auto stem = Text::fold(QFileInfo(fileName).completeBaseName());
    return Text::length(stem) >= 12 && shown.contains(Text::first(stem, 16));
}

int ComposeReader::timesShown(const QString& fileName, const ScreenSnapshot& look) {
    int times = 0;
    for (int i = 0; i < int(look.elements.size());) {
        const auto& element = look.elements[i];
        if (ElementRoles::editable.contains(element.role)) {
            // Jumps over everything inside the field, so a name written in the text itself is not
            // counted.
            i = element.end;
            continue;
        }
        // An element with the name in both label and value counts once, but a parent and a child
        // that both show it count twice.
        times += shows(fileName, element.label()) || shows(fileName, element.value.value_or(""));
        ++i;
    }
    return times;
}

// ---- Programs that chat

static bool isInHistory(const ScreenSnapshot::Element& element, const ScreenSnapshot& look) {
    // Messages usually stand in one of these, and what people write there says nothing about who
    // they are writing to.
    static const std::set<Role> histories{Role::list, Role::table, Role::outline};
    return std::ranges::any_of(look.ancestors(element.index), [](const ScreenSnapshot::Element* one) {
        return histories.contains(one->role);
    });
}

// The nearest page or split view limits the search, so other panes do not count. Without either,
// the outermost element is used, and the caller checks for null.
static const ScreenSnapshot::Element* conversationAround(int send, const ScreenSnapshot& look) {
    auto around = look.ancestors(send);
    for (const auto* one : around) {
        if (one->role == Role::webArea || one->role == Role::splitGroup) return one;
    }
    return around.empty() ? look.element(0) : around.back();
}

bool ComposeReader::looksLikeBotConversation(int send, const ScreenSnapshot& look) {
    // Matches a handle that ends in "bot", such as "@weather_bot", but not "@botany".
    static const QRegularExpression handle(R"(@[A-Za-z0-9_]*bot\b)",
                                           QRegularExpression::CaseInsensitiveOption);
    static const Phrases startButtons{"start", "restart", "khởi động"};
    const auto* scope = conversationAround(send, look);
    if (!scope) return false;
    return std::ranges::any_of(look.subtree(scope->index), [&](const ScreenSnapshot::Element& one) {
        auto text = one.name().trimmed();
        // Skips long texts, fields and the messages themselves, so that a person who merely
        // mentions a bot is not taken for one.
        if (ElementRoles::editable.contains(one.role) || text.isEmpty() || Text::isLongerThan(text, 48)
            || isInHistory(one, look))
            return false;
        auto words = Text::words(Text::fold(text));
        // "bot" must be a word of its own in a short text: "Weather Bot" counts, "Robot" does not.
        bool isNamedBot = !Text::isLongerThan(text, 32) && std::ranges::count(words, QString("bot"));
        bool isButton = one.role == Role::button || one.role == Role::link;
        return handle.match(text).hasMatch() || isNamedBot
               || (isButton && startButtons.containsWordsOf(text));
    });
}

} // namespace orvane
