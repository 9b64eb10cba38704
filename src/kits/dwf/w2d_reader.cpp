/*
 * Turns the bytes of a W2D stream into typed objects for a handler. After the header, one object
 * at a time is read until m_end holds a reason to stop. An object opens with a single byte, a name
 * in parentheses or a number in braces, which leads to a row of kW2dOpcodes; the row's object
 * index picks the type whose layout reads the operands. Deliver then hands the object to the
 * handler, adds it to the symbol being recorded, or keeps it as state for later objects.
 * Compressed blocks are unpacked by W2dSource beneath all this, so their objects take the same
 * path.
 */
#include "kits/dwf/w2d_reader.h"

#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "kits/dwf/w2d_layouts.h"
#include "kits/dwf/w2d_symbols.h"

namespace {

// Bounds the recursion from ReadObject through ReadNested and back, so that input can't use up the
// stack: 16 levels are read, a 17th counts as damage.
constexpr int kMostNested = 16;
constexpr int kFirstWithSymbols = 601;
constexpr uint16_t kZlibBlock = 0x0011, kLzBlock = 0x0010, kOldLzBlock = 0x0123, kHatchPattern = 0x0180;

class Reader {
public:
    // m_source has to stay declared before m_in, which is built on it.
    Reader(ByteStream stream, W2dHandler& handler) : m_source(std::move(stream)), m_in(m_source), m_handler(handler) {}

    W2dEnd Read() {
        if (!ReadHeader()) return W2dEnd::NoDrawing;
        while (!m_end) ReadObject();
        return *m_end;
    }

private:
    // A stream shorter than 12 bytes still gives 12 readable ones, all zero, so the version can be
    // checked before Ok().
    bool ReadHeader() {
        const auto* const head = reinterpret_cast<const char*>(m_source.Piece(12));
        const int version = W2dVersion({head, 12});
        if (!m_source.Ok() || version < 0) return false;
        m_in.version = version;
        m_handler.On(W2dHeader{version});
        return true;
    }

    void ReadObject() {
        if (m_handler.stop) return End(W2dEnd::Stopped);
        const int next = m_in.SkipSpace();
        if (next < 0) return End(W2dEnd::CutOff);
        const uint8_t code = m_source.Byte();
        if (code == '(') ReadNamed();
        else if (code == '{') ReadNumbered();
        else if (code == ')' && m_nested > 0) m_closed = true;
        else if (const W2dOpcode* const opcode = Codes()[code]) ReadOperands(*opcode);
        else End(W2dEnd::Damaged);
        // Failure is asked for before the end of the bytes, and End keeps the first reason, so a
        // nested call that already ended the reading isn't overruled here.
        if (m_in.HasFailed()) End(W2dEnd::Damaged);
        else if (!m_source.Ok()) End(W2dEnd::CutOff);
    }

    void ReadNamed() {
        const std::string name(m_in.Name());
        if (name == "EndOfDWF") return End(W2dEnd::Complete);
        if (name == "Macro") return ReadSymbol();
        if (name == "Overpost") {
            std::u16string word;  // the mode and two truths, which only labels on screens need
            for (int i = 0; i < 3; ++i) m_in.Text(word);
            ReadNested();
        } else {
            for (const W2dOpcode& opcode : kW2dOpcodes)
                if (opcode.form == W2dForm::Name && opcode.name == name) {
                    ReadOperands(opcode);
                    break;
                }
        }
        // Reached for known and unknown names alike, so a name without a row in the table is
        // passed over instead of ending the reading.
        m_in.SkipObject();
    }

    // The length counts from behind its own four bytes: the code, the operands and the closing
    // brace. With a length of 10 and start at 100, the code is at 100, seven bytes of operands
    // follow from 102, and the brace is at 109, which is start + length - 1. Without operands the
    // length is 3, hence the lower limit.
    void ReadNumbered() {
        m_in.Begin(W2dCoding::Long, 0);
        uint32_t length = 0;
        uint16_t code = 0;
        m_in.Value(length);
        const uint64_t start = m_source.Position();
        m_in.Value(code);
        // A length of zero with one of these codes opens a compressed block. No brace is looked
        // for here, because W2dSource takes the closing one away itself when the block ends.
        if (length == 0 && (code == kZlibBlock || code == kLzBlock || code == kOldLzBlock))
            return m_source.BeginBlock(code == kZlibBlock);
        if (length < 3) return End(W2dEnd::Damaged);
        for (const W2dOpcode& opcode : kW2dOpcodes)
            if (opcode.form == W2dForm::Number && opcode.code == code) {
                // The position of the closing brace, as a limit for layouts whose operands fill
                // the rest of the object. It is lifted again afterwards, since other objects have
                // no known end.
                m_in.objectEnd = start + length - 1;
                ReadOperands(opcode);
                m_in.objectEnd = UINT64_MAX;
                break;
            }
        const uint64_t end = start + length - 1;
        if (m_source.Position() > end) return End(m_source.Ok() ? W2dEnd::Damaged : W2dEnd::CutOff);
        // Passes over operands that the layout left unread, or the whole content when the code has
        // no row.
        m_source.Skip(end - m_source.Position());
        // Such patterns tell a length that lacks 3 bytes for every dash.
        for (int i = 0; code == kHatchPattern && i < 1024 && m_source.Ok() && m_source.Peek() != '}'; ++i)
            m_source.Skip(3);
        if (m_source.Byte() != '}') End(m_source.Ok() ? W2dEnd::Damaged : W2dEnd::CutOff);
    }

