#pragma once

#include <cstdint>

// Fixed-point numbers with 13 fraction bits: 8192 stands for 1.0. Angles are in radians.

constexpr int kFixedBits = 13;
constexpr int32_t kFixedOne = 1 << kFixedBits;

int32_t FixedSin(int32_t angle);
int32_t FixedCos(int32_t angle);

/// 3 x 3, row by row. A point is one whose first column is (x, y, 1.0).
struct FixedMatrix {
    int32_t m[9] = {};
    bool operator==(const FixedMatrix&) const = default;
};

void InitMatrix(FixedMatrix& matrix, int32_t m00, int32_t m01, int32_t m02, int32_t m10, int32_t m11, int32_t m12,
                int32_t m20, int32_t m21, int32_t m22);
void InitIdentityMatrix(FixedMatrix& matrix);
void InitPointMatrix(FixedMatrix& point, int32_t x, int32_t y);
// These write the first column of the output only; the output may be the point itself.
void MultiplyMatrixPoint(const FixedMatrix& matrix, const FixedMatrix& point, FixedMatrix& out);
void RotateMatrix(const FixedMatrix& point, FixedMatrix& out, int32_t angle);
void ScaleMatrix(const FixedMatrix& point, FixedMatrix& out, int32_t scaleX, int32_t scaleY);
