#pragma once

#include <QEvent>
#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QWidget>
#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "platform/threads.h"

class Progress;

/// Lasts as long as an editor works on many files. The windows stay alive meanwhile, but take no commands: only Escape,
/// which stops the work, scrolling of the editor, and dialogs. An editor that is to be closed closes afterwards. Work
/// may hold smaller work of the same editor: Escape stops both. UI thread.
class BusyWork : public QObject {
public:
    explicit BusyWork(QWidget& editor);
    ~BusyWork() override;

    /// Between two steps: every now and then shows the position and lets the windows live. False when the work is to
    /// stop.
    bool GoOn(Progress* progress = nullptr, int position = 0);
    /// As Escape does.
    void Stop() { m_stopped = true; }
    /// From any thread.
    bool IsStopped() const { return m_stopped; }
    /// Does something slow on another thread while the windows live, to its end also when the operator stops.
    void Run(std::function<void()> slow) { Await(*Start(std::move(slow))); }
    /// The same in two steps. What was started goes on also when nobody awaits it.
    static std::shared_ptr<WaitEvent> Start(std::function<void()> slow);
    void Await(WaitEvent& done);

    /// While the editor works on something: keeps this for afterwards and answers true.
    static bool Postpone(QWidget& editor, std::function<void()> later);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void LetWindowsLive();
    bool TakesNoInput(const QWidget& widget, QEvent::Type type) const;

    static BusyWork* Of(const QWidget& editor);

    QWidget& m_editor;
    BusyWork* const m_outer;
    std::atomic<bool> m_stopped = false;
    QElapsedTimer m_sinceAlive;
    QPointer<QWidget> m_toClose;
    std::vector<std::function<void()>> m_later;
};
