/*
 * Makes the activities to be billed from the tracking record of a job. ParseAndBuildActivity
 * parses the record, checks that the needed elements are there and asks IsJobTypeTracked about the
 * type; BuildActivity then fills one activity for each file, or a single one for the job, as the
 * settings say. An activity gets a new id each time, so building from the same record twice gives
 * activities that the archive can't recognise as duplicates.
 */
#include "companions/tallytrack/activity_builder.h"

#include <algorithm>

#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/text.h"

namespace {

constexpr float kTenthsOfMillimetre = 254;  // in an inch

/// The elements of a record that every job has.
struct JobElements {
    // Only app may be null after the checks in ParseAndBuildActivity; its attributes then read as
    // empty text.
    pugi::xml_node app, info, user, printer, files;
};

std::string Text(pugi::xml_node element, const char* attribute) {
    // A missing attribute gives empty text. The cast below keeps the bytes of UTF-8 letters, which
    // are negative where char is signed, from counting as less than 0x20.
    std::string text = element.attribute(attribute).value();
    // One of these would make the whole request unreadable.
    std::erase_if(text,
                  [](char c) { return static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n' && c != '\r'; });
    return text;
}

/// The first of the attributes that says something.
std::string FirstText(pugi::xml_node element, std::initializer_list<const char*> attributes) {
    for (const char* attribute : attributes)
        if (std::string text = Text(element, attribute); !text.empty()) return text;
    return {};
}

// At least 1: a count of "0" or a negative one still bills one.
int CountOf(const std::string& text) { return std::max(ToInt(text), 1); }

/// Day and month stand in the order of the whole system.
std::string SentDate(const std::string& stored) {
    constexpr char kSent[] = "%Y-%m-%d %H:%M:%S";
    // A job without any date is billed with the present time.
    if (stored.empty()) return FormatTime(LocalTimeNow(), kSent);
    const CLogFile* log = ApplicationLog();
    const std::string date = log ? log->GetDateFormat() : "%m/%d/%y";
    std::tm time{};
    // The first format that fits wins, the bare date being the last resort. With the default
    // order, "03/04/24 02:30 PM" is sent as "2024-03-04 14:30:00". Text that fits none is sent as
    // it stands.
    for (const std::string& format : {date + " %I:%M %p", date + " %H:%M:%S", date + " %H:%M", date})
        if (ParseTime(stored, format, time)) return FormatTime(time, kSent);
    return stored;
}

// Takes a size in inches: "8.5x11" gives a width of 2159 and a length of 2794. Text without a
// cross, such as the name of a paper, is kept in pageSizeRef alone, and both measures stay 0.
void ReadSize(const std::string& size, _tagActivityDocument& document) {
    document.pageSizeRef = size;
    size_t cross = size.find('x');
    if (cross == std::string::npos) cross = size.find('X');
    if (cross == std::string::npos) return;
    const std::string_view text = size;
    document.width = static_cast<float>(ToNumber(text.substr(0, cross))) * kTenthsOfMillimetre;
    document.length = static_cast<float>(ToNumber(text.substr(cross + 1))) * kTenthsOfMillimetre;
}

// Takes name, copies and media from the file only when each file is billed; otherwise they come
// from the job. The output size is the file's in both cases, so a job billed as a whole has the
// size of its first file.
_tagActivityInfo BuildActivity(const JobElements& job, pugi::xml_node file, const TelloxSettings& settings,
                               CLogFile& log) {
    const bool forFile = settings.ForEachFile();
    _tagActivityInfo activity;
    activity.source = "dravik";
    activity.type = Text(job.info, "type");
    activity.id = NewUuid();

    _tagActivityDocument& document = activity.document;
    document.name = forFile ? Text(file, "name") : FirstText(job.info, {"name", "number"});
    if (document.name.empty()) document.name = forFile ? "dravikjob" : "Dravik Job";
    document.userName = FirstText(job.user, {"name", "ntusername"});
    document.dateTime = SentDate(FirstText(job.info, {"printeddate", "submitdate"}));
    ReadSize(Text(file, "outputsize"), document);
    document.copies = CountOf(Text(job.info, "copies"));
    const std::string fileCopies = forFile ? Text(file, "copies") : "";
    // When each file is billed, its own copies go into pages, while copies stays that of the job:
    // a file with 3 in a job of 2 copies gives pages 3 and copies 2. Without such a number, or
    // with "0", the pages of the job are used.
    document.pages = CountOf(fileCopies.empty() || fileCopies == "0" ? Text(job.info, "pages") : fileCopies);
    document.device = Text(job.printer, "name");
    document.machineName = Text(job.app, "machinename");

    _tagActivityBilling& billing = activity.billing;
    billing.billCodeName = Text(job.info, "billingcode");
    billing.projectNumber = FirstText(job.info, {"projectnumber", "projectname"});
    billing.phaseNumber = Text(job.info, "phasename");
    if (const std::string custom = Text(job.info, "customfield"); !custom.empty()) {
        if (forFile) log.Trace("--CustomFiledValue =%s", custom.c_str());
        // The first '~' parts id and value: "12~Blue" gives the id "12" and the value "Blue".
        // Without it the whole text is the value and the id stays empty.
        const size_t mark = custom.find('~');
        _tagActivityCustomField& field = billing.customFields.emplace_back();
        if (mark != std::string::npos) field.id = custom.substr(0, mark);
        field.value = mark != std::string::npos ? custom.substr(mark + 1) : custom;
    }
    billing.notes = Text(job.info, "reason");
    if (forFile) billing.mediaName = Text(file, "media");
    if (billing.mediaName.empty()) billing.mediaName = Text(job.info, "media");

    // The project number may have come from projectname above, so a name alone is enough to be
    // accepted.
    activity.status = settings.popup == "1" && billing.projectNumber.empty() ? "pending" : "accepted";
    return activity;
}

}  // namespace

// A job without a type is tracked, one of a type not in the table isn't. Any option but "0" counts
// as on, even an empty one.
bool IsJobTypeTracked(const std::string& type, const TelloxSettings& settings, CLogFile& log) {
    log.Trace("--I: dravik job type =%s", type.c_str());
    if (type.empty()) {
        log.Trace("--I: jobtype empty by default tracking");
        return true;
    }
    constexpr std::pair<const char*, std::string TelloxSettings::*> kOptions[] = {
        {"print", &TelloxSettings::trackPrints},
        {"scan", &TelloxSettings::trackScans},
        {"rip", &TelloxSettings::trackRips}};
    const auto* option =
        std::ranges::find_if(kOptions, [&](const auto& entry) { return SameNoCase(entry.first, type); });
    // The test for the end has to come first, as there is no option to look up for an unknown
    // type.
    return option != std::end(kOptions) && settings.*option->second != "0";
}

int ParseAndBuildActivity(const std::string& record, const TelloxSettings& settings, CLogFile& log,
                          _tagActivityList& list) {
    log.Trace("--I: act build option =%s", settings.ForEachFile() ? "For each file" : "foreachjob");
    pugi::xml_document document;
    const std::string text = FromStored(record);
    // Giving the encoding makes pugixml ignore one that the record's own declaration may name.
    if (!document.load_buffer(text.data(), text.size(), pugi::parse_default, pugi::encoding_utf8)) {
        log.Trace("--F: failed to process xml from DV error =invalid doc elemenet");
        return 0;
    }
    const pugi::xml_node root = document.document_element(), job = root.child("job");
    const JobElements elements{root.child("app"), job.child("jobinfo"), job.child("userinfo"), job.child("printerinfo"),
                               job.child("printfileinfo")};
    // Not fatal, since only the name of the machine comes from this element.
    if (!elements.app) log.Trace("--F: failed to read appnode");
    // Parents stand before their children, so the log names the outermost element that is missing.
    // The list hasn't been touched when this returns 0.
    for (const auto& [element, missing] : {std::pair(job, "error=failed to find job node"),
                                           {elements.info, "error=failed to find jobinfo node"},
                                           {elements.user, "error=failed to find user node"},
                                           {elements.printer, "error=failed to find printer info node"},
                                           {elements.files, "error= failed to find printerfileinfo node"},
                                           {elements.files.child("file"), "error = o file nodes"}}) {
        if (element) continue;
        log.Trace("--F: failed to process dv xml %s", missing);
        return 0;
    }
    if (!IsJobTypeTracked(Text(elements.info, "type"), settings, log)) {
        log.Trace("--I: job is not selected as tracked job discarding the job");
        return 1;
    }
    // Appends behind what the caller already has in the list; OnPrintJob passes in activities left
    // over from earlier jobs.
    for (const pugi::xml_node file : elements.files.children("file")) {
        list.push_back(BuildActivity(elements, file, settings, log));
        if (!settings.ForEachFile()) break;
    }
    return 1;
}
