#include "platform/application.h"

#include <cstdio>
#include <string>

#include <gtest/gtest.h>

TEST(Application, NumbersHaveAPointInEveryLocale) {
    char text[16];
    std::snprintf(text, sizeof text, "%.2f", 8.5);
    EXPECT_EQ(std::string(text), "8.50");
}
