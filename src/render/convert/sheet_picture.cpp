/*
 * Makes the bitmaps that sheets are drawn on, turns them, and renders one-bit dots as greys.
 * TurnPicture and GreysOfDots take their new bitmaps from CreateDIB, so its limit on size and its
 * way out to a scratch file hold for them too. Bitmap and place of a part belong together: a
 * change to one needs the matching change to the other.
 */
#include "render/convert/sheet_picture.h"

#include <atomic>

#include "drawing/engine/age_sheet.h"
#include "drawing/engine/age_transforms.h"
#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/mdc.h"
#include "drawing/targets/mirror_bitmap.h"
#include "platform/parallel.h"
#include "platform/text.h"

Result<BitmapPtr> CreateDIB(int width, int height, int bitsPerPixel, BitmapPtr* spare) {
    // A few bytes of a file can announce a picture that would fill the disk.
    constexpr size_t kMaxBytes = AgeSheet::kMaxBytes;
    // Divided rather than multiplied, so that a huge height can't overflow the product. Sizes of
    // zero or less skip the test and are left to DeviceBitmap::Create.
    if (width > 0 && height > 0 && BitmapRowBytes(width, bitsPerPixel, true) > kMaxBytes / static_cast<size_t>(height))
        return Error{Format("a picture of %d x %d pixels is too large.", width, height)};
    // The caller's pointer is empty from here on, whether the spare fits or not. Thus a count of 1
    // below means that nobody else holds the bitmap.
    BitmapPtr old = spare ? std::exchange(*spare, nullptr) : nullptr;
    // One-bit pictures are returned below without being filled, so a spare would show its old
    // dots.
    if (old && (old.use_count() != 1 || old->Width() != width || old->Height() != height ||
                old->BitsPerPixel() != bitsPerPixel || bitsPerPixel == 1))
        old.reset();
    auto made = old ? Result<BitmapPtr>(std::move(old))
                    : DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = bitsPerPixel});
    if (!made)
        made = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = bitsPerPixel,
                                     .place = DeviceBitmap::Place::ScratchFile});
    if (!made || bitsPerPixel == 1) return made;
    // On all processors: the system takes its time to hand out memory that is written first.
    constexpr size_t kPiece = 4 << 20;
    const std::span bytes(made.Value()->Bits(), made.Value()->ByteCount());
    // Rounded up: 10 MiB make 3 pieces, the last of 2 MiB.
    ForEachOnThreads(static_cast<int>((bytes.size() - 1) / kPiece) + 1, [&](int piece) {
        const auto rest = bytes.subspan(static_cast<size_t>(piece) * kPiece);
        std::ranges::fill(rest.first(std::min(rest.size(), kPiece)), uint8_t{0xFF});
    });
    return made;
}

Status TurnPicture(PicturePart& part, const PictureTurn& turn, IntSize whole) {
    if (!turn.mirrored && turn.quarters == 0) return {};
    const int depth = part.bitmap->BitsPerPixel();
    if (turn.mirrored && depth == 1) MirrorBitsHorizontally(DescribeBitmap(*part.bitmap));
    else if (turn.mirrored)
        MirrorBitmapRows(part.bitmap->Bits(), part.bitmap->Width(), part.bitmap->Height(), depth, true);
    // Mirrored first, turned second: for a single quarter the other order would give a different
    // picture.
    if (turn.quarters != 0) {
        const int width = part.bitmap->Width(), height = part.bitmap->Height();
        auto turned = turn.SwapsSides() ? CreateDIB(height, width, depth) : CreateDIB(width, height, depth);
        if (!turned) return turned.Failure();
        DeviceContext from, to;
        from.SelectBitmap(part.bitmap);
        to.SelectBitmap(turned.Value());
        if (!CMirrorDIBitmap::Rotate(to, from, turn.quarters * 90)) return Error{"it can't be turned."};
        part.bitmap = turned.Value();
    }
    part.place = turn.Apply(part.place, whole);
    return {};
}

Result<PicturePart> GreysOfDots(const BitmapPtr& dots, const PictureOrder& order) {
    const IntRect& part = order.part;
    auto greys = CreateDIB(part.Width(), part.Height(), order.bitsPerPixel);
    if (!greys) return greys.Failure();
    constexpr int kRowsAtOnce = 64;
    std::atomic<bool> done = true;
    ForEachOnThreads((part.Height() + kRowsAtOnce - 1) / kRowsAtOnce, [&](int strip) {
        const int top = strip * kRowsAtOnce;
        DeviceContext from, to;
        from.SelectBitmap(dots);
        // Strips have no row in common, so the threads can write into one bitmap without a lock.
        to.SelectBitmap(DeviceBitmap::Rows(greys.Value(), top, std::min(kRowsAtOnce, part.Height() - top)));
        to.SetStretchBltMode(StretchMode::Halftone);
        // The dots are stretched over the whole picture and the strip shows its window of it, so
        // strips join without seams. With part.top 100, strip 2 begins at 128 and the picture at
        // -228.
        if (!to.StretchBlt(-part.left, -part.top - top, order.whole.cx, order.whole.cy, &from, 0, 0, dots->Width(),
                           dots->Height(), kSrcCopy))
            done = false;
    });
    if (!done) return Error{"its dots can't be drawn in greys."};
    return PicturePart{greys.Value(), part};
}
