/*
 * Compares stamp files with states field by field and byte by byte. kStampBytes and StampOfBytes
 * describe the same stamp and have to be changed together; most other cases are made from them by
 * replacing, cutting or inverting bytes. Labels are built from zeros with single fields put at
 * their offsets. The files go through the disk, in a folder that Save writes to.
 */
#include "drawing/stamps/stamp_file.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "drawing/stamps/stamp_renderer.h"
#include "platform/files.h"

using namespace std::string_literals;

namespace {

class StampFiles : public testing::Test {
protected:
    std::string Save(const std::string& name, const std::string& bytes) const {
        const std::string path = (m_folder.path() + "/").toStdString() + name;
        EXPECT_TRUE(SaveWholeFile(path, bytes));
        return path;
    }
    // GoogleTest makes a new fixture for each test, so each has a folder of its own that is
    // deleted with it.
    QTemporaryDir m_folder;
};

// The last digits of numbers may look like line ends.
const std::string kStampBytes =
    "\2\0\0\0\n"s "Gr\xFC\xDF" "e\r\n"s "<Date Short>\n"s
    "\1\0\0\0\n"s "\x0A\0\0\0\n"s "\xBC\2\0\0\n"s "\5Arial\n"s
    "\1\0\0\0\n"s "\x0D\0\0\0\n"s "\0\0\0\0\n"s
    "\0\0\x80\x3F\n"s "\0\0\0\x40\n"s
    "\4\0\0\0\n"s "\0\0\xC0\x3F\n"s "\0\0\0\xBF\n"s "\3\0\0\0\n"s
    "\0\0\x20\x40\n"s "\0\0\0\x3F"s;

CStampState StampOfBytes() {
    CStampState stamp;
    stamp.m_Lines = {"Grüße", "<Date Short>"};
    stamp.m_bItalic = true;
    stamp.m_nFontSize = 10;
    // 700 is 0x2BC, in the file BC 02 00 00.
    stamp.m_nWeight = 700;
    stamp.m_strFaceName = "Arial";
    stamp.m_nRotationMode = 1;
    stamp.m_nCharRotation = 13;
    stamp.m_fCharSpacing = 1;
    stamp.m_fLineSpacing = 2;
    stamp.m_nAnchor = 4;
    stamp.m_fOffsetX = 1.5f;
    stamp.m_fOffsetY = -0.5f;
    stamp.m_nPattern = 3;
    return stamp;
}

}  // namespace

TEST_F(StampFiles, HoldEveryField) {
    // The added text must be ignored by Read, and must be gone once the stamp is written again.
    const std::string path = Save("a.psf", kStampBytes + "rest of a longer stamp");
    CStampState stamp;
    CPersistStampState file;
    ASSERT_TRUE(file.Read(path, stamp));
    EXPECT_EQ(stamp, StampOfBytes());
    EXPECT_EQ(file.m_fStampWidth, 2.5f);
    EXPECT_EQ(file.m_fStampHeight, 0.5f);

    // Reading dropped the CR of the first line's end. Put back, it makes Write end that line with
    // CR LF as before, so the bytes can be compared.
    stamp.m_Lines[0] += '\r';
    ASSERT_TRUE(file.Write(path, stamp));
    EXPECT_EQ(ReadWholeFile(path).Value(), kStampBytes);
}

TEST_F(StampFiles, LongAndWideFaceNamesAreCounted) {
    CStampState stamp = StampOfBytes(), again;
    stamp.m_strFaceName = std::string(300, 'x');
    stamp.m_Lines.clear();
    // Saved only to get a path; Write replaces the file.
    const std::string path = Save("long.psf", "");
    ASSERT_TRUE(CPersistStampState().Write(path, stamp));
    // 300 is 0x12C: the mark FF, then 2C 01, then the name.
    EXPECT_NE(ReadWholeFile(path).Value().find("\xFF\x2C\1xx"), std::string::npos);
    ASSERT_TRUE(CPersistStampState().Read(path, again));
    EXPECT_EQ(again, stamp);

    std::string wide = kStampBytes;
    // FF FE FF marks UTF-16, 2 is the number of units, and the units are 0x3042 and 0x0078. The
    // six bytes replaced are the old length and name; the line end behind them stays.
    wide.replace(wide.find("\5Arial"), 6, "\xFF\xFE\xFF\2\x42\x30x\0"s);
    ASSERT_TRUE(CPersistStampState().Read(Save("wide.psf", wide), again));
    EXPECT_EQ(again.m_strFaceName, "あx");
}

