/*
 * Sets colour rendering on and off and checks that TakeProgramSettings hands the value to a job.
 */
#include "dispatch/program_settings.h"

#include <gtest/gtest.h>

#include "core/settings.h"
#include "dispatch/tests/fake_steps.h"

TEST(ProgramSettings, SayWhetherColorIsRendered) {
    const CSettingsManager settings;
    const bool before = settings.GetColorRender();
    // With both values tried, a fixed default can't pass.
    for (const bool color : {true, false}) {
        settings.SetColorRender(color);
        auto item = Job(kDispatchToFile, nullptr, {"a.plt"});
        TakeProgramSettings(*item);
        EXPECT_EQ(item->colorRender, color);
    }
    settings.SetColorRender(before);
}
