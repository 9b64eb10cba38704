/*
 * Builds the table in which pens are edited, on top of a model that it creates and shares by
 * reference with its header and its delegate. The delegate makes an editor for the cell, notes the
 * value that it shows and hands it back to the model only when it differs. Colours take another
 * way: edit() catches them and queues a dialog, whose result goes straight to the model. Clicks on
 * the heading and the context menu also act on the model directly. Whoever reads the pens while a
 * cell may be open has to call EndEditing() first.
 */
#include "windows/viewers/pen_set_grid.h"

#include <QColorDialog>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QMetaProperty>
#include <QPainter>
#include <QSpinBox>
#include <QStyledItemDelegate>
#include <algorithm>

#include "drawing/pen_codes.h"
#include "drawing/units.h"
#include "windows/controls/length_edit.h"

namespace {

// Names the dynamic property in which setEditorData() leaves the editor's first value for
// setModelData() to compare with.
constexpr char kShownValue[] = "shownValue";

/// With a check box for all pens.
class PenHeader : public QHeaderView {
public:
    PenHeader(CPenSetModel& pens, QWidget* parent) : QHeaderView(Qt::Horizontal, parent), m_pens(pens) {
        // Without this a header of one's own emits no sectionClicked, on which the check box for
        // all pens and the menu of units depend.
        setSectionsClickable(true);
        setHighlightSections(false);
        setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    }

protected:
    // The box is only painted here, on top of the normal heading. A click anywhere on the section
    // toggles it, through the sectionClicked handler of the table.
    void paintSection(QPainter* painter, const QRect& rect, int section) const override {
        painter->save();
        QHeaderView::paintSection(painter, rect, section);
        painter->restore();
        if (section != CPenSetModel::kPen) return;
        QStyleOptionButton box;
        const int size = style()->pixelMetric(QStyle::PM_IndicatorWidth);
        box.rect = QRect(rect.right() - size - 4, rect.center().y() - size / 2, size, size);
        box.state = QStyle::State_Enabled | (m_pens.AreAllDrawn() ? QStyle::State_On : QStyle::State_Off);
        style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, painter, this);
    }

private:
    CPenSetModel& m_pens;
};

/// The number of a pattern. While it is typed, a larger one becomes the last pattern's, and an empty field 0.
class PatternNumberBox : public QSpinBox {
public:
    using QSpinBox::QSpinBox;

protected:
    // Rewrites the text before the base class judges it. With a maximum of 16, "99" becomes "16";
    // an empty field gives 0 from toInt() and becomes "0". Negative numbers pass min() unchanged
    // and are left to the base class, as is text that is no number. The caret goes to the end,
    // since the rewritten text may be shorter than its old position.
    QValidator::State validate(QString& text, int& position) const override {
        bool isNumber = false;
        const int number = text.toInt(&isNumber);
        if (isNumber || text.isEmpty()) {
            text = QString::number(std::min(number, maximum()));
            position = static_cast<int>(text.size());
        }
        return QSpinBox::validate(text, position);
    }
};

class PenDelegate : public QStyledItemDelegate {
public:
    PenDelegate(CPenSetModel& pens, QObject* parent) : QStyledItemDelegate(parent), m_pens(pens) {}

    // Number and width get spin boxes, columns with choices a list, and the rest the default
    // editor. Cells that the model doesn't flag as editable, pen and colour, don't get here.
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override {
        if (index.column() == CPenSetModel::kGreyIndex) {
            auto* box = new PatternNumberBox(parent);
            box->setRange(0, 16);
            box->setWrapping(true);
            return box;
        }
        if (index.column() == CPenSetModel::kWidth) {
            auto* box = new DecimalEdit(parent);
            // Agrees with the model, which cuts pixel widths to whole numbers and shows other
            // units with four decimals.
            box->setDecimals(m_pens.WidthUnit() == kUnitPixel ? 0 : 4);
            box->setRange(0, 100000);
            box->setSingleStep(FindWidthUnit(m_pens.WidthUnit()).step);
            return box;
        }
        const QStringList choices = CPenSetModel::Choices(index.column());
        if (choices.isEmpty()) return QStyledItemDelegate::createEditor(parent, option, index);
        auto* list = new QComboBox(parent);
        list->addItems(choices);
        // createEditor() is const but emitting commitData is not, hence the cast.
        auto* self = const_cast<PenDelegate*>(this);
        // Writes a choice to the model at once, not only when the list loses the focus. The signal
        // comes from the operator's choice alone, so filling the list in setEditorData() doesn't
        // set it off.
        connect(list, &QComboBox::activated, self, [self, list] { emit self->commitData(list); });
        return list;
    }

