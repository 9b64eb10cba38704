#include "dispatch/device_tickets.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dispatch/tests/fake_steps.h"

namespace {

using Texts = std::vector<std::string>;

/// A job whose fields all differ from their defaults.
std::unique_ptr<CDispatchInfo> FullJob(const std::vector<std::string>& files) {
    auto item = Job(kDispatchPrint, nullptr, files);
    _tagJobSettings& settings = item->settings;
    WriteField(settings.jobName, "Plan \"A\";1,\r\n");
    WriteField(settings.userName, "Jürgen");
    WriteField(settings.userNumber, "u7");
    WriteField(settings.accountShort, "Harbour");
    settings.copies = 2;
    return item;
}

Texts Write(IJobTicket&& ticket, CDispatchInfo& item, const std::string& folder = {}) {
    Texts texts;
    EXPECT_TRUE(ticket.WriteTicket(item.settings, item.files, {.folder = folder}, texts));
    return texts;
}

/// The line that begins so, without its beginning.
std::string Line(const std::string& text, const std::string& start) {
    const size_t at = text.find("\n" + start);
    if (at == text.npos) return "(none)";
    const size_t from = at + 1 + start.size();
    return text.substr(from, text.find_first_of("\r\n", from) - from);
}

}  // namespace

TEST(PjlTicket, FramesAJobForXerox) {
    auto item = FullJob({"a.tif"});
    item->settings.dispatchPrinterType = kPrinterXerox;
    item->settings.collate = 1;
    item->settings.roll = 2;
    item->settings.zoom = -75;
    item->settings.rotation = kJobRotateProductive;
    item->settings.sizePolicy = 2;
    item->files[0]->record->media = kJobMediaVellum;
    const std::string exit = "\x1b%-12345X";
    EXPECT_EQ(Write(CPJLJobTicket(), *item),
              (Texts{exit + "@PJL \n"
                            "@PJL JOB NAME=\"Plan 'A';1,\"\n"
                            "@PJL SET OWNER=\"J\xfcrgen\"\n"
                            "@PJL SET COLLATIONENABLE=REVERSE\n"
                            "@PJL SET COPIES=2\n"
                            "@PJL SET MM_MODE_PAPER=SUBSTITUTE\n"
                            "@PJL SET MM_MODE_FILM=SUBSTITUTE\n"
                            "@PJL SET MM_MODE_VELLUM=SUBSTITUTE\n"
                            "@PJL SET MEDIATYPE=Vellum\n"
                            "@PJL COMMENT XESMEDIASET NAME=\"VELLUM\"\r\n"
                            "@PJL SET MEDIANAME=VELLUM\n"
                            "@PJL SET MEDIASOURCE=ROLL2\n"
                            "@PJL SET PAGEROTATE=AUTO\n"
                            "@PJL SET PAGESCALING=75\n"
                            "@PJL SET PSDEFAULTDMS=ON\n"
                            "@PJL SET FILENAME=\"pg1\"\n"
                            "@PJL ENTER LANGUAGE=AUTO\n",
                     exit, "@PJL EOJ NAME=\"Plan 'A';1,\"\n" + exit}));

    item->settings.dispatchPrinterType = kPrinterXeroxFuji;
    item->settings.roll = kJobRollManualFeed;
    EXPECT_EQ(Write(CPJLJobTicket(), *item).front(), exit + "@PJL \n"
                                                            "@PJL RESET\n"
                                                            "@PJL JOB NAME=\"Plan 'A';1,\"\n"
                                                            "@PJL DEFAULT  OWNER=\"J\xfcrgen\"\n"
                                                            "@PJL DEFAULT  COLLATIONENABLE=FORWARD\n"
                                                            "@PJL DEFAULT  COPIES=2\n"
                                                            "@PJL DEFAULT  MEDIATYPE=Vellum\n"
                                                            "@PJL SET PSDEFAULTDMS=ON\n"
                                                            "@PJL SET FILENAME=\"pg1\"\n"
                                                            "@PJL ENTER LANGUAGE=TIFF6\n");
}

