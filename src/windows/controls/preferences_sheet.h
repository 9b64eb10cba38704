#pragma once

#include <QDialog>
#include <QTreeWidget>

#include "windows/controls/property_page.h"

class QDialogButtonBox;
class QLabel;
class QPushButton;
class QStackedWidget;

/// Takes the first level off a caption path "Application::General". "\::" is not a separator and stands for "::".
QString SplitPagePath(QString& path);

/// The page area: a caption bar, below it the page in front or a hint.
class CPreferencesFrm : public QFrame {
public:
    CPreferencesFrm();
    void AddPage(CDVPropertyPage* page);
    void SetCaption(const QString& text, const QIcon& icon);
    void ShowPage(CDVPropertyPage* page);
    void SetMsgText(const QString& text);

private:
    QLabel *m_icon, *m_caption, *m_message;
    QStackedWidget* m_stack;
};

/// Pages with a tree of their captions in place of tabs. OK and Apply store every page that was shown; a page that
/// fails is told and the others go on. It owns its pages.
class CPrefernecesSheet : public QDialog {
public:
    explicit CPrefernecesSheet(const QString& title, QWidget* parent = nullptr, int firstPage = 0);

    /// Two pages with the same path share one entry, which shows the later one.
    void AddPage(CDVPropertyPage* page, const QIcon& icon);
    /// Shown for an entry without a page; "%s" stands for its text.
    void SetEmptyPageText(const QString& format) { m_emptyText = format; }
    /// Pages call it when something was changed.
    void EnableApply(bool enable);
    bool SetActivePage(int index);
    QTreeWidget* Tree() const { return m_tree; }

    void setVisible(bool visible) override;

private:
    bool Select(QTreeWidgetItem* item);
    void SelectNeighbour(int step);
    void ApplyAllPages();

    const int m_firstPage;
    QString m_emptyText;
    QList<CDVPropertyPage*> m_pages;
    QTreeWidget* m_tree;
    CPreferencesFrm* m_frame;
    QPushButton* m_apply;
    QDialogButtonBox* m_buttons;
    QTreeWidgetItem* m_shown = nullptr;
    CDVPropertyPage* m_active = nullptr;
};

/// Enables the Apply button of the sheet that holds the page.
void MarkSheetChanged(const CDVPropertyPage& page);
