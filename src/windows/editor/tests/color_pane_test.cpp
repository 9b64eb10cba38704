/*
 * Drives the colour properties pane beside an editor and checks what reaches the disk. A selection
 * goes from the model through the frame to the pane, and a change in a control is written to the
 * colour set, an ini file with a section for each file id. Stored reads that file again instead of
 * asking the pane, so the tests see what was really saved. The printer and the colour switch are
 * the exceptions, as they belong to the job itself.
 */
#include "windows/jobsettings/color_pane.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QSlider>
#include <QToolButton>
#include <filesystem>
#include <sstream>
#include <thread>

#include "jobs/job_paths.h"
#include "platform/files.h"
#include "windows/controls/busy_work.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/tests/editor_fixture.h"

/// The colours beside the editor that they belong to.
class ColorPaneTest : public EditorTest {
protected:
    ColorPaneTest() {
        // Two colour devices, because the pane offers other groups for the second: Quality is
        // greyed for it and ROZ Preset is enabled.
        for (const char* name : {"Canon", "ROZ 8000"}) {
            CDeviceInfo device;
            device.DeviceName = name;
            device.IsColorDevice = true;
            frame.devices.AddDevice(device);
        }
        frame.properties = &pane;
        frame.Activate(&view);
    }
    ~ColorPaneTest() override {
        // The pane is a member of this class and is destroyed before the frame and the view of the
        // base class. The frame must forget it first, or a late update from the view would reach a
        // dead pane.
        frame.properties = nullptr;
        std::filesystem::remove(Path());
    }
    // Worked out anew on each call, since the place depends on the job's path and moves when the
    // job is saved.
    std::string Path() { return ColorSetOfJob(model.Settings(), model.Path()); }
    void Select(JobRowPlace place) {
        model.Select({model.At(place)});
        // Lets queued events run, so that what the selection has set off is finished before a test
        // looks at the pane.
        QApplication::processEvents();
    }
    // Controls are found by their accessible names, so renaming one in the pane breaks these
    // tests. A name that is not found is reported as a failure and gives nullptr.
    template <class Control>
    Control* Find(const QString& name) {
        for (auto* control : pane.findChildren<Control*>())
            if (control->accessibleName() == name) return control;
        ADD_FAILURE() << name.toStdString();
        return nullptr;
    }
    void Choose(const char* list, int item) {
        auto* control = Find<QComboBox>(list);
        control->setCurrentIndex(item);
        // Qt sends activated for choices of the user and not for setCurrentIndex, so it is sent by
        // hand.
        emit control->activated(item);
    }
    /// Entry 0: to all files, 1: to those below.
    void Apply(const char* group, int entry) {
        Find<QToolButton>(QString(group) + ": to other files of the job")->menu()->actions()[entry]->trigger();
    }
    _tagColorPrintSettings Stored(int file) {
        return CColorPrintOptions::Load(Path(), ReadField(model.Record(model.FileAt(file))->fileId));
    }

    CColorPropertiesPane pane{frame};
};

TEST_F(ColorPaneTest, EveryChangeIsStored) {
    Show(File("A.plt"), File("B.plt"));
    Select({0, -1});
    EXPECT_FALSE(FileExists(Path())) << "looking stores nothing";
    Choose("Quality", 4);
    Find<QSlider>("Hue")->setValue(75);
    // The list counts from 0 and the stored quality from 1, so entry 4 is stored as 5.
    EXPECT_EQ(Stored(0).quality, 5);
    EXPECT_EQ(Stored(0).printQuality, "Graphics-Normal");
    EXPECT_EQ(Stored(0).adjustments.hue, 50);
    EXPECT_EQ(Stored(1).quality, 1);
    Select({1, -1});
    // B was not touched, and its slider stands at 50, not at the 75 that was set for A.
    EXPECT_EQ(Find<QSlider>("Hue")->value(), 50);
    // Cleared so that the check below sees the effect of the printer choice alone.
    model.SetModified(false);
    Choose("Printer Name", 1);
    EXPECT_EQ(ReadField(model.Settings().printerName), "ROZ 8000");
    EXPECT_TRUE(model.IsModified());
    EXPECT_FALSE(Find<QComboBox>("Quality")->isEnabled());
    EXPECT_TRUE(Find<QComboBox>("ROZ Preset")->isEnabled());
}

TEST_F(ColorPaneTest, APrinterThatIsGoneStaysWithItsJob) {
    Show(File("A.plt"));
    // A prefix of "Canon", so a search that accepts partial matches would wrongly pick that
    // device. With nothing selected in the list, storing another setting must not overwrite the
    // name.
    WriteField(model.Settings().printerName, "Can");
    Select({0, -1});
    EXPECT_EQ(Find<QComboBox>("Printer Name")->currentIndex(), -1);
    Choose("Render Intent", 2);
    EXPECT_EQ(ReadField(model.Settings().printerName), "Can");
    EXPECT_EQ(Stored(0).printer, "Can");
    EXPECT_EQ(Stored(0).intent, 2);
}

