// The content of a settings pane as plain data: sections of rows with texts and controls. Panes write forms, FormView draws
// them, and a press comes back as an Act.
//
//     Words words{language};
//     Form form{.sections = {{.header = words(Key::stListening), .rows = {words.toggle(Key::stMicOn, true)}}}};
#pragma once

#include "foundation/L10n.h"

#include <variant>

namespace orvane {

struct Form {
    using Key = L10n::Key;

    enum class Tone { neutral, good, attention, bad };
    struct Status {
        QString text;
        Tone tone = Tone::neutral;
        bool operator==(const Status&) const = default;
    };

    struct Button {
        Key key;
        QString text;
        // Replaces the text, which then becomes the tip.
        QString icon = {};
        bool prominent = false;
        // Deletes something for good.
        bool destructive = false;
        bool enabled = true;
        bool operator==(const Button&) const = default;
    };

    struct Toggle {
        bool on = false;
        bool operator==(const Toggle&) const = default;
    };
    struct Choice {
        struct Option {
            QString id;
            QString text;
            bool operator==(const Option&) const = default;
        };
        // The id of an option. Nothing is chosen if no option has it.
        QString chosen;
        std::vector<Option> options;
        bool operator==(const Choice&) const = default;
    };
    struct Slider {
        double value = 0, from = 0, to = 1, step = 0.1;
        QString fromText = {}, toText = {};
        bool operator==(const Slider&) const = default;
    };
    // Reports every change of the text.
    struct Field {
        QString text;
        QString placeholder = {};
        bool operator==(const Field&) const = default;
    };
    struct Progress {
        double fraction = 0;
        bool operator==(const Progress&) const = default;
    };
    // A click anywhere in its row unfolds the rows below, or folds them.
    struct Disclosure {
        bool open = false;
        bool operator==(const Disclosure&) const = default;
    };
    using Control = std::variant<std::monostate, Toggle, Choice, Slider, Field, Progress, Disclosure>;

    struct Row {
        // `key` identifies the control, and `item` tells similar rows apart.
        Key key = Key::settingsTitle;
        QString item = {};
        // A name for OrvaneGlyph::matching.
        QString icon = {};
        QString title = {};
        // A word beside the title; `strongBadge` makes it stand out.
        QString badge = {};
        bool strongBadge = false;
        // Below the title, smaller.
        QString detail = {};
        // Plain text at the end of the row.
        QString value = {};
        std::vector<Status> statuses = {};
        Control control = {};
        std::vector<Button> buttons = {};
        bool enabled = true;
        bool operator==(const Row&) const = default;
    };
    struct Section {
        QString header = {};
        std::vector<Row> rows = {};
        QString footer = {};
        bool operator==(const Section&) const = default;
    };
    // Covers the form until the person has answered.
    struct Question {
        // The key of the act for a yes. A no is the act `stCancel`.
        Key key;
        QString title, text, yes, no;
        bool destructive = false;
        bool operator==(const Question&) const = default;
    };

    std::vector<Section> sections;
    std::optional<Question> question = {};
    bool operator==(const Form&) const = default;
};

// An action of the person: the control, its row, and the new value.
struct Act {
    L10n::Key key;
    QString item = {};
    std::variant<std::monostate, bool, double, QString> value = {};

    bool on() const { return std::get<bool>(value); }
    double number() const { return std::get<double>(value); }
    const QString& text() const { return std::get<QString>(value); }
};

// Writes forms in one language.
struct Words {
    AppLanguage language;

    using Key = L10n::Key;
    QString operator()(Key key) const { return L10n::text(key, language); }
    QString operator()(Key key, const JsonArray& arguments) const {
        return L10n::format(key, language, arguments);
    }

    // A control whose name is the text of its key.
    Form::Row row(Key key, Form::Control control) const {
        return {.key = key, .title = (*this)(key), .control = std::move(control)};
    }
    Form::Row toggle(Key key, bool on, const QString& detail = {}) const {
        return {.key = key, .title = (*this)(key), .detail = detail, .control = Form::Toggle{on}};
    }
    Form::Row value(Key key, const QString& value) const { return {.title = (*this)(key), .value = value}; }
    Form::Row status(Key key, Form::Status status) const {
        return {.title = (*this)(key), .statuses = {std::move(status)}};
    }
    Form::Row buttons(std::vector<Form::Button> buttons) const { return {.buttons = std::move(buttons)}; }
    Form::Button button(Key key) const { return {.key = key, .text = (*this)(key)}; }
    Form::Button trash(Key key, Key tip) const {
        return {.key = key, .text = (*this)(tip), .icon = "trash", .destructive = true};
    }
    static Form::Row note(const QString& text) { return {.detail = text}; }
};

} // namespace orvane
