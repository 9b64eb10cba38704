/*
 * Checks how a page is placed on its sheet, how it goes through the engine, and how a size is read
 * from a text. The engine is tested at two depths: one test hands HPSmartStreamPDFProcessor a
 * lambda in its place and inspects the ticket from inside, the other lets RunSmartStreamEngine
 * start a shell script that it finds through the registry. The script and the tests talk through
 * small files in the fixture's folder.
 */
#include "dispatch/smart_stream.h"

#include "dispatch/tests/job_fixture.h"
#include "jobs/xml_util.h"
#include "platform/registry.h"
#include "render/writers/color_print_options.h"

namespace {

using SmartStream = JobFiles;

// Without a crop the text has two numbers instead of six, so the expected strings also settle
// whether a crop is present.
std::string Describe(const SmartStreamPlace& place) {
    std::string text = Format("%.2f %.2f", place.x, place.y);
    if (place.crop)
        text +=
            Format(" %.2f %.2f %.2f %.2f", place.crop->left, place.crop->top, place.crop->right, place.crop->bottom);
    return text;
}

}  // namespace

TEST_F(SmartStream, PagesLieWhereTheEditorShowsThem) {
    // A page of 20 x 30 inches at half its size on a sheet of 12 x 18, moved by 1 and 2 inches.
    struct Case {
        int rotation;
        float cropWidth;
        const char* expected;
    };
    // The crop columns show how the box turns with the page. Unturned it spans 2 to 7 and 2 to 10.
    // At 180 degrees both axes are mirrored in 20 x 30, giving 20-7=13 to 18 and 30-10=20 to 28.
    // At 90 only x is mirrored in 30 x 20 (30-7=23), at 270 only y (20-10=10). An angle of 45
    // gives the bare shift and no crop.
    for (const Case& c : {Case{0, 0, "1.00 -1.00 0.00 0.00 20.00 30.00"},
                          {90, 0, "1.00 -6.00 0.00 0.00 30.00 20.00"},
                          {0, 5, "2.00 -11.00 2.00 2.00 7.00 10.00"},
                          {90, 5, "2.00 -11.00 23.00 2.00 28.00 10.00"},
                          {180, 5, "2.00 -11.00 13.00 20.00 18.00 28.00"},
                          {270, 5, "2.00 -11.00 2.00 10.00 7.00 18.00"},
                          {45, 5, "1.00 2.00"}}) {
        SCOPED_TRACE(Format("%d %.0f", c.rotation, double{c.cropWidth}));
        _tagJobFileInfo record;
        record.zoom = 50;
        record.rotation = static_cast<int16_t>(c.rotation);
        record.placement = kJobPlaceByOffset;
        record.shiftX = 1;
        record.shiftY = 2;
        WriteField(record.paperSize, "12x18");
        // A width of 0 leaves the record's crop fields at their defaults, which stands for a page
        // without a crop.
        if (c.cropWidth > 0) record.cropX = 4, record.cropY = 6, record.cropWidth = c.cropWidth, record.cropHeight = 8;
        EXPECT_EQ(Describe(PlaceForSmartStream(record, 20, 30)), c.expected);
    }
}

