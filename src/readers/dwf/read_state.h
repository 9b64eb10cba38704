#pragma once

#include <array>
#include <memory>
#include <optional>

#include "drawing/plot.h"
#include "drawing/units.h"
#include "kits/dwf/dwf_package.h"
#include "readers/dwf/font_shelf.h"
#include "readers/dwf/dwf_transform.h"

/// What the streams of one sheet share while they are read into a page of the display list.
class DwfReadState {
public:
    static constexpr PlotBox kEverywhere{-8388608, -8388608, 8388608, 8388608};
    static constexpr float kFarthestExtent = 420000;  // what lies beyond doesn't widen the page

    DwfReadState(_tagPlotPage& displayPage, uint64_t sizeOfFile) : page(displayPage), m_fileSize(sizeOfFile) {}

    _tagPlotPage& page;
    FontShelf fonts{page};

    // Of the paper.
    double paperWidth = 22, paperHeight = 17;  // inches
    double marginLeft = 0, marginBottom = 0;   // to the printable area, inches
    /// The lower left corner in plot units; drawings made without regard to the paper move it.
    PlotPoint paperCorner;
    bool whiteToBlack = false;

    // Of the current stream.
    DwfTransform transform;
    /// The package tells where the stream lies; else the stream itself does, in one way or another.
    bool placed = false;
    std::optional<DwfTransform> plotInfo;  // as the stream says it

    // Of all streams of the sheet: by so much the first one was moved to the paper.
    bool settled = false;
    double movedX = 0, movedY = 0;

    PlotBox clip = kEverywhere;

    /// For everything that is drawn: false when nothing of it can be seen.
    bool IsInClip(const PlotBox& box) const {
        return !(clip.x2 < box.x1 || clip.x1 > box.x2 || clip.y2 < box.y1 || clip.y1 > box.y2);
    }
    void GrowPage(const PlotBox& box);
    /// A stroke, an area or a clip path.
    void AddPath(PlotOperation operation, const PlotPathAttributes& attributes, MDCPath path, const PlotBox& box);
    /// Nothing is clipped any more; ends the page too.
    void EndClip();
    void AddImage(std::shared_ptr<_tagPlotImage> image, const PlotBox& box, int rasterOperation, bool opaque,
                  PlotPlace place = PlotPlace::End);
    /// Texts of the sheet find it by its face name.
    Status AddFont(const std::string& faceName, const std::string& styleName, const std::string& data);
    /// What of the sheet couldn't be read; the first fault is kept.
    void Miss(const Status& read) {
        if (!read && missing.empty()) missing = read.Failure().text;
    }
    std::string missing;
    /// A few bytes of a file can announce a sheet of gigabytes: throws std::bad_alloc when the drawing outgrows it.
    void CheckMemory(size_t more) const;

private:
    void FinishClip();

    const uint64_t m_fileSize;
    size_t m_imageBytes = 0;
    PlotPathNode* m_openClip = nullptr;
    PlotBox m_drawn = PlotBox::Empty();  // since the last clip path
};
