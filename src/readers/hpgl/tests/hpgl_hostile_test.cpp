/*
 * Feeds broken, random and oversized instructions to the reader and checks how it ends. ReadAny is
 * the common check: it loads a text and walks the nodes of each page, so that a crash, a missing
 * page or a bad path shows up. The first test damages the sample drawings byte by byte, the second
 * builds texts from instruction names, numbers and raw bytes. The last test is about size instead:
 * it expects a refusal with a reason for too much drawing, and a bounded number of pages.
 */
#include <filesystem>
#include <random>

#include "hpgl_drawing.h"
#include "platform/files.h"

namespace {

/// Whatever the bytes are, reading them ends soon, with at least a page and with numbers that can be drawn.
void ReadAny(std::string data) {
    const HpglDrawing drawing(std::move(data));
    // Whether the text was loaded is not asked here, since a refusal is an answer too. A failed
    // ASSERT leaves only this function, and the caller goes on with its next text.
    ASSERT_GE(drawing.Plot().PageCount(), 1);
    // GetPage is used without a null check, so the count has to match the pages that can be
    // fetched.
    for (int page = 0; page < drawing.Plot().PageCount(); ++page)
        for (_tagPlotNode* node = drawing.Plot().GetPage(page)->firstNode; node; node = node->next)
            if (const PlotPathNode* path = AsPath(node)) { ASSERT_EQ(CheckPath(path->Path()), PathFault::None); }
}

TEST(HpglHostile, DamagedSamplesEndInAnAnswer) {
    // Counted so that a folder without drawings can't pass as a success.
    int samples = 0;
    for (const auto& entry : std::filesystem::directory_iterator(SAMPLES_FOLDER)) {
        if (entry.path().extension() != ".plt") continue;
        SCOPED_TRACE(entry.path());
        ++samples;
        const std::string good = ReadWholeFile(entry.path()).Value();
        // Three loads for each byte of a sample: the work grows with the square of its size, so
        // samples have to be small.
        for (size_t i = 0; i < good.size(); ++i) {
            // The cut runs from the empty text to all but the last byte, so it falls inside each
            // number, label and escape sequence once.
            ReadAny(good.substr(0, i));
            std::string bad = good;
            // Turns all eight bits, which makes a byte above 127 out of plain ASCII.
            bad[i] = static_cast<char>(~bad[i]);
            ReadAny(bad);
            // Taken from the good byte again, so that one byte alone differs. The lowest bit makes
            // a neighbour that is often still valid: '0' becomes '1', and ';' becomes ':'.
            bad[i] = static_cast<char>(good[i] ^ 1);
            ReadAny(bad);
        }
    }
    EXPECT_GE(samples, 2);
}

TEST(HpglHostile, RandomInstructionsEndInAnAnswer) {
    // Entries that stand here more than once are drawn more often: the comma has four chances, the
    // semicolon two.
    constexpr const char* kPieces[] = {"PU",
                                       "PD",
                                       "PA",
                                       "PR",
                                       "PE",
                                       "AA",
                                       "AR",
                                       "AT",
                                       "RT",
                                       "CI",
                                       "BZ",
                                       "BR",
                                       "PM",
                                       "EP",
                                       "FP",
                                       "EA",
                                       "RA",
                                       "ER",
                                       "RR",
                                       "EW",
                                       "WG",
                                       "FT",
                                       "IN",
                                       "DF",
                                       "IP",
                                       "IR",
                                       "IW",
                                       "SC",
                                       "RO",
                                       "PS",
                                       "PG",
                                       "AC",
                                       "CT",
                                       "TR",
                                       "MC",
                                       "BP",
                                       "CO",
                                       "SP",
                                       "NP",
                                       "PC",
                                       "CR",
                                       "PW",
                                       "WU",
                                       "SV",
                                       "LA",
                                       "LT",
                                       "UL",
                                       "LB",
                                       "SM",
                                       "DT",
                                       "CP",
                                       "DI",
                                       "SI",
                                       "SD",
                                       "LM",
                                       "DL",
                                       "\"",
                                       ",",
                                       ",",
                                       ",",
                                       ",",
                                       ";",
                                       ";",
                                       " ",
                                       "-",
                                       ".",
                                       "\033",
                                       "\033%0A",
                                       "\033%0B",
                                       "\033%1B",
                                       "\033%-12345X",
                                       "\003",
                                       "\r\n",
                                       "<",
                                       "=",
                                       ">",
                                       "7",
                                       "9",
                                       ":",
                                       "\xC0",
                                       "\xFE"};
    // A fixed seed, so that a failure comes back when the same build runs again.
    std::minstd_rand random(7);
    // Gives 0 to count - 1; count must not be 0.
    const auto below = [&](size_t count) { return random() % count; };
    for (int round = 0; round < 3000; ++round) {
        std::string text;
        for (size_t pieces = below(60); pieces > 0; --pieces) {
            // This choice and the one for the number are independent: a round of the loop may add
            // a name, a number, both or nothing.
            if (below(2)) text += kPieces[below(std::size(kPieces))];
            // Values at and just past the limits of 16, 24 and 32 bits; the last one is why the
            // type has 64.
            constexpr int64_t kNumbers[] = {0,     1,       2,          90,  360,  32767,
                                            32768, 8388607, 2147483647, 100, 4000, 700'000'000'000};
            // One number in four is negative. One in three has no comma after it and may run into
            // the next: 360 and 90 become 36090.
            if (below(2))
                text += (below(4) ? "" : "-") + std::to_string(kNumbers[below(std::size(kNumbers))]) +
                        (below(3) ? "," : "");
        }
        SCOPED_TRACE(text);
        ReadAny(text);
    }
    for (int round = 0; round < 300; ++round) {
        std::string bytes(below(2000), 0);
        // Takes in zero bytes, which the texts above don't contain.
        for (char& byte : bytes) byte = static_cast<char>(below(256));
        ReadAny(std::move(bytes));
    }
}

TEST(HpglHostile, DrawingsThatGrowWithoutEndAreRefused) {
    // A few bytes each draw the whole polygon again.
    std::string text = "PM0;PD";
    // 100,000 points in 400,000 bytes, stored once as the polygon.
    for (int i = 0; i < 100000; ++i) text += "1,2,";
    text += ";PM2;";
    // 3000 fills of 100,000 points would come to 300 million points, from only 9000 more bytes.
    for (int i = 0; i < 3000; ++i) text += "FP;";
    const HpglDrawing drawing(text);
    EXPECT_FALSE(drawing.loaded);
    EXPECT_FALSE(drawing.Failure().empty());
    std::string pages;
    // PG with a value feeds a page even if it is empty, so this asks for 100,000 pages. The count
    // stops at 32767, the largest signed number of 16 bits.
    for (int i = 0; i < 100000; ++i) pages += "PG1";
    EXPECT_EQ(HpglDrawing(pages + "PD9,9").params.pages, 32767);
}

}  // namespace
