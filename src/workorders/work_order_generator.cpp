/*
 * Writes an order and its jobs as a package folder, and composes the summary text of an order from
 * its record or from a package read back. GenerateWorkOrder picks the folder name and keeps copies
 * of the sets for a failure; WritePackage then builds everything in a hidden folder, one set at a
 * time through WriteSetPackage, and moves it into place in one step. Reading goes the other way:
 * the order file first, then each set with its companion, then the orderer's data from the first
 * job. The methods share m_summary, which each run starts afresh, and m_error, which Fail fills.
 */
#include "workorders/work_order_generator.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <system_error>

#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/work_order_file.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "workorders/order_form.h"

namespace {

/// With its extension a job's name must come back whole from the work-order file.
constexpr size_t kJobNameLength = kSetNameLength - 4;
// Shorter than the 255 bytes that common file systems allow for a name, so that the dot and random
// part of the hidden folder and the ".dwo" still fit.
constexpr size_t kPackageNameLength = 200;

// FreeName and WritePackage must both go through this; otherwise the name found free would not be
// the name of the folder made.
std::string PackageName(const std::string& name) { return SafeComponent(CutText(name, kPackageNameLength)); }

/// The folder in which a package is written until it is whole; a queue that watches its parent doesn't look into it.
class HiddenFolder {
public:
    // The folder is made inside the parent, so that the final move is a rename within one place
    // and not a copy.
    HiddenFolder(const std::string& parent, const std::string& name)
        : path(JoinPath({parent, "." + name.substr(0, kPackageNameLength) + RandomName(8)})) {
        std::filesystem::create_directories(MadeFolder(path), error);  // tells why there is none
    }
    // Covers three endings. After a failure the half-written package is deleted; after a plain
    // rename nothing is left at this path; after an exchange the older package lies here and is
    // deleted.
    ~HiddenFolder() {
        if (FileExists(path)) DeleteFolder(path);
    }
    // A copy would delete the folder while the first object still writes into it.
    HiddenFolder(const HiddenFolder&) = delete;
    HiddenFolder& operator=(const HiddenFolder&) = delete;

