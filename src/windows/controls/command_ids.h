/*
 * Gives the main window's panes, bars and commands their fixed numbers, with a check for tables
 * built on them that can run at compile time. Where a name ends in "Last" it closes an inclusive
 * range, and the offset from the start carries a value. Neighbours in number often belong to
 * different groups, so a range holds only where one is declared. The enum accepts two names with
 * one value; HasEachNumberOnce() finds such a clash, but only within one table.
 */
#pragma once

#include <cstddef>
#include <utility>

// The numbers of the main window's parts. They are given: other programs, stored layouts and the string table know
// them. A command's text in the string table has the command's number.

enum class Pane { Properties = 1, Penset = 2, Groups = 3, WorkOrder = 4, Color = 5 };
// Scoped, so a bar's number can't slip in as a command's; CommandId is a plain enum, which lets
// offsets be added to its values.
enum class CommandBar { Main = 128, Job = 222, Viewer = 134, Monitor = 2505 };

/// The commands. Where a toolbar and a menu have a command each for one thing, the menu's is called kCmdMenu...
enum CommandId {
    // File
    kCmdFileNewJob = 32772,
    kCmdFileNewDevice = 32773,
    kCmdFileNewQueue = 32774,
    kCmdFileNewPenset = 32775,
    kCmdFileOpenJob = 32901,
    kCmdFileOpenPenset = 32902,
    // The numbers jump within a group, here from 32902 to 57601, so whether one is free shows only
    // from the whole enum.
    kCmdFileOpen = 57601,
    kCmdFileClose = 57602,
    kCmdPrintSetup = 57606,
    kCmdPrint = 57607,
    kCmdPrintPreview = 57609,
    kCmdSendMail = 57612,
    kCmdExit = 57665,

    // Edit
    kCmdCopy = 57634,
    kCmdCut = 57635,
    kCmdPaste = 57637,
    kCmdUndo = 57643,
    kCmdRedo = 57644,

    // View
    kCmdPropertiesPane = 32894,
    kCmdGroupsPane = 32896,
    kCmdWorkOrderPane = 32897,
    kCmdPensetPane = 32898,
    kCmdColorPane = 32957,
    kCmdColorPaneToo = 32962,
    kCmdMainToolbar = 59392,
    kCmdStatusBar = 59393,

    // Window, Help
    kCmdNewWindow = 57648,
    kCmdArrangeIcons = 57649,
    kCmdCascade = 57650,
    kCmdTile = 57651,
    kCmdReportErrorOnline = 32939,
    kCmdReportJobError = 32940,
    kCmdAbout = 57664,

    // The buttons of the Main toolbar; each has one of the menus below
    kCmdQueuesButton = 932,
    kCmdPlotJobButton = 937,
    kCmdDevicesButton = 951,
    kCmdPenControlButton = 1054,
    // Lies between kCmdDrag (3509) and kCmdToggleHairline (3511) of the viewer toolbar; a range
    // over those would catch this button too.
    kCmdPrintButton = 3510,
    kCmdViewFileButton = 3547,
    kCmdPreferencesButton = 3561,

    // Devices, Queues
    kCmdAddDevice = 32776,
    kCmdRemoveDevice = 32777,
    kCmdShowDevices = 32778,
    kCmdFoldPatterns = 32951,
    kCmdCreateQueue = 32779,
    kCmdConfigureQueue = 32780,

    // Print
    kCmdSendToPrinter = 32782,
    kCmdSendToQueue = 32783,
    kCmdSendToThirdPartyQueue = 32784,
    kCmdArchiveJob = 32785,
    kCmdSendToFtp = 32786,
    kCmdSendToFile = 32787,
    kCmdQuickWorkOrder = 32947,

    // Plot Job
    kCmdNewJob = 32789,
    kCmdLoadJob = 32790,
    kCmdJobFileProperties = 32794,
    kCmdMenuAddFiles = 32796,
    kCmdMenuDeleteFiles = 32797,
    kCmdDoubleUpVertical50 = 32800,
    kCmdDoubleUpVertical100 = 32801,
    kCmdSetFilesPath = 32802,
    kCmdScanBackToFront = 32803,
    kCmdPrintRaveloProject = 32866,
    kCmdSaveJob = 32907,
    kCmdNestNextFile = 32920,
    kCmdChangeFormat = 32924,
    kCmdRenameSheets = 32929,
    kCmdAddListing = 32933,
    kCmdRestoreLastJob = 32938,
    kCmdDoubleUpHorizontal50 = 32942,
    kCmdDoubleUpHorizontal100 = 32943,
    kCmdProcessFiles = 32944,
    kCmdAlwaysAddExtension = 32946,
    kCmdAddFolder = 32949,
    kCmdPanelDrawing = 32965,
    kCmdExtractPdfPackage = 32966,

