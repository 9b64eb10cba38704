/*
 * Works out which delivery to show for a job when a destination is chosen. DeliveryOf starts from
 * the last delivery, or else from the job, and fills in folding from the queue or the site. Unless
 * the place is the same, it then lays down what the destination usually does and puts the wishes
 * of the job, the last delivery and the operator on top. Later steps override earlier ones, so
 * their order is the order of precedence.
 */
#include "windows/sendto/delivery.h"

#include <algorithm>

#include "core/settings.h"
#include "dispatch/print_order.h"
#include "platform/text.h"

namespace {

/// What printers and queues decide where nobody else does.
void TakeUsual(QueueOptions& options, const CDeviceInfo& printer) {
    // Type and model must both match, letter case aside; all other printers start with the exact
    // size.
    const bool anySize = printer.PrinterType == kPrinterXerox && SameNoCase(printer.DeviceModel, "Xerox 721P");
    options.sizePolicy = anySize ? kJobSizeAny : kJobSizeExact;
    options.backToFront = !printer.IsProgrammedScanner;  // "Front to Back printing"
    options.passthru = printer.PassThruSubmit;
    options.roll = kJobRollAutomatic;
    options.outputTray = CSettingsManager().GetLastOutputTray();
}

// Only these five options are replaced. Sets and folding, which DeliveryOf has settled before,
// stay as they are.
void TakeUsual(QueueOptions& options, const QueueOptions& queue) {
    options.sizePolicy = queue.sizePolicy;
    options.backToFront = queue.backToFront;
    options.passthru = queue.passthru;
    options.roll = queue.roll;
    options.outputTray = queue.outputTray;
}

/// Until a job was printed its order says nothing.
bool HasOrder(const _tagJobSettings& job) { return job.sizePolicy != kJobSizeNotSet || job.backToFront != 0; }

/// Takes over what somebody asked for at another printer.
void TakeWishes(QueueOptions& options, const QueueOptions& last, const CDeviceInfo* lastPrinter) {
    // Without a known last printer this keeps the defaults of QueueOptions, and the size rule is
    // compared with those.
    QueueOptions usual;
    if (lastPrinter) TakeUsual(usual, *lastPrinter);
    if (last.sizePolicy != usual.sizePolicy) options.sizePolicy = last.sizePolicy;
    // For a known printer, its own usual order is no wish. If the printer is unknown the two can't
    // be told apart, so the last order is taken as it is.
    if (!lastPrinter || last.backToFront != usual.backToFront) options.backToFront = last.backToFront;
    if (last.roll != kJobRollAutomatic) options.roll = last.roll;
    if (last.outputTray >= 0) options.outputTray = last.outputTray;
    // What one printer reads may be letters for another.
    if (!lastPrinter && last.passthru) options.passthru = true;
}

void TakeWishes(QueueOptions& options, const _tagJobSettings& job) {
    const QueueOptions asked = OptionsForJob({}, job);
    if (asked.sizePolicy != kJobSizeExact) options.sizePolicy = asked.sizePolicy;
    // The job's own field is read here, because a 0 counts as a wish only once the job has an
    // order; before that it means nothing was asked.
    if (HasOrder(job)) options.backToFront = job.backToFront != 0;
    if (asked.roll != kJobRollAutomatic) options.roll = asked.roll;
    if (asked.outputTray > 0) options.outputTray = asked.outputTray;
    if (asked.passthru) options.passthru = true;
}

void TakeChoices(QueueOptions& options, const DeliveryChoices& chosen) {
    options.sizePolicy = chosen.sizePolicy.value_or(options.sizePolicy);
    options.roll = chosen.roll.value_or(options.roll);
    options.backToFront = chosen.backToFront.value_or(options.backToFront);
    // An empty optional doesn't equal false, so this holds only when the operator switched the
    // option off.
    if (chosen.passthru == false) options.passthru = false;  // only the refusal holds for other printers
}

// Works on a copy of the site's settings, since the folding fields are kept apart in its file part
// and must be merged before TakeFinishing reads them.
void TakeSiteFolding(QueueOptions& options, const _tagDefaultJobSettings& site, const CDeviceInfo* printer) {
    _tagJobSettings folding = site.settings;
    folding.foldMode = site.file.foldMode;
    // These fold by presets of their own.
    folding.foldMethod = printer && printer->PrinterType == kPrinterRoz ? kJobFoldMethodNotSet : site.file.foldMethod;
    folding.firstFoldOnly = site.file.firstFoldOnly;
    folding.punch = site.file.punch;
    folding.reinforce = site.file.reinforce;
    if (folding.customFoldLength <= 0) folding.customFoldLength = folding.bindingLength;  // as its page stores it
    TakeFinishing(options, folding);
}

}  // namespace

