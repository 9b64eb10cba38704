/*
 * Builds the menus of the job list: one for a column header, which works on the whole job, and one
 * for the rows or the empty list. AppendColumnMenu picks the entries of a column from
 * kColumnEntries, and AddList fills in sheets and files that are looked up as the menu opens.
 * AddCommand asks the view for the state of a command and later hands it the chosen call. The
 * whole-job scope of the model is shared with the commands, so it must be right while a menu is
 * executed.
 */
#include "jobs/editor/list_menu.h"

#include <QMenu>
#include <algorithm>
#include <cmath>

#include "app/controls/dialog_parts.h"
#include "app/controls/main_frame_interface.h"
#include "app/controls/progress_dialog.h"
#include "app/core/settings.h"
#include "app/core/sheet_sizes.h"
#include "jobs/editor/job_list_ctrl.h"
#include "jobs/editor/plot_list_view.h"
#include "jobs/editor/row_texts.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

/// An entry of a menu table: a text of the string table or a fixed one. Command 0 is a separator.
struct MenuEntry {
    int column;
    // Above 0 the id of a command, below 0 one of the lists named below.
    int command;
    int text = 0;
    const char* fixedText = nullptr;
};

// Negative, so they can't be mistaken for a command id or for the 0 of a separator.
constexpr int kFitToMenus = -1, kPaperSizes = -2, kPenSets = -3, kFoldPresets = -4;  // lists made when they are shown

const MenuEntry kColumnEntries[] = {
    {kColumnDocument, 30019, 869}, {kColumnDocument, 0}, {kColumnDocument, 30020, 870}, {kColumnDocument, 30021, 871},
    {kColumnDocument, 0}, {kColumnDocument, 32924, 320},

    {kColumnCopies, 25000, 321}, {kColumnCopies, 0},
    {kColumnCopies, 25001, 0, "1"}, {kColumnCopies, 25002, 0, "2"}, {kColumnCopies, 25003, 0, "3"},
    {kColumnCopies, 25004, 0, "4"}, {kColumnCopies, 25005, 0, "5"}, {kColumnCopies, 25006, 0, "6"},
    {kColumnCopies, 25007, 0, "7"}, {kColumnCopies, 25008, 0, "8"}, {kColumnCopies, 25009, 0, "9"},

    {kColumnImageSize, 30018, 872},

    {kColumnZoom, 25069, 321}, {kColumnZoom, 25070, 322}, {kColumnZoom, kFitToMenus}, {kColumnZoom, 0},
    {kColumnZoom, 25071, 0, "25"}, {kColumnZoom, 25072, 0, "33"}, {kColumnZoom, 25073, 0, "35"},
    {kColumnZoom, 25074, 0, "50"}, {kColumnZoom, 25075, 0, "100"}, {kColumnZoom, 25076, 0, "200"},
    {kColumnZoom, 25077, 0, "300"}, {kColumnZoom, 25078, 0, "400"},

    {kColumnPaperSize, 25805, 321}, {kColumnPaperSize, 25804, 187}, {kColumnPaperSize, 25806, 188},
    {kColumnPaperSize, 25807, 32844}, {kColumnPaperSize, 0}, {kColumnPaperSize, 25808, 189},
    {kColumnPaperSize, 25809, 61554}, {kColumnPaperSize, 25810, 190}, {kColumnPaperSize, 20037, 191},
    {kColumnPaperSize, 0}, {kColumnPaperSize, kPaperSizes},

    {kColumnAlignment, 25619, 321}, {kColumnAlignment, 25620, 210}, {kColumnAlignment, 25621, 215},
    {kColumnAlignment, 25622, 211}, {kColumnAlignment, 25623, 217}, {kColumnAlignment, 25624, 212},
    {kColumnAlignment, 25625, 218}, {kColumnAlignment, 25626, 213}, {kColumnAlignment, 25627, 216},
    {kColumnAlignment, 25628, 214}, {kColumnAlignment, 25629, 219},

    {kColumnRotation, 25640, 0, "0 "}, {kColumnRotation, 25641, 0, "90"}, {kColumnRotation, 25642, 0, "180"},
    {kColumnRotation, 25643, 0, "270"}, {kColumnRotation, 0}, {kColumnRotation, 25644, 481},
    {kColumnRotation, 25645, 482}, {kColumnRotation, 25646, 481, "%1 180"}, {kColumnRotation, 25647, 482, "%1 180"},
    {kColumnRotation, 0}, {kColumnRotation, 25650, 142}, {kColumnRotation, 25651, 143},

    {kColumnMedia, 25400, 0, "Bond"}, {kColumnMedia, 25401, 0, "Vellum"}, {kColumnMedia, 25402, 0, "Film"},

    {kColumnPenSet, 25476, 576}, {kColumnPenSet, 25475, 144}, {kColumnPenSet, 25474, 32934}, {kColumnPenSet, kPenSets},

    {kColumnFold, 25490, 576}, {kColumnFold, 25489, 61561}, {kColumnFold, 25488, 149}, {kColumnFold, kFoldPresets},

    {kColumnColor, 25535, 150}, {kColumnColor, 0}, {kColumnColor, 25531, 151}, {kColumnColor, 25532, 152}};

