/*
 * Checks how texts and codes of job records are read, mostly with tables of an input and its
 * expected results. The zoom goes through both directions, so that the loss by rounding is pinned
 * down, too. The colour-set test is the one that works on disk: it makes two temporary folders and
 * deletes them at its end.
 */
#include "records/job_values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

TEST(JobValues, SizeTexts) {
    struct Case { const char* text; float width, height; const char* units; };
    for (const Case& c : {Case{"36 x 24 in", 36, 24, "in"},
                          {"36*24", 36, 24, ""},
                          {"A4", 4, 0, ""},
                          {"36.00x0 mm", 36, 0, "mm"},
                          {"12.5X-3", 12.5f, -3, ""},
                          {"1234567890123x1", 12345678901.f, 1, ""},
                          {"in 36x24", 0, 0, "inx"}}) {
        SCOPED_TRACE(c.text);
        // No row expects -1 or "old", so an output that is not written shows.
        float width = -1, height = -1;
        std::string units = "old";
        EXPECT_TRUE(ParseSizeText(c.text, width, height, units));
        EXPECT_EQ(width, c.width);
        EXPECT_EQ(height, c.height);
        EXPECT_EQ(units, c.units);
    }
    float width = -1, height = -1;
    std::string units = "old";
    EXPECT_FALSE(ParseSizeText("", width, height, units));
    EXPECT_EQ(width, -1);
    EXPECT_EQ(units, "old");

    EXPECT_EQ(GetSizeWidth("36X24"), 36);
    EXPECT_EQ(GetSizeHeight("36X24"), 24);
    // ParseSizeText reads "*" as a separator, GetSizeHeight doesn't.
    EXPECT_EQ(GetSizeHeight("36*24"), 0);
}

// 99.9999 is printed as 1.0000e+02 and stored as -100, negated although it is whole by then.
// 12345.6 has no digit left for the fraction. 0.5, 40000 and NaN end at the limits.
TEST(JobValues, ZoomComesBackAsItWasSplit) {
    struct Case { float percent; int16_t zoom; uint8_t fraction; float back; };
    for (const Case& c : {Case{100, 100, 0, 100},
                          {12.5f, -12, 50, 12.5f},
                          {12.05f, -12, 5, 12.05f},
                          {99.9999f, -100, 0, 100},
                          {1234.56f, -1234, 6, 1234.6f},
                          {12345.6f, -12346, 0, 12346},
                          {0.5f, 1, 0, 1},
                          {40000, 32767, 0, 32767},
                          {std::numeric_limits<float>::quiet_NaN(), 1, 0, 1}}) {
        SCOPED_TRACE(c.percent);
        int16_t zoom = 0;
        uint8_t fraction = 99;
        SplitZoomPercent(c.percent, zoom, fraction);
        EXPECT_EQ(zoom, c.zoom);
        EXPECT_EQ(fraction, c.fraction);
        EXPECT_FLOAT_EQ(GetZoomPercent(zoom, fraction), c.back);
    }
}

TEST(JobValues, RotationCodes) {
    // -1, -3, -4 and -7 are the ends of the two decoded ranges; -8 and 90 lie outside and stay.
    const int16_t codes[][2] = {{0, 0}, {-1, 90}, {-2, 180}, {-3, 270}, {-4, -1}, {-7, -4}, {-8, -8}, {90, 90}};
    for (const auto& [stored, degrees] : codes) EXPECT_EQ(DecodeRotationCode(stored), degrees) << stored;
}

TEST(JobValues, PathParts) {
    // The parts stand in the order of PathPart, as the loop casts 0 to 4 to it.
    struct Case { const char* path; const char* parts[5]; };
    for (const Case& c : {Case{"C:\\plots\\a.b.plt", {"a.b.plt", "a.b", "plt", "C:\\plots", "C:\\plots\\a.b"}},
                          {"/jobs.old/plan", {"plan", "plan", "/jobs.old/plan", "/jobs.old", ""}},
                          {"plan.plt", {"plan.plt", "plan", "plt", "", "plan"}}}) {
        for (int mode = 0; mode < 5; ++mode)
            EXPECT_EQ(GetPathPart(c.path, static_cast<PathPart>(mode)), c.parts[mode]) << c.path << mode;
    }
}

// The steps build on each other. Nothing exists at first, so the temporary folder is named; then a
// file in the job's folder is found; a whole path to a missing file still leads there by its name;
// once that file exists too, it wins.
TEST(JobValues, ColorSetIsLookedForInTurn) {
    const std::string jobs = MakeTempFolder(PrivateTempFolder(), "job").Value();
    const std::string other = MakeTempFolder(PrivateTempFolder(), "other").Value();
    _tagJobSettings settings;
    const std::string name = ReadField(settings.colorSet);
    EXPECT_EQ(GetColorSetPath(&settings, &jobs), JoinPath({PrivateTempFolder(), name}));
    // An empty file will do, as only its existence counts.
    ASSERT_TRUE(SaveWholeFile(JoinPath({jobs, name}), ""));
    EXPECT_EQ(GetColorSetPath(&settings, &jobs), JoinPath({jobs, name}));
    WriteField(settings.colorSet, JoinPath({other, name}));
    EXPECT_EQ(GetColorSetPath(&settings, &jobs), JoinPath({jobs, name}));
    ASSERT_TRUE(SaveWholeFile(JoinPath({other, name}), ""));
    EXPECT_EQ(GetColorSetPath(&settings, &jobs), JoinPath({other, name}));
    EXPECT_EQ(GetColorSetPath(nullptr, &jobs), "");
    DeleteFolder(jobs);
    DeleteFolder(other);
}
