#pragma once

#include "render/view/image_source.h"

/// A page of a raster file.
class CImageSourceRaster : public CImageSource {
public:
    CImageSourceRaster() : CImageSource(kRaster) {}

protected:
    using CImageSource::CImageSource;
    Result<std::unique_ptr<SheetPicture>> Open() override;
    Result<PicturePart> Draw(const _tagImageRenderParams& params, PictureOrder order) override;
};

/// A stamp file. Its picture is drawn with preview texts in place of the tokens.
class CImageSourceRasterStamp : public CImageSourceRaster {
public:
    CImageSourceRasterStamp() : CImageSourceRaster(kStamp) {}
    /// Replaces the tokens in the lines; without a file node the default text stands for the file.
    static void ExpandTokens(std::vector<std::string>& lines, const std::string& defaultText, const CJobFileDef* file,
                             const _tagJobSettings* settings);

private:
    Result<std::unique_ptr<SheetPicture>> Open() override;
};
