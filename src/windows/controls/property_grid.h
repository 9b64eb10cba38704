#pragma once

#include <QStringList>
#include <QTreeView>
#include <memory>
#include <vector>

class PropertyGrid;
class PropertyGridModel;
class QLabel;

/// A row of a property grid: a caption and a value that the operator edits in place. The grid owns it.
class PropertyItem {
public:
    explicit PropertyItem(const QString& caption, const QString& value = {}) : m_caption(caption), m_value(value) {}
    virtual ~PropertyItem() = default;
    PropertyItem(const PropertyItem&) = delete;
    PropertyItem& operator=(const PropertyItem&) = delete;

    const QString& Caption() const { return m_caption; }
    const QString& Value() const { return m_value; }
    /// Shown at once; the grid reports only what the operator changes.
    void SetValue(const QString& value);
    bool IsReadOnly() const { return m_readOnly; }
    void SetReadOnly(bool readOnly);
    /// What the row shows for an empty value.
    void SetEmptyText(const QString& text) { m_emptyText = text; }
    /// The value is shown, and typed, as dots.
    void SetSecret() { m_secret = true; }
    QString ShownText() const {
        return m_value.isEmpty() ? m_emptyText : m_secret ? QString(8, QChar(0x2022)) : m_value;
    }
    /// The longer text below the rows.
    const QString& Description() const { return m_description; }
    void SetDescription(const QString& text) { m_description = text; }

    /// The control that edits the value in place. It reads the row's value itself.
    virtual QWidget* CreateEditor(QWidget* parent);
    /// The value in the editor; the row's own when the operator changed nothing.
    virtual QString EditedValue(QWidget* editor) const;

protected:
    PropertyGrid* Grid() const { return m_grid; }
    /// The operator gave this value outside of the editor's usual end. The row may be gone afterwards.
    void ChangeByOperator(const QString& value);
    /// Expires with the row.
    std::weak_ptr<void> Life() const { return m_life; }

private:
    friend class PropertyGrid;
    friend class PropertyGridModel;
    QString m_caption, m_value, m_description, m_emptyText;
    bool m_readOnly = false, m_secret = false;
    PropertyGrid* m_grid = nullptr;
    std::shared_ptr<void> m_life = std::make_shared<char>();
};

/// A value from a list, or typed freely where that is allowed.
class PropertyItemList : public PropertyItem {
public:
    PropertyItemList(const QString& caption, const QStringList& choices, const QString& value, bool freeTyping = false)
        : PropertyItem(caption, value), m_choices(choices), m_freeTyping(freeTyping) {}
    QWidget* CreateEditor(QWidget* parent) override;
    QString EditedValue(QWidget* editor) const override;

private:
    const QStringList m_choices;
    const bool m_freeTyping;
};

/// "True" or "False".
class PropertyItemBool : public PropertyItemList {
public:
    PropertyItemBool(const QString& caption, bool value)
        : PropertyItemList(caption, {"True", "False"}, value ? "True" : "False") {}
};

/// Rows in categories. Values are edited by a click, by typing or by Enter; the arrow keys go from row to row.
class PropertyGrid : public QWidget {
    Q_OBJECT
public:
    enum class SortOrder { Categorized, Alphabetical };

    explicit PropertyGrid(QWidget* parent = nullptr);
    ~PropertyGrid() override;

    void Clear();
    /// The number by which rows are put into the category.
    int AddCategory(const QString& caption, bool expanded = true);
    template <class Item>
    Item* AddItem(int category, std::unique_ptr<Item> item) {
        Item* added = item.get();
        Add(category, std::move(item));
        return added;
    }
    /// The first row with this caption, null when there is none.
    PropertyItem* FindItem(const QString& caption) const;
    std::vector<PropertyItem*> Items() const;

    void SetSortOrder(SortOrder order);
    SortOrder GetSortOrder() const;
    PropertyItem* SelectedItem() const;
    void SelectItem(PropertyItem* item);
    /// Opens the row's editor.
    void EditItem(PropertyItem* item);
    void ShowDescription(bool show);
    /// The captions' share of the width in per cent.
    void SetDivider(int percent);
    /// The rows, for geometry and the keyboard focus.
    QTreeView* View() const;

signals:
    /// The operator changed the value. The row may be deleted by whoever is told: the grid doesn't touch it afterwards.
    void ValueChanged(PropertyItem* item);
    /// Enter was pressed in a row that takes it as an order.
    void EnterPressed(PropertyItem* item);
    void RightClicked(PropertyItem* item, const QPoint& globalPosition);

protected:
    /// Enter ends the editing of a row, never the dialog around the grid.
    void keyPressEvent(QKeyEvent* event) override;

private:
    friend class PropertyItem;
    friend class PropertyGridModel;
    friend class PropertyGridDelegate;
    void Add(int category, std::unique_ptr<PropertyItem> item);
    void ApplyExpansion();
    void ShowSelectedDescription();

    PropertyGridModel* m_model;
    QTreeView* m_view;
    QLabel* m_description;
    int m_divider = 45;
};
