#include "dispatch/pass_through.h"

#include <algorithm>
#include <cmath>

#include "devices/sending.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr JobFileType kPrinterLanguages[] = {kFilePdf, kFilePdfPages, kFileTiff, kFileJpeg, kFileHpgl2,
                                             kFileHpgl, kFileCals, kFilePostScript, kFilePcl, kFileRtl};
constexpr size_t kPageWideLanguages = 5;  // the first ones
constexpr float kSameSize = 0.5f;         // inches: sheets are rounded to the sizes of papers

bool IsDrawingsOwnSize(const _tagJobFileInfo& record) {
    const std::string sheet = ReadField(record.paperSize), drawing = ReadField(record.drawingSize);
    return std::abs(GetSizeWidth(sheet) - GetSizeWidth(drawing)) < kSameSize &&
           std::abs(GetSizeHeight(sheet) - GetSizeHeight(drawing)) < kSameSize;
}

bool IsLeftAsItIs(const CJobFileDef& file) {
    const _tagJobFileInfo& record = *file.record;
    const bool isWhole = record.page == 0 && (record.pageCount < 2 || !record.pagesExpanded);
    const bool hasOverlay = std::ranges::any_of(
        file.overlays, [](const auto& overlay) { return overlay->record && overlay->record->enabled; });
    const auto isNothing = [](auto... lengths) { return ((lengths == 0) && ...); };
    return isWhole && !hasOverlay && GetZoomPercent(record.zoom, record.zoomFraction) == 100 && record.rotation == 0 &&
           !record.mirror && !record.negative && !(record.cropWidth > 0 && record.cropHeight > 0) &&
           isNothing(record.shiftX, record.shiftY, record.marginLeft, record.marginTop, record.marginRight,
                     record.marginBottom) &&
           record.penSet[0] == '\0' && IsDrawingsOwnSize(record);
}

}  // namespace

bool PassesThrough(const CDispatchInfo& item, const CJobFileDef& file) {
    if (item.kind != kDispatchPrint || !item.device || PrintsThroughDriver(*item.device)) return false;
    const _tagJobFileInfo& record = *file.record;
    const auto* const language = std::ranges::find(kPrinterLanguages, record.fileType);
    if (language == std::end(kPrinterLanguages) || !IsLeftAsItIs(file)) return false;
    if (item.target.passthru) return true;
    const bool drawsItself = item.device->PrinterType == kPrinterHpPageWide &&
                             item.settings.processingEngine == kJobPageWideEngine &&
                             language - kPrinterLanguages < static_cast<ptrdiff_t>(kPageWideLanguages);
    const bool hasColours = record.printType == kJobLargeColor || record.printType == kJobSmallColor;
    return drawsItself && (record.colorMode == kJobColorColor || !hasColours);
}
