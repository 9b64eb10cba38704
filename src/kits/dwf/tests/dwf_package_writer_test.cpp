#include "kits/dwf/dwf_package_writer.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "kits/dwf/dwf_package.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

class DwfPackages : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath({m_folder.path().toStdString(), name}); }
    std::string Write(const std::string& name, const std::string& drawing) const {
        const auto writer = DwfPackageWriter::Create(Path(name));
        EXPECT_TRUE(writer);
        EXPECT_TRUE(writer.Value()->AddSheet(
            {.title = "1. " + name,
             .name = "plan",
             .width = 36,
             .height = 24,
             .fonts = {{"House", "letters"}},
             .writeDrawing = [&](const DwfSheetToWrite::Sink& sink) { return sink(drawing); }}));
        EXPECT_TRUE(writer.Value()->Finish());
        return Path(name);
    }
    static std::string Titles(const std::string& path) {
        const auto package = DwfPackage::Open(path);
        if (!package) return package.Failure().text;
        std::string titles;
        for (int i = 0; i < package.Value()->SheetCount(); ++i) {
            const DwfSheet sheet = package.Value()->ReadSheet(i).Value();
            titles += sheet.name + " = " + package.Value()->ReadFile(sheet.resources.at(1).href).Value() + "\n";
        }
        return titles;
    }
    QTemporaryDir m_folder;
};

TEST_F(DwfPackages, TheSheetLiesOnItsPaper) {
    const auto package = DwfPackage::Open(Write("a.dwf", "drawing"));
    ASSERT_TRUE(package);
    const DwfSheet sheet = package.Value()->ReadSheet(0).Value();
    EXPECT_EQ(sheet.paper->width, 36);
    EXPECT_EQ(sheet.paper->clip, (std::array<double, 4>{0, 0, 36, 24}));
    ASSERT_EQ(sheet.resources.size(), 2u);
    EXPECT_EQ(sheet.resources[0].logfontName, "House");
    EXPECT_EQ(package.Value()->ReadFile(sheet.resources[0].href).Value(), "letters");
    EXPECT_EQ(sheet.resources[1].transform,
              (std::vector<double>{1 / 1016.0, 0, 0, 0, 0, 1 / 1016.0, 0, 0, 0, 0, 1, 0, 0, 24, 0, 1}));
}

TEST_F(DwfPackages, MergingKeepsTheOrderAndTheDrawings) {
    const std::string large(3'000'000, 'x'), a = Write("a.dwf", "A"), b = Write("b.dwf", large),
                                             c = Write("c.dwf", "C");
    ASSERT_TRUE(MergeDwfFiles({{a}, {b}}, a));
    ASSERT_TRUE(MergeDwfFiles({{a}, {c, "last"}}, a));
    EXPECT_EQ(Titles(a), "1. a.dwf = A\n1. b.dwf = " + large + "\nlast = C\n");
    const auto package = DwfPackage::Open(a);
    const std::string global = package.Value()->ReadFile("com.autodesk.dwf.ePlotGlobal\\descriptor.xml").Value();
    EXPECT_NE(global.find("name=\"plan Page\""), std::string::npos) << global;
    EXPECT_NE(global.find("name=\"last\""), std::string::npos) << global;
}

TEST_F(DwfPackages, AFailureLeavesWhatWasThere) {
    const std::string a = Write("a.dwf", "A"), before = ReadWholeFile(a).Value();
    ASSERT_TRUE(SaveWholeFile(Path("cut.dwf"), std::string_view(before).substr(0, before.size() / 2)));
    for (const char* bad : {"missing.dwf", "cut.dwf", "a.dwf"})
        EXPECT_FALSE(MergeDwfFiles({{a}, {Path(bad)}}, a)) << bad;
    const auto writer = DwfPackageWriter::Create(a);
    EXPECT_FALSE(writer.Value()->AddSheet(
        {.title = {}, .name = {}, .fonts = {}, .writeDrawing = [](const DwfSheetToWrite::Sink&) -> Status {
             return Error{"no"};
         }}));
    EXPECT_FALSE(DwfPackageWriter::Create(Path("away/a.dwf")));
    EXPECT_EQ(ReadWholeFile(a).Value(), before);
}

}  // namespace
