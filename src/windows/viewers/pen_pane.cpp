/*
 * Shows the pens of a drawing or a picture of a file, and lets the operator edit, replace or save
 * the pen set. SetPenSet hands in pointers to the viewer's sets, and edits go straight into the
 * set behind them. Options and confirmed dialogs end in Refresh, which updates the pane and tells
 * the document, while SelectPenSet puts a new set into the image source. The counter m_shown rises
 * with new content, so that a dialog or picture that finishes late is recognised and dropped.
 */
#include "windows/viewers/pen_pane.h"

#include <QMenu>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>
#include <cstring>

#include "core/operator.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "records/job_records.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/viewers/alignment_view.h"
#include "windows/viewers/image_viewer_window.h"
#include "windows/viewers/pen_bar.h"
#include "windows/viewers/pen_info_sheet.h"
#include "windows/viewers/pen_set_files.h"
#include "windows/viewers/thumbnail_view.h"

namespace {

constexpr int kTextPenControl = 362, kTextSaved = 501, kTextPenControls = 32936, kTextSelect = 32934,
              kTextSave = 32885;
constexpr int kPictureReady = 1;  // payload: the picture; wParam: for which m_shown

struct OptionText {
    int text;
    PenSetOption option;
};
// The constructor makes one action per entry in this order, and ShowPens pairs the two by index.
constexpr OptionText kOptions[] = {
    {32875, kWidthFromDrawing}, {32876, kColourFromDrawing}, {32877, kLineTypeFromDrawing}, {32909, kCapsFromDrawing},
    {32878, kFillFromDrawing},  {32884, kMergeFromDrawing},  {32879, kShadedHalftone}};

/// As large as it fits; null when there is no picture in the file.
QImage ReadPicture(const std::string& path, QSize room) {
    const auto source = CImageSourceFactory::CreateImageSource(path, kFilePicture);
    if (!source || !source->Load()) return {};
    const IntSize size = source->GetImageSize();
    // An image of 2000 x 1000 in a room of 400 x 400 becomes 400 x 200. One of 10000 x 10 would
    // get the height 0, which expandedTo raises to 1.
    const QSize fitted = QSize(size.cx, size.cy).scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1});
    // The resolution shrinks with the width, so the paper size stays: 300 dpi at 2000 pixels
    // becomes 60 dpi at 400.
    const double dpi = source->GetResolution().x * fitted.width() / size.cx;
    const auto drawn =
        source->Render({.colour = true, .antialias = true},
                       {{fitted.width(), fitted.height()}, dpi, {0, 0, fitted.width(), fitted.height()}});
    if (!drawn) return {};
    const DeviceBitmap& bits = *drawn.Value();
    QImage image(bits.Width(), bits.Height(), QImage::Format_RGB32);
    for (int y = 0; y < bits.Height(); ++y)
        for (int x = 0; x < bits.Width(); ++x) {
            const ColorRef colour = bits.ColorOf(bits.GetPixelValue(x, y));
            image.setPixel(x, y, qRgb(RedOf(colour), GreenOf(colour), BlueOf(colour)));
        }
    return image;
}

}  // namespace

CPensetPane::CPensetPane(IMainFrame& frame)
    : m_frame(frame), m_bar(new CPensetBar), m_receiver([this](WindowMessage& message) {
          // A picture asked for under an earlier count is dropped, as something else has been
          // shown since.
          const auto* picture = message.Value<QImage>();
          if (picture && message.wParam == m_shown) m_bar->ShowPicture(*picture);
          return 0;
      }) {
    auto* menu = new QMenu(this);
    for (const OptionText& option : kOptions) {
        QAction* action = menu->addAction(ResText(option.text));
        action->setCheckable(true);
        // The signal triggered comes from the operator, not from setChecked, so ShowPens can set
        // the ticks without getting back here.
        connect(action, &QAction::triggered, this, [this, option](bool on) {
            uint32_t& flags = m_penSet->defaultPen.flags;
            // Changes the one bit of this option and keeps the others.
            flags = on ? flags | option.option : flags & ~uint32_t{option.option};
            Refresh();
        });
        m_options << action;
    }
    menu->addSeparator();
    menu->addAction(ResText(kTextPenControls), this, [this] { EditPen(0); });

    auto* toolbar = new QToolBar;
    toolbar->setIconSize({16, 16});
    m_control = toolbar->addAction(HouseIcon("pen"), ResText(kTextPenControl));
    m_control->setMenu(menu);
    auto* control = qobject_cast<QToolButton*>(toolbar->widgetForAction(m_control));
    control->setPopupMode(QToolButton::InstantPopup);
    control->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    toolbar->addSeparator();
    m_select = toolbar->addAction(HouseIcon("open"), ResText(kTextSelect), this, &CPensetPane::SelectPenSet);
    m_save = toolbar->addAction(HouseIcon("save"), ResText(kTextSave), this, &CPensetPane::Save);
    m_autoRefresh = toolbar->addAction(HouseIcon("refresh"), "Auto Refresh");
    m_autoRefresh->setCheckable(true);
    m_autoRefresh->setChecked(true);
    // The buttons can be reached with the Tab key, but a click does not take the focus.
    for (QAction* action : toolbar->actions())
        if (QWidget* button = toolbar->widgetForAction(action)) button->setFocusPolicy(Qt::TabFocus);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(toolbar);
    layout->addWidget(m_bar, 1);
    m_bar->onPenClicked = [this](int pen) { EditPen(pen); };
    ShowPens();
}

