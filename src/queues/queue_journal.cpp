#include "queues/queue_journal.h"

#include <algorithm>
#include <array>
#include <filesystem>

#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/job_file_kinds.h"
#include "queues/shared_folder.h"

namespace fs = std::filesystem;

// One note for each file, in "<queue>.taken" (TakenFiles). Whoever changes a note reads it first under the same lock,
// so of two stations one gets a job. What can't be written there, as on a full disk, is noted beside it for the time
// being; notes there count before those of the queue and go back at the first write that succeeds. "queue_work.cpp"
// says who takes a job from one stage to the next.

namespace {

constexpr char kSign[] = "sending-";
constexpr size_t kMostTold = 1000;

uint64_t Hash(const std::string& text) {
    uint64_t hash = 14695981039346656037u;
    for (const unsigned char byte : text) hash = (hash ^ byte) * 1099511628211u;
    return hash;
}

std::string VersionText(const FileVersion& version) {
    return version.size < 0 ? "-" : std::to_string(version.size) + '.' + std::to_string(version.changed);
}
std::string TicketText(const FileVersion& version) {
    return VersionText(version) + '.' + std::to_string(version.touched);
}
/// A sign of what a single ticket says; what the queue writes into it doesn't count.
std::string ContentOf(const std::string& path) {
    if (KindOfJobFile(path).form != JobForm::Ticket) return {};
    const auto ticket = ReadUnprintedTicket(path);
    return ticket ? Format("%016llx", static_cast<unsigned long long>(Hash(ticket.Value()))) : std::string();
}

/// "STAGE VERSION RUN WHO #TICKET.CONTENT", and what is to be told of it in a line of its own. Tickets, which the queue
/// changes itself, have "-" for the version and theirs at the end: older stations take any other for a new job.
struct Note {
    JobStage stage = JobStage::Taken;
    std::string version = "-", run = "-", who = {}, ticket = {}, content = {}, told = {};

    std::string Text() const {
        if (stage == JobStage::Taken && version == "-" && ticket.empty()) return {};
        return std::string(1, static_cast<char>(stage)) + ' ' + version + ' ' + run + ' ' + who +
               (ticket.empty() ? "" : " #" + ticket + '.' + content) + (told.empty() ? "" : '\n' + told);
    }
    void SetVersion(const std::string& path, const FileVersion& now) {
        const JobFileKind& kind = KindOfJobFile(path);
        version = kind.HoldsStatus() || !kind.MayComeAgain() ? "-" : VersionText(now);
        ticket = kind.HoldsStatus() ? TicketText(now) : "";
    }
    static Note Of(const std::string& text) {
        Note note;
        std::vector<std::string> parts;
        const size_t end = std::min(text.find('\n'), text.size());
        if (SplitString(text.substr(0, end), " ", parts) < 3 || parts[0].size() != 1) return note;
        if (end < text.size()) note.told = text.substr(end + 1);
        note.stage = static_cast<JobStage>(parts[0][0]);
        note.version = parts[1];
        note.run = parts[2];
        if (parts.size() > 3 && parts.back().starts_with('#')) {
            const size_t dot = std::min(parts.back().rfind('.'), parts.back().size());
            note.ticket = parts.back().substr(1, dot - 1);
            note.content = parts.back().substr(std::min(dot + 1, parts.back().size()));
            parts.pop_back();
        }
        for (size_t i = 3; i < parts.size(); ++i) note.who += (i > 3 ? " " : "") + parts[i];
        return note;
    }
};

bool IsUnderWay(const Note& note) { return note.stage == JobStage::Waiting || note.stage == JobStage::Begun; }

/// The job window saved it where it lies: most likely the operator changed the job that is there.
bool IsSavedHere(const std::string& savedIn, const std::string& queueFolder, const std::string& name) {
    const std::string here = "/" + FolderOfFile(JoinPath({GetFilePart(queueFolder, FilePart::Name), name}));
    return savedIn.size() >= here.size() &&
           SameNoCase(std::string_view(savedIn).substr(savedIn.size() - here.size()), here);
}

/// The queue leaves no ticket "Pending" that it has worked on: then somebody has put another there. It isn't printed by
/// itself when it may be the same job: one that is copied there again and again, or a change by the operator.
FileNow CompareTicket(const Note& note, const std::string& queueFolder, const std::string& name) {
    const std::string path = JoinPath({queueFolder, name});
    const FileVersion now = VersionOf(path);
    if (now.size < 0 || TicketText(now) == note.ticket) return FileNow::Same;
    const std::vector<std::string> tickets = TicketsOf(path);
    if (tickets.empty()) return FileNow::Same;
    const FileNow unsure = IsUnderWay(note) ? FileNow::Same : FileNow::Unsure;
    const auto start = ReadTicketStart(tickets.front());
    if (!start) return unsure;
    const _tagJobSettings& job = start.Value().settings;
    if (job.status != kJobPending) return FileNow::Same;
    if (note.ticket.empty() && note.stage == JobStage::Taken) return FileNow::Same;
    // Neither older stations nor work orders have a content there.
    const bool isUnprinted = job.printedCount == 0 && job.printedDate[0] == '\0';
    if (note.content.empty() || !isUnprinted || IsSavedHere(start.Value().savedIn, queueFolder, name)) return unsure;
    const std::string content = ContentOf(path);
    return content.empty() || content == note.content ? unsure : FileNow::Anew;
}

FileNow CompareFile(const Note& note, const std::string& queueFolder, const std::string& name) {
    if (KindOfJobFile(name).HoldsStatus()) return CompareTicket(note, queueFolder, name);
    const bool isSame = note.version == "-" || note.version == VersionText(VersionOf(JoinPath({queueFolder, name})));
    return isSame ? FileNow::Same : FileNow::Anew;
}

std::string NameBeside(const std::string& queueFolder) {
    return GetFilePart(queueFolder, FilePart::Name) +
           Format("-%016llx.taken", static_cast<unsigned long long>(Hash(queueFolder)));
}

}  // namespace

