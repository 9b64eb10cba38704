#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <filesystem>

#include "core/base64.h"
#include "core/embedded_font.h"
#include "core/ini_file.h"
#include "core/operator.h"
#include "core/persist_bmp.h"
#include "core/utilities.h"
#include "core/version_info.h"
#include "platform/files.h"
#include "platform/gdi/font.h"

namespace {

TEST(Base64, BothWays) {
    struct Case { std::string plain; const char* encoded; };
    CRVBase64Coder coder;
    for (const Case& c : {Case{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foob", "Zm9vYg=="},
                          {std::string("\0\xFF\xFE\0", 4), "AP/+AA=="}}) {
        SCOPED_TRACE(c.encoded);
        coder.Encode(c.plain.data(), c.plain.size());
        EXPECT_STREQ(coder.GetEncoded(), c.encoded);
        coder.Decode(c.encoded);
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(coder.GetPlain()), coder.GetPlainLength()), c.plain);
    }
    for (const char* text : {"Zm9v\r\nYg==", "Zm9 vYg", "Zm9vYg=", "Zm9vYg==\n", "Zm9v-Yg"}) {
        coder.Decode(text);
        EXPECT_STREQ(reinterpret_cast<const char*>(coder.GetPlain()), "foob") << text;
    }
    coder.Decode("Z");
    EXPECT_EQ(coder.GetPlainLength(), 0u);
}

TEST(PersistBmp, ReadsBackInEveryDepth) {
    struct Case { QImage::Format format; size_t offset; };
    for (const Case& c : {Case{QImage::Format_Mono, 62},
                          {QImage::Format_Indexed8, 1078},
                          {QImage::Format_Grayscale8, 1078},
                          {QImage::Format_RGB555, 54},
                          {QImage::Format_RGB888, 54},
                          {QImage::Format_RGB32, 54}}) {
        SCOPED_TRACE(c.format);
        QImage image(13, 5, QImage::Format_RGB32);
        for (int i = 0; i < 65; ++i) image.setPixel(i % 13, i / 13, i % 3 ? qRgb(255, 255, 255) : qRgb(0, 0, 0));
        image = image.convertToFormat(c.format);
        std::vector<uint8_t> block{1, 2, 3};
        CPersistBmp bmp;
        EXPECT_FALSE(bmp.GetBmpFileBlock(block));
        EXPECT_EQ(block.size(), 3u);
        ASSERT_TRUE(bmp.ReadBitmap(block, image));
        EXPECT_EQ(size_t{block[10]} + block[11] * 256u, c.offset);
        // The reader makes 24 bits of 16 in its own way.
        const auto format = c.format == QImage::Format_RGB555 ? c.format : QImage::Format_RGB32;
        const auto read = [&] {
            return QImage::fromData(block.data(), static_cast<int>(block.size()), "BMP").convertToFormat(format);
        };
        EXPECT_EQ(read(), image.convertToFormat(format));
        if (image.depth() == 8) {
            bmp.CreateDIB(image, CPersistBmp::kRunLength8);
            ASSERT_TRUE(bmp.GetBmpFileBlock(block));
            EXPECT_EQ(read(), image.convertToFormat(format));
        }
    }
}

TEST(Utilities, SheetNames) {
    EXPECT_EQ(FormatSheetSizeName(30, 42), "30x42");
    EXPECT_EQ(FormatSheetSizeName(8.5f, 11), "8.50x11");
    EXPECT_EQ(FormatMetricSheetSizeName("30x42"), "762x1066.80");
    EXPECT_EQ(FormatMetricSheetSizeName("8.5x11"), "215.90x279.40");
    EXPECT_EQ(GetAlignmentName(8), "Bottom Right");
    EXPECT_EQ(GetAlignmentName(-1), "Top Left");
}

