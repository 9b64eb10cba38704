#include "dispatch/sheet_record.h"

#include <cstring>

namespace {

template <auto... Fields>
void Take(const _tagJobFileInfo& from, _tagJobFileInfo& to) {
    (std::memcpy(&(to.*Fields), &(from.*Fields), sizeof(to.*Fields)), ...);
}

}  // namespace

_tagJobFileInfo WithoutDrawing(const _tagJobFileInfo& record) {
    using File = _tagJobFileInfo;
    File plain;
    // Which file it is.
    Take<&File::version, &File::folder, &File::name, &File::sourceFolder, &File::sourceName, &File::fileId,
         &File::fileType, &File::bitsPerPixel, &File::pixelSize, &File::resolutionX, &File::resolutionY,
         &File::printType, &File::colorMode, &File::setting808, &File::text1544, &File::text1594>(record, plain);
    // How it is printed.
    Take<&File::enabled, &File::copies, &File::paperSize, &File::sheetChoice, &File::orientationMode, &File::media,
         &File::mediaFallback, &File::manualFeed, &File::zoomAdjustment>(record, plain);
    Take<&File::cutting, &File::cutLength, &File::stripLeading, &File::stripTrailing, &File::addLeading,
         &File::addTrailing, &File::foldMode, &File::foldMethod, &File::firstFoldOnly, &File::customFoldLength,
         &File::customFoldWidth, &File::foldPreset, &File::punch, &File::reinforce, &File::bindingEdge>(record, plain);
    return plain;
}

void DescribeAsSheet(_tagJobFileInfo& record, int fileType) {
    const uint8_t orientation = record.orientation;  // says how the paper lies
    record = WithoutDrawing(record);
    record.orientation = orientation;
    record.fileType = fileType;
    record.pagesExpanded = 1;
    record.placement = kJobPlaceCenter;
    record.sheetChoice = kJobSheetByDrawing;
    std::memcpy(record.drawingSize, record.paperSize, sizeof record.drawingSize);
}
