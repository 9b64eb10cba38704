/*
 * Converts rows from the order of the bitmaps to adjusted and colour-managed red, green, blue, and
 * spreads the making of such pieces over threads. A missing colour transform is a normal state:
 * rows then get the adjustments alone.
 */
#include "render/writers/rgb_rows.h"

#include <thread>

#include "platform/parallel.h"

RgbRows::RgbRows(const _tagColorPrintSettings& settings, std::string& notice) : m_adjustment(settings.adjustments) {
    const auto make = [&settings]() -> Result<std::unique_ptr<const ColourTransform>> {
        const auto sides = SidesOf(settings);
        if (!sides) return sides.Failure();
        const auto& [input, output] = sides.Value();
        // Equal sides give success with no transform, so Prepare skips that step and no notice
        // appears.
        if (input == output) return std::unique_ptr<const ColourTransform>();
        return ColourTransform::Create(input, output, settings.intent);
    };
    auto transform = make();
    if (transform) m_transform = std::move(transform.Value());
    else notice = "Printed without colour management: " + transform.Failure().text;
}

void RgbRows::Prepare(uint8_t* row, size_t width) const {
    SwapRedAndBlue({row, 3 * width});
    m_adjustment.Apply(row, width, PixelOrder::RedFirst);
    if (m_transform) m_transform->Apply({row, 3 * width});
}

Status PutPieces(int count, const std::function<std::vector<uint8_t>(int)>& make,
                 const std::function<Status(std::span<const uint8_t>)>& put) {
    constexpr int kPerThread = 32;
    // The processor count may be reported as 0, hence the lower bound. Eight processors give
    // batches of 256 pieces, which bounds the memory.
    const int most = std::max(1, static_cast<int>(std::thread::hardware_concurrency())) * kPerThread;
    std::vector<std::vector<uint8_t>> pieces(static_cast<size_t>(std::min(count, most)));
    for (int first = 0; first < count; first += most) {
        const int some = std::min(count - first, most);
        // Each call fills only its own slot, so the threads need no lock.
        ForEachOnThreads(some, [&](int i) { pieces[static_cast<size_t>(i)] = make(first + i); });
        for (int i = 0; i < some; ++i)
            if (const Status done = put(pieces[static_cast<size_t>(i)]); !done) return done;
    }
    return {};
}