    /// Objects between parentheses; the closing one of the object around them follows.
    void ReadNested() {
        if (m_nested >= kMostNested) return End(W2dEnd::Damaged);
        if (!m_in.Found('(')) return;
        ++m_nested;
        for (m_closed = false; !m_end && !m_closed;) ReadObject();
        // The parenthesis closed this list alone; left set, it would end the list around it too.
        m_closed = false;
        --m_nested;
    }

    // While m_recording points to the local symbol, Deliver adds objects to it instead of calling
    // the handler. The outer pointer and fill state are put back afterwards, so symbols may nest,
    // and each starts unfilled.
    void ReadSymbol() {
        int32_t index = 0, scale = 0;
        m_in.Begin(W2dCoding::Text, 0);
        m_in.Value(index), m_in.Value(scale);
        W2dSymbol symbol;
        symbol.scale = scale;
        W2dSymbol* const outer = std::exchange(m_recording, &symbol);
        const bool filled = std::exchange(m_filled, false);
        ReadNested();
        m_filled = filled;
        m_recording = outer;
        // A symbol cut short by the end of the reading is dropped; a later one with the same index
        // replaces the earlier.
        if (!m_end) m_symbols[index] = std::move(symbol);
        m_in.SkipObject();
    }

    void ReadOperands(const W2dOpcode& opcode) {
        using ReadObjectOf = void (Reader::*)();
        // One reader for each type in W2dObjects, in the tuple's order, so that opcode.object
        // works as an index for both.
        static constexpr auto kReaders = []<size_t... I>(std::index_sequence<I...>) {
            return std::array<ReadObjectOf, sizeof...(I)>{&Reader::ReadOf<std::tuple_element_t<I, W2dObjects>>...};
        }(std::make_index_sequence<std::tuple_size_v<W2dObjects>>());
        m_in.Begin(opcode.coding, opcode.variant);
        (this->*kReaders[opcode.object])();
    }

    template <class Object>
    void ReadOf() {
        // Each object goes on from its last state: fonts and line styles tell only what changes.
        Object& object = std::get<Object>(m_objects);
        w2d::Fields(m_in, object);
        if (m_source.Ok() && m_in.IsComplete() && !m_in.HasFailed()) Deliver(object);
    }

    // Fill, code page, nodes and layers stop here, as the handler has no overload for them.
    // Markers are replaced by their symbol's drawing from version 601 on if one is recorded under
    // the current index; inside a symbol being recorded they stay markers.
    template <class Object>
    void Deliver(Object& object) {
        if constexpr (std::is_same_v<Object, W2dFill>) {
            m_filled = object.on;
        } else if constexpr (std::is_same_v<Object, W2dCodePage>) {
            m_in.codePage = object.number;
        } else if constexpr (std::is_same_v<Object, W2dNode> || std::is_same_v<Object, W2dNextNode> ||
                             std::is_same_v<Object, W2dLayer>) {
        } else {
            if constexpr (std::is_same_v<Object, W2dPolyline> || std::is_base_of_v<W2dEllipse, Object>)
                object.filled = m_filled;
            if constexpr (std::is_same_v<Object, W2dMarkers>)
                if (const auto symbol = m_symbols.find(std::get<W2dMarkerSymbol>(m_objects).symbol);
                    m_in.version >= kFirstWithSymbols && !m_recording && symbol != m_symbols.end())
                    return symbol->second.Draw(object.points, std::get<W2dMarkerSize>(m_objects).size, m_handler);
            if (m_recording) m_recording->Add(object);
            else m_handler.On(object);
        }
    }

    void End(W2dEnd end) {
        if (!m_end) m_end = end;
    }

    // Single-byte opcodes by their byte; null where there is none, which ReadObject takes as
    // damage.
    static const std::array<const W2dOpcode*, 256>& Codes() {
        static constexpr auto kCodes = [] {
            std::array<const W2dOpcode*, 256> codes{};
            for (const W2dOpcode& opcode : kW2dOpcodes)
                if (opcode.form == W2dForm::Byte) codes[opcode.code] = &opcode;
            return codes;
        }();
        return kCodes;
    }

    W2dSource m_source;
    W2dInput m_in;
    W2dHandler& m_handler;
    W2dObjects m_objects;
    bool m_filled = false;
    int m_nested = 0;
    bool m_closed = false;
    std::map<int32_t, W2dSymbol> m_symbols;
    // Points into a running ReadSymbol's stack frame, or is null when objects go to the handler.
    W2dSymbol* m_recording = nullptr;
    std::optional<W2dEnd> m_end;
};

}  // namespace

int W2dVersion(std::string_view head) {
    // Runs only after the size check below, so its index is in range. "(DWF V00.55)" has the
    // digits 0, 0, 5 and 5 and gives 55.
    const auto digit = [head](size_t at) { return head[at] >= '0' && head[at] <= '9' ? head[at] - '0' : -1000; };
    if (head.size() < 12 || !(head.starts_with("(W2D V") || head.starts_with("(DWF V")) || head[8] != '.' ||
        head[11] != ')')
        return -1;
    return std::max(-1, digit(6) * 1000 + digit(7) * 100 + digit(9) * 10 + digit(10));
}

std::string_view W2dEndText(W2dEnd end) {
    switch (end) {
        case W2dEnd::Complete: return "is complete";
        case W2dEnd::Stopped: return "was not read to its end";
        case W2dEnd::CutOff: return "ends too early";
        case W2dEnd::Damaged: return "is damaged";
        case W2dEnd::NoDrawing: break;
    }
    return "is no W2D drawing";
}

W2dEnd ReadW2d(ByteStream stream, W2dHandler& handler) { return Reader(std::move(stream), handler).Read(); }
