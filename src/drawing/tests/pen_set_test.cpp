/*
 * Covers loading and saving of pen sets, along with the name tables and unit factors. A file of
 * the current kind is the memory of _tagStructPenSet written out, so the tests make damaged files
 * by changing m_penSet and storing its bytes. Files of the older kind are put together byte by
 * byte and must load into the same record. Loading and saving give 0 for success and a negative
 * number for a failure.
 */
#include "drawing/pen_set.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "drawing/pen_codes.h"
#include "drawing/units.h"
#include "platform/files.h"

namespace {

// Each test gets its own temporary folder and a freshly emptied m_penSet, which also serves as the
// expected value in tests that leave it unchanged.
class PenFiles : public ::testing::Test {
protected:
    void SetUp() override {
        auto folder = MakeTempFolder(::testing::TempDir(), "pens");
        ASSERT_TRUE(folder);
        m_folder = folder.Value();
        CreateEmptyPenTable(m_penSet);
    }
    void TearDown() override { DeleteFolder(m_folder); }
    std::string Write(const std::string& name, const std::string& bytes) {
        const std::string path = m_folder + "/" + name;
        EXPECT_TRUE(SaveWholeFile(path, bytes));
        return path;
    }
    std::string Bytes() const { return {reinterpret_cast<const char*>(&m_penSet), sizeof m_penSet}; }

    std::string m_folder;
    _tagStructPenSet m_penSet;
};

// Header with 3 pens, as the older program writes it.
std::string KestrinFile(int count, uint8_t options, const std::vector<std::string>& pens) {
    std::string file(52, '\0');
    file[36] = 2;
    file[38] = static_cast<char>(options);
    // The count takes two bytes, low byte first: -1 becomes FF FF and 257 becomes 01 01, so counts
    // out of range can be written too.
    file[48] = static_cast<char>(count), file[49] = static_cast<char>(count >> 8);
    for (const auto& pen : pens) file += pen;
    return file;
}

std::string KestrinPen(int number, int width, int grey, int style, int effect) {
    std::string pen(44, '\0');
    pen[0] = static_cast<char>(number);
    // Width and grey also take two bytes each, which lets a grey of -1 be stored.
    pen[2] = static_cast<char>(width), pen[3] = static_cast<char>(width >> 8);
    pen[4] = static_cast<char>(grey), pen[5] = static_cast<char>(grey >> 8);
    pen[38] = static_cast<char>(style), pen[39] = static_cast<char>(effect);
    pen[40] = 1, pen[41] = 2, pen[42] = 3;
    return pen;
}

TEST_F(PenFiles, AFreshPenSetIsAsStoredOnesExpect) {
    // The length is given because the text holds zero bytes and would otherwise end at the first
    // of them.
    EXPECT_EQ(Bytes().substr(0, 12), std::string("00DV0028\0\1\0\0", 12));
    const PenEntry& pen = m_penSet.pens[7];
    EXPECT_EQ(pen.colour, 0xFFFFFFu);
    EXPECT_EQ(pen.width, 0.254f);
    EXPECT_EQ(pen.effect, 252);
    EXPECT_EQ(pen.flags, 63u);
    EXPECT_EQ(pen.penNumber, 7);
    EXPECT_EQ(m_penSet.pens[16].colour, 0x4Cu);
    EXPECT_EQ(m_penSet.pens[250].colour, 0x545454u);
    EXPECT_EQ(m_penSet.defaultPen.penNumber, -1);
}

TEST_F(PenFiles, SavedPenSetsComeBackByteForByte) {
    m_penSet.pens[5].width = 1.5f;
    m_penSet.pens[5].widthUnit = kUnitTenthMillimetre;
    // A reserved byte in the last pen shows that fields nobody interprets here come back as well.
    m_penSet.pens[255].reserved96[11] = 77;
    const std::string path = m_folder + "/Plan.PPN";
    ASSERT_EQ(SavePenTable(path, m_penSet), 0);
    _tagStructPenSet read;
    ASSERT_EQ(LoadPenTable(path, read), 0);
    EXPECT_EQ(std::memcmp(&read, &m_penSet, sizeof read), 0);
    EXPECT_EQ(ReadWholeFile(path).Value().size(), 27824u);

    // Saving under the older extension is refused without leaving a file behind.
    EXPECT_EQ(SavePenTable(m_folder + "/old.pen", m_penSet), -1);
    EXPECT_FALSE(FileExists(m_folder + "/old.pen"));
    EXPECT_EQ(SavePenTable(m_folder + "/missing/a.ppn", m_penSet), -1);
}

TEST_F(PenFiles, DamagedPenSetsAreRefusedOrMended) {
    struct Case {
        const char* name;
        int count, trailing;
        size_t extra;  // bytes behind the record
        int result;
    };
    // A trailing record takes 168 bytes: 76 cut off the first and 169 leave one byte of the
    // second, both giving -3. Records that are missing altogether are accepted.
    for (const Case& c : {Case{"missing trailing records", 256, 3, 0, 0}, {"trailing record cut off", 256, 1, 76, -3},
                          {"one trailing record", 256, 1, 168, 0}, {"second one cut off", 256, 2, 169, -3},
                          {"too many pens", 257, 0, 0, -2}, {"negative pens", -1, 0, 0, -2},
                          {"negative trailing count", 256, -1, 0, -2}}) {
        SCOPED_TRACE(c.name);
        m_penSet.penCount = c.count;
        m_penSet.trailingRecords = static_cast<int16_t>(c.trailing);
        _tagStructPenSet read;
        EXPECT_EQ(LoadPenTable(Write("a.ppn", Bytes() + std::string(c.extra, 'x')), read), c.result);
    }
    // The last case left a trailing count of -1 in m_penSet, with which loading b.ppn would give
    // -2.
    CreateEmptyPenTable(m_penSet);
    m_penSet.pens[3].greyIndex = 17;
    m_penSet.pens[4].greyIndex = -1;
    m_penSet.pens[3].width = std::numeric_limits<float>::quiet_NaN();
    // Filling all 32 bytes leaves no end of string; loading must cut the name to 31 characters and
    // a zero.
    std::memset(m_penSet.pens[3].patternName, 'x', 32);
    _tagStructPenSet read;
    ASSERT_EQ(LoadPenTable(Write("b.ppn", Bytes()), read), 0);
    EXPECT_EQ(read.pens[3].greyIndex, 0);
    EXPECT_EQ(read.pens[4].greyIndex, -1);
    EXPECT_EQ(read.pens[3].width, 0.254f);
    EXPECT_EQ(std::strlen(read.pens[3].patternName), 31u);
    EXPECT_EQ(LoadPenTable(Write("c.ppn", Bytes().substr(1)), read), -2);
}

TEST_F(PenFiles, OlderPenFilesAreRead) {
    const std::vector<std::string> pens = {KestrinPen(9, 40, 20, 1, 1), KestrinPen(2, 4, -1, 0, 0),
                                           KestrinPen(3, 4, 16, 0, 2)};
    _tagStructPenSet read;
    ASSERT_EQ(LoadPenTable(Write("a.pen", KestrinFile(3, 0x30, pens)), read), 0);
    EXPECT_EQ(read.penCount, 3);
    EXPECT_EQ(read.scaleWidths, 0);
    EXPECT_EQ(read.defaultPen.flags, 16u + 32 + 64);
    EXPECT_EQ(read.pens[0].penNumber, 9);
    EXPECT_EQ(read.pens[0].greyIndex, 4);
    // Stored widths count in 1/400 inch: 40 * 0.0635 = 2.54 millimetres.
    EXPECT_FLOAT_EQ(read.pens[0].width, 2.54f);
    EXPECT_EQ(read.pens[0].effect, 252);
    EXPECT_EQ(read.pens[0].colour, 0x030201u);
    EXPECT_EQ(read.pens[1].effect, 168);
    EXPECT_EQ(read.pens[1].greyIndex, -1);
    EXPECT_EQ(read.pens[2].effect, 204);
    // Entries behind the pens that were read keep the values of an empty pen set.
    EXPECT_EQ(std::memcmp(&read.pens[3], &m_penSet.pens[3], sizeof(PenEntry)), 0);

    EXPECT_EQ(LoadPenTable(Write("b.pen", KestrinFile(0, 0, {})), read), 0);
    EXPECT_EQ(read.penCount, 0);
    EXPECT_EQ(LoadPenTable(Write("c.pen", KestrinFile(4, 0, pens)), read), -2);
    EXPECT_EQ(LoadPenTable(Write("d.pen", KestrinFile(-1, 0, pens)), read), -2);
    // All 257 pens are present here, so it is the count itself that is refused.
    EXPECT_EQ(LoadPenTable(Write("e.pen", KestrinFile(257, 0, std::vector(257, pens[0]))), read), -2);
    EXPECT_EQ(LoadPenTable(m_folder + "/missing.pen", read), -1);
}

TEST_F(PenFiles, TheNameTellsTheKind) {
    struct Case {
        const char* path;
        int type;
    };
    for (const Case& c : {Case{"a.PpN", 0}, {"a.pen", 1}, {"a.CTB", 2}, {"a.stb", 2}, {"a.ppn ", -1}, {"pn", -1}}) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(GetPenFileType(c.path), c.type);
    }
    _tagStructPenSet read;
    // Filled with ones so that the comparison below proves that the failed load still reset the
    // record to an empty pen set.
    std::memset(static_cast<void*>(&read), 1, sizeof read);
    EXPECT_EQ(LoadPenTable("a.ctb", read), -1) << "there is no library for plot-style tables";
    EXPECT_EQ(std::memcmp(&read, &m_penSet, sizeof read), 0);
}

