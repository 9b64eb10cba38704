#pragma once

#include <cstdint>
#include <memory>
#include <string>

// The records of a job. They are file formats: written to job files byte for byte, little-endian, every field at the
// offset asserted in job_records.cpp. All of them are plain values: copy and compare them as such.
//
// Texts are zero-terminated in fixed arrays. Read them with ReadField and fill them with WriteField (platform/text.h),
// never by the C string functions. Paths are native in memory; the readers and writers of job files turn them from and
// into the stored form. "pad…" is always zero. Lengths are in inches. "setting…" and "text…" with an offset in their
// name have no known meaning: they are kept and stored as they came.

// ---- Codes -----------------------------------------------------------------------------------------------------

enum JobStatus : int16_t { kJobHold = -1, kJobPending = 0, kJobPrinted = 1, kJobError = 2, kJobReceived = 3 };
enum JobUnits : int32_t {
    kJobUnitsInches = 0, kJobUnitsMillimeters = 1, kJobUnitsPixels = 3, kJobUnitsCentimeters = 4
};
/// What a file is. A new one gets a number of its own, its row in jobs/file_types.cpp and, when it is a drawing, its
/// reader in readers/factory.
enum JobFileType : int32_t {
    kFileUnknown = 0,
    kFilePicture = 1,      // BMP, JPEG, GIF, PNG and other raster files
    kFileHpgl = 2,
    kFileHpgl2 = 3,        // HP-GL and HP-GL/2, with or without PCL
    kFileCals = 4,
    kFilePostScript = 5,
    kFilePcl = 6,
    kFileDwg = 7,
    kFileCalComp = 8,
    kFileCalComp907 = 9,
    kFileTiff = 10,
    kFileJpeg = 11,
    kFileGif = 12,
    kFileDgn = 13,
    kFileAscii = 14,
    kFileCcrf = 15,
    kFilePdf = 16,         // of one page
    kFileRtl = 17,
    kFileStamp = 18,
    kFileDxf = 19,
    kFileCgm = 20,
    kFileDwf = 21,         // DWF package or W2D drawing
    kFileInterPlot = 22,   // the system's own vector file
    kFileZip = 23,
    kFileCpc = 24,
    kFileDjVu = 25,
    kFileOffice = 26,
    kFilePdfPages = 27,    // PDF of more than one page
    kFileJob = 100,
};
enum JobMedia : int32_t {
    kJobMediaNone = -1, kJobMediaBond = 0, kJobMediaVellum = 1, kJobMediaFilm = 2, kJobMediaOnHold = 4
};
/// What to do when the wanted sheet is not loaded.
enum JobSizePolicy : int32_t {
    kJobSizeNotSet = 0, kJobSizeExact = 1, kJobSizeLarger = 2, kJobSizeSmaller = 3, kJobSizeAny = 4
};
enum JobCuttingMode : int32_t { kJobCutNotSet = 0, kJobCutStandard = 1, kJobCutSynchro = 2, kJobCutCustom = 3 };
enum JobFoldMode : int16_t { kJobFoldNotSet = 0, kJobFoldOff = 1, kJobFoldOn = 2, kJobFoldCustom = 3 };
enum JobFoldMethod : int32_t {
    kJobFoldMethodNotSet = 0, kJobFoldStandard = 1, kJobFoldEricsson = 2, kJobFoldAfnor = 3
};
enum JobZoomAdjustment : int32_t { kJobZoomNotSet = 0, kJobZoomOff = 1, kJobZoomNoClip = 2, kJobZoomToFit = 3 };
/// 0 to 8 are the nine positions, rows from the top, each from the left.
enum JobPlacement : int32_t { kJobPlaceByOffset = -1, kJobPlaceCenter = 4, kJobPlaceTitleBlock = 9 };
enum JobRoll : int16_t { kJobRollAutomatic = -1, kJobRollManualFeed = -2, kJobRollNone = 0 };  // 1 to 8: that roll
/// Values of a job's rotation beside the degrees.
enum JobRotation : int16_t { kJobRotateAutomatic = -9, kJobRotateProductive = -10 };
enum JobColorMode : uint8_t {
    kJobColorDefault = 0, kJobColorBlackWhite = 1, kJobColorColor = 2, kJobColorGray = 3, kJobColorAuto = 4
};
enum JobPrintType : int16_t {
    kJobPrintTypeNotSet = -1, kJobSmallBlackWhite = 1, kJobSmallColor = 2, kJobLargeBlackWhite = 3, kJobLargeColor = 4
};
enum JobFileOrientation : uint8_t {
    kJobOrientationByRotation = 0, kJobOrientationPortrait = 1, kJobOrientationLandscape = 2
};
/// Whose the sheet of a file is, and so what its further pages are printed on. Jobs of earlier versions don't say it.
enum JobSheetChoice : uint8_t {
    kJobSheetNotSaid = 0,
    kJobSheetByDrawing = 1,  // each page has one of its own size
    kJobSheetChosen = 2,     // the operator's, for all pages
    kJobSheetStandard = 3,   // each page has the smallest of the site's sheets that holds it
    kJobSheetFitted = 4,     // the operator's; each page is zoomed to it
    kJobSheetOfRoll = 5      // each page is zoomed to the width of the roll
};
/// The processing engine of jobs that are prepared for HP PageWide devices.
inline constexpr uint8_t kJobPageWideEngine = 13;

