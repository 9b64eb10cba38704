/*
 * Draws one file of a job on the page of a printer context. A sheet that lies the same way as the
 * page is rastered straight into the printer context. Otherwise it is rastered into a bitmap with
 * width and height exchanged, which is then turned by a quarter and copied to the page, centred
 * across it.
 */
#include "windows/editor/job_printing.h"

#include <algorithm>
#include <cmath>

#include "jobs/file_record.h"
#include "jobs/late_progress.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"
#include "render/convert/sheet_geometry.h"

namespace {

/// The same page, lying the other way and no higher than the sheet, to be drawn on and then turned.
Result<DeviceContext> MakeTurnedPage(const DeviceContext& printer, const SheetSize& sheet) {
    const DeviceCaps& caps = printer.GetDeviceCaps();
    // On a page of 4800 by 6600 dots, a sheet of 36 by 24 gets a bitmap 6600 wide and 4400 high.
    // The limit at horzRes keeps the turned picture within the width of the page.
    const int height =
        static_cast<int>(std::min<double>(caps.horzRes, std::ceil(1.0 * caps.vertRes * sheet.height / sheet.width)));
    // The depth is taken from the bitmap selected in the printer context, so there has to be one.
    auto bitmap = CreateDIB(caps.vertRes, height, printer.GetCurrentBitmap()->BitsPerPixel());
    if (!bitmap) return bitmap.Failure();
    DeviceContext page;
    page.SelectBitmap(bitmap.Value());
    // The resolutions change places like the sides, because the x axis of this bitmap becomes the
    // y axis of the page.
    page.SetDeviceCaps(
        {.horzRes = caps.vertRes, .vertRes = height, .logPixelsX = caps.logPixelsY, .logPixelsY = caps.logPixelsX});
    return page;
}

Status PutTurned(const DeviceContext& page, DeviceContext& printer) {
    PicturePart whole{page.GetCurrentBitmap(),
                      {0, 0, page.GetCurrentBitmap()->Width(), page.GetCurrentBitmap()->Height()}};
    const IntSize size{whole.bitmap->Width(), whole.bitmap->Height()};
    if (const Status turned = TurnPicture(whole, {.mirrored = false, .quarters = 1}, size); !turned) return turned;
    DeviceContext source;
    source.SelectBitmap(whole.bitmap);
    // The size is that from before the turn, so cy is now the width: 4400 dots on a page of 4800
    // leave 200 on the left.
    const int left = (printer.GetDeviceCaps().horzRes - size.cy) / 2;
    if (printer.BitBlt(left, 0, size.cy, size.cx, &source, 0, 0, kSrcCopy)) return {};
    return Error{"The page could not be drawn."};
}

}  // namespace

Status PrintJobFile(const CJobFileDef& file, const _tagJobSettings& settings, int page, int pageCount,
                    DeviceContext& printer, std::function<bool()> cancelled) {
    const std::string paper = ReadField(file.record->paperSize);
    const SheetSize sheet = OrientSize({GetSizeWidth(paper), GetSizeHeight(paper)}, file.record->orientation);
    if (!(sheet.width > 0 && sheet.height > 0)) return Error{GetFilePath(*file.record) + ": the sheet has no size."};
    const DeviceCaps& caps = printer.GetDeviceCaps();
    // A square page counts as upright, and a square sheet is never turned.
    const bool turned =
        caps.physicalHeight >= caps.physicalWidth ? sheet.height < sheet.width : sheet.height > sheet.width;

    // A dot of the sheet for each of the page: reducing would lose thin lines.
    const double across = turned ? caps.vertRes : caps.horzRes, along = turned ? caps.horzRes : caps.vertRes;
    // The tighter direction decides: 6600 dots for a width of 36 give 183, 4800 for a height of 24
    // give 200, so 183 is taken. Results outside 100 to 1200 are moved to the nearer limit.
    const int resolution =
        static_cast<int>(std::clamp(std::min(across / sheet.width, along / sheet.height), 100.0, 1200.0));
    CRasterConvertor convertor({.resolution = resolution,
                                .job = &settings,
                                .fileNumber = page,
                                .fileCount = pageCount,
                                .stampPath = GetSourcePath(*file.record),
                                .drawings = 4,  // with the paper of their own
                                .greysBecomeDots = false,
                                .cancelled = cancelled});

    // Without turning, this holds an empty context that only stands for success.
    Result<DeviceContext> other = turned ? MakeTurnedPage(printer, sheet) : Result<DeviceContext>(DeviceContext());
    if (!other) return other.Failure();
    const int code = convertor.RipToMonoRaster(GetFilePath(*file.record), turned ? other.Value() : printer, file);
    // Asked before the code is looked at, so that a cancelled run is reported as cancelled and not
    // as a failure. The function may be empty and is tested first.
    if (cancelled && cancelled()) return CancelledByOperator();
    if (code < 0) return Error{convertor.m_strError};
    return turned ? PutTurned(other.Value(), printer) : Status();
}