    // View File
    kCmdViewFile = 32793,
    kCmdAntialiased = 32817,
    kCmdMenuDrag = 32818,
    kCmdMenuCrop = 32820,
    kCmdMenuZoom = 32821,
    kCmdBestFit = 32822,
    kCmdFitBoth = 32823,
    kCmdMenuNegative = 32824,
    kCmdMenuMirror = 32825,
    kCmdCreateStamp = 32828,
    kCmdRotateImageLeft = 32842,
    kCmdRotateImageRight = 32843,
    kCmdRotatePaper = 32844,
    kCmdRotateLeft = 32845,
    kCmdRotateRight = 32846,
    // Not the order of kCmdPlaceTopLeft and its followers: top right comes second here and third
    // there, so no fixed difference turns one into the other.
    kCmdAlignTopLeft = 32847,
    kCmdAlignTopRight = 32848,
    kCmdAlignCenter = 32849,
    kCmdAlignBottomLeft = 32850,
    kCmdAlignBottom = 32851,
    kCmdAlignBottomRight = 32852,
    kCmdAlignTop = 32853,
    kCmdAlignLeft = 32854,
    kCmdAlignRight = 32855,
    kCmdAlignTitleBlock = 32856,
    kCmdPanWindow = 32860,
    kCmdZoomByClick = 32819,
    kCmdZoomByClickToo = 32861,
    // Six numbers, 32830 to 32835, so 100 percent is 32833. The 35 percent of the column's
    // kCmdZoom25 is missing here, so 100 percent is 3 after the start, not 4.
    kCmdImageZoom25 = 32830,  // 25, 33, 50, 100, 200 and 300 percent
    // Starts right behind the six above, and with 32842 taken by kCmdRotateImageLeft there is room
    // for just six here.
    kCmdTotalZoom25 = 32836,
    kCmdRotate180 = 32918,
    kCmdFirstFile = 32922,
    kCmdLastFile = 32923,
    kCmdScrollLeft = 32925,
    kCmdScrollRight = 32926,
    kCmdScrollUp = 32927,
    kCmdScrollDown = 32928,
    kCmdDisableFile = 32964,
    kCmdCropOption = 32967,
    kCmdLayer = 1000,  // + the layer's position in the pipeline
    // Inclusive, so positions 0 to 20. kCmdConnect (1016) is also the number of layer 16, so one
    // table can't hold both it and the whole range.
    kCmdLayerLast = 1020,
    kCmdMarginLeft = 62000,
    kCmdMarginTop = 62001,
    kCmdMarginRight = 62002,
    kCmdMarginBottom = 62003,
    kCmdClearMargins = 62004,
    // Ten above the column's numbers: 100 percent, there 25075, is 25085 here.
    kCmdPaneTotalZoom25 = 25081,  // as kCmdZoom25 and its followers
    kCmdAutoPlay = 32892,
    kCmdEdgesOnly = 32911,
    kCmdGamutCheck = 32953,
    kCmdThumbnailsStatic = 32968,
    kCmdThumbnails = 32969,

    // Preferences, Pen Control
    kCmdTrackingPreferences = 2400,  // shown only while a tracking plug-in is loaded
    kCmdPreferences = 32813,
    kCmdFtpLocations = 32815,
    kCmdSheetSizes = 32816,
    kCmdContacts = 32888,
    kCmdJobDefaults = 32912,
    kCmdRaveloSettings = 32935,
    kCmdClientConfiguration = 32948,
    kCmdClientSettings = 32963,
    kCmdNewPen = 3562,
    kCmdOpenPen = 3577,
    kCmdPenControl = 32908,

    // Job toolbar
    kCmdAddFiles = 1066,
    kCmdDeleteFiles = 1067,
    kCmdSaveSet = 1068,
    kCmdSaveJobAs = 1069,
    kCmdOpenJob = 1070,
    kCmdMergeJobs = 1071,
    kCmdPrintJob = 1072,
    kCmdScanJob = 1073,
    kCmdStopScan = 1075,
    // Far from the toolbar's other numbers, 1066 to 1075, so a range over those leaves out both
    // moves.
    kCmdMoveUp = 61552,
    kCmdMoveDown = 61553,

    // Monitor toolbar
    kCmdConnect = 1016,
    kCmdDisconnect = 1017,
    kCmdPausePrinting = 1019,
    kCmdResumePrinting = 1020,
    kCmdAbortPrinting = 1021,
    // This toolbar's numbers fall into two runs, 1016 to 1021 and 1064 to 1065;
    // kCmdPenControlButton (1054) lies between them.
    kCmdMonitor = 1064,
    kCmdStopMonitor = 1065,

    // Viewer toolbar
    kCmdNextFile = 959,
    kCmdPreviousFile = 961,
    kCmdMirror = 962,
    kCmdStamp = 963,
    kCmdNegative = 965,
    kCmdToggleColor = 967,
    kCmdAlignment = 968,
    kCmdZoom = 969,
    kCmdRotate = 970,
    kCmdCrop = 1080,
    kCmdDrag = 3509,
    kCmdToggleHairline = 3511,
    kCmdFitImage = 3516,
    kCmdApplyDown = 3518,
    kCmdCloseViewer = 3548,