// Options that are equal on both sides keep what an earlier call noted, so choices add up when the
// operator visits several printers.
void DeliveryChoices::Note(const QueueOptions& shown, const QueueOptions& left) {
    if (left.sizePolicy != shown.sizePolicy) sizePolicy = left.sizePolicy;
    if (left.roll != shown.roll) roll = left.roll;
    if (left.backToFront != shown.backToFront) backToFront = left.backToFront;
    if (left.passthru != shown.passthru) passthru = left.passthru;
}

bool Folds(int foldMode) { return foldMode == kJobFoldOn || foldMode == kJobFoldCustom; }

QueueOptions DeliveryOf(const DeliverySources& from) {
    QueueOptions options;
    options.foldMode = kJobFoldNotSet;
    if (from.last) {
        options = *from.last;
    } else if (from.job) {
        // Stays within 1 to 999: a job with 0 copies shows one set, one with 1500 shows 999.
        options.sets = std::clamp<int>(from.job->copies, 1, 999);
        options.collate = options.sets == 1 || from.job->collate != 0;  // a single set says nothing of more
        if (from.job->foldMode != kJobFoldNotSet) TakeFinishing(options, *from.job);
    }
    // Comes before the site's defaults, and applies even if the job says not to fold. Folding that
    // the job or the last delivery already asks for is not replaced.
    if (from.queue && Folds(from.queue->foldMode) && !Folds(options.foldMode)) {
        _tagJobSettings folding;  // it folds all its jobs
        TakeFinishing(folding, *from.queue);
        TakeFinishing(options, folding);
    }
    // Only a mode that is still not set lets the site decide; an explicit mode without folding
    // keeps the defaults out.
    if (options.foldMode == kJobFoldNotSet && from.site && Folds(from.site->file.foldMode) &&
        TakesPart(kFinishing, kDispatchPrint, from.printer))
        TakeSiteFolding(options, *from.site, from.printer);
    if (from.last && from.isSamePlace) return options;

    options.paperSizeName.clear();
    options.mediaBin.clear();
    if (from.queue) TakeUsual(options, *from.queue);
    else if (from.printer) TakeUsual(options, *from.printer);
    // Kept before the wishes are applied, as the way back. On a printer with 2 rolls a wish for
    // roll 3 returns to this value; a roll count of 0 sets no limit.
    const int usualRoll = options.roll;
    if (from.job) TakeWishes(options, *from.job);
    // For a queue only the job's wishes count. For a printer the last delivery goes over them, and
    // the operator's choices go over both.
    if (from.last && !from.queue) {
        TakeWishes(options, *from.last, from.lastPrinter);
        TakeChoices(options, from.chosen);
    }
    if (from.printer && from.printer->Rolls > 0 && options.roll > from.printer->Rolls &&
        TakesPart(kRollAndFeed, kDispatchPrint, from.printer))
        options.roll = usualRoll;
    if (from.queue && from.queue->backToFront) options.backToFront = true;  // it does so with all its jobs
    return options;
}
