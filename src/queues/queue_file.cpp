/*
 * Keeps a queue's settings in an ini text beside its default job settings and reads them back. One
 * list of fields serves both directions: writing visits a const queue and turns values into text,
 * reading visits a mutable one and fills it from text. The queue's own password is kept as a hash,
 * while the FTP password is sealed on writing and opened again on reading. Name and location are
 * not stored but taken from the folder, so reading first settles these and then moves over files
 * left under an old name.
 */
#include "queues/queue_file.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "jobs/job_defaults.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "queues/queue_journal.h"

namespace fs = std::filesystem;

namespace {

constexpr int kVersion = 1;
// 1 MiB, the limit for both reads of the queue file.
constexpr uint64_t kMaxFileSize = 1 << 20;
constexpr char kHead[] = "QueueFile";

/// A text that names a place: other stations may reach it by another name.
template <class Text>
struct Place {
    // A reference, so FromText changes the queue's own field although the Place itself is a
    // temporary.
    Text& path;
};
// Lets Place{field} find its type: const std::string when the queue is const, as in writing, else
// std::string.
template <class Text>
Place(Text&) -> Place<Text>;

/// Every stored field with its section and key.
template <class Queue, class Visit>
void VisitFields(Queue& queue, Visit&& visit) {
    const char* section = "Queue";
    // Captures section by reference, so each field belongs to the section set last above it.
    // Moving a line across such an assignment changes where its value is stored. Value is passed
    // on as an lvalue, which lets a temporary Place bind to the reference that FromText takes.
    const auto field = [&](const char* key, auto&& value) { visit(section, key, value); };
    auto& d = queue.descriptor;
    field("Type", d.type);
    field("UsePassword", d.usePassword);
    field("Password", d.password);
    field("SendEmail", d.sendEmail);
    field("EmailAddress", d.emailAddress);
    field("DirectPrint", d.directPrint);
    field("DirectPrinter", d.directPrinter);
    field("Forward", d.forward);
    field("ForwardQueue", Place{d.forwardQueue});

    auto& o = queue.options;
    section = "Options";
    field("DestinationKind", o.destinationKind);
    field("InstantMonitoring", o.instantMonitoring);
    field("PollSeconds", o.pollSeconds);
    field("Accounting", o.accounting);
    field("DeleteJob", o.deleteJob);
    field("MoveJob", o.moveJob);
    field("MoveFolder", Place{o.moveFolder});
    field("PrintWorkOrder", o.printWorkOrder);
    field("WorkOrderPrinter", o.workOrderPrinter);
    field("ShowJobDetails", o.showJobDetails);
    field("DirectFlag", o.directFlag);

    section = "Printer";
    field("Name", o.printerName);
    field("PaperSizeId", o.paperSizeId);
    field("PaperSizeName", o.paperSizeName);
    field("PaperWidth", o.paperWidth);
    field("PaperLength", o.paperLength);
    field("MediaBin", o.mediaBin);
    field("Passthru", o.passthru);
    field("Sets", o.sets);
    field("Collate", o.collate);
    field("BackToFront", o.backToFront);
    field("Roll", o.roll);
    field("SizePolicy", o.sizePolicy);
    field("FoldMode", o.foldMode);
    field("FoldPattern", o.foldPattern);
    field("FirstFoldOnly", o.firstFoldOnly);
    field("CustomFoldWidth", o.customFoldWidth);
    field("CustomFoldLength", o.customFoldLength);
    field("Punch", o.punch);
    field("Reinforce", o.reinforce);
    field("BindingEdge", o.bindingEdge);
    field("PortraitFold", o.portraitFold);
    field("FolderKind", o.folderKind);
    field("FoldPatternCopy", o.foldPatternCopy);
    field("FoldPatternName", o.foldPatternName);
    field("OutputTray", o.outputTray);

    section = "File";
    field("Mask", o.fileMask);
    field("OutputFolder", Place{o.outputFolder});
    field("JobTicketWithOutput", o.jobTicketWithOutput);
    field("JobNameSubfolder", o.jobNameSubfolder);
    field("Resolution", o.resolution);
    field("FileType", o.fileType);
    field("Multipage", o.multipage);
    field("GrayOutput", o.grayOutput);
    field("SourceRoot", Place{o.sourceRoot});

    section = "OtherQueue";
    field("QueueFile", Place{o.queueFile});
    field("LeaveHighResolution", o.leaveHighResolution);
    field("KestrinFolder", Place{o.kestrinFolder});
    field("KestrinJobNumber", o.kestrinJobNumber);
    field("KestrinType", o.kestrinType);

    section = "Ftp";
    field("Address", o.ftpAddress);
    field("UserName", o.ftpUserName);
    // Already sealed when it is visited for writing. In reading, the sealed text lands here first
    // and ReadQueueFiles opens it afterwards. The section keeps this key apart from the queue's
    // own "Password".
    field("Password", o.ftpPassword);
    field("Folder", o.ftpFolder);
    field("Passive", o.ftpPassive);
}

std::string ToText(const std::string& value) { return value; }
std::string ToText(bool value) { return value ? "1" : "0"; }
std::string ToText(int value) { return std::to_string(value); }
// Nine significant digits are enough to get the same float back: 0.1f becomes "0.100000001".
std::string ToText(float value) { return Format("%.9g", static_cast<double>(value)); }
std::string ToText(const Place<const std::string>& place) { return ToStoredPath(place.path); }

void FromText(const std::string& text, std::string& value) { value = text; }
// Any number but 0 counts as true, though only "1" and "0" are written.
void FromText(const std::string& text, bool& value) { value = ToInt(text) != 0; }
void FromText(const std::string& text, int& value) { value = ToInt(text); }
void FromText(const std::string& text, float& value) { value = static_cast<float>(ToNumber(text)); }
void FromText(const std::string& text, Place<std::string>& place) { place.path = ToNativePath(text); }

/// A queue that was renamed by hand, its folder and this file, has the others under its old name still.
void TakeOldNames(const CQueueInfo& queue) {
    const fs::path folder = QueueFolder(queue), memory = QueueJournal::FileOf(folder);
    // The journal under the present name shows that there is nothing left to take over.
    if (FileExists(memory)) return;
    fs::path old;
    // The lowest time there is, so the first journal with a readable time is accepted and later
    // ones have to be at least as new.
    fs::file_time_type latest = fs::file_time_type::min();
    std::error_code failed;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
        if (at->path().extension() != memory.extension()) continue;
        std::error_code unknown;
        const auto changed = at->last_write_time(unknown);
        // A journal whose time can't be read is passed over, not taken as the end of the search.
        if (unknown || changed < latest) continue;
        old = at->path();
        latest = changed;
    }
    // No journal means no old name to go by, so the other files are left as they are.
    if (old.empty()) return;
    // All four share the old bare name, and only the extension is exchanged each round. If this is
    // broken off before the journal is moved, the next read starts again and skips what has
    // already gone. A failed rename is reported only while the old file still exists; otherwise it
    // was moved or removed meanwhile.
    for (const fs::path& file : {fs::path(QueueSettingsFile(queue)), fs::path(QueueCounterFile(queue)),
                                 fs::path(QueuePrinterFile(queue)), memory})  // which comes last: then all is done
        if (const fs::path before = old.replace_extension(file.extension()); FileExists(before))
            if (const Status taken = RenameNoReplace(before, file); !taken && FileExists(before)) Notice(taken);
}

