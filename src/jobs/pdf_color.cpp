/*
 * Looks for colour in a PDF with several threads that take page numbers from one shared counter. A
 * coloured page, a failure or a cancel stops them all; the calling thread works along and is the
 * only one to ask the progress.
 */
#include "jobs/pdf_color.h"

#include <algorithm>
#include <atomic>
#include <system_error>
#include <thread>
#include <vector>

#include "core/strings.h"
#include "jobs/late_progress.h"
#include "kits/pdf.h"
#include "platform/paths.h"

bool PdfIsColorDocument(const std::string& path, bool& color) {
    const auto first = PdfDocument::Open(path);
    if (!first) return false;
    const int pages = first.Value()->PageCount();
    LateProgress progress(GetFilePart(path, FilePart::Name), static_cast<size_t>(pages));
    std::atomic<int> next = 0, working = 0;
    std::atomic<bool> found = false, failed = false;  // cancelled counts as failed
    const auto work = [&](const PdfDocument& pdf, const std::function<bool()>& cancelled) {
        for (int page = next++; page < pages && !found && !failed; page = next++) {
            const auto answer = pdf.IsColor(page, cancelled);
            if (!answer) failed = true;
            else if (answer.Value()) found = true;
        }
    };
    const auto isOver = [&] { return found || failed; };
    const auto isCancelled = [&] {
        if (progress.Cancelled()) failed = true;
        return isOver();
    };
    // A document belongs to one thread, so that each opens its own.
    constexpr int kPagesForOne = 4;
    // With 10 pages there are at most 10 / 4 = 2 helpers. An unknown number of processors counts
    // as 0, which gives -1 and so none.
    const int helpers = std::min({pages / kPagesForOne, static_cast<int>(std::thread::hardware_concurrency()) - 1, 7});
    std::vector<std::jthread> threads;
    try {
        for (int i = 0; i < helpers; ++i)
            threads.emplace_back([&] {
                ++working;
                // A helper that can't open the file just ends, and the others take the pages from
                // the counter.
                if (const auto own = PdfDocument::Open(path)) work(*own.Value(), isOver);
                --working;
            });
    } catch (const std::system_error&) {  // fewer do it too
    }
    work(*first.Value(), isCancelled);
    while (working > 0 && !isCancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    threads.clear();
    // One coloured page settles the answer, even when another page failed.
    if (failed && !found) return false;
    color = found;
    return true;
}
