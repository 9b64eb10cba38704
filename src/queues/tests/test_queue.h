/*
 * Gives each test a queue created under a temporary directory, plus static helpers that write
 * plain files, zip archives and job tickets and read files back. Setup failures are reported
 * through EXPECT checks, which let the test carry on. The writers return the path they were given,
 * so a call can be nested where a file name is expected.
 */
#pragma once

#include <gtest/gtest.h>
#include <zip.h>

#include <QTemporaryDir>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "platform/text.h"
#include "queues/queue_library.h"

/// A queue in a folder of its own.
class TestQueue : public testing::Test {
protected:
    TestQueue() {
        queue.SetQueuePath(root);
        queue.SetQueueName("Plots");
        queue.options.instantMonitoring = true;
        EXPECT_TRUE(CreateQueue(queue)) << GetLastQueueError();
    }
    /// The queue may still be noting how its last job ended.
    ~TestQueue() override {
        // Retries up to 500 times with 10 ms pauses, so about five seconds at worst; the first
        // successful removal ends the loop.
        for (int i = 0; i < 500 && !place.remove(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    static std::string Put(const std::filesystem::path& path, const std::string& bytes) {
        std::filesystem::create_directories(path.parent_path());
        // The temporary stream is destroyed at the end of this statement, so the bytes are flushed
        // before the path is returned.
        std::ofstream(path, std::ios::binary) << bytes;
        return path;
    }
    static CJobDef MakeJob(const std::vector<std::filesystem::path>& files) {
        CJobDef job;
        job.header = std::make_unique<_tagJobArchiveHeader>();
        job.appInfo = std::make_unique<_tagJobAppInfo>();
        job.address = std::make_unique<_tagAddressInfo>();
        job.settings = std::make_unique<_tagJobSettings>();
        for (const auto& file : files) {
            job.files.push_back(std::make_unique<CJobFileDef>());
            job.files.back()->record = std::make_unique<_tagJobFileInfo>();
            // The path is split in two: /plans/a.tif is stored as folder "/plans" and name
            // "a.tif".
            WriteField(job.files.back()->record->folder, file.parent_path().string());
            WriteField(job.files.back()->record->name, file.filename().string());
        }
        return job;
    }
    static std::string PutZip(const std::filesystem::path& path,
                              const std::vector<std::pair<std::string, std::string>>& entries, bool locked = false) {
        zip_t* zip = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        for (const auto& [name, text] : entries) {
            // The final 0 leaves the buffer with the caller; libzip reads it only in zip_close, so
            // entries must live until then.
            const auto i = zip_file_add(zip, name.c_str(), zip_source_buffer(zip, text.data(), text.size(), 0), 0);
            if (locked) zip_file_set_encryption(zip, static_cast<zip_uint64_t>(i), ZIP_EM_AES_256, "x");
        }
        EXPECT_EQ(zip_close(zip), 0);
        return path;
    }
    static std::string PutTicket(const std::filesystem::path& path, int status = kJobPending,
                                 const char* drawing = "a.tif") {
        CJobDef job = MakeJob({std::filesystem::path("/plans") / drawing});
        job.settings->status = static_cast<int16_t>(status);
        std::filesystem::create_directories(path.parent_path());
        EXPECT_TRUE(CJobTicketArchiveSave(path).WriteJob(job));
        return path;
    }
    static std::string Read(const std::filesystem::path& path) {
        const auto bytes = ReadWholeFile(path);
        // A failed read becomes ordinary text, so a comparison shows it instead of stopping the
        // test.
        return bytes ? bytes.Value() : "(missing)";
    }

    QTemporaryDir place;
    // Members initialise in declaration order: place must precede root, and root must precede
    // folder.
    const std::filesystem::path root = place.path().toStdString();
    const std::filesystem::path folder = root / "Plots";
    CQueueInfo queue;
};
