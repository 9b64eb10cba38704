/*
 * Answers the calls of IRclTransport from records in memory, so that the library above can be
 * tested without a device. A test fills the public records, and each link that the installed
 * connector makes reads and changes them. The mutex guards the jobs, the notifications and the
 * subscriptions, and the one condition variable wakes both waits for a notification and calls held
 * back by silent. Feeds and devices are read without the lock, so they have to be filled before
 * other threads call.
 */
#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <set>

#include "devices/rcl/transport.h"

/// An Oce controller of the test's own, reached by every host name but "away". Its records hold the attributes' values.
class OceController {
public:
    // The constructors are implicit so that a test can write a record as {{200, 5}, {20204,
    // u"x"}}. Both leave the result at 0; a test sets another one to make a single attribute fail.
    struct Value {
        Value(int32_t number) : value{.number = number} {}
        Value(const char16_t* text) : value{.text = text} {}
        RclValue value;
    };
    using Record = std::map<int32_t, Value>;

    // The connector and its links keep a reference to this object, so it must outlive every call
    // made through them.
    OceController() {
        RclSetConnector([this](const std::u16string& host, bool, std::shared_ptr<IRclTransport>& transport) -> int32_t {
            if (host == u"away") return kRclUnreachable;
            ++connections;
            transport = std::make_shared<Link>(*this);
            return kRclDone;
        });
    }
    ~OceController() { RclSetConnector({}); }

    // Wakes all, since a thread held in Subscribe waits on the same variable for something else
    // and could swallow a single wake-up. Only one waiter gets the notification, as Wait takes it
    // off the queue.
    void Notify(int32_t code) {
        const std::lock_guard lock(mutex);
        notifications.push_back({.first = 1, .code = code});
        wake.notify_all();
    }

    std::mutex mutex;
    std::condition_variable wake;
    std::map<int32_t, Record> jobs;  // by their numbers
    std::vector<Record> feeds;
    std::vector<std::pair<int32_t, Record>> devices;  // with their types
    std::deque<RclNotification> notifications;
    // A multiset, so a code subscribed twice is still there after one unsubscription.
    std::multiset<int32_t> subscriptions;
    // Atomic because the connector, Login and Logout change them without the mutex.
    std::atomic<int> connections = 0, sessions = 0;
    // A call held back by this ends only with its link's Disconnect; clearing the flag doesn't
    // release it.
    std::atomic<bool> silent = false;  // to subscriptions

private:
    struct Link : IRclTransport {
        explicit Link(OceController& controller) : c(controller) {}
        // Gives one value for each attribute, in the order asked for. An attribute that the record
        // lacks gets the result 238 in its place, so the positions still match.
        static Values Pick(const Record& record, Attributes attributes) {
            Values values;
            for (const int32_t attribute : attributes) {
                const auto found = record.find(attribute);
                values.push_back(found == record.end() ? RclValue{.result = 238} : found->second.value);
            }
            return values;
        }
        int32_t Disconnect() override {
            const std::lock_guard lock(c.mutex);
            // Changed under the mutex, so that a waiting thread can't miss it between its check
            // and its sleep.
            open = false;
            --c.connections;
            c.wake.notify_all();
            return kRclDone;
        }
        int32_t Login(const std::u16string& user, const std::u16string&, int32_t& session) override {
            if (user == u"stranger") return kRclRefused;
            ++c.sessions;
            // The same number on every link, and the other methods ignore the session they are
            // given. Telling sessions apart is up to the layer above.
            session = 7;
            return kRclDone;
        }
        int32_t Logout(int32_t) override {
            --c.sessions;
            return kRclDone;
        }
        int32_t Subscribe(int32_t, int32_t code, bool on) override {
            std::unique_lock lock(c.mutex);
            if (c.silent) c.wake.wait(lock, [&] { return !open; });
            // Erasing by iterator takes out one entry; erasing by code would take out all equal
            // ones.
            if (on) c.subscriptions.insert(code);
            else if (const auto found = c.subscriptions.find(code); found != c.subscriptions.end())
                c.subscriptions.erase(found);
            return kRclDone;
        }
        // Counts the time in milliseconds. A negative one doesn't block here, so the layer above
        // has to turn -1 into a long wait. An ended link is reported even if notifications are
        // still queued.
        int32_t Wait(int32_t time, RclNotification& notification) override {
            std::unique_lock lock(c.mutex);
            c.wake.wait_for(lock, std::chrono::milliseconds(time), [&] { return !open || !c.notifications.empty(); });
            if (!open) return kRclUnknownConnection;
            if (c.notifications.empty()) return kRclNothingMore;
            notification = c.notifications.front();
            c.notifications.pop_front();
            return kRclDone;
        }
        // Ignores the selector and appends all jobs in ascending order of their numbers, which the
        // map keeps.
        int32_t GetJobs(int32_t, int32_t, Attributes attributes, std::vector<Values>& jobs) override {
            const std::lock_guard lock(c.mutex);
            for (const auto& [number, job] : c.jobs) jobs.push_back(Pick(job, attributes));
            return kRclDone;
        }
        int32_t SetJobInfo(int32_t, int32_t job, int32_t attribute, int32_t value) override {
            const std::lock_guard lock(c.mutex);
            const auto found = c.jobs.find(job);
            // 99 is no RclResult, so it reaches the caller as a code of the controller's own.
            if (found == c.jobs.end()) return 99;
            found->second.insert_or_assign(attribute, value);
            return kRclDone;
        }
        int32_t DeleteJob(int32_t, int32_t job) override {
            const std::lock_guard lock(c.mutex);
            return c.jobs.erase(job) == 1 ? kRclDone : 99;
        }
        int32_t GetFeedCount(int32_t, int32_t& count) override {
            count = static_cast<int32_t>(c.feeds.size());
            return kRclDone;
        }
        int32_t GetFeedInfo(int32_t, int32_t feed, Attributes attributes, Values& values) override {
            // Feeds count from 1 but the vector from 0: with two feeds, 1 and 2 read places 0 and
            // 1, while 0 and 3 give 99.
            if (feed < 1 || feed > static_cast<int32_t>(c.feeds.size())) return 99;
            values = Pick(c.feeds[static_cast<size_t>(feed - 1)], attributes);
            return kRclDone;
        }
        int32_t GetDeviceCount(int32_t, int32_t& count) override {
            count = static_cast<int32_t>(c.devices.size());
            return kRclDone;
        }
        int32_t GetDeviceInfo(int32_t, int32_t device, Attributes attributes, Values& values) override {
            // The device isn't checked here; it has to be from 0 to below what GetDeviceCount
            // answers.
            values = Pick(c.devices[static_cast<size_t>(device)].second, attributes);
            return kRclDone;
        }
        int32_t FindDevices(int32_t, int32_t type, std::vector<int32_t>& found) override {
            for (size_t i = 0; i < c.devices.size(); ++i)
                if (c.devices[i].first == type) found.push_back(static_cast<int32_t>(i));
            return kRclDone;
        }

        OceController& c;
        bool open = true;
    };
};