    // The menu of the job's file list: the rows
    kCmdRowApplyDown = 30010,
    kCmdRowApplyAll = 30011,
    kCmdRowProperties = 30012,
    kCmdAddOverlay = 30013,
    kCmdInsertFile = 30014,
    kCmdCopyOverlayDown = 30015,
    kCmdCopyOverlayDownToo = 30016,
    kCmdRemoveAllOverlays = 30017,
    kCmdEnableFiles = 30018,
    kCmdSelectAll = 30019,
    kCmdSortAscending = 30020,
    kCmdSortDescending = 30021,

    // ... and the values of the columns. Up to the "Last" of each the number tells the value
    kCmdCopiesCustom = 25000,  // + the number of copies
    // Three copies are 25003 and ten the most; offset 0 is left for the custom entry.
    kCmdCopiesLast = 25010,
    kCmdZoomCustom = 25069,
    kCmdZoomFitPage = 25070,
    kCmdZoom25 = 25071,
    kCmdZoom33 = 25072,
    kCmdZoom35 = 25073,
    kCmdZoom50 = 25074,
    kCmdZoom100 = 25075,
    kCmdZoom200 = 25076,
    kCmdZoom300 = 25077,
    kCmdZoom400 = 25078,
    kCmdFitToSheet = 25900,
    // Offsets 0 to 100. kCmdFitToRoll follows at once, so this range can't grow.
    kCmdFitToSheetLast = 26000,
    kCmdFitToRoll = 26001,
    kCmdFitToRollLast = 26100,
    kCmdBorders = 20037,
    kCmdPaperSheet = 25700,
    kCmdPaperSheetLast = 25800,
    kCmdPaperBest = 25804,
    kCmdPaperCustom = 25805,
    kCmdPaperAsDrawing = 25806,
    kCmdPaperRotate = 25807,
    kCmdPaperTrim = 25808,
    kCmdPaperTrimScan = 25809,
    kCmdMargins = 25810,
    kCmdPlaceCustom = 25619,
    // Row by row like CImagePreview::Anchor: kCmdPlaceRight is 5 further on, and kMiddleRight is
    // 5. This ends with the grid: offset 9 is the title block here, but kByOffset there.
    kCmdPlaceTopLeft = 25620,
    kCmdPlaceTop = 25621,
    kCmdPlaceTopRight = 25622,
    kCmdPlaceLeft = 25623,
    kCmdPlaceCenter = 25624,
    kCmdPlaceRight = 25625,
    kCmdPlaceBottomLeft = 25626,
    kCmdPlaceBottom = 25627,
    kCmdPlaceBottomRight = 25628,
    kCmdPlaceTitleBlock = 25629,
    kCmdTurn0 = 25640,
    // The offset from kCmdTurn0 counts quarter turns: 25643 is 3, so 270 degrees.
    kCmdTurn90 = 25641,
    kCmdTurn180 = 25642,
    kCmdTurn270 = 25643,
    kCmdPortrait = 25644,
    kCmdLandscape = 25645,
    kCmdPortrait180 = 25646,
    kCmdLandscape180 = 25647,
    kCmdPrintPortrait = 25650,
    kCmdPrintLandscape = 25651,
    kCmdMediaBond = 25400,
    kCmdMediaVellum = 25401,
    kCmdMediaFilm = 25402,
    kCmdSelectPenset = 25474,
    kCmdViewPenset = 25475,
    kCmdNoPenset = 25476,
    kCmdPensetFile = 25477,
    // Offsets 0 to 10, so eleven files; the next number is already kCmdSelectFold.
    kCmdPensetFileLast = 25487,
    kCmdSelectFold = 25488,
    kCmdAutomaticFold = 25489,
    kCmdNoFold = 25490,
    kCmdFoldFile = 25491,
    kCmdFoldFileLast = 25521,
    kCmdColorMode = 25530,  // + the job's colour mode
    kCmdBlackAndWhite = 25531,
    kCmdColor = 25532,
    // A colour mode of 5 would fall on this number, so the modes have to stay within 0 to 4.
    kCmdColorSettings = 25535,
};

/// For the table of a window: of two commands with one number the first would run for both.
template <class Command, size_t count>
constexpr bool HasEachNumberOnce(const Command (&commands)[count]) {
    // Brings both kinds of row to an inclusive pair, so that one test serves: a row with an id
    // becomes a range of one number. The element type decides which, so a table has one kind
    // throughout.
    const auto numbers = [](const Command& command) {
        if constexpr (requires { command.id; }) return std::pair(command.id, command.id);
        else return std::pair(command.first, command.last);
    };
    // Takes each pair of rows once and no row against itself.
    for (size_t i = 0; i < count; ++i)
        for (size_t j = 0; j < i; ++j) {
            const auto [first, last] = numbers(commands[i]);
            const auto [otherFirst, otherLast] = numbers(commands[j]);
            // Two ranges meet when neither ends before the other begins: 1000 to 1020 meets 1016,
            // but 25900 to 26000 does not meet 26001 to 26100.
            if (first <= otherLast && otherFirst <= last) return false;
        }
    return true;
}
