#pragma once

#include <QDate>
#include <QDialog>
#include <functional>

class QCalendarWidget;
class QLineEdit;
class QSpinBox;

/// Asks for a password and closes with OK only for the right one.
class CPasswordDlg : public QDialog {
public:
    /// Says whether the entered text is the password.
    using Check = std::function<bool(const QString&)>;
    /// Not enabled: it can only be cancelled.
    CPasswordDlg(Check check, const QString& caption, bool enabled = true, QWidget* parent = nullptr);
    void accept() override;

private:
    const Check m_check;
    const bool m_enabled;
    QLineEdit* m_edit;
};

/// Picks a day.
class CCalendarDisplayCtrl : public QDialog {
public:
    explicit CCalendarDisplayCtrl(QWidget* parent = nullptr);
    /// An invalid date starts at today.
    void SetDate(const QDate& date);
    /// Invalid until a day was set or picked.
    QDate Date() const { return m_date; }
    void accept() override;

private:
    QCalendarWidget* m_calendar;
    QDate m_date;
};

/// Into how many columns and rows each drawing is split.
class CPanelDrawingsDlg : public QDialog {
public:
    static constexpr int kMaxBlocks = 100;  // in each direction
    explicit CPanelDrawingsDlg(QWidget* parent = nullptr);
    int Columns() const;
    int Rows() const;

private:
    QSpinBox *m_columns, *m_rows;
};