/// Shown as the view allows; the entry carries its value.
void AddCommand(CPlotListView& view, QMenu& menu, const QString& text, CommandCall call) {
    QAction* action = menu.addAction(text);
    // A command that the view has no state for is shown, but disabled.
    const CommandState state = view.GetCommandState(call.id).value_or(CommandState{.enabled = false});
    action->setEnabled(state.enabled);
    // Checkable only while checked, so entries that are off show no empty box. This comes first
    // because only a checkable action can be checked.
    action->setCheckable(state.checked);
    action->setChecked(state.checked);
    // The call is captured by value, since the caller's own is gone by the time of the click. The
    // view as context ends the connection when it is destroyed.
    QObject::connect(action, &QAction::triggered, &view, [&view, call] { view.Run(call); });
}

/// A name from outside: "&" is no letter to press.
QString PlainText(const std::string& text) { return QString::fromStdString(text).replace('&', "&&"); }

std::vector<SheetInfoPtr> EnabledSheets(const CPlotListView& view) {
    std::vector<SheetInfoPtr> sheets;
    view.Frame().Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
    return sheets;
}

/// One entry for each sheet with a text, a separator between categories. Numbers beyond the last go on with the value alone.
void AddSheets(CPlotListView& view, QMenu& menu, int first, int last, QString (*text)(const _tagSheetInfo&)) {
    // Category 0 means that no sheet came yet, which keeps a separator from the top of the list.
    int category = 0, position = 0;
    for (const SheetInfoPtr& sheet : EnabledSheets(view)) {
        if (category != 0 && sheet->SheetCategory != category) menu.addSeparator();
        category = sheet->SheetCategory;
        // Sheets without a text take a number too, so the id follows the place in the list of
        // enabled sheets. Between 25900 and 26000 the sheet at position 100 gets 26000 and so do
        // those after it; without the limit they would run into 26001, where the roll widths
        // begin. The sheet in the call tells them apart.
        const int id = std::min(first + position++, last);
        if (const QString shown = text(*sheet); !shown.isEmpty())
            AddCommand(view, menu, shown, {.id = id, .sheet = sheet});
    }
}

QString SheetName(const _tagSheetInfo& sheet) { return PlainText(sheet.ShortName); }

// Whole inches for categories 1, 2 and 6, whole millimetres for 3, 4 and 5. Other categories give
// an empty text, for which AddSheets makes no entry.
QString RollWidth(const _tagSheetInfo& sheet) {
    switch (sheet.SheetCategory) {
        case 1:
        case 2:
        case 6: return QString("%1 in").arg(int(std::floor(sheet.SheetSizeX)));
        case 3:
        case 4:
        // Without a width in millimetres it is worked out from inches: 36 * 25.4 = 914.4, shown as
        // 914 mm.
        case 5: return QString("%1 mm").arg(int(std::floor(sheet.SheetWidthMM > 0 ? sheet.SheetWidthMM : sheet.SheetSizeX * 25.4f)));
        default: return {};
    }
}

void AddFiles(CPlotListView& view, QMenu& menu, std::string folder, const std::string& filter, int first, int last) {
    // Without a folder the menu gets neither files nor a separator.
    if (folder.empty() || !IsDirectory(folder)) return;
    AddBackslash(folder);
    std::vector<std::string> paths;
    FindFiles(folder, "*.*", 160, paths, nullptr, &filter);
    // Added even when no file is found; QMenu by default doesn't show a separator at the end.
    menu.addSeparator();
    for (const std::string& path : paths) {
        // Files beyond the last number are left out, unlike sheets. Pen sets have 25477 to 25487,
        // which is room for 11, and fold presets 25491 to 25521, room for 31.
        if (first > last) break;
        AddCommand(view, menu, PlainText(GetFilePart(path, FilePart::Name)), {.id = first++, .path = path});
    }
}

void AddList(CPlotListView& view, QMenu& menu, int list) {
    switch (list) {
        case kFitToMenus:
            AddSheets(view, *menu.addMenu("Fit to"), 25900, 26000, SheetName);
            AddSheets(view, *menu.addMenu(ResText(61560)), 26001, 26100, RollWidth);
            break;
        case kPaperSizes: AddSheets(view, menu, 25700, 25800, SheetName); break;
        case kPenSets:
            AddFiles(view, menu, CSettingsManager().GetDefaultPenPath(), "*.ppn;*.pen", 25477, 25487);
            break;
        // Of the four lists only kFoldPresets is left for this case.
        default: AddFiles(view, menu, CSettingsManager().GetFoldPresetsPath(), "*.fop", 25491, 25521);
    }
}

