/*
 * Builds the sender's side of a work order for the tests: drawings, job tickets and the order that
 * refers to them. A test makes drawings with File, gathers them with List, writes them into a
 * ticket with SaveJob and hands the path of that ticket to AddSet. Each drawing contains its own
 * name, so a copy in a package tells which source it came from, even after it was renamed or
 * moved.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "jobs/job_ticket.h"
#include "jobs/tests/temp_folder.h"
#include "platform/identity.h"
#include "platform/text.h"
#include "records/work_order.h"

/// Jobs on the disk of a customer, and orders of them.
class OrderTest : public testing::Test {
protected:
    std::string Put(const std::string& name, const std::string& bytes) const {
        // Names may contain folders, as "a/plan.plt", and these have to exist before the file is
        // written.
        std::filesystem::create_directories(GetFilePart(own.In(name), FilePart::Folder));
        return own.Put(name, bytes);
    }
    /// A file of a job with the content "text of NAME".
    std::unique_ptr<CJobFileDef> File(const std::string& name) const {
        const std::string path = Put(name, "text of " + name);
        auto file = CreateJobFileDef("1.0");
        WriteField(file->record->folder, GetFilePart(path, FilePart::Folder));
        WriteField(file->record->name, GetFilePart(path, FilePart::Name));
        return file;
    }
    std::string SaveJob(const std::string& name, JobFileList files) const {
        CJobDef job;
        job.header = std::make_unique<_tagJobArchiveHeader>();
        job.settings = std::make_unique<_tagJobSettings>();
        job.address = std::make_unique<_tagAddressInfo>();
        job.appInfo = std::make_unique<_tagJobAppInfo>();
        WriteField(job.settings->jobName, name);
        job.settings->status = kJobPrinted;  // by the customer
        // Has to be counted before the move below takes the files away.
        job.header->fileCount = static_cast<int16_t>(files.size());
        job.files = std::move(files);
        // The ticket gets a random file name, so several jobs can have the same job name without
        // overwriting each other.
        const std::string path = own.In(RandomName(8) + ".pjt");
        EXPECT_TRUE(CJobTicketArchiveSave(path).WriteJob(job));
        return path;
    }
    template <class... Files>
    static JobFileList List(Files... files) {
        // The files are owned by unique pointers, which an initializer list could not hand over,
        // so they are moved in one by one, in the order of the arguments.
        JobFileList list;
        (list.push_back(std::move(files)), ...);
        return list;
    }
    /// A set with one recipient for each number of sets.
    static void AddSet(_tagWorkOrderData& order, const std::string& name, const std::string& jobPath,
                       std::vector<int> recipients) {
        auto set = std::make_unique<_tagMOSectionInfo>();
        set->Name = name;
        set->JobPath = jobPath;
        order.Sections.push_back(std::move(set));
        auto companion = std::make_unique<_tagMOSectionExtInfo>();
        for (const int sets : recipients) {
            CBaseDistributionInfo recipient;
            // The markup in the name shows whether a summary page escapes it.
            WriteField(recipient.address.contactName, "Ann <b>");
            WriteField(recipient.binding, "Staple");
            recipient.sets = static_cast<int16_t>(sets);
            AddDistributionCopy(companion->Distributions, recipient);
        }
        // Recipients are found by the name of the set, so a second set of the same name would
        // replace those of the first.
        order.SectionExtInfo[name] = std::move(companion);
    }
    /// The files below a folder.
    static std::set<std::string> Names(const std::string& folder) {
        // Sorted, because the directory iterator promises no order. Folders are left out, so an
        // empty one goes unnoticed.
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
            if (!entry.is_directory()) names.insert(entry.path().lexically_relative(folder).string());
        }
        return names;
    }

    TempFolder own, out;
};
