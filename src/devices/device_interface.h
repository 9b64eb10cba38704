#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "devices/device_record.h"

class CNotificationManager;

/// A roll, a tray or a kind of media.
struct _tagMediaInfo {
    std::string mediaKind;    // as shown; empty: nothing loaded
    float width = 0;          // inches
    std::string feedKind;     // "Manual": fed by hand
    std::string orientation;
    std::string feedClass;
    std::string state;        // "Empty" and "None": nothing usable
    std::string description;
    std::string weight;       // or another text of the family
    std::string size;         // as shown: "36 in"
    int32_t remaining = -1;   // percent; -1: not told
    int32_t unit = 2;         // 1 millimetres, 2 inches
    int32_t code = 0;         // the family's number of the media
};

/// A job in a controller's list. What has a number only differs from family to family.
struct _tagJobInfo {
    std::string jobName;
    std::string sender;
    std::string text3, text4;  // text4 stands in for a missing text of the reason
    std::string text5, text6;
    int32_t sets = 1;
    int32_t copies = 1;
    int32_t jobType = 0;       // 350: a print job, others: a request
    int32_t jobState = 0;      // 250 to 262
    int32_t scheduleState = 0; // 300 to 303
    std::string text7, text8, text9;
    int32_t value1 = 0;
    int32_t reason = 0;        // 230 to 238
    int32_t sheets = 1;
    int32_t value2 = 0, value3 = 0, value4 = 0;
    int32_t jobNumber = 0;     // names the job to the controller
};

/// An ink or a toner.
struct InkInfo {
    int32_t index = 0;
    std::string shortName;  // "C"
    std::string name;       // "Cyan"
    int32_t level = 0;      // percent
};

enum ReadyState { kStateUnknown = -1, kNotReady = 0, kReady = 1 };

/// The controller of a device, one class for each family of printers. Get it from the CDeviceManager, which makes,
/// connects and stops it; who still holds it afterwards gets neutral answers. Any thread may call; a call that asks the
/// device may take until its time-out (connect 5 s, answer 30 s), so it has no place on the UI thread. Lists are the
/// caller's own copies.
///
/// Families override what is pure and what their device can do.
class IDeviceInterface {
public:
    virtual ~IDeviceInterface() = default;  // never stops a monitor: that was done before
    virtual int Open(const std::string& user, const std::string& password) = 0;
    virtual int IsMonitoring() = 0;
    virtual void SetAddress(const std::string& address, int port);
    virtual void GetAddress(std::string& address, int& port);
    virtual void SetDeviceName(const std::string& name);
    virtual std::string GetDeviceName();
    virtual std::string GetUserName();
    virtual std::string GetPassword();
    virtual int Login() = 0;
    virtual int SubscribeNotifications(std::span<const int> codes) = 0;
    virtual int UnsubscribeNotifications(std::span<const int> codes) = 0;
    /// Events go to the sink, which outlives the monitor. The interval is -1: the family's own.
    virtual void StartMonitoring(CNotificationManager& sink, int interval) = 0;
    /// Returns when the monitor's thread has ended.
    virtual int StopMonitoring() = 0;
    virtual void Reserved(int, int) {}
    /// Rolls and trays, read anew.
    virtual std::vector<_tagMediaInfo> GetMediaList();
    virtual int RefreshMediaInfo() = 0;
    virtual std::vector<InkInfo> GetInkList();
    virtual int RefreshInkInfo() { return 0; }
    /// Asks everything to end, at once and without waiting: the monitor, and connections and requests under way on
    /// other threads. Later ones fail; the object is of no use afterwards.
    virtual int SignalMonitorStop() = 0;
    virtual int GetDeviceType();
    virtual void SetDeviceType(int type);
    /// 1: one more window of the print monitor shows the device, 0: one less. As long as there is any it can't be
    /// edited, deleted or disconnected.
    virtual void SetOption(int option);
    /// How many there are.
    virtual int GetOption();
    /// Nothing when the device has no list or could not be asked.
    virtual std::optional<std::vector<_tagJobInfo>> GetJobList() = 0;
    virtual std::string GetLastErrorText();
    virtual int GetLastErrorCode();
    virtual int GetReadyState() = 0;  // ReadyState
    /// The same of the device's second unit, its scanner.
    virtual int GetBusyState() = 0;
    /// Non-zero when the controller answers.
    virtual int IsConnected() = 0;
    /// False once IsConnected found that this program can't talk to such controllers: no fault of the device.
    bool CanBeWatched() const { return CopyOf(m_canBeWatched); }
    virtual int DeleteJob(const std::string& jobName, int jobNumber) = 0;
    virtual int HoldJob(const std::string& jobName, int jobNumber) = 0;
    virtual int ReleaseJob(const std::string& jobName, int jobNumber) = 0;
    /// Fills the record's folder fields; without a folding unit "No Folder found" and 0.
    virtual int LoadFoldPresets(CDeviceInfo& device);
    virtual int LoadMediaTypes() { return 0; }
    /// The kinds of media that the device offers.
    virtual std::vector<_tagMediaInfo> GetMediaTypes();
    virtual int Reserved() { return 0; }

protected:
    struct MediaType {
        int32_t code;
        const char* name;
    };
    /// For families whose media types are a fixed list.
    void SetMediaTypes(std::span<const MediaType> types);

    // The members below are read and written through these two, or under the lock, which isn't held while the device is
    // asked.
    template <class T>
    T CopyOf(const T& member) const {
        const std::lock_guard lock(m_mutex);
        return member;
    }
    template <class T>
    void Put(T& member, std::type_identity_t<T> value) {
        const std::lock_guard lock(m_mutex);
        member = std::move(value);
    }

    mutable std::mutex m_mutex;
    std::vector<_tagMediaInfo> m_media, m_mediaTypes;
    std::vector<InkInfo> m_inks;
    std::string m_address, m_deviceName, m_userName, m_password;
    int m_port = 0;
    int m_deviceType = 0;
    std::string m_lastErrorText;
    int m_lastErrorCode = 0;
    int m_option = 0;
    bool m_monitoring = false, m_canBeWatched = true;
};

/// A device that can't be asked anything. Families with little to say derive from it.
class CGenericDeviceInterface : public IDeviceInterface {
public:
    int Open(const std::string&, const std::string&) override { return 1; }
    int IsMonitoring() override { return 1; }
    int Login() override { return 1; }
    int SubscribeNotifications(std::span<const int>) override { return 0; }
    int UnsubscribeNotifications(std::span<const int>) override { return 0; }
    void StartMonitoring(CNotificationManager&, int) override {}
    int StopMonitoring() override { return 0; }
    std::vector<_tagMediaInfo> GetMediaList() override;  // without a refresh
    int RefreshMediaInfo() override { return 0; }
    int SignalMonitorStop() override { return 0; }
    std::optional<std::vector<_tagJobInfo>> GetJobList() override { return std::nullopt; }
    int GetReadyState() override { return kStateUnknown; }
    int GetBusyState() override { return kStateUnknown; }
    int IsConnected() override { return 1; }
    int DeleteJob(const std::string&, int) override { return 0; }
    int HoldJob(const std::string&, int) override { return 0; }
    int ReleaseJob(const std::string&, int) override { return 0; }
};
