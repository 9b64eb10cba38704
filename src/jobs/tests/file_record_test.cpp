#include "jobs/file_record.h"

#include <gtest/gtest.h>

#include "drawing/stamps/stamp_file.h"
#include "jobs/tests/temp_folder.h"
#include "platform/text.h"

namespace {

TEST(FileRecord, StampsLieAtTheirAnchorAndOffset) {
    const TempFolder folder;
    const auto drawing = CreateJobFileDef("1.0");
    WriteField(drawing->record->paperSize, "24x36");
    drawing->record->orientation = kJobOrientationLandscape;
    struct Case {
        int anchor;
        float offsetX, offsetY;
        int placement;
        float shiftX, shiftY;
    };
    for (const Case& c : {Case{0, 0, 0, 0, 0, 0},
                          {8, 0, 0, 8, 0, 0},
                          {8, -25.4f, -50.8f, kJobPlaceByOffset, 36 - 3 - 1, 24 - 1 - 2},
                          {1, 0, 25.4f, kJobPlaceByOffset, 16.5f, 1}}) {
        SCOPED_TRACE(testing::Message() << c.anchor << " " << c.offsetX);
        CStampState state;
        state.m_Lines = {"VOID"};
        state.m_nAnchor = c.anchor;
        state.m_fOffsetX = c.offsetX, state.m_fOffsetY = c.offsetY;
        CPersistStampState file;
        file.m_fStampWidth = 3, file.m_fStampHeight = 1;
        ASSERT_TRUE(file.Write(folder.In("void.psf"), state));
        CJobFileDef stamp;
        stamp.record = std::make_unique<_tagJobFileInfo>();
        ASSERT_TRUE(InitJobFileFromPath(folder.In("void.psf"), stamp));
        PlaceStamp(*stamp.record, *drawing->record);
        EXPECT_EQ(stamp.record->placement, c.placement);
        EXPECT_NEAR(stamp.record->shiftX, c.shiftX, 0.01);
        EXPECT_NEAR(stamp.record->shiftY, c.shiftY, 0.01);
    }
}

}  // namespace
