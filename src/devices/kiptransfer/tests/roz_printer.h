#pragma once

#include <map>
#include <mutex>

#include "devices/kiptransfer/transfer.h"

/// A ROZ printer of the test's own: its files by their paths there.
class RozPrinter : public IRozLink {
public:
    Result<std::string> Fetch(const std::string&, const std::string& path) override {
        const std::lock_guard lock(m_mutex);
        const auto found = m_files.find(path);
        if (m_away || found == m_files.end()) return Error{path + " is missing"};
        return found->second;
    }
    Status DeleteJob(const std::string&, const std::string& jobName) override {
        const std::lock_guard lock(m_mutex);
        if (m_away) return Error{"away"};
        m_deleted.push_back(jobName);
        return {};
    }
    Status Discover(const std::function<void(const std::string&, const std::string&)>& found) override {
        found("10.0.0.5", "x~KC80~Plan room~2");
        found("10.0.0.6", "");
        return {};
    }

    void Put(const std::string& path, std::string content) {
        const std::lock_guard lock(m_mutex);
        m_files[path] = std::move(content);
    }
    void SetAway(bool away) {
        const std::lock_guard lock(m_mutex);
        m_away = away;
    }
    std::vector<std::string> Deleted() {
        const std::lock_guard lock(m_mutex);
        return m_deleted;
    }

private:
    std::mutex m_mutex;
    std::map<std::string, std::string> m_files;
    std::vector<std::string> m_deleted;
    bool m_away = false;
};
