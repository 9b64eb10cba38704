#include "windows/controls/house_style.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFontDatabase>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QProxyStyle>
#include <QPushButton>
#include <QSplitter>
#include <QStyleFactory>
#include <QStyleOption>
#include <QToolTip>
#include <QTreeView>

namespace {
/// The toolkit's own file dialog begins with its sizes and dates cut.
void ShowWholeDetails(QFileDialog& dialog) {
    const auto* files = dialog.findChild<QTreeView*>("treeView");
    if (!files) return;  // it is the desktop's
    int column = 1;
    for (const char* widest : {"1,023.99 KiB", "plt File type", "25 Dec 2026 00:00:00"})
        files->header()->resizeSection(column++, files->fontMetrics().horizontalAdvance(widest) + 24);
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    dialog.resize(dialog.size().expandedTo({800, 460}));
    if (auto* places = dialog.findChild<QSplitter*>("splitter")) places->setSizes({130, 670});
}

/// Labels, message boxes and tool tips would take what looks like HTML for it, and so load any file that the name of a
/// drawing or a field of a job names. HTML of ours says that it is some.
void ShowAsText(QWidget& widget) {
    auto* label = qobject_cast<QLabel*>(&widget);
    if (label && label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
}

/// OK and Cancel have Enter and Escape. Some desktops give them letters, which the controls beside them have already.
void TakeLetterAway(QPushButton& button) {
    const auto* box = qobject_cast<QDialogButtonBox*>(button.parentWidget());
    if (box && (&button == box->button(QDialogButtonBox::Ok) || &button == box->button(QDialogButtonBox::Cancel)))
        button.setText(button.text().remove('&'));
}

/// Dense where lists and forms are read, with small icons and short menus.
class HouseStyle : public QProxyStyle {
public:
    HouseStyle() : QProxyStyle(QStyleFactory::create("Fusion")) {}

    using QProxyStyle::polish;
    void polish(QWidget* widget) override {
        QProxyStyle::polish(widget);
        ShowAsText(*widget);
        if (auto* button = qobject_cast<QPushButton*>(widget)) {
            widget->installEventFilter(this);
            TakeLetterAway(*button);
        }
        // Its lists are made later.
        if (auto* dialog = qobject_cast<QFileDialog*>(widget))
            QMetaObject::invokeMethod(dialog, [dialog] { ShowWholeDetails(*dialog); }, Qt::QueuedConnection);
    }
    /// Enter presses the button that has the focus, also one that never becomes the window's default.
    bool eventFilter(QObject* object, QEvent* event) override {
        auto* button = event->type() == QEvent::KeyPress ? qobject_cast<QPushButton*>(object) : nullptr;
        const int key = button ? static_cast<QKeyEvent*>(event)->key() : 0;
        if ((key != Qt::Key_Return && key != Qt::Key_Enter) || button->autoDefault())
            return QProxyStyle::eventFilter(object, event);
        button->click();
        return true;
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        switch (metric) {
            case PM_SmallIconSize:
            case PM_ButtonIconSize:
            case PM_ListViewIconSize:
            case PM_TabBarIconSize: return 16;
            case PM_ToolBarIconSize: return 24;
            case PM_ToolBarItemSpacing: return 1;
            case PM_ToolBarItemMargin: return 2;
            case PM_ToolBarExtensionExtent: return 18;
            case PM_DockWidgetTitleMargin: return 3;
            case PM_FocusFrameHMargin: return 5;  // beside the texts of lists, as in their headers
            case PM_LayoutLeftMargin:
            case PM_LayoutRightMargin:
            case PM_LayoutTopMargin:
            case PM_LayoutBottomMargin: return 8;
            case PM_LayoutHorizontalSpacing:
            case PM_LayoutVerticalSpacing: return 6;
            case PM_DockWidgetSeparatorExtent:
            case PM_SplitterWidth: return 5;
            case PM_ScrollBarExtent: return 14;
            default: return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override {
        const QSize whole = QProxyStyle::sizeFromContents(type, option, size, widget);
        return type == CT_PushButton ? whole + QSize(12, 0) : whole;  // long texts keep off the edge
    }
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override {
        switch (hint) {
            case SH_EtchDisabledText:
            case SH_DialogButtonBox_ButtonsHaveIcons: return 0;
            case SH_ItemView_ShowDecorationSelected: return 1;
            default: return QProxyStyle::styleHint(hint, option, widget, data);
        }
    }
};

QPalette HousePalette() {
    const QColor window("#eef1f4"), text("#1f2933"), accent("#1f6fb2"), faded("#93a0ab");
    QPalette palette(window);
    palette.setColor(QPalette::Window, window);
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::Base, Qt::white);
    palette.setColor(QPalette::AlternateBase, QColor("#f5f7f9"));
    palette.setColor(QPalette::Text, text);
    palette.setColor(QPalette::Button, QColor("#f3f5f7"));
    palette.setColor(QPalette::ButtonText, text);
    palette.setColor(QPalette::Light, Qt::white);
    palette.setColor(QPalette::Midlight, QColor("#e3e8ec"));
    palette.setColor(QPalette::Mid, QColor("#b7c1ca"));
    palette.setColor(QPalette::Dark, QColor("#8d99a5"));
    palette.setColor(QPalette::Shadow, QColor("#5a6672"));
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, accent);
    palette.setColor(QPalette::LinkVisited, QColor("#5b4b8a"));
    palette.setColor(QPalette::ToolTipBase, QColor("#fffbe6"));
    palette.setColor(QPalette::ToolTipText, text);
    palette.setColor(QPalette::PlaceholderText, faded);
    // A list without the keyboard keeps its selection visible, in a quieter colour.
    palette.setColor(QPalette::Inactive, QPalette::Highlight, QColor("#c9dcec"));
    palette.setColor(QPalette::Inactive, QPalette::HighlightedText, text);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, faded);
    palette.setColor(QPalette::Disabled, QPalette::Base, QColor("#f3f5f7"));
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor("#d5dbe0"));
    palette.setColor(QPalette::Disabled, QPalette::HighlightedText, faded);
    return palette;
}

