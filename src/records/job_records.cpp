#include "records/job_records.h"

#include <bit>
#include <cstring>

#include "platform/identity.h"
#include "platform/text.h"
#include "records/record_layout.h"

static_assert(std::endian::native == std::endian::little, "job files are little-endian and read as they stand");

namespace {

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

void CloseTexts(_tagJobArchiveHeader& r) {
    CloseAll(r.fileVersion, r.settingsVersion, r.appVersion, r.addressVersion, r.companionName);
    ClearAll(r.pad290);
}

void CloseTexts(_tagJobAppInfo& r) { CloseAll(r.applicationName, r.applicationVersion, r.text30, r.ticketFolder); }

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
    ClearAll(r.pad798, r.pad806, r.pad817, r.pad822, r.pad834, r.pad898, r.pad974, r.pad1530, r.pad1611, r.pad1651);
}

// ---- The layout ----------------------------------------------------------------------------------------------------

static_assert(sizeof(_tagJobArchiveHeader) == 292);
JOB_FIELD(_tagJobArchiveHeader, fileVersion, 0, 5);
JOB_FIELD(_tagJobArchiveHeader, settingsVersion, 5, 5);
JOB_FIELD(_tagJobArchiveHeader, appVersion, 10, 5);
JOB_FIELD(_tagJobArchiveHeader, addressVersion, 15, 5);
JOB_FIELD(_tagJobArchiveHeader, companionName, 20, 256);
JOB_FIELD(_tagJobArchiveHeader, fileSize, 276, 2);
JOB_FIELD(_tagJobArchiveHeader, settingsSize, 278, 2);
JOB_FIELD(_tagJobArchiveHeader, appSize, 280, 2);
JOB_FIELD(_tagJobArchiveHeader, addressSize, 282, 2);
JOB_FIELD(_tagJobArchiveHeader, reserved, 284, 4);
JOB_FIELD(_tagJobArchiveHeader, fileCount, 288, 2);

static_assert(sizeof(_tagJobAppInfo) == 304);
JOB_FIELD(_tagJobAppInfo, applicationName, 0, 20);
JOB_FIELD(_tagJobAppInfo, applicationVersion, 20, 10);
JOB_FIELD(_tagJobAppInfo, text30, 30, 5);
JOB_FIELD(_tagJobAppInfo, ticketFolder, 35, 265);
JOB_FIELD(_tagJobAppInfo, value, 300, 4);

static_assert(sizeof(_tagAddressInfo) == 1306);
JOB_FIELD(_tagAddressInfo, company, 0, 100);
JOB_FIELD(_tagAddressInfo, contactName, 100, 100);
JOB_FIELD(_tagAddressInfo, email, 200, 100);
JOB_FIELD(_tagAddressInfo, phone, 300, 20);
JOB_FIELD(_tagAddressInfo, fax, 320, 20);
JOB_FIELD(_tagAddressInfo, address1, 340, 256);
JOB_FIELD(_tagAddressInfo, address2, 596, 256);
JOB_FIELD(_tagAddressInfo, city, 852, 100);
JOB_FIELD(_tagAddressInfo, state, 952, 50);
JOB_FIELD(_tagAddressInfo, country, 1002, 50);
JOB_FIELD(_tagAddressInfo, locationName, 1052, 100);
JOB_FIELD(_tagAddressInfo, zipCode, 1152, 20);
JOB_FIELD(_tagAddressInfo, version, 1172, 5);
JOB_FIELD(_tagAddressInfo, notes, 1177, 129);

