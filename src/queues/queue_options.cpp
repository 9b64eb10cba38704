#include "queues/queue_options.h"

#include "records/job_records.h"

void TakeFinishing(_tagJobSettings& settings, const QueueOptions& options) {
    settings.foldMode = static_cast<int16_t>(options.foldMode);
    settings.foldMethod = options.foldPattern;
    settings.firstFoldOnly = options.firstFoldOnly;
    settings.customFoldWidth = options.customFoldWidth;
    settings.customFoldLength = options.customFoldLength;
    settings.punch = options.punch;
    settings.reinforce = options.reinforce;
    settings.bindingEdge = options.bindingEdge;
    settings.portraitFold = options.portraitFold;
}
