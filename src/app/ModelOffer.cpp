#include "app/ModelOffer.h"

#include "foundation/Announcements.h"

namespace orvane {

ModelOffer::ModelOffer(OrvaneCore& core, IslandModel& island)
    : m_core(core),
      m_island(island),
      m_wanted(core.notifications.observe(Announcement::orvaneLoadModel, [this](auto&) { accept(); })) {}

void ModelOffer::show() {
    if (m_core.hasModel() || m_core.models.state().isOperationActive) return;
    // Where memory ran short it is a smaller one by now.
    m_core.models.refreshSelection();
    m_island.apply(IslandState::Raise{IslandState::Notice::languageModel});
}

Task<> ModelOffer::load() {
    auto& models = m_core.models;
    if (models.state().isOperationActive) co_return;
    m_island.apply(IslandState::Clear{IslandState::Notice::languageModel});
    bool wasThere = m_core.hasModel();
    {
        auto setup = models.beginSetupOperation(L10n::Key::stDownloadingModel);
        co_await m_core.provider.download();
        m_core.kernel->scheduleUnload();
        auto english = models.displayError(AppLanguage::en),
             vietnamese = models.displayError(AppLanguage::vi);
        m_island.modelFailure = nullptr;
        if (english && vietnamese) {
            m_island.modelFailure = [en = *english, vi = *vietnamese](AppLanguage language) {
                return language == AppLanguage::vi ? vi : en;
            };
        }
        // A failed download is told where it can be tried again: in the offer.
        if (m_island.modelFailure && m_core.hasModel()) {
            auto failure = m_island.modelFailure(m_core.kernel->languageMode().language());
            m_island.apply(IslandState::Event{AgentEvent::Failed{failure}});
        }
    }
    show();
    if (!wasThere && !m_island.modelFailure && m_core.hasModel() && onReady) onReady();
}

} // namespace orvane
