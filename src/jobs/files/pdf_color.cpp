#include "jobs/files/pdf_color.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "kits/pdf.h"

bool PdfIsColorDocument(const std::string& path, bool& color) {
    const auto first = PdfDocument::Open(path);
    if (!first) return false;
    const int pages = first.Value()->PageCount();
    std::atomic<int> next = 0;
    std::atomic<bool> found = false, failed = false;
    const auto work = [&](const PdfDocument& pdf) {
        for (int page = next++; page < pages && !found && !failed; page = next++) {
            const auto answer = pdf.IsColor(page);
            if (!answer) failed = true;
            else if (answer.Value()) found = true;
        }
    };
    // A document belongs to one thread, so that each opens its own.
    constexpr int kPagesForOne = 4;
    const int helpers = std::min({pages / kPagesForOne, static_cast<int>(std::thread::hardware_concurrency()) - 1, 7});
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < helpers; ++i)
            threads.emplace_back([&] {
                if (const auto own = PdfDocument::Open(path)) work(*own.Value());
            });
        work(*first.Value());
    }
    if (failed && !found) return false;
    color = found;
    return true;
}
