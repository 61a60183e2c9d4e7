// The setup as its window shows it: the current page, and what that page needs. The page is stored, so that an interrupted
// setup goes on there. Every page can be left unfinished. Main thread.
#pragma once

#include "ui/settings/PaneForm.h"
#include "ui/setup/SetupStep.h"
#include "ui/setup/TryOut.h"

namespace orvane {

class SetupModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("")
    Q_PROPERTY(int step READ stepNumber NOTIFY changed)
    // "en" or "vi".
    Q_PROPERTY(QString language READ language WRITE setLanguage NOTIFY changed)
    // The title of the button that goes on.
    Q_PROPERTY(QString wayOn READ wayOn NOTIFY changed)
    Q_PROPERTY(orvane::FormModel* permissions READ permissions CONSTANT)
    Q_PROPERTY(orvane::FormModel* you READ you CONSTANT)
    Q_PROPERTY(orvane::FormModel* model READ model CONSTANT)
    Q_PROPERTY(orvane::TryOut* tryOut READ tryOut CONSTANT)
    // Each has "keys" and "text".
    Q_PROPERTY(QVariantList shortcuts READ shortcuts NOTIFY changed)

public:
    // Begins at the stored page unless one is given.
    explicit SetupModel(OrvaneCore& core, std::optional<SetupStep> step = {});
    // The setup was begun and not finished.
    static bool isBegun(const Settings& settings);

    // Called for each of the last pages. They need the runtime for the voice, the camera and the keys.
    std::function<void()> onNeedsRuntime;
    // The person may have just granted a permission elsewhere, so the setup comes to the front.
    std::function<void()> onRefocus;
    std::function<void()> onFinish;
    // Fetches the missing models and loads them.
    std::function<void()> onLoadModels;

    SetupStep step() const { return m_step; }
    void go(SetupStep step);
    // Finishes after the last page.
    Q_INVOKABLE void next();
    // Does nothing on the first page.
    Q_INVOKABLE void back();

    struct Keys {
        const Observable<std::optional<QKeyCombination>>&chat, &talk;
        const Observable<QString>& gestures;
    };
    // Sets the keys in use, once they are known.
    void setKeys(Keys keys);

    int stepNumber() const { return int(m_step); }
    QString language() const { return rawValue(m_language.language()); }
    void setLanguage(const QString& language);
    QString wayOn() const;
    FormModel* permissions() { return &m_permissions.form(); }
    FormModel* you() { return &m_you.form(); }
    FormModel* model() { return &m_model.form(); }
    TryOut* tryOut() { return &m_tryOut; }
    QVariantList shortcuts() const;

Q_SIGNALS:
    void changed();

private:
    void enter();

    OrvaneCore& m_core;
    LanguageMode& m_language;
    SetupStep m_step;
    WorkingPermissions m_allowed;
    PaneForm m_permissions{m_language}, m_you{m_language}, m_model{m_language};
    TryOut m_tryOut{m_core, m_allowed};
    std::optional<Keys> m_keys;
    std::vector<Subscription> m_subscriptions;
};

} // namespace orvane