std::string QueueJournal::FileOf(const std::string& queueFolder) {
    const fs::path folder(queueFolder);
    return (folder / folder.filename()).string() + ".taken";
}

QueueJournal::QueueJournal(const std::string& queueFolder)
    : m_folder(queueFolder),
      m_key(ThisRun()),
      m_who(GetCurrentUserName() + " on " + GetComputerNameString()),
      m_taken(FileOf(queueFolder)) {
    for (const std::string& place : {SiteFolder(), DataFolder()})
        m_beside.emplace_back(JoinPath({place, "queues", NameBeside(queueFolder)}));
}

bool QueueJournal::IsNew() const { return !m_taken.Exists(); }

std::string QueueJournal::NameOf(const std::string& path) const {
    return fs::path(path).lexically_relative(m_folder).string();
}

std::string QueueJournal::SignOf(const std::string& run) const {
    return HalfFolder(m_folder, kSign + run.substr(run.rfind(':') + 1));
}

bool QueueJournal::IsRunning(const std::string& run) const {
    // A damaged note must not lead to another folder.
    if (std::ranges::count(run, ':') != 3 || run.find('/') != run.npos) return false;
    return ::IsRunning(run) || MonitorLock::FindHolder(SignOf(run)).has_value();
}

/// Without one the job is sent all the same: the disk may be full.
void QueueJournal::GiveSign() {
    const std::lock_guard lock(m_mutex);
    if (m_sign) return;
    if (auto sign = MonitorLock::Acquire(SignOf(m_key), {m_who, ""}, true, [](const MonitorName&) {}))
        m_sign = std::move(sign.Value());
}

QueueJournal::Notes QueueJournal::Read() {
    Notes notes = m_taken.Read();
    for (TakenFiles& beside : m_beside)
        if (beside.Exists())
            for (const auto& [name, note] : beside.Read()) notes[name] = note;
    return notes;
}

