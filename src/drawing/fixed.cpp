/*
 * Sine, cosine and 3 x 3 matrix arithmetic on numbers with 13 fraction bits. Rotating and scaling
 * build a matrix and pass it to the one multiplication, which transforms a point's first column.
 */
#include "drawing/fixed.h"

#include <cmath>

int32_t FixedSin(int32_t angle) {
    // The cast cuts towards zero: the angle 4096 (0.5) gives 3927 from 3927.45.
    return static_cast<int32_t>(std::sin(static_cast<float>(angle) / 8192.0f) * 8192.0f);
}

int32_t FixedCos(int32_t angle) {
    return static_cast<int32_t>(std::cos(static_cast<float>(angle) / 8192.0f) * 8192.0f);
}

void InitMatrix(FixedMatrix& matrix, int32_t m00, int32_t m01, int32_t m02, int32_t m10, int32_t m11, int32_t m12,
                int32_t m20, int32_t m21, int32_t m22) {
    matrix = {{m00, m01, m02, m10, m11, m12, m20, m21, m22}};
}

void InitIdentityMatrix(FixedMatrix& matrix) { matrix = {{kFixedOne, 0, 0, 0, kFixedOne, 0, 0, 0, kFixedOne}}; }

void InitPointMatrix(FixedMatrix& point, int32_t x, int32_t y) { point = {{x, 0, 0, y, 0, 0, kFixedOne, 0, 0}}; }

void MultiplyMatrixPoint(const FixedMatrix& matrix, const FixedMatrix& point, FixedMatrix& out) {
    // Copied first, since the output may be the point itself.
    const int32_t x = point.m[0], y = point.m[3], w = point.m[6];
    const auto row = [&](int i) {
        // The products need 64 bits. Each is shifted down before the sum, so small fractions are
        // lost separately: 4096 * 1 twice gives 0, not 1.
        const int64_t sum = (int64_t{matrix.m[i]} * x >> kFixedBits) + (int64_t{matrix.m[i + 1]} * y >> kFixedBits) +
                            (int64_t{matrix.m[i + 2]} * w >> kFixedBits);
        return static_cast<int32_t>(sum);
    };
    const int32_t rows[] = {row(0), row(3), row(6)};
    out.m[0] = rows[0], out.m[3] = rows[1], out.m[6] = rows[2];
}

void RotateMatrix(const FixedMatrix& point, FixedMatrix& out, int32_t angle) {
    const int32_t sine = FixedSin(angle), cosine = FixedCos(angle);
    // Turning (8192, 0) by 4096 gives (7189, 3927).
    MultiplyMatrixPoint({{cosine, -sine, 0, sine, cosine, 0, 0, 0, kFixedOne}}, point, out);
}

void ScaleMatrix(const FixedMatrix& point, FixedMatrix& out, int32_t scaleX, int32_t scaleY) {
    MultiplyMatrixPoint({{scaleX, 0, 0, 0, scaleY, 0, 0, 0, kFixedOne}}, point, out);
}
