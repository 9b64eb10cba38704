/*
 * Builds the layers of one sheet and keeps them in a common view. Rebuild remembers the old view,
 * releases the old layers, adds the new ones, and then restores or fits the view before it draws.
 * Each layer has a source, a transform and a frame buffer; ShareView copies the current layer's
 * scale and scroll to the others. The list runs backwards from the order given to Rebuild, so the
 * job file is its last entry, which StoreState relies on.
 */
#include "render/view/graphics_pipeline.h"

#include <algorithm>
#include <ranges>

#include "jobs/file_sizes.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/rounding.h"
#include "render/convert/sheet_geometry.h"

// The loaded stamp can differ in size from what the job knew, so its offset is worked out again
// from both sizes. The known size is turned and zoomed to match: 3 by 1 at 90 degrees and zoom 2
// counts as 2 by 6. Add calls this after it has rotated the source.
void PlaceAsPrinted(CImageDrawState& layer) {
    CImageCommandState& state = layer.state;
    const _tagJobFileInfo* const record = state.fileNode ? state.fileNode->record.get() : nullptr;
    if (!record || record->fileType != kFileStamp || state.anchor != kJobPlaceByOffset || !layer.source->IsLoaded())
        return;
    const Sides known = state.rotation % 180 != 0 ? DrawingOf(*record).Turned() : DrawingOf(*record);
    const auto zoomed = [&](auto size) {
        return SheetSize{size.width * state.imageZoom, size.height * state.imageZoom};
    };
    const SheetSize place = KeepStampWhole({state.offsetX, state.offsetY}, zoomed(layer.source->GetPageSize()),
                                           zoomed(known), {state.paperWidth, state.paperHeight});
    state.offsetX = place.width, state.offsetY = place.height;
}

// The size is kept for layers that Add makes later.
void CAVGraphicsPipeline::SetViewSize(IntSize client) {
    m_view = client;
    for (const auto& drawState : m_drawStates) drawState->transform->SetViewSize(client);
}

CImageDrawState* CAVGraphicsPipeline::FindCurrentDrawState() const {
    const auto found =
        std::ranges::find_if(m_drawStates, [](const auto& state) { return state->frameBuffer->current; });
    return found == m_drawStates.end() ? nullptr : found->get();
}

// Both flags change together, as FindCurrentDrawState reads the frame buffer's and GetStates hands
// out the state's. An index past the end leaves no layer current.
void CAVGraphicsPipeline::SetCurrent(size_t index) {
    for (size_t i = 0; i < m_drawStates.size(); ++i)
        m_drawStates[i]->state.current = m_drawStates[i]->frameBuffer->current = i == index;
}

void CAVGraphicsPipeline::ClearDrawStates() {
    if (const CImageDrawState* const current = FindCurrentDrawState()) {
        const IntRect image = current->transform->GetImageRect();
        const IntPoint scroll = current->transform->GetScroll();
        // Scroll is kept as a share of the image, so it fits another size: 300 of 1200 is 0.25,
        // and gives 200 on an image 800 wide.
        m_kept = {current->transform->GetScale(), double(scroll.x) / image.Width(), double(scroll.y) / image.Height()};
    }
    // The sources outlive their layers this way, so onReleased can take them over.
    std::vector<std::shared_ptr<CImageSource>> released;
    for (const auto& drawState : m_drawStates) released.push_back(drawState->source);
    m_drawStates.clear();
    if (onReleased && !released.empty()) onReleased(std::move(released));
}

void CAVGraphicsPipeline::Add(const CImageCommandState& layer, bool inColour) {
    auto made = std::make_unique<CImageDrawState>();
    made->state = layer;
    made->source = CImageSourceFactory::CreateImageSource(layer.path, layer.fileType);
    CImageSource& source = *made->source;
    if (_tagStructPenSet penSet; FileExists(layer.penSetPath)) {
        source.m_penFile.Remember(layer.penSetPath);
        if (IsPenSetUsable(LoadPenTable(layer.penSetPath, penSet))) {
            source.m_penSet = penSet;
            source.m_strPenSetPath = layer.penSetPath;
        } else {
            made->failure = "The pen set " + layer.penSetPath + " can't be read.";  // nor does it print
        }
    } else if (!layer.penSetPath.empty()) {
        TraceLog("%s is shown with the default pens: its pen set %s is missing.", layer.path.c_str(),
                 layer.penSetPath.c_str());
    }
    _tagJobFileInfo* const record = layer.fileNode ? layer.fileNode->record.get() : nullptr;
    source.m_pJobFile = layer.fileNode;
    source.m_pJobSettings = m_pJobSettings;
    source.m_cancelled = isStopped;
    source.m_quiet = quiet;
    source.m_bMonochrome = monochrome || record;
    source.m_nPage = record ? record->page : 0;
    source.m_bColourSettings = record && inColour;
    if (const Status loaded = source.Load(); !loaded) made->failure = loaded.Failure().text;
    source.m_cancelled = nullptr;
    // Done once for a record, as pagesExpanded stops a repeat. 40000 pages are stored as 32767,
    // the most that 16 bits hold, but onPages gets the full count.
    if (record && source.m_nPageCount > 1 && record->pagesExpanded == 0) {
        record->pageCount = static_cast<int16_t>(std::min(source.m_nPageCount, INT16_MAX));
        record->pagesExpanded = 1;
        if (onPages) onPages(layer, source.m_nPageCount);
    }
    // The drawing itself decides how it has to be turned, as in print: the size that the job knows may be an older one.
    if (record && source.IsLoaded())
        made->state.rotation = AutoRotation(source.GetPageSize(), layer.rotation, record->orientation);
    // Rotation comes before the stamp's place, and both before the transform, which is built from
    // the state.
    source.Rotate(made->state.rotation);
    if (layer.mirrored) source.ToggleMirror();
    PlaceAsPrinted(*made);

    made->transform = std::make_unique<CImageTransform>(source, made->state);
    made->transform->SetViewSize(m_view);
    made->transform->Fit();
    // The frame buffer keeps a reference to the transform, so that one is made first and lives
    // beside it.
    made->frameBuffer = std::make_unique<CImageFrameBufferRender>(made->source, *made->transform);
    made->frameBuffer->current = layer.current;
    made->frameBuffer->look.colour = layer.colour || inColour;
    made->frameBuffer->look.lineWidths = !layer.hairline;
    made->frameBuffer->look.gamutCheck = layer.gamutCheck;
    m_drawStates.insert(m_drawStates.begin(), std::move(made));
}