/// Not to be hashed again: GetQueueInfo gives it back like that.
bool IsHashed(const std::string& password) { return password.starts_with("$argon2"); }

}  // namespace

// Changes the caller's queue: the settings path is set and a plain password is replaced by its
// hash, so a second write doesn't hash it again. Hashing and sealing come before any saving, so a
// failure there leaves the files untouched.
Status WriteQueueFiles(CQueueInfo& queue) {
    const std::string path = QueueFile(queue);
    queue.descriptor.settingsFile = QueueSettingsFile(queue);
    if (!IsHashed(queue.descriptor.password)) {
        auto hash = HashPassword(queue.descriptor.password);
        if (!hash) return hash.Failure();
        queue.descriptor.password = hash.Value();
    }
    // Copied after the hashing, so it holds the hash too. The sealed FTP password goes only into
    // this copy, and the caller's queue keeps the usable one.
    CQueueInfo stored = queue;
    auto sealed = SealSecret(queue.options.ftpPassword);
    if (!sealed) return sealed.Failure();
    stored.options.ftpPassword = sealed.Value();

    // Keys of later versions stay where they are.
    const auto old = ReadWholeFile(path, kMaxFileSize);
    // A missing file is fine and starts from empty text. One that exists but can't be read stops
    // the write, or its other keys would be lost.
    if (!old && FileExists(path)) return old.Failure();
    IniText file = IniText::Parse(old ? old.Value() : "");
    // Never lowers the number: a file with version 3 keeps 3.
    file.Set(kHead, "Version", std::to_string(std::max(kVersion, ToInt(file.Get(kHead, "Version")))));
    // The const view matters: ToText takes only a Place of const std::string.
    VisitFields(std::as_const(stored), [&](const char* section, const char* key, const auto& value) {
        file.Set(section, key, ToText(value));
    });
    // Saved before the queue file, which therefore keeps its former content if this fails.
    if (const Status saved = SaveDefaultJobSettings(queue.descriptor.settingsFile, queue.defaults); !saved)
        return saved;
    return SaveWholeFile(path, file.ToBytes());
}

