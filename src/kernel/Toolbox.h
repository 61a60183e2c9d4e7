// Creates every tool that the model may see, and the services of the tool families, which live as long as the kernel. Build
// a new family here, and give its tools their place in `tools`. Main thread.
#pragma once

#include "acting/ScreenAgentTools.h"
#include "calendar/AlarmClock.h"
#include "calendar/CalendarWriter.h"
#include "documents/Documents.h"
#include "kernel/JobQueue.h"
#include "kernel/KernelServices.h"
#include "letters/Letters.h"
#include "memory/MemoryStore.h"
#include "memory/RoutineBook.h"
#include "people/PeopleBook.h"
#include "people/PersonChoice.h"
#include "safety/AirGap.h"
#include "safety/PathPolicy.h"
#include "safety/SendBook.h"
#include "web/WebTools.h"

namespace orvane {

class Toolbox {
public:
    // Services that the kernel uses too.
    struct Shared {
        const KernelServices& kernel;
        const PathPolicy& paths;
        AirGap& airGap;
        const LanguageMode& language;
        MemoryStore& memory;
        RoutineBook& routines;
        JobQueue& jobs;
        Web::Peers peers;
        // The steps of the last plan, to save as a routine.
        std::function<std::vector<QString>()> lastPlan;
    };

    explicit Toolbox(Shared shared);

    std::vector<Tool> tools();
    WebTools& web() { return m_web; }

    Documents& documents() { return m_documents; }
    AlarmClock& alarms() { return m_alarms; }
    PeopleBook& people() { return m_people; }
    PersonChoice& personChoice() { return m_personChoice; }
    SendBook& sendBook() { return m_sendBook; }
    LetterDesk& letters() { return m_letters; }

private:
    const Shared m_shared;
    Documents m_documents;
    CalendarWriter m_calendar;
    AlarmClock m_alarms;
    PeopleBook m_people;
    PersonChoice m_personChoice;
    SendBook m_sendBook;
    FieldWriter m_writer;
    Letters m_letters;
    WebTools m_web;
};

} // namespace orvane
