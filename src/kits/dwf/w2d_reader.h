#pragma once

#include <cstdint>
#include <string_view>

#include "kits/dwf/w2d_objects.h"
#include "kits/dwf/w2d_source.h"

/// Gets the objects of a stream in order. What isn't overridden is passed over.
class W2dHandler {
public:
    virtual ~W2dHandler() = default;
    virtual void On(const W2dHeader&) {}
    virtual void On(const W2dColour&) {}
    virtual void On(const W2dBackground&) {}
    virtual void On(const W2dColourMap&) {}
    virtual void On(const W2dVisibility&) {}
    virtual void On(const W2dLineWeight&) {}
    virtual void On(const W2dLinePattern&) {}
    virtual void On(const W2dDashPattern&) {}
    virtual void On(const W2dLineStyle&) {}
    virtual void On(const W2dFillPattern&) {}
    virtual void On(const W2dMergeControl&) {}
    virtual void On(const W2dFont&) {}
    virtual void On(const W2dTextAlignment&) {}
    virtual void On(const W2dEmbeddedFont&) {}
    virtual void On(const W2dMarkerSymbol&) {}
    virtual void On(const W2dMarkerSize&) {}
    virtual void On(const W2dOrigin&) {}
    virtual void On(const W2dView&) {}
    virtual void On(const W2dUnits&) {}
    virtual void On(const W2dPlotInfo&) {}
    virtual void On(const W2dViewport&) {}
    virtual void On(const W2dContours&) {}
    virtual void On(const W2dPolyline&) {}
    virtual void On(const W2dTriangles&) {}
    virtual void On(const W2dMarkers&) {}
    virtual void On(const W2dShadedLine&) {}
    virtual void On(const W2dShadedTriangles&) {}
    virtual void On(const W2dEllipse&) {}
    virtual void On(const W2dText&) {}
    virtual void On(const W2dImage&) {}

    /// Ends the reading after the current object.
    bool stop = false;
};

/// The version in the first 12 bytes of a stream or package: "(W2D V06.00)" is 600; -1 for anything else.
int W2dVersion(std::string_view head);

enum class W2dEnd {
    Complete,
    Stopped,    // by the handler
    CutOff,     // the bytes end before the drawing does
    Damaged,    // what follows can't be understood
    NoDrawing,  // not a W2D stream at all
};
/// "ends before the drawing does" and the like, for messages.
std::string_view W2dEndText(W2dEnd end);

/// The objects of one stream; what was handed over before a fault is good.
W2dEnd ReadW2d(ByteStream stream, W2dHandler& handler);