TEST_F(ColorPaneTest, WhatOthersWriteMeanwhileStays) {
    Show(File("A.plt"), File("B.plt"));
    Select({0, -1});
    const std::string file = ReadField(model.Record(model.FileAt(0))->fileId);
    // The thread gets its own copy of the path, while the file id is shared by reference, which
    // holds because the thread is joined before the test ends. It writes to the same section as
    // the pane and adds others beside it.
    std::thread other([&, path = Path()] {
        for (int i = 1; i <= 30; ++i) {
            EXPECT_EQ(WriteIniString(path, file, "Contrast", "0." + std::to_string(100 + i)), IniWrite::Done);
            EXPECT_EQ(WriteIniString(path, "Other" + std::to_string(i), "Key", "1"), IniWrite::Done);
        }
    });
    for (int i = 1; i <= 30; ++i) Find<QSlider>("Saturation")->setValue(i);
    other.join();
    // One more save after the thread is done. Had the pane written back the contrast it read at
    // the start, the last value, 0.130, would be lost here.
    Choose("Quality", 2);
    EXPECT_NEAR(Stored(0).adjustments.contrast, 0.13, 1e-6);
    EXPECT_NEAR(Stored(0).adjustments.saturation, 0.6, 1e-6);
    EXPECT_GE(ReadIniSections(Path()).size(), 32u);
}

TEST_F(ColorPaneTest, GroupsGoToOtherFiles) {
    auto disabled = File("C.plt");
    disabled->record->enabled = 0;
    Show(File("A.plt"), File("B.plt"), std::move(disabled), File("D.plt"));
    Select({1, -1});
    Choose("Render Intent", 3);
    Choose("Quality", 5);
    Apply("Quality", 1);
    Apply("Render Intent", 0);
    std::string result;
    for (int i = 0; i < 4; ++i) result += Format("%d/%d ", Stored(i).quality, Stored(i).intent);
    // Quality went from B to those below, so D has 6 and A keeps 1. The intent went to all files,
    // so A has 3 as well. C is disabled and gets neither.
    EXPECT_EQ(result, "1/3 6/3 1/0 6/3 ");
}

TEST_F(ColorPaneTest, EachGroupTakesItsOwnSettingsAlone) {
    Show(File("A.plt", {"A1.plt"}), File("B.plt", {"B1.plt"}));
    const std::string all =
        "Contrast Hue Intensity Saturation InType InputProfile OutType OutputProfile Preset ColorPreset Quality PrintQuality "
        "Intent ColorManagement PrintPriority ";
    const auto section = [this](JobRowPlace place) { return ReadField(model.Record(model.At(place))->fileId); };
    // Gives all keys of a section the same value in one change. Profile keys are left empty for
    // "1", so that a profile counts as copied only when it comes from the source.
    const auto fill = [&](JobRowPlace place, const char* value) {
        const IniWrite written = ChangeIniText(Path(), [&](IniText& ini) {
            std::istringstream keys(all);
            for (std::string key; keys >> key;)
                ini.Set(section(place), key, key.ends_with("Profile") && *value == '1' ? "" : value);
        });
        ASSERT_EQ(written, IniWrite::Done);
    };
    const auto changed = [&](JobRowPlace place) {
        std::istringstream keys(all);
        std::string result;
        // Compared as text: an empty value and "1" lie below "2". The keys come out in the order
        // of the list above, each with a space behind it, and the expected strings must follow
        // that form.
        for (std::string key; keys >> key;)
            if (ReadIniString(Path(), section(place), key, "") >= "2") result += key + " ";
        return result;
    };
    const std::pair<const char*, std::string> groups[] = {{"Color Adjustments", "Contrast Hue Intensity Saturation "},
                                                          {"Input Type", "InType InputProfile "},
                                                          {"Output Type", "OutType OutputProfile "},
                                                          {"ROZ Preset", "Preset ColorPreset "},
                                                          {"Quality", "Quality PrintQuality "},
                                                          {"Render Intent", "Intent "},
                                                          {"File Settings", all}};
    for (const auto& [caption, expected] : groups) {
        SCOPED_TRACE(caption);
        // Filled again for each group, because the group before has already changed the overlay of
        // B.
        for (const JobRowPlace place : {JobRowPlace{0, -1}, {1, -1}, {1, 0}}) fill(place, "1");
        fill({0, 0}, "2");
        Select({0, 0});
        Apply(caption, 1);
        EXPECT_EQ(changed({1, 0}), expected);
        EXPECT_EQ(changed({0, -1}) + changed({1, -1}), "") << "an overlay gives to overlays";
    }
}

