// Reminders and events in Evolution Data Server, where GNOME Calendar, Evolution and others show them too.
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"
#include "platform/CalendarStore.h"
#include "platform/linux/EvolutionServer.h"
#include "platform/linux/ICalendar.h"

namespace orvane {

class EvolutionCalendar : public CalendarStore {
public:
    explicit EvolutionCalendar(Clock& clock);

    Task<std::vector<ReminderRecord>> reminders() override;
    Task<std::optional<QString>> add(ReminderRecord reminder) override;
    Task<> setCompleted(QString id, bool completed) override;
    Task<> removeReminders(std::vector<QString> ids) override;

    Task<std::vector<EventRecord>> events(QDateTime from, QDateTime to) override;
    Task<std::optional<EventRecord>> event(QString id) override;
    Task<std::optional<QString>> add(EventRecord event) override;
    Task<> save(EventRecord event) override;
    Task<> removeEvent(QString id) override;

private:
    using Kind = EvolutionServer::Kind;
    using Contents = EvolutionServer::Contents;

    Task<std::vector<Contents>> find(Kind kind, QString query);
    // The source that contains the entry with this id.
    Task<Contents> holder(Kind kind, QString id);
    Task<std::optional<QString>> create(Kind kind, QString text);
    QTimeZone zone() const { return m_clock.localNow().timeZone(); }

    Clock& m_clock;
    Worker m_worker{"calendar"};
};

} // namespace orvane
