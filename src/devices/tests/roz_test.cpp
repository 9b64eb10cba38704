/*
 * Plays a printer to the device code and checks what comes out at the other end. The first test
 * fills a ConnectedRoz with folder files, status text and jobs, lets a MonitoredDevice watch it,
 * then changes the answers and waits for the notifications. That order matters, because the watch
 * can only notice a change against values it has already read. The last two tests skip the printer
 * and hand sample files straight to the readers of job lists and fold presets.
 */
#include "devices/roz.h"

#include <gtest/gtest.h>

#include "devices/plottercomm/tests/connected_roz.h"
#include "devices/roz_files.h"
#include "devices/tests/monitored_device.h"
#include "platform/files.h"
#include "platform/paths.h"

using namespace std::chrono_literals;

namespace {

// One job takes nine lines here, ended by the schedule. The blanks around the sender have to be
// trimmed by the reader, and the seventh line is the 7 expected as sheets below.
std::string JobLines(const std::string& name, const std::string& schedule) {
    return name + "\r\n anna \r\n3\r\n4\r\n1\r\n6\r\n7\r\n8\r\n" + schedule + "\r\n";
}

// Each call overwrites the same file, so a sample must have been read before the next one is
// saved. EXPECT is used because ASSERT can't stand in a function that returns a value.
std::string Saved(const std::string& content) {
    const std::string path = PrivateTempFolder() + "roz-sample";
    EXPECT_TRUE(SaveWholeFile(path, content));
    return path;
}

}  // namespace

TEST(Roz, APrinterIsShownThroughEitherSource) {
    for (const char* model : {"KC80", "R40"}) {
        SCOPED_TRACE(model);
        // The std::string makes this compare text; two plain char pointers would compare
        // addresses.
        const bool direct = model == std::string("KC80");
        ConnectedRoz printer;
        printer.Put("\\LogDir\\presets.ini", "Rigoli folder found!\r\nA4\r\nA3\r\n");
        // The length is needed because the text starts with a zero, where a plain C string would
        // end.
        printer.Put("\\LogDir\\IPSStat.st", std::string("\0\0\1\0\0", 5));
        printer.Tell("Online=True\r\nRoll1=420\r\nRoll1Media={1}\r\nRoll1Remain=2\r\nTonerAmountRemaining=3\r\n"
                     "CustomMedia1=Film x");
        printer.SetJobs(JobLines("plan", "3"));
        MonitoredDevice roz(kPrinterRoz, direct ? "direct" : "library", model);
        ASSERT_TRUE(roz.started);
        const DevicePtr record = roz.devices.FindDeviceByName("device");
        EXPECT_TRUE(record->HasFolder && record->FolderType == 4 && record->FoldPresets.size() == 2);
        const auto media = roz.device->GetMediaList();
        // Only roll 1 is told, yet five rolls are listed, the second as empty. ASSERT guards the
        // indexing that follows.
        ASSERT_EQ(media.size(), 5u);
        EXPECT_EQ(media[0].mediaKind + media[0].size + media[0].description,
                  direct ? "Film420 mmFilm x" : "Film420 mm");
        EXPECT_TRUE(media[0].remaining == 50 && media[0].code == 1 && media[1].state == "Empty");
        EXPECT_EQ(roz.device->GetInkList().size(), direct ? 4u : 0u);
        EXPECT_EQ(roz.device->GetReadyState(), kReady);
        EXPECT_EQ(roz.device->GetJobList()->size(), 1u);

        // Two reads may have been for the questions above, the third is the watch's.
        while (printer.polls < (direct ? 1 : 3)) std::this_thread::sleep_for(5ms);
        // Changing the answers before the watch has read the old ones would leave it no difference
        // to report.
        printer.Tell("Online=False\r\nRoll1=594");
        printer.SetJobs(JobLines("plan", "3") + JobLines("other", "1"));
        EXPECT_TRUE(roz.Hears(kStatusChanged) && roz.Hears(kMediaChanged) && roz.Hears(kJobListChanged));
        EXPECT_EQ(roz.device->GetReadyState(), kNotReady);
        EXPECT_EQ(roz.device->GetMediaList()[0].size, "594 mm");
        EXPECT_EQ(roz.device->GetJobList()->size(), 2u);
        // An empty name is refused before it reaches the printer, so Deleted() holds just the one
        // job.
        EXPECT_TRUE(roz.device->DeleteJob("other", 2) && !roz.device->DeleteJob("", 2));
        EXPECT_EQ(printer.Deleted(), std::vector<std::string>{"other"});

        printer.silent = true;  // a tool that hangs
        EXPECT_LT(roz.TimeToStop(), 1s);
        EXPECT_EQ(roz.Unheard(), 0u);
    }
}

