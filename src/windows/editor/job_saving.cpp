/*
 * Saves the job of the editor in one of five formats, under its own name, under another one, as a
 * temporary copy or as the set of a work order. SaveJob and SaveJobAs settle the target and ask
 * their questions before anything is written. WriteJob then prepares a copy of the job, brings the
 * files beside it into place and writes it. BindTo makes the written file the job's own, and has
 * to come after WriteJob, which compares the target with the model's old path. Formats that are
 * not "whole" may lose settings, so their files are read back and compared.
 */
#include <QApplication>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "jobs/chosen_pens.h"
#include "jobs/job_defaults.h"
#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/work_order.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/job_formats.h"
#include "windows/editor/kept_settings.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/preflight.h"
#include "windows/viewers/edited_pens.h"
#include "workorders/set_folder.h"

namespace {

// An entry's position in the table is also the index that the save dialog takes and returns.
struct SaveFilter {
    int kind;
    const char* extension;
};
constexpr SaveFilter kSaveFilters[] = {{kJobKindTicket, ".pjt"}, {kJobKindSet, ".pjs"}, {kJobKindKestrin425, ".job"},
                                       {kJobKindKestrin421, ".job"}, {kJobKindListing, ".txt"}};
// The pairs must stand in the same order as kSaveFilters, because the dialog's index is used
// there.
constexpr char kSaveFilterTexts[] =
    "Dravik Job (*.pjt) | *.pjt; | Dravik WorkOrder Set (*.pjs) | *.pjs; | Kestrin 4.25 Job (*.job) | *.job; | "
    "Kestrin 4.21 Job (*.job) | *.job; | Text Listing File (*.txt) | *.txt; ||";

struct JobTarget {
    std::string path;
    int kind;
};

/// Another extension than that of the proposed name was typed on purpose: it chooses the kind.
int FilterOfTypedName(const std::string& path, const std::string& proposed, int chosen) {
    const std::string extension = "." + GetFilePart(path, FilePart::Extension);
    // The chosen filter stays when the extension is the proposed one or already fits. This keeps
    // the two ".job" kinds apart, which the search below could not do.
    if (SameNoCase(extension, "." + GetFilePart(proposed, FilePart::Extension)) ||
        SameNoCase(extension, kSaveFilters[chosen].extension))
        return chosen;
    // With "Plan.pjt" proposed and "Plan.txt" typed, index 4 comes back. An extension that is not
    // in the table leaves the choice as it was.
    const auto* typed = std::ranges::find_if(
        kSaveFilters, [&](const SaveFilter& filter) { return SameNoCase(extension, filter.extension); });
    return typed == std::end(kSaveFilters) ? chosen : static_cast<int>(typed - kSaveFilters);
}

/// Asks for name and kind. A new job gets the kind's extension behind its name, a copy in place of that of another
/// kind.
std::optional<JobTarget> AskForTarget(CPlotListView& view, int title, bool copy) {
    // A kind that is not offered for saving starts with the first filter.
    const auto* filter = std::ranges::find(kSaveFilters, view.Model().SaveKind(), &SaveFilter::kind);
    int index = filter == std::end(kSaveFilters) ? 0 : static_cast<int>(filter - kSaveFilters);
    std::string path = view.DocumentTitle();
    while (ShowSaveFileDialog(kSaveFilterTexts, LoadResString(title), &view, path, index,
                              CSettingsManager().GetJobPath())) {
        // The index becomes a subscript right after this, so it is brought into the table's range
        // first.
        index = FilterOfTypedName(path, view.DocumentTitle(),
                                  std::clamp(index, 0, static_cast<int>(std::size(kSaveFilters)) - 1));
        const auto& [kind, extension] = kSaveFilters[index];
        std::string target = path;
        if (!SameNoCase("." + GetFilePart(path, FilePart::Extension), extension)) {
            // What stands behind a dot may belong to the name: "Level 1.5".
            const bool hasExtension = JobKindOfPath(path, kJobKindNone) != kJobKindNone;
            // For a ticket, a copy typed as "Plan.pjs" becomes "Plan.pjt", while a new job becomes
            // "Plan.pjs.pjt". A listing also gets its extension behind the whole name.
            target =
                (copy && kind != kJobKindListing && hasExtension ? GetPathWithoutExtension(path) : path) + extension;
        }
        // The dialog asked about the name as it was typed.
        if (target == path || MayReplaceFile(target)) return JobTarget{target, kind};
        // The operator refused to replace the file: the dialog opens again with the completed
        // name.
        path = target;
    }
    return std::nullopt;
}

/// A job that gets another file is named after it; this program made it.
void FillRecords(const std::string& path, const JobModel& model, CJobDef& job) {
    const std::string name = GetFilePart(path, FilePart::BareName);
    // The extension doesn't count: saving "Plan.pjt" as "Plan.pjs" keeps the job's number and
    // name, and only empty fields are filled. Under another name both are overwritten.
    const bool isOwn = GetPathWithoutExtension(path) == GetPathWithoutExtension(model.Path());
    for (const std::span<char> field :
         {std::span<char>(job.settings->jobNumber), std::span<char>(job.settings->jobName)})
        if (!isOwn || field[0] == '\0') WriteField(field, name);
    WriteField(job.appInfo->applicationName, "Dravik");
    WriteField(job.appInfo->applicationVersion, "1.0");
    job.appInfo->value = 0;
}

/// Recipients and attachments lie in a file beside the ticket (".pje"). Empty when the job has none.
std::string CompanionOf(const JobModel& model) {
    const std::string name = ReadField(model.Job().header->companionName);
    // Without a path there is no folder in which the companion could be looked for.
    if (model.Path().empty() || name.empty()) return {};
    return FindPathNoCase(JoinPath({FolderOfFile(model.Path()), FileNameFromJob(name)}));
}

// "Plan.pjt" and "Plan.pjs" both give "Plan.pje", which is why MayTakeCompanion has to ask.
std::string CompanionBeside(const std::string& ticket) { return GetPathWithoutExtension(ticket) + ".pje"; }

/// A ticket and a set of the same name share their companion: what the other one has is not changed unasked.
bool MayTakeCompanion(const JobModel& model, const JobTarget& target) {
    const std::string to = CompanionBeside(target.path), own = CompanionOf(model);
    // Nothing can be overwritten for another job when the format takes no companion, the job stays
    // in its file, or its companion is already the one beside the target.
    if (!FindJobFormat(target.kind)->whole || target.path == model.Path() || own == to) return true;
    const std::string colors = ColorSetOfJob(*model.Job().settings, model.Path()),
                      theirs = GetPathWithoutExtension(target.path) + ".clrset";
    // Colours are in conflict only when both files exist and are different ones.
    const bool takesColors = colors != theirs && FileExists(colors) && FileExists(theirs);
    // Neither side has anything that could be replaced or removed.
    if (!FileExists(to) && !FileExists(own) && !takesColors) return true;
    for (const char* extension : {".pjt", ".pjs"}) {
        const std::string other = GetPathWithoutExtension(target.path) + extension;
        // The target itself is no other job; whether it may be replaced is asked elsewhere.
        if (other == target.path || !FileExists(other)) continue;
        return AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                           other +
                               "\nhas the same name, so both jobs would share recipients, attachments and colours.\n"
                               "Do you want to replace those of the other job?") == kAnswerYes;
    }
    return true;
}

