#pragma once

#include <QApplication>
#include <QDialog>
#include <QTest>
#include <QTimer>
#include <functional>
#include <string>
#include <vector>

#include "platform/operator.h"

/// Runs the step as soon as a dialog of this kind is in front; it may close it.
template <class Dialog>
void WhenShown(std::function<void(Dialog&)> step) {
    auto* timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, [timer, step] {
        auto* dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget());
        if (!dialog || !dialog->isVisible()) return;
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
        return (style & kBoxButtons) == kBoxYesNo ? kAnswerYes : kAnswerOk;
    }
    std::optional<std::string> AskText(const std::string&, const std::string&, bool) override { return std::nullopt; }
    std::unique_ptr<Progress> BeginProgress(const std::string&, int) override { return nullptr; }

    std::vector<std::string> asked;
};

/// Types into whatever has the keyboard.
inline void Type(const QString& text) { QTest::keyClicks(QApplication::focusWidget(), text); }
inline void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(QApplication::focusWidget() ? QApplication::focusWidget() : QApplication::activeWindow(), key, modifiers);
}
/// Brings a window to the front, so that it has the keyboard.
inline void BringUp(QWidget& window) {
    window.show();
    window.activateWindow();
    QApplication::setActiveWindow(&window);
    (void)QTest::qWaitForWindowActive(&window);
}
