/*
 * Sends notices from one thread, from parallel work and from nested scopes, and checks which list
 * receives each. The innermost NoticesTo on the thread wins; without one the text reaches the
 * window.
 */
#include "platform/notice.h"

#include <gtest/gtest.h>

#include "platform/operator.h"
#include "platform/parallel.h"
#include "platform/tests/same_answer.h"

namespace {

struct Window : SameAnswer {
    Window() : SameAnswer(kAnswerOk) {}
    void ShowNotice(const std::string& text) override { shown.push_back(text); }
    std::vector<std::string> shown;
};

}  // namespace

TEST(Notice, GoesToTheJobOfItsThreadElseToTheProgram) {
    Window window;
    Notices job, inner;
    const UnattendedWork quiet;
    Notice("before");
    {
        const NoticesTo work(&job);
        // Eight equal notices leave one entry in the job's list, and they reach it from the
        // helping threads as well.
        ForEachOnThreads(8, [](int) { Notice("a picture is damaged"); });
        {
            const NoticesTo part(&inner);
            Notice(Status(Error{"inner"}));
        }
        // A success carries no text and adds no entry.
        Notice(Status());
        Notice(Result<int>(Error{"last"}));
    }
    Notice("after");
    EXPECT_EQ(window.shown, (std::vector<std::string>{"before", "after"}));
    EXPECT_EQ(job.Take(), (std::vector<std::string>{"a picture is damaged", "last"}));
    EXPECT_EQ(inner.Take(), std::vector<std::string>{"inner"});
    EXPECT_TRUE(job.Take().empty());
}
