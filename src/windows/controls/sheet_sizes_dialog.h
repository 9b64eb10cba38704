#pragma once

#include <QDialog>
#include <array>

#include "core/sheet_sizes.h"

class LengthEdit;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QListWidget;
class QPushButton;

/// Makes, changes and removes custom sheet sizes, stored at once, and chooses which categories are offered.
class CSheetSizes : public QDialog {
public:
    explicit CSheetSizes(CSheetSizeManager& sizes, QWidget* parent = nullptr);
    void accept() override;

private:
    QWidget* MakeEditor();
    QWidget* MakeCustomList();
    QWidget* MakeStandardList();
    SheetCategoryFlags OfferedCategories() const;
    void FillLists();
    void ShowSizeNames();
    void Edit(const SheetInfoPtr& sheet);
    void Save();
    void Remove();
    SheetInfoPtr SelectedSheet() const;

    CSheetSizeManager& m_sizes;
    SheetInfoPtr m_edited;  // null: a new one is being entered
    std::vector<SheetInfoPtr> m_listed;
    LengthEdit *m_width, *m_height;
    QLineEdit *m_sizeName, *m_shortName, *m_sizeMm;
    QComboBox* m_category;
    QPushButton* m_save;
    QListWidget *m_custom, *m_standard;
    std::array<QCheckBox*, kSheetCategories> m_offered{};
    QCheckBox* m_others;
};

/// Asks for a width and a height, or for two offsets, in the user's unit.
class CCustomSheetSizeDlg : public QDialog {
public:
    CCustomSheetSizeDlg(bool offsets, bool metric, QWidget* parent = nullptr);
    /// Inches, here and in the answers.
    void SetSize(double first, double second);
    double First() const;
    double Second() const;

private:
    const bool m_metric;
    LengthEdit *m_first, *m_second;
};
