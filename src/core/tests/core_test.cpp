/*
 * Checks small helpers of the core one by one: Base64 coding, sheet size names, sending a file to
 * a printer, message boxes without windows, and version information. The tests share no state; a
 * fake printer counts the bytes it is given, and the version test reads the running test program
 * itself.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <filesystem>

#include "core/base64.h"
#include "core/operator.h"
#include "core/utilities.h"
#include "core/version_info.h"
#include "platform/files.h"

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
    // Each text decodes to "foob" in spite of line breaks, blanks, missing padding or a stray "-".
    // The comparison as a C string also needs a zero after the last decoded byte.
    for (const char* text : {"Zm9v\r\nYg==", "Zm9 vYg", "Zm9vYg=", "Zm9vYg==\n", "Zm9v-Yg"}) {
        coder.Decode(text);
        EXPECT_STREQ(reinterpret_cast<const char*>(coder.GetPlain()), "foob") << text;
    }
    coder.Decode("Z");
    EXPECT_EQ(coder.GetPlainLength(), 0u);
}

TEST(Utilities, SheetNames) {
    EXPECT_EQ(FormatSheetSizeName(30, 42), "30x42");
    EXPECT_EQ(FormatSheetSizeName(8.5f, 11), "8.50x11");
    // The inches are read back from the name: 30 x 25.4 is 762 and 42 x 25.4 is 1066.80. Whole
    // results go without decimals.
    EXPECT_EQ(FormatMetricSheetSizeName("30x42"), "762x1066.80");
    EXPECT_EQ(FormatMetricSheetSizeName("8.5x11"), "215.90x279.40");
    EXPECT_EQ(GetAlignmentName(8), "Bottom Right");
    EXPECT_EQ(GetAlignmentName(-1), "Top Left");
}

// Takes everything while limit is negative. Otherwise a write that would pass the limit returns
// only what still fits and leaves taken unchanged: at a limit of 70000, a first write of 100000
// bytes returns 70000.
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
    // A default that the box has no button for gives way to one that it has: Cancel becomes OK
    // here, and OK becomes Yes below.
    EXPECT_EQ(TimedMessageBox(kBoxOk, "t", "c", 5000, kAnswerCancel), kAnswerOk);
    EXPECT_EQ(TimedMessageBox(kBoxYesNo, "t", "c", 5000, kAnswerOk), kAnswerYes);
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
