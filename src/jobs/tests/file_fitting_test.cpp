#include "jobs/file_fitting.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/text.h"
#include "records/job_values.h"

namespace {

/// "11.00x8.50: 0,0 3,1": the sheet, then the places of the file and of its overlays.
std::string Layout(const CJobFileDef& file) {
    const auto place = [](const _tagJobFileInfo& record) {
        return record.placement == kJobPlaceByOffset ? Format(" %g,%g", double{record.shiftX}, double{record.shiftY})
                                                     : Format(" ?%d", record.placement);
    };
    std::string text = ReadField(file.record->paperSize) + ":" + place(*file.record);
    for (const auto& overlay : file.overlays) text += place(*overlay->record);
    return text;
}

}  // namespace

TEST(FileFitting, ASheetIsTurnedOnlyToHoldItsDrawings) {
    struct Overlay {
        const char* size;
        float x, y;
        int enabled = 1;
    };
    struct Case {
        const char *name, *drawing, *sheet, *layout;
        std::function<void(_tagJobFileInfo&)> change = {};
        std::vector<Overlay> overlays = {};
    };
    const auto code = [](int placement) { return [placement](_tagJobFileInfo& r) { r.placement = placement; }; };
    const auto shift = [](float x, float y) { return [x, y](_tagJobFileInfo& r) { r.shiftX = x, r.shiftY = y; }; };
    for (const Case& c : std::vector<Case>{
             {"across", "36x24", "24x36", "36x24: 0,0"},
             {"in the middle", "36x24", "24x36", "36x24: ?4", code(kJobPlaceCenter)},
             {"turned alone", "24x36", "24x36", "36x24: 0,0", [](auto& r) { r.rotation = 90; }},
             {"whole", "20x20", "24x36", "24x36: 2,10", shift(2, 10)},
             {"larger than both", "36x30", "24x36", "24x36: 0,0"},
             {"a little larger than both", "36.3x24.2", "24x36", "36x24: 0,0"},
             {"a little larger, and nearly square", "24.3x24", "24x24.2", "24x24.2: 0,0"},
             {"a part that was chosen", "36x24", "24x36", "24x36: 0,0",
              [](auto& r) { r.cropWidth = r.cropHeight = 5; }},
             {"pushed back onto it", "34x22", "24x36", "36x24: 2,2", shift(5, 9)},
             {"with a detail", "36x24", "24x36", "36x24: 0,0 3,1", shift(-1, 2), {{"4x4", 2, 3}}},
             {"with another drawing beside it", "24x36", "36x48", "48x36: 0,0 24,0", {}, {{"24x36", 24, 0}}},
             {"with one below it", "24x12", "36x24", "24x36: 0,0 0,12", code(kJobPlaceCenter), {{"24x24", 6, 18}}},
             {"a sheet of a panel", "34x22", "29x36", "29x36: 0,0 34,0", {}, {{"24x36", 34, 0, 0}}}}) {
        SCOPED_TRACE(c.name);
        CJobFileDef file;
        const auto make = [](const char* size) {
            auto record = std::make_unique<_tagJobFileInfo>();
            WriteField(record->drawingSize, size);
            record->placement = kJobPlaceByOffset;
            return record;
        };
        file.record = make(c.drawing);
        WriteField(file.record->paperSize, c.sheet);
        if (c.change) c.change(*file.record);
        for (const Overlay& overlay : c.overlays) {
            _tagJobFileInfo& record = *(file.overlays.emplace_back(new CJobFileDef)->record = make(overlay.size));
            record.shiftX = overlay.x, record.shiftY = overlay.y;
            record.enabled = static_cast<uint8_t>(overlay.enabled);
        }
        TurnSheetToHold(file);
        EXPECT_EQ(Layout(file), c.layout);
        TurnSheetToHold(file);
        EXPECT_EQ(Layout(file), c.layout) << "again";
    }
}
