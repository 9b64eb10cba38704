/*
 * Shows captions and values in a two-column tree and lets the operator edit the values in place.
 * The model holds the categories and rows; the delegate asks a row for its editor and later for
 * the edited value, which it hands to the model's setData. Values set by code take another path:
 * SetValue stores them and tells the model. Add gives a row its grid pointer, and until then the
 * row's setters just store.
 */
#include "windows/controls/property_grid.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QVBoxLayout>
#include <functional>

#include "windows/controls/property_grid_model.h"

void PropertyItem::SetValue(const QString& value) {
    m_value = value;
    if (m_grid) m_grid->m_model->Changed(this);
}

void PropertyItem::SetReadOnly(bool readOnly) {
    m_readOnly = readOnly;
    if (m_grid) m_grid->m_model->Changed(this);
}

void PropertyItem::ChangeByOperator(const QString& value) {
    // Takes the same way into the model as a value from an editor. The row must already be in a
    // grid, since m_grid isn't tested here.
    m_grid->m_model->setData(m_grid->m_model->IndexOf(this, 1), value, Qt::EditRole);
}

QWidget* PropertyItem::CreateEditor(QWidget* parent) {
    auto* edit = new QLineEdit(m_value, parent);
    edit->setFrame(false);
    if (m_secret) edit->setEchoMode(QLineEdit::Password);
    edit->selectAll();
    return edit;
}

QString PropertyItem::EditedValue(QWidget* editor) const {
    const auto* edit = qobject_cast<QLineEdit*>(editor);
    // A line edit counts as modified once the operator has typed, not through its initial text.
    // Any other kind of editor yields the stored value, so a row that overrides CreateEditor with
    // one must override this too.
    return edit && edit->isModified() ? edit->text() : m_value;
}

QWidget* PropertyItemList::CreateEditor(QWidget* parent) {
    auto* box = new QComboBox(parent);
    box->setFrame(false);
    box->addItems(m_choices);
    box->setEditable(m_freeTyping);
    box->setCurrentIndex(int(m_choices.indexOf(Value())));
    if (m_freeTyping) {
        // NoInsert keeps Enter from adding typed text to the list, and without a completer typing
        // isn't completed to one of the choices. The text is set after the index, because choosing
        // an index replaces it; that way a value outside the list is shown too.
        box->setInsertPolicy(QComboBox::NoInsert);
        box->setCompleter(nullptr);
        box->setEditText(Value());
    }
    return box;
}

QString PropertyItemList::EditedValue(QWidget* editor) const {
    const auto* box = qobject_cast<QComboBox*>(editor);
    // A stored value that isn't offered shows as no choice; it stays unless another one is taken.
    return !box || (!m_freeTyping && box->currentIndex() < 0) ? Value() : box->currentText();
}

/// Paints the lines between rows and opens each row's own editor.
class PropertyGridDelegate : public QStyledItemDelegate {
public:
    explicit PropertyGridDelegate(PropertyGrid* grid) : QStyledItemDelegate(grid), m_grid(grid) {}

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override {
        return {60, option.fontMetrics.height() + 7};
    }
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        painter->save();
        painter->setPen(option.palette.color(QPalette::Midlight));
        painter->drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
        if (index.column() == 1) painter->drawLine(option.rect.topLeft(), option.rect.bottomLeft());
        painter->restore();
    }
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
        PropertyItem* item = m_grid->m_model->ItemAt(index);
        QWidget* editor = item ? item->CreateEditor(parent) : nullptr;
        // Nothing opens where the index has no row, or where the row's CreateEditor returns null.
        if (!editor) return nullptr;
        // Without a background of its own the editor would let the painted value show through.
        editor->setAutoFillBackground(true);
        // The text stays where it was.
        if (auto* line = qobject_cast<QLineEdit*>(editor->focusProxy() ? editor->focusProxy() : editor))
            line->setTextMargins(3, 0, 0, 0);
        // What is chosen from a list holds at once.
        if (auto* box = qobject_cast<QComboBox*>(editor))
            connect(box, &QComboBox::activated, this, [this, box] {
                // This method is const and so is the captured pointer, but a signal can't be
                // emitted through a const object.
                auto* self = const_cast<PropertyGridDelegate*>(this);
                // Makes the view call setModelData while the editor stays open. Otherwise the
                // choice would wait until the editor closes or loses the focus.
                emit self->commitData(box);
            });
        return editor;
    }
    // Empty on purpose: CreateEditor has filled the editor from the row. The base version would
    // fill it from the model, and again whenever the row's data changes while the editor is open.
    void setEditorData(QWidget*, const QModelIndex&) const override {}
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override {
        if (const PropertyItem* item = m_grid->m_model->ItemAt(index))
            model->setData(index, item->EditedValue(editor), Qt::EditRole);
    }
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex&) const override {
        // One pixel stays free at the left and at the bottom, where paint draws the lines.
        editor->setGeometry(option.rect.adjusted(1, 0, 0, -1));
    }

