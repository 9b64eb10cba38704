/*
 * Puts what the streams of a sheet draw into the nodes of one page and keeps clip box, page
 * extents and memory in step. A clip path stays open until the next one or EndClip; what is drawn
 * meanwhile grows m_drawn, which then becomes the window of that path.
 */
#include "readers/dwf/read_state.h"

#include <cmath>
#include <cstdio>
#include <new>

#include "platform/files.h"
#include "platform/paths.h"

void DwfReadState::GrowPage(const PlotBox& box) {
    PlotBox shown;
    m_drawn.Grow(box);
    // A side at 420000 or beyond still counts for the clip window above, but not for the page.
    for (const float side : {box.x1, box.y1, box.x2, box.y2})
        if (std::abs(side) >= kFarthestExtent) return;
    if (IntersectBoxes(box, clip, shown)) page.extents.Grow(shown);
}

void DwfReadState::FinishClip() {
    if (m_openClip && !m_drawn.IsEmpty()) m_openClip->window = m_drawn;
    m_openClip = nullptr;
    m_drawn = PlotBox::Empty();
}

void DwfReadState::AddPath(PlotOperation operation, const PlotPathAttributes& attributes, MDCPath path,
                           const PlotBox& box) {
    if (operation != kPlotClip && !IsInClip(box)) return;
    CheckMemory(path.size_bytes());
    PlotPathNode& node = page.GetOpenPathNode();
    node.operation = operation;
    node.box = box;
    page.SetAttributes(node, attributes);
    page.SetPath(node, path);
    if (operation != kPlotClip) return GrowPage(box);
    // Must come before m_openClip changes, or the window would go to the new node.
    FinishClip();
    m_openClip = &node;
    clip = box;
}

void DwfReadState::EndClip() {
    FinishClip();
    // Without an open clip no second empty clip node is added.
    if (clip == kEverywhere) return;
    page.GetOpenPathNode().operation = kPlotClip;
    clip = kEverywhere;
}

void DwfReadState::AddImage(std::shared_ptr<_tagPlotImage> image, const PlotBox& box, int rasterOperation, bool opaque,
                            PlotPlace place) {
    constexpr size_t kMostImages = size_t{8} << 30;
    if ((m_imageBytes += image->bits.size()) > kMostImages) throw std::bad_alloc();
    PlotImageNode& node = page.AddImage(std::move(image), place);
    node.box = node.destination = box;
    node.rasterOperation = rasterOperation;
    node.opaque = opaque;
    GrowPage(box);
}

Status DwfReadState::AddFont(const std::string& faceName, const std::string& styleName, const std::string& data) {
    const auto file = MakeTempFile(PrivateTempFolder(), "~rad", ".eot");
    if (!file) return file.Failure();
    const Status saved = SaveWholeFile(file.Value(), data);
    if (saved) page.AddEmbeddedFont(faceName, styleName, file.Value());
    fonts.Renew();
    std::remove(file.Value().c_str());
    return saved;
}

void DwfReadState::CheckMemory(size_t more) const {
    constexpr size_t kAlways = size_t{256} << 20;
    // A file of 1 MiB may grow to 256 + 512 = 768 MiB.
    if (page.owner.MemoryUsed() + more > kAlways + 512 * m_fileSize) throw std::bad_alloc();
}
