/*
 * Carries out the commands that set a column's value. Each handler takes its value from the
 * command's distance to the start of its id range, from the sheet or path in the call, or from a
 * dialog that begins with the record Shown returns. The value then goes to a setter of the model
 * together with Scope, which is the selection or the whole job. The two apply commands instead
 * copy the first selected file's value in the clicked column to other rows. The table at the end
 * ties ids to handlers and conditions, so handlers rely on ids being consecutive within a range.
 */
#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "jobs/file_fitting.h"
#include "jobs/file_sizes.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/sheet_sizes_dialog.h"
#include "windows/controls/small_dialogs.h"
#include "windows/editor/file_properties.h"
#include "windows/editor/file_rotation.h"
#include "windows/editor/file_zoom.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

// The values of the columns, for the selected files or, from a column's header, for every file.

namespace {

// These limits hold for the two dialogs only. A cell edited in the list takes up to INT16_MAX
// copies and has its own zoom limit.
constexpr int kMostCopies = 999, kLargestZoom = 1000;
constexpr char kFoldFilter[] = "All Fold Files (*.fop)|*.fop;||";

// Handlers with a dialog call this after it has closed, so the change goes to what is selected
// then. ApplyDown and ApplyAll name their own scopes instead.
int Scope(const CPlotListView& view) { return view.Model().IsWholeJob() ? kScopeAll : kScopeSelected; }

/// What the dialogs begin with: the first selected file; for every file, and without one, a new record.
_tagJobFileInfo Shown(const CPlotListView& view) {
    const JobModel& model = view.Model();
    const JobRowId row = model.IsWholeJob() ? kNoRow : model.FirstSelected();
    if (row == kNoRow) return {};
    // A copy, so the values stay readable while a dialog is open and rows change or disappear.
    _tagJobFileInfo shown = *model.Record(row);
    // An overlay lies on the paper of its file, so the paper dialogs have to begin with the
    // parent's size, not with the overlay's own field.
    if (model.IsOverlay(row)) std::ranges::copy(model.Record(model.ParentOf(row))->paperSize, shown.paperSize);
    return shown;
}

// Decides whether the size, offset and margin dialogs work in metric units.
bool IsMetric() { return CSettingsManager().GetUnits() == 1; }

/// Asking lets the program go on: the rows are looked up afterwards.
void SetCopies(CPlotListView& view, const CommandCall& call) {
    // The distance is the number of copies itself: the custom command gives 0 and asks, the id
    // three above it gives 3.
    int copies = call.id - kCmdCopiesCustom;
    if (copies == 0) {
        CGenInputDlg dialog(&view);
        dialog.SetInput(CGenInputDlg::kNumber, ResText(153));
        dialog.SetRange(1, kMostCopies, Shown(view).copies);
        if (dialog.exec() != QDialog::Accepted) return;
        copies = dialog.GetValue().toInt();
    }
    SetFilesCopies(view.Model(), copies, Scope(view));
}

void AskZoom(CPlotListView& view, const CommandCall&) {
    const _tagJobFileInfo shown = Shown(view);
    // Kept outside the loop, so that a refused entry comes back for correction instead of the zoom
    // the file had.
    QString text = QString::fromStdString(Format("%.2f", double{GetZoomPercent(shown.zoom, shown.zoomFraction)}));
    while (true) {
        CGenInputDlg dialog(&view);
        dialog.SetInput(CGenInputDlg::kText, ResText(154), text);
        if (dialog.exec() != QDialog::Accepted) return;
        text = dialog.GetValue();
        // A result of 0 or less means the text was no usable zoom; the warning follows and the
        // question is put again until it is answered or cancelled.
        if (const float percent = ReadZoom(text.toStdString(), kLargestZoom); percent > 0) {
            SetFilesZoom(view.Model(), percent, Scope(view));
            return;
        }
        AskOperator(kBoxOk | kBoxWarning, LoadResString(159));
    }
}

void SetZoom(CPlotListView& view, const CommandCall& call) {
    // The steps stand in the order of the ids from kCmdZoom25 to kCmdZoom400: the id three above
    // the first picks 50. A new step needs an id and an entry at the same place.
    constexpr float kZooms[] = {25, 33, 35, 50, 100, 200, 300, 400};
    SetFilesZoom(view.Model(), kZooms[call.id - kCmdZoom25], Scope(view));
}

void FitPage(CPlotListView& view, const CommandCall&) { ChangeDrawings(view.Model(), Scope(view), FitToPage); }

void FitSheet(CPlotListView& view, const CommandCall& call) {
    // A call that carries no sheet leaves the drawings as they are; FitRoll and SetSheet keep the
    // same rule.
    if (!call.sheet) return;
    ChangeDrawings(view.Model(), Scope(view), [&paper = *call.sheet](WholeSheet& sheet) {
        FitToSheet(sheet, paper.SheetSizeX, paper.SheetSizeY);
    });
}

void FitRoll(CPlotListView& view, const CommandCall& call) {
    if (!call.sheet) return;
    // For a roll only SheetSizeX counts, as its width; the other side of the sheet is not used.
    ChangeDrawings(view.Model(), Scope(view),
                   [roll = call.sheet->SheetSizeX](WholeSheet& sheet) { FitToRoll(sheet, roll); });
}

void SetMedia(CPlotListView& view, const CommandCall& call) {
    // The media ids must follow the order of the media values, because the distance is passed on
    // as the value; kCmdMediaBond gives 0.
    SetFilesMedia(view.Model(), call.id - kCmdMediaBond, Scope(view));
}

void SetColorMode(CPlotListView& view, const CommandCall& call) {
    // The table admits the ids up to kCmdColorMode + 4, so the mode passed on is 0 to 4.
    SetFilesColorMode(view.Model(), call.id - kCmdColorMode, Scope(view));
}

void ShowColorSettings(CPlotListView& view, const CommandCall&) {
    view.Frame().ShowPane(Pane::Color);
    view.ShowSelection();
}

using SetPath = bool (*)(JobModel&, const std::string&, int);

// Pen sets and fold presets share this way to their setter, which is chosen at compile time. A
// setter that returns false is reported as a path too long for the record. The words None and
// Automatic pass through here like paths.
template <SetPath Set>
void GivePath(CPlotListView& view, const std::string& path) {
    if (!Set(view.Model(), path, Scope(view)))
        AskOperator(kBoxOk | kBoxError, path + "\nThe path is too long for a job file.");
}

template <SetPath Set>
void SetListed(CPlotListView& view, const CommandCall& call) {
    // An entry of the file list without a path changes nothing.
    if (!call.path.empty()) GivePath<Set>(view, call.path);
}

// Cancelling, or a dialog that returns no path, leaves the files unchanged. Of several returned
// paths the first one is used.
template <SetPath Set>
void ChooseFile(CPlotListView& view, const std::string& filter, int title, const std::string& folder) {
    std::vector<std::string> paths;
    if (ShowOpenFilesDialog(filter, LoadResString(title), &view, paths, folder, false, true) && !paths.empty())
        GivePath<Set>(view, paths.front());
}

void SelectPenSet(CPlotListView& view, const CommandCall&) {
    ChooseFile<SetFilesPenSet>(view, kPenSetFilter, 32934, CSettingsManager().GetDefaultPenPath());
}

void SelectFold(CPlotListView& view, const CommandCall&) {
    const CSettingsManager settings;
    const std::string presets = settings.GetFoldPresetsPath();
    // Without a folder for presets of its own the dialog opens in the default folder of the pen
    // sets.
    ChooseFile<SetFilesFoldPreset>(view, kFoldFilter, 149, presets.empty() ? settings.GetDefaultPenPath() : presets);
}

/// Empty without one.
std::string PenSetOfSelection(const CPlotListView& view) {
    // GetRowFile turns a field that names no file into an empty string, so a stored None counts as
    // no pen set here too.
    const _tagJobFileInfo* record = view.Model().Record(view.Model().FirstSelected());
    return record ? GetRowFile(*record, kColumnPenSet) : std::string();
}
void ViewPenSet(CPlotListView& view, const CommandCall&) {
    view.Frame().Documents().OpenDocument(DocumentKind::Penset, PenSetOfSelection(view));
}
// The condition for ViewPenSet: it fails with a text when there is no path, so that the command
// has a document to open.
Status HasPenSet(const CPlotListView& view) {
    return PenSetOfSelection(view).empty() ? Error{"The chosen drawing has no pen set"} : Status();
}

void SetPlace(CPlotListView& view, const CommandCall& call) {
    // A fixed place has no offset, hence the two zeros; only AskPlace passes a shift, together
    // with kJobPlaceByOffset.
    SetFilesAlignment(view.Model(), call.id - kCmdPlaceTopLeft, 0, 0, Scope(view));
}

void AskPlace(CPlotListView& view, const CommandCall&) {
    const _tagJobFileInfo shown = Shown(view);
    // The dialog for sheet sizes also asks for an offset: its first argument is true here and
    // false in AskPaper. Zero and negative values are accepted here, while AskPaper drops them.
    CCustomSheetSizeDlg dialog(true, IsMetric(), &view);
    dialog.SetSize(shown.shiftX, shown.shiftY);
    if (dialog.exec() != QDialog::Accepted) return;
    SetFilesAlignment(view.Model(), kJobPlaceByOffset, static_cast<float>(dialog.First()),
                      static_cast<float>(dialog.Second()), Scope(view));
}

void Turn(CPlotListView& view, const CommandCall& call) {
    const int entry = call.id - kCmdTurn0;
    // Three kinds of value go out. The first four entries become degrees, so entry 3 gives 270;
    // later entries go out as their own number, so entry 4 stays 4; the two print commands go out
    // as their id. The id is tested first, which needs the turn ids to lie below
    // kCmdPrintPortrait.
    SetFilesRotation(view.Model(),
                     call.id >= kCmdPrintPortrait ? call.id
                     : entry < 4                  ? entry * 90
                                                  : entry,
                     Scope(view));
}

void SetSheet(CPlotListView& view, const CommandCall& call) {
    // Paper is handed over as a text made by FormatSheetSizeName; AskPaper uses the same function,
    // so a picked sheet and a typed size are written alike.
    if (call.sheet)
        SetFilesPaperSize(view.Model(), FormatSheetSizeName(call.sheet->SheetSizeX, call.sheet->SheetSizeY),
                          Scope(view));
}

void AskPaper(CPlotListView& view, const CommandCall&) {
    const Sides paper = PaperOf(Shown(view));
    CCustomSheetSizeDlg dialog(false, IsMetric(), &view);
    dialog.SetSize(paper.width, paper.height);
    // A side of zero or less ends the command without a message and without a change.
    if (dialog.exec() != QDialog::Accepted || dialog.First() <= 0 || dialog.Second() <= 0) return;
    const std::string size =
        FormatSheetSizeName(static_cast<float>(dialog.First()), static_cast<float>(dialog.Second()));
    SetFilesPaperSize(view.Model(), size, Scope(view));
}

// Only the sheet sizes that are enabled take part in the choice.
void SetBestPaper(CPlotListView& view, const CommandCall&) {
    std::vector<SheetInfoPtr> sheets;
    view.Frame().Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
    FitPaperToSheet(view.Model(), sheets, Scope(view));
}

// Gives functions that need just the model and the scope the signature the table expects.
template <void (*Set)(JobModel&, int)>
void SetPaper(CPlotListView& view, const CommandCall&) {
    Set(view.Model(), Scope(view));
}

void AskEdges(CPlotListView& view, const CommandCall& call) {
    // One handler serves both commands. Margins replace what the record holds, so the dialog
    // begins with the present values; borders are added, so no values are filled in for them.
    const bool margins = call.id == kCmdMargins;
    const _tagJobFileInfo shown = Shown(view);
    const Sides paper = PaperOf(shown);
    CMarginsDlg dialog(margins ? CMarginsDlg::kMargins : CMarginsDlg::kBorders, IsMetric(), &view);
    dialog.SetPage(paper.width, paper.height);
    if (margins)
        dialog.SetValues({.bottom = shown.marginBottom,
                          .left = shown.marginLeft,
                          .right = shown.marginRight,
                          .top = shown.marginTop});
    if (dialog.exec() != QDialog::Accepted) return;
    // The setters take the sides as left, top, right, bottom, while the dialog's structure
    // declares bottom, left, right, top. All are plain numbers, so a mix-up would compile and put
    // the values on the wrong edges.
    const PaperMargins v = dialog.Values();
    (margins ? SetFilesMargins : AddFileBorders)(view.Model(),
                                                 {static_cast<float>(v.left), static_cast<float>(v.top),
                                                  static_cast<float>(v.right), static_cast<float>(v.bottom)},
                                                 Scope(view));
}

/// Gives the column's value of the selected file to others.
void ApplyColumn(JobModel& model, int column, const _tagJobFileInfo& from, int scope) {
    // An empty field has to be passed on as the word None, the same value the commands for no pen
    // set and no fold give.
    const auto orNone = [](const std::string& path) { return path.empty() ? "None" : path; };
    switch (column) {
        case kColumnDocument:
        // These two columns have no value to hand on, so the file's enabled state is given
        // instead.
        case kColumnImageSize: SetFilesEnabled(model, from.enabled != 0, scope); break;
        case kColumnCopies: SetFilesCopies(model, from.copies, scope); break;
        case kColumnZoom: SetFilesZoom(model, GetZoomPercent(from.zoom, from.zoomFraction), scope); break;
        case kColumnPaperSize: SetFilesPaperSize(model, ReadField(from.paperSize), scope); break;
        // This one reads from the row, not from the copied record, so the first selected file must
        // still be the one the record was taken from.
        case kColumnAlignment: CopyAlignment(model, model.FirstSelected(), scope); break;
        case kColumnRotation:
            // A print orientation takes precedence over the angle. Without one the stored rotation
            // is decoded first, since SetFilesRotation takes codes and not the stored form.
            SetFilesRotation(model,
                             from.orientation == kJobOrientationPortrait    ? int{kTurnPrintPortrait}
                             : from.orientation == kJobOrientationLandscape ? int{kTurnPrintLandscape}
                                                                            : int{DecodeRotationCode(from.rotation)},
                             scope);
            break;
        case kColumnMedia: SetFilesMedia(model, from.media, scope); break;
        case kColumnPenSet: SetFilesPenSet(model, orNone(ReadField(from.penSet)), scope); break;
        case kColumnFold: SetFilesFoldPreset(model, orNone(ReadField(from.foldPreset)), scope); break;
        case kColumnColor: SetFilesColorMode(model, from.colorMode, scope); break;
        default: break;
    }
}

void ApplyDown(CPlotListView& view, const CommandCall&) {
    const _tagJobFileInfo from = Shown(view);
    // The list remembers which column was clicked, and that alone decides which value is handed
    // down.
    ApplyColumn(view.Model(), view.List().ClickedColumn(), from, kScopeDown);
}

/// The others become enabled or disabled like the selected file too.
void ApplyAll(CPlotListView& view, const CommandCall&) {
    JobModel& model = view.Model();
    const _tagJobFileInfo from = Shown(view);
    // Held to the end of the function, so that it spans up to two changes: the enabled state and
    // the value.
    const JobModel::Bulk bulk(model);
    if (from.enabled) SetFilesEnabled(model, true, kScopeAllFiles);  // before, so that they get the value
    ApplyColumn(model, view.List().ClickedColumn(), from, kScopeAllFiles);
    // Last, because files that were disabled first would be left out when the value is given.
    if (!from.enabled) SetFilesEnabled(model, false, kScopeAllFiles);
}

// An entry names one id, or the first and last of a range, then the handler and the condition for
// the command. ShowColorSettings has no condition, as it changes no file.
const EditorCommand kCommands[] = {
    {kCmdCopiesCustom, kCmdCopiesLast, SetCopies, HasCommandRows},
    {kCmdZoomCustom, AskZoom, HasCommandRows},
    {kCmdZoomFitPage, FitPage, HasCommandRows},
    {kCmdZoom25, kCmdZoom400, SetZoom, HasCommandRows},
    {kCmdFitToSheet, kCmdFitToSheetLast, FitSheet, HasCommandRows},
    {kCmdFitToRoll, kCmdFitToRollLast, FitRoll, HasCommandRows},
    {kCmdMediaBond, kCmdMediaFilm, SetMedia, HasCommandRows},
    {kCmdSelectPenset, SelectPenSet, HasCommandRows},
    {kCmdViewPenset, ViewPenSet, HasPenSet},
    {kCmdNoPenset, [](CPlotListView& view, const CommandCall&) { GivePath<SetFilesPenSet>(view, "None"); },
     HasCommandRows},
    {kCmdPensetFile, kCmdPensetFileLast, SetListed<SetFilesPenSet>, HasCommandRows},
    {kCmdSelectFold, SelectFold, HasCommandRows},
    {kCmdAutomaticFold,
     [](CPlotListView& view, const CommandCall&) { GivePath<SetFilesFoldPreset>(view, "Automatic"); }, HasCommandRows},
    {kCmdNoFold, [](CPlotListView& view, const CommandCall&) { GivePath<SetFilesFoldPreset>(view, "None"); },
     HasCommandRows},
    {kCmdFoldFile, kCmdFoldFileLast, SetListed<SetFilesFoldPreset>, HasCommandRows},
    {kCmdColorMode, kCmdColorMode + 4, SetColorMode, HasCommandRows},
    {kCmdColorSettings, ShowColorSettings},
    {kCmdPlaceCustom, AskPlace, HasCommandRows},
    {kCmdPlaceTopLeft, kCmdPlaceTitleBlock, SetPlace, HasCommandRows},
    {kCmdTurn0, kCmdLandscape180, Turn, HasCommandRows},
    {kCmdPrintPortrait, kCmdPrintLandscape, Turn, HasCommandRows},
    {kCmdPaperSheet, kCmdPaperSheetLast, SetSheet, HasCommandRows},
    {kCmdPaperBest, SetBestPaper, HasCommandRows},
    {kCmdPaperCustom, AskPaper, HasCommandRows},
    {kCmdPaperAsDrawing, SetPaper<SetPaperToImageSize>, HasCommandRows},
    {kCmdPaperRotate, SetPaper<RotatePaper>, HasCommandRows},
    {kCmdMargins, AskEdges, HasCommandRows},
    {kCmdBorders, AskEdges, HasCommandRows},
    {kCmdRowApplyDown, ApplyDown, HasSelection},
    {kCmdRowApplyAll, ApplyAll, HasSelection},
};

}  // namespace

CommandGroup PropertyCommands() { return {kCommands}; }
