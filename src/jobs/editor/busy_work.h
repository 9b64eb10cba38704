#pragma once

#include <QEvent>
#include <QObject>
#include <QPointer>
#include <QWidget>
#include <atomic>
#include <functional>
#include <vector>

/// Lasts as long as an editor works on many files. The windows stay alive meanwhile, but take no commands: only Escape,
/// which stops the work, scrolling of the editor, and dialogs. An editor that is to be closed closes afterwards. UI thread.
class BusyWork : public QObject {
public:
    explicit BusyWork(QWidget& editor);
    ~BusyWork() override;

    /// Lets the windows live for a moment. False when the work is to stop.
    bool GoOn();
    /// From any thread.
    bool IsStopped() const { return m_stopped; }
    /// Does something slow on another thread while the windows live. It is always awaited, also when the operator stops.
    void Run(const std::function<void()>& slow);

    /// While the editor works on something: keeps this for afterwards and answers true.
    static bool Postpone(QWidget& editor, std::function<void()> later);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool TakesNoInput(const QWidget& widget, QEvent::Type type) const;

    QWidget& m_editor;
    std::atomic<bool> m_stopped = false;
    QPointer<QWidget> m_toClose;
    std::vector<std::function<void()>> m_later;
};
