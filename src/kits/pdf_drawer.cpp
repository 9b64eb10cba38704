/*
 * Has pages drawn by a separate program, slice by slice, and hands the slices on from the top
 * down. Draw keeps the time limit, DrawPart starts the program and tries again with one thread if
 * it ended, and DrawSlices sends orders and collects answers, with the pixels coming through slots
 * of shared memory. Each answer tells how long its work took; LearnTime stores that, and PlanFor
 * sizes the next slices by it. The program is kept between parts, and the destructor may pass it
 * on for a later drawer with the same start message.
 */
#include "kits/pdf_drawer.h"

#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <deque>
#include <thread>

#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint32_t kMostThreads = 8;
// Small slices stay in the processor's cache and take little memory, but each reads the page's commands again: the more
// that takes, the larger they are. Where memory ran out they stay smaller.
constexpr size_t kSmallSlice = 1 << 20, kLargeSlice = 8 << 20, kLargestSlice = kPdfSlotBytes;  // bytes
// Reading of 3000 microseconds asks for slices of about 3 MB; 500 would give half a MB and is
// raised to kSmallSlice.
constexpr size_t kBytesPerReading = 1024;                       // for a microsecond of it
constexpr size_t kWorthReading = 4 << 20;  // pixels for which one more thread should read the page
constexpr int kFirstRows = 16;             // they show how long reading takes
// The longest wait for an answer before cancelling and the time limit are looked at again.
constexpr std::chrono::milliseconds kCancelSlice{50};

// A view of the record itself, for sending it or receiving into it; the record must outlive it.
template <class Record>
std::span<uint8_t> BytesOf(Record& record) {
    return {reinterpret_cast<uint8_t*>(&record), sizeof record};
}

/// Another one when the file was written or replaced.
std::string StateOf(const std::string& path) {
    struct stat facts {};
    // A file that can't be examined has an empty state. Otherwise a replaced file shows by its
    // inode, one written in place by its size or time.
    if (stat(path.c_str(), &facts) != 0) return {};
    return Format("%llu %lld %lld.%09ld", static_cast<unsigned long long>(facts.st_ino),
                  static_cast<long long>(facts.st_size), static_cast<long long>(facts.st_mtim.tv_sec),
                  facts.st_mtim.tv_nsec);
}

}  // namespace

// The number of processors may be reported as 0 when it isn't known; one thread remains then.
PdfDrawer::PdfDrawer(std::string path, std::string password)
    : m_path(std::move(path)),
      m_password(std::move(password)),
      m_threads(std::clamp<uint32_t>(std::thread::hardware_concurrency(), 1, kMostThreads)) {}

// Passes the program on only when it is idle. If `take` threw, m_isDrawing is still set and
// answers may be outstanding, so the program isn't kept.
PdfDrawer::~PdfDrawer() {
    WaitingCompanions* const waiting = SharesCompanions::Current();
    // A picture that it has kept tells nothing of its damage on the next page.
    if (m_program && !m_isDrawing && m_damaged.empty() && waiting) waiting->Keep(m_start, std::move(m_program));
}

// Leaves m_program set on success and null on failure. The message holds the record, then the
// password and the path, each closed by a zero byte.
Status PdfDrawer::Start() {
    PdfPagesStart start{MemoryForFiles(), m_threads};
    const auto head = BytesOf(start);
    std::string message(head.begin(), head.end());
    message.append(m_password).append(1, '\0').append(m_path).append(1, '\0');
    if (message.size() > kPdfLongestMessage) return Error{m_path + ": the password is too long."};
    // The key for sharing has the file's state added, which isn't sent. A program that opened an
    // earlier state of the file is therefore not taken for the new one.
    m_start = message + StateOf(m_path);
    if (WaitingCompanions* const waiting = SharesCompanions::Current())
        if ((m_program = waiting->Take(m_start))) return {};
    auto started = Companion::Start(ExecutableFolder() + "pdfpages", kPdfSlots * kPdfSlotBytes);
    if (!started) return started.Failure();
    if (!started.Value()->Send({reinterpret_cast<const uint8_t*>(message.data()), message.size()}))
        return Error{m_path + ": the program that draws PDF pages has ended."};
    m_program = std::move(started.Value());
    return {};
}

Status PdfDrawer::Draw(const PdfArea& part, const PdfRenderOptions& options,
                       const std::function<void(const PdfSlice&)>& take) {
    const auto start = Clock::now();
    // Bands of one page share the limit: if the first took 200 of 300 seconds, the next has 100
    // left. Any other part starts afresh.
    if (!GoesOn(part)) m_spent = {};
    m_end = start + options.timeLimit - m_spent;
    m_isDrawing = true;
    const Status drawn = DrawPart(part, options, take);
    m_isDrawing = false;
    m_spent += Clock::now() - start;
    m_last = part;
    return drawn;
}