TEST(Roz, APrinterThatIsAwayIsTold) {
    CKIPInterface device("127.0.0.1", "device", 0, false);
    EXPECT_FALSE(device.IsConnected());
    EXPECT_EQ(device.GetLastErrorText(), "Talking to ROZ printers is not available.");
    EXPECT_EQ(device.GetReadyState(), kStateUnknown);
    EXPECT_EQ(device.RefreshMediaInfo(), 0);
    EXPECT_TRUE(device.GetMediaList().empty() && device.GetJobList()->empty());
}

TEST(Roz, JobListsComeInThreeForms) {
    // 12 + 26 + 60 + 14 characters make 112. The 012 near the end is the 12 expected as sheets.
    const std::string record = "plan    anna" + std::string(26, ' ') + std::string(60, 'x') + "2 sixsix012003";
    ASSERT_EQ(record.size(), 112u);
    struct Case { std::string content; size_t jobs; };
    // Records of fixed length may follow each other directly (224 bytes) or with a line feed each
    // (226), but 225 bytes fit neither and give no jobs. In the form with lines, a job that breaks
    // off still counts. Only the first entry names Case, which is enough to deduce the list's
    // type.
    for (const Case& c : {Case{JobLines("plan", "3") + JobLines("b", "1"), 2},
                          {JobLines("plan", "3") + "half\r\nno end", 2},
                          {record + record, 2},
                          {record + "\n" + record + "\n", 2},
                          {record + record + "x", 0},
                          {"", 0}}) {
        const auto jobs = ReadRozJobList(Saved(c.content));
        ASSERT_EQ(jobs.size(), c.jobs) << c.content;
        if (jobs.empty()) continue;
        EXPECT_EQ(jobs[0].jobName + jobs[0].sender, "plananna");
        // The state goes by the place in the list: two identical records still get 255 and 253.
        EXPECT_TRUE(jobs[0].jobState == 255 && jobs[1].jobState == 253 && jobs[1].jobNumber == 2);
        // A line feed wouldn't tell the forms apart, since fixed records may have one too.
        const bool lines = c.content.find('\r') != c.content.npos;
        EXPECT_EQ(jobs[0].text5, lines ? "Vector Job" : "Raster Job");
        EXPECT_EQ(jobs[0].sheets, lines ? 7 : 12);
        EXPECT_EQ(jobs[0].scheduleState, lines ? 303 : 0);
    }
}

TEST(Roz, FoldPresetsComeInThreeForms) {
    struct Case { const char *content, *folder; int type; std::vector<std::string> presets; };
    // An unknown maker keeps its name but gets type -1. Blank lines are skipped, and apostrophes
    // and blanks around a preset are dropped. The profile sections may have gaps in their numbers,
    // their key is read in either case and quotes are removed. The last two texts match no form
    // and leave the device without a folder.
    for (const Case& c :
         {Case{"Our ES-TE folder found!\r\nA4\r\n\r\nA3", "Our ES-TE Folder", 3, {"A4", "A3"}},
          {"Other folder found!\r\n", "Other Folder", -1, {}},
          {"'presets\r\n'x\r\n'Eject or Use for Rotate Only\r\nA=1\r\n''  DIN A4 \r\n", "ROZ Folder", 5,
           {"Eject or Use for Rotate Only", "DIN A4"}},
          {"[FOLDPROFILE1]\r\nName=A4\r\n[FOLDPROFILE3]\r\nname=\"A3\"\r\n", "Bay Folder", 2, {"A4", "A3"}},
          {"\r\n'x", "No Folder found", 0, {}},
          {"something else", "No Folder found", 0, {}}}) {
        SCOPED_TRACE(c.content);
        CDeviceInfo device;
        device.FolderName = "No Folder found";
        ReadRozFoldPresets(Saved(c.content), device);
        EXPECT_EQ(device.FolderName, c.folder);
        EXPECT_EQ(device.FolderType, c.type);
        std::vector<std::string> names;
        for (const FoldPresetInfo& preset : device.FoldPresets) names.push_back(preset.PresetName);
        EXPECT_EQ(names, c.presets);
    }
}
