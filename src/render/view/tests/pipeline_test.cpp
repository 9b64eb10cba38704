/*
 * Drives the viewer pipeline with the commands an operator gives and checks where paper, image and
 * crop end up and what is stored in the records. Files are laid on a sheet, turned into states,
 * and the pipeline is rebuilt from these. Commands then go through one shared event to Dispatch,
 * and results are read from the layers. The event keeps its fields between commands, so a value
 * set once serves later ones too. Its zooms are percentages, while the states hold factors. The
 * layers run from the last overlay down to the file itself, which is current after a rebuild.
 */
#include <cmath>

#include "sheet_test.h"

namespace {

class PipelineTest : public SheetTest {
protected:
    // The file stays in the fixture, so a test can store layers into the same record or rebuild
    // from it later. A command needs this or another Rebuild before it.
    void Show(const std::string& sheet, int overlays = 0) {
        m_file = MakeFile(SavePlot(), kFileHpgl2, sheet);
        for (int i = 0; i < overlays; ++i) m_file->overlays.push_back(MakeFile(SaveScan({}), kFileTiff, sheet));
        m_pipeline.SetViewSize({900, 700});
        m_pipeline.Rebuild(StatesOfSheet(*m_file));
    }
    // Looked up at each call, so it follows a change of the current layer.
    CImageDrawState& Layer() { return *m_pipeline.FindCurrentDrawState(); }
    const CImageTransform& Transform() { return *Layer().transform; }
    void Send(ImageCommand code, int angle = 0) {
        m_event.code = code;
        m_event.angle = angle;
        m_pipeline.Dispatch(m_event);
    }
    /// The crop in parts of the image, as it is seen.
    std::vector<double> CropOnImage() {
        // Parts of the image do not change when it is zoomed or moved, so crops can be compared
        // across commands. Both rectangles are in whole pixels, which is why the test allows a
        // hundredth.
        const IntRect crop = Transform().GetCropRect(), image = Transform().GetImageRect();
        return {double(crop.left - image.left) / image.Width(), double(crop.top - image.top) / image.Height(),
                double(crop.right - image.left) / image.Width(), double(crop.bottom - image.top) / image.Height()};
    }

