#include "windows/editor/list_menu.h"

#include <QMenu>
#include <algorithm>
#include <cmath>

#include "core/settings.h"
#include "core/sheet_sizes.h"
#include "core/text_ids.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/progress_dialog.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

namespace {

/// An entry of a menu table: a text of the string table or a fixed one. Command 0 is a separator.
struct MenuEntry {
    int column;
    int command;
    int text = 0;
    const char* fixedText = nullptr;
};

constexpr int kFitToMenus = -1, kPaperSizes = -2, kPenSets = -3, kFoldPresets = -4;  // lists made when they are shown

const MenuEntry kColumnEntries[] = {
    {kColumnDocument, kCmdSelectAll, 869}, {kColumnDocument, 0}, {kColumnDocument, kCmdSortAscending, 870},
    {kColumnDocument, kCmdSortDescending, 871}, {kColumnDocument, 0}, {kColumnDocument, kCmdChangeFormat, 320},

    {kColumnCopies, kCmdCopiesCustom, kTextCustom}, {kColumnCopies, 0}, {kColumnCopies, kCmdCopiesCustom + 1, 0, "&1"},
    {kColumnCopies, kCmdCopiesCustom + 2, 0, "&2"}, {kColumnCopies, kCmdCopiesCustom + 3, 0, "&3"},
    {kColumnCopies, kCmdCopiesCustom + 4, 0, "&4"}, {kColumnCopies, kCmdCopiesCustom + 5, 0, "&5"},
    {kColumnCopies, kCmdCopiesCustom + 6, 0, "&6"}, {kColumnCopies, kCmdCopiesCustom + 7, 0, "&7"},
    {kColumnCopies, kCmdCopiesCustom + 8, 0, "&8"}, {kColumnCopies, kCmdCopiesCustom + 9, 0, "&9"},

    {kColumnImageSize, kCmdEnableFiles, 872},

    {kColumnZoom, kCmdZoomCustom, kTextCustom}, {kColumnZoom, kCmdZoomFitPage, 322}, {kColumnZoom, kFitToMenus},
    {kColumnZoom, 0}, {kColumnZoom, kCmdZoom25, 0, "25"}, {kColumnZoom, kCmdZoom33, 0, "33"},
    {kColumnZoom, kCmdZoom35, 0, "35"}, {kColumnZoom, kCmdZoom50, 0, "50"}, {kColumnZoom, kCmdZoom100, 0, "100"},
    {kColumnZoom, kCmdZoom200, 0, "200"}, {kColumnZoom, kCmdZoom300, 0, "300"}, {kColumnZoom, kCmdZoom400, 0, "400"},

    {kColumnPaperSize, kCmdPaperCustom, kTextCustom}, {kColumnPaperSize, kCmdPaperBest, 187},
    {kColumnPaperSize, kCmdPaperAsDrawing, 188}, {kColumnPaperSize, kCmdPaperRotate, kCmdRotatePaper},
    {kColumnPaperSize, 0}, {kColumnPaperSize, kCmdPaperTrim, 189}, {kColumnPaperSize, kCmdPaperTrimScan, 61554},
    {kColumnPaperSize, kCmdMargins, 190}, {kColumnPaperSize, kCmdBorders, 191}, {kColumnPaperSize, 0},
    {kColumnPaperSize, kPaperSizes},

    {kColumnAlignment, kCmdPlaceCustom, kTextCustom}, {kColumnAlignment, kCmdPlaceTopLeft, 210},
    {kColumnAlignment, kCmdPlaceTop, 215}, {kColumnAlignment, kCmdPlaceTopRight, 211},
    {kColumnAlignment, kCmdPlaceLeft, 217}, {kColumnAlignment, kCmdPlaceCenter, 212},
    {kColumnAlignment, kCmdPlaceRight, 218}, {kColumnAlignment, kCmdPlaceBottomLeft, 213},
    {kColumnAlignment, kCmdPlaceBottom, 216}, {kColumnAlignment, kCmdPlaceBottomRight, 214},
    {kColumnAlignment, kCmdPlaceTitleBlock, 219},

    {kColumnRotation, kCmdTurn0, 0, "0 "}, {kColumnRotation, kCmdTurn90, 0, "90"},
    {kColumnRotation, kCmdTurn180, 0, "180"}, {kColumnRotation, kCmdTurn270, 0, "270"}, {kColumnRotation, 0},
    {kColumnRotation, kCmdPortrait, kTextPortrait}, {kColumnRotation, kCmdLandscape, kTextLandscape},
    {kColumnRotation, kCmdPortrait180, kTextPortrait, "%1 180"},
    {kColumnRotation, kCmdLandscape180, kTextLandscape, "%1 180"}, {kColumnRotation, 0},
    {kColumnRotation, kCmdPrintPortrait, 142}, {kColumnRotation, kCmdPrintLandscape, 143},

    {kColumnMedia, kCmdMediaBond, 0, "Bond"}, {kColumnMedia, kCmdMediaVellum, 0, "Vellum"},
    {kColumnMedia, kCmdMediaFilm, 0, "Film"},

    {kColumnPenSet, kCmdNoPenset, kTextNone}, {kColumnPenSet, kCmdViewPenset, 144},
    {kColumnPenSet, kCmdSelectPenset, 32934}, {kColumnPenSet, kPenSets},

    {kColumnFold, kCmdNoFold, kTextNone}, {kColumnFold, kCmdAutomaticFold, 61561}, {kColumnFold, kCmdSelectFold, 149},
    {kColumnFold, kFoldPresets},

    {kColumnColor, kCmdColorSettings, 150}, {kColumnColor, 0}, {kColumnColor, kCmdBlackAndWhite, 151},
    {kColumnColor, kCmdColor, 152}};

/// Shown as the view allows; the entry carries its value.
void AddCommand(CPlotListView& view, QMenu& menu, const QString& text, CommandCall call) {
    QAction* action = menu.addAction(text);
    const CommandState state = view.GetCommandState(call.id).value_or(CommandState{.enabled = false});
    action->setEnabled(state.enabled);
    action->setCheckable(state.checked);
    action->setChecked(state.checked);
    action->setData(call.sheet || !call.path.empty());
    QObject::connect(action, &QAction::triggered, &view, [&view, call] { view.Run(call); });
}

/// Sheets and files get no letters: those would differ from list to list.
void GiveLetters(const QMenu& menu) {
    QMenu commands;
    for (QAction* action : menu.actions())
        if (!action->data().toBool()) commands.addAction(action);
    GiveMnemonics(commands);
}

/// A name from outside: "&" is no letter to press.
QString PlainText(const std::string& text) { return QString::fromStdString(text).replace('&', "&&"); }

std::vector<SheetInfoPtr> EnabledSheets(const CPlotListView& view) {
    std::vector<SheetInfoPtr> sheets;
    view.Frame().Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
    return sheets;
}

/// One entry for each sheet with a text, a separator between categories. Numbers beyond the last go on with the value
/// alone.
void AddSheets(CPlotListView& view, QMenu& menu, int first, int last, QString (*text)(const _tagSheetInfo&)) {
    int category = 0, position = 0;
    for (const SheetInfoPtr& sheet : EnabledSheets(view)) {
        if (category != 0 && sheet->SheetCategory != category) menu.addSeparator();
        category = sheet->SheetCategory;
        const int id = std::min(first + position++, last);
        if (const QString shown = text(*sheet); !shown.isEmpty())
            AddCommand(view, menu, shown, {.id = id, .sheet = sheet});
    }
}

QString SheetName(const _tagSheetInfo& sheet) { return PlainText(sheet.ShortName); }

QString RollWidth(const _tagSheetInfo& sheet) {
    switch (sheet.SheetCategory) {
        case 1:
        case 2:
        case 6: return QString("%1 in").arg(int(std::floor(sheet.SheetSizeX)));
        case 3:
        case 4:
        case 5:
            return QString("%1 mm").arg(
                int(std::floor(sheet.SheetWidthMM > 0 ? sheet.SheetWidthMM : sheet.SheetSizeX * 25.4f)));
        default: return {};
    }
}

void AddFiles(CPlotListView& view, QMenu& menu, std::string folder, const std::string& filter, int first, int last) {
    if (folder.empty() || !IsDirectory(folder)) return;
    AddBackslash(folder);
    std::vector<std::string> paths;
    FindFiles(folder, "*.*", 160, paths, nullptr, &filter);
    menu.addSeparator();
    for (const std::string& path : paths) {
        if (first > last) break;
        AddCommand(view, menu, PlainText(GetFilePart(path, FilePart::Name)), {.id = first++, .path = path});
    }
}

void AddList(CPlotListView& view, QMenu& menu, int list) {
    switch (list) {
        case kFitToMenus:
            AddSheets(view, *menu.addMenu("Fit to"), kCmdFitToSheet, kCmdFitToSheetLast, SheetName);
            AddSheets(view, *menu.addMenu(ResText(61560)), kCmdFitToRoll, kCmdFitToRollLast, RollWidth);
            break;
        case kPaperSizes: AddSheets(view, menu, kCmdPaperSheet, kCmdPaperSheetLast, SheetName); break;
        case kPenSets:
            AddFiles(view, menu, CSettingsManager().GetDefaultPenPath(), "*.ppn;*.pen", kCmdPensetFile,
                     kCmdPensetFileLast);
            break;
        default: AddFiles(view, menu, CSettingsManager().GetFoldPresetsPath(), "*.fop", kCmdFoldFile, kCmdFoldFileLast);
    }
}

/// The media of a colour job and the pen set of a file without one have no entries.
bool IsOffered(const CPlotListView& view, const MenuEntry& entry) {
    if (entry.column == kColumnMedia) return view.Model().Job().settings->colorMode != kJobColorColor;
    if (entry.command != kCmdViewPenset) return true;
    const _tagJobFileInfo* record = view.Model().Record(view.Model().FirstSelected());
    return record && !GetRowFile(*record, kColumnPenSet).empty();
}

void AppendRowEntries(CPlotListView& view, QMenu& menu) {
    const JobModel& model = view.Model();
    const JobRowId row = model.FirstSelected();
    const auto add = [&](int command, int text) { AddCommand(view, menu, ResText(text), {.id = command}); };
    if (model.ListIndex(row) + 1 < model.RowCount()) add(kCmdRowApplyDown, kCmdApplyDown);
    if (model.RowCount() > 1) {
        add(kCmdRowApplyAll, 498);
        menu.addSeparator();
    }
    const bool isOverlay = model.IsOverlay(row);
    add(isOverlay ? kCmdCopyOverlayDown : kCmdAddOverlay, isOverlay ? 879 : 878);
    add(isOverlay ? kCmdRemoveAllOverlays : kCmdInsertFile, isOverlay ? 880 : 881);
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
    for (const MenuEntry& entry : kColumnEntries) {
        if (entry.column != column || !IsOffered(view, entry)) continue;
        if (entry.command == 0) {
            menu.addSeparator();
        } else if (entry.command < 0) {
            AddList(view, menu, entry.command);
        } else {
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
    view.Model().SetWholeJob(true);
    QMenu menu(&view);
    AppendColumnMenu(view, menu, column);
    GiveLetters(menu);
    if (!menu.isEmpty()) menu.exec(globalPosition);
    view.Model().SetWholeJob(false);
}

void ShowListMenu(CPlotListView& view, const QPoint& globalPosition, JobRowId row, int column) {
    if (IsProgressInFront()) return;
    QMenu menu(&view);
    if (!view.Model().HasSelection()) {
        AddCommand(view, menu, ResText(kTextAddFiles), {.id = kCmdAddFiles});
        AddCommand(view, menu, ResText(160), {.id = kCmdAddFolder});
        IMainFrame& frame = view.Frame();
        menu.addAction(ResText(kTextLoadJob), frame.Window(), [&frame] { frame.RunCommand(kCmdLoadJob); });
    } else {
        if (row == kNoRow) return;
        view.List().SetClickedColumn(std::max(column, 0));
        AppendRowEntries(view, menu);
        menu.addSeparator();
        AppendColumnMenu(view, menu, view.List().ClickedColumn());
        menu.addSeparator();
        AddCommand(view, menu, ResText(kTextProperties), {.id = kCmdRowProperties});
    }
    view.Model().SetWholeJob(false);
    GiveLetters(menu);
    menu.exec(globalPosition);
}
