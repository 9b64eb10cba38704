#pragma once

#include <QFileDialog>
#include <QLineEdit>
#include <deque>

#include "platform/files.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/tests/editor_fixture.h"

/// An editor whose questions are answered one after another, and whose file choosers by Choose.
class JobFileTest : public EditorTest {
protected:
    /// Every question has an answer, and every answer was asked for.
    class Person : public AnsweringOperator {
    public:
        ~Person() override { EXPECT_TRUE(answers.empty()) << answers.size() << " questions were not asked"; }
        int ShowMessageBox(const std::string& text, const std::string&, unsigned style, int, int, bool*) override {
            asked.push_back(text);
            if (onQuestion) onQuestion(text);
            if ((style & kBoxButtons) == kBoxOk) return kAnswerOk;
            if (answers.empty()) {
                ADD_FAILURE() << "unexpected question: " << text;
                return kAnswerCancel;
            }
            const int answer = answers.front();
            answers.pop_front();
            return answer;
        }
        std::deque<int> answers;
        std::function<void(const std::string& text)> onQuestion;
    };

    std::string Bytes(const std::string& name) const {
        auto bytes = ReadWholeFile(PathOf(name));
        return bytes ? bytes.Value() : "(none)";
    }
    void Put(const std::string& name, const std::string& bytes) const {
        ASSERT_TRUE(SaveWholeFile(PathOf(name), bytes));
    }

    /// Answers the next file chooser. An empty name cancels it.
    void Choose(const std::string& name, int filter = -1) {
        WhenShown<QFileDialog>([this, name, filter](QFileDialog& dialog) {
            if (name.empty()) return dialog.reject();
            if (filter >= 0) dialog.selectNameFilter(dialog.nameFilters()[filter]);
            auto* field = dialog.findChild<QLineEdit*>("fileNameEdit");
            field->setText(QString::fromStdString(PathOf(name)));
            QMetaObject::invokeMethod(&dialog, "accept");
        });
    }
    void Run(int command) { view.Run({.id = command}); }

    /// What must be as before after anything that failed or was cancelled.
    std::string State() const {
        return Names() + "|" + model.Path() + "|" + std::to_string(model.SaveKind()) + "|" +
               (model.IsModified() ? "modified" : "saved") + "|" + view.DocumentTitle();
    }

    Person person;  // instead of the other one
};