    std::unique_ptr<CJobFileDef> m_file;
    CAVGraphicsPipeline m_pipeline;
    CEventInfo m_event;
};

TEST_F(PipelineTest, TheCropStaysOnItsPartOfThePicture) {
    Show("8x6");
    const IntRect image = Transform().GetImageRect();
    m_event.mode = ViewerTool::Crop;
    m_event.cropMode = true;
    // A fifth from the left to the half, a tenth from the top to the half.
    m_event.cropRect = {image.left + image.Width() / 5 + 16, image.top + image.Height() / 10,
                        image.left + image.Width() / 2 + 16, image.top + image.Height() / 2};
    Send(ImageCommand::ButtonDown);
    m_event.imageZoom = 170;
    m_event.totalZoom = 300;
    struct Step { const char* name; ImageCommand code; int angle; std::vector<double> crop; };
    // A turn to the right takes (x, y) to (1 - y, x), so 0.1 to 0.5 in height becomes 0.5 to 0.9
    // in width. Mirroring acts on the picture before its turn, so here it exchanges top and
    // bottom: 0.2 to 0.5 becomes 0.5 to 0.8.
    const std::vector<double> first{0.2, 0.1, 0.5, 0.5}, turned{0.5, 0.2, 0.9, 0.5}, flipped{0.5, 0.5, 0.9, 0.8};
    // The steps build on one another. The last takes (x, y) to (y, 1 - x), which makes {0.5, 0.1,
    // 0.8, 0.5} of the flipped crop.
    for (const Step& step : {Step{"image zoom", ImageCommand::ImageZoom, 0, first},
                             {"centred", ImageCommand::AlignCenter, 0, first},
                             {"total zoom", ImageCommand::TotalZoom, 0, first},
                             {"best fit", ImageCommand::BestFit, 0, first},
                             {"image turned", ImageCommand::RotateImageRight, 90, turned},
                             {"mirrored", ImageCommand::Mirror, 0, flipped},
                             {"sheet turned back", ImageCommand::RotateLeft, -90, {0.5, 0.1, 0.8, 0.5}}}) {
        SCOPED_TRACE(step.name);
        Send(step.code, step.angle);
        const std::vector<double> crop = CropOnImage();
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(crop[i], step.crop[i], 0.01) << i;
    }
}

TEST_F(PipelineTest, DrawingsOnASheetAreZoomedTogether) {
    // Puts zoom and offsets into one text in layer order: the stamp, the second plot, then the
    // file itself.
    const auto places = [this] {
        std::string text;
        for (const auto& layer : m_pipeline.DrawStates()) {
            const CImageCommandState& state = layer->state;
            text += Format("%.0f%%(%.1f %.1f) ", state.imageZoom * 100.0, double{state.offsetX}, double{state.offsetY});
        }
        return text;
    };
    const auto overlay = [this](const std::string& path, int type, float x, float y) {
        auto& added = m_file->overlays.emplace_back(MakeFile(path, type, "8x6"));
        added->record->placement = kJobPlaceByOffset;
        added->record->shiftX = x, added->record->shiftY = y;
    };
    m_file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    overlay(SavePlot(), kFileHpgl2, 3, 0);
    overlay(SaveStamp(), kFileStamp, 6, 5);
    m_pipeline.SetViewSize({900, 700});
    m_pipeline.Rebuild(StatesOfSheet(*m_file));
    m_event.imageZoom = 50;
    Send(ImageCommand::ImageZoom);
    // The overlay is zoomed together with the file, so its offset of 3 shrinks to 1.5 at half
    // size. The stamp keeps its size and place.
    EXPECT_EQ(places(), "100%(6.0 5.0) 50%(1.5 0.0) 50%(0.0 0.0) ");
    Send(ImageCommand::BestFit);
    // The fit gives 133 percent, and the offset follows from the original 3: 3 x 1.333 = 4.
    EXPECT_EQ(places(), "100%(6.0 5.0) 133%(4.0 0.0) 133%(0.0 0.0) ");
    // Index 1 is the overlaid plot. While it is current, the zoom, still 50 in the event, changes
    // it alone and leaves its offset as it is.
    m_pipeline.SetCurrent(1);
    Send(ImageCommand::ImageZoom);
    EXPECT_EQ(places(), "100%(6.0 5.0) 50%(4.0 0.0) 133%(0.0 0.0) ");
}

TEST_F(PipelineTest, FourTurnsOfTheSheetAreNone) {
    Show("8x6", 1);
    Layer().state.margins.top = 1;
    Layer().transform->Align(5);
    const std::vector<CImageCommandState> before = m_pipeline.GetStates(ImageCommand::None);
    // A turn of the sheet to the right moves the margins clockwise, top to right, and an 8 x 6
    // sheet becomes 6 wide. Margins without a value must stay without one, so the new top and
    // bottom are empty rather than zero.
    Send(ImageCommand::RotateRight, 90);
    EXPECT_FLOAT_EQ(Layer().state.paperWidth, 6);
    EXPECT_FLOAT_EQ(Layer().state.margins.right.value(), 1);  // the margin that was on top
    EXPECT_FALSE(Layer().state.margins.top || Layer().state.margins.bottom);
    for (int i = 0; i < 3; ++i) Send(ImageCommand::RotateRight, 90);
    // The offsets are floats that are worked out again at each turn, so they return to within 1e-4
    // and not to the last bit.
    EXPECT_NEAR(Layer().state.offsetX, before.back().offsetX, 1e-4);
    EXPECT_NEAR(Layer().state.offsetY, before.back().offsetY, 1e-4);
    EXPECT_EQ(Layer().source->GetRotation(), 0);
    EXPECT_FLOAT_EQ(Layer().state.margins.top.value(), 1);
}

TEST_F(PipelineTest, MarginsKeepTheirDistanceFromTheirEdge) {
    Show("96x36");
    const _tagJobFileInfo& record = *m_file->record;
    // Left, top, right and bottom. A turn to the left brings right to the top and bottom to the
    // right, so {0, 0, 1, 2} is stored as {0, 1, 2, 0}, and the sheet of 48 x 36 as 36 x 48.
    Layer().state.margins = MakeMargins({0, 0, 1, 2});
    Layer().state.paperWidth = 48;  // as another sheet is chosen
    Send(ImageCommand::PaperFitted);
    Send(ImageCommand::RotateLeft, -90);
    StoreState(Layer(), m_pipeline);
    EXPECT_EQ(ReadField(record.paperSize), "36.00x48.00");
    EXPECT_EQ((std::vector{record.marginLeft, record.marginTop, record.marginRight, record.marginBottom}),
              (std::vector<float>{0, 1, 2, 0}));
}

TEST_F(PipelineTest, APenSetThatCannotBeReadIsToldAndStaysChosen) {
    m_file = MakeFile(SavePlot(), kFileHpgl2, "8x6");
    ASSERT_TRUE(SaveWholeFile(Path("cut.ppn"), "00DV0028"));
    WriteField(m_file->record->penSet, Path("cut.ppn"));
    m_pipeline.SetViewSize({900, 700});
    m_pipeline.Rebuild(StatesOfSheet(*m_file));
    // The operator learns which file is at fault, so its name has to be in the text.
    EXPECT_NE(Layer().failure.find("cut.ppn"), std::string::npos);
    EXPECT_EQ(Layer().source->m_penSet.penCount, _tagStructPenSet::kPens) << "the drawing is seen all the same";
    StoreState(Layer(), m_pipeline);
    // The pens used instead are not stored, or the record would lose the path that was chosen.
    EXPECT_EQ(ReadField(m_file->record->penSet), Path("cut.ppn"));
}

TEST_F(PipelineTest, UndoBringsEveryLayerBack) {
    Show("8x6", 1);
    Layer().transform->Align(4);
    // Must live until ApplyStates is sent, as the event carries a pointer to it and no copy.
    const auto before = m_pipeline.GetStates(ImageCommand::Layout);
    Send(ImageCommand::RotateImageLeft, -90);
    Send(ImageCommand::Mirror);
    m_event.imageZoom = 250;
    Send(ImageCommand::ImageZoom);
    m_event.negative = true;
    Send(ImageCommand::Negative);
    m_event.states = &before;
    Send(ImageCommand::ApplyStates);
    // The negative is kept by the pipeline and not by a layer, and it has to come back as well.
    EXPECT_FALSE(m_pipeline.negative);
    EXPECT_EQ(Layer().state.anchor, 4);
    const auto after = m_pipeline.GetStates(ImageCommand::Layout);
    ASSERT_EQ(after.size(), 2u);
    for (size_t i = 0; i < 2; ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(m_pipeline.DrawStates()[i]->source->GetRotation(), 0);
        EXPECT_FALSE(m_pipeline.DrawStates()[i]->source->IsMirrored());
        // Compared exactly, since undo puts stored values back and does not calculate them in
        // reverse.
        EXPECT_EQ(after[i].imageZoom, before[i].imageZoom);
        EXPECT_EQ(after[i].offsetX, before[i].offsetX);
    }
}

TEST_F(PipelineTest, DraggingFollowsThePointer) {
    Show("8x6");
    const IntRect from = Transform().GetImageRect();
    m_event.mode = ViewerTool::DragImage;
    m_event.buttonHeld = true;
    m_event.downPoint = {from.left + 20 + 16, from.top + 20};
    Send(ImageCommand::ButtonDown);
    // Forty moves of 3 and 1 pixels make 120 and 40. With so many small steps, rounding that adds
    // up would soon exceed the one pixel allowed at the end.
    for (int i = 1; i <= 40; ++i) {
        m_event.movePoint = {from.left + 20 + 16 + i * 3, from.top + 20 + i};
        Send(ImageCommand::PointerMove);
    }
    Send(ImageCommand::ButtonUp);
    EXPECT_NEAR(Transform().GetImageRect().left, from.left + 120, 1);
    EXPECT_NEAR(Transform().GetImageRect().top, from.top + 40, 1);
    // An image that was dragged gives up its anchor and is placed freely.
    EXPECT_EQ(Layer().state.anchor, CImageCommandState::kFreePlacement);
    EXPECT_FALSE(Transform().IsDragging());
    m_event.downPoint = {from.left + 5 + 16, from.top + 5};  // the image is no longer there
    Send(ImageCommand::ButtonDown);
    EXPECT_FALSE(Transform().IsDragging());
}

TEST_F(PipelineTest, TheViewZoomsWhereItIsAsked) {
    Show("8x6", 1);
    const double fitted = Transform().GetScale();
    // Finds the place on the paper under a client point, in inches, as the scale is in pixels per
    // inch. If it is the same before and after a zoom, the paper has stayed under the pointer.
    const auto inchesAt = [&](IntPoint client) {
        const IntRect paper = Transform().GetPaperRect();
        return RealPoint{(client.x - 16 - paper.left) / Transform().GetScale(),
                         (client.y - paper.top) / Transform().GetScale()};
    };
    m_event.mode = ViewerTool::ZoomRectangle;
    m_event.downPoint = {500, 400};
    // A negative delta comes closer and doubles the scale; a positive one goes back out.
    m_event.wheelDelta = -120;
    const RealPoint pointed = inchesAt(m_event.downPoint);
    Send(ImageCommand::Wheel);
    EXPECT_NEAR(inchesAt(m_event.downPoint).x, pointed.x, 0.02);
    EXPECT_NEAR(inchesAt(m_event.downPoint).y, pointed.y, 0.02);
    EXPECT_DOUBLE_EQ(Transform().GetScale(), 2 * fitted);
    // Twenty doublings would magnify a million times, so it is the limit of 1500 that ends this,
    // as 0.5 does on the way out.
    for (int i = 0; i < 20; ++i) Send(ImageCommand::Wheel);
    EXPECT_LE(Transform().GetShownZoom(), 1500);
    m_event.wheelDelta = 120;
    for (int i = 0; i < 30; ++i) Send(ImageCommand::Wheel);
    EXPECT_GE(Transform().GetShownZoom(), 0.5);

    Send(ImageCommand::FitBoth);
    struct Band { int width, height; double factor; };
    // A band of 49 x 49 counts as a click and doubles the scale. Otherwise the smaller ratio of
    // view to band is cut to a whole number: 700 / 200 = 3.5 gives 3, and 900 / 220 = 4.09 gives
    // 4, although 700 / 100 is 7.
    for (const Band& band : {Band{49, 49, 2}, {49, 200, 3}, {220, 100, 4}}) {
        SCOPED_TRACE(band.width);
        // Back to the fitted view, because the factors are measured from it.
        Send(ImageCommand::FitBoth);
        m_event.zoomRect = {300, 200, 300 + band.width, 200 + band.height};
        Send(ImageCommand::ButtonDown);
        EXPECT_NEAR(Transform().GetScale(), band.factor * fitted, 1e-6);
    }
    // The layers of a sheet never part.
    for (const auto& layer : m_pipeline.DrawStates()) EXPECT_EQ(layer->transform->GetScale(), Transform().GetScale());
}

TEST_F(PipelineTest, TheNextFileIsSeenInTheSamePlaceButKeepsItsOwnZoom) {
    Show("8x6");
    m_event.totalZoom = 40;
    Send(ImageCommand::TotalZoom);
    m_event.imageZoom = 200;
    Send(ImageCommand::ImageZoom);
    Layer().transform->Scroll(-100, -60);
    const double scale = Transform().GetScale();
    // Nothing was stored, so the record still says 100 percent. The rebuild takes the image zoom
    // from there, while the total zoom remains with the pipeline.
    m_pipeline.Rebuild(StatesOfSheet(*m_file));
    EXPECT_EQ(Transform().GetScale(), scale);
    EXPECT_EQ(Layer().state.imageZoom, 1);
    EXPECT_NEAR(Transform().GetScroll().x, -50, 1);  // the image has half the size
}

TEST_F(PipelineTest, RecordsSurviveTheViewer) {
    struct Case { const char* name; uint8_t orientation; int16_t rotation; const char* sheet; };
    // The sheets are written with two decimals, as StoreState writes them, because the record is
    // compared as a whole.
    for (const Case& c : {Case{"by degrees", kJobOrientationByRotation, 270, "8.00x6.00"},
                          {"portrait", kJobOrientationPortrait, 0, "6.00x8.00"},
                          {"landscape", kJobOrientationLandscape, 0, "8.00x6.00"}}) {
        SCOPED_TRACE(c.name);
        const auto file = MakeFile(SavePlot(), kFileHpgl2, c.sheet);
        _tagJobFileInfo& record = *file->record;
        record.orientation = c.orientation;
        record.rotation = c.rotation;
        record.zoom = 150;
        record.placement = kJobPlaceByOffset;
        record.shiftX = 0.5f;
        record.marginRight = 0.25f;
        record.cropX = 1, record.cropY = 1, record.cropWidth = 2, record.cropHeight = 1;
        record.cropOptions = 2;
        const _tagJobFileInfo before = record;
        m_pipeline.Rebuild(StatesOfSheet(*file));
        StoreState(Layer(), m_pipeline);
        // Putting the old drawing size back leaves that field out of the comparison.
        WriteField(record.drawingSize, ReadField(before.drawingSize));
        EXPECT_EQ(record, before);
    }
}

TEST_F(PipelineTest, PlotsKeepTheSizeOfTheirSheet) {
    struct Case { const char* name; int fileType; const char *known, *kept; void (*change)(_tagJobFileInfo&); };
    // These lambdas capture nothing, so they convert to the plain function pointer in Case.
    const auto pens = [](_tagJobFileInfo& record) { WriteField(record.penSet, "thick.ppn"); };
    const auto zoom = [](_tagJobFileInfo& record) { record.zoom = 50; };
    const auto place = [](_tagJobFileInfo& record) { record.placement = kJobPlaceByOffset, record.shiftX = 1; };
    // The loaded size is 0.75 smaller than the known one on both sides: 16.54 - 15.79 and 23.39 -
    // 22.64. The known size stays as long as the file is a plot and neither zoom nor place has
    // changed. A stamp takes the loaded size, and so does a plot recorded as 30x42, far from what
    // was loaded.
    for (const Case& c : {Case{"other pens", kFileHpgl2, "16.54x23.39", "16.54x23.39", pens},
                          {"zoomed", kFileHpgl2, "16.54x23.39", "15.79x22.64", zoom},
                          {"moved", kFileHpgl2, "16.54x23.39", "15.79x22.64", place},
                          {"guessed", kFileHpgl2, "30x42", "15.79x22.64", pens},
                          {"a stamp", kFileStamp, "16.54x23.39", "15.79x22.64", pens}}) {
        SCOPED_TRACE(c.name);
        _tagJobFileInfo record;
        record.fileType = c.fileType;
        WriteField(record.drawingSize, c.known);
        const _tagJobFileInfo before = record;
        _tagJobFileInfo after = record;
        WriteField(after.drawingSize, "15.79x22.64");
        c.change(after);
        // Brings into `record` what differs between `before` and `after`, such as the pen set
        // checked below.
        TakeChanges(record, before, after);
        EXPECT_EQ(ReadField(record.drawingSize), c.kept);
        EXPECT_EQ(ReadField(record.penSet), ReadField(after.penSet));
    }
}

TEST_F(PipelineTest, FilesThatCannotBeReadLeaveAWhiteSheet) {
    // The test writes none of these files, so a drawing, a scan, a stamp and an unknown type each
    // fail to load.
    for (const auto& [name, type] : {std::pair{Path("missing.plt"), int{kFileHpgl2}},
                                     {Path("missing.tif"), int{kFileTiff}},
                                     {Path("stamp.psf"), int{kFileStamp}},
                                     {Path("x"), int{kFileUnknown}}}) {
        SCOPED_TRACE(name);
        const auto file = MakeFile(name, type, "8x6");
        m_pipeline.SetViewSize({900, 700});
        m_pipeline.Rebuild(StatesOfSheet(*file));
        EXPECT_NE(Layer().failure, "");
        // A layer that failed must still take commands and be drawn.
        Send(ImageCommand::RotateImageRight, 90);
        Send(ImageCommand::BestFit);
        const auto drawn = DrawSheet(m_pipeline);
        ASSERT_TRUE(drawn && const_cast<Result<SheetView>&>(drawn).Value().picture);
    }
}

// An unknown type falls to the raster class. Nothing is loaded here, and the sizes before loading
// are not zero, so a ratio can be taken from them.
TEST(ImageSourceFactory, ChoosesByTheFileType) {
    struct Case { JobFileType type; CImageSource::SourceClass source; IntSize size; };
    for (const Case& c : {Case{kFileHpgl, CImageSource::kVector, {400, 400}},
                          {kFilePdfPages, CImageSource::kVector, {400, 400}},
                          {kFileDwf, CImageSource::kVector, {400, 400}},
                          {kFileCals, CImageSource::kRaster, {1, 1}},
                          {kFileUnknown, CImageSource::kRaster, {1, 1}},
                          {kFileStamp, CImageSource::kStamp, {1, 1}}}) {
        SCOPED_TRACE(c.type);
        const auto source = CImageSourceFactory::CreateImageSource("plan", c.type);
        EXPECT_EQ(source->GetSourceClass(), c.source);
        EXPECT_EQ(source->GetImageSize(), c.size);
    }
}

}  // namespace
