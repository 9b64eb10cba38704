/*
 * Draws the entries of a combo box itself, with DrawEntry() serving both the closed box and,
 * through EntryDelegate, the open list. The check states are item data under kCheckedRole, so they
 * go with their entries. Clicks and Space meant for a check box are caught before the base class
 * would open or close the list, and end in Toggle(), which alone emits ItemChecked. The hit areas
 * repeat the distances of DrawEntry() and must change with them.
 */
#include "windows/controls/combo_box.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QStylePainter>

namespace {
constexpr int kCheckedRole = Qt::UserRole + 100;
constexpr int kBox = 14, kIcon = 16, kGap = 4;

/// Check box, picture and text of one entry, the same in the closed box and in the list.
void DrawEntry(QPainter& painter, const QWidget* widget, QRect place, const QPalette& palette, bool selected,
               bool enabled, bool checkBoxes, const QModelIndex& entry, const QString& text) {
    // Each part drawn below cuts its width off the left: with check box and icon the text begins 2
    // + 18 + 20 = 40 pixels in.
    place.adjust(2, 0, -2, 0);
    if (checkBoxes) {
        QStyleOptionButton box;
        box.initFrom(widget);
        box.rect = QRect(place.left(), place.top() + (place.height() - kBox) / 2, kBox, kBox);
        box.state = entry.data(kCheckedRole).toBool() ? QStyle::State_On : QStyle::State_Off;
        if (enabled) box.state |= QStyle::State_Enabled;
        widget->style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter, widget);
        place.adjust(kBox + kGap, 0, 0, 0);
    }
    if (const QIcon icon = entry.data(Qt::DecorationRole).value<QIcon>(); !icon.isNull()) {
        icon.paint(&painter, QRect(place.left(), place.top() + (place.height() - kIcon) / 2, kIcon, kIcon),
                   Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
        place.adjust(kIcon + kGap, 0, 0, 0);
    }
    // The active colours are used even in an inactive window, to suit the active highlight that
    // paint() fills in.
    painter.setPen(palette.color(enabled ? QPalette::Active : QPalette::Disabled,
                                 selected ? QPalette::HighlightedText : QPalette::Text));
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
}

class EntryDelegate : public QStyledItemDelegate {
public:
    explicit EntryDelegate(CComboBoxBold* box) : QStyledItemDelegate(box), m_box(box) {}
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const bool selected = option.state & QStyle::State_Selected;
        painter->fillRect(option.rect,
                          option.palette.brush(QPalette::Active, selected ? QPalette::Highlight : QPalette::Base));
        DrawEntry(*painter, m_box, option.rect, option.palette, selected, option.state & QStyle::State_Enabled,
                  m_box->CheckBoxMode(), index, index.data().toString());
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const int text = option.fontMetrics.horizontalAdvance(index.data().toString());
        // The icon's place is counted even for an entry without one: 50 pixels of text with a
        // check box need 50 + 18 + 20 + 8 = 96.
        return {text + (m_box->CheckBoxMode() ? kBox + kGap : 0) + kIcon + kGap + 8,
                std::max(option.fontMetrics.height(), kIcon) + 4};
    }

private:
    CComboBoxBold* m_box;
};
}  // namespace

CComboBoxBold::CComboBoxBold(QWidget* parent) : QComboBox(parent) {
    setIconSize({kIcon, kIcon});
    setItemDelegate(new EntryDelegate(this));
    // Keys reach the view and mouse events its viewport, so both are watched. A view set later
    // with setView() would lack these filters.
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
}

void CComboBoxBold::SetCheckBoxMode(bool on) {
    // The states stay stored while the mode is off and show again when it is turned on.
    m_checkBoxes = on;
    updateGeometry();
    update();
}

void CComboBoxBold::SetItemIcon(int item, const QIcon& icon) {
    setItemIcon(item, icon);
    update();
}

void CComboBoxBold::SetItemChecked(int item, bool checked) {
    setItemData(item, checked, kCheckedRole);
    // The closed box may name this entry even when it is not the current one.
    update();
}

bool CComboBoxBold::IsItemChecked(int item) const { return itemData(item, kCheckedRole).toBool(); }

QString CComboBoxBold::ShownText() const {
    QStringList checked;
    for (int i = 0; i < count(); ++i)
        if (m_checkBoxes && IsItemChecked(i)) checked << itemText(i);
    // With A and C checked this gives "A, C", whichever entry is current.
    return checked.isEmpty() ? currentText() : checked.join(", ");
}

void CComboBoxBold::Toggle(int item) {
    SetItemChecked(item, !IsItemChecked(item));
    // Sent only here, so a state set by the program through SetItemChecked() raises no signal.
    emit ItemChecked(item);
}

void CComboBoxBold::paintEvent(QPaintEvent*) {
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    // The style is to draw only frame and arrow; the contents come from DrawEntry().
    option.currentText.clear();
    option.currentIcon = {};
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    const QModelIndex shown = model()->index(currentIndex(), modelColumn(), rootModelIndex());
    // Without a current entry the field stays empty, even if some entries are checked.
    if (!shown.isValid()) return;
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    DrawEntry(painter, this, field, palette(), false, isEnabled(), m_checkBoxes, shown, ShownText());
}

bool CComboBoxBold::ClickOnShownBox(const QMouseEvent& event) {
    if (!m_checkBoxes || event.button() != Qt::LeftButton || currentIndex() < 0) return false;
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const int left = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this).left();
    // Only x counts: with a field that starts at 3 the box is drawn from 5 to 18, and 3 to 21 are
    // hits.
    if (event.pos().x() < left || event.pos().x() > left + 2 + kBox + 2) return false;
    setFocus(Qt::MouseFocusReason);
    Toggle(currentIndex());
    return true;
}

void CComboBoxBold::mousePressEvent(QMouseEvent* event) {
    if (!ClickOnShownBox(*event)) QComboBox::mousePressEvent(event);
}
// Of two quick clicks the second arrives as a double click; it has to toggle as well, not open the
// list.
void CComboBoxBold::mouseDoubleClickEvent(QMouseEvent* event) {
    if (!ClickOnShownBox(*event)) QComboBox::mouseDoubleClickEvent(event);
}

bool CComboBoxBold::eventFilter(QObject* object, QEvent* event) {
    if (!m_checkBoxes) return QComboBox::eventFilter(object, event);
    if (event->type() == QEvent::KeyPress && object == view()) {
        const auto* key = static_cast<QKeyEvent*>(event);
        if (key->key() == Qt::Key_Space) {
            // A held key toggles once; its repeats are swallowed too, so that the list does not
            // act on them.
            if (!key->isAutoRepeat() && view()->currentIndex().isValid()) Toggle(view()->currentIndex().row());
            return true;
        }
    } else if (object == view()->viewport()) {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick) {
            const auto* mouse = static_cast<QMouseEvent*>(event);
            const QModelIndex entry = view()->indexAt(mouse->pos());
            // Hits reach up to x = 20. Each press sets the flag anew, so after a press on the text
            // the release goes to the base class, which picks the entry.
            m_swallowRelease = mouse->button() == Qt::LeftButton && entry.isValid() && mouse->pos().x() <= 2 + kBox + 4;
            if (m_swallowRelease) {
                Toggle(entry.row());
                return true;
            }
        } else if (event->type() == QEvent::MouseButtonRelease && std::exchange(m_swallowRelease, false)) {
            // The list picks an entry and closes on release, so the release after a toggle must
            // not get through.
            return true;
        }
    }
    return QComboBox::eventFilter(object, event);
}
