/*
 * Paints the free background of the document area, keeps its look in the registry and hands menu
 * commands and dropped files to the callbacks onCommand and onDropped. LoadState, called by the
 * constructor, reads the mode, origin, colour and file name that paintEvent and SaveState use. The
 * picture itself is read on a thread of its own and arrives later; until then paintEvent fills the
 * area with the colour.
 */
#include "windows/frame/mdi_client.h"

#include <QContextMenuEvent>
#include <QFileInfo>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QTabBar>
#include <thread>

#include "core/text_ids.h"
#include "platform/messages.h"
#include "platform/registry.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"

namespace {

constexpr char kKey[] = "Software\\Dravik\\Dravik\\MDIClient";
const QColor kWorkspace("#c3ccd4");

constexpr char kTabSheet[] = R"(
QTabBar { background: #dde3e8; }
QTabBar::tab { background: #dde3e8; color: #3d4853; border: none; border-right: 1px solid #c3ccd4;
    border-top: 2px solid transparent; padding: 4px 8px 5px 8px; min-width: 100px; max-width: 340px; }
QTabBar::tab:hover { background: #e9eef2; }
QTabBar::tab:selected { background: white; color: #1f2933; border-top-color: #1f6fb2; }
QTabBar::close-button { image: url(:/house/icons/close.svg); border-radius: 2px; padding: 3px; }
QTabBar::close-button:hover { background: #c9d6e1; }
)";

/// Stored with red in the lowest byte.
int ToStoredColor(const QColor& color) { return color.red() | color.green() << 8 | color.blue() << 16; }
// Undoes ToStoredColor and ignores the bits above the lowest 24. The workspace colour, red 195,
// green 204 and blue 212, is stored as 195 + 204 * 256 + 212 * 65536 = 13946051.
QColor FromStoredColor(int value) { return QColor(value & 255, value >> 8 & 255, value >> 16 & 255); }

// Addresses that aren't local files are left out, so the list can be empty though something was
// dragged.
QStringList DroppedFiles(const QMimeData* data) {
    QStringList files;
    for (const QUrl& url : data->urls())
        if (url.isLocalFile()) files << url.toLocalFile();
    return files;
}

}  // namespace

// The colour is set before LoadState, which returns early and changes nothing if the key can't be
// opened.
CMDIClient::CMDIClient(QWidget* parent) : QMdiArea(parent), m_color(kWorkspace) {
    LoadState();
    setAcceptDrops(true);
    setDocumentMode(true);
    setTabsClosable(true);
    setTabsMovable(true);
    setActivationOrder(ActivationHistoryOrder);
    ShowTabs();
}

void CMDIClient::ShowTabs() {
    // Must come before findChild, since the tab bar exists only in this mode. As it is made anew,
    // its look has to be set again too.
    setViewMode(TabbedView);
    auto* tabs = findChild<QTabBar*>();  // a new one each time
    tabs->setExpanding(false);
    tabs->setElideMode(Qt::ElideMiddle);
    tabs->setIconSize(QSize(16, 16));
    tabs->setStyleSheet(kTabSheet);
}

void CMDIClient::ShowWindows() {
    setViewMode(SubWindowView);
    // Windows on tabs are maximised; showNormal gives each its own frame and size again.
    for (QMdiSubWindow* window : subWindowList()) window->showNormal();
}

void CMDIClient::LoadState() {
    CRegistryKey key;
    if (!key.SetKey(kKey, false)) return;
    // The number isn't checked. One that DisplayMode doesn't know is painted like kAtOrigin.
    m_mode = key.ReadInt("DisplayMode", kTile);
    m_originX = key.ReadInt("OriginX", 0);
    m_originY = key.ReadInt("OriginY", 0);
    SetBackgroundColor(FromStoredColor(key.ReadInt("BkColor", ToStoredColor(kWorkspace))));
    m_file = QString::fromStdString(key.ReadString("FileName", ""));
    if (m_file.isEmpty()) return;
    // It may lie on a share that doesn't answer. The setting stays, whatever comes of it.
    std::thread([area = QPointer(this), file = m_file] {
        // QImage may be used outside the UI thread, QPixmap may not, so the conversion waits for
        // the posted function.
        const QImage picture(file);
        PostToUi([area, picture] {
            // The area may have been destroyed meanwhile, which empties the QPointer; a file that
            // can't be read gives a null picture.
            if (!area || picture.isNull()) return;
            area->m_picture = QPixmap::fromImage(picture);
            area->viewport()->update();
        });
    }).detach();
}

void CMDIClient::SaveState() const {
    CRegistryKey key;
    if (!key.SetKey(kKey, true)) return;
    key.WriteInt("DisplayMode", m_mode);
    key.WriteInt("BkColor", ToStoredColor(m_color));
    key.WriteString("FileName", m_file.toStdString());
    key.WriteInt("OriginX", m_originX);
    key.WriteInt("OriginY", m_originY);
}

void CMDIClient::SetBackgroundColor(const QColor& color) {
    m_color = color;
    viewport()->update();
}

void CMDIClient::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    const QRect all = viewport()->rect();
    // Tiling and stretching reach over the whole area and need no colour beneath; the other modes
    // fill it first.
    if (!m_picture.isNull() && m_mode == kTile) return painter.drawTiledPixmap(all, m_picture);
    if (!m_picture.isNull() && m_mode == kStretch) return painter.drawPixmap(all, m_picture);
    painter.fillRect(all, m_color);
    if (m_picture.isNull()) return;
    // An area 1000 wide and a picture 300 wide give x = 350. A picture 1200 wide gives -100, so
    // both sides are cut equally.
    const QPoint place = m_mode == kCentre
                             ? QPoint((all.width() - m_picture.width()) / 2, (all.height() - m_picture.height()) / 2)
                             : QPoint(m_originX, m_originY);
    painter.drawPixmap(place, m_picture);
}

void CMDIClient::contextMenuEvent(QContextMenuEvent* event) {
    QMenu menu(this);
    menu.addAction(HouseIcon("open"), ResText(kTextLoadJob))->setData(kCmdNewJob);
    menu.addAction(HouseIcon("add-files"), ResText(kTextAddFiles))->setData(kCmdMenuAddFiles);
    // exec returns null when the menu is dismissed. The chosen action belongs to the menu, so its
    // number is read before the menu goes out of scope.
    const QAction* chosen = menu.exec(event->globalPos());
    if (chosen && onCommand) onCommand(chosen->data().toInt());
}

void CMDIClient::dragEnterEvent(QDragEnterEvent* event) {
    if (!DroppedFiles(event->mimeData()).isEmpty()) event->acceptProposedAction();
}

// Moves follow only an accepted dragEnterEvent, which has already looked for local files.
void CMDIClient::dragMoveEvent(QDragMoveEvent* event) { event->acceptProposedAction(); }

void CMDIClient::dropEvent(QDropEvent* event) {
    event->acceptProposedAction();
    // The sender waits until this returns, and opening may ask questions.
    QMetaObject::invokeMethod(
        this,
        [this, files = DroppedFiles(event->mimeData())] {
            // The names were copied while the event lived, as its data don't outlast it. If the
            // area is destroyed first, Qt discards the call.
            if (onDropped) onDropped(files);
        },
        Qt::QueuedConnection);
}
