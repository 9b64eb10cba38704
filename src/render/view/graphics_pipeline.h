#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "render/view/event_manager.h"
#include "render/view/sheet_order.h"

/// What a window does for its pipeline. As it stands it serves pictures without a window.
class IImageDisplay {
public:
    virtual ~IImageDisplay() = default;
    /// Moves the scroll bar as the command asks; gives the pixels by which the picture moves.
    virtual int HorizontalScroll(const CEventInfo&) { return 0; }
    virtual int VerticalScroll(const CEventInfo&) { return 0; }
    virtual bool IsBusy() const { return false; }
    virtual void TrackMouse(const CEventInfo&) {}
    virtual void Update() {}  // scroll ranges and layout
    virtual void Redraw() {}
    virtual void FinishLayout() {}
};

/// One file on the sheet.
struct CImageDrawState {
    CImageCommandState state;
    std::shared_ptr<CImageSource> source;
    std::unique_ptr<CImageTransform> transform;
    std::unique_ptr<CImageFrameBufferRender> frameBuffer;
    std::string failure;  // why nothing of it shows
};
/// The text of a stamp may have grown since the job's record was written.
void PlaceAsPrinted(CImageDrawState& layer);

/// The files of a sheet as pictures: built from their states, changed by commands. A pipeline belongs to one thread;
/// several work side by side.
class CAVGraphicsPipeline {
public:
    /// The display stays the caller's; none is needed for pictures without a window.
    explicit CAVGraphicsPipeline(IImageDisplay* display = nullptr) : m_display(display ? *display : m_noDisplay) {}

    const _tagJobSettings* m_pJobSettings = nullptr;  // stays the caller's
    /// Called once for a file that turns out to have several pages.
    std::function<void(const CImageCommandState& layer, int pages)> onPages;
    /// Takes sources that are shown no longer: large scans need a moment to give their memory back. May be missing.
    std::function<void(std::vector<std::shared_ptr<CImageSource>> sources)> onReleased;
    std::function<bool()> isStopped;  // asked while drawings are loaded; may be missing
    int pictureLeft = 16;     // client x at which the window shows the picture
    bool quiet = false;       // no progress windows while files are loaded
    bool monochrome = false;  // raster files become black and white
    bool drawsLater = false;  // commands draw nothing: the window draws a SheetOrder when it likes
    bool negative = false, antialias = false, displayOption = false;

    void SetViewSize(IntSize client);
    IntSize GetViewSize() const { return m_view; }
    /// The job file first, then its overlays. Scale and scroll position are those of the sheet before.
    void Rebuild(const std::vector<CImageCommandState>& layers);
    void ClearDrawStates();
    void Dispatch(CEventInfo& command) { CEventManager::HandleEvent(command, *this); }
    /// From the last layer to the first: the job file is the last one.
    const std::vector<std::unique_ptr<CImageDrawState>>& DrawStates() const { return m_drawStates; }
    /// The layer the operator works on; null only without layers.
    CImageDrawState* FindCurrentDrawState() const;
    void SetCurrent(size_t index);
    /// The whole sheet, with all layers. There has to be one.
    void FitView();
    /// All layers of a sheet are seen as the current one.
    void ShareView();
    /// Draws what changed; failures go to the draw states.
    void Render(bool all = false);
    IImageDisplay& Display() { return m_display; }

    /// A snapshot in the order of the draw states; ImageCommand::ApplyStates brings it back.
    std::vector<CImageCommandState> GetStates(ImageCommand after) const;

private:
    void Add(const CImageCommandState& layer, bool inColour);

    IImageDisplay m_noDisplay;
    IImageDisplay& m_display;
    std::vector<std::unique_ptr<CImageDrawState>> m_drawStates;
    IntSize m_view;
    struct KeptView {
        double scale = 0;        // 0: none
        double scrollX = 0, scrollY = 0;  // in parts of the image's size
    } m_kept;
};

/// Without a window: the view takes the size that the whole sheet has at that resolution.
void ShowWholeSheet(CAVGraphicsPipeline& pipeline, double dpi);
