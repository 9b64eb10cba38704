#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <thread>
#include <utility>

class QObject;

/// What a window message owns. The receiver may take it; else it ends with the message, also when the window is gone.
struct MessagePayload {
    virtual ~MessagePayload() = default;
};

template <class T>
struct PayloadOf : MessagePayload {
    explicit PayloadOf(T v) : value(std::move(v)) {}
    T value;
};

/// A numbered message. Numbers mean different things to different receivers.
struct WindowMessage {
    int number = 0;
    intptr_t wParam = 0;
    intptr_t lParam = 0;
    std::unique_ptr<MessagePayload> payload;

    template <class T>
    static WindowMessage With(int number, T value, intptr_t wParam = 0) {
        return {number, wParam, 0, std::make_unique<PayloadOf<T>>(std::move(value))};
    }
    /// The payload's value, null when it is of another type.
    template <class T>
    T* Value() const {
        auto* held = dynamic_cast<PayloadOf<T>*>(payload.get());
        return held ? &held->value : nullptr;
    }
};

/// Names a window from any thread and knows when it is gone. Copies are cheap.
class WindowHandle {
public:
    WindowHandle() = default;
    bool IsWindow() const;
    bool operator==(const WindowHandle&) const = default;

private:
    friend class MessageReceiver;
    friend intptr_t SendMessage(const WindowHandle&, WindowMessage);
    friend bool SendMessageWithin(const WindowHandle&, WindowMessage, std::chrono::milliseconds, intptr_t*);
    friend bool PostMessage(const WindowHandle&, WindowMessage);
    friend bool CallOnUi(const std::function<void()>&);
    explicit WindowHandle(uint64_t id) : m_id(id) {}
    uint64_t m_id = 0;
};

/// The ear of a window (or of any object of a thread with an event loop): a member of it, made on the thread that the
/// messages are handled on. The handler's answer goes back to SendMessage.
class MessageReceiver {
public:
    using Handler = std::function<intptr_t(WindowMessage&)>;
    explicit MessageReceiver(Handler handler);
    ~MessageReceiver();
    MessageReceiver(const MessageReceiver&) = delete;
    MessageReceiver& operator=(const MessageReceiver&) = delete;
    WindowHandle Handle() const { return m_handle; }

private:
    WindowHandle m_handle;
    QObject* m_object;
};

/// Waits until the message is handled and gives the answer; on the receiver's own thread it is a plain call. 0 at once
/// when the window is gone or goes before its handler began. A waiting thread answers messages sent to itself.
intptr_t SendMessage(const WindowHandle& window, WindowMessage message);
/// Waits at most the given time; false when no answer came. A message not yet begun is then withdrawn; one that has
/// begun goes on, so it must not refer to the sender's variables.
bool SendMessageWithin(const WindowHandle& window, WindowMessage message, std::chrono::milliseconds time,
                       intptr_t* answer = nullptr);
/// False when the window is gone; the payload is freed then.
bool PostMessage(const WindowHandle& window, WindowMessage message);

bool OnUiThread();
/// Runs the work on the UI thread and waits for it; on the UI thread itself it is a plain call. False when the
/// application has ended or has no event loop any more.
bool CallOnUi(const std::function<void()>& work);
/// Runs later on the UI thread.
void PostToUi(std::function<void()> work);

/// Joins a worker that may be waiting for the UI thread at this moment: SendMessage and CallOnUi are answered
/// meanwhile, posted messages stay for the event loop. Ask the worker to stop before. When it is called beneath the
/// handling of a message of this very worker, the worker gets 0 at once. Work of CallOnUi can't be left alone like
/// that: never join the worker from inside it (a box that it shows has to be closed first).
void JoinServingMessages(std::thread& worker);
void JoinServingMessages(std::jthread& worker);
/// For the window's thread: joins a worker that may need a while to stop. Meanwhile the window is drawn and answers,
/// posted messages too; clicks and keys reach a modal window only, so that the worker can ask and be cancelled. False
/// when the worker still runs after the given time: it stays to be joined.
bool JoinServingWindow(std::thread& worker, std::chrono::milliseconds time);
bool JoinServingWindow(std::jthread& worker, std::chrono::milliseconds time);
