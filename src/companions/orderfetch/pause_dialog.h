#pragma once

#include <QDialog>
#include <ctime>
#include <optional>

class CFolderPackage;
class QLineEdit;
class QRadioButton;

/// How long downloading pauses.
class CPauseDlg : public QDialog {
public:
    explicit CPauseDlg(const CFolderPackage& package, QWidget* parent = nullptr);
    /// When it goes on by itself; nothing: when the operator says so.
    std::optional<std::time_t> Until() const { return m_until; }
    void accept() override;

private:
    std::optional<std::time_t> ReadTime();

    QRadioButton *m_manual, *m_timed, *m_morning, *m_afternoon;
    QLineEdit* m_time;
    std::optional<std::time_t> m_until;
};