TEST(OjtTicket, DescribesJobAndFiles) {
    auto item = FullJob({"a.tif", "b.tif"});
    item->settings.roll = kJobRollAutomatic;
    item->settings.foldMode = kJobFoldCustom;
    item->settings.foldMethod = kJobFoldAfnor;
    item->settings.customFoldWidth = 8;
    item->settings.customFoldLength = 12;
    item->settings.bindingEdge = 1;
    _tagJobFileInfo& second = *item->files[1]->record;
    second.copies = 3;
    second.addTrailing = second.stripLeading = 0.5f;
    second.cutting = kJobCutCustom;
    second.cutLength = 20;
    WriteField(second.foldPreset, "automatic");
    EXPECT_EQ(Write(COjtJobTicket(), *item),
              Texts{"*OceJobBegin\r\n"
                    "%!BeginTicket 2.0\r\n"
                    "%!JobName \"Plan 'A';1,\"\r\n"
                    "%!UserName \"J\xfcrgen\"\r\n"
                    "%!JobCopies 2\r\n"
                    "%!JobCollate Off\r\n"
                    "%!AccountId \"Harbour\"\r\n"
                    "%!UserId \"u7\"\r\n"
                    "%!MediaSource auto\r\n"
                    "%!Fold method afnor edge 25.40 mm size 203.20 304.80 mm orientation auto type second \r\n"
                    "%!Punch Off\r\n"
                    "%!Reinforce Off\r\n"
                    "%!BeginBlock 1\r\n%!InputSegment 1\r\n%!InputEmulation AUTO\r\n%!EndBlock \r\n"
                    "%!BeginBlock 2\r\n%!InputSegment 2\r\n%!InputEmulation AUTO\r\n%!EndBlock \r\n"
                    "%!BeginOutput 1\r\n"
                    "%!IncludeBlock 1\r\n"
                    "%!MediaSource auto\r\n"
                    "%!MediaType Paper\r\n"
                    "%!MediaFeed size larger\r\n"
                    "%!AdjustZoom off\r\n"
                    "%!AdjustShift UpperLeft\r\n"
                    "%!CutMethod synchro\r\n"
                    "\r\n"
                    "%!EndOutput\r\n"
                    "%!BeginOutput 2\r\n"
                    "%!IncludeBlock 2\r\n"
                    "%!Copies 3\r\n"
                    "%!MediaSource auto\r\n"
                    "%!MediaType Paper\r\n"
                    "%!AddStrip leading   0.00 mm trailing  12.70 mm\r\n"
                    "%!RemoveStrip leading 12.70 mm trailing 0.00 mm\r\n"
                    "%!MediaFeed size larger\r\n"
                    "%!AdjustZoom off\r\n"
                    "%!AdjustShift UpperLeft\r\n"
                    "%!CutMethod 508.00 mm\r\n"
                    "%!Fold on\r\n"
                    "%!EndOutput\r\n"
                    "\r\n"
                    "%!EndTicket\r\n"});
}

TEST(OjtTicket, TranslatesEachSetting) {
    const QTemporaryDir folder;
    const std::string preset = folder.filePath("Bay.fop").toStdString(),
                      colors = folder.filePath("c.ini").toStdString();
    ASSERT_TRUE(SaveWholeFile(preset, "[FinishConfig]\r\nFolderType=1\r\nFoldMethod=Ericsson\r\nFirstFoldOnly=1\r\n"
                                      "IsCustomFold=1\r\nCustomFoldWidth=190.00\r\nOrientation=1\r\n"));
    ASSERT_TRUE(SaveWholeFile(colors, "[F1]\r\nQuality=6\r\n"));
    struct Case {
        void (*set)(_tagJobSettings&, _tagJobFileInfo&);
        const char *line, *value;
    };
    for (const Case& c : {
             Case{[](auto& s, auto&) { s.copies = 0; }, "%!JobCopies ", "1"},
             {[](auto& s, auto&) { s.copies = 999; }, "%!JobCopies ", "999"},
             {[](auto& s, auto&) { s.copies = 1000; }, "%!JobCopies ", "1"},
             {[](auto& s, auto&) { s.roll = kJobRollManualFeed; }, "%!MediaSource ", "manual"},
             {[](auto& s, auto&) { s.roll = 2; s.sizePolicy = kJobSizeAny; }, "%!MediaFeed ", "exact"},
             {[](auto&, auto& f) { f.mediaFallback = kJobSizeAny; }, "%!MediaFeed ", "size any"},
             {[](auto& s, auto&) { s.sizePolicy = kJobSizeExact; }, "%!MediaFeed ", "exact"},
             {[](auto& s, auto&) { s.foldMode = kJobFoldOn; s.firstFoldOnly = 1; s.portraitFold = 1; }, "%!Fold ",
              "method standard orientation portrait type first "},
             {[](auto&, auto& f) { f.media = 3; }, "%!MediaType ", "Polyester"},
             {[](auto&, auto& f) { f.media = 77; }, "%!MediaType ", "Paper"},
             {[](auto& s, auto& f) { f.colorMode = kJobColorColor; s.mediaId = 106; }, "%!MediaType ",
              "film doublematt weight 95 mu"},
             {[](auto& s, auto&) { s.colorMode = kJobColorColor; }, "%!Quality ", "enhanced"},
             {[](auto&, auto& f) { f.zoomAdjustment = kJobZoomToFit; }, "%!AdjustZoom ", "tofit"},
             {[](auto&, auto& f) { f.placement = kJobPlaceByOffset; }, "%!AdjustShift ", "(none)"},
             {[](auto&, auto& f) { f.cutting = kJobCutCustom; f.cutLength = 5; }, "%!CutMethod ", "279.00 mm"},
             {[](auto&, auto& f) { f.cutting = kJobCutCustom; f.cutLength = 1000; }, "%!CutMethod ", "15000.00 mm"},
             {[](auto&, auto& f) { f.cutting = kJobCutStandard; }, "%!CutMethod ", "standard"},
             {[](auto& s, auto&) { s.rotation = kJobRotateAutomatic; }, "%!AdjustRotate ", "auto"},
             {[](auto& s, auto&) { s.rotation = kJobRotateProductive; }, "%!AdjustRotate ", "productive"},
             {[](auto& s, auto&) { s.rotation = 90; }, "%!AdjustRotate ", "(none)"},
             {[](auto& s, auto&) { s.rotation = 90; s.adjustments = 1; }, "%!AdjustRotate ", "90"},
             {[](auto& s, auto& f) { f.zoom = 50; s.adjustments = 1; }, "%!Zoom ", "50.00 50.00"},
             {[](auto&, auto& f) { f.zoom = 50; }, "%!Zoom ", "(none)"},
             {[](auto& s, auto&) { s.stacker = 1; }, "%!MediaDeposit ", "stacker 2"},
         }) {
        auto item = FullJob({"a.tif"});
        WriteField(item->settings.colorSet, colors);
        WriteField(item->files[0]->record->fileId, "F1");
        c.set(item->settings, *item->files[0]->record);
        EXPECT_EQ(Line(Write(COjtJobTicket(), *item).at(0), c.line), c.value) << c.line;
    }
    auto item = FullJob({"a.tif"});
    WriteField(item->files[0]->record->foldPreset, preset);
    EXPECT_NE(Write(COjtJobTicket(), *item).at(0).find(
                  "\r\n%!Fold method Ericsson size 190.00 orientation portrait type first \r\n%!EndOutput"),
              std::string::npos);
}