// True when the part adjoins the last one, on either side, with the same page, resolution and
// extent across. After rows 0 to 999, a part from row 1000 goes on; the same rows once more do
// not.
bool PdfDrawer::GoesOn(const PdfArea& part) const {
    const PdfArea& last = m_last;
    const auto follows = [](int from, int size, int lastFrom, int lastSize) {
        return from == lastFrom + lastSize || from + size == lastFrom;
    };
    return part.page == last.page && part.dpi == last.dpi &&
           ((part.x == last.x && part.width == last.width && follows(part.y, part.height, last.y, last.height)) ||
            (part.y == last.y && part.height == last.height && follows(part.x, part.width, last.x, last.width)));
}

Status PdfDrawer::DrawPart(const PdfArea& part, const PdfRenderOptions& options,
                           const std::function<void(const PdfSlice&)>& take) {
    // Moved on by DrawSlices with each slice handed over, so a second attempt continues below
    // those rows and gives none twice.
    for (int next = part.y;;) {
        if (!m_program)
            if (const Status started = Start(); !started) return started;
        const Status drawn = DrawSlices(part, options, take, next);
        if (drawn) return drawn;
        // DrawSlices clears m_program only when the program ended by itself. This has to be read
        // before the reset below, which makes both cases look alike.
        const bool ended = !m_program;
        m_program.reset();  // slices may still be on their way
        // Large pictures on a page need their memory once for every thread.
        if (!ended || m_threads == 1) return drawn;
        // Start takes the number from here, so the new program runs with one thread, as do later
        // ones of this drawer. A second end then returns the failure.
        m_threads = 1;
    }
}

PdfDrawer::Plan PdfDrawer::PlanFor(const PdfArea& part, const PdfRenderOptions& options, int rows) const {
    // Dots are tried first for gray output without soft edges, until the page turns out to hold
    // greys.
    const bool dots = options.gray && !options.smooth && !m_withGreys.contains(part.page);
    const PdfPixels pixels = !options.gray ? PdfPixels::Colours : dots ? PdfPixels::Dots : PdfPixels::Greys;
    const size_t row = PdfRowBytes(pixels, part.width), all = row * static_cast<size_t>(rows);
    // A page of 4960 x 7016 pixels is worth 9 threads, cut to what there is; one of 1240 x 1754 is
    // worth one.
    const size_t threads =
        std::min<size_t>(m_threads, static_cast<size_t>(rows) * static_cast<size_t>(part.width) / kWorthReading + 1);
    // Rounds up to a multiple of the threads. For 20 MB and 4 threads, slices of up to 8 MB give 4
    // and slices of 1 MB give 20. When no rows are left, `all` is 0 and the first case answers
    // before all - 1 could wrap around.
    const auto countOf = [&](size_t slice) {  // all end together
        return all <= kSmallSlice ? 1 : ((all - 1) / slice / threads + 1) * threads;
    };
    const auto time = m_times.find(part.page);
    const bool isKnown = time != m_times.end();
    // As long as the page's times are unknown and the size of the slices matters, a few rows go
    // ahead alone to measure it.
    if (!isKnown && countOf(kSmallSlice) != countOf(kLargeSlice)) return {pixels, std::min(kFirstRows, rows), 1};
    const size_t largest = m_threads == 1 ? kLargeSlice : kLargestSlice;
    const size_t count = countOf(
        isKnown ? std::clamp(size_t{time->second.reading} * kBytesPerReading, kSmallSlice, largest) : kSmallSlice);
    // A slice has to fit into its slot. At least one row does, as DrawSlices has refused wider
    // parts before.
    const size_t most = kPdfSlotBytes / row;
    // The + 1 makes the slices cover all rows: 7016 rows in 8 slices are 878 each. Two more orders
    // than threads may be under way.
    return {pixels, static_cast<int>(std::min(static_cast<size_t>(rows) / count + 1, most)), m_threads + 2};
}

// Keeps the longest times seen and tells whether a new plan is worthwhile: for a new page, or when
// reading took more than twice the known time. After 1000, an answer of 2500 is news; 1900 is
// stored but isn't. The comparison must come before the update.
bool PdfDrawer::LearnTime(int page, const PdfPagesAnswer& answer) {
    const auto [known, isNew] = m_times.try_emplace(page);
    PageTime& time = known->second;
    const bool isSlower = answer.reading / 2 > time.reading;
    time.reading = std::max(time.reading, answer.reading);
    time.slice = std::max(time.slice, answer.work);
    return isNew || isSlower;
}

void PdfDrawer::TellDamage(int page, std::string_view damage) {
    // Each page is reported once, however many slices tell of the damage.
    if (damage.empty() || !m_damaged.insert(page).second) return;
    TraceLog("%s, page %d: %.*s", m_path.c_str(), page + 1, static_cast<int>(damage.size()), damage.data());
    Notice(Format("%s: page %d %s. Parts of it may be missing or wrong.", m_path.c_str(), page + 1,
                  damage == kPdfLacksMemory ? "needs more memory than there is" : "is damaged"));
}

