#include "platform/identity.h"

#include <gtest/gtest.h>

#include "platform/operator.h"

TEST(Identity, NamesHaveTheirForm) {
    EXPECT_FALSE(GetCurrentUserName().empty());
    EXPECT_FALSE(GetComputerNameString().empty());
    EXPECT_LE(GetComputerNameString().size(), 15u);
    const std::string uuid = NewUuid();
    EXPECT_EQ(uuid.size(), 36u);
    EXPECT_EQ(uuid.find_first_not_of("0123456789abcdef-"), std::string::npos);
    EXPECT_NE(NewUuid(), NewUuid());
    const std::string name = RandomName(20);
    EXPECT_EQ(name.size(), 20u);
    EXPECT_EQ(name.find_first_not_of("0123456789abcdefghijklmnopqrstuvwxyz"), std::string::npos);
}

TEST(Operator, DefaultButtonAnswers) {
    struct Case { unsigned style; int answer; };
    for (const Case& c : {Case{kBoxOk, kAnswerOk}, {kBoxOkCancel | kBoxDefault2, kAnswerCancel},
                          {kBoxYesNo | kBoxQuestion, kAnswerYes}, {kBoxYesNoCancel | kBoxDefault3, kAnswerCancel},
                          {kBoxYesNo | kBoxWarning | kBoxDefault2, kAnswerNo}, {kBoxRetryCancel, kAnswerRetry}})
        EXPECT_EQ(DefaultAnswer(c.style), c.answer) << c.style;
}
