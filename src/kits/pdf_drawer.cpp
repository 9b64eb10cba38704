#include "kits/pdf_drawer.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <deque>
#include <filesystem>
#include <thread>

#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint64_t kMostMemory = uint64_t{4} << 30;
constexpr int kMostThreads = 8;  // every one reads the page again
// Simple pages are drawn in slices that stay in the processor's cache. Where reading the page takes the time, slices are
// as large as there is room, so that it is read as seldom as possible.
constexpr int64_t kSmallSlice = 1 << 20, kLargestSlice = kPdfSlotBytes;  // bytes
constexpr uint64_t kSimplePage = 50'000;  // bytes of the file
constexpr uint32_t kSlowSlice = 5000;     // microseconds; a small slice of a simple page takes much less
constexpr std::chrono::milliseconds kCancelSlice{50};

uint64_t MemoryLimit() {
    const uint64_t installed = static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    return std::clamp(installed / 4, kMostMemory / 4, kMostMemory);
}

int ThreadCount() { return std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, kMostThreads); }

template <class Record>
std::span<uint8_t> BytesOf(Record& record) {
    return {reinterpret_cast<uint8_t*>(&record), sizeof record};
}

}  // namespace

PdfDrawer::PdfDrawer(std::string path, std::string password, int pages)
    : m_path(std::move(path)), m_password(std::move(password)), m_pages(static_cast<uint64_t>(std::max(pages, 1))) {}
PdfDrawer::~PdfDrawer() = default;

Status PdfDrawer::Start() {
    auto started = Companion::Start(ExecutableFolder() + "pdfpages", kPdfSlots * kPdfSlotBytes);
    if (!started) return started.Failure();
    PdfPagesStart start{MemoryLimit(), static_cast<uint32_t>(ThreadCount())};
    const auto head = BytesOf(start);
    std::string message(head.begin(), head.end());
    message.append(m_password).append(1, '\0').append(m_path).append(1, '\0');
    if (message.size() > kPdfLongestMessage) return Error{m_path + ": the password is too long."};
    if (!started.Value()->Send({reinterpret_cast<const uint8_t*>(message.data()), message.size()}))
        return Error{m_path + ": the program that draws PDF pages has ended."};
    m_program = std::move(started.Value());
    return {};
}

Status PdfDrawer::Draw(const PdfPart& part, const PdfRenderOptions& options,
                       const std::function<void(const PdfSlice&)>& take) {
    if (!m_program)
        if (const Status started = Start(); !started) return started;
    const Status drawn = DrawSlices(part, options, take);
    if (!drawn) m_program.reset();  // slices may still be on their way
    return drawn;
}

Status PdfDrawer::DrawSlices(const PdfPart& part, const PdfRenderOptions& options,
                             const std::function<void(const PdfSlice&)>& take) {
    struct Slice {
        PdfPagesOrder order;
        PdfPixels pixels = PdfPixels::Failed;
        bool drawn = false;
    };
    std::deque<Slice> slices;  // from the top down: ordered, or drawn and waiting for those above
    std::vector<uint32_t> freeSlots;
    for (uint32_t slot = 0; slot < kPdfSlots; ++slot) freeSlots.push_back(slot);

    const int threads = ThreadCount(), bottom = part.y + part.height;
    const int64_t rowBytes = int64_t{part.width} * (options.gray ? 1 : 4);
    if (rowBytes > kLargestSlice) return Error{m_path + ": the part is too wide to be drawn."};
    std::error_code missing;
    bool simple = std::filesystem::file_size(m_path, missing) / m_pages < kSimplePage;
    auto lastNews = Clock::now();
    for (int next = part.y; next < bottom || !slices.empty();) {
        while (next < bottom && !freeSlots.empty()) {
            const int64_t left = (bottom - next) * rowBytes;
            int64_t count = left / kSmallSlice + 1;
            if (!simple) count = ((left - 1) / kLargestSlice / threads + 1) * threads;  // all threads end together
            const int64_t rows = std::min((bottom - next + count - 1) / count, kLargestSlice / rowBytes);
            PdfPagesOrder order{freeSlots.back(), part.page, part.dpi, part.x, next, part.width,
                                static_cast<int32_t>(std::clamp<int64_t>(rows, 1, bottom - next)),
                                !options.gray, options.smooth, options.smoothLines};
            if (!m_program->Send(BytesOf(order))) break;
            freeSlots.pop_back();
            slices.push_back({order});
            next += order.height;
        }
        PdfPagesAnswer answer;
        const auto news = m_program->Receive(BytesOf(answer), kCancelSlice);
        if (options.cancelled && options.cancelled()) return Error{m_path + ": drawing was cancelled."};
        if (news == Companion::News::Ended)
            return Error{Format("%s: page %d can't be drawn: it is damaged or needs more than %d MB of memory.", m_path.c_str(),
                                part.page + 1, static_cast<int>(MemoryLimit() >> 20))};
        if (news == Companion::News::None) {
            if (Clock::now() - lastNews < options.timeLimit) continue;
            return Error{Format("%s: page %d is damaged: it was not drawn within %d seconds.", m_path.c_str(), part.page + 1,
                                static_cast<int>(options.timeLimit.count()))};
        }
        lastNews = Clock::now();
        const auto found = std::ranges::find_if(slices, [&](const Slice& slice) {
            return slice.order.slot == answer.slot && !slice.drawn;
        });
        if (found == slices.end() || answer.pixels == PdfPixels::Failed)
            return Error{Format("%s: page %d can't be drawn.", m_path.c_str(), part.page + 1)};
        found->pixels = answer.pixels, found->drawn = true;
        if (simple && answer.microseconds > kSlowSlice) simple = false;
        for (; !slices.empty() && slices.front().drawn; slices.pop_front()) {
            const PdfPagesOrder& order = slices.front().order;
            take({order.y, order.height, slices.front().pixels, m_program->Shared().data() + order.slot * kPdfSlotBytes});
            freeSlots.push_back(order.slot);
        }
    }
    return {};
}
