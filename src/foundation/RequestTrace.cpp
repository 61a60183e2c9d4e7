/*
 * Gathers what happens during open requests and turns each into a finished record. begin() hands
 * out an id; phases, notes, model calls and tool runs then find their record through target(),
 * until finish() takes it out of m_open, keeps a copy as the last one and queues it for the file.
 * One mutex guards the open records, the last record and the closed flag, while the worker does
 * the writing.
 */
#include "foundation/RequestTrace.h"

#include "base/Text.h"
#include "foundation/Figures.h"
#include "foundation/L10n.h"
#include "foundation/RequestTraceFile.h"
#include "platform/Memory.h"

#include <QUuid>

#include <algorithm>

namespace orvane {

static double secondsBetween(const QDateTime& start, const QDateTime& end) {
    return double(start.msecsTo(end)) / 1000;
}

RequestTrace::Memory RequestTrace::Memory::now(const orvane::Memory& computer) {
    Memory now;
    // The shift turns bytes into whole MB, rounded down: 1,572,864 bytes give 1. A value that the
    // computer cannot supply stays -1.
    if (auto bytes = computer.footprintBytes()) now.footprintMB = *bytes >> 20;
    if (auto bytes = computer.swapUsedBytes()) now.swapUsedMB = *bytes >> 20;
    if (auto pressure = computer.pressure()) now.pressure = 1 << int(*pressure);
    return now;
}

RequestTrace::RequestTrace(QString file) : m_file(std::move(file)) {}

// The pointer leads into m_open, so a later push_back or erase there makes it invalid.
RequestTrace::Open* RequestTrace::target(const QString& request) {
    auto named = std::ranges::find(m_open, request, [](const Open& open) { return open.record.id; });
    if (named != m_open.end()) return &*named;
    return m_open.empty() ? nullptr : &m_open.back();
}

QString RequestTrace::begin(const QString& channel, QDateTime now) {
    Record record;
    record.id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    record.started = now;
    record.channel = channel;
    std::lock_guard lock(m_mutex);
    m_open.push_back({record, {}});
    return record.id;
}

void RequestTrace::startPhase(const QString& request, const QString& phase, QDateTime now) {
    std::lock_guard lock(m_mutex);
    // Starting a phase that already runs replaces its start time.
    if (auto* open = target(request)) open->phases[phase] = now;
}

void RequestTrace::endPhase(const QString& request, const QString& phase, QDateTime now) {
    std::lock_guard lock(m_mutex);
    if (auto* open = target(request)) endPhase(*open, phase, now);
}

void RequestTrace::endPhase(Open& open, const QString& phase, QDateTime now) {
    // Taking the start out means that a second end, or an end without a start, adds nothing. A
    // phase that ran for 2 and then 3 seconds sums to 5.
    if (auto started = open.phases.extract(phase)) {
        open.record.phases[phase] += secondsBetween(started.mapped(), now);
    }
}

void RequestTrace::note(const QString& request, const QString& text) {
    std::lock_guard lock(m_mutex);
    if (auto* open = target(request)) open->record.notes.push_back(text);
}

void RequestTrace::model(const QString& request, Model call) {
    std::lock_guard lock(m_mutex);
    if (auto* open = target(request)) open->record.models.push_back(std::move(call));
}

void RequestTrace::tool(const QString& request, ToolRun run) {
    std::lock_guard lock(m_mutex);
    if (auto* open = target(request)) open->record.tools.push_back(std::move(run));
}

std::optional<RequestTrace::Record> RequestTrace::finish(const QString& request, const QString& outcome,
                                                         QDateTime now, std::optional<Memory> memory) {
    std::unique_lock lock(m_mutex);
    auto* open = target(request);
    // target() may fall back to the newest request, which an unknown id must not finish. Only an
    // empty id may do that. Phases still running then end now, so their time counts.
    if (!open || (!request.isEmpty() && open->record.id != request)) return std::nullopt;
    while (!open->phases.empty()) endPhase(*open, QString(open->phases.begin()->first), now);
    // Moved out first, because the erase destroys the element and leaves `open` dangling.
    auto record = std::move(open->record);
    m_open.erase(m_open.begin() + (open - m_open.data()));
    record.outcome = outcome;
    record.seconds = secondsBetween(record.started, now);
    record.memory = memory;
    m_last = record;
    // Queued under the lock, so that the file keeps the order in which requests ended.
    if (!m_file.isEmpty() && !m_isClosed) {
        // The job holds its own copies, so the worker's thread needs none of the guarded members.
        m_worker.post([record, now, file = m_file] { RequestTraceFile::append(record, file, now); });
    }
    return record;
}

void RequestTrace::close() {
    {
        std::lock_guard lock(m_mutex);
        m_isClosed = true;
    }
    // finish() checks the flag and posts under the lock, so nothing new can be queued once the
    // flag is set. The drain deals with what was queued before.
    m_worker.drain();
}

std::optional<RequestTrace::Record> RequestTrace::last() const {
    std::lock_guard lock(m_mutex);
    return m_last;
}

std::vector<RequestTrace::Record> RequestTrace::records() const {
    m_worker.drain();
    return RequestTraceFile::read(m_file);
}

QString RequestTrace::Record::summary(AppLanguage language) const {
    auto written = [language](double seconds) { return Figures::number(seconds, 1, language); };
    auto phase = [&](const char* name) {
        // A phase that has no recorded time counts as 0 seconds.
        auto found = phases.find(name);
        return written(found == phases.end() ? 0 : found->second);
    };
    std::vector<QString> failed;
    for (const auto& tool : tools) {
        if (!tool.succeeded) failed.push_back(tool.title.isEmpty() ? tool.name : tool.title);
    }
    auto text = L10n::format(L10n::Key::whyLine, language,
                             {written(seconds), phase("understand"), phase("work"), qint64(models.size()),
                              qint64(tools.size()), failed.empty() ? "—" : Text::joined(failed, ", ")});
    if (memory && memory->isShort()) text += " " + L10n::text(L10n::Key::whyMemory, language);
    // Goes by the wording of the notes, in exact case. Whoever changes these words where a note is
    // written must change them here.
    bool slowModel = std::ranges::any_of(
        notes, [](const QString& note) { return note.contains("timed out") || note.contains("too long"); });
    if (slowModel) text += " " + L10n::text(L10n::Key::whySlowModel, language);
    return text;
}

} // namespace orvane
