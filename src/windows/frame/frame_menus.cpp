/*
 * Holds the menus, toolbars and keys of the main window as constant tables, and tells from them
 * which window a command needs. Entries nest through spans, which only point at other arrays; an
 * inner table therefore stands before the one that uses it. The menu bar and the toolbars'
 * drop-down menus share one entry type, and the three constants at the end are the way in from
 * outside. WindowOfCommand searches the same tables, so moving a command between them can change
 * the hint it gives.
 */
#include "windows/frame/frame_menus.h"

#include <algorithm>

#include "core/text_ids.h"

namespace {

// A null text is looked up by the command's id, so a new entry of this form needs a text in the
// string table.
const MenuEntry kNew[] = {
    {kCmdFileNewJob, nullptr, "job"}, {kCmdFileNewPenset, nullptr, "penset"},
    {kCmdFileNewDevice, nullptr, "printer-add"}, {kCmdFileNewQueue, nullptr, "queue-add"},
};
const MenuEntry kOpen[] = {{kCmdFileOpenJob, nullptr, "job"}, {kCmdFileOpenPenset, nullptr, "penset"}};
// One default entry, which is a separator. An empty span would make the recent lists look like
// plain commands without a sub-menu.
const MenuEntry kNothing[] = {{}};

// Negative ids belong to entries that open a sub-menu, not to commands. In a text, & marks the
// letter for the keyboard and the part after the tab is the key shown beside it. The key itself is
// bound in kKeyTable, so the two must be changed together.
const MenuEntry kFile[] = {
    {-10, "&New\tCtrl+N", "new", kNew},
    {-11, "&Open...\tCtrl+O", "open", kOpen},
    {kCmdFileClose},
    {},
    {kCmdSaveJob, "&Save\tCtrl+S", "save"},
    {kCmdSaveJobAs, "Save &As...", "save-as"},
    {},
    {kCmdPrint, nullptr, "print"},
    {kCmdPrintPreview, nullptr, "print-preview"},
    {kCmdPrintSetup},
    {},
    {kCmdSendMail, nullptr, "email"},
    {},
    {kMenuRecentJobs, "Recent Jobs", nullptr, kNothing},
    {kMenuRecentPensets, "Recent Pensets", nullptr, kNothing},
    {},
    {kCmdExit, nullptr, "exit"},
};
// Redo spells out its text to show Ctrl+Y, the key that kKeyTable gives it.
const MenuEntry kEdit[] = {
    {kCmdUndo, nullptr, "undo"}, {kCmdRedo, "&Redo\tCtrl+Y", "redo"}, {},
    {kCmdCut, nullptr, "cut"},   {kCmdCopy, nullptr, "copy"},         {kCmdPaste, nullptr, "paste"},
};
const MenuEntry kView[] = {
    {kCmdMainToolbar}, {kCmdStatusBar}, {}, {kCmdPropertiesPane}, {kCmdGroupsPane}, {kCmdWorkOrderPane},
    {kCmdPensetPane}, {kCmdColorPane},
};
const MenuEntry kWindow[] = {{kCmdNewWindow}, {kCmdCascade}, {kCmdTile}, {kCmdArrangeIcons}};
const MenuEntry kHelp[] = {{kCmdReportErrorOnline}, {kCmdReportJobError}, {}, {kCmdAbout, nullptr, "dravik"}};
// The Window menu has an id from FilledMenu as well as fixed entries, so what is filled in at
// opening has to get along with the four commands of kWindow.
const MenuEntry kBar[] = {{-20, "&File", nullptr, kFile},
                          {-21, "&Edit", nullptr, kEdit},
                          {-22, "&View", nullptr, kView},
                          {kMenuWindow, "&Window", nullptr, kWindow},
                          {-23, "&Help", nullptr, kHelp}};

const MenuEntry kDevices[] = {
    {kCmdAddDevice, nullptr, "printer-add"}, {kCmdRemoveDevice, nullptr, "printer-remove"},
    {kCmdShowDevices, nullptr, "printer"}, {}, {kCmdFoldPatterns, nullptr, "fold"},
};
const MenuEntry kQueues[] = {{kCmdCreateQueue, nullptr, "queue-add"}, {kCmdConfigureQueue, nullptr, "queue"}};
// Hangs below the entry kMenuSendTo in kPrint, one of the menus that are filled at opening; these
// are its fixed commands.
const MenuEntry kSendTo[] = {
    {kCmdSendToPrinter, nullptr, "printer"}, {kCmdSendToQueue, nullptr, "queue"}, {kCmdSendToThirdPartyQueue, nullptr, "queue-other"},
    {kCmdArchiveJob, nullptr, "archive"}, {kCmdSendToFtp, nullptr, "ftp"}, {kCmdSendToFile, nullptr, "file"},
};
const MenuEntry kPrint[] = {{kMenuSendTo, "Send Job to", "send", kSendTo}, {kCmdQuickWorkOrder, nullptr, "work-order"}};
const MenuEntry kDoubleUp[] = {
    {kCmdDoubleUpVertical50}, {kCmdDoubleUpVertical100}, {kCmdDoubleUpHorizontal50}, {kCmdDoubleUpHorizontal100},
};
// Auto Double Up makes a third level here: the button opens this menu, which opens kDoubleUp.
const MenuEntry kPlotJob[] = {
    {kCmdNewJob, nullptr, "new"},
    {kCmdLoadJob, nullptr, "open"},
    {kCmdSaveJob, nullptr, "save"},
    {kCmdRestoreLastJob, nullptr, "last-job"},
    {kCmdPrintRaveloProject, nullptr, "database"},
    {},
    {kCmdMenuAddFiles, nullptr, "add-files"},
    {kCmdAddFolder, nullptr, "folder"},
    {kCmdAddListing, nullptr, "list"},
    {kCmdExtractPdfPackage, nullptr, "attachment"},
    {kCmdMenuDeleteFiles, nullptr, "delete-files"},
    {},
    {kCmdRenameSheets, nullptr, "edit"},
    {kCmdAlwaysAddExtension},
    {kCmdSetFilesPath},
    {kCmdScanBackToFront},
    {},
    {kCmdProcessFiles, nullptr, "refresh"},
    {kCmdChangeFormat},
    {kCmdNestNextFile, nullptr, "nest"},
    {-30, "Auto Double Up", "double-up", kDoubleUp},
    {kCmdPanelDrawing, nullptr, "panel"},
    {},
    {kCmdJobFileProperties, nullptr, "properties"},
};
const MenuEntry kRotate[] = {
    {kCmdRotateLeft, nullptr, "rotate-left"}, {kCmdRotateRight, nullptr, "rotate-right"}, {kCmdRotatePaper},
    {kCmdRotateImageLeft}, {kCmdRotateImageRight},
};
// Nine places of a three by three grid, row by row, and then the title block.
const MenuEntry kAlign[] = {
    {kCmdAlignTopLeft}, {kCmdAlignTop}, {kCmdAlignTopRight}, {kCmdAlignLeft}, {kCmdAlignCenter}, {kCmdAlignRight},
    {kCmdAlignBottomLeft}, {kCmdAlignBottom}, {kCmdAlignBottomRight}, {kCmdAlignTitleBlock},
};
// Being listed here, or in the sub-menus kRotate and kAlign, also gives a command the hint "View a
// drawing first". A command that works without an open drawing belongs in another table.
const MenuEntry kViewFile[] = {
    {kCmdViewFile, nullptr, "view-file"},
    {kCmdThumbnails, nullptr, "thumbnails"},
    {kCmdThumbnailsStatic},
    {},
    {kCmdMenuZoom, nullptr, "zoom"},
    {kCmdMenuDrag, nullptr, "pan"},
    {kCmdMenuCrop, nullptr, "crop"},
    {kCmdCropOption, "Crop Away"},
    {kCmdBestFit, nullptr, "fit-page"},
    {kCmdFitBoth},
    {kCmdPanWindow},
    {},
    {-31, "Rotate", "rotate-right", kRotate},
    {-32, "Alignment", nullptr, kAlign},
    {kCmdMenuMirror, nullptr, "mirror"},
    {kCmdMenuNegative},
    {kCmdAntialiased},
    {kCmdEdgesOnly},
    {kCmdGamutCheck},
    {kCmdAutoPlay},
    {},
    {kCmdCreateStamp, nullptr, "stamp"},
};
const MenuEntry kPreferences[] = {
    {kCmdPreferences, nullptr, "settings"}, {kCmdJobDefaults, nullptr, "job-defaults"},
    {kCmdFtpLocations, nullptr, "ftp"}, {kCmdSheetSizes, nullptr, "paper-size"}, {kCmdContacts, nullptr, "contacts"},
    {kCmdRaveloSettings, nullptr, "database"}, {kCmdClientConfiguration, nullptr, "station"},
    {kCmdClientSettings, nullptr, "station-edit"}, {kCmdTrackingPreferences, "Tellox Preferences", "billing"},
};
const MenuEntry kPenControl[] = {{kCmdPenControl, nullptr, "pen"}};

// The ids of the buttons differ from those of the commands in their menus, so a button can be
// handled or disabled apart from them. On the other bars no button has a menu.
const ToolbarEntry kMain[] = {
    {{kCmdDevicesButton, nullptr, "printer"}, kDevices}, {{kCmdQueuesButton, nullptr, "queue"}, kQueues},
    {{kCmdPrintButton, nullptr, "print"}, kPrint}, {{kCmdPlotJobButton, nullptr, "job"}, kPlotJob},
    {{kCmdViewFileButton, nullptr, "view-file"}, kViewFile},
    {{kCmdPreferencesButton, nullptr, "settings"}, kPreferences},
    {{kCmdPenControlButton, nullptr, "penset"}, kPenControl},
};
// The outer braces are the ToolbarEntry, the inner ones its button; {} leaves the button's id at 0
// and so makes a separator.
const ToolbarEntry kJob[] = {
    {{kCmdAddFiles, nullptr, "add-files"}}, {{kCmdDeleteFiles, nullptr, "delete-files"}}, {},
    {{kCmdSaveSet, nullptr, "save-set"}}, {{kCmdSaveJobAs, nullptr, "save"}}, {{kCmdOpenJob, nullptr, "open"}},
    {{kCmdMergeJobs, nullptr, "merge"}}, {}, {{kCmdPrintJob, nullptr, "print"}}, {{kCmdScanJob, nullptr, "scan"}},
    {{kCmdStopScan, nullptr, "scan-stop"}}, {}, {{kCmdMoveUp, nullptr, "up"}}, {{kCmdMoveDown, nullptr, "down"}},
};
// WindowOfCommand reads this bar too: a button added here gets the hint to open a queue or printer
// first.
const ToolbarEntry kMonitor[] = {
    {{kCmdConnect, nullptr, "connect"}}, {{kCmdDisconnect, nullptr, "disconnect"}}, {},
    {{kCmdMonitor, nullptr, "monitor"}}, {{kCmdStopMonitor, nullptr, "monitor-stop"}}, {},
    {{kCmdAbortPrinting, nullptr, "abort"}}, {{kCmdPausePrinting, nullptr, "pause"}},
    {{kCmdResumePrinting, nullptr, "resume"}},
};
// Some actions have one id here and another in kViewFile, such as kCmdZoom and kCmdMenuZoom, so
// WindowOfCommand has to search both tables.
const ToolbarEntry kViewer[] = {
    {{kCmdZoom, nullptr, "zoom"}}, {{kCmdDrag, nullptr, "pan"}}, {{kCmdCrop, nullptr, "crop"}},
    {{kCmdFitImage, nullptr, "fit-page"}}, {{kCmdRotate, nullptr, "rotate-right"}},
    {{kCmdAlignment, nullptr, "offset"}}, {}, {{kCmdMirror, nullptr, "mirror"}}, {{kCmdNegative, nullptr, "image"}},
    {{kCmdToggleColor, nullptr, "colour"}}, {{kCmdToggleHairline, nullptr, "pen"}}, {{kCmdStamp, nullptr, "stamp"}}, {},
    {{kCmdApplyDown, nullptr, "done"}}, {{kCmdPreviousFile, nullptr, "left"}}, {{kCmdNextFile, nullptr, "right"}},
    {{kCmdCloseViewer, nullptr, "close"}},
};
// The second value is the id of the bar's name in the string table; the monitor's bar borrows the
// text of the command kCmdMonitor.
const ToolbarTable kTables[] = {
    {CommandBar::Main, 119, kMain}, {CommandBar::Job, kTextJob, kJob}, {CommandBar::Monitor, kCmdMonitor, kMonitor},
    {CommandBar::Viewer, 121, kViewer},
};

// A key with one command leaves the second at 0, which is no command. Ctrl+V pastes where pasting
// is enabled and otherwise views the file.
const KeyEntry kKeyTable[] = {
    {"Ctrl+N", {kCmdFileNewJob}}, {"Ctrl+O", {kCmdFileOpen}}, {"Ctrl+S", {kCmdSaveJob}}, {"Ctrl+P", {kCmdPrint}},
    {"Ctrl+F4", {kCmdFileClose}},
    {"Ctrl+Z", {kCmdUndo}}, {"Ctrl+Y", {kCmdRedo}}, {"Ctrl+X", {kCmdCut}}, {"Ctrl+C", {kCmdCopy}},
    {"Ctrl+V", {kCmdPaste, kCmdViewFile}},
};

// Searches depth first, and an entry without a sub-menu ends its branch by its empty span. For
// kCmdRotateLeft no entry of kViewFile itself matches, but the one with id -31 leads to kRotate,
// where it is found.
bool HasCommand(std::span<const MenuEntry> entries, int command) {
    return std::ranges::any_of(
        entries, [command](const MenuEntry& entry) { return entry.id == command || HasCommand(entry.items, command); });
}

}  // namespace

// The monitor's bar is asked first, so its hint wins for a command that is in both places.
// Separators have the id 0 and would match it, so ask only for real commands. Other commands get
// an empty string, not null.
const char* WindowOfCommand(int command) {
    const auto isOneOf = [command](std::span<const ToolbarEntry> bar) {
        return std::ranges::any_of(bar, [command](const ToolbarEntry& entry) { return entry.button.id == command; });
    };
    return isOneOf(kMonitor)                                     ? "Open a queue or printer first"
           : isOneOf(kViewer) || HasCommand(kViewFile, command) ? "View a drawing first"
                                                                 : "";
}

// The extern declarations in the header give these constants external linkage; a const at
// namespace scope would otherwise be visible only here.
const std::span<const MenuEntry> kMenuBar = kBar;
const std::span<const ToolbarTable> kToolbars = kTables;
const std::span<const KeyEntry> kKeys = kKeyTable;