TEST(PenCodes, NamesAndCodes) {
    for (int i = 0; i < 17; ++i) EXPECT_EQ(GreyIndexFromName(GreyLevelName(i)), i);
    EXPECT_EQ(GreyLevelName(17) + GreyLevelName(-1), "");
    for (const int code : {168, 204, 252}) EXPECT_EQ(EffectFromName(EffectName(code)), code);
    EXPECT_EQ(EffectFromName("opaque"), 168);
    EXPECT_EQ(EffectName(0), "Transparent");
    EXPECT_EQ(LineStyleName(5), "Solid");
    EXPECT_EQ(JoinFromName("Miter"), 8192);
    EXPECT_EQ(EndCapFromName("?"), 0);
}

TEST(Units, Factors) {
    // 0.0394 * 25.4 is 1.00076 and not 1, so converting there and back doesn't restore a length
    // exactly.
    EXPECT_DOUBLE_EQ(GetUnitFactor(kUnitInch, kUnitMillimetre) * GetUnitFactor(kUnitMillimetre, kUnitInch), 1.00076);
    EXPECT_EQ(GetUnitFactor(2, 3), 1.5748031496062993);
    EXPECT_EQ(GetUnitFactor(5, 0), 0);
    EXPECT_EQ(GetUnitFactor(3, 3), 1);
    // A step is one pixel expressed in the unit, such as 0.0635 for millimetres.
    for (const auto& unit : WidthUnits())
        EXPECT_EQ(unit.step, GetUnitFactor(kUnitPixel, unit.unit)) << unit.heading;
}

}  // namespace
