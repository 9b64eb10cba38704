#include "core/typed_number.h"

#include <gtest/gtest.h>

#include <optional>

TEST(TypedNumber, HasOneReadingOrIsRefused) {
    struct Case {
        const char* text;
        std::optional<double> number;
        const char* unit = "mm";
    };
    for (const Case& c : std::initializer_list<Case>{{"0,50", 0.5},       {"0.50", 0.5},   {" 70,7 % ", 70.7, "%"},
                                                     {"1250,5", 1250.5},  {"1.250", 1.25}, {"0,125", 0.125},
                                                     {"12,1250", 12.125}, {"-3,5", -3.5},  {"+2", 2},
                                                     {",5", 0.5},         {"5.", 5},       {"12 MM", 12},
                                                     {"1.250,5", {}},     {"1,250.5", {}}, {"1,250", {}},
                                                     {"1.250.000", {}},   {"1 250", {}},   {"12 in", {}},
                                                     {"12 mm", {}, ""},   {"1e3", {}},     {"", {}},
                                                     {"-", {}},           {".", {}},       {"mm", {}},
                                                     {"3x", {}},          {"--3", {}},     {"inf", {}},
                                                     {"0x10", {}}}) {
        SCOPED_TRACE(c.text);
        const Result<double> read = ReadTypedNumber(c.text, c.unit);
        EXPECT_EQ(read ? std::optional(read.Value()) : std::nullopt, c.number);
    }
}
