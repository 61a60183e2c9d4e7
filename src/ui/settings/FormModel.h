// A form for FormView.qml, as one list of headers, rows and footers. A new form changes only the rows that differ, so that
// the person keeps the field in which they type.
//
//     model.setForm(pane.form());
//     model.onAct = [&](const Act& act) { pane.act(act); };
#pragma once

#include "ui/settings/Form.h"

#include <QAbstractListModel>
#include <QElapsedTimer>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class FormModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("")
    // "title", "text", "yes", "no" and "destructive"; empty when nothing is asked.
    Q_PROPERTY(QVariantMap question READ question NOTIFY questionChanged)

public:
    void setForm(const Form& form);
    std::function<void(const Act&)> onAct;

    QVariantMap question() const;

    // The person changed the control of a row, pressed one of its buttons, answered the question.
    Q_INVOKABLE void change(int row, const QVariant& value);
    Q_INVOKABLE void press(int row, int button);
    Q_INVOKABLE void answer(bool yes);

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(m_entries.size());
    }
    // The only role, "entry", holds everything in one map.
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{Qt::UserRole, "entry"}}; }

Q_SIGNALS:
    void questionChanged();

private:
    struct Entry {
        enum class Kind { header, row, footer };
        Kind kind;
        QString text;
        Form::Row row;
        // Within its section.
        bool isFirst = false, isLast = false;
        bool operator==(const Entry&) const = default;

        // Whether it is the same row, perhaps with other contents.
        bool isSame(const Entry& other) const;
    };
    static std::vector<Entry> entries(const Form& form);
    // The form may have changed when this returns.
    void tell(Act act) {
        if (onAct) onAct(act);
    }
    bool isSecondClick();

    std::vector<Entry> m_entries;
    std::optional<Form::Question> m_question;
    QElapsedTimer m_sinceRemoval;
};

} // namespace orvane