// On failure `next` is the first row not handed over. The error leaves m_program in place unless
// the program has ended.
Status PdfDrawer::DrawSlices(const PdfArea& part, const PdfRenderOptions& options,
                             const std::function<void(const PdfSlice&)>& take, int& next) {
    struct Slice {
        PdfPagesOrder order;
        PdfPixels pixels = PdfPixels::Failed;
        // A dropped slice was ordered under a plan since given up. Its answer must still be
        // awaited, because the program writes into its slot until then.
        bool drawn = false, dropped = false;
    };
    std::deque<Slice> slices;  // from the top down: ordered, or drawn and waiting for those above
    std::vector<uint32_t> freeSlots;
    for (uint32_t slot = 0; slot < kPdfSlots; ++slot) freeSlots.push_back(slot);

    const int bottom = part.y + part.height;
    // Colours have the longest rows, so a part that passes fits whatever the plan chooses.
    if (PdfRowBytes(PdfPixels::Colours, part.width) > kPdfSlotBytes)
        return Error{m_path + ": the part is too wide to be drawn."};
    Plan plan = PlanFor(part, options, bottom - next);
    for (int ordered = next; next < bottom;) {
        // The slots in use include slices that are drawn but wait for one above them, so a slow
        // slice at the top holds back new orders.
        while (ordered < bottom && !freeSlots.empty() && kPdfSlots - freeSlots.size() < plan.atOnce) {
            const auto time = m_times.find(part.page);
            // Only the measuring slice has an atOnce of 1; other plans allow at least 3.
            const uint32_t usualWork = plan.atOnce == 1 ? 0 : time == m_times.end() ? UINT32_MAX : time->second.slice;
            PdfPagesOrder order{freeSlots.back(),
                                part.page,
                                part.dpi,
                                part.x,
                                ordered,
                                part.width,
                                std::min(plan.rows, bottom - ordered),
                                plan.pixels,
                                options.smooth,
                                options.smoothLines,
                                usualWork};
            // Nothing is recorded for an order that wasn't sent. Control goes on to Receive, whose
            // news is where the end of the program is handled.
            if (!m_program->Send(BytesOf(order))) break;
            freeSlots.pop_back();
            slices.push_back({order});
            ordered += order.height;
        }
        if (Clock::now() > m_end)
            return Error{Format("%s: page %d is too slow to draw: it wasn't finished within %d seconds.",
                                m_path.c_str(), part.page + 1, static_cast<int>(options.timeLimit.count()))};
        PdfPagesAnswer answer;
        const auto news = m_program->Receive(BytesOf(answer), kCancelSlice);
        if (options.cancelled && options.cancelled()) return Error{m_path + ": drawing was cancelled."};
        if (news == Companion::News::Ended) {
            m_program.reset();
            return Error{Format("%s: page %d can't be drawn: it is damaged or needs more than %d MB of memory.",
                                m_path.c_str(), part.page + 1, static_cast<int>(MemoryForFiles() >> 20))};
        }
        if (news == Companion::News::None) continue;
        TellDamage(part.page, answer.damage);
        // Answers may come in any order, and the slot tells which slice is meant. An answer for no
        // open slice is an error.
        const auto found = std::ranges::find_if(slices, [&](const Slice& slice) {
            return slice.order.slot == answer.slot && !slice.drawn;
        });
        if (found == slices.end() || answer.pixels == PdfPixels::Failed)
            return Error{Format("%s: page %d can't be drawn.", m_path.c_str(), part.page + 1)};
        found->pixels = answer.pixels, found->drawn = true;
        // Late answers from dropped slices don't count, or they would start the page over again.
        const bool needsGreys =
            !found->dropped && found->order.wanted == PdfPixels::Dots && answer.pixels == PdfPixels::Greys;
        // Where dots didn't suffice it ended early.
        const bool isNews = answer.reading > 0 && !needsGreys && LearnTime(part.page, answer);
        if (needsGreys) {
            m_withGreys.insert(part.page);
            // Goes back to the first row not handed over. If rows up to 99 are given and 100 to
            // 399 ordered, greys in any of these have all 300 ordered anew; the dots already given
            // stay valid.
            for (Slice& slice : slices) slice.dropped = true;
            ordered = next;
        }
        if (needsGreys || isNews) plan = PlanFor(part, options, bottom - ordered);
        // Hands over whatever is complete at the top and stops at the first slice still being
        // drawn.
        for (; !slices.empty() && slices.front().drawn; slices.pop_front()) {
            const auto& [order, pixels, drawn, dropped] = slices.front();
            // The slot is free already while `take` reads it, but no order goes out before this
            // loop ends, so the pixels stay untouched.
            freeSlots.push_back(order.slot);
            if (dropped) continue;
            take({order.y, order.height, pixels, m_program->Shared().data() + order.slot * kPdfSlotBytes});
            next = order.y + order.height;
        }
    }
    // The slice that reaches the bottom is the last in the queue, so no answer is outstanding and
    // the program can serve the next part.
    return {};
}
