#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "kits/dwf/w2d_objects.h"
#include "platform/result.h"

/// Writes a W2D stream of version 06.00, uncompressed: the package around it compresses. Attributes go out only when
/// they changed. Objects that the format can't hold in one piece are split where they can be.
class W2dWriter {
public:
    using Sink = std::function<Status(std::string_view bytes)>;

    explicit W2dWriter(Sink sink);
    ~W2dWriter();
    W2dWriter(const W2dWriter&) = delete;
    W2dWriter& operator=(const W2dWriter&) = delete;

    void Write(const W2dView& view);
    void Write(const W2dViewport& viewport);
    void Write(const W2dColour& colour);
    void Write(const W2dLineWeight& weight);
    void Write(const W2dLinePattern& pattern);
    void Write(const W2dLineStyle& style);
    void Write(const W2dMergeControl& merge);
    void Write(const W2dFont& font);

    /// A filled one needs three points, any other two; a polygon of more than 65791 points is refused in Finish.
    void Write(const W2dPolyline& line);
    void Write(const W2dContours& area);
    void Write(const W2dShadedLine& line);
    void Write(const W2dShadedTriangles& triangles);
    void Write(const W2dEllipse& ellipse);
    void Write(const W2dText& text);
    void Write(const W2dImage& image);

    /// Ends the stream; fails when a byte of it could not be written.
    Status Finish();

private:
    struct State;
    std::unique_ptr<State> m_state;
};
