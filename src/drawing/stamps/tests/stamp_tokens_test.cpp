/*
 * Runs single stamp lines through the expansion and compares each with its expected text, using a
 * file name that itself holds a token.
 */
#include "drawing/stamps/stamp_tokens.h"

#include <gtest/gtest.h>

#include "platform/text.h"

TEST(StampTokens, StandForTheValuesOfTheOutput) {
    const std::string longDate = FormatTime(LocalTimeNow(), "%A, %B %d, %Y");
    // The $DATE in the name stays when the line has no date token, but turns into the date when it
    // has one.
    const StampTexts texts{"A $DATE.plt", "/plans/A.plt", "2", {}, "Bridge"};
    struct Case { std::string line, expanded; };
    for (const Case& c : {Case{"no token, <company> neither", "no token, <company> neither"},
                          {"$FILE and <File Name>", "A $DATE.plt and A $DATE.plt"},
                          {"$FILE, <Date Long>", "A " + longDate + ".plt, " + longDate},
                          {"<Page Number>: <Page N of M>", "2: <Page N of M>"},
                          {"$JOB$COMPANY", std::string("Bridge") + kCompanyName}}) {
        SCOPED_TRACE(c.line);
        std::vector<std::string> lines{c.line};
        ExpandStampTokens(lines, texts);
        EXPECT_EQ(lines, std::vector{c.expanded});
    }
}