void CAVGraphicsPipeline::Rebuild(const std::vector<CImageCommandState>& layers) {
    ClearDrawStates();
    negative = !layers.empty() && layers.front().negative;  // the job file's, as in print
    antialias = std::ranges::any_of(layers, &CImageCommandState::antialias);
    // As in print, the job file decides for all that lies on its sheet.
    const CJobFileDef* const file = layers.empty() ? nullptr : layers.front().fileNode;
    const bool inColour = file && file->record ? file->record->colorMode == kJobColorColor
                                               : m_pJobSettings && m_pJobSettings->colorMode == kJobColorColor;
    for (const CImageCommandState& layer : layers) Add(layer, inColour);
    // m_kept survives an empty list, so the next sheet can still take up the old view.
    if (m_drawStates.empty()) return;

    if (!FindCurrentDrawState()) SetCurrent(m_drawStates.size() - 1);
    for (const auto& drawState : m_drawStates) drawState->frameBuffer->look.antialias = antialias;

    CImageTransform& shown = *FindCurrentDrawState()->transform;
    if (m_kept.scale > 0) shown.SetView(m_kept.scale, {});
    else FitView();
    // Measured at the new scale, to which the kept shares apply.
    const IntRect image = shown.GetImageRect();
    shown.Scroll(RoundToInt(image.Width() * m_kept.scrollX), RoundToInt(image.Height() * m_kept.scrollY));
    ShareView();
    m_kept = {};
    Render();
    m_display.FinishLayout();
}

// Needs at least one layer, as the minimum of an empty range is undefined. Scales of 80, 55 and
// 120 give 55 for all.
void CAVGraphicsPipeline::FitView() {
    const auto fit = [](const auto& drawState) {
        drawState->transform->Fit();
        return drawState->transform->GetScale();
    };
    // The smallest scale shows all layers.
    const double scale = std::ranges::min(m_drawStates | std::views::transform(fit));
    for (const auto& drawState : m_drawStates) drawState->transform->SetView(scale, {});
}

// There has to be a current layer, as the result of the search is used unchecked.
void CAVGraphicsPipeline::ShareView() {
    const CImageTransform& view = *FindCurrentDrawState()->transform;
    for (const auto& drawState : m_drawStates) drawState->transform->SetView(view.GetScale(), view.GetScroll());
}

void CAVGraphicsPipeline::Render(bool all) {
    for (const auto& drawState : m_drawStates) {
        CImageFrameBufferRender& frameBuffer = *drawState->frameBuffer;
        // Comes before the test below, so that pictures which are drawn later or being dragged
        // still count as outdated.
        if (all) frameBuffer.Outdate();
        if (drawsLater || drawState->transform->IsDragging() || frameBuffer.IsUpToDate()) continue;
        frameBuffer.Take(frameBuffer.GetOrder().Draw());
        if (!frameBuffer.Picture().failure.empty()) drawState->failure = frameBuffer.Picture().failure;
    }
}

// The result runs in the pipeline's order with the job file last, so it has to be reversed for
// Rebuild. Look and scroll are read from the frame buffer and transform, as the stored state may
// be older.
std::vector<CImageCommandState> CAVGraphicsPipeline::GetStates(ImageCommand after) const {
    std::vector<CImageCommandState> states;
    for (const auto& drawState : m_drawStates) {
        const _tagImageRenderParams& look = drawState->frameBuffer->look;
        CImageCommandState& state = states.emplace_back(drawState->state);
        state.antialias = look.antialias;
        state.colour = look.colour;
        state.hairline = !look.lineWidths;
        state.gamutCheck = look.gamutCheck;
        state.negative = negative;
        state.scrollPosition = drawState->transform->GetScroll();
        state.commandCode = static_cast<int>(after);
    }
    return states;
}

// The paper's corner is read at the new scale and scroll zero, so SetView comes first. The view
// then gets the paper's size, and ShareView has to precede Render for the other layers to match.
void ShowWholeSheet(CAVGraphicsPipeline& pipeline, double dpi) {
    CImageDrawState* const current = pipeline.FindCurrentDrawState();
    if (!current) return;
    CImageTransform& transform = *current->transform;
    transform.SetView(dpi, {});
    const IntRect paper = transform.GetPaperRect();
    transform.Scroll(-paper.left, -paper.top);
    pipeline.SetViewSize({paper.Width(), paper.Height()});
    pipeline.ShareView();
    pipeline.Render();
}
