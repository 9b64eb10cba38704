#include "dispatch/send_note.h"

#include <optional>

#include "kits/hotwatch/taken_files.h"
#include "platform/identity.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

TakenFiles Notes() { return TakenFiles(JoinPath({MadeFolder(DataFolder()), "sends.taken"})); }

}  // namespace

SendNote::SendNote(const std::string& job)
    : m_key(GetComputerNameString() + ' ' + ThisRun()), m_job("The job \"" + job + "\"") {
    Write(" was not sent: the program ended before.");
}

SendNote::~SendNote() {
    if (!m_isKept) Notice(Notes().Change({{m_key, std::nullopt}}));
}

void SendNote::Sending(const std::string& target) {
    Write(" was broken off on its way to " + target + ". Look there how much came out.");
}

void SendNote::Sending(const std::string& printer, size_t done, size_t all, const std::string& next) {
    Write(Format(" was broken off on its way to %s: %zu of %zu prints were sent, then %s was begun.", printer.c_str(),
                 done, all, next.c_str()));
}

void SendNote::Write(const std::string& text) { Notice(Notes().Change({{m_key, m_job + text}})); }

Result<std::vector<std::string>> TakeUnfinishedSends() {
    std::vector<std::string> jobs;
    const std::string station = GetComputerNameString() + ' ';
    const Status taken = Notes().Change([&](const TakenFiles::Notes& notes) {
        jobs.clear();
        TakenFiles::Changes changes;
        for (const auto& [key, text] : notes)
            if (key.starts_with(station) && !IsRunning(key.substr(station.size()))) {
                jobs.push_back(text);
                changes[key] = std::nullopt;
            }
        return changes;
    });
    if (!taken) return taken.Failure();
    return jobs;
}
