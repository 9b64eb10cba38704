#include "windows/controls/preselect.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

TEST(Preselect, OnlyWhatNamesOneThingIsChosen) {
    const std::vector<std::string> list{"Oak", "Elm", "Oak", "Ash"};
    const struct {
        const char *named, *last;  // null: nothing is named
        int place;
    } cases[] = {{nullptr, "Ash", 3}, {nullptr, "Oak", -1}, {nullptr, "Yew", -1},
                 {"Elm", "Ash", 1},   {"Oak", "Ash", -1},   {"Yew", "Ash", -1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.named ? c.named : "-") + " " + c.last);
        MeansEntry<std::vector<std::string>> named;
        if (c.named) named = [&c](const std::string& name) { return name == c.named; };
        EXPECT_EQ(Preselect(list, named, [&c](const std::string& name) { return name == c.last; }), c.place);
    }
    EXPECT_EQ(Preselect(list, nullptr, nullptr), -1);
}
