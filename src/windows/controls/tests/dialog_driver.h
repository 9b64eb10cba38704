#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QTest>
#include <QTimer>
#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/operator.h"

/// Runs the step as soon as a dialog of this kind is in front and has the keyboard; it may close it.
template <class Dialog>
void WhenShown(std::function<void(Dialog&)> step) {
    auto* timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, [timer, step] {
        auto* dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget());
        if (!dialog || !dialog->isVisible()) return;
        if (QApplication::focusWindow() != dialog->windowHandle()) return dialog->activateWindow();
        timer->stop();
        timer->deleteLater();
        step(*dialog);
    });
    timer->start(5);
}

/// Answers all questions of the dialogs under test and remembers them.
class AnsweringOperator : public OperatorWindows {
public:
    AnsweringOperator() { InstallOperatorWindows(this); }
    ~AnsweringOperator() override { InstallOperatorWindows(nullptr); }
    int ShowMessageBox(const std::string& text, const std::string&, unsigned style, int, int, bool*) override {
        asked.push_back(text);
        if (whileAsked) whileAsked();
        const unsigned buttons = style & kBoxButtons;
        return buttons == kBoxYesNo ? answer : buttons == kBoxYesNoCancel ? answerOrCancel : kAnswerOk;
    }
    std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return std::nullopt; }
    std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }

    std::vector<std::string> asked;
    int answer = kAnswerYes;             // to questions
    int answerOrCancel = kAnswerCancel;  // to those that can be cancelled
    std::function<void()> whileAsked;
};

/// Brings a window to the front, so that it has the keyboard.
inline void BringUp(QWidget& window) {
    window.show();
    window.activateWindow();
    (void)QTest::qWaitForWindowActive(&window);
}
/// What has the keyboard. When a dialog has ended, the window behind it gets it back, as on a desktop.
inline QWidget* Keyboard() {
    if (!QApplication::activeWindow())
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible()) BringUp(*window);
    return QApplication::focusWidget() ? QApplication::focusWidget() : QApplication::activeWindow();
}
inline void Type(const QString& text) { QTest::keyClicks(Keyboard(), text); }
inline void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(Keyboard(), key, modifiers);
    if (!(modifiers & Qt::AltModifier)) return;
    // A button shows for a moment that it was pressed by its letter, and only then does its work.
    (void)QTest::qWaitFor([] {
        return std::ranges::none_of(QApplication::allWidgets(), [](QWidget* widget) {
            const auto* button = qobject_cast<QAbstractButton*>(widget);
            return button && button->isDown();
        });
    });
}