/// The chosen entry shows as the buttons below the pointer do: the icons, made for light ground, stay readable.
QPalette MenuPalette() {
    QPalette palette = HousePalette();
    palette.setColor(QPalette::Highlight, QColor("#cfe1f1"));
    palette.setColor(QPalette::HighlightedText, palette.color(QPalette::Text));
    return palette;
}

const char kSheet[] = R"(
QToolTip { border: 1px solid #c8bf94; padding: 2px; }
QHeaderView::section { background: #e6ebef; color: #3d4853; border: none; border-right: 1px solid #cbd3da;
    border-bottom: 1px solid #b7c1ca; padding: 3px 6px; }
QHeaderView::section:hover { background: #dbe4ec; }
#qt_calendar_navigationbar { background: #e6ebef; }
#qt_calendar_navigationbar QToolButton { color: #1f2933; font-weight: bold; padding: 2px; }
#qt_calendar_prevmonth { qproperty-icon: url(:/house/icons/left.svg); }
#qt_calendar_nextmonth { qproperty-icon: url(:/house/icons/right.svg); }
QStatusBar::item { border: none; }
QMainWindow::separator { background: #dde3e8; width: 4px; height: 4px; }
QMainWindow::separator:hover { background: #9dbdd8; }
)";
}  // namespace

void ApplyHouseStyle(QApplication& application) {
    // Calendars speak the language of the windows.
    if (QLocale().language() != QLocale::Chinese) QLocale::setDefault({QLocale::English, QLocale::UnitedStates});
    application.setStyle(new HouseStyle);
    application.setPalette(HousePalette());
    for (const char* menu : {"QMenu", "QMenuBar"}) QApplication::setPalette(MenuPalette(), menu);
    QFont font = application.font();
    const QStringList installed = QFontDatabase::families();
    for (const char* family : {"Noto Sans", "Open Sans", "Liberation Sans", "DejaVu Sans"})
        if (installed.contains(family)) {
            font.setFamily(family);
            break;
        }
    font.setPointSizeF(std::max(font.pointSizeF(), 9.5));  // larger where the desktop's is
    application.setFont(font);
    QToolTip::setFont(font);
    application.setStyleSheet(kSheet);
}