/// A ticket of another name gets its own companion; that of a replaced job doesn't stay for this one.
Status CopyCompanion(const JobModel& model, const std::string& ticket) {
    // The model's path must still be the old one here, since the source is found through it.
    const std::string to = CompanionBeside(ticket), from = CompanionOf(model);
    if (from == to) return {};
    if (from.empty() || !FileExists(from)) {
        // A file left there by a replaced job would give this one foreign recipients. It may well
        // not exist, so the result of the removal is ignored.
        if (ticket != model.Path()) (void)std::remove(to.c_str());
        return {};
    }
    const auto bytes = ReadWholeFile(from);
    return bytes ? SaveWholeFile(to, bytes.Value()) : Status(bytes.Failure());
}

/// The colours of a job's files lie beside its ticket: who opens it elsewhere has them, and a copy has its own. Empty
/// when no colours were set.
std::string ColorSetBeside(JobModel& model, const std::string& ticket) {
    const std::string now = ColorSetOfJob(model.Settings(), model.Path());
    if (!FileExists(now)) return {};
    // A job that stays in its file keeps its colour file under the present name, provided that it
    // lies in the same folder. In other cases the name follows the ticket. Only the path is worked
    // out here; CopyColorSet does the copying.
    const bool isOwn = ticket == model.Path() && FolderOfFile(now) == FolderOfFile(ticket);
    return isOwn ? now : GetPathWithoutExtension(ticket) + ".clrset";
}