static_assert(sizeof(_tagJobSettings) == 3840);
JOB_FIELD(_tagJobSettings, version, 0, 5);
JOB_FIELD(_tagJobSettings, jobNumber, 5, 56);
JOB_FIELD(_tagJobSettings, jobName, 61, 256);
JOB_FIELD(_tagJobSettings, userNumber, 317, 56);
JOB_FIELD(_tagJobSettings, userName, 373, 100);
JOB_FIELD(_tagJobSettings, accountShort, 473, 56);
JOB_FIELD(_tagJobSettings, account, 529, 100);
JOB_FIELD(_tagJobSettings, notes, 629, 1024);
JOB_FIELD(_tagJobSettings, orientationMode, 1653, 1);
JOB_FIELD(_tagJobSettings, setting1654, 1654, 1);
JOB_FIELD(_tagJobSettings, dispatchPrinterType, 1655, 1);
JOB_FIELD(_tagJobSettings, setting1656, 1656, 1);
JOB_FIELD(_tagJobSettings, processingEngine, 1657, 1);
JOB_FIELD(_tagJobSettings, status, 1658, 2);
JOB_FIELD(_tagJobSettings, copies, 1660, 2);
JOB_FIELD(_tagJobSettings, collate, 1664, 4);
JOB_FIELD(_tagJobSettings, roll, 1668, 2);
JOB_FIELD(_tagJobSettings, submitDate, 1670, 25);
JOB_FIELD(_tagJobSettings, dueDate, 1695, 25);
JOB_FIELD(_tagJobSettings, printedDate, 1720, 25);
JOB_FIELD(_tagJobSettings, printedCount, 1746, 2);
JOB_FIELD(_tagJobSettings, purchaseOrder, 1748, 56);
JOB_FIELD(_tagJobSettings, reimbursable, 1804, 4);
JOB_FIELD(_tagJobSettings, backToFront, 1808, 4);
JOB_FIELD(_tagJobSettings, setting1812, 1812, 4);
JOB_FIELD(_tagJobSettings, text1816, 1816, 56);
JOB_FIELD(_tagJobSettings, noticeEmail, 1872, 56);
JOB_FIELD(_tagJobSettings, setting1928, 1928, 4);
JOB_FIELD(_tagJobSettings, machineName, 1932, 56);
JOB_FIELD(_tagJobSettings, windowsUserName, 1988, 56);
JOB_FIELD(_tagJobSettings, units, 2044, 4);
JOB_FIELD(_tagJobSettings, rotation, 2048, 2);
JOB_FIELD(_tagJobSettings, zoom, 2050, 2);
JOB_FIELD(_tagJobSettings, placement, 2052, 4);
JOB_FIELD(_tagJobSettings, media, 2056, 4);
JOB_FIELD(_tagJobSettings, zoomAdjustment, 2060, 4);
JOB_FIELD(_tagJobSettings, sizePolicy, 2064, 4);
JOB_FIELD(_tagJobSettings, cutting, 2068, 4);
JOB_FIELD(_tagJobSettings, bindingLength, 2072, 4);
JOB_FIELD(_tagJobSettings, foldMode, 2076, 2);
JOB_FIELD(_tagJobSettings, foldMethod, 2080, 4);
JOB_FIELD(_tagJobSettings, firstFoldOnly, 2084, 4);
JOB_FIELD(_tagJobSettings, customFoldLength, 2088, 4);
JOB_FIELD(_tagJobSettings, customFoldWidth, 2092, 4);
JOB_FIELD(_tagJobSettings, punch, 2096, 4);
JOB_FIELD(_tagJobSettings, reinforce, 2100, 4);
JOB_FIELD(_tagJobSettings, bindingEdge, 2104, 4);
JOB_FIELD(_tagJobSettings, adjustments, 2108, 4);
JOB_FIELD(_tagJobSettings, mirror, 2112, 4);
JOB_FIELD(_tagJobSettings, paperSize, 2116, 20);
JOB_FIELD(_tagJobSettings, stacker, 2136, 4);
JOB_FIELD(_tagJobSettings, billingCode, 2140, 20);
JOB_FIELD(_tagJobSettings, reason, 2160, 265);
JOB_FIELD(_tagJobSettings, projectName, 2425, 50);
JOB_FIELD(_tagJobSettings, projectNumber, 2475, 50);
JOB_FIELD(_tagJobSettings, projectKey, 2525, 25);
JOB_FIELD(_tagJobSettings, fileCount, 2550, 2);
JOB_FIELD(_tagJobSettings, foldPatternName, 2552, 128);
JOB_FIELD(_tagJobSettings, foldPattern, 2680, 4);
JOB_FIELD(_tagJobSettings, portraitFold, 2684, 1);
JOB_FIELD(_tagJobSettings, phaseName, 2685, 128);
JOB_FIELD(_tagJobSettings, passthrough, 2816, 4);
JOB_FIELD(_tagJobSettings, customField, 2820, 64);
JOB_FIELD(_tagJobSettings, printerName, 2884, 64);
JOB_FIELD(_tagJobSettings, mediaName, 2948, 64);
JOB_FIELD(_tagJobSettings, mediaId, 3012, 4);
JOB_FIELD(_tagJobSettings, colorMode, 3016, 1);
JOB_FIELD(_tagJobSettings, setting3017, 3017, 1);
JOB_FIELD(_tagJobSettings, colorSet, 3018, 252);
JOB_FIELD(_tagJobSettings, setting3270, 3270, 2);
JOB_FIELD(_tagJobSettings, folderKind, 3272, 1);
JOB_FIELD(_tagJobSettings, outputTray, 3273, 1);
JOB_FIELD(_tagJobSettings, addressText, 3274, 564);
JOB_FIELD(_tagJobSettings, setting3838, 3838, 2);