// ---- _tagJobArchiveHeader: the first record of a job file ----------------------------------------------------------

struct _tagJobArchiveHeader {
    char fileVersion[5] = "1.0";      // versions of the records that follow
    char settingsVersion[5] = "2.0";
    char appVersion[5] = "1.0";
    char addressVersion[5] = "1.0";
    char companionName[256] = {};     // name of the ".pje" file, without folder; set by the writer
    uint16_t fileSize = 1652;         // stored sizes of one record each
    uint16_t settingsSize = 3840;
    uint16_t appSize = 304;
    uint16_t addressSize = 1306;
    int32_t reserved = 0;
    int16_t fileCount = 0;            // top-level files; set by whoever assembles the job
    char pad290[2] = {};

    bool operator==(const _tagJobArchiveHeader&) const = default;
};

// ---- _tagJobAppInfo: the program that made the job -----------------------------------------------------------------

struct _tagJobAppInfo {
    char applicationName[20] = {};
    char applicationVersion[10] = {};
    char text30[5] = {};
    char ticketFolder[265] = {};  // where the ticket was saved; of the file format alone
    int32_t value = 0;

    bool operator==(const _tagJobAppInfo&) const = default;
};

// ---- _tagAddressInfo: contact and delivery address -----------------------------------------------------------------

struct _tagAddressInfo {
    char company[100] = {};
    char contactName[100] = {};  // first and last name, joined by a blank
    char email[100] = {};
    char phone[20] = {};
    char fax[20] = {};
    char address1[256] = {};
    char address2[256] = {};
    char city[100] = {};
    char state[50] = {};
    char country[50] = {};
    char locationName[100] = {};
    char zipCode[20] = {};
    char version[5] = "1.0";
    char notes[129] = {};

    bool operator==(const _tagAddressInfo&) const = default;
};

// ---- _tagJobSettings: what holds for the whole job -----------------------------------------------------------------

struct _tagJobSettings {
    /// With the logged-on user and a colour-set name of its own.
    _tagJobSettings();

