#include "records/job_records.h"

#include <bit>
#include <cstring>

#include "platform/identity.h"
#include "platform/text.h"

static_assert(std::endian::native == std::endian::little, "job files are little-endian and read as they stand");

namespace {

template <class... Fields>
void CloseAll(Fields&... fields) {
    ((fields[sizeof(fields) - 1] = 0), ...);
}

template <class... Fields>
void ClearAll(Fields&... fields) {
    (std::memset(fields, 0, sizeof(fields)), ...);
}

template <class Record>
std::unique_ptr<Record> CreateFor(bool accepted) {
    return accepted ? std::make_unique<Record>() : nullptr;
}

}  // namespace

_tagJobSettings::_tagJobSettings() {
    WriteField(windowsUserName, GetCurrentUserName());
    std::string name;
    AppendRandomId("DVC", name, ".clrset");
    WriteField(colorSet, name);
}

_tagJobFileInfo::_tagJobFileInfo() {
    std::string id;
    AppendRandomId("FILE", id, nullptr);
    WriteField(fileId, id);
}

void AppendRandomId(const char* prefix, std::string& text, const char* suffix) {
    if (prefix) text = prefix;
    text += RandomName(10);
    if (suffix) text += suffix;
}

std::unique_ptr<_tagAddressInfo> CreateAddressInfo(const std::string& version) {
    return CreateFor<_tagAddressInfo>(version == "1.0");
}

std::unique_ptr<_tagJobSettings> CreateJobSettings(const std::string& version) {
    return CreateFor<_tagJobSettings>(version == "1.0" || version == "2.0");
}

std::unique_ptr<_tagJobAppInfo> CreateJobAppInfo(const std::string& version) {
    return CreateFor<_tagJobAppInfo>(version == "1.0" || version == "2.0");
}

std::unique_ptr<_tagJobFileInfo> CreateJobFileInfo(const std::string& version) {
    return CreateFor<_tagJobFileInfo>(version == "1.0");
}

std::unique_ptr<CBaseAttachmentInfo> CreateAttachmentInfo(const std::string& version) {
    return CreateFor<CBaseAttachmentInfo>(version == "1.0");
}

std::unique_ptr<CBaseDistributionInfo> CreateDistributionInfo(const std::string& version) {
    return CreateFor<CBaseDistributionInfo>(version == "1.0");
}

void CloseTexts(_tagJobArchiveHeader& r) {
    CloseAll(r.fileVersion, r.settingsVersion, r.appVersion, r.addressVersion, r.companionName);
    ClearAll(r.pad290);
}

void CloseTexts(_tagJobAppInfo& r) {
    CloseAll(r.applicationName, r.applicationVersion, r.text30, r.text35);
}

void CloseTexts(_tagAddressInfo& r) {
    CloseAll(r.company, r.contactName, r.email, r.phone, r.fax, r.address1, r.address2, r.city, r.state, r.country,
             r.locationName, r.zipCode, r.version, r.notes);
}

void CloseTexts(_tagJobSettings& r) {
    CloseAll(r.version, r.jobNumber, r.jobName, r.userNumber, r.userName, r.accountShort, r.account, r.notes,
             r.submitDate, r.dueDate, r.printedDate, r.purchaseOrder, r.text1816, r.noticeEmail, r.machineName,
             r.windowsUserName, r.paperSize, r.billingCode, r.reason, r.projectName, r.projectNumber, r.projectKey,
             r.foldPatternName, r.phaseName, r.customField, r.printerName, r.mediaName, r.colorSet, r.addressText);
    ClearAll(r.pad1662, r.pad1745, r.pad2078, r.pad2813);
}

void CloseTexts(_tagJobFileInfo& r) {
    CloseAll(r.version, r.folder, r.name, r.sourceFolder, r.sourceName, r.drawingSize, r.paperSize, r.penSet,
             r.foldPreset, r.text1544, r.text1594, r.fileId, r.pixelSize);
    ClearAll(r.pad798, r.pad806, r.pad817, r.pad822, r.pad834, r.pad898, r.pad974, r.pad1530, r.pad1611, r.pad1650);
}

void CloseTexts(CBaseAttachmentInfo& r) {
    CloseAll(r.text0, r.text256, r.text512, r.version);
}

void CloseTexts(CBaseDistributionInfo& r) {
    CloseTexts(r.address);
    CloseAll(r.deliveryMethod, r.binding, r.text1418, r.notes);
}

void CloseTexts(_tagPjeHeader& r) {
    CloseAll(r.attachmentVersion, r.distributionVersion);
}
