#pragma once

#include <cstdint>
#include <string>

struct _tagJobSettings;

/// Where a job goes. Queue and archive items are worked off by whoever makes them; the others are posted.
enum DispatchKind {
    kDispatchPrint = 0, kDispatchQueue = 1, kDispatchKestrinFolder = 2, kDispatchToFile = 3, kDispatchFtp = 4,
    kDispatchArchive = 5
};

/// Where a hot-folder queue sends its jobs and how they are delivered; the "Send Job to" sheet answers with the same
/// record. Lengths are in inches, the driver's paper in tenths of a millimetre.
struct QueueOptions {
    int destinationKind = -1;  // DispatchKind; -1: none chosen
    bool instantMonitoring = false;  // else new jobs are looked for every pollSeconds
    int pollSeconds = 15;
    bool accounting = true;

    std::string printerName;
    int paperSizeId = -1;            // of the printer's driver
    std::string paperSizeName;
    int paperWidth = 0, paperLength = 0;
    std::string mediaBin;  // of the driver
    bool passthru = false;
    int sets = 1;
    bool collate = true;
    bool backToFront = true;
    int roll = -1;                   // JobRoll or the number of a roll
    int sizePolicy = 1;              // JobSizePolicy
    int foldMode = 1;                // JobFoldMode
    int foldPattern = 0;             // item value of the pattern
    bool firstFoldOnly = false;
    float customFoldWidth = 0, customFoldLength = 0;
    bool punch = false;
    bool reinforce = false;
    float bindingEdge = 0;           // 0: none
    bool portraitFold = false;       // else automatic
    int folderKind = 0;              // of the chosen device
    int foldPatternCopy = 0;         // the same as foldPattern
    std::string foldPatternName;
    int outputTray = -1;             // 0 "Default", 1 "Alternate", -1 not set

    std::string fileMask;
    std::string outputFolder;
    bool jobTicketWithOutput = false;
    bool jobNameSubfolder = false;
    int resolution = 400;            // -1: that of the source
    int fileType = 10;               // JobFileType
    bool multipage = false;
    bool grayOutput = false;  // "Gray Scale Output"
    std::string sourceRoot;   // folders below it are made again below the output folder

    std::string kestrinFolder;
    std::string kestrinJobNumber;
    int kestrinType = 1;             // 0 version 4.21, 1 version 4.25, 3 "PLP Mode-3"

    std::string queueFile;           // of a queue destination
    bool leaveHighResolution = false;  // "Do not copy Hi-Res files"

    std::string ftpAddress, ftpUserName, ftpPassword, ftpFolder;
    bool ftpPassive = false;

    bool deleteJob = false;          // after delivery
    bool moveJob = false;
    std::string moveFolder;
    bool printWorkOrder = false;     // on arrival
    std::string workOrderPrinter;    // empty: the default printer
    bool showJobDetails = false;     // with the arrival notice
    bool directFlag = false;         // the jobs of a "Direct" queue are turned productively

    bool operator==(const QueueOptions&) const = default;
};

/// A job is folded, punched and bound as the options say, or the other way round.
void TakeFinishing(_tagJobSettings& settings, const QueueOptions& options);
void TakeFinishing(QueueOptions& options, const _tagJobSettings& settings);

/// With the job's own copies, roll, order and finishing. What the job leaves open stays.
QueueOptions OptionsForJob(QueueOptions options, const _tagJobSettings& settings);