    const std::string path;
    std::error_code error;
};

// Puts the order's data over those of the job. What the job said of its former customer is kept or
// cleared by comparing old and new values.
void TakeOrderData(CJobDef& job, const _tagWorkOrderData& order) {
    *job.address = order.Address;
    _tagJobSettings& settings = *job.settings;
    // Read before the fields are overwritten; the comparisons below need the old values.
    const std::string projectBefore = ReadField(settings.projectName), customerBefore = ReadField(settings.account);
    WriteField(settings.userNumber, order.FormUserNumber);
    WriteField(settings.userName, order.FormUserName);
    WriteField(settings.projectName, order.FormProject);
    // An earlier customer is neither billed nor told: bills go by the number before the name, printers by the account.
    WriteField(settings.account, ReadField(order.Address.company));
    // Both sides come out of the same field, so a company name that was cut to fit doesn't count
    // as a change. A job without a customer has no earlier one to lose.
    const bool isAnother = !customerBefore.empty() && ReadField(settings.account) != customerBefore;
    const std::string number = ReadField(order.Address.notes);
    // The job may name the same customer in other letters, or by his account number.
    const auto wasCustomer = [&](const std::string& name) {
        return SameNoCase(TrimBlanks(name), TrimBlanks(customerBefore));
    };
    // The project number survives only with the same project name and customer. From "ACME" to
    // "Acme" it stays, and also from "4711" to "Acme" when the order's number is "4711"; from
    // "ACME" to "Smith" it is cleared.
    if ((isAnother && !wasCustomer(ReadField(settings.account)) && !wasCustomer(number)) ||
        ReadField(settings.projectName) != projectBefore)
        WriteField(settings.projectNumber, "");
    // Only a job that already has a short account gets a new one: the order's number, or the
    // account name when there is none. Same customer and no number leave it alone.
    if (settings.accountShort[0] && (isAnother || !number.empty()))
        WriteField(settings.accountShort, number.empty() ? ReadField(settings.account) : number);
    // Stricter than the project number: even a change of letter case clears the address.
    if (isAnother) WriteField(settings.noticeEmail, "");
    settings.reimbursable = order.FormReimbursable ? 1 : 0;
    WriteField(settings.reason, order.FormReason);
    WriteField(settings.billingCode, order.FormBillingCode);
    WriteField(settings.dueDate, order.FormDueDate);
    WriteField(settings.purchaseOrder, order.FormPO);
    WriteField(settings.windowsUserName, order.FormNTUserName);
    WriteField(settings.phaseName, order.FormProjectPhase);
    WriteField(settings.customField, order.FormCustomField);
}

/// The orderer's data lie with the jobs of the order.
void TakeJobData(_tagWorkOrderData& order, const std::string& jobPath) {
    // If either part can't be read, the order keeps what its own file gave.
    CJobTicketArchiveRead reader(jobPath, 0);
    std::unique_ptr<_tagJobSettings> settings;
    std::unique_ptr<_tagAddressInfo> address;
    if (!reader.ReadJobSettings(settings) || !reader.ReadAddressInfo(address)) return;
    // The fields of a job are shorter than those of the order.
    const auto take = [](std::string& text, std::span<const char> field) {
        // A job's text that is merely the beginning of the order's is taken for a cut copy, and
        // the longer one stays: "Northside Hosp" doesn't replace "Northside Hospital", but
        // "Southside" does. An empty field changes nothing, as every text starts with it.
        if (const std::string ofJob = ReadField(field); !text.starts_with(ofJob)) text = ofJob;
    };
    take(order.FormUserNumber, settings->userNumber);
    take(order.FormUserName, settings->userName);
    take(order.FormNTUserName, settings->windowsUserName);
    take(order.FormProject, settings->projectName);
    take(order.FormProjectPhase, settings->phaseName);
    take(order.FormCustomField, settings->customField);
    // Taken over without comparison, like the address.
    order.FormReimbursable = settings->reimbursable != 0;
    order.Address = *address;
}

// Gives an empty text when the file can't be examined.
std::string TimeOfFile(const std::string& path) {
    struct stat status {};
    return stat(path.c_str(), &status) == 0 ? FormatFileTime(LocalTime(status.st_mtime)) : std::string();
}

// Brings a stored date into the site's format, so that a later reading with that format succeeds.
std::string SubmitDate(const std::string& stored) {
    const std::string format = WorkOrderTimeFormat();
    std::tm time{};
    // The site's format goes first because the others may also fit and mean another day: with day
    // before month, "03/04/25 09:00 AM" is 3 April, but the second format would make it March 4.
    for (const std::string& known : {format, std::string("%m/%d/%y %I:%M %p"), std::string("%m/%d/%Y %I:%M:%S %p")}) {
        if (ParseTime(stored, known, time)) return FormatTime(time, format);
    }
    // An empty or unknown date becomes the present time.
    return FormatTime(LocalTimeNow(), format);
}

// Drops the stored folders, since attached documents lie directly in the package folder.
std::string AttachedName(const std::string& stored) { return FileNameFromJob(GetFilePart(stored, FilePart::Name)); }

// Copies one attached document into the package. No document and a missing one both count as
// success; only a failed copy stops the order.
Status CopyAttached(std::string& stored, const _tagWorkOrderData& order, const std::string& package,
                    FolderNames& names) {
    if (stored.empty()) return {};
    const std::string source = FindAttached(stored, order), plainName = AttachedName(stored);
    if (source.empty()) {
        Notice(stored + " is missing. The work order goes without it.");
        return {};
    }
    const std::string name = names.Take(plainName);
    // The stored path changes only when the name was taken. Two different "plan.pdf" would
    // otherwise both lead FindAttached to the first one beside the order file.
    if (name != plainName) stored = name;
    const std::error_code error = CopyWholeFile(source, JoinPath({package, name}));
    return error ? Status(Error{source + ": " + error.message()}) : Status();
}

/// The name, or one with a number when that is taken.
std::string FreeName(const std::string& folder, const std::string& name) {
    std::string free = name;
    // Counts from 2: "Site", then "Site (2)", "Site (3)". The name is cut to 190 first, so that
    // PackageName, which cuts at 200, doesn't take the number off again.
    for (int i = 2; FileExists(JoinPath({folder, PackageName(free)})); ++i)
        free = CutText(name, kPackageNameLength - 10) + Format(" (%d)", i);
    return free;
}

}  // namespace