// Counts up even when the same pointers come again. A null penSet disables the actions that need a
// set.
void CPensetPane::SetPenSet(_tagStructPenSet* penSet, const _tagStructPenSet* drawingPens, const std::string&) {
    ++m_shown;
    m_penSet = penSet;
    m_drawingPens = drawingPens;
    ShowPens();
}

void CPensetPane::ShowPens() {
    for (qsizetype i = 0; i < m_options.size(); ++i)
        m_options[i]->setChecked(m_penSet && m_penSet->FromDrawing(kOptions[i].option));
    for (QAction* action : {m_control, m_select, m_save}) action->setEnabled(m_penSet != nullptr);
    m_bar->ShowPens(m_penSet, m_drawingPens);
}

void CPensetPane::LoadPenSetFile(const std::string& path) {
    // The captures are evaluated here, before the job starts, so the job itself touches neither
    // the bar nor the counter. The picture comes back as a message that carries the count, and the
    // room is two pixels smaller than the viewport each way.
    BusyWork::Start(
        [path, pane = m_receiver.Handle(), room = m_bar->viewport()->size() - QSize(2, 2), shown = ++m_shown] {
            PostMessage(pane, WindowMessage::With(kPictureReady, ReadPicture(path, room), shown));
        });
}

CAlignmentViewerDoc* CPensetPane::Document() const {
    IDocumentView* const active = m_frame.Documents().ActiveView();
    CAlignmentViewerDoc* document = nullptr;
    // A thumbnail view counts through the viewer it belongs to, if it has one.
    if (auto* const viewer = dynamic_cast<CAlignmentViewerView*>(active)) document = &viewer->Document();
    else if (auto* const thumbnails = dynamic_cast<CThumbViewView*>(active); thumbnails && thumbnails->Viewer())
        document = &thumbnails->Viewer()->Document();
    // Callers rely on this check and use Layer() without one of their own.
    return document && document->Layer() ? document : nullptr;
}

void CPensetPane::Refresh() {
    ShowPens();
    CAlignmentViewerDoc* const document = Document();
    // The viewer in front may show another drawing than the pane. The addresses tell whether its
    // source holds the very set that was edited; if not, it is neither marked nor redrawn.
    if (!document || &document->Layer()->source->m_penSet != m_penSet) return;
    document->Layer()->source->m_pensEdited = true;
    document->OnPensChanged(m_autoRefresh->isChecked());
}

void CPensetPane::EditPen(int pen) {
    if (!m_penSet) return;
    const int shown = m_shown;
    // The dialog works on a copy, so cancelling leaves the set as it was. While it is open,
    // SetPenSet may replace m_penSet; the count is therefore compared before the pointer is used
    // again.
    _tagStructPenSet edited = *m_penSet;
    if (CPenInfoSheet(edited, pen, this).exec() != QDialog::Accepted || shown != m_shown) return;
    // Without a difference there is no Refresh, so the pens don't count as edited.
    if (std::memcmp(&edited, m_penSet, sizeof edited) == 0) return;
    *m_penSet = edited;
    Refresh();
}

void CPensetPane::SelectPenSet() {
    const std::string path = Document() ? ChoosePenSet(this) : std::string();
    // Read into a local record first: when reading fails, the drawing keeps its set.
    _tagStructPenSet penSet;
    SharedFile file;
    file.Remember(path);
    if (path.empty() || !ReadPenSet(path, penSet)) return;
    // Asked again, because another viewer may have come to the front during the dialog.
    CAlignmentViewerDoc* const document = Document();
    if (!document) return;
    CImageSource& source = *document->Layer()->source;
    source.m_penSet = penSet;
    source.m_strPenSetPath = path;
    source.m_penFile = file;
    source.m_pensEdited = false;
    if (source.IsLoaded()) document->Layer()->failure.clear();  // the old one may have been the reason
    document->ApplySettings();
    document->UpdatePenPane();
    // A newly chosen set passes true whatever Auto Refresh says; an edit passes the state of that
    // button.
    document->OnPensChanged(true);
}

void CPensetPane::Save() {
    CAlignmentViewerDoc* const document = Document();
    // The message appears only when SavePens reports success.
    if (document && document->SavePens(document->Layer()->source))
        AskOperator(kBoxOk | kBoxInformation, LoadResString(kTextSaved));
}
