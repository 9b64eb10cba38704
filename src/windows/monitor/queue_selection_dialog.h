#pragma once

#include <QDialog>
#include <vector>

#include "devices/device_record.h"

class CComboBoxBold;
class CHistoryWideCombo;
class CQueueInfo;
class QCheckBox;

/// "Select Queue for Monitoring": a queue file and the printer for its jobs. Accepted: the queue's record is filled.
class CQueueSelectionDlg : public QDialog {
public:
    /// The record stays the caller's.
    CQueueSelectionDlg(CQueueInfo& queue, std::vector<DevicePtr> devices, QWidget* parent);
    std::string GetSelectedQueue() const;
    /// May be null.
    DevicePtr ChosenDevice() const;
    /// Take the queue over from another monitor.
    bool Force() const { return m_force; }
    void accept() override;

private:
    bool LoadQueue();
    bool ValidateQueue();
    CQueueInfo& m_queue;
    const std::vector<DevicePtr> m_devices;
    CHistoryWideCombo* m_files;
    CComboBoxBold* m_printers;
    QCheckBox* m_forceBox;
    bool m_force = false, m_operatorChose = false;
};

/// The printer that the queue's definition names; null when there is none.
DevicePtr FindQueuePrinter(const CQueueInfo& queue, const std::vector<DevicePtr>& devices);
