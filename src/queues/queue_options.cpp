#include "queues/queue_options.h"

#include <algorithm>

#include "platform/text.h"
#include "records/job_records.h"

void TakeFinishing(_tagJobSettings& settings, const QueueOptions& options) {
    settings.foldMode = static_cast<int16_t>(options.foldMode);
    settings.foldMethod = settings.foldPattern = options.foldPattern;
    WriteField(settings.foldPatternName, options.foldPatternName);
    settings.folderKind = static_cast<uint8_t>(options.folderKind);
    settings.firstFoldOnly = options.firstFoldOnly;
    settings.customFoldWidth = options.customFoldWidth;
    settings.customFoldLength = options.customFoldLength;
    settings.punch = options.punch;
    settings.reinforce = options.reinforce;
    settings.bindingEdge = options.bindingEdge;
    settings.portraitFold = options.portraitFold;
}

void TakeFinishing(QueueOptions& options, const _tagJobSettings& settings) {
    options.foldMode = settings.foldMode;
    options.foldPattern = options.foldPatternCopy = settings.foldMethod;
    options.foldPatternName = ReadField(settings.foldPatternName);
    options.folderKind = settings.folderKind;
    options.firstFoldOnly = settings.firstFoldOnly != 0;
    options.customFoldWidth = settings.customFoldWidth;
    options.customFoldLength = settings.customFoldLength;
    options.punch = settings.punch != 0;
    options.reinforce = settings.reinforce != 0;
    options.bindingEdge = settings.bindingEdge;
    options.portraitFold = settings.portraitFold != 0;
}

QueueOptions OptionsForJob(QueueOptions options, const _tagJobSettings& settings) {
    options.sets = std::clamp<int>(settings.copies, 1, 999);
    options.collate = settings.collate != 0;
    if (settings.roll != kJobRollNone && settings.roll != kJobRollAutomatic) options.roll = settings.roll;
    if (settings.sizePolicy != kJobSizeNotSet) options.sizePolicy = settings.sizePolicy;
    if (settings.backToFront != 0) options.backToFront = true;
    if (settings.outputTray != 0) options.outputTray = settings.outputTray;
    // Where neither of them folds, the site's defaults do, unless somebody said that this job is to stay flat.
    const bool folds = options.foldMode == kJobFoldOn || options.foldMode == kJobFoldCustom;
    if (settings.foldMode == kJobFoldOn || settings.foldMode == kJobFoldCustom) TakeFinishing(options, settings);
    else if (!folds) options.foldMode = settings.foldMode;
    options.passthru = options.passthru || settings.passthrough != 0;
    return options;
}
