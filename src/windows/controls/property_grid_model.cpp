/*
 * Presents the rows of a property grid to Qt's views in one of two shapes: categories with their
 * items below them, or one flat list sorted by caption. The categories own the items in both
 * shapes; the flat list borrows pointers to them and is filled while the alphabetical order is on.
 * Most methods ask Flat() first, since the same row number means a category in one shape and an
 * item in the other. An edit arrives in setData, goes into the item and is then announced by the
 * grid's ValueChanged signal.
 */
#include "windows/controls/property_grid_model.h"

#include <QFont>
#include <QPalette>
#include <algorithm>

void PropertyGridModel::Clear() {
    // The rows go after the views have forgotten them.
    std::vector<Category> old;
    beginResetModel();
    std::swap(old, m_categories);
    // These pointers would dangle once old is destroyed at the end of the function.
    m_flat.clear();
    endResetModel();
}

int PropertyGridModel::AddCategory(const QString& caption, bool expanded) {
    const int at = int(m_categories.size());
    // Categories are no rows of the flat list, so there the views are told nothing.
    if (!Flat()) beginInsertRows({}, at, at);
    m_categories.push_back({caption, expanded, {}});
    if (!Flat()) endInsertRows();
    return at;
}

void PropertyGridModel::Add(int category, std::unique_ptr<PropertyItem> item) {
    // An unknown category number throws here, before the views have been told of a new row.
    auto& items = m_categories.at(size_t(category)).items;
    if (Flat()) {
        // The search ignores case and stops behind equal captions: with Alpha, beta, beta, Gamma a
        // new "Beta" goes to row 3.
        const auto place = std::ranges::upper_bound(m_flat, item->Caption(), [](const QString& a, const QString& b) {
            return a.compare(b, Qt::CaseInsensitive) < 0;
        }, &PropertyItem::Caption);
        const int at = int(place - m_flat.begin());
        beginInsertRows({}, at, at);
        m_flat.insert(place, item.get());
    } else {
        beginInsertRows(index(category, 0), int(items.size()), int(items.size()));
    }
    // Moving the unique_ptr leaves the item where it is, so the pointer put into the flat list
    // stays good.
    items.push_back(std::move(item));
    endInsertRows();
}

void PropertyGridModel::SetOrder(PropertyGrid::SortOrder order) {
    if (order == m_order) return;
    beginResetModel();
    m_order = order;
    m_flat.clear();
    if (Flat()) {
        for (const Category& category : m_categories)
            for (const auto& item : category.items) m_flat.push_back(item.get());
        // Stable, so items with equal captions keep the order of their categories.
        std::ranges::stable_sort(m_flat, [](const PropertyItem* a, const PropertyItem* b) {
            return a->Caption().compare(b->Caption(), Qt::CaseInsensitive) < 0;
        });
    }
    endResetModel();
}

// A row's index carries the number of its category and one; a category and a row of the flat order carry 0.
QModelIndex PropertyGridModel::index(int row, int column, const QModelIndex& parent) const {
    // rowCount(parent) also knows the shape and the level, so a row below an item or below a flat
    // row is refused here.
    if (row < 0 || column < 0 || column > 1 || row >= rowCount(parent)) return {};
    return createIndex(row, column, parent.isValid() ? quintptr(parent.row()) + 1 : 0);
}

QModelIndex PropertyGridModel::parent(const QModelIndex& index) const {
    // An id of 3 leads back to row 2 of the top level. That parent gets id 0, as index() gives it,
    // so both ways yield equal indexes.
    return index.internalId() == 0 ? QModelIndex() : createIndex(int(index.internalId()) - 1, 0, quintptr(0));
}

int PropertyGridModel::rowCount(const QModelIndex& parent) const {
    if (!parent.isValid()) return int(Flat() ? m_flat.size() : m_categories.size());
    // Children hang on column 0 of a category alone; items and flat rows have none, which ends the
    // tree after two levels.
    if (Flat() || parent.internalId() != 0 || parent.column() != 0) return 0;
    return int(m_categories[size_t(parent.row())].items.size());
}

PropertyItem* PropertyGridModel::ItemAt(const QModelIndex& index) const {
    if (!index.isValid()) return nullptr;
    if (Flat()) return m_flat[size_t(index.row())];
    return index.internalId() == 0
               ? nullptr
               : m_categories[size_t(index.internalId()) - 1].items[size_t(index.row())].get();
}

QModelIndex PropertyGridModel::IndexOf(const PropertyItem* item, int column) const {
    if (!item) return {};
    if (Flat()) {
        const auto found = std::ranges::find(m_flat, item);
        return found == m_flat.end() ? QModelIndex() : index(int(found - m_flat.begin()), column);
    }
    for (size_t c = 0; c < m_categories.size(); ++c) {
        const auto& items = m_categories[c].items;
        const auto found = std::ranges::find(items, item, &std::unique_ptr<PropertyItem>::get);
        // c + 1 is the id that index() gives to rows of this category; with another id the result
        // would not equal the index the views hold.
        if (found != items.end()) return createIndex(int(found - items.begin()), column, quintptr(c + 1));
    }
    return {};
}

void PropertyGridModel::Changed(const PropertyItem* item) {
    // Asking for column 1 gives the right end of the row, and its sibling the left end, so both
    // cells are redrawn. An item that isn't in the model causes no signal.
    if (const QModelIndex at = IndexOf(item, 1); at.isValid()) emit dataChanged(at.siblingAtColumn(0), at);
}

QVariant PropertyGridModel::data(const QModelIndex& index, int role) const {
    const PropertyItem* item = ItemAt(index);
    if (!item) {
        // Without an item the row number counts categories, so the index has to be a valid one.
        if (role == Qt::DisplayRole && index.column() == 0) return m_categories[size_t(index.row())].caption;
        if (role == Qt::FontRole) {
            QFont font = m_grid->font();
            font.setBold(true);
            return font;
        }
        if (role == Qt::BackgroundRole) return m_grid->palette().brush(QPalette::Midlight);
        return {};
    }
    const QString text = index.column() == 0 ? item->Caption() : item->ShownText();
    if (role == Qt::DisplayRole || role == Qt::EditRole) return text;
    if (role == Qt::ToolTipRole) return text.isEmpty() ? QVariant() : text;
    if (role == Qt::ForegroundRole && item->IsReadOnly())
        return m_grid->palette().brush(QPalette::Shadow);  // quieter, still easily read
    return {};
}

QVariant PropertyGridModel::headerData(int, Qt::Orientation, int) const { return {}; }

Qt::ItemFlags PropertyGridModel::flags(const QModelIndex& index) const {
    const PropertyItem* item = ItemAt(index);
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
    if (item && index.column() == 1 && !item->IsReadOnly()) flags |= Qt::ItemIsEditable;
    return flags;
}

bool PropertyGridModel::setData(const QModelIndex& index, const QVariant& value, int) {
    PropertyItem* item = ItemAt(index);
    if (!item || item->IsReadOnly()) return false;
    const QString text = value.toString();
    // An unchanged text counts as success but sends no ValueChanged. The comparison is with
    // Value(), not with the text shown in the cell.
    if (text == item->Value()) return true;
    // The item takes the text first, so whoever hears the signal already reads the new value.
    item->SetValue(text);
    emit m_grid->ValueChanged(item);
    return true;
}
