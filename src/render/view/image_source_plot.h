#pragma once

#include "readers/core/vector_file.h"
#include "render/view/image_source.h"

/// A page of a drawing: HP-GL, CalComp, PDF, DWF.
class CImageSourcePlot : public CImageSource {
public:
    explicit CImageSourcePlot(int fileType) : CImageSource(kVector), m_fileType(fileType) {}
    double GetFitZoom() const override;
    /// The pens that the page uses, as the drawing sets them; asked once, then kept.
    const _tagStructPenSet& QueryPage();
    /// Lets go of a PDF file, so that it can be renamed or replaced; the page is white from then on.
    void CloseSourceFile();

private:
    Result<std::unique_ptr<SheetPicture>> Open() override;
    Result<PicturePart> Draw(const _tagImageRenderParams& params, PictureOrder order) override;

    const int m_fileType;
    std::unique_ptr<_tagQueryPageParams> m_query;
};