static_assert(sizeof(_tagJobFileInfo) == 1652);
JOB_FIELD(_tagJobFileInfo, version, 0, 5);
JOB_FIELD(_tagJobFileInfo, folder, 5, 265);
JOB_FIELD(_tagJobFileInfo, name, 270, 129);
JOB_FIELD(_tagJobFileInfo, sourceFolder, 399, 265);
JOB_FIELD(_tagJobFileInfo, sourceName, 664, 129);
JOB_FIELD(_tagJobFileInfo, bitsPerPixel, 793, 1);
JOB_FIELD(_tagJobFileInfo, page, 794, 2);
JOB_FIELD(_tagJobFileInfo, zoomFraction, 796, 1);
JOB_FIELD(_tagJobFileInfo, orientationMode, 797, 1);
JOB_FIELD(_tagJobFileInfo, enabled, 800, 4);
JOB_FIELD(_tagJobFileInfo, copies, 804, 2);
JOB_FIELD(_tagJobFileInfo, setting808, 808, 4);
JOB_FIELD(_tagJobFileInfo, fileType, 812, 4);
JOB_FIELD(_tagJobFileInfo, cropOptions, 816, 1);
JOB_FIELD(_tagJobFileInfo, pageCount, 818, 2);
JOB_FIELD(_tagJobFileInfo, rotation, 820, 2);
JOB_FIELD(_tagJobFileInfo, mirror, 824, 4);
JOB_FIELD(_tagJobFileInfo, media, 828, 4);
JOB_FIELD(_tagJobFileInfo, zoom, 832, 2);
JOB_FIELD(_tagJobFileInfo, cutting, 836, 4);
JOB_FIELD(_tagJobFileInfo, cutLength, 840, 4);
JOB_FIELD(_tagJobFileInfo, mediaFallback, 844, 4);
JOB_FIELD(_tagJobFileInfo, manualFeed, 848, 4);
JOB_FIELD(_tagJobFileInfo, placement, 852, 4);
JOB_FIELD(_tagJobFileInfo, shiftX, 856, 4);
JOB_FIELD(_tagJobFileInfo, shiftY, 860, 4);
JOB_FIELD(_tagJobFileInfo, marginLeft, 864, 4);
JOB_FIELD(_tagJobFileInfo, marginTop, 868, 4);
JOB_FIELD(_tagJobFileInfo, marginRight, 872, 4);
JOB_FIELD(_tagJobFileInfo, marginBottom, 876, 4);
JOB_FIELD(_tagJobFileInfo, stripLeading, 880, 4);
JOB_FIELD(_tagJobFileInfo, stripTrailing, 884, 4);
JOB_FIELD(_tagJobFileInfo, addLeading, 888, 4);
JOB_FIELD(_tagJobFileInfo, addTrailing, 892, 4);
JOB_FIELD(_tagJobFileInfo, foldMode, 896, 2);
JOB_FIELD(_tagJobFileInfo, foldMethod, 900, 4);
JOB_FIELD(_tagJobFileInfo, firstFoldOnly, 904, 4);
JOB_FIELD(_tagJobFileInfo, customFoldLength, 908, 4);
JOB_FIELD(_tagJobFileInfo, customFoldWidth, 912, 4);
JOB_FIELD(_tagJobFileInfo, punch, 916, 4);
JOB_FIELD(_tagJobFileInfo, reinforce, 920, 4);
JOB_FIELD(_tagJobFileInfo, bindingEdge, 924, 4);
JOB_FIELD(_tagJobFileInfo, drawingSize, 928, 20);
JOB_FIELD(_tagJobFileInfo, paperSize, 948, 20);
JOB_FIELD(_tagJobFileInfo, resolutionX, 968, 2);
JOB_FIELD(_tagJobFileInfo, resolutionY, 970, 2);
JOB_FIELD(_tagJobFileInfo, printType, 972, 2);
JOB_FIELD(_tagJobFileInfo, zoomAdjustment, 976, 4);
JOB_FIELD(_tagJobFileInfo, negative, 980, 4);
JOB_FIELD(_tagJobFileInfo, cropX, 984, 4);
JOB_FIELD(_tagJobFileInfo, cropY, 988, 4);
JOB_FIELD(_tagJobFileInfo, cropWidth, 992, 4);
JOB_FIELD(_tagJobFileInfo, cropHeight, 996, 4);
JOB_FIELD(_tagJobFileInfo, penSet, 1000, 265);
JOB_FIELD(_tagJobFileInfo, foldPreset, 1265, 265);
JOB_FIELD(_tagJobFileInfo, overlayCount, 1532, 4);
JOB_FIELD(_tagJobFileInfo, pagesExpanded, 1536, 4);
JOB_FIELD(_tagJobFileInfo, setting1540, 1540, 4);
JOB_FIELD(_tagJobFileInfo, text1544, 1544, 50);
JOB_FIELD(_tagJobFileInfo, text1594, 1594, 17);
JOB_FIELD(_tagJobFileInfo, orientation, 1612, 1);
JOB_FIELD(_tagJobFileInfo, fileId, 1613, 16);
JOB_FIELD(_tagJobFileInfo, pixelSize, 1629, 20);
JOB_FIELD(_tagJobFileInfo, colorMode, 1649, 1);
JOB_FIELD(_tagJobFileInfo, sheetChoice, 1650, 1);

static_assert(sizeof(_tagDefaultJobSettings) == 6800);
JOB_FIELD(_tagDefaultJobSettings, settings, 0, 3840);
JOB_FIELD(_tagDefaultJobSettings, file, 3840, 1652);
JOB_FIELD(_tagDefaultJobSettings, address, 5492, 1306);
