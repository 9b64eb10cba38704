#include "devices/rcl/rcl.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

#include "devices/rcl/transport.h"

namespace {

constexpr size_t kTextLimit = 128;
constexpr int32_t kSlice = 600, kLongestWait = 10000 * kSlice;
constexpr int32_t kWithoutValue = 238;  // the attribute has none, which is no fault

using Transport = std::shared_ptr<IRclTransport>;

struct Session {
    Transport transport;
    int32_t number = 0;  // the controller's own
};

struct Enumeration {
    int32_t session = 0;
    std::vector<int32_t> attributes;
    std::vector<IRclTransport::Values> jobs;
    size_t next = 0;
};

template <class Entry>
using Table = std::map<int32_t, Entry>;

std::mutex g_mutex;
int32_t g_lastHandle = 0;
RclConnector g_connector;
Table<Transport> g_connections;
Table<Session> g_sessions;
Table<Enumeration> g_enumerations;

template <class Entry>
int32_t Add(Table<Entry>& table, Entry entry) {
    const std::lock_guard lock(g_mutex);
    table[++g_lastHandle] = std::move(entry);
    return g_lastHandle;
}

template <class Entry>
Entry Find(const Table<Entry>& table, int32_t handle) {
    const std::lock_guard lock(g_mutex);
    const auto found = table.find(handle);
    return found == table.end() ? Entry{} : found->second;
}

template <class Call>
int32_t OnSession(int32_t handle, Call call) {
    const Session session = Find(g_sessions, handle);
    return session.transport ? call(*session.transport, session.number) : static_cast<int32_t>(kRclUnknownSession);
}

int32_t Subscribe(int32_t session, int32_t code, bool on) {
    return OnSession(session,
                     [&](IRclTransport& controller, int32_t login) { return controller.Subscribe(login, code, on); });
}

bool IsText(const char16_t* text) {
    return text && std::find(text, text + kTextLimit, u'\0') != text + kTextLimit;
}

bool SameNoCase(std::u16string_view text, std::u16string_view lowerCase) {
    return std::ranges::equal(text, lowerCase, {}, [](char16_t c) { return c >= u'A' && c <= u'Z' ? c + 32 : c; });
}

int32_t Deliver(const IRclTransport::Values& values, std::span<const int32_t> attributes, void* const* buffers,
                int32_t* results) {
    bool partly = false;
    for (size_t i = 0; i < attributes.size(); ++i) {
        const RclValue value = i < values.size() ? values[i] : RclValue{.result = kWithoutValue};
        results[i] = value.result;
        partly = partly || (value.result != kRclDone && value.result != kWithoutValue);
        char16_t text[kRclBufferBytes / sizeof(char16_t)] = {};
        if (attributes[i] < kRclFirstTextAttribute)
            std::memcpy(text, &value.number, sizeof value.number);
        else
            value.text.copy(text, std::size(text) - 1);
        std::memcpy(buffers[i], text, sizeof text);
    }
    return partly ? kRclPartly : kRclDone;
}

/// Asks for the attributes of a feed or a device.
template <class Ask>
int32_t GetInfo(int32_t count, const int32_t* attributes, void* const* buffers, int32_t* results, Ask ask) {
    const std::span wanted(attributes, static_cast<size_t>(count));
    IRclTransport::Values values;
    const int32_t result = ask(wanted, values);
    if (result != kRclDone && result != kRclPartly) return result;
    return std::max(result, Deliver(values, wanted, buffers, results));
}

}  // namespace

void RclSetConnector(RclConnector connector) {
    const std::lock_guard lock(g_mutex);
    g_connector = std::move(connector);
}

int32_t RclConnect(int32_t* connection, const char16_t* host, const char16_t* text, int32_t flags) {
    if (!connection || !IsText(host) || !IsText(text) || flags != 0) return kRclBadArgument;
    RclConnector connect;
    {
        const std::lock_guard lock(g_mutex);
        connect = g_connector;
    }
    if (!connect) return kRclUnreachable;
    Transport transport;
    const int32_t result = connect(host, SameNoCase(host, u"localhost"), transport);
    if (result != kRclDone || !transport) return result != kRclDone ? result : static_cast<int32_t>(kRclUnreachable);
    *connection = Add(g_connections, std::move(transport));
    return kRclDone;
}

int32_t RclDisconnect(int32_t connection) {
    Transport transport;
    {
        const std::lock_guard lock(g_mutex);
        const auto found = g_connections.find(connection);
        if (found == g_connections.end()) return kRclUnknownConnection;
        transport = std::move(found->second);
        g_connections.erase(found);
        std::erase_if(g_sessions, [&](const auto& session) { return session.second.transport == transport; });
        std::erase_if(g_enumerations, [](const auto& one) { return !g_sessions.contains(one.second.session); });
    }
    return transport->Disconnect();
}

int32_t RclLogin(int32_t* session, int32_t connection, const char16_t* user, const char16_t* password) {
    if (!session || !IsText(user) || !IsText(password)) return kRclBadArgument;
    Session login{Find(g_connections, connection)};
    if (!login.transport) return kRclUnknownConnection;
    const int32_t result = login.transport->Login(user, password, login.number);
    if (result == kRclDone) *session = Add(g_sessions, std::move(login));
    return result;
}

