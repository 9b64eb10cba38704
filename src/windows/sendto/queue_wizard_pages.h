#pragma once

#include "windows/controls/property_sheet.h"
#include "windows/sendto/queue_wizard.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CQueueWizardSheet : public CDVTPropertySheet {
public:
    CQueueWizardSheet(CQueueWizManager& manager, QWidget* owner);
    CQueueWizManager& manager;
};

/// A page of the wizard: it shows the queue's record and writes what was entered back into it.
class QueueWizardPage : public CDVPropertyPage {
public:
    QueueWizardPage(CQueueWizardSheet& sheet, const char* subtitle, const char* icon);
    void OnSetActive() override;
    /// Going back keeps what was entered, whatever it is.
    bool OnWizardBack() override;
    bool OnWizardNext() override;

protected:
    virtual void Load() {}
    /// False when something is wrong; the operator has been told.
    virtual bool Check() { return true; }
    virtual void Store() {}

    CQueueWizardSheet& m_sheet;
    CQueueInfo& m_queue;

private:
    const char *const m_subtitle, *const m_icon;
};

/// Name, path, type and destination.
class CQWizStartPage : public QueueWizardPage {
public:
    explicit CQWizStartPage(CQueueWizardSheet& sheet);

protected:
    void Load() override;
    bool Check() override;
    void Store() override;

private:
    void SetDestination();
    QLineEdit *m_name, *m_path;
    bool m_stored = false;
    QButtonGroup* m_type;
    QPushButton* m_choose;
    QLabel* m_destination;
};

/// Password, how often new jobs are looked for, accounting.
class CQueuePermissionsPage : public QueueWizardPage {
public:
    explicit CQueuePermissionsPage(CQueueWizardSheet& sheet);

protected:
    void Load() override;
    bool Check() override;
    void Store() override;

private:
    QCheckBox *m_usePassword, *m_skipAccounting;
    QLineEdit *m_password, *m_seconds;
    QRadioButton *m_every, *m_instant;
};

/// What happens when a job arrives, and when it was delivered.
class CQueueActionPage : public QueueWizardPage {
public:
    explicit CQueueActionPage(CQueueWizardSheet& sheet);

protected:
    void Load() override;
    bool Check() override;
    void Store() override;

private:
    QCheckBox *m_showDetails, *m_sendEmail, *m_printOrder, *m_deleteJob, *m_moveJob;
    QLineEdit *m_address, *m_folder;
    QComboBox* m_printer;
};

class CQueueWizFinishPage : public QueueWizardPage {
public:
    explicit CQueueWizFinishPage(CQueueWizardSheet& sheet);
    void OnSetActive() override;
};
