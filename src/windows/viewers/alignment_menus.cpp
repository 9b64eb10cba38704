/*
 * Builds the viewer's popup menus from tables of text numbers and commands and opens them at a
 * given point, such as above a status bar pane. Most entries only carry a command number back to
 * OnCommand of the view; the paper size entries call the view's paper functions directly. A menu
 * is made anew for each showing, so its checks and sheet list come from the state at that moment.
 * All ways end in PopUp, which lets the menu delete itself.
 */
#include <QMenu>
#include <QToolBar>

#include "core/sheet_sizes.h"
#include "core/text_ids.h"
#include "core/window_messages.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/status_bar.h"
#include "windows/viewers/alignment_view.h"

namespace {

struct Item {
    int text;  // of the string table; 0: a separator
    int command;
};
const Item kFit[] = {{220, kCmdFitBoth}, {221, kCmdBestFit}};
// The first three command numbers double as the numbers of their texts.
const Item kRotate[] = {{kCmdRotateLeft, kCmdRotateLeft},
                        {kCmdRotateRight, kCmdRotateRight},
                        {kCmdRotatePaper, kCmdRotatePaper},
                        {208, kCmdRotateImageLeft},
                        {209, kCmdRotateImageRight}};
const Item kAlign[] = {{210, kCmdAlignTopLeft},    {211, kCmdAlignTopRight},    {212, kCmdAlignCenter},
                       {213, kCmdAlignBottomLeft}, {214, kCmdAlignBottomRight}, {215, kCmdAlignTop},
                       {216, kCmdAlignBottom},     {217, kCmdAlignLeft},        {218, kCmdAlignRight},
                       {219, kCmdAlignTitleBlock}};
// An empty item has text 0 and becomes a separator. ShowContextMenu relies on the antialiasing
// entry being the first.
const Item kContext[] = {{223, kCmdAntialiased}, {224, kCmdAlignment}, {}, {225, kCmdMarginLeft}, {226, kCmdMarginTop},
                         {227, kCmdMarginRight}, {228, kCmdMarginBottom}, {}, {229, kCmdClearMargins}};
const Item kImageZoom[] = {{kTextCustom, kCmdZoomCustom}, {322, kCmdZoomFitPage}, {}};
// ShowPaneMenu counts the command up along this table, so the zoom commands must be consecutive
// and in this order: 50 is the fourth value and sends kCmdZoom25 + 3.
constexpr int kZooms[] = {25, 33, 35, 50, 100, 200, 300, 400};

void AddCommand(CAlignmentViewerView& view, QMenu& menu, const QString& text, int command) {
    QObject::connect(menu.addAction(text), &QAction::triggered, &view, [&view, command] { view.OnCommand(command); });
}

QMenu* MakeMenu(CAlignmentViewerView& view, std::span<const Item> items) {
    auto* menu = new QMenu(&view);
    for (const Item& item : items) {
        if (item.text == 0) menu->addSeparator();
        else AddCommand(view, *menu, ResText(item.text), item.command);
    }
    return menu;
}

}  // namespace

void CAlignmentViewerView::PopUp(QMenu* menu, const QPoint& position) {
    // popup() returns at once, so the menu has to outlive the caller and go by itself when it
    // closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(position);
}

/// At the mouse when the button isn't there.
QPoint CAlignmentViewerView::BelowButton(int command) const {
    if (const QToolBar* const bar = m_frame.FindCommandBar(CommandBar::Viewer))
        for (QAction* action : bar->actions())
            if (const QWidget* const button = bar->widgetForAction(action);
                button && action->data().toInt() == command && bar->isVisible())
                return button->mapToGlobal(QPoint(0, button->height()));
    return QCursor::pos();
}

void CAlignmentViewerView::ShowToolMenu(int command, const QPoint& position) {
    // The tables differ in length, so the choice needs a common span type. Any command but the
    // first two gets the alignment table.
    const std::span<const Item> items = command == kCmdFitImage ? std::span<const Item>(kFit)
                                        : command == kCmdRotate ? std::span<const Item>(kRotate) : kAlign;
    PopUp(MakeMenu(*this, items), position);
}

void CAlignmentViewerView::ShowContextMenu(const QPoint& position) {
    QMenu* const menu = MakeMenu(*this, kContext);
    QAction* const antialiased = menu->actions().front();
    antialiased->setCheckable(true);
    antialiased->setChecked(m_renderer->Pipeline().antialias);
    for (QAction* action : menu->actions())
        if (action->text() == ResText(224)) {
            QMenu* const anchors = MakeMenu(*this, kAlign);
            // Without the flags setParent would turn the popup into a plain child widget. As a
            // child it is deleted with the context menu.
            anchors->setParent(menu, anchors->windowFlags());
            // The entry only opens the submenu now and must no longer send kCmdAlignment.
            action->disconnect();
            action->setMenu(anchors);
        }
    PopUp(menu, position);
}

void CAlignmentViewerView::ShowPaneMenu(int message, const QRect& pane) {
    if (!Layer()) return;
    QMenu* menu = nullptr;
    if (message == WM_STATUS_PAPERSIZE) {
        menu = new QMenu(this);
        const auto add = [this, menu](const QString& text, auto act) {
            connect(menu->addAction(text), &QAction::triggered, this, act);
        };
        // Copied into the actions, because the layer may be replaced while the menu is open.
        const SheetSize drawing = Layer()->transform->GetImageInches();
        add(ResText(kTextCustom), [this, drawing] { AskPaperSize(drawing); });
        add(ResText(188), [this, drawing] { SetPaperSize(drawing, kJobSheetByDrawing); });
        std::vector<SheetInfoPtr> sheets;
        m_frame.Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
        for (const SheetInfoPtr& sheet : sheets)
            add(QString::fromStdString(sheet->ShortName), [this, sheet] {
                SetPaperSize({sheet->SheetSizeX, sheet->SheetSizeY});
            });
    } else {
        // The sheet zoom has no entries before the fixed steps and a command range of its own.
        const bool image = message == WM_STATUS_ZOOM;
        menu = MakeMenu(*this, image ? std::span<const Item>(kImageZoom) : std::span<const Item>());
        int command = image ? kCmdZoom25 : kCmdPaneTotalZoom25;
        for (const int zoom : kZooms) AddCommand(*this, *menu, QString::number(zoom), command++);
    }
    // The menu isn't shown yet, so its height comes from the size hint. With the pane's top at
    // 1000 and a menu 180 high it opens at 820 and ends at the pane.
    PopUp(menu, m_frame.StatusBar()->mapToGlobal(pane.topLeft()) - QPoint(0, menu->sizeHint().height()));
}
