#pragma once

#include <optional>

#include "devices/device_record.h"
#include "queues/queue_options.h"
#include "records/job_records.h"

/// What the operator changed himself of a delivery at a printer. What he was merely shown there is no choice.
struct DeliveryChoices {
    std::optional<int> sizePolicy = {}, roll = {};
    std::optional<bool> backToFront = {}, passthru = {};

    /// Adds what he left otherwise than it was shown.
    void Note(const QueueOptions& shown, const QueueOptions& left);
};

/// Who has a say in how a job is delivered; null where there is none.
struct DeliverySources {
    const _tagJobSettings* job = nullptr;
    const _tagDefaultJobSettings* site = nullptr;

    // Where it goes: neither while nothing is chosen. A queue may have a printer that this station doesn't know.
    const CDeviceInfo* printer = nullptr;
    const QueueOptions* queue = nullptr;

    /// What was chosen last; it counts before the job, which it was made for.
    const QueueOptions* last = nullptr;
    bool isSamePlace = false;                  // for this very printer or queue: all of it stays
    const CDeviceInfo* lastPrinter = nullptr;  // else for this one: what differs from its usual way does
    DeliveryChoices chosen = {};               // and so does this, even where it is the usual way
};

/// Of a JobFoldMode.
bool Folds(int foldMode);

/// How the "Send Job to" sheet shows the job's delivery until the operator changes it.
QueueOptions DeliveryOf(const DeliverySources& from);