    void setEditorData(QWidget* editor, const QModelIndex& index) const override {
        QStyledItemDelegate::setEditorData(editor, index);
        // Read back from the editor and not from the index, so that any rounding by the editor is
        // already in the value compared later.
        editor->setProperty(kShownValue, ValueOf(*editor));
    }

    /// The editor may round: only what was changed in it counts.
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override {
        // Writing an untouched width would do more than round it: the model would also store it in
        // the unit shown at the moment, in place of the pen's own.
        if (const QVariant value = ValueOf(*editor); value != editor->property(kShownValue))
            model->setData(index, value);
    }

    // Colour cells are put together by hand: the style draws background and selection, then come
    // swatch, text and button. The text is taken out of the option first, or the style would draw
    // it under the swatch.
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        if (index.column() != CPenSetModel::kColour) return QStyledItemDelegate::paint(painter, option, index);
        QStyleOptionViewItem cell = option;
        initStyleOption(&cell, index);
        const QString text = std::exchange(cell.text, QString());
        const QStyle& style = *option.widget->style();
        style.drawControl(QStyle::CE_ItemViewItem, &cell, painter, option.widget);
        painter->save();
        // The swatch begins 4 pixels into the cell and is 22 wide, so it ends before the text,
        // which starts at 34.
        const QRect swatch = option.rect.adjusted(4, 3, 0, -4);
        painter->setPen(option.palette.color(QPalette::Dark));
        painter->setBrush(index.data(Qt::EditRole).value<QColor>());
        painter->drawRect(QRect(swatch.topLeft(), QSize(22, swatch.height())));
        const bool selected = option.state & QStyle::State_Selected;
        // Selected text has another colour in a window that isn't active, so the group must match
        // the one the style used for the background.
        const auto group = option.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
        painter->setPen(option.palette.color(group, selected ? QPalette::HighlightedText : QPalette::Text));
        painter->drawText(option.rect.adjusted(34, 0, 0, 0), Qt::AlignVCenter, text);
        painter->restore();
        QStyleOptionButton button;
        button.rect = ButtonPlace(option.rect);
        button.text = "...";
        button.state = QStyle::State_Enabled | QStyle::State_Raised;
        button.palette = option.palette;
        style.drawControl(QStyle::CE_PushButton, &button, painter);
    }

    // Used both for painting and for the hit test in edit(), so the visible button and the place
    // that reacts can't drift apart. For a cell whose right edge is 400 it covers x from 375 to
    // 398.
    static QRect ButtonPlace(const QRect& cell) { return {cell.right() - 25, cell.top() + 1, 24, cell.height() - 3}; }

private:
    // Reads the property that Qt marks as the user's, such as value of a spin box or currentText
    // of a list, so one function serves the different editors.
    static QVariant ValueOf(const QWidget& editor) {
        return editor.property(editor.metaObject()->userProperty().name());
    }

    CPenSetModel& m_pens;
};

}  // namespace

CPenSetBaseCtrl::CPenSetBaseCtrl(QWidget* parent) : QTableView(parent), m_pens(new CPenSetModel(this)) {
    setModel(m_pens);
    setItemDelegate(new PenDelegate(*m_pens, this));
    // Has to come before the column widths are set, because those are kept in the header and would
    // be lost with the old one.
    setHorizontalHeader(new PenHeader(*m_pens, this));
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 10);
    for (int column = 0; column < CPenSetModel::kColumnCount; ++column)
        setColumnWidth(column, CPenSetModel::ColumnWidth(column));
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | EditKeyPressed | AnyKeyPressed);
    setTabKeyNavigation(true);
    connect(this, &QTableView::clicked, this, [this](const QModelIndex& cell) {
        // Number and width open with a single click; the other columns need a double click or a
        // key.
        if (cell.column() == CPenSetModel::kGreyIndex || cell.column() == CPenSetModel::kWidth) edit(cell);
    });
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int section) {
        // If even one pen is not drawn, the click makes all drawn; only when all are does it clear
        // them.
        if (section == CPenSetModel::kPen) m_pens->SetAllDrawn(!m_pens->AreAllDrawn());
        if (section != CPenSetModel::kWidth) return;
        QMenu menu(this);
        AddUnits(menu);
        menu.exec(QCursor::pos());
    });
    horizontalHeader()->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        // A right click on the width heading is passed on as an ordinary one, so both open the
        // same menu.
        if (horizontalHeader()->logicalIndexAt(at) == CPenSetModel::kWidth)
            emit horizontalHeader()->sectionClicked(CPenSetModel::kWidth);
    });
}