TEST_F(ColorPaneTest, WhatIsBeingTypedStaysWithItsFile) {
    Show(File("A.plt"), File("B.plt"));
    Select({0, -1});
    _tagColorPrintSettings settings = Stored(0);
    settings.inType = kColorProfile;
    ASSERT_TRUE(CColorPrintOptions::Save(Path(), ReadField(model.Record(model.FileAt(0))->fileId), settings));
    // The input type was saved behind the pane's back. Going to B and back makes the pane read it,
    // so that the profile can be typed.
    Select({1, -1});
    Select({0, -1});
    QTest::keyClicks(Find<QLineEdit>("Input Profile"), "/p/a.icc");
    // Neither Enter nor a change of focus ends the typing. The selection itself has to store the
    // text, and to A, although B is the selected file by then.
    Select({1, -1});
    EXPECT_EQ(Stored(0).inputProfile, "/p/a.icc");
    EXPECT_EQ(Stored(1).inputProfile, "");
    Select({0, -1});
    Choose("Input Type", kColorSrgb - 1);
    EXPECT_EQ(Stored(0).inputProfile, "") << "a profile that is greyed no longer counts";
}

TEST_F(ColorPaneTest, CopiesAndPagesGetColoursOfTheirOwn) {
    Show(File("A.plt", {"A1.plt"}), File("B.plt"));
    Select({0, -1});
    Choose("Quality", 3);
    model.Select({model.FileAt(0)});
    ASSERT_TRUE(model.DropSelected(model.FileAt(1), true));
    BusyWork busy(view);
    ASSERT_TRUE(SplitPages(view, busy, model.FileAt(0), 3));
    // Two files, one more for the copy and two more for the three pages make five. The pages are 0
    // to 2, the copy is 3 and B is 4.
    ASSERT_EQ(model.FileCount(), 5);
    for (const int file : {0, 1, 2, 3}) EXPECT_EQ(Stored(file).quality, 4) << file;
    // A different quality for each shows that none shares its section with another; a shared id
    // would repeat the last value.
    for (const int file : {0, 1, 2, 3}) {
        Select({file, -1});
        Choose("Quality", file);
    }
    std::string qualities;
    for (int file = 0; file < 5; ++file) qualities += Format("%d ", Stored(file).quality);
    EXPECT_EQ(qualities, "1 2 3 4 1 ");
}

TEST_F(ColorPaneTest, ColoursLieBesideTheSavedJob) {
    Show(File("A.plt"));
    Select({0, -1});
    Choose("Quality", 3);
    const std::string temporary = Path();
    model.SetPath(PathOf("a.pjt"), kJobKindTicket);
    ASSERT_TRUE(SaveJob(view));
    EXPECT_EQ(Path(), PathOf("a.clrset"));
    // With the old file gone, what is read from now on can only come from the one beside the job.
    std::filesystem::remove(temporary);
    model.SetModified(false);
    Choose("Render Intent", 1);
    EXPECT_FALSE(model.IsModified()) << "it is stored already";

    std::filesystem::create_directory(PathOf("elsewhere"));
    // Both files move together. The colours are found again only if their place follows from where
    // the job is opened, not from a path kept inside it.
    for (const char* file : {"a.pjt", "a.clrset"})
        std::filesystem::rename(PathOf(file), PathOf("elsewhere") + "/" + file);
    ASSERT_TRUE(OpenJobPath(view, PathOf("elsewhere/a.pjt")));
    EXPECT_EQ(Stored(0).quality, 4);
    EXPECT_EQ(Stored(0).intent, 1);
}

TEST_F(ColorPaneTest, ACopyOfTheJobHasColoursOfItsOwn) {
    Show(File("A.plt"));
    // The same job is saved under two names. Colours chosen afterwards belong to a.pjt, and
    // copy.pjt must still open with the default quality.
    for (const char* file : {"copy.pjt", "a.pjt"}) {
        model.SetPath(PathOf(file), kJobKindTicket);
        ASSERT_TRUE(SaveJob(view));
    }
    Select({0, -1});
    Choose("Quality", 3);
    const std::string temporary = Path();
    ASSERT_TRUE(SaveJob(view));
    ASSERT_TRUE(OpenJobPath(view, PathOf("copy.pjt")));
    EXPECT_EQ(Stored(0).quality, _tagColorPrintSettings().quality);
    ASSERT_TRUE(OpenJobPath(view, PathOf("a.pjt")));
    EXPECT_EQ(Stored(0).quality, 4);
    std::filesystem::remove(temporary);
}

TEST_F(ColorPaneTest, TheJobsSwitch) {
    Show(File("A.plt"), File("B.plt"));
    auto* color = pane.findChild<QCheckBox*>();
    color->click();
    QApplication::processEvents();
    EXPECT_EQ(model.Settings().colorMode, kJobColorColor);
    EXPECT_EQ(model.Record(model.FileAt(1))->colorMode, kJobColorColor);
    EXPECT_TRUE(color->isChecked());
    // The switch is kept in the job and its file records, so no colour set may come into being for
    // it.
    EXPECT_FALSE(FileExists(Path()));
    // No settings and no file stand for the case that no job is open.
    pane.UpdateFromJob(nullptr, nullptr, nullptr, -1, {});
    EXPECT_FALSE(color->isEnabled());
}