Status QueueJournal::Write(const std::function<Changes(const Notes&)>& decide) {
    const std::lock_guard lock(m_mutex);
    if (!IsDirectory(m_folder)) return Error{m_folder + ": the queue's folder is away."};
    const bool isBeside = std::ranges::any_of(m_beside, &TakenFiles::Exists);
    const Status written = m_taken.Change([&](const Notes& notes) {
        if (!isBeside) return decide(notes);
        const Notes all = Read();
        Changes changes = decide(all);
        for (const auto& [name, note] : all)
            if (const auto old = notes.find(name); old == notes.end() || old->second != note)
                changes.try_emplace(name, note);
        return changes;
    });
    if (!written) return WriteBeside(decide, written.Failure().text);
    m_isTold = false;
    std::error_code kept;
    if (isBeside)
        for (const TakenFiles& beside : m_beside) fs::remove(beside.File(), kept);
    return {};
}

/// A job that has gone stays noted there; its name is forgotten at the next start.
Status QueueJournal::WriteBeside(const std::function<Changes(const Notes&)>& decide, const std::string& reason) {
    Changes changes = decide(Read());
    std::erase_if(changes, [](const auto& change) { return !change.second; });
    for (TakenFiles& beside : m_beside) {
        MadeFolder(GetFilePart(beside.File(), FilePart::Folder));
        if (!beside.Change(changes)) continue;
        if (!std::exchange(m_isTold, true))
            Notice(reason + " What becomes of the queue's jobs is noted in " + beside.File() + " meanwhile.");
        return {};
    }
    return Error{reason};
}

std::string QueueJournal::NewNote(JobStage stage, const std::string& path) const {
    Note note{stage, "-", m_key, m_who, "", ContentOf(path)};
    note.SetVersion(path, VersionOf(path));
    return note.Text();
}

Result<std::vector<std::string>> QueueJournal::Claim(const std::vector<std::string>& paths, JobStage stage) {
    std::vector<std::string> fresh;
    const Status written = Write([&](const Notes& notes) {
        fresh.clear();
        Changes changes;
        for (const std::string& path : paths) {
            if (VersionOf(path).size < 0) continue;  // printed and filed since it was reported
            const std::string name = NameOf(path);
            if (const auto found = notes.find(name); found != notes.end()) {
                const Note old = Note::Of(found->second);
                if (IsUnderWay(old) || CompareFile(old, m_folder, name) != FileNow::Anew) continue;
            }
            if (changes.try_emplace(name, NewNote(stage, path)).second) fresh.push_back(path);
        }
        return changes;
    });
    if (!written) return written.Failure();
    return fresh;
}

Result<bool> QueueJournal::Resend(const std::string& path) {
    bool isFree = false;
    const Status written = Write([&](const Notes& notes) -> Changes {
        const std::string name = NameOf(path);
        const auto found = notes.find(name);
        const Note old = found == notes.end() ? Note() : Note::Of(found->second);
        isFree = old.stage != JobStage::Begun || (old.run != m_key && !IsRunning(old.run));
        if (!isFree) return {};
        return {{name, NewNote(JobStage::Waiting, path)}};
    });
    if (!written) return written.Failure();
    return isFree;
}

bool QueueJournal::IsSentElsewhere(const std::string& path) {
    const Note note = Note::Of(NoteOf(path).value_or(""));
    return note.stage == JobStage::Begun && note.run != m_key && IsRunning(note.run);
}

Result<bool> QueueJournal::Begin(const std::string& path, const std::string& note) {
    GiveSign();
    bool isOurs = false;
    const Status written = Write([&](const Notes& notes) -> Changes {
        const std::string name = NameOf(path);
        const auto found = notes.find(name);
        const Note old = found == notes.end() ? Note() : Note::Of(found->second);
        isOurs = old.stage == JobStage::Waiting && old.run == m_key;
        if (!isOurs) return {};
        return {{name, note}};
    });
    if (!written) return written.Failure();
    return isOurs;
}

