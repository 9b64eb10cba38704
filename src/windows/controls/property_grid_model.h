/*
 * Declares the model between a property grid and its view, which can show the same items grouped
 * or alphabetically. Ownership stays with the categories, and SetOrder switches the shape by
 * rebuilding the flat list of pointers beside them.
 */
#pragma once

#include <QAbstractItemModel>
#include <memory>
#include <vector>

#include "windows/controls/property_grid.h"

/// Categories with their rows, or all rows by the alphabet. Column 0 holds captions, column 1 values.
class PropertyGridModel : public QAbstractItemModel {
public:
    struct Category {
        QString caption;
        // Kept for the user of Categories(); the model itself doesn't act on it.
        bool expanded = true;
        std::vector<std::unique_ptr<PropertyItem>> items;
    };

    // The grid is the QObject parent, so it deletes the model. It also lends font and palette to
    // data() and sends ValueChanged for setData().
    explicit PropertyGridModel(PropertyGrid* grid) : QAbstractItemModel(grid), m_grid(grid) {}

    void Clear();
    int AddCategory(const QString& caption, bool expanded);
    void Add(int category, std::unique_ptr<PropertyItem> item);
    void SetOrder(PropertyGrid::SortOrder order);
    PropertyGrid::SortOrder Order() const { return m_order; }
    // Adding or removing items through this reference would bypass the signals to the views and
    // leave the flat list stale; Add and Clear keep them in step.
    std::vector<Category>& Categories() { return m_categories; }
    const std::vector<Category>& Categories() const { return m_categories; }

    /// Null for a category.
    PropertyItem* ItemAt(const QModelIndex& index) const;
    // Invalid for null and for an item the model doesn't hold.
    QModelIndex IndexOf(const PropertyItem* item, int column = 0) const;
    void Changed(const PropertyItem* item);

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 2; }
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

private:
    // Tells which shape is on, and with it what a top-level row number means.
    bool Flat() const { return m_order == PropertyGrid::SortOrder::Alphabetical; }

    PropertyGrid* m_grid;
    std::vector<Category> m_categories;
    std::vector<PropertyItem*> m_flat;  // sorted by caption, in alphabetical order only
    PropertyGrid::SortOrder m_order = PropertyGrid::SortOrder::Categorized;
};