struct SlowPrinter : RawPrinter {
    int64_t Write(std::span<const uint8_t> bytes) override {
        if (limit >= 0 && taken + static_cast<int64_t>(bytes.size()) > limit) return limit - taken;
        taken += static_cast<int64_t>(bytes.size());
        return static_cast<int64_t>(bytes.size());
    }
    int64_t limit = -1, taken = 0;
};

TEST(Utilities, SendsWholeFilesOrSaysWhy) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("plot").toStdString();
    ASSERT_TRUE(SaveWholeFile(path, std::string(100000, 'p')));
    SlowPrinter good, full;
    full.limit = 70000;
    EXPECT_EQ(SendFileToPrinter(good, path), SendFileResult::Sent);
    EXPECT_EQ(good.taken, 100000);
    EXPECT_EQ(SendFileToPrinter(full, path), SendFileResult::ShortWrite);
    EXPECT_EQ(SendFileToPrinter(good, path + "x"), SendFileResult::CannotOpen);
    EXPECT_EQ(SendFileToPrinter(good, folder.path().toStdString()), SendFileResult::CannotOpen);
}

TEST(Operator, WithoutWindowsTheDefaultAnswers) {
    bool answered = true;
    EXPECT_EQ(TimedMessageBox(kBoxOkCancel, "t", "c", 5000, kAnswerCancel, &answered), kAnswerCancel);
    EXPECT_FALSE(answered);
    EXPECT_EQ(TimedMessageBox(kBoxOk, "t", "c", 5000, kAnswerCancel), kAnswerOk);
    EXPECT_EQ(TimedMessageBox(kBoxYesNo, "t", "c", 5000, kAnswerOk), kAnswerYes);
}

TEST(IniFile, ADeniedWriteIsToldOnce) {
    struct Windows : OperatorWindows {
        int ShowMessageBox(const std::string& text, const std::string&, unsigned, int, int, bool*) override {
            told.push_back(text);
            return kAnswerOk;
        }
        std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return {}; }
        std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }
        std::vector<std::string> told;
    } windows;
    QTemporaryDir folder;
    const std::string path = folder.filePath("a.ini").toStdString();
    InstallOperatorWindows(&windows);
    const CiniFile file(path);
    file.WriteString("s", "k", "12 sheets of paper");
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    file.WriteString("s", "k", "2");
    CiniFile(path + "/none/b.ini").WriteString("s", "k", "2");
    InstallOperatorWindows(nullptr);
    EXPECT_EQ(windows.told, std::vector<std::string>{"Access denied to INI file"});
    EXPECT_EQ(file.GetString("S", "K", "", 10), "12 sheets");
    EXPECT_EQ(file.GetInt("s", "k", 5), 12);
    EXPECT_EQ(file.GetInt("s", "none", 5), 5);
}

TEST(EmbeddedFonts, AWrittenFontLoadsWhileItIsHeld) {
    int characterSet = -1;
    ASSERT_TRUE(EmbedFontToFile(characterSet, "Liberation Mono"));
    EXPECT_EQ(characterSet, 0);
    const auto width = [] { return TextFont::Make({.height = 100, .faceName = "Drawing Mono"})->Width(u"iii"); };
    const double before = width();
    {
        const CEmbeddedFont font(EmbeddedFontFile(), "Drawing Mono", true);
        EXPECT_TRUE(font.IsLoaded());
        EXPECT_FALSE(font.IsSubsetted());
        EXPECT_GT(width(), before);
    }
    EXPECT_EQ(width(), before);
    EXPECT_FALSE(CEmbeddedFont("/missing", "x", true).IsLoaded());
}

TEST(VersionInfo, OnlyTheProgramItself) {
    CFileVersionInfo info;
    EXPECT_EQ(info.GetValue("FileVersion"), "");
    EXPECT_FALSE(info.Load("/missing"));
    ASSERT_TRUE(info.Load("/proc/self/exe"));
    EXPECT_NE(info.GetValue("FileVersion"), "");
    EXPECT_EQ(info.GetValue("FileVersion", 0x04070000), "");
}

}  // namespace
