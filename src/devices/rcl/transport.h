#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "devices/rcl/rcl.h"

/// The value of an attribute, or the controller's reason for not telling it.
struct RclValue {
    int32_t result = 0;
    int32_t number = 0;
    std::u16string text = {};
};

struct RclNotification {
    int32_t first = 0, code = 0, third = 0, fourth = 0;
};

/// The connection to one controller: what the library's calls come down to. All answer RclResult or the controller's
/// own code, within 30 seconds. Several threads call at once.
class IRclTransport {
public:
    using Attributes = std::span<const int32_t>;
    using Values = std::vector<RclValue>;  // one for each attribute

    virtual ~IRclTransport() = default;
    /// Ends calls under way at once; later ones fail.
    virtual int32_t Disconnect() = 0;
    virtual int32_t Login(const std::u16string& user, const std::u16string& password, int32_t& session) = 0;
    virtual int32_t Logout(int32_t session) = 0;
    virtual int32_t Subscribe(int32_t session, int32_t code, bool on) = 0;
    virtual int32_t Wait(int32_t time, RclNotification& notification) = 0;
    virtual int32_t GetJobs(int32_t session, int32_t selector, Attributes attributes, std::vector<Values>& jobs) = 0;
    virtual int32_t SetJobInfo(int32_t session, int32_t job, int32_t attribute, int32_t value) = 0;
    virtual int32_t DeleteJob(int32_t session, int32_t job) = 0;
    virtual int32_t GetFeedCount(int32_t session, int32_t& count) = 0;
    virtual int32_t GetFeedInfo(int32_t session, int32_t feed, Attributes attributes, Values& values) = 0;
    virtual int32_t GetDeviceCount(int32_t session, int32_t& count) = 0;
    virtual int32_t GetDeviceInfo(int32_t session, int32_t device, Attributes attributes, Values& values) = 0;
    virtual int32_t FindDevices(int32_t session, int32_t type, std::vector<int32_t>& devices) = 0;
};

/// Connects within 5 seconds; "localhost" is the controller on this machine.
using RclConnector =
    std::function<int32_t(const std::u16string& host, bool local, std::shared_ptr<IRclTransport>& transport)>;
/// For the whole process. Without one no controller can be reached: how they talk isn't known yet.
void RclSetConnector(RclConnector connector);
