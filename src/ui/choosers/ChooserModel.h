// Asks which of several things the person means: the candidates, the selected one, and the time that is left. Its owner
// decides, and closes it. Main thread.
#pragma once

#include "ui/send/TimedQuestion.h"

#include <QUuid>
#include <QVariant>

#include <functional>
#include <optional>

namespace orvane {

class ChooserModel : public TimedQuestion {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    // "3 people match “Lan” in Messages": below the title, and read out when it opens.
    Q_PROPERTY(QString summary READ summary NOTIFY changed)
    Q_PROPERTY(QVariantList candidates READ candidates NOTIFY changed)
    // A row; -1 until the person clicks one.
    Q_PROPERTY(int selected READ selected NOTIFY selectedChanged)

public:
    std::function<void(const QUuid& question)> onCancel;

    // Ends a question, even one that is covered by another.
    void close(const QUuid& question);

    // The newest question. The ones that it covers come back when it is over.
    std::optional<QUuid> question() const;
    bool isOpen() const { return !m_asked.empty(); }
    // These keep their values while the window leaves.
    const QString& summary() const { return m_shown.summary; }
    const QVariantList& candidates() const { return m_shown.candidates; }
    int selected() const { return m_selected; }

    Q_INVOKABLE void select(int row);
    // Chooses the selected row, or the one that was double-clicked.
    Q_INVOKABLE void pick() { pick(m_selected); }
    Q_INVOKABLE void pick(int row);
    Q_INVOKABLE void cancel();

Q_SIGNALS:
    void changed();
    void selectedChanged();

protected:
    struct Asked {
        QUuid id;
        QDateTime expiresAt;
        AppLanguage language = AppLanguage::en;
        QString summary;
        QVariantList candidates;
        std::function<void(int row)> choose;
    };

    using TimedQuestion::TimedQuestion;

    // Shows this question before all others.
    void ask(Asked asked);

private:
    void showNewest();

    std::vector<Asked> m_asked;
    Asked m_shown;
    int m_selected = -1;
};

} // namespace orvane