Status CopyColorSet(JobModel& model, const std::string& ticket, _tagJobSettings& stored) {
    const std::string from = ColorSetOfJob(model.Settings(), model.Path()), to = ColorSetBeside(model, ticket);
    if (to.empty()) return {};
    // The path goes into the record that is about to be written, even when the file needs no
    // copying. A path that doesn't fit ends the save before the job file is touched.
    if (!WritePathField(stored.colorSet, to)) return Error{to + ": the path is too long for a job file."};
    if (from == to) return {};
    const auto bytes = ReadWholeFile(from);
    return bytes ? SaveWholeFile(to, bytes.Value()) : Status(bytes.Failure());
}

// Visits each record before those of its overlays, at any depth. The list stays as it is; only the
// records behind it change.
void ChangeRecords(const JobFileList& files, const std::function<void(_tagJobFileInfo&)>& change) {
    for (const auto& file : files) {
        change(*file->record);
        ChangeRecords(file->overlays, change);
    }
}

/// What the job named when it was opened is not the operator's choice, and may be another customer's: he is asked.
void LeaveUnwanted(OutsideFiles& files, const OutsideFiles& opened) {
    const std::string usualPens = CSettingsManager().GetDefaultPenFile();
    std::vector<std::string> doubtful;
    for (const auto& [path, use] : opened) {
        // Files that the job no longer needs, and the usual pen file, are not worth a question.
        if (!files.contains(path) || path == usualPens) continue;
        // Files that are missing can't be copied and are dropped without asking. The others are
        // gathered for a single question.
        if (FileExists(path)) doubtful.push_back(path);
        else files.erase(path);
    }
    if (!doubtful.empty() &&
        AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                    "When it was opened, this job named files outside the folder of the set:" +
                        ListForMessage(doubtful) +
                        "\nThe work order prints only what lies in that folder. Do you want to copy them there?") !=
            kAnswerYes)
        for (const std::string& path : doubtful) files.erase(path);
}

/// A work order follows no path out of its package: the job that becomes a set there gets copies, and names them.
Status CopyIntoSet(CPlotListView& view, const CJobDef& job, const std::string& folder, SetAdditions& additions) {
    // Done before the search for outside files, because that search reads the records changed
    // here.
    ChangeRecords(job.files, [&folder](_tagJobFileInfo& record) {
        if (FolderOfFile(ReadField(record.penSet)) != folder) LeaveDefaultPens(record);
    });
    OutsideFiles files = FindOutsideFiles(job.files, folder);
    LeaveUnwanted(files, view.OpenedOutside());
    Status copied;
    if (!files.empty()) BusyWork(view).Run([&] { copied = additions.Copy(files); });
    // Changes only the job passed in, which is WriteJob's copy. The editor's own records follow in
    // KeepAdditions, once the set is written.
    ChangeRecords(job.files, [&additions](_tagJobFileInfo& record) { additions.Use(record); });
    return copied;
}

/// The set is written: the editor goes on with the files that are printed.
void KeepAdditions(CPlotListView& view, SetAdditions& additions) {
    if (additions.Copies().empty()) return;
    additions.Keep();
    // Repeats in the editor's job what CopyIntoSet did to the written copy, so that both name the
    // same files.
    view.Model().Change(view.Model().AllRows(), [&additions](_tagJobFileInfo& record) { additions.Use(record); });
    for (const auto& [path, copy] : additions.Copies()) view.Drawings().Note(copy);
}

Status WriteJob(CPlotListView& view, const JobTarget& target) {
    // The changes below go into this copy, so that a save that fails leaves the names in the
    // editor as they were.
    CJobDef job = view.Model().CopyJob(true);
    FillRecords(target.path, view.Model(), job);
    const JobFormat& format = *FindJobFormat(target.kind);
    const std::string folder = FolderOfFile(target.path);
    SetAdditions additions(folder);
    // Drawings and colours are copied before the job is written, because the written records
    // already name the copies. Each failure ends the save at once.
    if (format.whole && LiesInPackage(target.path))
        if (Status copied = CopyIntoSet(view, job, folder, additions); !copied) return copied;
    if (format.whole)
        if (Status copied = CopyColorSet(view.Model(), target.path, *job.settings); !copied) return copied;
    if (Status written = format.write(target.path, job); !written) return written;
    KeepAdditions(view, additions);
    TemporaryPages::Keep(job);
    // Comes last: when the companion can't be copied, the save is reported as failed although the
    // job file is already written.
    return format.whole ? CopyCompanion(view.Model(), target.path) : Status();
}

