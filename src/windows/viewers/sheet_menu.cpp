/*
 * Builds the context menu of a sheet from one flat table, and asks for the four sides of margins
 * or borders in a dialog. ShowSheetMenu walks the table once with a stack of open menus and
 * returns while the menu is still on the screen; the chosen command reaches the caller later
 * through run. AskSides, in contrast, blocks until its dialog is closed.
 */
#include "windows/viewers/sheet_menu.h"

#include <QMenu>
#include <vector>

#include "core/settings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/small_dialogs.h"

namespace {

// Texts of the submenu titles. They go to ResText like the command ids, but choosing a title runs
// nothing.
constexpr int kTextCrop = 1080, kTextRotate = 970, kTextAlignment = 968, kTextBorders = 191;

// SubMenu opens a level that lasts until its End; the entries between the two belong to it.
enum class Entry { Command, Separator, SubMenu, End };
struct Item {
    Entry entry;
    int id = 0;  // of the text, and of the command
    bool thumbnailsOnly = false;
};
// The order here is the order on the screen. Each SubMenu needs its own End, or the entries after
// it land one level too deep. No SubMenu or End is marked thumbnailsOnly, so leaving out the
// marked entries can't upset that balance.
const Item kItems[] = {{Entry::Command, kSheetDrag},
                       {Entry::Command, kSheetZoom},
                       {Entry::SubMenu, kTextCrop},
                       {Entry::Command, kSheetCropSet},
                       {Entry::Command, kSheetCropClear},
                       {Entry::End},
                       {Entry::Separator},
                       {Entry::SubMenu, kTextRotate},
                       {Entry::Command, kSheetRotateLeft},
                       {Entry::Command, kSheetRotateRight},
                       {Entry::Command, kSheetRotatePaper},
                       {Entry::Command, kSheetRotateImageLeft},
                       {Entry::Command, kSheetRotateImageRight},
                       {Entry::End},
                       {Entry::SubMenu, kTextAlignment},
                       {Entry::Command, kSheetTopLeft},
                       {Entry::Command, kSheetTop},
                       {Entry::Command, kSheetTopRight},
                       {Entry::Command, kSheetLeft},
                       {Entry::Command, kSheetCenter},
                       {Entry::Command, kSheetRight},
                       {Entry::Command, kSheetBottomLeft},
                       {Entry::Command, kSheetBottom},
                       {Entry::Command, kSheetBottomRight},
                       {Entry::Command, kSheetTitleBlock},
                       {Entry::End},
                       {Entry::Command, kSheetMargins},
                       {Entry::Separator},
                       {Entry::Command, kSheetTrim},
                       {Entry::Command, kSheetTrimScan},
                       {Entry::SubMenu, kTextBorders},
                       {Entry::Command, kSheetBorders},
                       {Entry::Separator},
                       {Entry::Command, kSheetAddRight},
                       {Entry::Command, kSheetAddBottom},
                       {Entry::Command, kSheetAddLeft},
                       {Entry::Command, kSheetAddTop},
                       {Entry::Separator},
                       {Entry::Command, kSheetRemoveRight},
                       {Entry::Command, kSheetRemoveBottom},
                       {Entry::Command, kSheetRemoveLeft},
                       {Entry::Command, kSheetRemoveTop},
                       {Entry::End},
                       {Entry::Command, kThumbnailZoom, true},
                       {Entry::Separator, 0, true},
                       {Entry::Command, kThumbnailSelectAll, true},
                       {Entry::Command, kThumbnailClearAll, true}};

}  // namespace

// The function run is copied into each connection, because the call comes after this function has
// returned. The owner is the context of the connections: once it is destroyed, no command is run
// any more.
void ShowSheetMenu(QWidget* owner, const QPoint& position, bool thumbnails, bool enabled,
                   std::function<void(int command)> run) {
    auto* const menu = new QMenu(owner);
    // The last element is the menu that takes the next entry. The first is the menu itself and
    // must stay, as back() needs an element.
    std::vector<QMenu*> open{menu};
    for (const Item& item : kItems) {
        if (item.thumbnailsOnly && !thumbnails) continue;
        switch (item.entry) {
            case Entry::Separator: open.back()->addSeparator(); break;
            case Entry::SubMenu: open.push_back(open.back()->addMenu(ResText(item.id))); break;
            case Entry::End: open.pop_back(); break;
            case Entry::Command: {
                QAction* const action = open.back()->addAction(ResText(item.id));
                // When the menu is disabled, its submenus still open, but their commands are grey.
                action->setEnabled(enabled || item.id == kThumbnailSelectAll);
                // Later: long work must not begin while the menu still handles its key.
                QObject::connect(
                    action, &QAction::triggered, owner, [run, command = item.id] { run(command); },
                    Qt::QueuedConnection);
            }
        }
    }
    // popup returns at once, so the menu can't be deleted here; it deletes itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(position);
}

// Each command but kSheetMargins gets the dialog for borders. The sheet is used for margins only:
// with borders the dialog keeps its own first values and no page is set, even when a sheet is
// given.
std::optional<SheetRect> AskSides(int command, const CImageCommandState* sheet, QWidget* parent) {
    CMarginsDlg dialog(command == kSheetMargins ? CMarginsDlg::kMargins : CMarginsDlg::kBorders,
                       CSettingsManager().GetUnits() == 1, parent);
    if (sheet && command == kSheetMargins) {
        const SheetMargins& margins = sheet->margins;
        dialog.SetPage(sheet->paperWidth, sheet->paperHeight);
        // A margin that isn't set is shown as 0, and the answer has plain numbers, so a caller
        // can't tell an unset side from one of 0. Designated initializers must follow the order of
        // the fields in PaperMargins, hence bottom first.
        dialog.SetValues({.bottom = margins.bottom.value_or(0),
                          .left = margins.left.value_or(0),
                          .right = margins.right.value_or(0),
                          .top = margins.top.value_or(0)});
    }
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    const PaperMargins sides = dialog.Values();
    // SheetRect is filled by position: left, top, right, bottom. It carries four widths here, not
    // the corners of a rectangle.
    return SheetRect{static_cast<float>(sides.left), static_cast<float>(sides.top), static_cast<float>(sides.right),
                     static_cast<float>(sides.bottom)};
}
