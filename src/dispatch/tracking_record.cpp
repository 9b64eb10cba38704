/*
 * Turns a dispatch item into one XML document for tracking: a root with the application, then a
 * job element holding job, user and printer data and a list of its files. CDispatchToXML::Build
 * creates the elements through one local helper, which sends each attribute value through
 * Printable before it is set.
 */
#include "dispatch/tracking_record.h"

#include <algorithm>

#include "devices/device_record.h"
#include "dispatch/dispatch_log.h"
#include "jobs/xml_util.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "records/job_values.h"

namespace {

/// XML has no way to write other control characters.
std::string Printable(std::string text) {
    // The cast is needed where char is signed: a byte such as 0xC3 would be -61 there, count as
    // less than 0x20, and be erased from non-ASCII text.
    std::erase_if(text,
                  [](char c) { return static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n' && c != '\r'; });
    return text;
}

}  // namespace

// The item is held by reference, so it must outlive this object. The fields are read during the
// call, and `printeddate` is the time of the call itself.
bool CDispatchToXML::Build(std::string& text) const {
    text.clear();
    XMLUtil xml;
    const auto add = [&xml](XmlNode parent, const char* name,
                            std::initializer_list<std::pair<const char*, std::string>> attributes) {
        // An empty parent creates the root element; otherwise the new element is appended, so the
        // order of the calls is the order in the document.
        const XmlNode element = parent ? xml.AppendChildElement(parent, name) : xml.CreateElement(name);
        for (const auto& [attribute, value] : attributes) xml.SetAttribute(element, attribute, Printable(value));
        return element;
    };
    const _tagJobSettings& settings = m_item.settings;
    // Counts whatever is no cover sheet, whereas the file list below also drops records that
    // aren't counted. The number can therefore be larger than the number of file elements.
    const auto pages =
        std::ranges::count_if(m_item.files, [this](const auto& file) { return !IsCoverSheet(m_item, *file->record); });
    const std::string name = ReadField(settings.jobName), billing = ReadField(settings.billingCode);

    const XmlNode root = add({}, "printinfo", {});
    add(root, "app", {{"name", "Dravik Server"}, {"version", "2.0"}, {"machinename", ReadField(settings.machineName)}});
    const XmlNode job = add(root, "job", {});
    // Two values have a substitute: an empty job name becomes a fixed one, and an empty billing
    // code gives way to the reimbursable value as a number.
    add(job, "jobinfo",
        {{"type", m_item.kind == kDispatchToFile ? "rip" : "print"},
         {"name", name.empty() ? "Dravik Job" : name},
         {"number", ReadField(settings.jobNumber)},
         {"projectname", ReadField(settings.projectName)},
         {"projectnumber", ReadField(settings.projectNumber)},
         {"phasename", ReadField(settings.phaseName)},
         {"customfield", ReadField(settings.customField)},
         {"billingcode", billing.empty() ? std::to_string(settings.reimbursable) : billing},
         {"reason", ReadField(settings.reason)},
         {"copies", std::to_string(settings.copies)},
         {"units", GetUnitsName(settings.units)},
         {"outputsize", ReadField(settings.paperSize)},
         {"submitdate", ReadField(settings.submitDate)},
         {"printeddate", FormatTime(LocalTimeNow(), DateTimeFormat())},
         {"media", GetMediaName(settings.media)},
         {"pages", std::to_string(pages)}});
    add(job, "userinfo",
        {{"name", ReadField(settings.userName)},
         {"number", ReadField(settings.userNumber)},
         {"ntusername", ReadField(settings.windowsUserName)}});
    // A job may have no device; the element is written all the same, with an empty name.
    add(job, "printerinfo", {{"name", m_item.device ? m_item.device->DeviceName : ""}});
    const XmlNode files = add(job, "printfileinfo", {});
    for (const auto& file : m_item.files) {
        const _tagJobFileInfo& record = *file->record;
        if (!IsCounted(record) || IsCoverSheet(m_item, record)) continue;
        add(files, "file",
            {{"name", ReadField(record.sourceName)},
             {"path", ReadField(record.sourceFolder)},
             {"imagesize", ReadField(record.drawingSize)},
             {"outputsize", ReadField(record.paperSize)},
             {"media", GetMediaName(record.media)},
             {"copies", std::to_string(record.copies)}});
    }
    text = XMLUtil::Markup(root);
    return true;
}
