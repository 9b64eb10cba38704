#pragma once

#include <QDialog>
#include <memory>

class CTelloxSTManager;
class QCheckBox;
class QLineEdit;
class QRadioButton;

/// The accounting settings; stored with "Save". Without a manager all is empty and nothing can be saved.
class CTelloxSettingsDlg : public QDialog {
public:
    explicit CTelloxSettingsDlg(std::shared_ptr<CTelloxSTManager> manager, QWidget* parent = nullptr);

protected:
    void accept() override;

private:
    void ShowSettings();

    const std::shared_ptr<CTelloxSTManager> m_manager;
    QLineEdit *const m_server, *const m_port;
    QRadioButton *const m_job, *const m_file;
    QCheckBox *const m_prints, *const m_rips, *const m_scans, *const m_popup;
};