Result<CQueueInfo> ReadQueueFiles(const std::string& queueFile) {
    const std::string path = FindPathNoCase(ToNativePath(queueFile));
    const auto bytes = ReadWholeFile(path, kMaxFileSize);
    if (!bytes) return bytes.Failure();
    const IniText file = IniText::Parse(bytes.Value());
    // Later versions are accepted; keys not in the list are just not read.
    if (ToInt(file.Get(kHead, "Version")) < 1) return Error{path + ": this is not a queue file."};

    CQueueInfo queue;
    std::error_code failed;
    // Made absolute so that a bare file name has a parent folder too. For "Queues/Plans/" the
    // queue is called "Plans" and its path ends in "Queues".
    const fs::path folder = fs::absolute(path, failed).lexically_normal().parent_path();
    queue.SetQueueName(folder.filename().string());
    if (!SameNoCase(queue.GetQueuName(), GetFilePart(path, FilePart::BareName)))
        return Error{path + ": a queue file has to lie in the folder of its queue, which has the same name."};
    queue.SetQueuePath(folder.parent_path().string());
    // Needs the name and path set above, and has to run before the default settings are loaded,
    // which may still lie under the old name.
    TakeOldNames(queue);
    VisitFields(queue, [&](const char* section, const char* key, auto&& value) {
        // A missing key leaves the value that a new CQueueInfo has, while a key with empty text is
        // still passed to FromText.
        if (const std::string* text = file.Find(section, key)) FromText(*text, value);
    });
    queue.descriptor.settingsFile = QueueSettingsFile(queue);
    // If they can't be loaded, the queue keeps its initial defaults and reading goes on.
    if (const auto defaults = LoadDefaultJobSettings(queue.descriptor.settingsFile)) queue.defaults = *defaults;
    if (auto password = OpenSecret(queue.options.ftpPassword)) {
        queue.options.ftpPassword = password.Value();
    } else {
        TraceLog("%s: %s", path.c_str(), password.Failure().text.c_str());
        // The queue still opens without it. Left in place, the sealed text would pass for the
        // password itself.
        queue.options.ftpPassword.clear();
    }
    return queue;
}