/// A choice from the open list ends the editing; with Tab one comes to the closed list, which stays.
void CPenSetBaseCtrl::OpenList(QComboBox& list) {
    // The delegate connected its commit to the same signal earlier, when it created the list, and
    // slots run in the order of connection: the choice is stored before the editor closes.
    connect(&list, &QComboBox::activated, this, [this, &list] { closeEditor(&list, QAbstractItemDelegate::NoHint); });
    // Queued, so that the key or mouse event which opened the editor is finished before the popup
    // appears.
    QMetaObject::invokeMethod(&list, &QComboBox::showPopup, Qt::QueuedConnection);
}

// The base view calls this for keys and double clicks, and for mouse releases too, whatever
// triggers are set. That is how a click on the colour button arrives. Only a double click or the
// edit key drops a list down at once; other ways, such as Tab, leave it closed.
bool CPenSetBaseCtrl::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
    const bool asked = trigger == DoubleClicked || trigger == EditKeyPressed;
    if (index.column() != CPenSetModel::kColour) {
        const bool done = QTableView::edit(index, trigger, event);
        if (auto* list = asked ? qobject_cast<QComboBox*>(indexWidget(index)) : nullptr) OpenList(*list);
        return done;
    }
    const auto* mouse =
        event && event->type() == QEvent::MouseButtonRelease ? static_cast<QMouseEvent*>(event) : nullptr;
    const bool onButton = mouse && PenDelegate::ButtonPlace(visualRect(index)).contains(mouse->position().toPoint());
    if (!onButton && !asked) return false;
    // The modal dialog must not run inside the view's own event handling, so it is queued. The
    // persistent index follows the cell until then, or becomes invalid if the model is reset.
    QMetaObject::invokeMethod(
        this, [this, cell = QPersistentModelIndex(index)] { PickColour(cell); }, Qt::QueuedConnection);
    return true;
}

void CPenSetBaseCtrl::EndEditing() {
    // indexWidget() also finds the open editor of a cell. The commit must come first, since
    // closing alone drops what was typed.
    if (QWidget* editor = indexWidget(currentIndex())) {
        commitData(editor);
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    }
}

void CPenSetBaseCtrl::PickColour(const QModelIndex& cell) {
    const QColor colour = QColorDialog::getColor(cell.data(Qt::EditRole).value<QColor>(), this);
    // A cancelled dialog returns an invalid colour, and the pen keeps its own.
    if (colour.isValid()) m_pens->setData(cell, colour, Qt::EditRole);
}

void CPenSetBaseCtrl::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Enter starts editing like the edit key. Where edit() opens nothing, as in the pen column
    // with its check box, the key goes on to the base class.
    if (enter && state() != EditingState && currentIndex().isValid() && edit(currentIndex(), EditKeyPressed, event))
        return;
    QTableView::keyPressEvent(event);
}

void CPenSetBaseCtrl::AddUnits(QMenu& menu) {
    for (const WidthUnit& unit : WidthUnits()) {
        if (!unit.menu) continue;
        // The action holds a reference to the entry, so the entries of WidthUnits() must outlive
        // the menu.
        QAction* action = menu.addAction(unit.menu, this, [this, &unit] { m_pens->SetWidthUnit(unit.unit); });
        action->setCheckable(true);
        action->setChecked(unit.unit == m_pens->WidthUnit());
    }
}

void CPenSetBaseCtrl::contextMenuEvent(QContextMenuEvent* event) {
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard;
    // With the keyboard the event's position says nothing about a cell, so the current one counts.
    // indexAt() wants viewport coordinates, which differ from those of the table by the header.
    const QModelIndex cell = byKey ? currentIndex() : indexAt(viewport()->mapFromGlobal(event->globalPos()));
    if (!cell.isValid()) return;
    QMenu menu(this);
    // From row 10 this fills rows 11 to 255; from the last row there is nothing below to fill.
    menu.addAction("Apply &Down", this, [=, this] { m_pens->CopyCell(cell, cell.row() + 1); });
    menu.addAction("Apply &All", this, [=, this] { m_pens->CopyCell(cell, 0); });
    if (cell.column() == CPenSetModel::kWidth) {  // the heading has them for the mouse only
        menu.addSeparator();
        AddUnits(menu);
    }
    menu.addSeparator();
    menu.addAction("&Pen Control", this, &CPenSetBaseCtrl::PenControlAsked);
    menu.exec(byKey ? viewport()->mapToGlobal(visualRect(cell).bottomLeft()) : event->globalPos());
}
