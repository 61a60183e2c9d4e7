/*
 * Leads through the setup pages in the order of the enum and keeps the current one in the
 * settings, so that a later start resumes there. Every move passes through go(), which ends the
 * old forms, stores the number and has enter() build what the new page needs. Language, permission
 * statuses and shortcut keys are observed, and news from them emits changed(), on which the
 * properties are read again.
 */
#include "ui/setup/SetupModel.h"

#include "ui/settings/KeyNames.h"
#include "ui/setup/ModelStep.h"
#include "ui/setup/PermissionsStep.h"
#include "ui/setup/YouStep.h"
#include "ui/window/AccessibilityAnnouncer.h"

namespace orvane {

using Key = L10n::Key;
using Step = SetupStep;

static constexpr auto stepSetting = "orvane.setup.step";

// The range is checked before the cast. With pages 0 to 6, a stored 7 or -1 leads to the first
// page, as does no number at all.
static Step keptStep(const Settings& settings) {
    auto number = settings.integer(stepSetting).value_or(0);
    return number >= int(Step::language) && number <= int(Step::done) ? Step(number) : Step::language;
}

// Whether a permission has been granted since.
static bool isMore(const WorkingPermissions::Statuses& now, const WorkingPermissions::Statuses& before) {
    // Only a step to granted counts, so a withdrawn permission gives false. `before` needs an
    // entry for each permission that is granted in `now`.
    return std::ranges::any_of(now, [&](const auto& entry) {
        return entry.second == Permissions::Status::granted && before.at(entry.first) != entry.second;
    });
}

static Key title(Step step) {
    switch (step) {
    case Step::language:
        return Key::suLanguageTitle;
    case Step::welcome:
        return Key::suWelcomeTitle;
    case Step::permissions:
        return Key::suPermissionsTitle;
    case Step::you:
        return Key::suYouTitle;
    case Step::model:
        return Key::suModelTitle;
    case Step::tryIt:
        return Key::suTryTitle;
    default:
        return Key::suDoneTitle;
    }
}

SetupModel::SetupModel(OrvaneCore& core, std::optional<SetupStep> step)
    : m_core(core),
      m_language(core.kernel->languageMode()),
      m_step(step.value_or(keptStep(core.settings))),
      m_allowed(core.computer, core.clock) {
    m_subscriptions.push_back(m_language.observe([this](auto&) { Q_EMIT changed(); }));
    auto follow = [this, before = m_allowed.statuses().get()](const auto& now) mutable {
        // The lambda owns `before`, hence `mutable`: the exchange hands the previous statuses to
        // the comparison and keeps the new ones for the next call.
        bool hasNews = isMore(now, std::exchange(before, now));
        Q_EMIT changed();
        if (hasNews && m_step == Step::permissions && onRefocus) onRefocus();
    };
    m_subscriptions.push_back(m_allowed.statuses().observe(follow));
    // Stores nothing, so opening the setup does not change isBegun(); only go() writes the number.
    enter();
}

bool SetupModel::isBegun(const Settings& settings) { return settings.value(stepSetting).has_value(); }

// Builds a form only for the three pages that have one. The try-out is told on every entry, so
// that leaving its page also stops a running camera test.
void SetupModel::enter() {
    if (m_step == Step::permissions) {
        m_permissions.show(std::make_unique<PermissionsStep>(m_allowed, m_language));
    } else if (m_step == Step::you) {
        Signature::Services services{.settings = m_core.settings,
                                     .permissions = m_core.computer.permissions,
                                     .people = m_core.kernel->people(),
                                     .life = m_core.life()};
        m_you.show(std::make_unique<YouStep>(std::move(services), m_language));
    } else if (m_step == Step::model) {
        m_model.show(std::make_unique<ModelStep>(m_core, [this] {
            if (onLoadModels) onLoadModels();
        }));
    }
    m_tryOut.setShown(m_step == Step::tryIt);
}

void SetupModel::go(SetupStep step) {
    for (auto* page : {&m_permissions, &m_you, &m_model}) page->end();
    m_step = step;
    m_core.settings.set(stepSetting, qint64(step));
    enter();
    // Relies on the enum's order. Going from tryIt to done calls this a second time, so the
    // handler must cope with repeated calls.
    if (step >= Step::tryIt && onNeedsRuntime) onNeedsRuntime();
    // The focus stays where it was, so screen readers would not notice the new page.
    AccessibilityAnnouncer::announce(L10n::text(title(step), m_language.language()),
                                     AccessibilityAnnouncer::Priority::high);
    Q_EMIT changed();
}

void SetupModel::next() {
    if (m_step != Step::done) return go(Step(int(m_step) + 1));
    // Removed before onFinish runs, so that isBegun() is already false there.
    m_core.settings.remove(stepSetting);
    if (onFinish) onFinish();
}

void SetupModel::back() {
    if (m_step != Step::language) go(Step(int(m_step) - 1));
}

// An unknown language changes nothing. A known one reaches the window through the observer set in
// the constructor.
void SetupModel::setLanguage(const QString& language) {
    if (auto known = appLanguage(language)) m_language.set(*known);
}

QString SetupModel::wayOn() const {
    auto key = Key::suContinue;
    if (m_step == Step::done) key = Key::suStart;
    bool isMissing = std::ranges::any_of(m_allowed.statuses().get(), [](const auto& entry) {
        return isRequired(entry.first) && entry.second != Permissions::Status::granted;
    });
    // One missing required permission is enough for this title. It changes only the words on the
    // button: next() goes on regardless.
    if (m_step == Step::permissions && isMissing) key = Key::suLater;
    return L10n::text(key, m_language.language());
}

void SetupModel::setKeys(Keys keys) {
    // Keys holds references, so it cannot be assigned, only built in place. The observables behind
    // it must outlive this model.
    m_keys.emplace(keys);
    auto follow = [this](auto&) { Q_EMIT changed(); };
    for (auto* key : {&keys.chat, &keys.talk}) m_subscriptions.push_back(key->observe(follow));
    m_subscriptions.push_back(keys.gestures.observe(follow));
    Q_EMIT changed();
}

QVariantList SetupModel::shortcuts() const {
    QVariantList list;
    auto add = [&](const QString& keys, Key text) {
        // An entry without key text is left out. Before setKeys() the list holds just the Esc
        // entry.
        if (!keys.isEmpty())
            list.push_back(QVariantMap{{"keys", keys}, {"text", L10n::text(text, m_language.language())}});
    };
    if (m_keys) add(KeyNames::of(m_keys->chat.get()), Key::suShortcutChat);
    // Some desktops let no program take a key. The command `orvane` then opens the chat.
    if (m_keys && !m_keys->chat.get()) add("orvane", Key::suShortcutCommand);
    if (m_keys) add(KeyNames::of(m_keys->talk.get()), Key::suShortcutTalk);
    add("Esc", Key::suShortcutStop);
    if (m_keys) add(KeyNames::ofStored(m_keys->gestures.get()), Key::suShortcutGestures);
    return list;
}

} // namespace orvane