// The result is always false, so that callers can report and leave in one statement.
bool TellNotSaved(const Status& saved) {
    AskOperator(kBoxOk | kBoxError, LoadResString(306) + "\n" + saved.Failure().text);
    return false;
}

/// The saved file is the job's own from now on.
void BindTo(CPlotListView& view, const JobTarget& target) {
    JobModel& model = view.Model();
    // Has to run before SetPath: it compares with the old path to see whether the job gets another
    // name.
    FillRecords(target.path, model, model.Job());
    if (FindJobFormat(target.kind)->whole) {
        WriteField(model.Job().header->companionName, GetFilePart(target.path, FilePart::BareName) + ".pje");
        // This too needs the old path, to find the present colours. WriteJob has already copied
        // them to the path recorded here.
        if (const std::string colors = ColorSetBeside(model, target.path); !colors.empty())
            Notice(WritePathField(model.Settings().colorSet, colors));
    }
    // The hash describes the file as just written; MayReplaceOwnFile later compares with it.
    model.SetPath(target.path, target.kind, HashJobFile(target.path));
    model.SetModified(false);
    view.SetDocumentTitle(target.path);
    view.Frame().AddRecentJob(target.path);
    view.ShowSelection();
}

/// Asks when another program changed the job's own file after it was opened.
bool MayReplaceOwnFile(const JobModel& model, const JobTarget& target) {
    // A hash of 0 means that no earlier state is known, so there is nothing to compare.
    if (target.path != model.Path() || model.FileHash() == 0) return true;
    const size_t now = HashJobFile(target.path);
    // A present hash of 0 counts as no file that could be lost, and isn't asked about.
    return now == 0 || now == model.FileHash() ||
           AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                       target.path +
                           " was changed by another program since this job was opened.\nDo you want to replace it?") ==
               kAnswerYes;
}

/// False when something that the operator set would be missing after opening the file again.
bool HoldsSettings(const JobTarget& target, const CJobDef& job) {
    const JobFormat& format = *FindJobFormat(target.kind);
    if (format.whole) return true;
    JobFromFile stored{CreateJobRecords(), target.path, target.kind};
    // The file is read back and compared with the job. One that can't be read counts as not
    // holding the settings.
    return format.read(target.path, stored) && HasSameSettings(job, stored.job);
}

std::string CantHoldSettings(const JobTarget& target) {
    return GetFilePart(target.path, FilePart::Name) + " can't hold all settings of this job.";
}

bool SaveTo(CPlotListView& view, const JobTarget& target) {
    JobModel& model = view.Model();
    // Both questions come before the first write, so a refusal leaves the files as they were.
    if (!MayReplaceOwnFile(model, target) || !MayTakeCompanion(model, target)) return false;
    if (const Status saved = WriteJob(view, target); !saved) {
        model.SetModified(true);
        return TellNotSaved(saved);
    }
    // Read before BindTo, which clears the flag.
    const bool wasModified = model.IsModified();
    BindTo(view, target);
    // A job without changes is not compared, so saving it again doesn't repeat the question below.
    if (!wasModified || HoldsSettings(target, model.Job())) return true;

    const JobTarget ticket{JobFilePathForKind(target.path, kJobKindTicket), kJobKindTicket};
    const int answer =
        AskOperator(kBoxYesNoCancel | kBoxQuestion, CantHoldSettings(target) + "\nDo you want to keep them in " +
                                                        GetFilePart(ticket.path, FilePart::Name) + "?");
    // The operator accepts the loss: the job stays bound to this file and counts as saved.
    if (answer == kAnswerNo) return true;
    // For "yes" and "cancel" the job is unsaved again, since its file lacks settings. If the
    // ticket is then refused or fails, the flag stays; if it is written, BindTo clears it.
    model.SetModified(true);
    return answer == kAnswerYes && MayReplaceFile(ticket.path) && SaveTo(view, ticket);
}

}  // namespace