Status QueueJournal::End(const std::string& path, JobStage stage, const std::string& told) {
    return Write([&](const Notes& notes) -> Changes {
        const std::string name = NameOf(path);
        const auto found = notes.find(name);
        Note note = found == notes.end() ? Note() : Note::Of(found->second);
        // Another station has it now.
        if (note.stage == JobStage::Waiting && note.run != m_key) return {};
        if (found == notes.end() || stage == JobStage::Next) {
            note.SetVersion(path, VersionOf(path));
            note.content = ContentOf(path);
        }
        note.stage = stage;
        note.run = m_key;
        note.who = m_who;
        note.told = CutText(told, kMostTold);
        return {{name, note.Text()}};
    });
}

Status QueueJournal::PutBack(const std::string& path) {
    return Write([&](const Notes& notes) -> Changes {
        const auto found = notes.find(NameOf(path));
        if (found == notes.end()) return {};
        Note note = Note::Of(found->second);
        if (note.stage != JobStage::Begun || note.run != m_key) return {};
        note.stage = JobStage::Waiting;
        return {{found->first, note.Text()}};
    });
}

Status QueueJournal::Forget(const std::vector<std::string>& paths) {
    return Write([&](const Notes& notes) {
        Changes changes;
        for (const std::string& path : paths)
            if (const std::string name = NameOf(path); notes.contains(name)) changes[name] = std::nullopt;
        return changes;
    });
}

Result<std::vector<QueueJournal::Left>> QueueJournal::TakeOver() {
    std::vector<Left> left;
    const Status written = Write([&](const Notes& notes) {
        left.clear();
        Changes changes;
        for (const auto& [name, text] : notes) {
            Note note = Note::Of(text);
            const std::string path = JoinPath({m_folder, name});
            if (note.run == m_key || (note.stage != JobStage::Waiting && note.stage != JobStage::Begun)) continue;
            if (!FileExists(path)) continue;
            Left job{path, note.who, note.stage == JobStage::Begun, false, {}};
            job.isSending = job.interrupted && IsRunning(note.run);
            if (job.interrupted && !job.isSending) {
                note.stage = JobStage::Failed;
                note.told = job.told = "The program of " + note.who +
                                       " ended while this job was being sent. Look what has been printed before you "
                                       "submit it again.";
            }
            left.push_back(job);
            if (job.isSending) continue;
            note.run = m_key;
            note.who = m_who;
            changes[name] = note.Text();
        }
        return changes;
    });
    if (!written) return written.Failure();
    return left;
}

std::optional<std::string> QueueJournal::NoteOf(const std::string& path) {
    const std::lock_guard lock(m_mutex);
    const std::string name = NameOf(path);
    std::optional<std::string> note;
    const auto look = [&](TakenFiles& taken) {
        const Notes& notes = taken.Read();
        if (const auto found = notes.find(name); found != notes.end()) note = found->second;
    };
    look(m_taken);
    for (TakenFiles& beside : m_beside)
        if (beside.Exists()) look(beside);
    return note;
}

std::optional<JobResult> QueueJournal::ResultOf(const std::string& path) {
    const auto text = NoteOf(path);
    if (!text) return std::nullopt;
    const Note note = Note::Of(*text);
    return JobResult{note.stage, note.told};
}

FileNow QueueJournal::Compare(const std::string& path) {
    const auto note = NoteOf(path);
    return note ? CompareFile(Note::Of(*note), m_folder, NameOf(path)) : FileNow::Same;
}

std::map<std::string, JobResult> QueueJournal::Results() {
    const std::lock_guard lock(m_mutex);
    std::map<std::string, JobResult> results;
    for (const auto& [name, text] : Read()) {
        if (text.empty() && KindOfJobFile(name).form == JobForm::List) continue;  // older than the queue's memory
        const Note note = Note::Of(text);
        results[JoinPath({m_folder, name})] = {note.stage, note.told};
    }
    return results;
}

bool QueueJournal::IsTaken(TakenFiles& taken, const std::string& queueFolder, const std::string& name) {
    const TakenFiles::Notes& notes = taken.Read();
    const auto found = notes.find(name);
    return found != notes.end() && CompareFile(Note::Of(found->second), queueFolder, name) == FileNow::Same;
}
