/*
 * Holds the frame's menus, toolbars and keys as constant tables, with no behaviour of their own. A
 * row carries a command number and, where needed, a text, an icon name and a nested table; a
 * toolbar row can hang a menu on its button. CDVMainFrame offers a number to the active view
 * first, then to the commands that parts brought, then to its own list, so one number can stand in
 * several menus. The spans at the end point into these arrays.
 */
#include "app/frame/frame_menus.h"

namespace {

// 32773 and 32774 have no row in CDVMainFrame::Commands, so they show disabled unless the active
// view or a part knows them.
const MenuEntry kNew[] = {{32772, nullptr, "job"}, {32775, nullptr, "penset"}, {32773, nullptr, "printer-add"},
                          {32774, nullptr, "queue-add"}};
const MenuEntry kOpen[] = {{32901, nullptr, "job"}, {32902, nullptr, "penset"}};
// A single empty row, for the recent lists, which have no fixed entries here.
const MenuEntry kNothing[] = {{}};

// -10 and -11 only number the submenus; no row of the frame's command list is negative. Save and
// Save As aren't in that list either, so the active view or a part has to answer for them. The key
// names after the tab are only text; kKeyTable holds the keys themselves.
const MenuEntry kFile[] = {
    {-10, "&New\tCtrl+N", "new", kNew},
    {-11, "&Open...\tCtrl+O", "open", kOpen},
    {57602},
    {},
    {32907, "&Save\tCtrl+S", "save"},
    {1069, "Save &As...", "save-as"},
    {},
    {57607, nullptr, "print"},
    {57609, nullptr, "print-preview"},
    {57606},
    {},
    {57612, nullptr, "email"},
    {},
    {kMenuRecentJobs, "Recent Jobs", nullptr, kNothing},
    {kMenuRecentPensets, "Recent Pensets", nullptr, kNothing},
    {},
    {57665, nullptr, "exit"},
};
const MenuEntry kEdit[] = {{57643, nullptr, "undo"}, {}, {57635, nullptr, "cut"}, {57634, nullptr, "copy"},
                           {57637, nullptr, "paste"}};
// The frame takes these as the main toolbar, the status bar and, after the gap, panes 1, 3, 4, 2
// and 5.
const MenuEntry kView[] = {{59392}, {59393}, {}, {32894}, {32896}, {32897}, {32898}, {32957}};
const MenuEntry kWindow[] = {{57648}, {57650}, {57651}, {57649}};
const MenuEntry kHelp[] = {{32939}, {32940}, {}, {57664, nullptr, "dravik"}};
const MenuEntry kBar[] = {{-20, "&File", nullptr, kFile},
                          {-21, "&Edit", nullptr, kEdit},
                          {-22, "&View", nullptr, kView},
                          {kMenuWindow, "&Window", nullptr, kWindow},
                          {-23, "&Help", nullptr, kHelp}};

const MenuEntry kDevices[] = {{32776, nullptr, "printer-add"}, {32777, nullptr, "printer-remove"},
                              {32778, nullptr, "printer"}, {}, {32951, nullptr, "fold"}};
const MenuEntry kQueues[] = {{32779, nullptr, "queue-add"}, {32780, nullptr, "queue"}};
const MenuEntry kSendTo[] = {{32782, nullptr, "printer"}, {32783, nullptr, "queue"}, {32784},
                             {32785, nullptr, "archive"}, {32786, nullptr, "ftp"}, {32787, nullptr, "file"}};
const MenuEntry kPrint[] = {{kMenuSendTo, "Send Job to", "send", kSendTo}, {32947, nullptr, "work-order"}};
const MenuEntry kDoubleUp[] = {{32800}, {32801}, {32942}, {32943}};
// 32907 is the Save of the File menu again: one number, one state in both places.
const MenuEntry kPlotJob[] = {
    {32789, nullptr, "new"},
    {32790, nullptr, "open"},
    {32907, nullptr, "save"},
    {32938},
    {32866},
    {},
    {32796, nullptr, "add-files"},
    {32949, nullptr, "folder"},
    {32933},
    {32966, nullptr, "attachment"},
    {32797, nullptr, "delete-files"},
    {},
    {32929, nullptr, "edit"},
    {32946},
    {32802},
    {32803},
    {},
    {32944, nullptr, "refresh"},
    {32924},
    {32920, nullptr, "nest"},
    {-30, "Auto Double Up", "double-up", kDoubleUp},
    {32965, nullptr, "panel"},
    {},
    {32794, nullptr, "properties"},
};
const MenuEntry kRotate[] = {{32845, nullptr, "rotate-left"}, {32846, nullptr, "rotate-right"}, {32844}, {32842}, {32843}};
const MenuEntry kAlign[] = {{32847}, {32853}, {32848}, {32854}, {32849}, {32855}, {32850}, {32851}, {32852}, {32856}};
// Nothing in this table, nor in kRotate and kAlign, is in the frame's own list; the active view or
// a part has to answer for it.
const MenuEntry kViewFile[] = {
    {32793, nullptr, "view-file"},
    {32969, nullptr, "thumbnails"},
    {32968},
    {},
    {32821, nullptr, "zoom"},
    {32818, nullptr, "pan"},
    {32820, nullptr, "crop"},
    {32822, nullptr, "fit-page"},
    {32823},
    {32860},
    {},
    {-31, "Rotate", "rotate-right", kRotate},
    {-32, "Alignment", nullptr, kAlign},
    {32825, nullptr, "mirror"},
    {32824},
    {32817},
    {32911},
    {32953},
    {32892},
    {},
    {32828, nullptr, "stamp"},
};
const MenuEntry kPreferences[] = {{32813, nullptr, "settings"}, {32912, nullptr, "job-defaults"},
                                  {32815, nullptr, "ftp"},      {32816, nullptr, "paper-size"},
                                  {32888, nullptr, "contacts"}, {32935},
                                  {32948},                      {32963},
                                  {kTrackingPreferences, "Tellox Preferences"}};
const MenuEntry kPenControl[] = {{32908, nullptr, "pen"}};

// A button whose own number is disabled, such as 951 when nobody answers for it, still opens its
// menu: RunCommand pops it up under the button.
const ToolbarEntry kMain[] = {
    {{951, nullptr, "printer"}, kDevices},     {{932, nullptr, "queue"}, kQueues},
    {{3510, nullptr, "print"}, kPrint},        {{937, nullptr, "job"}, kPlotJob},
    {{3547, nullptr, "view-file"}, kViewFile}, {{3561, nullptr, "settings"}, kPreferences},
    {{1054, nullptr, "penset"}, kPenControl},
};
const ToolbarEntry kJob[] = {
    {{1066, nullptr, "add-files"}}, {{1067, nullptr, "delete-files"}}, {},
    {{1068, nullptr, "save-set"}},  {{1069, nullptr, "save"}},         {{1070, nullptr, "open"}},
    {{1071, nullptr, "merge"}},     {},                                {{1072, nullptr, "print"}},
    {{1073, nullptr, "scan"}},      {{1075, nullptr, "scan-stop"}},    {},
    {{61552, nullptr, "up"}},       {{61553, nullptr, "down"}},
};
const ToolbarEntry kMonitor[] = {
    {{1016, nullptr, "connect"}}, {{1017, nullptr, "disconnect"}}, {},
    {{1064, nullptr, "monitor"}}, {{1065, nullptr, "monitor-stop"}}, {},
    {{1021, nullptr, "abort"}},   {{1019, nullptr, "pause"}},        {{1020, nullptr, "resume"}},
};
const ToolbarEntry kViewer[] = {
    {{969, nullptr, "zoom"}},     {{3509, nullptr, "pan"}},          {{1080, nullptr, "crop"}},
    {{3516, nullptr, "fit-page"}}, {{970, nullptr, "rotate-right"}}, {{968, nullptr, "offset"}},
    {},                           {{962, nullptr, "mirror"}},        {{965, nullptr, "image"}},
    {{967, nullptr, "colour"}},   {{3511, nullptr, "pen"}},          {{963, nullptr, "stamp"}},
    {},                           {{3518, nullptr, "done"}},         {{961, nullptr, "left"}},
    {{959, nullptr, "right"}},    {{3548, nullptr, "close"}},
};
// 128 is also the key by which the View menu's 59392 finds the main toolbar, so change both
// together.
const ToolbarTable kTables[] = {{128, 119, kMain}, {222, 120, kJob}, {2505, 1064, kMonitor}, {134, 121, kViewer}};

// Ctrl+O runs 57601, which opens a job just as 32901 in the Open menu does. Ctrl+V has two
// candidates: paste, which the frame's own list enables only while a text field has the keyboard,
// and the view-file command.
const KeyEntry kKeyTable[] = {
    {"Ctrl+N", {32772}}, {"Ctrl+O", {57601}}, {"Ctrl+S", {32907}}, {"Ctrl+P", {57607}},
    {"Ctrl+F4", {57602}},
    {"Ctrl+Z", {57643}}, {"Ctrl+X", {57635}}, {"Ctrl+C", {57634}}, {"Ctrl+V", {57637, 32793}},
};

}  // namespace

const std::span<const MenuEntry> kMenuBar = kBar;
const std::span<const ToolbarTable> kToolbars = kTables;
const std::span<const KeyEntry> kKeys = kKeyTable;
