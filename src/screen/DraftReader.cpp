// Reads from a window what its Send control would send. Each element there is part of the draft, is known to send nothing,
// or is listed as unread.

#include "base/Text.h"
#include "formats/FileKind.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

QString ComposeReader::choice(const ScreenSnapshot::Element& element) {
    auto label = element.label(), value = element.value.value_or("");
    if (element.role == Role::checkBox || element.role == Role::radioButton || element.role == Role::row)
        return value == "1" ? "☑ " + label : "";
    bool isChoice = element.role == Role::popUpButton || element.role == Role::slider
                    || element.role == Role::incrementor;
    if (!isChoice) return {};
    return value.isEmpty() || value == label ? label : label + ": " + value;
}

namespace {

using Element = ScreenSnapshot::Element;
using Kind = SendKind;

// The words before a person's name in a chat's text field, and in the chat's own name.
const std::vector<QString> messagePrefixes{"tin nhắn tới", "tin nhắn đến", "nhắn tin tới", "nhắn tin cho",
                                           "viết cho",     "gửi tới",      "message to",   "write to",
                                           "messaging",    "message"};
const std::vector<QString> conversationPrefixes{"cuộc trò chuyện với", "đoạn chat với", "trò chuyện với",
                                                "conversation with", "chat with"};

bool isEditable(const Element& element) { return ElementRoles::editable.contains(element.role); }
bool isSame(const QString& one, const QString& other) { return one.compare(other, Qt::CaseInsensitive) == 0; }
bool writes(const Element& element) { return isEditable(element) && element.role != Role::searchField; }

// "Message to Lan" labels a message field, not a recipient field.
bool asksForMessage(const QString& label) {
    return std::ranges::any_of(messagePrefixes, [words = Text::fold(label)](const QString& prefix) {
        return Text::hasWords(words, Text::fold(prefix));
    });
}

// A title that names a screen, not a person or a subject.
bool isGeneric(const QString& text) {
    static const Phrases headings{"soạn",     "compose", "chats",       "đoạn chat", "messages",
                                  "tin nhắn", "inbox",   "hộp thư đến", "search",    "tìm kiếm"};
    return headings.contains(text);
}

// The words after one of the phrases, with their accents.
std::optional<QString> after(const QString& text, const std::vector<QString>& phrases) {
    // Composed, a text and its folded form have the same length.
    auto written = Text::composed(text).trimmed();
    auto low = Text::fold(written);
    if (low.size() != written.size()) return {};
    for (const auto& phrase : phrases) {
        auto wanted = Text::fold(phrase) + " ";
        auto start = low.indexOf(wanted);
        if (start < 0) continue;
        auto name = written.mid(start + wanted.size());
        auto isMark = [](QChar one) { return one.isPunct() || one.isSpace(); };
        while (!name.isEmpty() && isMark(name.front())) name.remove(0, 1);
        while (!name.isEmpty() && isMark(name.back())) name.chop(1);
        if (ScreenSnapshot::says(name) && !Text::isLongerThan(name, 60)) return name;
    }
    return {};
}

// The file that an element shows with its size, as mail apps list attachments: "id_rsa 2 KB", "report .pdf (17K)".
std::optional<QString> fileWithSize(const Element& element) {
    static const QRegularExpression size(
        R"(^(.+?)\s+(?:\d[\d.,]*\s*(?:bytes?|[kmg]i?b)|\(\d[\d.,]*\s*(?:bytes?|[kmg]i?b|[bkmg])\))$)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption
            | QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression ending(R"(\.[\p{L}\p{N}_]+$)");
    // "6 attachments 17 KB" is the heading of their list.
    static const Phrases headings{"attachment", "attachments", "files", "đính kèm"};
    auto text = element.label().trimmed();
    if (Text::isLongerThan(text, 300)) return {};
    auto found = size.match(text);
    if (!found.hasMatch()) return {};
    auto name = ComposeReader::fileName(found.captured(1));
    bool isNamedAsFile = ending.match(name).hasMatch();
    // "Up to 25 MB" is no file either.
    bool isText = ElementRoles::text.contains(element.role);
    return isNamedAsFile || (!isText && !headings.isIn(name)) ? std::optional(name) : std::nullopt;
}

// The endings that mark a file name within a text. Those of web pages are left out, because web addresses have them too.
QString fileEndings() {
    QStringList endings;
    for (const auto& kind : FileKind::all()) {
        if (kind.reader == FileKind::Reader::webPage) continue;
        for (const auto& some : {kind.endings, kind.rareEndings})
            endings += QStringList(some.begin(), some.end());
    }
    return endings.join('|');
}

// The files chosen in a page's file field: "plans.txt", "3 files".
std::optional<QString> chosenFile(const Element& element) {
    static const Phrases none{"no file chosen",
                              "no file selected",
                              "no files selected",
                              "chưa có tệp nào được chọn",
                              "không có tệp nào được chọn",
                              "không tệp nào được chọn"};
    if (element.identifier != "file-field") return {};
    auto chosen = element.value.value_or("").trimmed();
    return chosen.isEmpty() || none.isIn(chosen) ? std::nullopt : std::optional(chosen);
}

// The count in "3 attachments 17 KB", the heading of a list that may be folded, or in "3 files", a page's file field.
int filesCounted(const QString& text) {
    static const QRegularExpression count(
        R"(^(?:\+\d+\s+)?(\d+)\s+(?:attachments?|files?|tệp|đính kèm)\b(?!\.\w))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return Text::isLongerThan(text, 60) ? 0 : count.match(text).captured(1).toInt();
}

// The names of all attachments, whether Orvane, the person or the app added them.
std::vector<QString> attachments(std::span<const Element> elements, const ScreenTask& task) {
    static const QRegularExpression fileName(R"([\p{L}\p{N}_.()\-]+\.(?:)" + fileEndings() + R"()\b)",
                                             QRegularExpression::CaseInsensitiveOption
                                                 | QRegularExpression::UseUnicodePropertiesOption);
    std::optional<double> top;
    for (const auto& one : elements) {
        if (isEditable(one) && one.frame) top = std::min(top.value_or(one.frame->top()), one.frame->top());
    }
    std::vector<QString> names, texts;
    int readTo = 0;
    for (const auto& one : elements) {
        // Pictures in the text are sent too.
        if (one.role == Role::image && one.index < readTo)
            names.push_back(one.label().isEmpty() ? "picture" : one.label());
        if (isEditable(one)) readTo = std::max(readTo, one.end);
        if (one.identifier == "file-field") {
            if (auto chosen = chosenFile(one)) names.push_back(*chosen);
            readTo = one.end;
        }
        bool isFarAbove = top && one.frame && one.frame->height() > 0 && one.frame->top() < *top - 120;
        if (one.index < readTo || isFarAbove) continue;
        if (auto name = fileWithSize(one)) {
            // Two files may have the same name.
            names.push_back(*name);
            readTo = one.end;
            continue;
        }
        texts.push_back(one.label());
        texts.push_back(one.value.value_or(""));
    }
    for (const auto& [name, path] : task.letter.attached) {
        auto shows = [&name = name](const QString& shown) { return ComposeReader::shows(name, shown); };
        auto listed = std::ranges::find_if(names, shows);
        if (listed != names.end()) {
            // The list may cut the name.
            *listed = name;
        } else if (std::ranges::any_of(texts, shows)) {
            names.push_back(name);
        }
    }
    for (const auto& text : texts) {
        for (auto found = fileName.globalMatch(text); found.hasNext();) {
            auto shown = found.next().captured();
            auto isKnown = [&](const QString& name) {
                return Text::fold(name).contains(Text::fold(shown)) || ComposeReader::shows(name, shown);
            };
            if (std::ranges::none_of(names, isKnown)) names.push_back(shown);
        }
    }
    return names;
}

// ---- Recipients

// Labels of the buttons beside addresses. Any other button there is a recipient.
const Phrases rowTools{"add",   "select", "choose", "show",     "hide",         "open",   "more",
                       "other", "expand", "remove", "edit",     "close",        "thêm",   "chọn",
                       "hiện",  "ẩn",     "mở",     "contacts", "address book", "danh bạ"};

// The recipients in a text: its addresses, and names without one.
std::vector<QString> recipientsIn(const QString& text) {
    auto found = RequestWords::emailsInAnyScript(text);
    if (found.empty()) {
        if (ScreenSnapshot::says(text)) found.push_back(text.trimmed());
        return found;
    }
    // The names that belong to the addresses.
    static const QRegularExpression named(R"((?:"[^"]*"|[^,;<>"]*)<[^<>]*>|\([^()]*\))"), between("[,;\n]");
    auto rest = QString(text).remove(named);
    for (const auto& address : found) rest.replace(address, ",");
    for (const auto& piece : rest.split(between)) {
        if (ScreenSnapshot::says(piece)) found.push_back(piece.trimmed());
    }
    return found;
}

class Form {
public:
    Form(int send, const ScreenSnapshot& look, Kind kind, const ScreenTask& task)
        : m_send(send), m_look(look), m_kind(kind), m_task(task) {}

    OutboundDraft read();
    std::vector<Element> folded();

private:
    void look();
    void count();
    bool holds(const std::vector<int>& counts, const Element& around) const {
        return counts[size_t(around.end)] > counts[size_t(around.index)];
    }
    bool spansAnotherForm(const Element& around) const;
    bool isInOtherForm(const Element& field) const;
    bool isTool(const Element& element) const;
    const Element* nearest() const;
    const Element* container() const;
    void readFields(const Element& around);
    void readRecipientsShown(const Element& around);
    bool isWrittenWithin(const Element& label, const QString& text) const;
    void readRow(const Element& field);
    void readRowsWithoutFields(const Element& around);
    void readChip(int index, const QString& label, int& next);
    std::vector<QString> unread(const Element& around, const std::vector<QString>& files) const;
    QString body() const;
    QString choices() const;
    QString form() const;
    std::optional<QString> emailSubject() const;
    QString sender(const Element& around) const;
    QString earlier() const;
    std::vector<QString> recipients() const;

    int m_send;
    const ScreenSnapshot& m_look;
    Kind m_kind;
    const ScreenTask& m_task;

    // The elements around the control, the nearest first, up to its web page.
    std::vector<const Element*> m_around;
    // How many fields, and how many controls that send, come before each element.
    std::vector<int> m_fieldsBefore{0}, m_sendersBefore{0};
    // The draft is a web form, which submits all that was written, ticked and chosen there.
    bool m_isHandedIn = false;

    // `m_parts` also holds what can be ticked or chosen.
    std::vector<const Element*> m_parts;
    std::vector<const Element*> m_fields;
    std::set<int> m_addressFields;
    std::vector<QString> m_recipients;
    std::optional<QString> m_subject;
};

void Form::look() {
    for (const auto* one : m_look.ancestors(m_send)) {
        m_around.push_back(one);
        if (one->role == Role::webArea) break;
    }
    bool isInPage = !m_around.empty() && m_around.back()->role == Role::webArea;
    m_isHandedIn = isInPage
                   && (m_look.element(m_send)->isDefault
                       || std::ranges::count(m_around, Subrole::form, &Element::subrole) > 0);
    count();
}

void Form::count() {
    for (const auto& one : m_look.elements) {
        bool isField = writes(one) && !one.isSecure() && !ComposeReader::isInToolbar(one, m_look);
        bool isControl = ElementRoles::actionable.contains(one.role) && !isEditable(one);
        auto does = isControl ? judge(one.label(), one.role).effect : Effect::nothing;
        m_fieldsBefore.push_back(m_fieldsBefore.back() + isField);
        m_sendersBefore.push_back(m_sendersBefore.back() + (does == Effect::send || does == Effect::post));
    }
}

// Whether the element also holds another whole form with its own Send control, which makes it too wide.
bool Form::spansAnotherForm(const Element& around) const {
    return std::ranges::any_of(m_look.subtree(around.index).subspan(1), [&](const Element& one) {
        bool holdsControl = m_send >= one.index && m_send < one.end;
        return !holdsControl && holds(m_fieldsBefore, one) && holds(m_sendersBefore, one);
    });
}

// Whether the field belongs to a form with its own button, such as a search or a newsletter.
bool Form::isInOtherForm(const Element& field) const {
    for (const auto* around : m_look.ancestors(field.index)) {
        if (around->subrole != Subrole::form) continue;
        bool isThis = m_send >= around->index && m_send < around->end;
        return !isThis
               && std::ranges::any_of(m_look.subtree(around->index), [](auto& one) { return one.isDefault; });
    }
    return false;
}

// Whether it is a tool of the window. Thunderbird keeps a letter's fields in the toolbar, with labels in any language.
bool Form::isTool(const Element& element) const {
    bool isInPage = m_look.hasAncestor(m_send, Role::webArea);
    bool isRow = m_kind == Kind::email && element.role == Role::textField && !isInPage
                 && !PressWords::search.isIn(element.label());
    return !isRow && ComposeReader::isInToolbar(element, m_look);
}

// Starts from the nearest element with a filled field, else with any field.
const Element* Form::nearest() const {
    auto tooWide = std::ranges::find_if(m_around, [&](const Element* one) { return spansAnotherForm(*one); });
    std::vector<const Element*> candidates(m_around.begin(), tooWide);
    if (candidates.empty()) candidates = m_around;

    auto firstWith = [&](auto&& fits) -> const Element* {
        for (const auto* one : candidates) {
            if (std::ranges::any_of(m_look.subtree(one->index), [&](const Element& field) {
                    return writes(field) && fits(field) && !ComposeReader::isInToolbar(field, m_look);
                }))
                return one;
        }
        return nullptr;
    };
    const auto* found = firstWith(
        [](const Element& field) { return !field.isSecure() && !field.value.value_or("").isEmpty(); });
    if (!found) found = firstWith([](const Element&) { return true; });
    bool isChat = m_kind == Kind::call || (m_kind == Kind::message && !m_isHandedIn);
    if (isChat || !found) return found;

    // A letter or a form includes all its fields, however they are grouped.
    auto belongs = [&](const Element& field) {
        bool isFilled = !field.value.value_or("").trimmed().isEmpty();
        return writes(field) && (isFilled || ComposeReader::recipientWords.isIn(field.label()))
               && !isTool(field) && !isInOtherForm(field)
               && (m_isHandedIn || !PressWords::search.isIn(field.label()));
    };
    int first = found->index, end = found->end;
    for (const auto& field : m_look.subtree(candidates.back()->index)) {
        if (!belongs(field)) continue;
        first = std::min(first, field.index);
        end = std::max(end, field.end);
    }
    auto holdsAll = [&](const Element* one) {
        bool isWholeForm = std::ranges::none_of(m_around, [&](const Element* form) {
            return form->subrole == Subrole::form && form->index < one->index;
        });
        return one->index <= first && one->end >= end && isWholeForm;
    };
    auto whole = std::ranges::find_if(candidates, holdsAll);
    return whole == candidates.end() ? candidates.back() : *whole;
}

const Element* Form::container() const {
    const auto* found = nearest();
    // A dialog with a subject field is one letter.
    auto dialog =
        std::ranges::find_if(m_around, [](const Element* one) { return one->subrole == Subrole::dialog; });
    if (dialog == m_around.end() || spansAnotherForm(**dialog)) return found;
    bool isInside = !found || (found->index > (*dialog)->index && found->index < (*dialog)->end);
    bool hasSubject = std::ranges::any_of(m_look.subtree((*dialog)->index), [](const Element& one) {
        return writes(one) && ComposeReader::subjectWords.isIn(one.label());
    });
    return isInside && hasSubject ? *dialog : found;
}

void Form::readFields(const Element& around) {
    for (const auto& field : m_look.subtree(around.index)) {
        if (field.isSecure() || isTool(field) || isInOtherForm(field)) continue;
        m_parts.push_back(&field);
        if (!writes(field)) continue;
        m_fields.push_back(&field);
        if (field.role == Role::textArea) continue;
        auto label = field.label();
        auto value = field.value.value_or("");
        if (ComposeReader::subjectWords.isIn(label)) {
            m_subject = value;
        } else if (ComposeReader::recipientWords.isIn(label) && !asksForMessage(label)) {
            m_addressFields.insert(field.index);
            auto recipients = recipientsIn(value);
            m_recipients.insert(m_recipients.end(), recipients.begin(), recipients.end());
        }
    }
}

// In Firefox, a label that contains its field also has the field's text.
bool Form::isWrittenWithin(const Element& label, const QString& text) const {
    auto inside = m_look.subtree(label.index);
    auto field = std::ranges::find_if(inside, isEditable);
    return field != inside.end() && std::ranges::count_if(inside, isEditable) == 1
           && field->role == Role::textField && isSame(field->value.value_or("").trimmed(), text);
}

// Many apps turn an address into a chip beside its field.
void Form::readRecipientsShown(const Element& around) {
    int insideText = 0;
    for (const auto& one : m_look.subtree(around.index)) {
        // An address within the letter is no recipient.
        if (one.role == Role::textArea) insideText = std::max(insideText, one.end);
        if (writes(one) || one.index < insideText || isInOtherForm(one)) continue;
        // This may be the choice of the sender's address.
        bool isOther = one.role == Role::popUpButton && !ComposeReader::recipientWords.isIn(one.label());
        for (const auto& text : {one.label(), isOther ? QString() : one.value.value_or("")}) {
            for (auto& address : RequestWords::emailsInAnyScript(text)) {
                if (!isWrittenWithin(one, address)) m_recipients.push_back(address);
            }
        }
        if (auto chip = m_task.letter.chips.find(one.label()); chip != m_task.letter.chips.end())
            m_recipients.push_back(chip->second);
    }
    for (int field : m_addressFields) readRow(*m_look.element(field));
    readRowsWithoutFields(around);
}

// A group of contacts has no address, so every name in the row of a recipient field counts.
void Form::readRow(const Element& field) {
    const auto* row = &field;
    for (const auto* around : m_look.ancestors(field.index)) {
        bool holdsOthers = (m_send >= around->index && m_send < around->end)
                           || std::ranges::any_of(m_look.subtree(around->index), [&](const Element& one) {
                                  return isEditable(one) && !m_addressFields.contains(one.index);
                              });
        if (holdsOthers) break;
        row = around;
    }
    for (int next = row->index; next < row->end;) readChip(next, field.label(), next);
}

// In Thunderbird, "To", "Cc" and their recipients stand side by side with all other elements.
void Form::readRowsWithoutFields(const Element& around) {
    int end = around.end;
    for (int i = around.index; i < end; ++i) {
        const auto& label = *m_look.element(i);
        if (label.role == Role::textArea) i = label.end - 1;
        auto says = label.name().trimmed();
        while (says.endsWith(':')) says.chop(1);
        // A label that contains its field was read with the field.
        bool isLabel = label.role == Role::staticText && label.end == label.index + 1;
        if (!isLabel || !ComposeReader::recipientWords.contains(says)) continue;
        auto next = std::ranges::find_if(m_look.elements.begin() + label.end, m_look.elements.begin() + end,
                                         isEditable);
        int last = int(next - m_look.elements.begin());
        auto field = last < end ? next->label() : QString();
        for (int chip = label.end; chip < last;) readChip(chip, field, chip);
        i = std::max(i, last - 1);
    }
}

// `label` is the label of the row's field, which the chip may repeat. `next` becomes the element after the chip.
void Form::readChip(int index, const QString& label, int& next) {
    const auto& one = *m_look.element(index);
    next = one.end;
    if (isEditable(one) || one.role == Role::popUpButton || one.role == Role::menuItem
        || one.role == Role::menu || one.identifier == "file-field"
        || m_task.letter.chips.contains(one.label()))
        return;
    static const QRegularExpression row(R"(^\s*(?:to|tới|đến)\b\s*:?|\b(?:cc|bcc|người nhận)\b\s*:?)",
                                        QRegularExpression::CaseInsensitiveOption
                                            | QRegularExpression::UseUnicodePropertiesOption);
    auto add = [&](const QString& text) {
        // "lan@example.com: press Enter to edit"
        auto said = text.section(": ", 0, 0).remove(row);
        if (!ScreenSnapshot::says(said) || Text::fold(label).contains(Text::fold(said))) return;
        for (auto& recipient : recipientsIn(said)) m_recipients.push_back(recipient);
    };
    bool acts = ElementRoles::acts(one.role);
    if (acts && (rowTools.isIn(one.label()) || ComposeReader::recipientWords.isIn(one.label()))) return;
    // The address in the title was already read, and the name belongs to it.
    if (RequestWords::emailsInAnyScript(one.title).size() == 1) return;
    bool holdsOthers = false;
    for (int i = index + 1; i < one.end; ++i) {
        const auto& part = *m_look.element(i);
        if (isEditable(part)) i = part.end - 1;
        holdsOthers |=
            !acts && !isEditable(part) && !ElementRoles::acts(part.role) && ScreenSnapshot::says(part.name());
    }
    if (!holdsOthers) return add(one.name());
    if (one.title.isEmpty()) add(one.value.value_or(""));
    next = index + 1;
}

// ---- What cannot be read

std::vector<QString> Form::unread(const Element& around, const std::vector<QString>& files) const {
    std::vector<QString> unread;
    if (!m_look.complete && around.end == int(m_look.elements.size()))
        unread.push_back("a part of the window, which holds more than Orvane can read");
    bool hasText = false;
    for (const auto* field : m_fields) {
        bool isOther = m_addressFields.contains(field->index) || field->role == Role::comboBox
                       || ComposeReader::subjectWords.isIn(field->label());
        hasText |= !isOther;
        bool isCut = field->value.value_or("").size() >= ElementFacts::mostText;
        if (!field->value || isCut) unread.push_back("“" + field->label() + "”");
    }
    if (m_kind == Kind::email && !hasText) unread.push_back("the message itself");
    for (const auto& one : m_look.subtree(around.index)) {
        bool isOnlyCounted = one.identifier == "file-field" && filesCounted(one.value.value_or("")) > 0;
        if (isOnlyCounted || filesCounted(one.label()) > int(files.size()))
            unread.push_back("“" + one.label() + "”");
        if (m_isHandedIn && one.isSecure() && !isInOtherForm(one)) unread.push_back("“" + one.label() + "”");
    }
    return unread;
}

std::vector<Element> Form::folded() {
    // Web mails fold the quoted letter.
    static const Phrases quoted{"show trimmed content", "show quoted text", "hiển thị nội dung bị cắt",
                                "hiện nội dung bị cắt"};
    look();
    std::vector<Element> all;
    const auto* around = container();
    if (!around || m_kind == Kind::call || (m_kind == Kind::message && !m_isHandedIn)) return all;
    for (const auto& one : m_look.subtree(around->index)) {
        bool isFolded = one.isFolded || (one.role == Role::button && quoted.isIn(one.label()));
        if (isFolded && !judge(one.label(), one.role).acts() && !isInOtherForm(one)) all.push_back(one);
    }
    return all;
}

// ---- All of it

QString Form::body() const {
    const Element* longest = nullptr;
    auto text = [](const Element& field) { return field.value.value_or("").trimmed(); };
    std::vector<const Element*> others;
    for (const auto* field : m_fields) {
        bool isOther = m_addressFields.contains(field->index)
                       || (field->role != Role::textArea && ComposeReader::subjectWords.isIn(field->label()));
        if (isOther || text(*field).isEmpty()) continue;
        others.push_back(field);
        if (!longest || Text::length(text(*field)) > Text::length(text(*longest))) longest = field;
    }
    if (!longest) return {};
    auto body = text(*longest);
    if (m_kind != Kind::email && !m_isHandedIn) return body;
    // Other fields around a letter, such as a search, are not part of it.
    std::erase_if(others, [&](const Element* field) {
        bool isTool = field->role == Role::comboBox || PressWords::search.isIn(field->label());
        return field == longest || (isTool && !m_isHandedIn);
    });
    for (const auto* field : others) body += "\n\n" + field->label() + ": " + text(*field);
    auto chosen = m_isHandedIn ? choices() : QString();
    return chosen.isEmpty() ? body : body + "\n\n" + chosen;
}

QString Form::choices() const {
    std::vector<QString> texts;
    for (const auto* part : m_parts) texts.push_back(ComposeReader::choice(*part));
    texts.push_back(earlier());
    std::erase(texts, QString());
    return Text::joined(texts, "\n");
}

// Everything that a form would submit, each text with its label.
QString Form::form() const {
    std::vector<QString> texts;
    for (const auto* part : m_parts) {
        auto value = part->value.value_or("").trimmed(), label = part->label();
        auto text = !writes(*part)                       ? ComposeReader::choice(*part)
                    : value.isEmpty() || label.isEmpty() ? value
                                                         : label + ": " + value;
        if (!text.isEmpty()) texts.push_back(text);
    }
    if (auto text = earlier(); !text.isEmpty()) texts.push_back(text);
    return Text::joined(texts, "\n");
}

// The texts from earlier steps of the form: a page keeps them in hidden fields and submits them too.
QString Form::earlier() const {
    if (!m_isHandedIn) return {};
    auto site = m_look.siteOf(m_send);
    std::vector<QString> texts;
    for (const auto& [field, text] : m_task.writtenOnPages) {
        const auto& [host, label] = field;
        bool isHere = std::ranges::any_of(m_look.elements, [&, &label = label](const Element& one) {
            return isEditable(one) && one.label() == label;
        });
        if (host == site && !isHere) texts.push_back(label + ": " + text);
    }
    return Text::joined(texts, "\n");
}

// The person's own address, if the app lets them choose one.
QString Form::sender(const Element& around) const {
    for (const auto& one : m_look.subtree(around.index)) {
        bool isChoice = one.role == Role::popUpButton || one.role == Role::comboBox;
        if (!isChoice || ComposeReader::recipientWords.isIn(one.label())) continue;
        for (const auto& text : {one.value.value_or(""), one.label()}) {
            if (!RequestWords::emailsInAnyScript(text).empty()) return text.trimmed();
        }
    }
    return {};
}

std::optional<QString> Form::emailSubject() const {
    if (m_subject) return m_subject;
    // Such a row may be the subject. The body already has it, with its label.
    bool hasOtherRow = std::ranges::any_of(m_fields, [&](const Element* field) {
        return ComposeReader::isInToolbar(*field, m_look) && !field->value.value_or("").trimmed().isEmpty();
    });
    if (hasOtherRow) return {};
    const auto& title = m_look.windowTitle;
    bool titleHasAddress = !RequestWords::emails(title).empty();
    bool looksLikeEmail = !m_addressFields.empty() || titleHasAddress
                          || std::ranges::any_of(m_recipients, [](auto& one) { return one.contains('@'); });
    if (!looksLikeEmail) return {};
    auto heading = ComposeReader::heading(m_send, m_look);
    if (heading && RequestWords::emails(*heading).empty()) return heading;
    auto first = title.section(" - ", 0, 0).trimmed();
    bool isSubject =
        titleHasAddress && !first.isEmpty() && RequestWords::emails(first).empty() && !isGeneric(first);
    return isSubject ? std::optional(first) : std::nullopt;
}

std::vector<QString> Form::recipients() const {
    std::vector<QString> all;
    for (const auto& recipient : m_recipients) {
        auto parts = RequestWords::emailsInAnyScript(recipient);
        if (parts.empty()) parts = {recipient};
        for (const auto& part : parts) {
            auto name = part.trimmed();
            bool isKnown = std::ranges::any_of(all, [&](const QString& one) { return isSame(one, name); });
            if (!name.isEmpty() && !isKnown) all.push_back(name);
        }
    }
    return all;
}

OutboundDraft Form::read() {
    look();
    const auto* around = container();
    if (around) {
        readFields(*around);
        readRecipientsShown(*around);
    }
    OutboundDraft draft{
        .kind = m_kind, .app = m_look.appName, .window = m_look.windowTitle, .site = m_look.siteOf(m_send)};
    draft.body = m_kind == Kind::post ? form() : body();
    if (m_kind == Kind::post && m_recipients.empty()) {
        m_recipients = {!draft.site.isEmpty()           ? draft.site
                        : !m_look.windowTitle.isEmpty() ? m_look.windowTitle
                                                        : m_look.appName};
    }
    if (m_kind != Kind::email && m_recipients.empty()) {
        auto name = ComposeReader::conversationName(m_send, m_look);
        if (!name) name = ComposeReader::heading(m_send, m_look);
        if (name) m_recipients = {*name};
    }
    draft.recipients = recipients();
    if (m_kind == Kind::email) draft.subject = emailSubject();
    if (m_kind == Kind::email && around) draft.from = sender(*around);
    if (m_kind == Kind::call) {
        draft.body.clear();
        auto titled = std::ranges::find_if(m_around, [&](const Element* one) {
            return std::ranges::count(m_look.subtree(one->index), Role::heading, &Element::role) > 0;
        });
        if (titled != m_around.end()) draft.area = (*titled)->frame;
    } else if (around) {
        draft.area = around->frame;
        draft.attachments = attachments(m_look.subtree(around->index), m_task);
        for (const auto& one : m_look.subtree(around->index)) {
            if (QUrl address(one.description); address.isLocalFile())
                draft.paths.push_back(address.toLocalFile());
        }
        if (m_kind != Kind::message || m_isHandedIn) draft.unread = unread(*around, draft.attachments);
    }
    return draft;
}

} // namespace

void ComposeReader::noteWritten(const ScreenSnapshot& look, ScreenTask& task) {
    if (look.isLoginWall()) return;
    for (const auto& one : look.elements) {
        auto text = one.value.value_or("").trimmed();
        auto site = isWritingField(one, look) ? look.siteOf(one.index) : QString();
        if (!site.isEmpty() && !one.label().isEmpty()) task.writtenOnPages[{site, one.label()}] = text;
    }
    std::erase_if(task.writtenOnPages, [](const auto& one) { return one.second.isEmpty(); });
}

OutboundDraft ComposeReader::draft(int send, const ScreenSnapshot& look, SendKind kind,
                                   const ScreenTask& task) {
    return Form(send, look, kind, task).read();
}

std::vector<Element> ComposeReader::folded(int send, const ScreenSnapshot& look, SendKind kind,
                                           const ScreenTask& task) {
    return Form(send, look, kind, task).folded();
}

std::optional<QString> ComposeReader::conversationName(int near, const ScreenSnapshot& look) {
    auto around = look.ancestors(near);
    for (size_t i = 0; i < around.size() && i < 8; ++i) {
        auto inside = look.subtree(around[i]->index);
        for (const auto& one : inside) {
            if (one.role != Role::list) continue;
            if (auto name = after(one.label(), conversationPrefixes)) return name;
        }
        for (const auto& one : inside) {
            if (!isEditable(one)) continue;
            // The field's own text may begin like that too, but names nobody.
            for (const auto& text : {one.label(), one.placeholder}) {
                if (auto name = after(text, messagePrefixes)) return name;
            }
        }
        if (around[i]->role == Role::webArea) return {};
    }
    return {};
}

// ---- Titles

static std::optional<QString> headingIn(const Element& around, const ScreenSnapshot& look) {
    for (const auto& one : look.subtree(around.index)) {
        if (one.role != Role::heading) continue;
        if (one.frame && (one.frame->width() <= 4 || one.frame->height() <= 4)) continue;
        auto inside = look.subtree(one.index);
        auto named = std::ranges::find_if(inside, [](const Element& one) { return !one.label().isEmpty(); });
        if (named != inside.end() && !isGeneric(named->label())) return named->label();
    }
    return {};
}

// The first line at the top of a part of the window, for apps without headings.
static std::optional<QString> titleLineIn(const Element& region, const ScreenSnapshot& look) {
    if (!region.frame || region.frame->height() < 250) return {};
    const Element* best = nullptr;
    for (const auto& one : look.subtree(region.index)) {
        if (!ElementRoles::text.contains(one.role) || !one.frame || one.frame->isEmpty()) continue;
        auto below = one.frame->top() - region.frame->top();
        if (below < 0 || below > 80 || look.isInsideControl(one) || !ScreenSnapshot::says(one.name())
            || isGeneric(one.name()))
            continue;
        auto place = [](const Element& one) { return std::pair(one.frame->top(), one.frame->left()); };
        if (!best || place(one) < place(*best)) best = &one;
    }
    return best ? std::optional(best->name().trimmed()) : std::nullopt;
}

std::optional<QString> ComposeReader::heading(int near, const ScreenSnapshot& look) {
    auto around = look.ancestors(near);
    for (const auto* one : around) {
        if (auto found = headingIn(*one, look)) return found;
    }
    for (const auto* region : around) {
        if (auto found = titleLineIn(*region, look)) return found;
    }
    return {};
}

} // namespace orvane
