#pragma once

#include <vector>

#include "render/view/command_state.h"

class CAVGraphicsPipeline;

enum class ViewerTool { DragImage = 0, ZoomByClick = 1, Crop = 2, ZoomRectangle = 3, Pan = 4, Margins = 5 };

enum class ImageCommand {
    None = 0,
    ApplyStates = 1,
    Layout = 2,
    HorizontalScroll = 3,
    VerticalScroll = 4,
    Relayout = 5,
    WindowSize = 6,
    ButtonDown = 7,
    PointerMove = 8,
    Wheel = 9,
    ButtonUp = 10,
    RightButton = 11,
    Antialias = 13,
    BestFit = 14,
    FitBoth = 15,
    ImageZoom = 16,
    TotalZoom = 17,
    Negative = 19,
    Mirror = 20,
    AlignTopLeft = 21,
    AlignTopRight = 22,
    AlignBottomLeft = 23,
    AlignBottomRight = 24,
    AlignLeft = 25,
    AlignRight = 26,
    AlignTop = 27,
    AlignBottom = 28,
    AlignCenter = 29,
    AlignTitleBlock = 30,
    RotateLeft = 31,
    RotateRight = 32,
    RotatePaper = 33,
    RotateImageLeft = 34,
    RotateImageRight = 35,
    DisplayOption = 36,
    Colour = 37,
    Hairline = 38,
    Refresh = 39,
    EdgesOnly = 40,
    GamutCheck = 41,
    CropOption = 42,
    MarginsChanged = 47,
    PaperWidth = 49,
    PaperHeight = 50,
    PaperFitted = 51
};

/// One command of a viewer. Senders keep one record and fill what the command needs. Points are client coordinates.
struct CEventInfo {
    ViewerTool mode = ViewerTool::DragImage;
    ImageCommand code = ImageCommand::None;
    IntPoint downPoint, rightPoint, movePoint;
    int scrollPosition = 0;
    MarginCommand marginCommand = MarginCommand::Left;
    bool buttonHeld = false, antialias = false, displayOption = false, negative = false;
    double imageZoom = 100, totalZoom = 100;  // percent
    IntRect zoomRect, cropRect, windowRect;
    int angle = 0;         // degrees, clockwise
    int wheelDelta = 0;
    bool cropMode = false;   // a crop is set; else it is cleared
    bool cropOption = false; // the crop removes its inside
    const std::vector<CImageCommandState>* states =
        nullptr;  // ApplyStates: one for each layer, in the pipeline's order
};

class CEventManager {
public:
    /// Does nothing while the pipeline has no images, and for codes without a meaning here.
    static void HandleEvent(CEventInfo& event, CAVGraphicsPipeline& pipeline);
};
