/*
 * Builds plot pages in memory and the sheets to render them on, so that tests know the coordinates
 * they later look for. A test fills a HandMadeFile through Add and Write or through the page
 * itself, takes a target from MakeSheet and parameters from WholePage, and hands both to Render.
 * Nodes count in the order they were added: a clip path holds for what follows until EndClip.
 * BoxPath, CirclePath, LinePath and Pen supply the arguments of Add.
 */
#pragma once

#include <cmath>
#include <memory>
#include <numbers>

#include "drawing/targets/mdcage.h"
#include "drawing/targets/mdcgdi.h"
#include "readers/core/vector_file.h"

/// A reader whose display list is made by hand.
class HandMadeFile final : public CVectorFile {
public:
    bool LoadFile(const std::string&, loadParamBlk_t&) override { return true; }

    // The first call makes the page and later ones find it, so the nodes all land on page 0.
    _tagPlotPage& Page() { return m_plot.PageCount() ? *m_plot.GetPage(0) : m_plot.AddPage(); }
    // Fills the page's open path node. The box comes from the bare path, without the pen's width,
    // and a clip path leaves the page's extents alone. Callers overwrite the box or set a window
    // through the returned node.
    PlotPathNode& Add(const PathBuilder& path, const PlotPathAttributes& attributes,
                      PlotOperation operation = kPlotStroke) {
        PlotPathNode& node = Page().GetOpenPathNode();
        node.operation = operation;
        Page().SetAttributes(node, attributes);
        Page().SetPath(node, path.Words());
        node.box = PathBounds(path.Words());
        if (operation != kPlotClip) Page().extents.Grow(node.box);
        return node;
    }
    int AddPattern(PlotFillPattern pattern) { return m_plot.AddFillPattern(std::move(pattern)); }
    // A clip node without a path ends the clip begun by Add.
    void EndClip() { Page().GetOpenPathNode().operation = kPlotClip; }
    PlotTextNode& Write(const char* text, int x, int y, int height, int escapement = 0) {
        PlotTextNode& node = Page().AddText(text);
        node.x = x, node.y = y;
        node.font.height = height;
        node.font.weight = 400;
        node.font.escapement = node.font.orientation = escapement;
        // Six characters, as the terminating null is copied too.
        std::copy_n("Arial", 6, node.font.faceName);
        // Height times characters, added on all sides because the text may run in any direction:
        // 12 characters of height 300 reach 3600 units from the origin.
        const float reach = static_cast<float>(height) * static_cast<float>(node.text.size());
        node.box = PlotBox{static_cast<float>(x), static_cast<float>(y), static_cast<float>(x), static_cast<float>(y)}
                       .Inflated(reach);
        return node;
    }
};

inline PathBuilder BoxPath(float x1, float y1, float x2, float y2) {
    PathBuilder path;
    path.MoveTo(x1, y1);
    path.LineTo(x2, y1);
    path.LineTo(x2, y2);
    path.LineTo(x1, y2);
    path.CloseFigure();
    return path;
}

inline PathBuilder CirclePath(float x, float y, float radius) {
    PathBuilder path;
    path.MoveTo(x + radius, y);
    // The arc ends on the point it starts from, so the 360 is what makes it a full turn.
    path.ArcTo({x - radius, y - radius, x + radius, y + radius}, {x + radius, y}, 360, 5, 0);
    path.CloseFigure();
    return path;
}

inline PathBuilder LinePath(float x1, float y1, float x2, float y2) {
    PathBuilder path;
    path.MoveTo(x1, y1);
    path.LineTo(x2, y2);
    // Ended and not closed, so the line keeps two free ends.
    path.EndFigure();
    return path;
}

inline PlotPathAttributes Pen(uint32_t colour, float millimetres) {
    PlotPathAttributes pen;
    pen.colour = colour;
    pen.width = millimetres;
    pen.lineCap = kEndRound;
    pen.lineJoin = kJoinRound;
    return pen;
}

