/*
 * Keeps the last known printers and unfinished jobs, and chooses papers for sheets. One background
 * thread runs the loop in Run, and Ask talks to the server without holding the mutex, then swaps
 * in the result, wakes those waiting in Refresh and calls the listeners. Readers share an
 * immutable picture, so they can keep it while a newer one replaces it. The job calls make
 * connections of their own and leave this state alone.
 */
#include "platform/print/spooler.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

#include "platform/print/printer_picture.h"
#include "platform/text.h"

namespace {

using Clock = std::chrono::steady_clock;
// The age from which Printers asks anew, and the pause between questions while somebody listens.
constexpr std::chrono::seconds kFresh{5};
constexpr int32_t kRounding = 10;      // tenths of a millimetre: papers and sheets are told in rounded lengths
constexpr int32_t kNarrowRoll = 4200;  // who takes own sizes from this width on cuts them from a roll

template <class List>
const typename List::value_type* FindNamed(const List& list, const std::string& name) {
    const auto found = std::ranges::find_if(
        list, [&](const auto& entry) { return SameNoCase(entry.keyword, name) || SameNoCase(entry.name, name); });
    return found == list.end() ? nullptr : &*found;
}

}  // namespace

const PrinterPaper* PrinterQueue::FindPaper(const std::string& wanted) const {
    if (!wanted.empty()) return FindNamed(papers, wanted);
    const PrinterPaper* paper = FindNamed(papers, defaultPaper);
    // A default that isn't in the list gives way to the first paper, so null means that there are
    // no papers. The pointer is into the list and lasts no longer than it.
    return paper || papers.empty() ? paper : &papers.front();
}

const PrinterSource* PrinterQueue::FindSource(const std::string& wanted) const { return FindNamed(sources, wanted); }

PrinterPaper PrinterQueue::PaperFor(int32_t width, int32_t length) const {
    // Compares short side with short and long with long, so a turned sheet fits too. A sheet of
    // 2101 x 2969 still goes on 2100 x 2970 thanks to the rounding.
    const auto holds = [wide = std::min(width, length), high = std::max(width, length)](const PrinterPaper& paper) {
        return wide <= std::min(paper.width, paper.length) + kRounding &&
               high <= std::max(paper.width, paper.length) + kRounding;
    };
    // 64 bits, because a roll of 9144 x 352806 already has an area beyond 32 bits.
    const auto area = [](const PrinterPaper& paper) { return int64_t{paper.width} * paper.length; };
    const PrinterPaper *smallest = nullptr, *largest = nullptr;
    for (const PrinterPaper& paper : papers) {
        if (!largest || area(paper) > area(*largest)) largest = &paper;
        if (holds(paper) && (!smallest || area(paper) < area(*smallest))) smallest = &paper;
    }
    PrinterPaper own;
    if (const PrinterPaper* usual = FindPaper({})) own = *usual;  // for its margins
    // Id 0 and an empty keyword tell a size cut for the sheet from a listed paper.
    own.id = 0;
    own.keyword = own.name = {};
    // The short side becomes the width. With least sizes of 2000, a sheet of 1000 x 1000 becomes
    // 2000 x 2000.
    own.width = std::max(std::min(width, length), leastWidth);
    own.length = std::max({width, length, leastLength});
    const bool isCut = own.width <= mostWidth + kRounding && own.length <= mostLength + kRounding;
    // True when the smallest paper is hardly larger than the sheet. For 2800 x 4000 the limit is
    // 11,200,000 + 68,000, and a paper of 2970 x 4200 has 12,474,000, so it doesn't count as
    // fitting.
    const bool fits = smallest && area(*smallest) <= area(own) + kRounding * int64_t{own.width + own.length};
    // When a listed paper holds the sheet but wastes space, only a roll printer cuts. When none
    // holds it, a narrow printer may cut too.
    if (isCut && !fits && (!smallest || mostWidth >= kNarrowRoll)) return own;
    return smallest ? *smallest : largest ? *largest : own;
}

Status PrinterQueue::Works() const {
    if (!stopped && accepting) return {};
    return Error{"The printer \"" + name + "\" " +
                 (stopped ? "is stopped: its jobs wait until it is started again." : "takes no jobs.") +
                 (state.empty() ? "" : " (" + state + ")")};
}

const PrinterQueue* PrinterPicture::Find(const std::string& name) const {
    const auto found =
        std::ranges::find_if(printers, [&](const auto& printer) { return SameNoCase(printer.name, name); });
    return found == printers.end() ? nullptr : &*found;
}

struct Spooler::State {
    explicit State(std::string name) : server(std::move(name)) {}

    const std::string server;
    // The mutex guards what changes below, except cancel and thread. Listeners are changed under
    // both locks, so holding either one is enough to read them.
    std::mutex mutex, calling;  // calling: held while listeners are called
    std::condition_variable_any wake;
    PicturePtr picture = std::make_shared<PrinterPicture>();
    std::vector<SpoolJob> jobs;
    bool wanted = true;
    uint64_t asked = 0, answered = 0;  // questions begun and ended
    Clock::time_point time;            // of the last answer
    std::list<std::function<void()>> listeners;
    int cancel = 0;
    // Points to the connection that Ask owns, and is set back to null under the mutex before that
    // connection goes.
    PrintServer* asking = nullptr;
    std::jthread thread;