    char version[5] = "2.0";
    char jobNumber[56] = {};
    char jobName[256] = {};
    char userNumber[56] = {};         // of the submitter
    char userName[100] = {};          // the submitter ("Sender")
    char accountShort[56] = {};       // editors store the account here and in account
    char account[100] = {};           // company
    char notes[1024] = {};
    uint8_t orientationMode = 0;      // 2: the files are turned for the device when the job is loaded
    uint8_t setting1654 = 0;
    uint8_t dispatchPrinterType = 0;  // set by the dispatcher before it writes a ticket
    uint8_t setting1656 = 0;
    uint8_t processingEngine = 0;     // printer type that the job is prepared for; kJobPageWideEngine
    int16_t status = kJobPending;
    int16_t copies = 1;               // sets of the whole job
    char pad1662[2] = {};
    int32_t collate = 0;              // non-zero: the copies are sets; zero: plain quantity
    int16_t roll = 0;                 // JobRoll or the number of a roll
    char submitDate[25] = {};         // also the received date
    char dueDate[25] = {};
    char printedDate[25] = {};        // last printed
    char pad1745[1] = {};
    int16_t printedCount = 0;
    char purchaseOrder[56] = {};
    int32_t reimbursable = 0;
    int32_t backToFront = 0;          // reverse order
    int32_t setting1812 = 0;
    char text1816[56] = {};
    char noticeEmail[56] = {};        // where news about the job go
    int32_t setting1928 = 0;
    char machineName[56] = {};
    char windowsUserName[56] = {};    // login of the submitter
    int32_t units = kJobUnitsInches;
    int16_t rotation = 0;             // 0, 90, 180, 270 or JobRotation
    int16_t zoom = 0;                 // percent
    int32_t placement = kJobPlaceByOffset;
    int32_t media = kJobMediaNone;       // none reads as Bond
    int32_t zoomAdjustment = kJobZoomNotSet;
    int32_t sizePolicy = kJobSizeNotSet;
    int32_t cutting = kJobCutNotSet;
    float bindingLength = 0;          // the site defaults give it to new files as their cut length
    int16_t foldMode = kJobFoldNotSet;
    char pad2078[2] = {};
    int32_t foldMethod = kJobFoldMethodNotSet;  // item value of the fold pattern; see foldPattern
    int32_t firstFoldOnly = 0;
    float customFoldLength = 0;
    float customFoldWidth = 0;        // also the binding width of the finishing page
    int32_t punch = 0;
    int32_t reinforce = 0;
    float bindingEdge = 0;
    int32_t adjustments = 0;          // the controller applies zoom and rotation; set by the dispatcher
    int32_t mirror = 0;
    char paperSize[20] = {};          // output size or roll: a sheet-size name, "24x36", "36.00x0 in"
    int32_t stacker = 0;              // 1: second stacker
    char billingCode[20] = {};        // when empty, reports show the reimbursable flag
    char reason[265] = {};
    char projectName[50] = {};
    char projectNumber[50] = {};
    char projectKey[25] = {};         // of the order service
    int16_t fileCount = 0;            // as shown with the job
    char foldPatternName[128] = {};
    int32_t foldPattern = -1;         // second copy of foldMethod's item value
    uint8_t portraitFold = 0;         // 1: fold portrait, 0: automatic
    char phaseName[128] = {};
    char pad2813[3] = {};
    int32_t passthrough = 0;
    char customField[64] = {};
    char printerName[64] = {};        // colour options of the job: printer, its media and their id
    char mediaName[64] = {};
    int32_t mediaId = 0;
    uint8_t colorMode = kJobColorBlackWhite;
    uint8_t setting3017 = 0;
    char colorSet[252] = {};  // file name, path relative to the job's folder, or whole path: see GetColorSetPath
    int16_t setting3270 = 0;
    uint8_t folderKind = 0;           // fold value of the chosen device
    uint8_t outputTray = 0;           // 0 default, 1 alternate
    char addressText[564] = {};       // billing and delivery address, several lines
    int16_t setting3838 = 0;

    bool operator==(const _tagJobSettings&) const = default;
};

// ---- _tagJobFileInfo: one file of a job ----------------------------------------------------------------------------

struct _tagJobFileInfo {
    /// With an identifier of its own.
    _tagJobFileInfo();

