/*
 * Decides which settings panes exist, builds the chosen one and tells the interface when to draw
 * again. The optional services determine the available panes once, at construction; show() then
 * picks one of these, make() gives it the services it needs, and m_shown holds it. Refreshes of
 * the shown pane come back through onRefreshed and leave as the changed signal. The safety of the
 * dereferences in make() rests on show() asking only for available panes.
 */
#include "ui/settings/SettingsModel.h"

#include "ui/settings/AboutSettingsPane.h"
#include "ui/settings/GeneralSettingsPane.h"
#include "ui/settings/GesturesSettingsPane.h"
#include "ui/settings/ModelSettingsPane.h"
#include "ui/settings/PermissionsSettingsPane.h"
#include "ui/settings/PrivacySettingsPane.h"
#include "ui/settings/SafetySettingsPane.h"
#include "ui/settings/VoiceSettingsPane.h"

namespace orvane {

// The available panes are computed from the member, as the parameter has been moved from by then.
// This needs m_services to be declared before m_available in the class.
SettingsModel::SettingsModel(SettingsServices services, SettingsPane pane)
    : m_services(std::move(services)),
      m_available(available(m_services)),
      m_pane(pane),
      m_shown(m_services.core.kernel->languageMode()) {
    // Set before the first show(), so that a refresh caused by it is not missed.
    m_shown.onRefreshed = [this] { Q_EMIT changed(); };
    show(pane);
}

// Voice needs both replies and requests, gestures needs its controls. make() dereferences exactly
// these pointers, so a pane that comes to depend on another optional service needs a condition
// here as well. The remaining panes keep their order.
std::vector<SettingsPane> SettingsModel::available(const SettingsServices& services) {
    std::vector<SettingsPane> panes(allSettingsPanes.begin(), allSettingsPanes.end());
    if (!services.replies || !services.requests) std::erase(panes, SettingsPane::voice);
    if (!services.gestures) std::erase(panes, SettingsPane::gestures);
    return panes;
}

// Naming the parameter type lets make() pass a braced list with field names, which
// std::make_unique could not deduce.
template <class Shown>
static std::unique_ptr<Pane> newPane(typename Shown::Services services) {
    return std::make_unique<Shown>(std::move(services));
}

// Builds a new pane on each call, so whatever a pane kept in its own members is lost when the
// person leaves it and returns. Call it only with a pane from m_available.
std::unique_ptr<Pane> SettingsModel::make(SettingsPane pane) const {
    auto& core = m_services.core;
    auto& client = m_services.client;
    auto& kernel = *core.kernel;
    const auto& computer = core.computer;
    const auto& language = kernel.languageMode();
    switch (pane) {
    case SettingsPane::general:
        return newPane<GeneralSettingsPane>({.kernel = kernel,
                                             .settings = core.settings,
                                             .clock = core.clock,
                                             .loginItem = computer.loginItem,
                                             .signature = {.settings = core.settings,
                                                           .permissions = computer.permissions,
                                                           .people = kernel.people(),
                                                           .life = core.life()},
                                             .onOrbChanged = m_services.onOrbChanged});
    case SettingsPane::voice:
        return newPane<VoiceSettingsPane>({.settings = core.settings,
                                           .language = language,
                                           .airGap = kernel.airGap(),
                                           .models = core.models,
                                           .speech = core.speech,
                                           .output = computer.speechOutput,
                                           .isMuted = client.isMuted,
                                           .replies = *m_services.replies,
                                           .requests = *m_services.requests,
                                           .onLoadModels = m_services.onLoadModels});
    // The controls are dereferenced here, which is valid because available() drops this pane when
    // they are null.
    case SettingsPane::gestures:
        return newPane<GesturesSettingsPane>({.settings = core.settings,
                                              .language = language,
                                              .cameras = computer.cameras,
                                              .permissions = computer.permissions,
                                              .controls = *m_services.gestures});
    case SettingsPane::safety:
        return newPane<SafetySettingsPane>({.kernel = kernel,
                                            .settings = core.settings,
                                            .vault = core.vault,
                                            .apps = computer.apps,
                                            .clock = core.clock,
                                            .askWhereToSave = m_services.askWhereToSave});
    // The handler refers to the client itself, not to a copy, so the client must outlive the pane.
    case SettingsPane::privacy:
        return newPane<PrivacySettingsPane>({.kernel = kernel,
                                             .settings = core.settings,
                                             .models = core.models,
                                             .catalogue = core.catalogue,
                                             .downloader = core.downloader,
                                             .onClearThreads = [&client] { client.clearAllThreads(); }});
    // This pane is offered even without requests, so it receives the pointer as it is, possibly
    // null, while the voice pane gets a reference.
    case SettingsPane::permissions:
        return newPane<PermissionsSettingsPane>({.computer = computer,
                                                 .clock = core.clock,
                                                 .vault = core.vault,
                                                 .language = language,
                                                 .requests = m_services.requests,
                                                 .onAllowVault = m_services.onAllowVault});
    case SettingsPane::model:
        return newPane<ModelSettingsPane>({.kernel = kernel,
                                           .settings = core.settings,
                                           .catalogue = core.catalogue,
                                           .models = core.models,
                                           .downloader = core.downloader,
                                           .storage = core.storage,
                                           .provider = core.provider,
                                           .onLoadModels = m_services.onLoadModels,
                                           .onReopen = m_services.onReopen});
    // The services for the reports are gathered while the pane is built and copied into both
    // handlers, so a handler does not refer back to this model. The core inside them is still a
    // reference.
    case SettingsPane::about:
        return newPane<AboutSettingsPane>(
            {.computer = computer,
             .language = language,
             .updates = m_services.updates,
             .saveDiagnostics = [reports = reports()] { return Reports::saveDiagnostics(reports); },
             .saveProblemReport = [reports = reports()] { return Reports::saveProblemReport(reports); },
             .reset = [&core](bool alsoModels) { return core.reset(alsoModels); },
             .onOpenSetup = m_services.onOpenSetup,
             .onQuit = m_services.onQuit});
    }
    // Each case returns, so a new SettingsPane needs its own case above. Without one, control
    // would reach this line, which is undefined behaviour in a release build.
    Q_UNREACHABLE();
}

// Without gestures the shortcut is an empty string, which Reports::Services takes as no key.
// handReport may be unset, and saveProblemReport tests it before the call.
Reports::Services SettingsModel::reports() const {
    return {.core = m_services.core,
            .gestureShortcut = m_services.gestures ? m_services.gestures->shortcut->get() : QString(),
            .handReport = m_services.handReport,
            .askWhereToSave = m_services.askWhereToSave};
}

// A pane that is not available is replaced by the general one, which available() never removes.
// For example, a request for voice without replies sets m_pane to general, so current() marks the
// pane that is really shown. This also corrects the pane passed to the constructor.
void SettingsModel::show(SettingsPane pane) {
    bool isThere = std::ranges::count(m_available, pane) > 0;
    m_pane = isThere ? pane : SettingsPane::general;
    // Uses m_pane and not the argument, as the argument may need a service that is null.
    m_shown.show(make(m_pane));
}

// Keeps the order of the given panes, so a row number in the result is also the position in that
// vector.
QVariantList SettingsModel::list(const std::vector<SettingsPane>& panes, AppLanguage language) {
    QVariantList list;
    for (auto pane : panes) {
        auto [glyph, tint] = orvaneGlyph(pane);
        list.push_back(
            QVariantMap{{"title", orvane::title(pane, language)}, {"glyph", glyph}, {"tint", tint}});
    }
    return list;
}

int SettingsModel::current() const {
    // A position in m_available, not the value of the enumeration: the third available pane gives
    // 2, even if panes before it were dropped. show() keeps m_pane among the available ones, so
    // the search does not run to the end, which would give the size of the list.
    return int(std::ranges::find(m_available, m_pane) - m_available.begin());
}

QString SettingsModel::version() const { return buildVersion(); }

} // namespace orvane
