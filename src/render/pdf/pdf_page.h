#pragma once

#include "render/pdf/pdf_content.h"
#include "render/pdf/pdf_images.h"

/// From plot units on the sheet to points on the page.
struct PdfScale {
    double unit = 1;             // points to a unit of the page; above 1 for sheets longer than a page can be
    int width = 0, height = 0;   // of the page
    double factor = 0;

    explicit PdfScale(const _tagVectorPageLayout& layout);
    double X(double x) const { return x * factor; }
    double Y(double y) const { return height - y * factor; }
};

/// What a page has beside its drawing commands, in the order in which they use it.
struct PdfPageResources {
    struct Image {
        PictureView view;
        PdfImageUse use;
        int rasterOperation = 252;
        bool opaque = true;
    };
    std::vector<Image> images;
    std::vector<std::array<PlotVertex, 3>> triangles;
    int ImageObjects() const;
};
PdfPageResources CollectResources(const _tagVectorPageLayout& layout);

/// The first numbers in the names of the page's resources.
struct PdfResourceNames {
    int image = 0, shading = 0, state = 0;
};
/// Draws the page; the resources are used up in their order.
Status WritePageContent(const _tagVectorPageLayout& layout, const PdfPageResources& resources,
                        const PdfResourceNames& names, const PdfScale& scale, bool grey, const Deflater::Sink& sink);