private:
    PropertyGrid* m_grid;
};

namespace {
class PropertyGridView : public QTreeView {
public:
    PropertyGridView(QWidget* parent, std::function<void()> resized)
        : QTreeView(parent), m_resized(std::move(resized)) {}

protected:
    void resizeEvent(QResizeEvent* event) override {
        QTreeView::resizeEvent(event);
        // The owner sets the divider again here, so the captions keep their share of the new
        // width.
        m_resized();
    }
    /// The value is edited, whichever half of the row has the focus.
    void keyPressEvent(QKeyEvent* event) override {
        const QModelIndex value = currentIndex().siblingAtColumn(1);
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if ((value.flags() & Qt::ItemIsEditable) && state() != EditingState) {
            // The edit triggers act on the current index. With the focus on the caption, a typed
            // character would not reach the value's editor unless the focus moves first.
            if (currentIndex() != value) setCurrentIndex(value);
            if (enter) return edit(value);
        }
        // Enter in a row that can't be edited comes here as well; the base class leaves it
        // unhandled and it goes up to PropertyGrid::keyPressEvent.
        QTreeView::keyPressEvent(event);
    }
    void mousePressEvent(QMouseEvent* event) override {
        QTreeView::mousePressEvent(event);
        const QModelIndex at = indexAt(event->pos());
        // A click on a category toggles it. The space left of the indentation belongs to the
        // arrow, which the base class handles; toggling there too would undo its work. With an
        // indentation of 14, a click at x = 5 is left to the base class and one at x = 14 toggles
        // here.
        if (event->button() == Qt::LeftButton && at.isValid() && !at.parent().isValid() && model()->hasChildren(at))
            if (event->pos().x() >= indentation())
                setExpanded(at.siblingAtColumn(0), !isExpanded(at.siblingAtColumn(0)));
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        QTreeView::mouseReleaseEvent(event);
        const QModelIndex at = indexAt(event->pos());
        // A click on a caption just selects the row; one on the value also opens its editor. The
        // state is tested so that an editor already open isn't asked for again.
        if (event->button() == Qt::LeftButton && at.column() == 1 && at == currentIndex() &&
            (at.flags() & Qt::ItemIsEditable) && state() != EditingState)
            edit(at);
    }

private:
    const std::function<void()> m_resized;
};
}  // namespace

PropertyGrid::PropertyGrid(QWidget* parent)
    : QWidget(parent),
      m_model(new PropertyGridModel(this)),
      m_view(new PropertyGridView(this, [this] { SetDivider(m_divider); })),
      m_description(new QLabel(this)) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_view, 1);
    layout->addWidget(m_description);
    setFocusProxy(m_view);

    m_description->setWordWrap(true);
    m_description->setMargin(5);
    m_description->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    m_description->setMinimumHeight(3 * fontMetrics().height());
    m_description->hide();

    m_view->setModel(m_model);
    m_view->setItemDelegate(new PropertyGridDelegate(this));
    m_view->setUniformRowHeights(true);
    m_view->setAllColumnsShowFocus(true);
    m_view->setIndentation(14);
    // Clicks are missing from the triggers because the view's mouseReleaseEvent opens the editor
    // itself.
    m_view->setEditTriggers(QAbstractItemView::AnyKeyPressed | QAbstractItemView::EditKeyPressed);
    m_view->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_view->setContextMenuPolicy(Qt::CustomContextMenu);
    m_view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // mousePressEvent already toggles on a single click, and a second mechanism would work against
    // it.
    m_view->setExpandsOnDoubleClick(false);
    m_view->header()->hide();
    m_view->header()->setStretchLastSection(true);
    connect(m_view, &QTreeView::customContextMenuRequested, this, [this](const QPoint& point) {
        PropertyItem* item = m_model->ItemAt(m_view->indexAt(point));
        if (!item) return;
        // Selected before the signal goes out, so a menu opened by the receiver belongs to the
        // highlighted row.
        SelectItem(item);
        emit RightClicked(item, m_view->viewport()->mapToGlobal(point));
    });
    connect(m_view, &QTreeView::expanded, this, [this](const QModelIndex& index) {
        // Rows that expand are the categories, in the model's order, so the row number serves as
        // the index. The state is kept there because a view forgets it when its model is reset;
        // ApplyExpansion restores it.
        m_model->Categories()[size_t(index.row())].expanded = true;
    });
    connect(m_view, &QTreeView::collapsed, this, [this](const QModelIndex& index) {
        m_model->Categories()[size_t(index.row())].expanded = false;
    });
    connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this] { ShowSelectedDescription(); });
}

