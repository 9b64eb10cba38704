/*
 * Moves overlays along when the sheet under them changes its size. MoveToSheet asks LiesByRule
 * whether a stamp lies where PlaceStamp would put it on the old sheet; if so it is placed by the
 * rule again, else KeepFromNearerEdge shifts each axis by itself. FollowSheet needs the file's
 * record from before the change, since the new one no longer tells the old sheet.
 */
#include "jobs/overlay_places.h"

#include <algorithm>
#include <cmath>

#include "jobs/file_record.h"
#include "jobs/file_sizes.h"
#include "jobs/size_texts.h"

float KeepFromNearerEdge(float at, float length, float side, float newSide) {
    constexpr float kRounding = 0.01f;
    const float beyond = side - at - length;
    // With at 30, length 4 and side 36, 2 inches lie beyond; on a side of 48 it goes to 48 - 2 - 4
    // = 42.
    const float moved = beyond < at ? newSide - beyond - length : at;
    const bool isBetween = at > -kRounding && beyond > -kRounding;
    // What already stuck out over an edge isn't forced back onto the sheet.
    return isBetween ? std::clamp(moved, 0.f, std::max(newSide - length, 0.f)) : moved;
}

bool LiesByRule(const _tagJobFileInfo& stamp, const _tagJobFileInfo& sheetOf, const StampRules& rules) {
    _tagJobFileInfo ruled = stamp;
    if (!PlaceStamp(ruled, sheetOf, rules)) return false;
    constexpr float kNear = 0.05f;  // sizes are stored in few digits
    const Sides sheet = SheetOf(sheetOf), image = ImageOf(stamp);
    const auto place = [&](_tagJobFileInfo record) {
        GetAlignmentOffsets(image.width, image.height, sheet.width, sheet.height, record.placement, record.shiftX,
                            record.shiftY);
        return Sides{record.shiftX, record.shiftY};
    };
    const Sides now = place(stamp), wanted = place(ruled);
    return std::abs(now.width - wanted.width) < kNear && std::abs(now.height - wanted.height) < kNear;
}

void MoveToSheet(_tagJobFileInfo& overlay, const _tagJobFileInfo& sheetOf, const _tagJobFileInfo& otherSheetOf,
                 const StampRules& rules) {
    if (overlay.placement != kJobPlaceByOffset) return;  // it follows from the sheet
    const Sides from = SheetOf(sheetOf), to = SheetOf(otherSheetOf), image = ImageOf(overlay);
    if (from.width == to.width && from.height == to.height) return;
    if (LiesByRule(overlay, sheetOf, rules)) {
        PlaceStamp(overlay, otherSheetOf, rules);
        return;
    }
    if (from.IsEmpty() || to.IsEmpty()) return;
    overlay.shiftX = KeepFromNearerEdge(overlay.shiftX, image.width, from.width, to.width);
    overlay.shiftY = KeepFromNearerEdge(overlay.shiftY, image.height, from.height, to.height);
}

void FollowSheet(CJobFileDef& file, const _tagJobFileInfo& before, const StampRules& rules) {
    for (const auto& overlay : file.overlays) MoveToSheet(*overlay->record, before, *file.record, rules);
}
