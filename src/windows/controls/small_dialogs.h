#pragma once

#include <QDialog>
#include <QPointer>

class LengthEdit;

/// Which processor prints a job of mixed files.
class CChooseProcessorDlg : public QDialog {
public:
    enum Choice { kOwnProcessor = 0, kSmartStream = 1 };
    explicit CChooseProcessorDlg(QWidget* parent = nullptr);
    Choice Chosen() const { return m_choice; }

private:
    Choice m_choice = kOwnProcessor;
};

/// A window on top of all others that fades in to 90 %.
class CGlassDialog : public QDialog {
public:
    explicit CGlassDialog(QWidget* parent = nullptr);

protected:
    void showEvent(QShowEvent* event) override;
};

/// The "Return" button of a scan station: closes the main window, which asks about unsaved work first.
class CLogOutDlg : public CGlassDialog {
public:
    explicit CLogOutDlg(QWidget* windowToClose);

private:
    QPointer<QWidget> m_window;
};

/// In inches.
struct PaperMargins {
    double bottom = 0, left = 0, right = 0, top = 0;
};

/// Margins or borders of a sheet, entered in the user's unit.
class CMarginsDlg : public QDialog {
public:
    enum Mode { kBorders = 0, kMargins = 1 };
    CMarginsDlg(Mode mode, bool metric, QWidget* parent = nullptr);
    void SetValues(const PaperMargins& margins);
    /// Margins are checked against the page, in inches; 0 for no check.
    void SetPage(double width, double height);
    PaperMargins Values() const;

    void accept() override;

private:
    const Mode m_mode;
    const bool m_metric;
    double m_width = 0, m_height = 0;
    LengthEdit *m_top, *m_left, *m_right, *m_bottom;
};
