#pragma once

#include <QDateTimeEdit>
#include <QFileDialog>
#include <QLineEdit>

#include "windows/controls/property_grid.h"

/// A date and time, stored as text in the date format of the site ("12/24/26 05:30 PM").
class CCustomItemDateTime : public PropertyItem {
public:
    using PropertyItem::PropertyItem;
    QWidget* CreateEditor(QWidget* parent) override;
    QString EditedValue(QWidget* editor) const override;
};

/// Starts at the row's date, or now when that is empty or can't be read.
class CInplaceDateTime : public QDateTimeEdit {
public:
    CInplaceDateTime(const QString& value, QWidget* parent);
    /// By the operator.
    bool Changed() const { return m_changed; }

private:
    bool m_changed = false;
};

/// A text whose Enter key is an order: the grid reports EnterPressed instead of a changed value.
class CCustomItemUpperCase : public PropertyItem {
public:
    using PropertyItem::PropertyItem;
    QWidget* CreateEditor(QWidget* parent) override;

private:
    friend class CInplaceUpperCase;
    void TakeOrder(const QString& text);
};

class CInplaceUpperCase : public QLineEdit {
public:
    CInplaceUpperCase(CCustomItemUpperCase* item, QWidget* parent);

protected:
    bool event(QEvent* event) override;

private:
    CCustomItemUpperCase* m_item;
};

/// A path, typed or chosen with the button beside it.
class CCustomItemFileBox : public PropertyItem {
public:
    explicit CCustomItemFileBox(const QString& caption, bool openDialog = true, bool file = false)
        : PropertyItem(caption), m_openDialog(openDialog), m_file(file) {}
    QWidget* CreateEditor(QWidget* parent) override;
    QString EditedValue(QWidget* editor) const override;

private:
    QString Browse(const QString& current, QWidget* parent) const;
    const bool m_openDialog, m_file;
};

/// "Choose folder"; the text changes only with "Select".
class CFolderDialog : public QFileDialog {
public:
    CFolderDialog(QString* result, QWidget* parent);

protected:
    void accept() override;

private:
    QString* m_result;
};