TEST_F(StampFiles, CutAndHostileOnesAreToldAndChangeNothing) {
    const CStampState before = StampOfBytes();
    CStampState stamp = before;
    CPersistStampState file;
    // Goes from the empty file to one that lacks only the last byte of the height.
    for (size_t length = 0; length < kStampBytes.size(); ++length) {
        const Status read = file.Read(Save("cut.psf", kStampBytes.substr(0, length)), stamp);
        ASSERT_FALSE(read) << length;
        EXPECT_NE(read.Failure().text.find("cut.psf"), std::string::npos);
    }
    // The largest count and -1, both refused before a line is read.
    for (const std::string& count : {"\xFF\xFF\xFF\x7F"s, "\xFF\xFF\xFF\xFF"s})
        EXPECT_FALSE(file.Read(Save("many.psf", count + kStampBytes.substr(4)), stamp));
    EXPECT_FALSE(file.Read("/nowhere/a.psf", stamp));
    // Has to stand before the next loop, where files that can still be read do change the stamp.
    EXPECT_EQ(stamp, before);
    // An inverted byte may still give a readable stamp, so nothing is expected of the result;
    // reading, laying out and filling only have to come to an end.
    for (size_t i = 0; i < kStampBytes.size(); ++i) {
        std::string damaged = kStampBytes;
        damaged[i] = static_cast<char>(~damaged[i]);
        if (!file.Read(Save("damaged.psf", damaged), stamp)) continue;
        if (const auto drawn = CStampRenderer::Create(stamp)) (void)drawn.Value().Fill(true);
    }
}

TEST_F(StampFiles, LabelsAreImported) {
    std::string label(2172, '\0');
    const auto put = [&label](size_t at, const std::string& bytes) { label.replace(at, bytes.size(), bytes); };
    // 0x190 is 400. The angle below is 0x384, 900 tenths of a degree.
    put(20, "\x90\1"s);
    put(32, "Courier New");
    // 0xF0 is 240, which the import divides by 5 to get 48.
    put(64, "\xF0");
    put(120, "\x84\3"s);
    put(124, "\0\0\0\0\0\0\xF8\x3F"s);  // 1.5
    put(132, "\0\0\0\0\0\0\xF0\x3F"s);
    put(142, "\2");
    put(148, "\0\0\0\0\0\0\x24\x40"s);  // 10
    put(172, "Approved\n\nfor plotting\n");
    CStampState stamp, expected;
    CPersistStampState file;
    // The upper case name also shows that the ending is compared without regard to case.
    ASSERT_TRUE(file.Read(Save("OLD.LBL", label), stamp));
    expected.m_Lines = {"Approved", "", "for plotting", ""};
    expected.m_nFontSize = 48;
    expected.m_nWeight = 400;
    expected.m_nCharRotation = 900;
    expected.m_nPattern = 2;
    expected.m_fCharSpacing = 1.5f;
    expected.m_fLineSpacing = 1;
    expected.m_fOffsetX = 10;
    expected.m_nRotationMode = 1;
    expected.m_strFaceName = "Courier New";
    EXPECT_EQ(stamp, expected);
    EXPECT_EQ(file.m_fStampWidth, 30);
    EXPECT_EQ(file.m_fStampHeight, 42);
    // 100 bytes end before the angles, the spacing and the text. These read as zero, so the label
    // is accepted and has no lines.
    EXPECT_TRUE(file.Read(Save("short.lbl", label.substr(0, 100)), stamp));
    EXPECT_TRUE(stamp.m_Lines.empty());
}
