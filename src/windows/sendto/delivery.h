#pragma once

#include <optional>

#include "devices/device_record.h"
#include "queues/queue_options.h"
#include "records/job_records.h"

// A job's delivery is what "Send Job to" asks beside the destination: sets, folding, roll, order, size rule and tray.

/// The options that the operator has changed by hand. A value that a printer merely showed is no choice.
struct DeliveryChoices {
    std::optional<int> sizePolicy = {}, roll = {};
    std::optional<bool> backToFront = {}, passthru = {};

    /// Records each option that differs between how the page was shown and how the operator left it.
    void Note(const QueueOptions& shown, const QueueOptions& left);
};

/// All that has a say in a job's delivery; a pointer is null where there is no such source.
struct DeliverySources {
    const _tagJobSettings* job = nullptr;
    const _tagDefaultJobSettings* site = nullptr;  // the saved "Job Defaults"

    // The destination; both are null while none is chosen. With a queue, `printer` is the queue's printer, or null
    // when this station doesn't know that printer.
    const CDeviceInfo* printer = nullptr;
    const QueueOptions* queue = nullptr;

    /// The delivery that was last shown or sent for this job. It goes before the job's own settings.
    const QueueOptions* last = nullptr;
    bool isSamePlace = false;                  // `last` was for this very printer or queue, and is kept whole
    const CDeviceInfo* lastPrinter = nullptr;  // else `last` was for this printer: what is unusual for it is kept
    DeliveryChoices chosen = {};               // is kept too, even where it is usual for `lastPrinter`
};

/// Whether a JobFoldMode asks for folding.
bool Folds(int foldMode);

/// The delivery that "Send Job to" shows for a destination until the operator changes it.
QueueOptions DeliveryOf(const DeliverySources& from);
