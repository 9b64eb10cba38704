#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <regex>
#include <string>

#include "platform/files.h"
#include "platform/text.h"
#include "testing/refusals.h"

/// The files below a folder by their names.
using Contents = std::map<std::string, std::string>;

/// Without what differs from one run to the next.
inline Contents ContentsOf(const std::string& folder) {
    Contents all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        const auto extension = entry.path().extension();
        if (!entry.is_regular_file() || extension == ".log") continue;
        std::string& bytes = all[std::filesystem::relative(entry, folder).string()];
        bytes = ReadWholeFile(entry.path().string()).Value();
        // PDF files end with an identifier made anew each time.
        if (extension == ".pdf") bytes.resize(std::min(bytes.rfind("/ID ["), bytes.size()));
        // DWF files are packed with such ones. What is whole ends in a list of its parts.
        if (extension == ".dwf" && bytes.starts_with("(DWF"))
            bytes = Format("a drawing, %s", bytes.find("PK\5\6") != bytes.npos ? "whole" : "cut");
        if (extension != ".pjt" && extension != ".pjs") continue;
        // Each file of a job gets a random identifier.
        for (size_t at = 0; (at = bytes.find("FILE", at)) != std::string::npos; at += 14)
            bytes.replace(at, 14, 14, '?');
        // The job has the minute of its submission.
        static const std::regex kMinute("[0-9/]{8} [0-9:]{5} [AP]M");
        bytes = std::regex_replace(bytes, kMinute, "?");
    }
    return all;
}

/// Does the work again and again, and each time the next call of the system is refused, once or with all after it. A
/// success has the whole result. A failure has a reason, and each file is the old or the new one.
inline void RefuseEach(const std::string& folder, const std::function<void()>& prepare,
                       const std::function<Status()>& work,
                       const std::function<void(const Contents& before, const Contents& now)>& checkFailed = {}) {
    prepare();
    const Contents before = ContentsOf(folder);
    const Status free = work();
    ASSERT_TRUE(free) << free.Failure().text;
    const Contents after = ContentsOf(folder);
    ASSERT_NE(before, after);
    int failures = 0;
    for (const bool lasting : {false, true}) {
        for (int n = 1;; ++n) {
            ASSERT_LT(n, 1000);
            prepare();
            Status done;
            std::string what;
            {
                const Refusal refusal(QDir::tempPath().toStdString(), n, lasting);
                done = work();
                what = refusal.What();
            }
            if (what.empty()) break;
            SCOPED_TRACE(Format("%d%s: ", n, lasting ? " and all after it" : "") + what);
            const Contents now = ContentsOf(folder);
            if (done) {
                for (const auto& [name, bytes] : after)
                    EXPECT_TRUE(now.contains(name) && now.at(name) == bytes) << name << " isn't the whole result";
                EXPECT_EQ(now.size(), after.size());
                continue;
            }
            ++failures;
            EXPECT_FALSE(done.Failure().text.empty());
            for (const auto& [name, bytes] : now) {
                const auto old = before.find(name), made = after.find(name);
                EXPECT_TRUE((old != before.end() && old->second == bytes) ||
                            (made != after.end() && made->second == bytes))
                    << name << " is neither the old nor the new one";
            }
            for (const auto& [name, bytes] : before)
                EXPECT_TRUE(now.contains(name) || !after.contains(name) || name.ends_with(".done")) << name;
            if (checkFailed) checkFailed(before, now);
        }
    }
    EXPECT_GT(failures, 0);
}