TEST(RcfTicket, DescribesEachFileAndItsPlace) {
    auto item = FullJob({"a", "b", "c"});
    item->settings.roll = kJobRollAutomatic;
    _tagJobFileInfo& first = *item->files[0]->record;
    first.foldMode = kJobFoldCustom;
    first.punch = first.reinforce = 1;
    first.customFoldLength = 12;
    first.customFoldWidth = 8;
    first.cutting = kJobCutCustom;
    first.cutLength = 20;
    first.addLeading = 0.5f;
    const Texts tickets = Write(CRcfJobTicket(), *item);
    ASSERT_EQ(tickets.size(), 3u);
    EXPECT_EQ(
        tickets[0],
        "BEGMF \"RCF\";\r\n"
        "MFVERSION 1;\r\n"
        "MFDESC \"Oce RCF, Version=2.0, Type=Header, Unit=Inches\";\r\n"
        "APPLDATA 02 \"CO=2, LP=1, JI=Plan 'A'1, AI=Harbour, UI=u7, JB=1, AC=1, CM=1, DU=1\";\r\n"
        "APPLDATA 03 \"XS=1.0, YS=1.0, RO=0, MI=0, AS=0, ES=0, SU=0.00, SD=0.00, SL=0.00, SR=0.00, AR=0, LC=0\";\r\n"
        "APPLDATA 21 \"ME=0, AF=1, BY=0, RM=1, RN=0, RS=1\";\r\n"
        "APPLDATA 22 \"FO=2, ME=3, LE=12.00, WI=8.00, BE=0.00, FR=0\";\r\n"
        "APPLDATA 23 \"DE=0, CI=2, CL=20.00, OU=0, BN=0, JO=0\";\r\n"
        "APPLDATA 24 \"LA=0.00, LR=0.00, TA=0.50, TR=0.00\";\r\n"
        "APPLDATA 59 \"LG=6\";\r\n"
        "ENDMF ;\r\n");
    EXPECT_EQ(Line(tickets[1], "APPLDATA 02 "), "\"CO=1, LP=1, JI=Plan 'A'1, AI=Harbour, UI=u7, AC=1, CM=1, DU=1\";");
    EXPECT_EQ(Line(tickets[2], "APPLDATA 02 "),
              "\"CO=1, LP=1, JI=Plan 'A'1, AI=Harbour, UI=u7, JB=2, AC=1, CM=1, DU=1\";");
    EXPECT_EQ(Line(tickets[2], "APPLDATA 24 "), "(none)");

    first.firstFoldOnly = 1;
    item->files.resize(1);
    const std::string only = Write(CRcfJobTicket(), *item).at(0);
    EXPECT_NE(Line(only, "APPLDATA 02 ").find("CO=2"), std::string::npos);
    EXPECT_NE(Line(only, "APPLDATA 02 ").find("JB=0"), std::string::npos);
    EXPECT_EQ(Line(only, "APPLDATA 22 ").substr(0, 5), "\"FO=3");

    // The site's defaults count where the job leaves it open.
    item->settings.foldMode = kJobFoldCustom;
    item->settings.customFoldWidth = 7;
    item->settings.punch = 1;
    item->settings.roll = kJobRollManualFeed;
    const std::string job = Write(CRcfJobTicket(), *item).at(0);
    EXPECT_EQ(Line(job, "APPLDATA 22 "), "\"FO=2, ME=3, LE=0.00, WI=7.00, BE=0.00, FR=0\";");
    EXPECT_NE(Line(job, "APPLDATA 21 ").find("BY=1"), std::string::npos);
}
