/*
 * Checks in one table how DeliveryOf() merges what the job, the queue, the printer, the site and
 * the last choice say about a delivery. The fixture builds printers, jobs and queues that differ
 * in a few telling fields. Describe() turns the resulting options into a short text, so that an
 * expectation reads as one line and a wrong field shows up in it.
 */
#include "windows/sendto/delivery.h"

#include <gtest/gtest.h>

#include "core/settings.h"
#include "platform/text.h"

namespace {

// Usual values are left out: an automatic roll, collated sets, the default tray and a job that
// isn't folded add nothing, so "1x front" also says that none of the other options was set.
std::string Describe(const QueueOptions& options) {
    std::string text = Format("%dx", options.sets);
    if (!options.collate) text += " loose";
    text += options.backToFront ? " back" : " front";
    if (options.roll != kJobRollAutomatic) text += Format(" roll %d", options.roll);
    if (options.sizePolicy == kJobSizeAny) text += " any size";
    if (options.passthru) text += " passthru";
    if (options.outputTray == 1) text += " alternate";
    if (!options.mediaBin.empty()) text += " " + options.mediaBin;
    if (options.foldMode == kJobFoldOn) text += Format(" fold %d", options.foldPattern);
    if (options.foldMode == kJobFoldCustom)
        text += Format(" fold %gx%g", double{options.customFoldWidth}, double{options.customFoldLength});
    return text;
}

/// "Plotter" stacks its sheets the other way.
struct DeliveryTest : testing::Test {
    DeliveryTest() {
        plotter.DeviceName = "Plotter";
        plotter.PrinterType = kPrinterOce;
        // This flag makes front to back the usual order on "Plotter"; "Wide" and "Small" lack it
        // and start with the back.
        plotter.IsProgrammedScanner = true;
        plotter.Rolls = 2;
        wide.DeviceName = "Wide";
        wide.PrinterType = kPrinterOce;
        wide.PassThruSubmit = true;
        wide.Rolls = small.Rolls = 8;
        small.DeviceName = "Small";
        small.PrinterType = kPrinterGeneric;

        // These three fields set printed apart from fresh. With them the cases also expect its
        // untouched fields to count as an order, which is why it comes out "loose" and "front"
        // where fresh follows the printer.
        printed.copies = 3;
        printed.sizePolicy = kJobSizeExact;
        printed.foldMode = kJobFoldOff;
        special = printed;
        special.backToFront = 1;
        special.roll = 2;
        special.sizePolicy = kJobSizeAny;
        special.outputTray = 1;
        special.collate = 1;
        special.foldMode = kJobFoldOn;
        special.foldMethod = kJobFoldEricsson;

        rolled = printed;
        // "Plotter" has two rolls, so roll 3 can't be used there: the cases expect automatic, or
        // roll 4 when the queue names it.
        rolled.roll = 3;

        queue.roll = 4;
        queue.backToFront = false;
        folding = queue;
        folding.backToFront = true;
        folding.foldMode = kJobFoldOn;
        folding.foldPattern = kJobFoldStandard;

        last.destinationKind = kDispatchPrint;
        last.printerName = "Plotter";
        last.sets = 5;
        last.backToFront = false;
        last.roll = 7;
        // A tray belongs to one printer: it is expected when the same place is used again and gone
        // when another printer is chosen.
        last.mediaBin = "Tray 2";
        last.passthru = true;

        site.file.foldMode = kJobFoldOn;
        site.file.foldMethod = kJobFoldAfnor;
        custom.file.foldMode = kJobFoldCustom;
        custom.settings.customFoldWidth = 8;
        // The length of a custom fold is taken from bindingLength, so 8 and 12 are described as
        // "fold 8x12".
        custom.settings.bindingLength = 12;
        // The last output tray is kept in the settings, outside the fixture. A value left there
        // could add "alternate" to the descriptions.
        CSettingsManager().SetLastOutputTray(0);
    }
    CDeviceInfo plotter, wide, small;
    _tagJobSettings fresh, printed, special, rolled;
    QueueOptions queue, folding, last;
    _tagDefaultJobSettings site, custom;
};

}  // namespace

TEST_F(DeliveryTest, WhoSaysSomethingFirstIsHeard) {
    // On "Plotter" back to front is unusual, so here it was a wish and goes along to "Wide". In
    // last the order is front, as usual on "Plotter", and "Wide" falls back to its own.
    QueueOptions reversed = last;
    reversed.backToFront = true;
    struct Case {
        const char* what;
        DeliverySources from;
        const char* shown;
    };
    // The cases go from the weaker voices to the stronger ones. With last from "Wide", for
    // example, "front" was a real choice and reaches "Small", while roll 7 is dropped on "Plotter"
    // with its two rolls.
    for (const Case& c : {
             Case{"a new job is printed as is usual there", {.job = &fresh, .printer = &plotter}, "1x front"},
             {"and elsewhere", {.job = &fresh, .printer = &wide}, "1x back passthru"},
             {"an opened job brings its order", {.job = &printed, .printer = &wide}, "3x loose front passthru"},
             {"and all else", {.job = &special, .printer = &plotter}, "3x back roll 2 any size alternate fold 2"},
             {"but for a roll that isn't there", {.job = &rolled, .printer = &plotter}, "3x loose front"},
             {"a queue says how it prints", {.job = &fresh, .queue = &queue}, "1x front roll 4"},
             {"unless the job does", {.job = &special, .queue = &queue}, "3x back roll 2 any size alternate fold 2"},
             {"for a roll that its printer has", {.job = &rolled, .printer = &plotter, .queue = &queue},
              "3x loose front roll 4"},
             {"it turns and folds all its jobs", {.job = &printed, .queue = &folding}, "3x loose back roll 4 fold 1"},

             {"the last choice stays for its printer",
              {.job = &special, .printer = &plotter, .last = &last, .isSamePlace = true},
              "5x front roll 7 passthru Tray 2"},
             {"another one gets what was asked for there",
              {.job = &printed, .printer = &wide, .last = &reversed, .lastPrinter = &plotter},
              "5x back roll 7 passthru"},
             {"over what the job asks for",
              {.job = &special, .printer = &wide, .last = &last, .lastPrinter = &plotter,
               .chosen = {.backToFront = false}},
              "5x front roll 7 any size passthru alternate"},
             {"not what was usual there", {.printer = &wide, .last = &last, .lastPrinter = &plotter},
              "5x back roll 7 passthru"},
             {"nor a roll that it hasn't", {.printer = &plotter, .last = &last, .lastPrinter = &wide}, "5x front"},
             {"nor files that it may not read", {.printer = &small, .last = &last, .lastPrinter = &wide},
              "5x front roll 7"},

             {"the site folds where the job says nothing", {.job = &fresh, .site = &site, .printer = &wide},
              "1x back passthru fold 3"},
             {"and into queues", {.job = &fresh, .site = &site, .queue = &queue}, "1x front roll 4 fold 3"},
             {"but not before a queue", {.job = &fresh, .site = &site, .queue = &folding}, "1x back roll 4 fold 1"},
             {"a job that was sent flat stays so", {.job = &printed, .site = &site, .printer = &plotter},
              "3x loose front"},
             {"or folded", {.job = &special, .site = &site, .printer = &plotter},
              "3x back roll 2 any size alternate fold 2"},
             {"a printer that isn't told of folding", {.job = &fresh, .site = &site, .printer = &small}, "1x back"},
             {"the site's own size", {.job = &fresh, .site = &custom, .printer = &plotter}, "1x front fold 8x12"},
         })
        EXPECT_EQ(Describe(DeliveryOf(c.from)), c.shown) << c.what;
}
