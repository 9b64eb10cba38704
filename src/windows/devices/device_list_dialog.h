#pragma once

#include <QDialog>
#include <QTimer>
#include <vector>

#include "devices/device_record.h"

class QLabel;
class QPushButton;
class QTreeWidget;
struct ApplicationServices;

/// The devices of the device table. What goes on with them shows as it happens: devices that are still being read at
/// the start of the program, and connections that are made.
class CDeviceList : public QDialog {
public:
    enum Mode { kManage, kSelect };
    CDeviceList(ApplicationServices& services, Mode mode, QWidget* parent);
    /// After a choice in the mode kSelect.
    const std::string& ChosenName() const { return m_chosen; }

private:
    void AddButtons(class QBoxLayout& column);
    /// Only when the devices have changed, or always to select one of them.
    void Refresh(const std::string& select = {});
    void ShowConnection();
    DevicePtr Selected() const;
    bool IsConnected(const CDeviceInfo& device) const;
    /// Tells the operator so with this text. A window of the print monitor shows such a device.
    bool IsWatched(const CDeviceInfo& device, int text) const;

    void Activate();
    void AddNew();
    void Modify();
    void Delete();
    void Connect();

    ApplicationServices& m_services;
    const Mode m_mode;
    std::vector<DevicePtr> m_shown;
    std::string m_chosen;
    QTreeWidget* m_list;
    QLabel* m_news;
    QPushButton* m_connect = nullptr;
    QTimer m_clock;
};
