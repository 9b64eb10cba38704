/*
 * Sets up the state of an HP-GL drawing, adds its pages, limits its memory and reports progress. A
 * new context has at least one page, default pens and line types, and a computed matrix.
 */
#include "readers/hpgl/context.h"

#include <algorithm>
#include <new>

#include "drawing/pen_set.h"
#include "readers/hpgl/transform.h"

HpglContext::HpglContext(CPlot& displayList) : plot(displayList) {
    plot.status = 1;
    if (!plot.PageCount()) plot.AddPage();
    for (size_t i = 0; i < pens.size(); ++i) pens[i].colour = rtl.palette[i] = kDefaultPenColours[i];
    // The pens keep their default colours; the palette alone gets white and black here.
    rtl.palette[0] = 0xFFFFFF;
    rtl.palette[1] = 0;
    SetDefaultLineTypes(*this);
    ComputeUserToPlotMatrix(*this);
}

void HpglContext::AddPage() {
    constexpr int kMostPages = 32767;
    if (plot.PageCount() >= kMostPages) return;
    const PlotBox paper = Page().paper;
    _tagPlotPage& page = plot.AddPage();
    page.paper = paper;
    // Pages are drawn one by one, each with the line types that the drawing has changed until then.
    for (const auto* types : {&fixedLineTypes, &adaptiveLineTypes})
        for (const LineTypeDefinition& type : *types)
            if (!(type == *DefaultLineType(type.lineType))) page.AddLineType(type);
}

void HpglContext::CheckMemory(size_t more) const {
    constexpr size_t kAlways = size_t{256} << 20;
    // A file of 1 MiB may use 256 + 128 = 384 MiB.
    if (plot.MemoryUsed() + more > kAlways + 128 * fileSize) throw std::bad_alloc();
}

bool HpglContext::Report(size_t position) {
    const int percent =
        fileSize ? static_cast<int>(100.0 * static_cast<double>(position) / static_cast<double>(fileSize)) : 0;
    // A percentage that has not risen makes no call; an empty file counts as 0.
    if (progress && percent > m_reported) {
        m_reported = percent;
        progress(std::min(percent, 100), static_cast<int64_t>(position), cancelled);
    }
    return !cancelled;
}

void SetDefaultLineTypes(HpglContext& context) {
    for (int type = 1; type <= 8; ++type) {
        // Type 3 sits at index 2 of both arrays, the adaptive one defined under -3.
        context.fixedLineTypes[static_cast<size_t>(type - 1)] = *DefaultLineType(type);
        context.adaptiveLineTypes[static_cast<size_t>(type - 1)] = *DefaultLineType(-type);
    }
}
