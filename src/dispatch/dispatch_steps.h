#pragma once

#include <functional>
#include <memory>

#include "dispatch/dispatcher.h"
#include "dispatch/driver_printing.h"
#include "dispatch/file_preparation.h"
#include "dispatch/print_to_file.h"

/// What the way of an item calls; tests put their own in its place. A failure names file, step and cause; one without a
/// text means that the operator cancelled.
struct DispatchSteps {
    /// Brings a device up to date: it may have another address since the job was posted, or be gone.
    std::function<Status(CDeviceInfo&)> updateDevice = [](CDeviceInfo&) { return Status(); };
    std::function<std::unique_ptr<IDispatcher>(CDispatchInfo&)> createDispatcher = CreateDispatcher;
    std::function<Status(CDispatchInfo&, JobFileList&, bool, const SendPreparedFile&)> prepareFiles = ProcessJobFiles;
    std::function<Status(CDispatchInfo&)> printWithDriver = PrintWithDriver;
    std::function<Status(CDispatchInfo&)> printToFile = PrintToFile;
};
