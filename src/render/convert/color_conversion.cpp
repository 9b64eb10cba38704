/*
 * Writes one plan with its overlays as a colour sheet through a ColorSheetWriter. RenderBands does
 * the drawing and calls back: start once when the files are loaded, then WriteBand for band after
 * band. EndSheet follows only if all of that succeeded.
 */
#include "platform/text.h"
#include "records/job_values.h"
#include "render/convert/raster_convertor.h"

int CRasterConvertor::RipToColorRaster(const std::string& path, const std::string& outputPath, const CJobFileDef& file,
                                       int bitsPerPixel, ColorSheetWriter& writer) {
    m_strError.clear();
    m_strOutputPath = outputPath;
    ColorSheet sheet{.path = outputPath, .size = {}};
    // Without a job folder the stored path is tried as it is, then the temporary folder.
    const std::string settings = GetColorSetPath(options.job, nullptr);
    if (!settings.empty() && file.record) sheet.settings = LoadColorSettings(settings, ReadField(file.record->fileId));
    const auto told = [&](const Status& status) {
        return status ? status : Status(Failed("Writing", outputPath, status.Failure().text));
    };
    const auto start = [&](IntSize size, const SheetPicture& picture) {
        if (picture.HasProfile()) sheet.settings.inType = kColorSrgb;
        sheet.size = size;
        sheet.dpi = options.resolution;
        const Status started = writer.StartSheet(sheet);
        if (!writer.Notice().empty()) Tell(path + ": " + writer.Notice());
        return told(started);
    };
    const Status drawn = RenderBands(
        path, file, bitsPerPixel, [&](DeviceBitmap& band, int, int) { return told(writer.WriteBand(band)); }, start);
    // RenderBands returns after the last write has ended, so EndSheet doesn't run beside a
    // WriteBand.
    return Finish(drawn ? told(writer.EndSheet()) : drawn);
}
