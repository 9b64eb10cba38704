#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "jobs/listed_files.h"

// What the files of a hot folder are: one row for each kind in job_file_kinds.cpp. Whoever watches, reads, prints or
// files them asks here.

enum class JobForm {
    None,       // no job
    Ticket,     // of this system: it holds the job's status, and the queue alone changes it
    WorkOrder,  // its sets are tickets; it is sent as a whole
    Kestrin,
    List,    // other programs name drawings there
    Package  // becomes a folder with its jobs
};

struct JobFileKind {
    std::string_view extension = {};
    JobForm form = JobForm::None;
    bool arrives = true;             // to be printed; the others have ended or belong to a work order
    std::optional<int> result = {};  // JobStatus that its name tells
    /// For a list: what it names, there or not yet.
    Result<ListedFiles> (*drawings)(const std::string& path) = nullptr;
    /// Print options for the drawings that lie beside it, whoever else needs them.
    bool isOptions = false;

    /// It has tickets that tell what became of it.
    bool HoldsStatus() const { return form == JobForm::Ticket || form == JobForm::WorkOrder; }
    /// Other programs write it anew under its old name.
    bool MayComeAgain() const { return arrives && form != JobForm::None; }
    /// The queue's list has a row for it or, for a package, for its jobs.
    bool IsShown() const { return form != JobForm::None && form != JobForm::List && (arrives || result); }
};

/// By the extension, in any case.
const JobFileKind& KindOfJobFile(const std::string& path);
/// With their dots, of all that arrive.
std::vector<std::string> ArrivingExtensions();
/// What the job is called once it has ended so; empty when its name doesn't tell that.
std::string EndedName(const std::string& path, int status);