int32_t RclLogout(int32_t session) {
    const int32_t result =
        OnSession(session, [](IRclTransport& controller, int32_t login) { return controller.Logout(login); });
    const std::lock_guard lock(g_mutex);
    g_sessions.erase(session);
    std::erase_if(g_enumerations, [&](const auto& one) { return one.second.session == session; });
    return result;
}

int32_t RclNotificationSubscribe(int32_t session, int32_t code) { return Subscribe(session, code, true); }
int32_t RclNotificationUnSubscribe(int32_t session, int32_t code) { return Subscribe(session, code, false); }

int32_t RclNotificationWait(int32_t connection, int32_t time, int32_t* first, int32_t* code, int32_t* third,
                            int32_t* fourth) {
    if (!first || !code || !third || !fourth) return kRclBadArgument;
    int32_t left = time < 0 ? kLongestWait : time;
    do {
        const Transport transport = Find(g_connections, connection);  // each time: it may have been disconnected
        if (!transport) return kRclUnknownConnection;
        RclNotification notification;
        const int32_t slice = std::min(left, kSlice), result = transport->Wait(slice, notification);
        left -= slice;
        if (result == kRclNothingMore) continue;
        if (result == kRclDone) {
            *first = notification.first;
            *code = notification.code;
            *third = notification.third;
            *fourth = notification.fourth;
        }
        return result;
    } while (left > 0);
    return kRclNothingMore;
}

int32_t RclJobEnumStart(int32_t session, int32_t* enumeration, int32_t selector, int32_t count,
                        const int32_t* attributes) {
    if (!enumeration || !attributes || count <= 0) return kRclBadArgument;
    return OnSession(session, [&](IRclTransport& controller, int32_t login) {
        Enumeration jobs{session, {attributes, attributes + count}, {}};
        const int32_t result = controller.GetJobs(login, selector, jobs.attributes, jobs.jobs);
        if (result == kRclDone) *enumeration = Add(g_enumerations, std::move(jobs));
        return result;
    });
}

int32_t RclJobEnumNextElement(int32_t session, int32_t enumeration, void* const* buffers, int32_t* results) {
    if (!buffers || !results) return kRclBadArgument;
    const std::lock_guard lock(g_mutex);
    const auto found = g_enumerations.find(enumeration);
    if (found == g_enumerations.end()) return kRclUnknownEnumeration;
    Enumeration& jobs = found->second;
    if (jobs.session != session) return kRclUnknownSession;
    return jobs.next < jobs.jobs.size() ? Deliver(jobs.jobs[jobs.next++], jobs.attributes, buffers, results)
                                        : static_cast<int32_t>(kRclNothingMore);
}

int32_t RclJobEnumEnd(int32_t session, int32_t enumeration) {
    const std::lock_guard lock(g_mutex);
    if (!g_sessions.contains(session)) return kRclUnknownSession;
    return g_enumerations.erase(enumeration) == 1 ? kRclDone : kRclUnknownEnumeration;
}

int32_t RclJobSetInfoInt(int32_t session, int32_t job, int32_t attribute, int32_t value) {
    return OnSession(session, [&](IRclTransport& controller, int32_t login) {
        return controller.SetJobInfo(login, job, attribute, value);
    });
}

int32_t RclJobDelete(int32_t session, int32_t job, int32_t flags) {
    if (flags != 0) return kRclBadArgument;
    return OnSession(session,
                     [&](IRclTransport& controller, int32_t login) { return controller.DeleteJob(login, job); });
}

int32_t RclFeedCount(int32_t session, int32_t* count) {
    if (!count) return kRclBadArgument;
    return OnSession(session,
                     [&](IRclTransport& controller, int32_t login) { return controller.GetFeedCount(login, *count); });
}

int32_t RclGetFeedInfo(int32_t session, int32_t feed, int32_t count, const int32_t* attributes, void* const* buffers,
                       int32_t* results) {
    if (count <= 0 || !attributes || !buffers || !results) return kRclBadArgument;
    return OnSession(session, [&](IRclTransport& controller, int32_t login) {
        return GetInfo(count, attributes, buffers, results,
                       [&](auto wanted, auto& values) { return controller.GetFeedInfo(login, feed, wanted, values); });
    });
}

int32_t RclGetDeviceInfo(int32_t session, int32_t device, int32_t count, const int32_t* attributes,
                         void* const* buffers, int32_t* results) {
    if (count <= 0 || !attributes || !buffers || !results) return kRclBadArgument;
    return OnSession(session, [&](IRclTransport& controller, int32_t login) -> int32_t {
        int32_t devices = 0;
        if (const int32_t result = controller.GetDeviceCount(login, devices); result != kRclDone) return result;
        if (device < 0 || device >= devices) return kRclUnknownDevice;
        return GetInfo(count, attributes, buffers, results, [&](auto wanted, auto& values) {
            return controller.GetDeviceInfo(login, device, wanted, values);
        });
    });
}

int32_t RclGetDeviceTypeInfo(int32_t session, int32_t type, int32_t* count, int32_t* devices) {
    if (!count || !devices || *count <= 0) return kRclBadArgument;
    return OnSession(session, [&](IRclTransport& controller, int32_t login) {
        std::vector<int32_t> found;
        const int32_t result = controller.FindDevices(login, type, found);
        found.resize(std::min(found.size(), static_cast<size_t>(*count)));
        std::ranges::copy(found, devices);
        *count = static_cast<int32_t>(found.size());
        return result;
    });
}