    char version[5] = "1.0";
    char folder[265] = {};            // as used to open the file, with or without closing separator
    char name[129] = {};
    char sourceFolder[265] = {};      // as submitted; reports show these two
    char sourceName[129] = {};
    uint8_t bitsPerPixel = 1;         // of a raster file; below 2: black and white
    int16_t page = 0;                 // page that this record prints, from 0
    uint8_t zoomFraction = 0;         // hundredths of a percent, used when zoom is negative: see GetZoomPercent
    uint8_t orientationMode = 0;      // how the sheet is turned for a device: 0 to the drawing, 1 portrait, others stay
    char pad798[2] = {};
    int32_t enabled = 1;              // zero: not printed
    int16_t copies = 1;
    char pad806[2] = {};
    int32_t setting808 = 0;           // 2 in imported files
    int32_t fileType = kFileUnknown;  // a JobFileType
    uint8_t cropOptions = 0;          // bit 1: the crop removes the inside of its rectangle; bit 0: it does not
    char pad817[1] = {};
    int16_t pageCount = 1;
    int16_t rotation = 0;             // degrees, or a code: see DecodeRotationCode
    char pad822[2] = {};
    int32_t mirror = 0;
    int32_t media = kJobMediaBond;
    int16_t zoom = 100;               // percent; negative: the fraction counts
    char pad834[2] = {};
    int32_t cutting = kJobCutNotSet;
    float cutLength = 0;
    int32_t mediaFallback = kJobSizeNotSet;
    int32_t manualFeed = 0;
    int32_t placement = 0;            // kJobPlaceByOffset: the shifts place the drawing
    float shiftX = 0;
    float shiftY = 0;
    float marginLeft = 0;
    float marginTop = 0;
    float marginRight = 0;
    float marginBottom = 0;
    float stripLeading = 0;           // cut from the input
    float stripTrailing = 0;
    float addLeading = 0;             // added to the output
    float addTrailing = 0;
    int16_t foldMode = kJobFoldNotSet;
    char pad898[2] = {};
    int32_t foldMethod = kJobFoldMethodNotSet;
    int32_t firstFoldOnly = 0;
    float customFoldLength = 0;
    float customFoldWidth = 0;
    int32_t punch = 0;
    int32_t reinforce = 0;
    float bindingEdge = 0;
    char drawingSize[20] = {};        // "24x36"
    char paperSize[20] = {};          // the same form
    int16_t resolutionX = 400;        // dots per inch
    int16_t resolutionY = 400;
    int16_t printType = kJobPrintTypeNotSet;
    char pad974[2] = {};
    int32_t zoomAdjustment = kJobZoomNotSet;
    int32_t negative = 0;
    float cropX = 0;                  // no crop with a width or height of 0
    float cropY = 0;
    float cropWidth = 0;
    float cropHeight = 0;
    char penSet[265] = {};
    char foldPreset[265] = {};        // "Automatic" or a preset file
    char pad1530[2] = {};
    int32_t overlayCount = 0;         // of the file format alone; in memory the node's overlays count
    int32_t pagesExpanded = 0;        // the file has been measured or split: only page is printed
    int32_t setting1540 = 0;
    char text1544[50] = {};
    char text1594[17] = {};
    char pad1611[1] = {};
    uint8_t orientation = kJobOrientationByRotation;
    char fileId[16] = {};             // "FILE" and ten random characters; its section in the colour-set file
    char pixelSize[20] = {};          // raster size, "9600x14400"
    uint8_t colorMode = kJobColorBlackWhite;
    uint8_t sheetChoice = kJobSheetNotSaid;  // whose the paperSize is
    char pad1651[1] = {};

    bool operator==(const _tagJobFileInfo&) const = default;
};

// ---- _tagDefaultJobSettings: the site's defaults, a file of its own and a part of queues ---------------------------

struct _tagDefaultJobSettings {
    _tagJobSettings settings;
    _tagJobFileInfo file;
    _tagAddressInfo address;
    char pad6798[2] = {};

    bool operator==(const _tagDefaultJobSettings&) const = default;
};

// ---- Making records ------------------------------------------------------------------------------------------------

/// Copies the prefix (when given) to the start of the text, then appends ten random letters and digits and the suffix.
void AppendRandomId(const char* prefix, std::string& text, const char* suffix);

// A default record for a stored version; null for a version that is not known. Versions compare exactly.
std::unique_ptr<_tagAddressInfo> CreateAddressInfo(const std::string& version);
std::unique_ptr<_tagJobSettings> CreateJobSettings(const std::string& version);
std::unique_ptr<_tagJobAppInfo> CreateJobAppInfo(const std::string& version);
std::unique_ptr<_tagJobFileInfo> CreateJobFileInfo(const std::string& version);

// After bytes from outside were copied over a record: every text ends inside its field, padding is zero.
void CloseTexts(_tagJobArchiveHeader& record);
void CloseTexts(_tagJobAppInfo& record);
void CloseTexts(_tagAddressInfo& record);
void CloseTexts(_tagJobSettings& record);
void CloseTexts(_tagJobFileInfo& record);
