// The question which file was meant, as it stands on the screen: the files, the one that is picked, and the time that is
// left. It decides nothing and does not close itself; whoever asks does. Main thread.
//
//     chooser.onChoose = [&](auto& id, auto& file) { choice.choose(id, file); };
//     chooser.show(question, AppLanguage::vi);
#pragma once

#include "base/Clock.h"
#include "documents/PersonFiles.h"
#include "foundation/AppLanguage.h"

#include <QObject>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

#include <deque>

namespace orvane {

class FileChooserModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    Q_PROPERTY(bool open READ isOpen NOTIFY changed)
    // "3 files match “budget”": below the title, and read out when it opens.
    Q_PROPERTY(QString summary READ summary NOTIFY changed)
    // Each with "path", "start" and "rest" of its name, where it begins to differ from the others, "detail" (folder, size,
    // day) and "changed" (day and time).
    Q_PROPERTY(QVariantList candidates READ candidates NOTIFY changed)
    // A row; -1 until the person clicks one.
    Q_PROPERTY(int selected READ selected NOTIFY changed)
    Q_PROPERTY(int secondsLeft READ secondsLeft NOTIFY ticked)
    // From 1 down to 0.
    Q_PROPERTY(double fractionLeft READ fractionLeft NOTIFY ticked)

public:
    FileChooserModel(Clock& clock, QString home) : m_clock(clock), m_home(std::move(home)) {}

    std::function<void(const QUuid& question, const FileFinder::Candidate& file)> onChoose;
    std::function<void(const QUuid& question)> onCancel;

    // A question that comes while another one is shown waits for it to end.
    void show(FileChoice::Question question, AppLanguage language);
    // The question is over, whether it was shown or not.
    void close(const QUuid& question);

    bool isOpen() const { return !m_questions.empty(); }
    QString summary() const;
    QVariantList candidates() const;
    int selected() const { return m_selected; }
    int secondsLeft() const;
    double fractionLeft() const;

    Q_INVOKABLE void select(int row);
    // The selected row, or the one that was clicked twice.
    Q_INVOKABLE void pick() { pick(m_selected); }
    Q_INVOKABLE void pick(int row);
    Q_INVOKABLE void cancel();

    // What all names begin with, up to a blank, a dash or the like; the whole name when only their endings differ.
    static QString sharedStart(const std::vector<QString>& names);

Q_SIGNALS:
    void changed();
    void ticked();

private:
    void showFirst();
    void tick();

    struct Asked {
        FileChoice::Question question;
        AppLanguage language;
    };
    Clock& m_clock;
    const QString m_home;
    // The first is on the screen.
    std::deque<Asked> m_questions;
    int m_selected = -1;
    QDateTime m_shownAt;
    Subscription m_ticker;
};

} // namespace orvane