    void Run(std::stop_token stop);
    void Ask();
};

Spooler::Spooler(std::string server) : m(new State(std::move(server))) {
    m->thread = std::jthread([this](std::stop_token stop) { m->Run(stop); });
}

Spooler::~Spooler() {
    // Set before joining, so that a connection still being made can give up as well.
    std::atomic_ref(m->cancel).store(1);
    m->thread.request_stop();
    {
        // The lock keeps Ask from dropping the connection while it is being interrupted.
        const std::lock_guard lock(m->mutex);
        if (m->asking) m->asking->Interrupt();
    }
    m->thread.join();
}

const std::string& Spooler::Server() const { return m->server; }

void Spooler::State::Run(std::stop_token stop) {
    std::unique_lock lock(mutex);
    while (!stop.stop_requested()) {
        const auto due = [this] { return wanted; };
        // Without listeners the thread sleeps until somebody asks. The first listener wakes it and
        // brings a question at once.
        if (listeners.empty())
            wake.wait(lock, stop, [&] { return wanted || !listeners.empty(); });
        else
            wake.wait_for(lock, stop, kFresh, due);
        if (stop.stop_requested()) return;
        // The last listener may have left during the timed wait, and then nobody needs the answer.
        if (!wanted && listeners.empty()) continue;
        // Cleared before asking, so a wish that comes during the question leads to another one.
        wanted = false;
        ++asked;
        lock.unlock();
        Ask();
        lock.lock();
    }
}

void Spooler::State::Ask() {
    auto server = PrintServer::Connect(this->server, &cancel);
    {
        const std::lock_guard lock(mutex);
        if (server) asking = server.Value().get();
    }
    Result<PrinterPicture> printers = server ? AskForPrinters(*server.Value()) : server.Failure();
    std::vector<SpoolJob> unfinished;
    if (printers)
        if (auto found = AskForJobs(*server.Value(), {})) unfinished = std::move(found.Value());
    bool changed = false;
    {
        const std::lock_guard lock(mutex);
        asking = nullptr;
        // After a failure the old printers stay and only the failure text changes.
        PrinterPicture next = printers ? std::move(printers.Value()) : *picture;
        if (!printers) next.failure = printers.Failure().text;
        const bool other = next != *picture;
        changed = other || unfinished != jobs;
        if (other)
            picture =
                std::make_shared<const PrinterPicture>(std::move(next));  // who shows it looks whether it is another
        jobs = std::move(unfinished);
        answered = asked;
        time = Clock::now();
        wake.notify_all();
    }
    if (!changed) return;
    // Only this lock is held, so a listener may call Printers. Refresh would wait here for its own
    // thread.
    const std::lock_guard lock(calling);
    for (const auto& call : listeners) call();
}

PicturePtr Spooler::Printers() {
    const std::lock_guard lock(m->mutex);
    if (m->asked == m->answered && Clock::now() - m->time > kFresh) {
        m->wanted = true;
        m->wake.notify_all();
    }
    return m->picture;
}

PicturePtr Spooler::Refresh() {
    std::unique_lock lock(m->mutex);
    m->wanted = true;
    m->wake.notify_all();
    // A question already under way may have begun too early to count. With 3 asked and 2 answered,
    // this waits for the fourth.
    m->wake.wait(lock, [this, next = m->asked + 1] { return m->answered >= next; });
    return m->picture;
}

std::shared_ptr<void> Spooler::OnChange(std::function<void()> call) {
    const std::scoped_lock lock(m->calling, m->mutex);
    // At the front, begin() is the new entry, and list iterators stay valid when other listeners
    // come and go.
    m->listeners.push_front(std::move(call));
    m->wake.notify_all();
    // The pointer is never used as an object; its deleter takes the listener out, after waiting
    // for a running call. It reaches into the state, so it must go before the Spooler does.
    return {this, [state = m.get(), listener = m->listeners.begin()](void*) {
                const std::scoped_lock lock(state->calling, state->mutex);
                state->listeners.erase(listener);
            }};
}

Result<std::vector<SpoolJob>> Spooler::GetJobs(const std::string& printer) const {
    const auto server = PrintServer::Connect(m->server);
    if (!server) return server.Failure();
    return AskForJobs(*server.Value(), printer);
}

Result<SpoolJob> Spooler::GetJob(int id) const {
    const auto server = PrintServer::Connect(m->server);
    if (!server) return server.Failure();
    return AskForJob(*server.Value(), id);
}

Status Spooler::CancelJob(int id) const {
    const auto server = PrintServer::Connect(m->server);
    if (!server) return server.Failure();
    ipp_t* request = PrintServer::Request(IPP_OP_CANCEL_JOB, {});
    ippAddInteger(request, IPP_TAG_OPERATION, IPP_TAG_INTEGER, "job-id", id);
    if (const auto answer = server.Value()->Ask(request); !answer) return answer.Failure();
    return {};
}

Spooler& SystemSpooler() {
    // Made at the first call, which also starts its thread.
    static Spooler spooler;
    return spooler;
}
