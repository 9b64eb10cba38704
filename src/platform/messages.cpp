#include "platform/messages.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QEvent>
#include <QEventLoop>
#include <QGuiApplication>
#include <QObject>

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/threads.h"

// A message travels as a Qt event, so that it keeps its place among the others of its receiver. One that somebody waits
// for stands in a list of the receiver's thread as well: a thread that waits itself answers from there. Whoever begins
// a message first handles it; the other road then finds it taken.

namespace {

using Clock = std::chrono::steady_clock;
using Deadline = std::optional<Clock::time_point>;

struct Receiver;
struct Call;

/// What a thread waits with, and what waits for the thread.
class ThreadDesk {
public:
    /// That of the calling thread.
    static std::shared_ptr<ThreadDesk> Own();

    /// False when the thread takes no messages any more.
    bool Queue(const std::shared_ptr<Call>& call);
    void Forget(const Call* call);
    /// Answers what waits for this thread until the condition, which is looked at under the lock, holds.
    template <class Condition>
    bool ServeUntil(Condition holds, const Deadline& deadline = {});
    /// The condition of a waiting thread changes inside.
    template <class Change>
    void Tell(Change change) {
        std::lock_guard lock(m_mutex);
        change();
        m_wake.notify_all();
    }
    void Close();
    void Open() {
        std::lock_guard lock(m_mutex);
        m_closed = false;
    }

    /// The messages that this thread is handling now, the innermost last. Touched by the thread itself only.
    std::vector<std::shared_ptr<Call>> handling;
    const std::thread::id thread = std::this_thread::get_id();

private:
    std::mutex m_mutex;
    std::condition_variable m_wake;
    std::deque<std::shared_ptr<Call>> m_waiting;
    bool m_closed = false;
};

struct Receiver {
    MessageReceiver::Handler handler;
    std::shared_ptr<ThreadDesk> desk;
    std::mutex mutex;           // held while an event is posted: the object can't go meanwhile
    QObject* object = nullptr;  // null once the window is gone
    int handling = 0;           // on the receiver's thread only
};

enum class Step { Made, Queued, Handled, Answered, Dropped };

struct Call : std::enable_shared_from_this<Call> {
    WindowMessage message;
    std::shared_ptr<Receiver> receiver;
    std::shared_ptr<ThreadDesk> sender;  // null for posted ones
    bool ownsAll = true;                 // nothing in it refers to the sender's stack
    std::atomic<Step> step = Step::Made;
    intptr_t answer = 0;

