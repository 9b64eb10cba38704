#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "kits/pdfpages/picture_scaling.h"

/// Pixels of a slice, up to before `right` and `bottom`.
struct SliceArea {
    int left, top, right, bottom;
};

/// A picture where it lies on a slice.
struct PlacedPicture {
    struct Run {
        int begin, end;
    };
    SliceArea area;  // the box around the picture, cut to the limits that PlacePicture was given
    int planes;
    std::vector<uint8_t> pixels;  // of the area, row by row, `planes` bytes each
    std::vector<Run> covered;     // for each row the picture's pixels, from the area's left; empty: the whole area

    bool IsEmpty() const { return area.left >= area.right || area.top >= area.bottom; }
    size_t Columns() const { return static_cast<size_t>(area.right - area.left); }
    size_t Lines() const { return static_cast<size_t>(area.bottom - area.top); }
    Run RunOf(int y) const {
        return covered.empty() ? Run{0, area.right - area.left} : covered[static_cast<size_t>(y)];
    }
    /// `x` and `y` count from the area's corner. An empty run may begin behind the last pixel of its row.
    const uint8_t* At(int x, int y) const {
        return pixels.data() +
               (static_cast<size_t>(y) * Columns() + static_cast<size_t>(x)) * static_cast<size_t>(planes);
    }
    uint8_t* At(int x, int y) { return const_cast<uint8_t*>(std::as_const(*this).At(x, y)); }
};

/// Scales, turns and slants the part of a picture that falls into `limits`; the library would scale the whole picture
/// for every slice. `matrix` places a square of one unit, whose origin is the left end of the picture's last row.
/// Null: the library has to draw this picture.
std::optional<PlacedPicture> PlacePicture(PictureRows rows, const PictureSamples& samples, const double* matrix,
                                          const SliceArea& limits, bool interpolate);