/// A soft picture with a bright disc, 24 bits.
inline std::shared_ptr<_tagPlotImage> MakePhoto(int width, int height) {
    auto image = std::make_shared<_tagPlotImage>();
    // Rows are padded to a multiple of 4 bytes: 150 pixels take 450 bytes and get a stride of 452.
    image->width = width, image->height = height, image->bitsPerPixel = 24, image->stride = (width * 3 + 3) / 4 * 4;
    image->bits.resize(static_cast<size_t>(image->stride) * static_cast<size_t>(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool disc = std::hypot(x - width * 0.6, y - height * 0.6) < height * 0.25;
            uint8_t* const pixel = image->bits.data() + static_cast<size_t>(y) * static_cast<size_t>(image->stride) +
                                   3 * static_cast<size_t>(x);
            // As y stays below height, 160 * y / height is at most 159, and the byte lies between
            // 96 and 255 without wrapping.
            pixel[0] = static_cast<uint8_t>(disc ? 90 : 255 - 160 * y / height);
            pixel[1] = static_cast<uint8_t>(disc ? 220 : 90 + 120 * x / width);
            pixel[2] = static_cast<uint8_t>(disc ? 255 : 60);
        }
    return image;
}

/// Every kind of node once, on 6000 x 4000 plot units.
inline void DrawEverything(HandMadeFile& file) {
    constexpr uint32_t kRed = 0x0000C0, kBlue = 0xC00000, kGreen = 0x008000;
    file.Add(BoxPath(40, 40, 5960, 3960), Pen(0, 0.5f));
    for (int type = 1; type <= 8; ++type) {
        PlotPathAttributes pen = Pen(kBlue, 0.35f);
        pen.hasLineType = 1, pen.lineType = type, pen.patternLength = 5, pen.patternUnit = 1;
        const float y = 100.0f + 70.0f * static_cast<float>(type);
        file.Add(LinePath(200, y, 2800, y), pen);
    }
    // One set of attributes serves four areas and is changed in between, so each keeps what the
    // one before had set: the cross hatch still has spacing 60 and angle 30.
    PlotPathAttributes area = Pen(kRed, 0.25f);
    file.Add(BoxPath(200, 900, 800, 1500), area, kPlotFill);
    area.fillType = kFillHatch, area.fillSpacing = 60, area.fillAngle = 30, area.hatchAnchorX = 900,
    area.hatchAnchorY = 900;
    file.Add(CirclePath(1200, 1200, 300), area, kPlotFill);
    area.fillType = kFillCrossHatch, area.hatchAnchorX = 1600;
    file.Add(BoxPath(1600, 900, 2200, 1500), area, kPlotFill);
    area.fillType = kFillShade, area.fillSpacing = 35;
    file.Add(CirclePath(2600, 1200, 300), area, kPlotFill);
    file.Add(BoxPath(350, 1050, 650, 1350), Pen(0xFFFFFF, 0.25f), kPlotFill);

    // The circle spans 300 to 1700 in y while the slanted lines run from 200 to 1800, so the clip
    // has something to cut above and below.
    file.Add(CirclePath(3900, 1000, 700), Pen(0, 0), kPlotClip);
    for (int i = 0; i < 30; ++i) {
        const float x = 3000.0f + 100.0f * static_cast<float>(i);
        file.Add(LinePath(x, 200, x - 900, 1800), Pen(kGreen, i % 5 ? 0.3f : 1.5f));
    }
    file.Write("CLIPPED TEXT", 3000, 1080, 300);
    file.EndClip();

    for (int i = 0; i < 8; ++i) {
        // Steps of 450 tenths of a degree turn the eight texts once around the same point.
        PlotTextNode& text = file.Write("  45 m\xB2 R\xF6hre", 1200, 2700, 160, 450 * i);
        text.colour = i % 2 ? kBlue : 0;
    }
    PlotImageNode& photo = file.Page().AddImage(MakePhoto(150, 120));
    photo.destination = photo.box = {2500, 2000, 4000, 3200};
    const PlotVertex triangle[] = {{0x0000FF, 4200, 3200}, {0x00FF00, 5800, 3200}, {0xFF0000, 5000, 2000}};
    file.Page().AddShaded(PlotShadedNode::kTriangle, triangle)->box = {4200, 2000, 5800, 3200};
    const PlotVertex strip[] = {{0, 2500, 3400}, {0xFFFFFF, 4000, 3800}, {0, 5800, 3400}};
    file.Page().AddShaded(PlotShadedNode::kLineStrip, strip)->box = {2500, 3400, 5800, 3800};
    file.Add(LinePath(200, 3800, 2300, 3500), Pen(0, 2.5f));
}

template <class Target>
std::unique_ptr<Target> MakeSheet(int width, int height, int depth) {
    auto target = std::make_unique<Target>();
    target->Attach(std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value()));
    target->PrepareTarget();
    return target;
}

/// The whole of the drawing above on a sheet of this size.
inline _tagRenderParams WholePage(int width, int height, int depth) {
    // A sheet of 750 x 500 pixels gets 8 units a pixel both ways. The origin and the pen table
    // keep their defaults until the caller sets them.
    _tagRenderParams params;
    params.window = {0, 0, 6000, 4000};
    params.pageRect = {0, 0, static_cast<float>(width), static_cast<float>(height)};
    params.bitsPerPixel = depth;
    params.directColour = depth > 1;
    return params;
}
