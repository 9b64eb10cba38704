#pragma once

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kits/dwf/w2d_objects.h"
#include "kits/dwf/w2d_source.h"
#include "platform/text.h"

/// How an object's numbers stand in the stream.
enum class W2dCoding : uint8_t {
    Plain,  // nothing of what follows
    Short,  // points as differences of 16 bits
    Long,   // the same with 32 bits
    Text,   // digits; points are absolute
};

/// Reads the operands of one object after another. W2dOutput has the same operations: a layout is written down once.
class W2dInput {
public:
    static constexpr bool kReads = true;

    /// Packed streams can hold gigabytes of nothing; what is larger than this is taken for damaged.
    static constexpr uint32_t kMostBytes = uint32_t{1} << 30, kMostPoints = uint32_t{1} << 26,
                              kLongestText = uint32_t{1} << 20;

    explicit W2dInput(W2dSource& source) : m_source(source) {}

    W2dCoding coding = W2dCoding::Plain;
    uint8_t variant = 0;  // what the object's code said
    int version = 600;
    W2dPoint current;
    /// Where an object ends that told its length; no data reaches beyond.
    uint64_t objectEnd = UINT64_MAX;
    /// The code page of 8-bit texts.
    int codePage = 1252;

    /// As many bytes as the type has.
    template <std::integral T>
    void Value(T& value) {
        if (coding == W2dCoding::Text) value = static_cast<T>(Integer());
        else value = static_cast<T>(Little(sizeof(T)));
    }
    /// 2 or 4 bytes, as points have.
    template <std::integral T>
    void Sized(T& value) {
        if (coding != W2dCoding::Short) Value(value);
        else if constexpr (std::is_signed_v<T>) value = static_cast<int16_t>(Little(2));
        else value = static_cast<T>(Little(2));
    }
    void Count(uint32_t& count);
    void Real(double& value);
    void Point(W2dPoint& point);
    void Points(std::vector<W2dPoint>& points, uint32_t count);
    void Colour(W2dRgba& colour);
    void Text(std::u16string& text);
    void Bytes(std::string& bytes, uint32_t count);
    /// Rows in parentheses.
    void Matrix(std::span<double> numbers, size_t columns);
    /// The number of one of these names, the first being `first`; an unknown one leaves the value, or gives `unknown`.
    template <class T>
    void Word(T& value, std::span<const std::string_view> names, int first = 0, int unknown = -1) {
        const int found = FindWord(names);
        if (found >= 0) value = static_cast<T>(found + first);
        else if (unknown >= 0) value = static_cast<T>(unknown);
    }
    /// Values in parentheses, each with its name, in any order: the body offers all that are known.
    template <class Body>
    void Options(Body&& body) {
        while (Found('(')) {
            const std::string name(Name());
            body([&name](std::string_view known, auto&& read) {
                if (known == name) read();
            });
            SkipObject();
        }
    }
    /// Between two numbers that belong together.
    void Comma() { (void)Found(','); }

    /// Takes the character when it comes next, after white space.
    bool Found(char character);
    /// The same without taking it.
    bool IsNext(char character) { return SkipSpace() == character; }
    /// The character that comes next; -1 at the end.
    int SkipSpace();
    /// The name of an object or option, up to 40 characters.
    std::string_view Name();
    /// That name as a number.
    void ValueOfName(uint32_t& value) const { value = static_cast<uint32_t>(ToInt(m_name)); }
    /// Everything up to the closing parenthesis, which is taken too.
    void SkipObject();

    W2dSource& Source() { return m_source; }
    /// False when an operand of the object isn't there.
    bool IsComplete() const { return m_complete; }
    void Miss() { m_complete = false; }
    /// Nothing behind this object can be understood.
    void Fail() { m_failed = true; }
    bool HasFailed() const { return m_failed; }
    void Begin(W2dCoding objectCoding, uint8_t objectVariant) {
        coding = objectCoding;
        variant = objectVariant;
        m_complete = true;
    }

private:
    uint32_t Little(size_t count);
    int32_t Integer();
    int FindWord(std::span<const std::string_view> names);

    W2dSource& m_source;
    std::string m_name;
    bool m_complete = true, m_failed = false;
};