    bool Leave(Step next) {
        Step queued = Step::Queued;
        if (!step.compare_exchange_strong(queued, next)) return false;
        if (sender) receiver->desk->Forget(this);
        return true;
    }
    void Handle();
    /// The receiver is gone or the sender gave up; nothing happens when it has begun.
    bool Drop() {
        if (!Leave(Step::Handled)) return false;
        message.payload.reset();
        Finish(Step::Dropped, 0);
        return true;
    }
    void Finish(Step last, intptr_t value) {
        if (!sender) return;
        sender->Tell([&] {
            if (step != Step::Handled) return;  // the sender was let go before
            answer = value;
            step = last;
        });
    }
    bool Finished() const { return step == Step::Answered || step == Step::Dropped; }
};

intptr_t Deliver(Receiver& receiver, WindowMessage& message) {
    ++receiver.handling;
    const intptr_t answer = receiver.handler(message);
    --receiver.handling;
    return answer;
}

void Call::Handle() {
    const auto self = shared_from_this();
    if (!receiver->object) {
        Drop();
        return;
    }
    if (!Leave(Step::Handled)) return;
    auto& stack = receiver->desk->handling;
    stack.push_back(self);
    // An event loop inside the handler would otherwise sleep over events that were posted before this one began.
    if (auto* dispatcher = QAbstractEventDispatcher::instance()) dispatcher->wakeUp();
    const intptr_t value = Deliver(*receiver, message);
    stack.pop_back();
    message.payload.reset();
    Finish(Step::Answered, value);
}

bool ThreadDesk::Queue(const std::shared_ptr<Call>& call) {
    std::lock_guard lock(m_mutex);
    if (m_closed) return false;
    m_waiting.push_back(call);
    m_wake.notify_all();
    return true;
}

void ThreadDesk::Forget(const Call* call) {
    std::lock_guard lock(m_mutex);
    std::erase_if(m_waiting, [call](const auto& waiting) { return waiting.get() == call; });
}

template <class Condition>
bool ThreadDesk::ServeUntil(Condition holds, const Deadline& deadline) {
    std::unique_lock lock(m_mutex);
    while (!holds()) {
        if (deadline && Clock::now() >= *deadline) return false;
        if (!m_waiting.empty()) {
            auto call = m_waiting.front();
            m_waiting.pop_front();
            lock.unlock();
            call->Handle();
            call.reset();
            lock.lock();
        } else if (deadline) {
            m_wake.wait_until(lock, *deadline);
        } else {
            m_wake.wait(lock);
        }
    }
    return true;
}

void ThreadDesk::Close() {
    std::deque<std::shared_ptr<Call>> left;
    {
        std::lock_guard lock(m_mutex);
        m_closed = true;
        left.swap(m_waiting);
    }
    for (const auto& call : left) call->Drop();
}

thread_local bool t_deskGone = false;
struct DeskHolder {
    std::shared_ptr<ThreadDesk> desk = std::make_shared<ThreadDesk>();
    ~DeskHolder() {
        desk->Close();
        t_deskGone = true;
    }
};

std::shared_ptr<ThreadDesk> ThreadDesk::Own() {
    if (t_deskGone) return std::make_shared<ThreadDesk>();  // the thread is ending: it can wait, but nobody for it
    thread_local DeskHolder holder;
    return holder.desk;
}

QEvent::Type MessageType() {
    static const auto type = static_cast<QEvent::Type>(QEvent::registerEventType());
    return type;
}

class MessageEvent : public QEvent {
public:
    explicit MessageEvent(std::shared_ptr<Call> call) : QEvent(MessageType()), m_call(std::move(call)) {}
    ~MessageEvent() override { m_call->Drop(); }
    void Handle() { m_call->Handle(); }

private:
    std::shared_ptr<Call> m_call;
};

class MessageObject : public QObject {
public:
    bool event(QEvent* event) override {
        if (event->type() != MessageType()) return QObject::event(event);
        static_cast<MessageEvent*>(event)->Handle();
        return true;
    }
};

struct Receivers {
    std::mutex mutex;
    std::unordered_map<uint64_t, std::shared_ptr<Receiver>> all;
    uint64_t last = 0;
};

Receivers& AllReceivers() {
    static Receivers& receivers = *new Receivers;  // threads may still ask while the process ends
    return receivers;
}

std::shared_ptr<Receiver> FindReceiver(uint64_t id) {
    Receivers& receivers = AllReceivers();
    std::lock_guard lock(receivers.mutex);
    const auto found = receivers.all.find(id);
    return found == receivers.all.end() ? nullptr : found->second;
}

/// False when the window is gone; the call is dropped then.
bool Submit(const std::shared_ptr<Call>& call) {
    Receiver& receiver = *call->receiver;
    std::unique_lock lock(receiver.mutex);
    if (!receiver.object) return false;
    auto event = std::make_unique<MessageEvent>(call);
    call->step = Step::Queued;
    if (call->sender && !receiver.desk->Queue(call)) {
        lock.unlock();
        return false;  // the event drops the call
    }
    QCoreApplication::postEvent(receiver.object, event.release());
    return true;
}

/// The answer; none when the window is gone, the time is up or the sender was let go.
std::optional<intptr_t> SendAndWait(uint64_t id, WindowMessage message, bool ownsAll, const Deadline& deadline) {
    const auto receiver = FindReceiver(id);
    if (!receiver) return std::nullopt;
    const auto own = ThreadDesk::Own();
    if (receiver->desk == own) return Deliver(*receiver, message);
    const auto call = std::make_shared<Call>();
    call->message = std::move(message);
    call->receiver = receiver;
    call->sender = own;
    call->ownsAll = ownsAll;
    if (!Submit(call)) return std::nullopt;
    if (!own->ServeUntil([&] { return call->Finished(); }, deadline)) {
        call->Drop();
        return std::nullopt;
    }
    if (call->step == Step::Dropped) return std::nullopt;
    return call->answer;
}

// The UI thread has an ear of its own from the making of the application object to its end.
struct UiWork : MessagePayload {
    std::function<void()> work;
};

struct Ui {
    std::mutex mutex;
    std::unique_ptr<MessageReceiver> ear;
    std::atomic<std::thread::id> thread;

