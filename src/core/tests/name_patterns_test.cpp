#include "core/name_patterns.h"

#include <gtest/gtest.h>

namespace {

TEST(NamePatterns, Counter) {
    struct Case { const char* pattern; int number; const char* name; };
    for (const Case& c : {Case{"Job###", 7, "Job007"},
                          {"A##B#", 7, "A07B7"},
                          {"##", 1234, "1234"},
                          {"", 7, ""},
                          {"plain", 7, "plain"}}) {
        EXPECT_EQ(ExpandHashCounter(c.pattern, c.number), c.name) << c.pattern;
    }
}

TEST(NamePatterns, Tokens) {
    std::tm time{};
    time.tm_year = 112;
    time.tm_mon = 11;
    time.tm_mday = 24;
    time.tm_wday = 1;
    time.tm_hour = 9;
    struct Case { const char* pattern; const char* name; };
    for (const Case& c : {
             Case{"Job_<N:####>_<D:Ymd>", "Job_0012_20121224"},
             {"<#>|<###>|<N>|<P:##>|<p>|<#:####>|<N:>", "12|012|12|03|3|0012|12"},
             {"<F:0,3>|<F:2>|<f:2,0>|<F:-5,2>|<F:99>|<F>", "Dra|awing|awing|Dr||Drawing"},
             {"<A><C><J><X:1,1>", "\xC3\xA4""bcompanyjob\xC3\xB6"},
             {"<A:1>", "b"},
             {"<Q>a<>b>c", "ab>c"},
             {"<D:Y-m-d 100%>", "2012-12-24 100%"},
             {"<D>", "Mon Dec 24 09:00:00 2012"},
             {"kept<N", "kept"},
             {"", ""},
         }) {
        const CPatternString pattern(c.pattern);
        EXPECT_EQ(pattern.Expand(12, 3, "Drawing", "company",
                                 "\xC3\xA4"
                                 "b",
                                 "job", "x\xC3\xB6y", time),
                  c.name)
            << c.pattern;
    }
    EXPECT_FALSE(CPatternString("").Parse("a<N"));
}

}  // namespace
