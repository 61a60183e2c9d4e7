// The content of a card of the island, as plain values for its view. A card that leaves keeps its values, so that its text
// does not change on the way out.
#pragma once

#include "shell/IslandState.h"

#include <QColor>
#include <QVariant>

namespace orvane {

struct StepItem {
    Q_GADGET
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString detail MEMBER detail)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QColor color MEMBER color)
    Q_PROPERTY(bool running MEMBER running)

public:
    QString title;
    QString detail;
    QString icon;
    QColor color;
    bool running = false;
    bool operator==(const StepItem&) const = default;

    static StepItem of(const IslandState::Step& step);
    static QVariantList listOf(const std::vector<IslandState::Step>& steps);
    // "Steps done: 3", without the failed ones.
    static QString summary(const std::vector<IslandState::Step>& steps, AppLanguage language);
};

struct ApprovalItem {
    Q_GADGET
    Q_PROPERTY(QUuid id MEMBER id)
    Q_PROPERTY(QString tool MEMBER tool)
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString subtitle MEMBER subtitle)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QColor tint MEMBER tint)
    Q_PROPERTY(QString preview MEMBER preview)
    Q_PROPERTY(bool isCommand MEMBER isCommand)
    // False if the person approves in the send preview instead.
    Q_PROPERTY(bool approvesHere MEMBER approvesHere)
    Q_PROPERTY(QDateTime readyAt MEMBER readyAt)

public:
    QUuid id;
    QString tool;
    QString title;
    QString subtitle;
    QString icon;
    QColor tint;
    QString preview;
    bool isCommand = false;
    bool approvesHere = true;
    QDateTime readyAt;
    bool operator==(const ApprovalItem&) const = default;

    static ApprovalItem of(const IslandState::Approval& approval, AppLanguage language);
};

struct IslandCard {
    Q_GADGET
    // The name of its kind: "Result".
    Q_PROPERTY(QString kind READ kindName)
    Q_PROPERTY(QString key MEMBER key)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString text MEMBER text)
    Q_PROPERTY(QString detail MEMBER detail)
    Q_PROPERTY(QString action MEMBER action)
    Q_PROPERTY(double fraction MEMBER fraction)
    Q_PROPERTY(QVariantList steps MEMBER steps)
    Q_PROPERTY(bool showsSteps MEMBER showsSteps)
    Q_PROPERTY(bool waitsForPerson MEMBER waitsForPerson)
    Q_PROPERTY(QVariantList sources MEMBER sources)
    Q_PROPERTY(ApprovalItem approval MEMBER approval)

public:
    // The first kind that applies is shown.
    enum Kind {
        Chat,
        Listening,
        Working,
        Result,
        Question,
        Approval,
        Error,
        TrackBanner,
        Peek,
        Notice,
        ModelDownload,
        Track,
        Nothing,
    };
    Q_ENUM(Kind)

    Kind kind = Nothing;
    QString kindName() const;
    // A different key means a different card, even of the same kind.
    QString key;
    QString icon;
    QString title;
    // The step, the answer, the question, the failure or the track, as it was written.
    QString text;
    // A second line: the progress of a download, or the app that needs the screen.
    QString detail;
    QString action;
    double fraction = 0;
    QVariantList steps;
    bool showsSteps = false;
    bool waitsForPerson = false;
    // Each with a "domain" and the "address" that it opens.
    QVariantList sources;
    ApprovalItem approval;
    bool operator==(const IslandCard&) const = default;
};

} // namespace orvane