std::string FindAttached(const std::string& stored, const _tagWorkOrderData& order) {
    // A folder of that name is no document.
    const auto isThere = [](const std::string& path) { return FileExists(path) && !IsDirectory(path); };
    if (isThere(stored)) return stored;
    // Used only for an order that came from a file; without FormFilePath there is no folder to
    // look in.
    const std::string beside = JoinPath({FolderOfFile(order.FormFilePath), AttachedName(stored)});
    return !order.FormFilePath.empty() && isThere(beside) ? beside : std::string();
}

std::string WorkOrderTimeFormat() {
    const CLogFile* log = ApplicationLog();
    return (log ? log->GetDateFormat() : std::string("%m/%d/%y")) + " %I:%M %p";
}

// Returns false so that a caller can report and leave in one statement. A caller may put words
// before m_error, as the new text is complete before the old one is replaced.
bool CDvWorkOrderGenerator::Fail(const std::string& text) {
    m_error = text;
    return false;
}

bool CDvWorkOrderGenerator::GenerateWorkOrder(const std::string& folder, const std::string& name,
                                              _tagWorkOrderData& order, OlderPackage older) {
    if (folder.empty() || TrimBlanks(name).empty()) return Fail("Invalid Path for Work Order");
    std::vector<_tagMOSectionInfo> before;
    // Copies of the sets themselves, not of the pointers, because WriteSetPackage changes the sets
    // one by one before a later one may fail.
    for (const auto& set : order.Sections) before.push_back(*set);
    const bool replaces = older == OlderPackage::Replace;
    if (WritePackage(folder, replaces ? name : FreeName(folder, name), order, replaces)) return true;
    // Written back into the same objects, so pointers to them stay valid. This relies on
    // WritePackage neither adding, removing nor reordering sets.
    for (size_t i = 0; i < before.size(); ++i) *order.Sections[i] = before[i];
    return false;
}

// The order of steps matters: sets and attached documents are copied first, then the order file is
// written with their final names, and only the finished folder is moved.
bool CDvWorkOrderGenerator::WritePackage(const std::string& folder, const std::string& name, _tagWorkOrderData& order,
                                         bool replaces) {
    const std::string packageName = PackageName(name), orderFile = packageName + ".dwo";
    const std::string place = JoinPath({folder, packageName});
    // Must live until the move is done, since its end cleans up whatever then lies at the hidden
    // path.
    const HiddenFolder building(folder, packageName);
    if (building.error)
        return Fail(Format("Failed to create workorder directory(%d): ", building.error.value()) + place);

    m_summary = WorkOrderSummary(m_html);
    m_summary.BeginSummary();
    m_summary.AppendOrder(name, order);
    StoreForm(order);
    FolderNames names;
    // Reserved before all others, so that no set or attached document takes the name of the order
    // file.
    names.TakeExactly(orderFile);
    for (size_t i = 0; i < order.Sections.size(); ++i) {
        _tagMOSectionInfo& set = *order.Sections[i];
        // Companions are found by set name, so sets with the same name would share one. A set
        // without an entry goes on with null.
        const auto found = order.SectionExtInfo.find(set.Name);
        _tagMOSectionExtInfo* companion = found == order.SectionExtInfo.end() ? nullptr : found->second.get();
        m_summary.AppendEmptyRow();
        m_summary.AppendHeadingRow("Set Name: ", set.Name);
        // Also adds the table of the set's files to the summary, which therefore stands between
        // heading and recipients.
        if (!WriteSetPackage(set, companion, building.path, static_cast<int>(i), order, names))
            return Fail("Failed to Process job: " + m_error);
        m_summary.AppendRecipients(companion);
    }
    m_summary.EndSummary();

    // After the sets, so on a clash the document gets the number and the set keeps its name;
    // before the order file is written, so that it records the changed name.
    for (std::string* attached : {&order.Fields.DistributionFile, &order.Fields.TransmittalFile}) {
        const Status copied = CopyAttached(*attached, order, building.path, names);
        if (!copied) return Fail(copied.Failure().text);
    }
    order.SectionCount = static_cast<int>(order.Sections.size());
    // The message names the final place, because the hidden folder is gone when the operator reads
    // it.
    if (!CDVWorkOrder(JoinPath({building.path, orderFile})).Write(order))
        return Fail("Failed to create workorder directory: " + JoinPath({place, orderFile}));
    // An older package goes with the hidden folder; anything else of that name stays.
    const Status moved = replaces && FileExists(JoinPath({place, orderFile})) ? ExchangeNames(building.path, place)
                                                                              : RenameNoReplace(building.path, place);
    if (!moved) return Fail("Failed to create workorder directory: " + moved.Failure().text);
    // An order that was made from its own older package goes on with the new one.
    for (const auto& set : order.Sections) {
        // The old files vanish with the hidden folder, so a JobPath into the replaced package must
        // point to the new ticket. Sets from elsewhere keep their own path.
        if (IsBelowFolder(place, set->JobPath)) set->JobPath = JoinPath({place, set->Path, set->JobFileName});
    }
    m_workOrderPath = JoinPath({place, orderFile});
    return true;
}

