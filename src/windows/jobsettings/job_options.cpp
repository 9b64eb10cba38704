/*
 * Converts between the records a job is stored in and the plain values that the pages edit, and
 * decides what the two placement boxes mean. FromRecords takes some values from the job and others
 * from the file record. ToRecords writes several of them to both, so that the two agree
 * afterwards.
 */
#include "windows/jobsettings/job_options.h"

#include <algorithm>
#include <cstdint>

#include "platform/text.h"

JobOptions JobOptions::FromRecords(const _tagDefaultJobSettings& records) {
    const _tagJobSettings& job = records.settings;
    const _tagJobFileInfo& file = records.file;
    JobOptions o;
    o.user = ReadField(job.userName);
    o.account = ReadField(job.account);
    o.jobName = ReadField(job.jobName);
    o.projectName = ReadField(job.projectName);
    o.projectNumber = ReadField(job.projectNumber);
    o.copies = job.copies;
    // A zoom of 0 becomes "0", which the General page shows as no choice.
    o.zoom = std::to_string(job.zoom);
    o.paperSize = ReadField(job.paperSize);
    o.rotation = job.rotation;
    o.mirror = job.mirror != 0;
    o.media = job.media;
    o.cutting = job.cutting;
    o.cutLength = double{file.cutLength};
    o.zoomAdjustment = file.zoomAdjustment;
    o.sizePolicy = file.mediaFallback;
    o.manualFeed = job.roll == kJobRollManualFeed;
    o.placement = job.placement;
    o.offsetX = double{file.shiftX};
    o.offsetY = double{file.shiftY};
    o.stripLeading = double{file.stripLeading};
    o.stripTrailing = double{file.stripTrailing};
    o.addLeading = double{file.addLeading};
    o.addTrailing = double{file.addTrailing};
    o.folding = file.foldMode;
    // The options hold a single finishing, so punching wins when the record has both flags.
    o.finishing = file.punch ? kFinishPunch : file.reinforce ? kFinishReinforce : kFinishNone;
    o.bindingEdge = double{job.bindingEdge};
    o.bindingLength = double{job.bindingLength};
    o.bindingWidth = double{job.customFoldWidth};
    o.foldMethod = file.foldMethod;
    o.firstFoldOnly = file.firstFoldOnly != 0;
    o.address = records.address;
    return o;
}

void JobOptions::ToRecords(_tagDefaultJobSettings& records) const {
    _tagJobSettings& job = records.settings;
    _tagJobFileInfo& file = records.file;
    WriteField(job.userName, user);
    WriteField(job.account, account);
    WriteField(job.jobName, jobName);
    WriteField(job.projectName, projectName);
    WriteField(job.projectNumber, projectNumber);
    job.copies = static_cast<int16_t>(std::clamp(copies, 0, INT16_MAX));
    // Clamped before the cast, which would otherwise wrap: a typed 70000 is stored as 32767.
    job.zoom = static_cast<int16_t>(std::clamp(ToInt(zoom), INT16_MIN, INT16_MAX));
    WriteField(job.paperSize, paperSize);
    job.rotation = static_cast<int16_t>(rotation);
    job.mirror = mirror;
    job.media = media;
    job.cutting = cutting;
    file.cutLength = static_cast<float>(cutLength);
    job.zoomAdjustment = file.zoomAdjustment = zoomAdjustment;
    job.sizePolicy = file.mediaFallback = sizePolicy;
    // The roll is touched only when the answer changes. A job with some other roll keeps it as
    // long as manual feed stays off.
    if (manualFeed != (job.roll == kJobRollManualFeed)) job.roll = manualFeed ? kJobRollManualFeed : kJobRollNone;
    job.placement = placement;
    file.shiftX = static_cast<float>(offsetX);
    file.shiftY = static_cast<float>(offsetY);
    file.stripLeading = static_cast<float>(stripLeading);
    file.stripTrailing = static_cast<float>(stripTrailing);
    file.addLeading = static_cast<float>(addLeading);
    file.addTrailing = static_cast<float>(addTrailing);
    job.foldMode = file.foldMode = static_cast<int16_t>(folding);
    // Both flags come from the one value, so at most one of them is set afterwards.
    job.punch = file.punch = finishing == kFinishPunch;
    job.reinforce = file.reinforce = finishing == kFinishReinforce;
    job.bindingEdge = static_cast<float>(bindingEdge);
    job.bindingLength = static_cast<float>(bindingLength);
    job.customFoldWidth = static_cast<float>(bindingWidth);
    job.foldMethod = file.foldMethod = foldMethod;
    job.firstFoldOnly = file.firstFoldOnly = firstFoldOnly;
    records.address = address;
}

// Values from 0 to kJobPlaceTitleBlock are positions; all others, negative ones too, count as an
// offset. Nothing is never returned.
PlacedBy PlacementOf(int placement) {
    return placement >= 0 && placement <= kJobPlaceTitleBlock ? PlacedBy::Position : PlacedBy::Offset;
}

// Unticking a box that isn't in force changes nothing: with Offset in force, unticking Position
// leaves Offset.
PlacedBy AfterPlacementClick(PlacedBy now, PlacedBy box, bool ticked) {
    if (ticked) return box;
    return now == box ? PlacedBy::Nothing : now;
}