TEST_F(SmartStream, TheEngineGetsATicketAndItsFileIsTaken) {
    const std::string source = SavePdf("50% plan.pdf", 2);
    const auto item = JobOf(kDispatchToFile, nullptr, {source});
    item->target.resolution = 360;
    _tagJobFileInfo& record = *item->files[0]->record;
    record.page = 1;
    record.placement = kJobPlaceByOffset;
    const std::string work = item->WorkFolder().Value();
    // Both runs below share item, paths and work folder; they differ in the engine and in what is
    // changed between them.
    const auto run = [&](const SmartStreamEngine& engine) {
        return HPSmartStreamPDFProcessor(*item->files[0], *item, source, Path("out.pdf"), work, engine);
    };
    const Status done = run([&](const std::string& ticket, const std::string& rendered, const auto&) {
        XMLUtil xml;
        EXPECT_TRUE(xml.Load(ticket) && xml.Parsed());
        const auto value = [&](const char* path) {
            // The ticket keeps these values in the first attribute of an element, not in its text.
            return std::string(xml.SelectSingleNode({}, path).first_attribute().value());
        };
        EXPECT_EQ(value("//SurfaceRIPSettings/RenderingResolution"), "RES_300");
        // The percent sign of the file name has to arrive escaped, which is why the source has one
        // in its name.
        EXPECT_EQ(value("//OriginalDocumentFileName"), "50%25 plan.pdf");
        EXPECT_EQ(value("//pageIdx"), "1");
        EXPECT_EQ(value("//Rotation"), "ROT_0");
        EXPECT_EQ(value("//CropBox"), "0.00, 0.00, 50.80, 50.80");
        EXPECT_EQ(value("//Surface/SurfaceSettings/OutputColorSpace"), "sRGB_Grayscale.icc");
        return SaveWholeFile(rendered, "rendered");
    });
    ASSERT_TRUE(done) << done.Failure().text;
    EXPECT_EQ(ReadWholeFile(Path("out.pdf")).Value(), "rendered");
    // `record` refers into the item, so the change reaches the next run. The options are saved
    // under the record's file id, and the second ticket must show their intent.
    record.colorMode = kJobColorColor;
    WriteField(item->settings.colorSet, Path("job.clrset"));
    ASSERT_TRUE(CColorPrintOptions::Save(Path("job.clrset"), ReadField(record.fileId), {.intent = ColourTransform::kAbsolute}));
    // This engine reports success but writes nothing, and the processor must still fail. The
    // return type is spelled out because `{}` alone gives none to deduce.
    EXPECT_FALSE(run([](const std::string& ticket, const auto&...) -> Status {
        EXPECT_NE(ReadWholeFile(ticket).Value().find("ABSOLUTE_COLORIMETRIC"), std::string::npos);
        return {};
    })) << "it made no file";
    // Checked after a good and a failed run: neither may leave its ticket or rendered file behind.
    EXPECT_TRUE(std::filesystem::is_empty(work));
}

/// The site's program is played by a script that notes how it is called.
TEST_F(SmartStream, TheInstalledEngineIsStartedForThePage) {
    // The spaces in the names matter: the script writes one line per argument, so a path split at
    // its space would show up as an extra line.
    const std::string ticket = Path("plan 1.xml"), rendered = Path("plan 1.pdf"), program = Path("engine"),
                      calls = Path("calls");
    const auto cancel = std::make_shared<WaitEvent>(true);
    EXPECT_FALSE(RunSmartStreamEngine(ticket, rendered, cancel)) << "it isn't there";
    // Only the call that begins with --preview= makes a file and exits with the number kept in
    // "code"; the other calls match no case and end with 0.
    ASSERT_TRUE(SaveWholeFile(program, "#!/bin/sh\nfor a; do echo \"$a\" >> '" + calls + "'; done\n" +
                                           "case \"$1\" in --preview=*) echo made > \"${1#--preview=}\"; exit $(cat '" +
                                           Path("code") + "');; esac\n"));
    std::filesystem::permissions(program, std::filesystem::perms(0755));
    CRegistryKey site;
    site.SetRootKey(RegistryRoot::LocalMachine);
    ASSERT_TRUE(site.SetKey("Software\\Dravik", true) && site.WriteString("RipShell", program));
    const std::string folder = GetFilePart(ticket, FilePart::Folder);
    for (const char* code : {"0", "3"}) {
        SCOPED_TRACE(code);
        ASSERT_TRUE(SaveWholeFile(Path("code"), code));
        // The script appends, so without this the second round would also find the calls of the
        // first.
        std::remove(calls.c_str());
        EXPECT_EQ(static_cast<bool>(RunSmartStreamEngine(ticket, rendered, cancel)), *code == '0');
        // The file is made with exit code 3 too, so the result above must come from the exit code
        // and not from the file's presence.
        EXPECT_EQ(ReadWholeFile(rendered).Value(), "made\n");
        // The shutdown call is expected in both rounds, hence also after a failed preview.
        EXPECT_EQ(ReadWholeFile(calls).Value(), "--init=" + folder + "\n--preview=" + rendered +
                                                    "\n--jobticket=" + ticket + "\n--shutdown=" + folder + "\n");
    }
    site.WriteString("RipShell", "");
}

TEST_F(SmartStream, SizesOfTexts) {
    float width = 0, height = 0;
    SplitSizeText("A0 (33.1 X 46.8 in)", width, height);
    EXPECT_FLOAT_EQ(width, 33.1f);  // the 0 of A0 is a leading one
    EXPECT_FLOAT_EQ(height, 46.8f);
}