    WindowHandle Ear() {
        std::lock_guard lock(mutex);
        return ear ? ear->Handle() : WindowHandle();
    }
};

Ui& TheUi() {
    static Ui& ui = *new Ui;
    return ui;
}

void EndUi() {
    Ui& ui = TheUi();
    std::unique_ptr<MessageReceiver> ear;
    {
        std::lock_guard lock(ui.mutex);
        ear.swap(ui.ear);
    }
    ear.reset();
    ui.thread = std::thread::id();
    ThreadDesk::Own()->Close();
}

void BeginUi() {
    Ui& ui = TheUi();
    ThreadDesk::Own()->Open();
    auto ear = std::make_unique<MessageReceiver>([](WindowMessage& message) -> intptr_t {
        if (auto* payload = dynamic_cast<UiWork*>(message.payload.get())) payload->work();
        return 1;
    });
    std::lock_guard lock(ui.mutex);
    ui.ear = std::move(ear);
    ui.thread = std::this_thread::get_id();
    qAddPostRoutine(EndUi);
}
Q_COREAPP_STARTUP_FUNCTION(BeginUi)

WindowMessage UiMessage(std::function<void()> work) {
    auto payload = std::make_unique<UiWork>();
    payload->work = std::move(work);
    WindowMessage message;
    message.payload = std::move(payload);
    return message;
}

/// Threads that this thread is joining: a message handled meanwhile may ask for the same.
struct Joining {
    const void* worker;
    bool ended = false;
};
thread_local std::vector<Joining*> t_joining;

/// The worker may wait for a message that lies below us on this very stack and can't go on before we return.
void LetGo(ThreadDesk& own, std::thread::id worker) {
    for (const auto& call : own.handling)
        if (call->sender && call->sender->thread == worker && call->ownsAll) call->Finish(Step::Dropped, 0);
}

/// Whether the thread is still there, without joining it.
bool Runs(pthread_t thread) {
    clockid_t clock;
    return pthread_getcpuclockid(thread, &clock) != ESRCH;
}

template <class Thread>
bool JoinWithin(Thread& worker, std::chrono::milliseconds time) {
    const auto end = Clock::now() + Addable(time);
    const auto id = worker.get_id();
    if (worker.joinable()) LetGo(*ThreadDesk::Own(), id);
    // A message handled meanwhile may join the same worker.
    while (worker.get_id() == id && worker.joinable() && Runs(worker.native_handle())) {
        if (Clock::now() >= end) return false;
        QCoreApplication::processEvents(QGuiApplication::modalWindow() ? QEventLoop::AllEvents
                                                                       : QEventLoop::ExcludeUserInputEvents);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    if (worker.get_id() == id && worker.joinable()) worker.join();
    return true;
}

template <class Thread>
void JoinServing(Thread& worker) {
    const auto own = ThreadDesk::Own();
    for (Joining* outer : t_joining) {
        if (outer->worker != &worker) continue;
        own->ServeUntil([outer] { return outer->ended; });
        return;
    }
    if (!worker.joinable()) return;
    LetGo(*own, worker.get_id());
    Joining joining{&worker};
    t_joining.push_back(&joining);
    std::thread helper([&] {
        worker.join();
        own->Tell([&] { joining.ended = true; });
    });
    own->ServeUntil([&] { return joining.ended; });
    helper.join();
    std::erase(t_joining, &joining);
}

}  // namespace

bool WindowHandle::IsWindow() const { return FindReceiver(m_id) != nullptr; }

MessageReceiver::MessageReceiver(Handler handler) : m_object(new MessageObject) {
    const auto receiver = std::make_shared<Receiver>();
    receiver->handler = std::move(handler);
    receiver->desk = ThreadDesk::Own();
    receiver->object = m_object;
    Receivers& receivers = AllReceivers();
    std::lock_guard lock(receivers.mutex);
    m_handle = WindowHandle(++receivers.last);
    receivers.all.emplace(receivers.last, receiver);
}

MessageReceiver::~MessageReceiver() {
    Receivers& receivers = AllReceivers();
    std::shared_ptr<Receiver> receiver;
    {
        std::lock_guard lock(receivers.mutex);
        const auto found = receivers.all.find(m_handle.m_id);
        receiver = found->second;
        receivers.all.erase(found);
    }
    {
        std::lock_guard lock(receiver->mutex);
        receiver->object = nullptr;
    }
    QCoreApplication::removePostedEvents(m_object);  // frees the payloads and lets the senders go
    if (receiver->handling > 0)
        m_object->deleteLater();  // the window goes in its own handler
    else
        delete m_object;
}

intptr_t SendMessage(const WindowHandle& window, WindowMessage message) {
    return SendAndWait(window.m_id, std::move(message), true, {}).value_or(0);
}

bool SendMessageWithin(const WindowHandle& window, WindowMessage message, std::chrono::milliseconds time,
                       intptr_t* answer) {
    const auto most = std::chrono::milliseconds(std::chrono::hours(24 * 365));
    const auto value = SendAndWait(window.m_id, std::move(message), true, Clock::now() + std::min(time, most));
    if (value && answer) *answer = *value;
    return value.has_value();
}

bool PostMessage(const WindowHandle& window, WindowMessage message) {
    const auto call = std::make_shared<Call>();
    call->message = std::move(message);
    call->receiver = FindReceiver(window.m_id);
    return call->receiver && Submit(call);
}

bool OnUiThread() { return TheUi().thread.load() == std::this_thread::get_id(); }

bool CallOnUi(const std::function<void()>& work) {
    if (OnUiThread()) {
        work();
        return true;
    }
    return SendAndWait(TheUi().Ear().m_id, UiMessage([&work] { work(); }), false, {}).has_value();
}

void PostToUi(std::function<void()> work) { PostMessage(TheUi().Ear(), UiMessage(std::move(work))); }

void JoinServingMessages(std::thread& worker) { JoinServing(worker); }
void JoinServingMessages(std::jthread& worker) { JoinServing(worker); }
bool JoinServingWindow(std::thread& worker, std::chrono::milliseconds time) { return JoinWithin(worker, time); }
bool JoinServingWindow(std::jthread& worker, std::chrono::milliseconds time) { return JoinWithin(worker, time); }
