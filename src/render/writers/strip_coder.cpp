/*
 * Codes a one-bit sheet by Group 4, either as independent strips on several threads or as one
 * block on a single one. CodeStrips works in batches: threads fill the slots, then the calling
 * thread hands them to `put` in order before the next batch reuses them.
 */
#include "render/writers/strip_coder.h"

#include <algorithm>
#include <atomic>
#include <thread>

#include "platform/parallel.h"
#include "render/writers/fax_encoder.h"

namespace {

constexpr int kMostThreads = 16, kStripsPerThread = 32, kRowsAtOnce = 64;
constexpr int kStripsForThread = 16;  // less isn't worth one

}  // namespace

Status CodeStrips(const BandImage& image, int rowsPerStrip,
                  const std::function<Status(std::span<const uint8_t>)>& put) {
    const int height = image.Height(), strips = (height + rowsPerStrip - 1) / rowsPerStrip;
    const size_t rowBytes = (static_cast<size_t>(image.Width()) + 7) / 8;
    const int threads = std::clamp<int>(static_cast<int>(std::thread::hardware_concurrency()), 1, kMostThreads);
    // Only some strips are held at a time.
    std::vector<std::vector<uint8_t>> coded(static_cast<size_t>(std::min(strips, threads * kStripsPerThread)));
    for (int first = 0; first < strips; first += static_cast<int>(coded.size())) {
        const int count = std::min(strips - first, static_cast<int>(coded.size()));
        // Threads draw strip numbers from this counter, so a slow strip holds up only the thread
        // that codes it.
        std::atomic<int> next = 0;
        const auto work = [&] {
            // Encoder and row buffer belong to one thread and serve all its strips; Finish closes
            // each strip before the next begins.
            FaxEncoder encoder(image.Width());
            std::vector<uint8_t> rows(rowBytes * static_cast<size_t>(rowsPerStrip));
            for (int i; (i = next++) < count;) {
                // The last strip may be shorter: 1000 rows in strips of 300 end with one of 100.
                const int top = (first + i) * rowsPerStrip, bottom = std::min(top + rowsPerStrip, height);
                ComposeRows(image, top, bottom, rows);
                for (int y = 0; y < bottom - top; ++y) encoder.AddRow(rows.data() + rowBytes * static_cast<size_t>(y));
                const auto bytes = encoder.Finish();
                coded[static_cast<size_t>(i)].assign(bytes.begin(), bytes.end());
            }
        };
        // A batch of 40 strips asks for two threads at most, however many processors there are.
        RunOnThreads(std::min(threads, count / kStripsForThread), work);
        for (int i = 0; i < count; ++i)
            if (const Status written = put(coded[static_cast<size_t>(i)]); !written) return written;
    }
    return {};
}

std::vector<uint8_t> CodeSheet(const BandImage& image) {
    const size_t rowBytes = (static_cast<size_t>(image.Width()) + 7) / 8;
    // One encoder runs through the whole sheet, since Group 4 codes each row against the one
    // above. The portions of 64 rows only limit the memory and leave no trace in the result.
    FaxEncoder encoder(image.Width());
    std::vector<uint8_t> rows(rowBytes * kRowsAtOnce);
    for (int top = 0; top < image.Height(); top += kRowsAtOnce) {
        const int bottom = std::min(top + kRowsAtOnce, image.Height());
        ComposeRows(image, top, bottom, rows);
        for (int y = 0; y < bottom - top; ++y) encoder.AddRow(rows.data() + rowBytes * static_cast<size_t>(y));
    }
    const auto bytes = encoder.Finish();
    return {bytes.begin(), bytes.end()};
}