// Writes one set as a folder with files, ticket and companion. The set itself is changed only at
// the end, when all of them are written.
bool CDvWorkOrderGenerator::WriteSetPackage(_tagMOSectionInfo& set, _tagMOSectionExtInfo* companion,
                                            const std::string& package, int index, const _tagWorkOrderData& order,
                                            FolderNames& names) {
    CJobTicketArchiveRead reader(set.JobPath, 0);
    CJobDef job;
    if (!reader.ReadJob(job)) return Fail("Failed to read job info (" + set.JobPath + ")");
    TakeOrderData(job, order);
    if (companion) {
        // The job prints as many copies as its recipients get together: 3, -1 and 2 sets make 5.
        // No recipients make 1, and the upper limit is what the 16 bit field holds. Without a
        // companion the job's own number stays.
        int copies = 0;
        for (const auto& recipient : companion->Distributions) copies += std::max<int>(recipient->sets, 0);
        job.settings->copies = static_cast<int16_t>(std::clamp(copies, 1, 32767));
    }
    WriteField(job.settings->submitDate, SubmitDate(ReadField(job.settings->submitDate)));

    std::string wanted = ReadField(job.settings->jobName);
    if (wanted.empty()) wanted = ReadField(job.settings->jobNumber);
    // The index counts from 0, so a nameless first set becomes "Package 0".
    if (wanted.empty()) wanted = set.Name.empty() ? Format("Package %d", index) : set.Name;
    // Room for a number behind it.
    const std::string jobName = names.Take(SafeComponent(CutText(wanted, kJobNameLength - 4)));
    const std::string folder = JoinPath({package, jobName});
    // A folder already there is a failure, as the files of two sets would mix.
    if (FileExists(folder) || !MakeFolder(folder)) return Fail("Failed to create job directory (" + folder + ")");

    m_summary.AppendFileTable(job.files);
    SetFolder files(folder, jobName);
    Status copied = files.CopyColorSet(*job.settings, FolderOfFile(set.JobPath));
    // The condition tests the last result too, so copying ends at the first failure and its text
    // is reported.
    for (size_t i = 0; copied && i < job.files.size(); ++i) copied = files.CopyJobFile(*job.files[i]);
    if (!copied) return Fail(copied.Failure().text);

    // The order begins anew, whatever its sets have behind them: a queue leaves alone what was printed.
    job.settings->status = kJobPending;
    job.settings->printedCount = 0;
    WriteField(job.settings->printedDate, "");
    const std::string ticket = JoinPath({folder, jobName + ".pjs"});
    if (!CJobTicketArchiveSave(ticket).WriteJob(job)) return Fail("Failed to Create Job(" + ticket + ")");
    if (companion && !CJobExtensionFile(JoinPath({folder, jobName + ".pje"}), 0)
                          .Write(companion->Header, companion->Attachments, companion->Distributions))
        return Fail("Error While Creating Job Ticket");
    // Names relative to the package, for the order file. JobPath still leads to the source here;
    // WritePackage decides whether to change it.
    set.JobFileName = jobName + ".pjs";
    set.Path = jobName;
    // Empty tells ReadCompanion that there is nothing to read.
    set.WOInfo = companion ? jobName + ".pje" : "";
    return true;
}

