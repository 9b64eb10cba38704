/*
 * Turns operands into stream bytes and appends them to `bytes`: as text when coding is Text, else
 * mostly as little-endian numbers whose width follows the type or the coding. Coding, variant and
 * version have to be set before operands go in. Binary points are differences from `current`, and
 * two private flags decide what separates text operands.
 */
#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kits/dwf/w2d_input.h"

/// Writes the operands of objects; the counterpart of W2dInput.
class W2dOutput {
public:
    // Lets if constexpr drop the reading branches, whose calls, such as IsNext, this class lacks.
    static constexpr bool kReads = false;

    W2dCoding coding = W2dCoding::Plain;
    uint8_t variant = 0;
    int version = 600;
    W2dPoint current;
    std::string bytes;

    template <std::integral T>
    void Value(const T& value) {
        if (coding == W2dCoding::Text) Number(value);
        else Little(static_cast<uint64_t>(value), sizeof(T));
    }
    template <std::integral T>
    void Sized(const T& value) {
        if (coding == W2dCoding::Short) Little(static_cast<uint64_t>(value), 2);
        else Value(value);
    }
    void Count(uint32_t count) {
        if (coding == W2dCoding::Text) return Number(count);
        if (count > 0 && count < 256) return Little(count, 1);
        Little(0, 1);
        // 300 becomes a 0 byte, then 44 in two bytes; 65791 is the most that fits.
        Little(count - 256, 2);
    }
    void Real(double value) { Number(value); }
    void Point(const W2dPoint& point) {
        if (coding == W2dCoding::Text) {
            Number(point.x), Comma(), Number(point.y);
            return;
        }
        const size_t size = coding == W2dCoding::Short ? 2 : 4;
        // Unsigned, since a signed subtraction could overflow. From 10 to 7 gives -3; Short keeps
        // the low two bytes, FD FF, so differences must fit 16 bits.
        Little(static_cast<uint32_t>(point.x) - static_cast<uint32_t>(current.x), size);
        Little(static_cast<uint32_t>(point.y) - static_cast<uint32_t>(current.y), size);
        current = point;
    }
    void Points(const std::vector<W2dPoint>& points, uint32_t) {
        for (const W2dPoint& point : points) Point(point);
    }
    void Colour(const W2dRgba& colour) {
        for (const uint8_t part : {colour.red, colour.green, colour.blue, colour.alpha}) {
            Value(part);
            Comma();
        }
        // Cancels the comma asked for after alpha, so that a blank comes next.
        m_joined = false;
    }
    void Text(const std::u16string& text);
    void Bytes(const std::string& data, uint32_t) { bytes += data; }
    void Matrix(std::span<const double> numbers, size_t columns) {
        bytes += " (";
        for (size_t i = 0; i < numbers.size(); ++i) {
            // No blank after a bracket: 1 to 4 in two columns give " ((1 2)(3 4))".
            if (i % columns == 0) bytes += '(', m_joined = true, m_separator = false;
            Real(numbers[i]);
            if (i % columns == columns - 1) bytes += ')';
        }
        bytes += ')';
    }
    template <class T>
    void Word(const T& value, std::span<const std::string_view> names, int first = 0, int = -1) {
        // 310 counted from 309 gives index 1; a number out of range takes the nearest name.
        const auto index =
            static_cast<size_t>(std::clamp(static_cast<int>(value) - first, 0, static_cast<int>(names.size()) - 1));
        Separate();
        bytes += names[index].substr(0, names[index].find('|'));
    }
    template <class Body>
    void Options(Body&& body) {
        body([this](std::string_view name, auto&& write) {
            (bytes += " (") += name;
            write();
            bytes += ')';
        });
    }
    // Writes nothing yet; the next text operand puts the comma in front of itself.
    void Comma() { m_joined = m_separator = true; }

    void Miss() {}
    void Fail() {}
    void Little(uint64_t value, size_t count) {
        for (size_t i = 0; i < count; ++i) bytes += static_cast<char>(value >> 8 * i);
    }

private:
    /// A blank before the next operand, or the comma that was asked for.
    void Separate() {
        if (!m_joined) bytes += ' ';
        else if (m_separator) bytes += ',';
        // A request serves one operand only.
        m_joined = m_separator = false;
    }
    template <class T>
    void Number(T value) {
        char digits[40];
        Separate();
        bytes.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
    }

    bool m_joined = false, m_separator = false;
};
