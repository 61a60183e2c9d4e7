/*
 * Turns a Form into a flat list of entries for the view and turns the person's clicks and edits
 * back into acts. setForm() flattens the new form, compares it with m_entries and announces the
 * differences; data() then packs an entry into one map. In the other direction change(), press()
 * and answer() look up the entry or question, build an Act and hand it to onAct through tell().
 * That callback may call setForm() again, so these methods read nothing from the old entries
 * afterwards.
 */
#include "ui/settings/FormModel.h"

#include "ui/theme/OrvaneVectorMark.h"

#include <QGuiApplication>
#include <QStyleHints>

namespace orvane {

namespace {

// The properties that the view needs of each control.
struct ControlMap {
    QVariantMap operator()(std::monostate) const { return {{"kind", ""}}; }
    QVariantMap operator()(const Form::Toggle& toggle) const {
        return {{"kind", "toggle"}, {"on", toggle.on}};
    }
    // The view gets texts and a position, not ids; change() turns the position back into an id.
    // With options "en" and "vi" and "vi" chosen, chosen is 1, and a later change to 0 is told as
    // "en". It stays -1 if no option has the chosen id.
    QVariantMap operator()(const Form::Choice& choice) const {
        QVariantList texts;
        int chosen = -1;
        for (const auto& option : choice.options) {
            // The size before push_back is the position that this option is about to take.
            if (option.id == choice.chosen) chosen = int(texts.size());
            texts.push_back(option.text);
        }
        return {{"kind", "choice"}, {"texts", texts}, {"chosen", chosen}};
    }
    QVariantMap operator()(const Form::Slider& slider) const {
        return {{"kind", "slider"},       {"value", slider.value}, {"from", slider.from},
                {"to", slider.to},        {"step", slider.step},   {"fromText", slider.fromText},
                {"toText", slider.toText}};
    }
    QVariantMap operator()(const Form::Field& field) const {
        return {{"kind", "field"}, {"text", field.text}, {"placeholder", field.placeholder}};
    }
    QVariantMap operator()(const Form::Progress& progress) const {
        return {{"kind", "progress"}, {"fraction", progress.fraction}};
    }
    QVariantMap operator()(const Form::Disclosure& disclosure) const {
        return {{"kind", "disclosure"}, {"open", disclosure.open}};
    }
};

QColor color(Form::Tone tone) {
    switch (tone) {
    case Form::Tone::good:
        return OrvanePalette::emerald;
    case Form::Tone::attention:
        return OrvanePalette::amber;
    case Form::Tone::bad:
        return OrvanePalette::coral;
    default:
        return OrvanePalette::slate;
    }
}

QVariantMap toMap(const Form::Row& row) {
    QVariantList statuses, buttons;
    for (const auto& status : row.statuses)
        statuses.push_back(QVariantMap{{"text", status.text}, {"color", color(status.tone)}});
    for (const auto& button : row.buttons) {
        buttons.push_back(QVariantMap{{"text", button.text},
                                      {"icon", button.icon},
                                      {"prominent", button.prominent},
                                      {"destructive", button.destructive},
                                      {"enabled", button.enabled}});
    }
    auto icon = OrvaneGlyph::matching(row.icon, OrvanePalette::gold);
    // hasIcon depends on the row's own icon name, not on what the lookup returned.
    return {{"hasIcon", !row.icon.isEmpty()},
            {"glyph", icon.glyph},
            {"tint", icon.tint},
            {"title", row.title},
            {"badge", row.badge},
            {"strongBadge", row.strongBadge},
            {"detail", row.detail},
            {"value", row.value},
            {"statuses", statuses},
            {"buttons", buttons},
            {"enabled", row.enabled},
            {"control", std::visit(ControlMap(), row.control)}};
}

} // namespace

// Compares identity, not contents: a toggle that is switched stays the same row and is updated in
// place, while a row whose control becomes another type is replaced. Headers count as equal to
// each other whatever their text, and so do footers.
bool FormModel::Entry::isSame(const Entry& other) const {
    return kind == other.kind && row.key == other.row.key && row.item == other.row.item
           && row.control.index() == other.row.control.index();
}

std::vector<FormModel::Entry> FormModel::entries(const Form& form) {
    std::vector<Entry> entries;
    for (const auto& section : form.sections) {
        // Even an empty header keeps the sections apart.
        entries.push_back({Entry::Kind::header, section.header});
        // The row must stay a reference, because first and last are found by comparing addresses
        // within section.rows. A single row is both. Without rows the body does not run, so
        // front() and back() are not called on an empty list.
        for (const auto& row : section.rows) {
            entries.push_back({.kind = Entry::Kind::row,
                               .row = row,
                               .isFirst = &row == &section.rows.front(),
                               .isLast = &row == &section.rows.back()});
        }
        if (!section.footer.isEmpty()) entries.push_back({Entry::Kind::footer, section.footer});
    }
    return entries;
}

// Brings m_entries to the new form with at most one removal, one insertion and an update for each
// remaining difference. From header, a, b, c to header, a, c the equal parts are 2 at the start
// and 1 at the end, so row 2 is removed and nothing is inserted.
void FormModel::setForm(const Form& form) {
    auto next = entries(form);
    // Only the rows between the equal ones at the beginning and at the end have changed.
    size_t shorter = std::min(next.size(), m_entries.size()), before = 0, after = 0;
    while (before < shorter && next[before].isSame(m_entries[before])) ++before;
    // Subtracting before keeps the two equal parts from overlapping. If a list of 2 gets a third
    // entry like its second, before is 2 and after must stay 0, or the insertion would be missed.
    while (after < shorter - before
           && next[next.size() - 1 - after].isSame(m_entries[m_entries.size() - 1 - after]))
        ++after;
    auto begin = m_entries.begin() + qsizetype(before);
    if (m_entries.size() > before + after) {
        // Qt wants the announcement before the list changes, and the last row is inclusive, hence
        // the -1.
        beginRemoveRows({}, int(before), int(m_entries.size() - after) - 1);
        // Erasing invalidates the old iterator; the returned one marks the place for the
        // insertion.
        begin = m_entries.erase(begin, m_entries.end() - qsizetype(after));
        endRemoveRows();
    }
    if (next.size() > before + after) {
        beginInsertRows({}, int(before), int(next.size() - after) - 1);
        m_entries.insert(begin, next.begin() + qsizetype(before), next.end() - qsizetype(after));
        endInsertRows();
    }
    // Both lists now have the same length and matching rows, so equal positions can be compared.
    // Unchanged entries send no signal and the view leaves them alone.
    for (size_t i = 0; i < next.size(); ++i) {
        if (m_entries[i] == next[i]) continue;
        m_entries[i] = next[i];
        Q_EMIT dataChanged(index(int(i)), index(int(i)));
    }
    // The new question is stored before the signal, so that whoever reads question() in response
    // gets the new one.
    if (std::exchange(m_question, form.question) != form.question) Q_EMIT questionChanged();
}

// The role is ignored. The index must be a valid row, since the subscript does not check it.
QVariant FormModel::data(const QModelIndex& index, int) const {
    const auto& entry = m_entries[size_t(index.row())];
    // In the order of Entry::Kind, whose value is the subscript; a new kind needs its name at the
    // same place.
    static constexpr const char* kinds[] = {"header", "row", "footer"};
    QVariantMap map = entry.kind == Entry::Kind::row ? toMap(entry.row) : QVariantMap{{"text", entry.text}};
    map["kind"] = kinds[size_t(entry.kind)];
    map["first"] = entry.isFirst;
    map["last"] = entry.isLast;
    return map;
}

QVariantMap FormModel::question() const {
    if (!m_question) return {};
    return {{"title", m_question->title},
            {"text", m_question->text},
            {"yes", m_question->yes},
            {"no", m_question->no},
            {"destructive", m_question->destructive}};
}

// The type of the row's control decides how value is read: a bool, a number, a position among the
// options or a text. An index outside the list throws.
void FormModel::change(int index, const QVariant& value) {
    auto row = m_entries.at(size_t(index)).row;
    Act act{.key = row.key, .item = row.item};
    if (std::holds_alternative<Form::Toggle>(row.control)
        || std::holds_alternative<Form::Disclosure>(row.control)) {
        act.value = value.toBool();
    } else if (std::holds_alternative<Form::Slider>(row.control)) {
        act.value = value.toDouble();
    } else if (auto* choice = std::get_if<Form::Choice>(&row.control)) {
        act.value = choice->options.at(value.toUInt()).id;
    } else {
        act.value = value.toString();
    }
    tell(act);
}

void FormModel::press(int index, int button) {
    const auto& row = m_entries.at(size_t(index)).row;
    const auto& pressed = row.buttons.at(size_t(button));
    // Ordinary buttons skip isSecondClick() and so neither wait for the timer nor start it.
    if (pressed.destructive && isSecondClick()) return;
    tell({.key = pressed.key, .item = row.item});
}

// After the first click of a double click, another delete button or the yes to a question may lie under the pointer.
bool FormModel::isSecondClick() {
    int interval = QGuiApplication::styleHints()->mouseDoubleClickInterval();
    bool isSecond = m_sinceRemoval.isValid() && m_sinceRemoval.elapsed() < interval;
    m_sinceRemoval.start();
    return isSecond;
}

// A no goes through at once, as stCancel. The timer is shared with press(), so a destructive yes
// right after a destructive button is ignored. Without a question nothing is told.
void FormModel::answer(bool yes) {
    if (yes && m_question && m_question->destructive && isSecondClick()) return;
    if (m_question) tell({.key = yes ? m_question->key : L10n::Key::stCancel});
}

} // namespace orvane
