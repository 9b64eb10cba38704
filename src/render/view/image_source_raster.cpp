/*
 * Opens raster files and stamps as pictures and decides in how many bits they are drawn. A stamp
 * differs only in Open: its lines are read, their tokens replaced and a picture made of them,
 * which the inherited Draw then treats like a raster file.
 */
#include "render/view/image_source_raster.h"

#include "core/settings.h"
#include "drawing/stamps/stamp_file.h"
#include "drawing/stamps/stamp_tokens.h"
#include "jobs/size_texts.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// Needs 24 bits per pixel, blue first. The weights add up to 256, so white stays 255; blue 100,
// green 200 and red 50 give (36750 + 128) >> 8 = 144 in all three bytes.
void RemoveColours(DeviceBitmap& picture) {
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            uint8_t* const pixel = picture.Row(y) + 3 * static_cast<size_t>(x);
            std::fill_n(pixel, 3, static_cast<uint8_t>((29 * pixel[0] + 150 * pixel[1] + 77 * pixel[2] + 128) >> 8));
        }
}

}  // namespace

Result<std::unique_ptr<SheetPicture>> CImageSourceRaster::Open() {
    const _tagJobFileInfo* const record = m_pJobFile ? m_pJobFile->record.get() : nullptr;
    // A record without a usable resolution, below 1, gets the internal one.
    const auto told = [](int dpi) { return dpi < 1 ? kInternalResolution : dpi; };
    RasterOptions options;
    if (record) {
        options.resolution = {told(record->resolutionX), told(record->resolutionY)};
        options.drawing = DrawingOf(*record);
    }
    options.halftone = m_penSet.rasterDither;
    options.keepTones = KeepsTones(m_penSet, m_strPenSetPath, CSettingsManager().GetRasterScalingOption() != 0);
    options.keepInMemory = true;
    auto opened = LoadRasterImage(GetFileName(), m_nPage, options);
    if (!opened) return Error{"Failed to load file.\n" + opened.Failure().text};
    return opened;
}

Result<PicturePart> CImageSourceRaster::Draw(const _tagImageRenderParams& params, PictureOrder order) {
    // Asking for colour overrides the monochrome setting, but a file of 1 bit stays black and
    // white either way.
    const bool isMonochrome = m_bMonochrome && !params.colour;
    const bool blackAndWhite = isMonochrome || m_picture->BitsPerPixel() == 1;
    // Antialiasing needs 24 bits even for black and white, to hold the greys.
    order.bitsPerPixel = blackAndWhite && !params.antialias ? 1 : 24;
    order.becomesGrey = isMonochrome;
    auto drawn = m_picture->Draw(order);
    // Between its dots the eye sees greys.
    if (drawn && isMonochrome && order.bitsPerPixel == 24 && m_picture->BitsPerPixel() > 1)
        RemoveColours(*drawn.Value().bitmap);
    return drawn;
}

void CImageSourceRasterStamp::ExpandTokens(std::vector<std::string>& lines, const std::string& defaultText,
                                           const CJobFileDef* file, const _tagJobSettings* settings) {
    StampTexts texts{defaultText, defaultText, "##", "## of ##", {}};
    if (file && file->record) {
        texts.fileName = ReadField(file->record->name);
        // Uses the file name read just before, so the two lines keep this order.
        texts.filePath = JoinPath({ReadField(file->record->folder), *texts.fileName});
    }
    if (settings) texts.jobName = ReadField(settings->jobName);
    ExpandStampTokens(lines, texts);
}

Result<std::unique_ptr<SheetPicture>> CImageSourceRasterStamp::Open() {
    CStampState stamp;
    if (const Status read = CPersistStampState().Read(GetFileName(), stamp); !read) return read.Failure();
    // No file node is passed, so the preview shows the default text for name and path even if the
    // stamp belongs to a job file.
    ExpandTokens(stamp.m_Lines, kNoFileText, nullptr, m_pJobSettings);
    std::string missing;
    auto picture = MakeStampPicture(stamp, missing);
    // What is missing goes to the log only; the picture is still returned.
    if (!missing.empty()) TraceLog("%s: %s", GetFileName().c_str(), missing.c_str());
    return picture;
}