bool SaveJob(CPlotListView& view) {
    JobModel& model = view.Model();
    // A job without rows has nothing to write and counts as saved.
    if (model.RowCount() == 0) return true;
    // Edited pens and changed drawings are settled first, because what is written should contain
    // them. Either step can call the save off.
    if (!KeepEditedPens(view) || !FollowChangedDrawings(view, false)) return false;
    // The path may differ from the job's own when the kind calls for another extension. Then a
    // file already there is asked about below.
    JobTarget target{JobFilePathForKind(model.Path(), model.SaveKind()), model.SaveKind()};
    // Without a path, or with a kind that can't be written, the operator has to choose as for a
    // new job.
    if (target.path.empty() || !CanSaveKind(target.kind)) {
        const auto chosen = AskForTarget(view, kCmdSaveJobAs, false);
        if (!chosen) return false;
        target = *chosen;
    } else if (target.path != model.Path() && !MayReplaceFile(target.path)) {
        return false;
    }
    if (!SaveTo(view, target)) return false;
    QApplication::beep();
    return true;
}

bool SaveJobAs(CPlotListView& view) {
    JobModel& model = view.Model();
    if (model.RowCount() == 0) return true;
    if (!KeepEditedPens(view) || !FollowChangedDrawings(view, false)) return false;
    const auto target = AskForTarget(view, 1029, true);
    if (!target) return false;
    const bool isNew = target->path != model.Path();
    // Choosing the job's own file again is an ordinary save, with its questions about changes from
    // outside and lost settings.
    if (!isNew && !SaveTo(view, *target)) return false;
    if (isNew && !MayTakeCompanion(model, *target)) return false;
    if (isNew)
        if (const Status saved = WriteJob(view, *target); !saved) return TellNotSaved(saved);
    // Checked before binding, because a job is bound to a new file only if that file holds
    // everything.
    const bool holdsAll = HoldsSettings(*target, model.Job());
    if (isNew && holdsAll) BindTo(view, *target);
    else if (isNew) view.Frame().AddRecentJob(target->path);  // a later Save into it would lose settings
    // The editor keeps its old path and its modified state here, so the full settings can still be
    // saved there.
    if (holdsAll) AskOperator(kBoxOk | kBoxInformation, LoadResString(162));
    else AskOperator(kBoxOk | kBoxWarning, LoadResString(162) + "\n" + CantHoldSettings(*target));
    return true;
}

// Writes a ticket without binding the editor to it: path and modified state stay. An empty result
// means failure, and no message is shown. Unlike WriteJob, it neither renames the job nor copies
// its colours.
std::string SaveTemporaryCopy(CPlotListView& view, const std::string& path) {
    const std::string target = path.empty() ? LastSentJobPath() : path;
    CJobDef job = view.Model().CopyJob(true);
    if (!FindJobFormat(kJobKindTicket)->write(target, job)) return {};
    TemporaryPages::Keep(job);
    // A ticket whose companion could not be copied is reported as failed too.
    return CopyCompanion(view.Model(), target) ? target : std::string();
}

// Tries "Plan.pjs", then "Plan (2).pjs" and so on. A name is also taken when only its ".pje"
// exists, since that may belong to a ticket of the same name. Nothing is reserved: the file has to
// be written before the next name is asked for.
std::string NewTicketPath(const std::string& name, const char* extension) {
    const std::string start = CSettingsManager().GetTempPath() + SafeComponent(name);
    std::string path = start + extension;
    for (int i = 2; FileExists(path) || FileExists(CompanionBeside(path)); ++i)
        path = Format("%s (%d)%s", start.c_str(), i, extension);
    return path;
}

void RemoveTicket(const std::string& path) {
    // Either file may be absent, so the results are ignored.
    for (const std::string& written : {path, CompanionBeside(path)}) (void)std::remove(written.c_str());
}

// Takes over the set, which must not be null. The job is written with WriteJob and not SaveTo, so
// the editor is not bound to the set's file.
bool SaveJobAsSet(CPlotListView& view, std::unique_ptr<_tagMOSectionInfo> set) {
    const std::string path = NewTicketPath(set->Name, ".pjs");
    // Checked before writing, so that a path too long for the set leaves no file behind.
    if (path.size() > kSetNameLength) return TellNotSaved(Error{path + ": the path is too long for a set."});
    if (const Status saved = WriteJob(view, {path, kJobKindSet}); !saved) return TellNotSaved(saved);
    set->JobPath = path;
    // The set is given away here and must not be used afterwards; the clean-up therefore works
    // with the local path.
    if (!view.Frame().AddWorkOrderToPane(std::move(set))) {
        RemoveTicket(path);
        return TellNotSaved(Error{"The work order did not take the set."});
    }
    // The editor starts a new job only after the work order has taken the set. Until then each
    // failure leaves the job open.
    BeginJob(view);
    CheckPageWidePreflight(view);
    return true;
}