/// The media of a colour job and the pen set of a file without one have no entries.
bool IsOffered(const CPlotListView& view, const MenuEntry& entry) {
    if (entry.column == kColumnMedia) return view.Model().Job().settings->colorMode != kJobColorColor;
    if (entry.command != 25475) return true;
    const _tagJobFileInfo* record = view.Model().Record(view.Model().FirstSelected());
    // Without a selected row there is no record, and the entry is left out as well.
    return record && !GetRowFile(*record, kColumnPenSet).empty();
}

void AppendRowEntries(CPlotListView& view, QMenu& menu) {
    const JobModel& model = view.Model();
    const JobRowId row = model.FirstSelected();
    const auto add = [&](int command, int text) { AddCommand(view, menu, ResText(text), {.id = command}); };
    // Needs a row below this one: in a list of 3 rows the row at index 2 gives 2 + 1 < 3, which is
    // false.
    if (model.ListIndex(row) + 1 < model.RowCount()) add(30010, 3518);
    if (model.RowCount() > 1) {
        add(30011, 498);
        menu.addSeparator();
    }
    const bool isOverlay = model.IsOverlay(row);
    // Two pairs of commands and texts; whether the row is an overlay decides which one of each
    // pair is shown.
    add(isOverlay ? 30015 : 30013, isOverlay ? 879 : 878);
    add(isOverlay ? 30017 : 30014, isOverlay ? 880 : 881);
}

/// While a dispatch runs its window takes the click.
bool IsProgressInFront() {
    CProgressDlg* progress = SharedProgressDialog();
    if (!progress || !progress->isVisible()) return false;
    progress->activateWindow();
    return true;
}

/// The entries that set the column's value.
void AppendColumnMenu(CPlotListView& view, QMenu& menu, int column) {
    // The order of the table is the order in the menu, and its separators belong to a column like
    // any other entry.
    for (const MenuEntry& entry : kColumnEntries) {
        if (entry.column != column || !IsOffered(view, entry)) continue;
        if (entry.command == 0) {
            menu.addSeparator();
        } else if (entry.command < 0) {
            AddList(view, menu, entry.command);
        } else {
            // With both a text and a fixed text, the string goes in place of %1: 481 with "%1 180"
            // gives string 481 followed by " 180".
            const QString text = !entry.fixedText ? ResText(entry.text)
                                 : entry.text     ? QString(entry.fixedText).arg(ResText(entry.text))
                                                  : QString(entry.fixedText);
            AddCommand(view, menu, text, {.id = entry.command});
        }
    }
}

}  // namespace

void ShowHeaderMenu(CPlotListView& view, const QPoint& globalPosition, int column) {
    if (IsProgressInFront() || view.Model().FileCount() == 0) return;
    view.List().SetClickedColumn(column);
    // Set before the menu is built, because the states of the entries are asked for then. It lasts
    // until exec returns, since the chosen command runs inside exec, and SetFilesPenSet, for one,
    // takes its scope from it.
    view.Model().SetWholeJob(true);
    QMenu menu(&view);
    AppendColumnMenu(view, menu, column);
    // A column without entries opens no menu, but the scope is still reset below.
    if (!menu.isEmpty()) menu.exec(globalPosition);
    view.Model().SetWholeJob(false);
}

void ShowListMenu(CPlotListView& view, const QPoint& globalPosition, JobRowId row, int column) {
    if (IsProgressInFront()) return;
    QMenu menu(&view);
    if (!view.Model().HasSelection()) {
        AddCommand(view, menu, ResText(1035), {.id = 1066});
        AddCommand(view, menu, ResText(160), {.id = 32949});
        IMainFrame& frame = view.Frame();
        // Goes to the main frame and not through AddCommand, so the view is not asked whether it
        // is allowed.
        menu.addAction(ResText(1030), frame.Window(), [&frame] { frame.RunCommand(32790); });
    } else {
        // With a selection, a click beside the rows opens nothing.
        if (row == kNoRow) return;
        // A negative column, from a click beside the columns, counts as the first one.
        view.List().SetClickedColumn(std::max(column, 0));
        AppendRowEntries(view, menu);
        menu.addSeparator();
        AppendColumnMenu(view, menu, view.List().ClickedColumn());
        menu.addSeparator();
        AddCommand(view, menu, ResText(122), {.id = 30012});
    }
    // Before exec, so that the chosen command works on the selection and not on the whole job.
    view.Model().SetWholeJob(false);
    menu.exec(globalPosition);
}