PropertyGrid::~PropertyGrid() {
    // The view lets go of its editors before the rows end.
    m_view->setModel(nullptr);
}

void PropertyGrid::Clear() {
    m_model->Clear();
    m_description->clear();
}

int PropertyGrid::AddCategory(const QString& caption, bool expanded) { return m_model->AddCategory(caption, expanded); }

void PropertyGrid::Add(int category, std::unique_ptr<PropertyItem> item) {
    item->m_grid = this;
    m_model->Add(category, std::move(item));
    // The number must come from AddCategory, as it is used as an index without a check.
    const auto& filled = m_model->Categories()[size_t(category)];
    // With three rows added to an expanded category, the view is brought up to date once, at the
    // first, and not three times.
    if (filled.items.size() == 1 && filled.expanded) ApplyExpansion();
}

void PropertyGrid::ApplyExpansion() {
    // The loop takes top-level row c for category c, which doesn't hold in alphabetical order:
    // ordinary rows would be spanned and lose their value column.
    if (GetSortOrder() == SortOrder::Alphabetical) return;
    for (size_t c = 0; c < m_model->Categories().size(); ++c) {
        const QModelIndex index = m_model->index(int(c), 0);
        m_view->setFirstColumnSpanned(int(c), {}, true);
        m_view->setExpanded(index, m_model->Categories()[c].expanded);
    }
}

PropertyItem* PropertyGrid::FindItem(const QString& caption) const {
    for (const auto& category : m_model->Categories())
        for (const auto& item : category.items)
            if (item->Caption() == caption) return item.get();
    return nullptr;
}

std::vector<PropertyItem*> PropertyGrid::Items() const {
    std::vector<PropertyItem*> items;
    for (const auto& category : m_model->Categories())
        for (const auto& item : category.items) items.push_back(item.get());
    return items;
}

void PropertyGrid::SetSortOrder(SortOrder order) {
    // Sorting gives the rows other indexes, so the selection is remembered as a row and looked up
    // again at the end.
    PropertyItem* selected = SelectedItem();
    m_model->SetOrder(order);
    m_view->setRootIsDecorated(order == SortOrder::Categorized);
    ApplyExpansion();
    if (selected) SelectItem(selected);
}

PropertyGrid::SortOrder PropertyGrid::GetSortOrder() const { return m_model->Order(); }
PropertyItem* PropertyGrid::SelectedItem() const { return m_model->ItemAt(m_view->currentIndex()); }

void PropertyGrid::SelectItem(PropertyItem* item) {
    const QModelIndex index = m_model->IndexOf(item, 1);
    // A null or unknown row is expected to have no valid index; the selection then stays as it
    // was.
    if (!index.isValid()) return;
    m_view->setCurrentIndex(index);
    m_view->scrollTo(index);
}

void PropertyGrid::EditItem(PropertyItem* item) {
    SelectItem(item);
    const QModelIndex index = m_model->IndexOf(item, 1);
    // An editor that is already open just gets the focus, which keeps what was typed into it.
    if (QWidget* open = m_view->indexWidget(index)) return open->setFocus();
    if (index.isValid() && (index.flags() & Qt::ItemIsEditable)) m_view->edit(index);
}

void PropertyGrid::ShowDescription(bool show) {
    m_description->setVisible(show);
    ShowSelectedDescription();
}

void PropertyGrid::ShowSelectedDescription() {
    const PropertyItem* item = SelectedItem();
    // The text is read when the selection changes or ShowDescription is called; SetDescription on
    // the selected row doesn't update the label by itself.
    m_description->setText(item ? item->Description() : QString());
}

void PropertyGrid::SetDivider(int percent) {
    // The limits keep both columns visible. At 45 per cent of 400 pixels the captions get 180, and
    // the stretched last column takes the other 220.
    m_divider = qBound(5, percent, 95);
    m_view->header()->resizeSection(0, m_view->viewport()->width() * m_divider / 100);
}

QTreeView* PropertyGrid::View() const { return m_view; }

void PropertyGrid::keyPressEvent(QKeyEvent* event) {
    // The base class ignores a key and thereby passes it to the parent. Enter stays accepted and
    // stops here, or a surrounding dialog would press its default button.
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) QWidget::keyPressEvent(event);
}
