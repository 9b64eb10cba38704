#pragma once

#include <QDialog>
#include <QPixmap>

#include "windows/controls/property_page.h"

class QAbstractButton;
class QLabel;
class QPushButton;
class QStackedWidget;
class QTabBar;

/// A tabbed sheet or a wizard with a header band: bold title, subtitle and a picture. It owns its pages.
class CDVTPropertySheet : public QDialog {
public:
    enum class Kind { Tabs, Wizard };
    explicit CDVTPropertySheet(Kind kind, const QString& caption = {}, QWidget* parent = nullptr, int firstPage = 0);

    void AddPage(CDVPropertyPage* page);
    /// Pages call it when they come to the front. A sheet without a title has no band.
    void SetHeader(const QString& title, const QString& subtitle, const QPixmap& picture = {});
    /// False when the page in front refuses to be left.
    bool SetActivePage(int index);
    int ActivePage() const { return m_active; }
    CDVPropertyPage* Page(int index) const { return m_pages.value(index); }

    /// Wizards: which buttons can be used. With finish, the Finish button takes the place of Next.
    void SetWizardButtons(bool back, bool next, bool finish);
    void SetBackText(const QString& text);
    /// The text of the button that ends the sheet.
    void SetFinishText(const QString& text);

    void setVisible(bool visible) override;

protected:
    /// Applies the pages that were shown, in order; stops at the first that fails and brings it to the front.
    virtual bool ApplyPages();

private:
    void Back();
    void Next();
    void Confirm();

    const Kind m_kind;
    const int m_firstPage;
    int m_active = -1;
    QList<CDVPropertyPage*> m_pages;
    QLabel *m_title, *m_subtitle, *m_picture;
    QTabBar* m_tabs;
    QStackedWidget* m_stack;
    QWidget* m_header;
    QPushButton *m_back = nullptr, *m_next = nullptr, *m_finish = nullptr;
    QList<QAbstractButton*> m_buttons;
};
