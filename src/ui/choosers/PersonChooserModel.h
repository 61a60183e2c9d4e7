// The question which person was meant, as it stands on the screen: the candidates, the one that is picked, and the time that
// is left. It decides nothing and does not close itself; whoever asks does. Main thread.
//
//     chooser.onChoose = [&](auto& id, auto& candidate) { choice.choose(id, candidate); };
//     chooser.show(question, AppLanguage::vi);
#pragma once

#include "base/Clock.h"
#include "foundation/AppLanguage.h"
#include "people/PersonChoice.h"

#include <QObject>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class PersonChooserModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    Q_PROPERTY(bool open READ isOpen NOTIFY changed)
    // "3 people match “Lan” in Messages": below the title, and read out when it opens.
    Q_PROPERTY(QString summary READ summary NOTIFY changed)
    // Each with "name" and "isOpen".
    Q_PROPERTY(QVariantList candidates READ candidates NOTIFY changed)
    // A row; -1 until the person clicks one.
    Q_PROPERTY(int selected READ selected NOTIFY changed)
    Q_PROPERTY(int secondsLeft READ secondsLeft NOTIFY ticked)
    // From 1 down to 0.
    Q_PROPERTY(double fractionLeft READ fractionLeft NOTIFY ticked)
    Q_PROPERTY(QString expiresIn READ expiresIn NOTIFY ticked)

public:
    explicit PersonChooserModel(Clock& clock) : m_clock(clock) {}

    std::function<void(const QUuid& question, const PersonCandidate& candidate)> onChoose;
    std::function<void(const QUuid& question)> onCancel;

    // In place of the question that is shown, if any.
    void show(PersonChoice::Question question, AppLanguage language);
    void close();
    std::optional<QUuid> question() const {
        return m_question ? std::optional(m_question->id) : std::nullopt;
    }

    bool isOpen() const { return m_question.has_value(); }
    QString summary() const;
    QVariantList candidates() const;
    int selected() const { return m_selected; }
    int secondsLeft() const;
    double fractionLeft() const;
    QString expiresIn() const;

    Q_INVOKABLE void select(int row);
    // The selected row, or the one that was clicked twice.
    Q_INVOKABLE void pick() { pick(m_selected); }
    Q_INVOKABLE void pick(int row);
    Q_INVOKABLE void cancel();

Q_SIGNALS:
    void changed();
    void ticked();

private:
    void tick();

    Clock& m_clock;
    std::optional<PersonChoice::Question> m_question;
    AppLanguage m_language = AppLanguage::en;
    int m_selected = -1;
    QDateTime m_shownAt;
    Subscription m_ticker;
};

} // namespace orvane
