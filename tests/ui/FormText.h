// A form as lines of text, so that a test reads like the pane:
//
//     "= Network"
//     "Sealed mode [off]"
//     "Entries | 12 · unchanged (good)"
//     "(Check) (Export…)"
//     "~ The footer."
#pragma once

#include "ui/settings/Form.h"

#include <QStringList>

namespace orvane {

// A control holds one kind at a time, so the first match decides. Each result but the last begins
// with a space, as it follows the row's title.
inline QString drawn(const Form::Control& control) {
    if (auto* toggle = std::get_if<Form::Toggle>(&control)) return toggle->on ? " [on]" : " [off]";
    if (auto* field = std::get_if<Form::Field>(&control)) return " «" + field->text + "»";
    if (auto* progress = std::get_if<Form::Progress>(&control))
        return " " + QString::number(progress->fraction) + " done";
    if (auto* disclosure = std::get_if<Form::Disclosure>(&control)) return disclosure->open ? " [-]" : " [+]";
    if (auto* slider = std::get_if<Form::Slider>(&control))
        return " <" + QString::number(slider->value) + ">";
    // The chosen option stands in angle brackets, as in " Light, <Dark>". A row with no control
    // adds nothing.
    auto* choice = std::get_if<Form::Choice>(&control);
    if (!choice) return {};
    QStringList options;
    for (const auto& option : choice->options)
        options += option.id == choice->chosen ? "<" + option.text + ">" : option.text;
    return " " + options.join(", ");
}

inline QString drawn(const Form::Row& row) {
    // The words are looked up by the number of the tone, so they must stand in the order of its
    // enum; a tone without a word here would read past the end.
    static constexpr const char* tones[] = {"neutral", "good", "attention", "bad"};
    QString line = row.title + drawn(row.control);
    if (!row.badge.isEmpty()) line += " {" + row.badge + "}";
    for (const auto& text : {row.detail, row.value}) {
        if (!text.isEmpty()) line += " | " + text;
    }
    for (const auto& status : row.statuses)
        line += " | " + status.text + " (" + tones[size_t(status.tone)] + ")";
    for (const auto& button : row.buttons) line += " (" + button.text + (button.enabled ? ")" : ": not now)");
    // A row without a title starts with the space before its first button, which trimming removes:
    // " (Check)" becomes "(Check)".
    return row.enabled ? line.trimmed() : line.trimmed() + " not now";
}

// Empty headers and footers leave no line. An open question comes last, whichever section it
// concerns.
inline QStringList drawn(const Form& form) {
    QStringList lines;
    for (const auto& section : form.sections) {
        if (!section.header.isEmpty()) lines += "= " + section.header;
        for (const auto& row : section.rows) lines += drawn(row);
        if (!section.footer.isEmpty()) lines += "~ " + section.footer;
    }
    if (form.question) lines += "? " + form.question->title + " (" + form.question->yes + ")";
    return lines;
}

} // namespace orvane