// The summary is a parameter because GenerateSummaryFromFile collects the sets in a separate one.
bool CDvWorkOrderGenerator::AddSetFileList(const _tagMOSectionInfo& set, WorkOrderSummary& summary) {
    CJobDef job;
    if (!CJobTicketArchiveRead(set.JobPath, 0).ReadJob(job))
        return Fail("Failed to read job info (" + set.JobPath + ")");
    summary.AppendFileList(job.files);
    return true;
}

// Writes no package. Sets without a companion are left out of the summary.
bool CDvWorkOrderGenerator::GenerateSummaryFromRecord(const std::string& orderNumber, _tagWorkOrderData& order) {
    m_summary = WorkOrderSummary(m_html);
    m_summary.BeginSummary();
    m_summary.AppendOrder(orderNumber, order);
    StoreForm(order);
    for (const auto& set : order.Sections) {
        const auto companion = order.SectionExtInfo.find(set->Name);
        if (companion == order.SectionExtInfo.end()) continue;
        m_summary.AppendEmptyRow();
        m_summary.AppendHeadingRow("Set Name: ", set->Name);
        if (!AddSetFileList(*set, m_summary)) return false;
        m_summary.AppendRecipients(companion->second.get());
    }
    m_summary.EndSummary();
    return true;
}

bool CDvWorkOrderGenerator::ReadCompanion(const _tagMOSectionInfo& set, _tagWorkOrderData& order,
                                          WorkOrderSummary& summary) {
    // Neither value names a file, so the set simply has no recipients.
    if (set.WOInfo.empty() || set.WOInfo == "ERROR") return true;
    // Only the name is used from the record; the file is sought beside the set's ticket.
    const std::string path = JoinPath({FolderOfFile(set.JobPath), FileNameFromJob(set.WOInfo)});
    auto companion = std::make_unique<_tagMOSectionExtInfo>();
    if (!CJobExtensionFile(path, 1).Read(companion->Header, companion->Attachments, companion->Distributions))
        return Fail("Failed to read attachment info (" + path + ")");
    // Must come before the move, which leaves the pointer empty.
    summary.AppendReadRecipients(*companion);
    order.SectionExtInfo[set.Name] = std::move(companion);
    return true;
}

bool CDvWorkOrderGenerator::GenerateSummaryFromFile(const std::string& path, _tagWorkOrderData& order, bool listFiles) {
    if (!CDVWorkOrder(path).Read(order)) return Fail("Failed to read work order file (" + path + ")");
    ShowStored(order);
    order.FormFilePath = path;
    // An order without a date gets the time of its file for both dates.
    if (order.FormOrderDate.empty()) order.FormOrderDate = order.Fields.ReceivedDate = TimeOfFile(path);

    const std::string folder = FolderOfFile(path);
    // The sets are collected apart because the order's own part comes first in the summary, yet
    // needs data from the first job, which is read after the loop has checked its path.
    WorkOrderSummary sets(m_html);
    // Names must differ, as companions are stored under them. Three sets "Plans" become "Plans",
    // "Plans_1" and "Plans_1_1".
    std::set<std::string> names;
    for (const auto& set : order.Sections) {
        // What prints and updates the sets must never be led to other files.
        if (!IsBelowFolder(folder, set->JobPath))
            return Fail("Failed to Process job: " + set->Path + " leads out of the work order");
        while (!names.insert(set->Name).second) set->Name += "_1";
        sets.AppendHeadingRow("Section: ", set->Name);
        if (listFiles && !AddSetFileList(*set, sets)) return Fail("Failed to Process job: " + m_error);
        if (!ReadCompanion(*set, order, sets)) return false;
    }
    // The first job speaks for all sets; an order without sets keeps its own data.
    if (!order.Sections.empty()) TakeJobData(order, order.Sections.front()->JobPath);
    order.FormName = GetFilePart(path, FilePart::BareName);

    m_summary = WorkOrderSummary(m_html);
    m_summary.BeginSummary();
    m_summary.AppendReadOrder(order);
    m_summary.Append(sets);
    m_summary.EndSummary();
    return true;
}
