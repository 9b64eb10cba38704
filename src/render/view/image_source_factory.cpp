/*
 * Picks the kind of source by file type, with raster for whatever is neither stamp nor drawing,
 * and names its file; nothing is opened before Load.
 */
#include "readers/factory/create_vector_file.h"
#include "render/view/image_source_plot.h"
#include "render/view/image_source_raster.h"

std::unique_ptr<CImageSource> CImageSourceFactory::CreateImageSource(const std::string& path, int fileType) {
    std::unique_ptr<CImageSource> source;
    if (fileType == kFileStamp) source = std::make_unique<CImageSourceRasterStamp>();
    else if (IsDrawing(fileType)) source = std::make_unique<CImageSourcePlot>(fileType);
    else source = std::make_unique<CImageSourceRaster>();
    source->SetFileName(path);
    return source;
}
