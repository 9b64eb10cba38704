/*
 * Builds a database in memory as a string of pages of 4096 bytes. AddTable gives a table a page
 * for its definition and as many for its rows as they need, and notes it in the catalogue. Bytes
 * then writes the catalogue, which is itself a table, and after it the page of usage maps, because
 * the catalogue adds maps too. Call it once, after the last AddTable.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "platform/database.h"
#include "platform/text.h"

/// Makes databases as the printing system's controller keeps them (Jet 4, ".mdb"), of any size.
class MdbFileMaker {
public:
    enum Type : uint8_t { kInteger = 4, kDate = 8, kText = 10 };
    struct Column {
        const char* name;
        Type type;
    };
    using Row = std::vector<DbValue>;

    MdbFileMaker() {
        m_pages.resize(3 * kPage);  // the file's own page, the usage maps, the catalogue
        // The length is given because the text has zeros in it: 4 bytes, 15 letters and blanks,
        // and 2 more.
        std::memcpy(m_pages.data(), "\0\1\0\0Standard Jet DB\0\1", 21);
        std::memcpy(&m_pages[0x3C], "\x9F\x46\xFB\x8A\xBC\x4E",
                    6);  // code page 1252 and "not encrypted", as they are masked
    }
    void AddTable(const char* name, const std::vector<Column>& columns, const std::vector<Row>& rows) {
        const size_t definition = AddPage();
        FillTable(definition, columns, rows);
        // The page of the definition serves as the table's number in the catalogue; the last
        // column stays null.
        m_catalogue.push_back({static_cast<int>(definition), 1, 0, name, DbValue()});
    }
    std::string Bytes() {
        FillTable(2, {{"Id", kInteger}, {"Type", kInteger}, {"Flags", kInteger}, {"Name", kText}, {"LvProp", kText}},
                  m_catalogue);
        std::string maps(kPage, '\0');
        // A table has two maps of 69 bytes, and each takes 2 more for its place in the list. So
        // the page holds 57 maps, enough for 28 tables with the catalogue.
        FillDataPage(maps.data(), 0, m_maps);
        m_pages.replace(kPage, kPage, maps);
        return m_pages;
    }

private:
    static constexpr size_t kPage = 4096;

    // The type of the value decides how many bytes are written, so the casts in the calls are part
    // of the format. memcpy lets a number lie at an odd place.
    template <class Value>
    static void Put(char* at, Value value) { std::memcpy(at, &value, sizeof value); }
    template <class Value>
    static void Append(std::string& text, Value value) {
        text.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    static std::string Utf16(const std::string& text) {
        const std::u16string wide = ToUtf16(text);
        return {reinterpret_cast<const char*>(wide.data()), 2 * wide.size()};
    }
    // Growing may move the whole string. Keep page numbers across this call, not pointers into
    // m_pages.
    size_t AddPage() {
        m_pages.resize(m_pages.size() + kPage);
        return m_pages.size() / kPage - 1;
    }

    void FillTable(size_t definition, const std::vector<Column>& columns, const std::vector<Row>& rows) {
        std::string head("\x02\x01\0\0\0\0\0\0", 8), names;
        head.resize(63);
        uint16_t texts = 0, fixed = 0;
        for (uint16_t i = 0; i < columns.size(); ++i) {
            const auto [name, type] = columns[i];
            char column[25] = {static_cast<char>(type)};
            // Texts are counted among themselves, while the others get a fixed place in the row:
            // an integer, a date and an integer lie at 0, 4 and 12.
            Put(column + 5, i), Put(column + 7, texts), Put(column + 9, i), Put(column + 21, fixed);
            Put(column + 15, static_cast<uint8_t>(type == kText ? 2 : 3));
            // A text may take 510 bytes, which is 255 characters of two bytes.
            Put(column + 23, static_cast<uint16_t>(type == kText ? 510 : type == kDate ? 8 : 4));
            head.append(column, sizeof column);
            if (type == kText) ++texts;
            else fixed = static_cast<uint16_t>(fixed + (type == kDate ? 8 : 4));
            const std::string wide = Utf16(name);
            // The names follow after all the columns, each behind its length in bytes, not
            // characters.
            Append(names, static_cast<uint16_t>(wide.size()));
            names += wide;
        }
        head += names + "\xFF\xFF";
        // The length is known only now that the names and the end mark are in.
        Put(head.data() + 8, static_cast<uint32_t>(head.size())),
            Put(head.data() + 16, static_cast<uint32_t>(rows.size()));
        head[40] = definition == 2 ? 'S' : 'N';
        Put(head.data() + 41, static_cast<uint16_t>(columns.size())), Put(head.data() + 43, texts);
        Put(head.data() + 45, static_cast<uint16_t>(columns.size()));

        std::vector<size_t> pages;
        std::vector<std::string> waiting;
        size_t size = 0;
        const auto flush = [&] {
            pages.push_back(AddPage());
            FillDataPage(&m_pages[pages.back() * kPage], definition, waiting);
            waiting.clear(), size = 0;
        };
        for (const Row& row : rows) {
            std::string bytes = RowBytes(columns, row);
            // Each row needs 2 bytes more for its place in the list, and the 16 leave room for the
            // page's head of 14. A single row must keep to 4080 bytes with its place.
            if (size + bytes.size() + 2 > kPage - 16) flush();
            size += bytes.size() + 2;
            waiting.push_back(std::move(bytes));
        }
        if (!waiting.empty()) flush();
        // The page of the maps, 1, stands above the lowest byte, which holds the row there: the
        // third map gives 0x102.
        Put(head.data() + 55, static_cast<uint32_t>(1 << 8 | m_maps.size()));
        m_maps.push_back(UsageMap(pages));
        Put(head.data() + 59, static_cast<uint32_t>(1 << 8 | m_maps.size()));
        m_maps.push_back(UsageMap({}));
        // Copied last, since flush and UsageMap add pages. The definition must fit into one page.
        std::memcpy(&m_pages[definition * kPage], head.data(), head.size());
    }

    /// Numbers of pages as bits: in the row itself, or on pages of their own.
    std::string UsageMap(const std::vector<size_t>& pages) {
        // One byte for the kind, 4 for the first page and 64 for 512 bits.
        std::string map(69, '\0');
        if (pages.empty()) return map;
        // Pages are added in rising order, so the first and the last give the span. With pages 10
        // and 19 the map starts at 10, and 19 sets bit 1 of the second byte.
        if (pages.back() - pages.front() < 512) {
            Put(&map[1], static_cast<uint32_t>(pages.front()));
            for (const size_t page : pages)
                map[5 + (page - pages.front()) / 8] |= static_cast<char>(1 << (page - pages.front()) % 8);
            return map;
        }
        // A page of bits covers 4092 * 8 = 32736 pages, and the row has room for the numbers of 17
        // such pages.
        constexpr size_t kBits = (kPage - 4) * 8;
        map[0] = 1;
        for (const size_t page : pages) {
            uint32_t bits = 0;
            std::memcpy(&bits, &map[1 + 4 * (page / kBits)], 4);
            // Zero can stand for "none yet", because page 0 is the file's own.
            if (bits == 0) {
                bits = static_cast<uint32_t>(AddPage());
                m_pages[bits * kPage] = 5, m_pages[bits * kPage + 1] = 1;
                Put(&map[1 + 4 * (page / kBits)], bits);
            }
            // As 32736 divides by 8, the bit can be taken from the full number: page 32740 is bit
            // 4 in the first byte of the second page of bits.
            m_pages[bits * kPage + 4 + page % kBits / 8] |= static_cast<char>(1 << page % 8);
        }
        return map;
    }

    static std::string RowBytes(const std::vector<Column>& columns, const Row& row) {
        std::string bytes, texts, mask((columns.size() + 7) / 8, '\0');
        std::vector<std::string> values;
        Append(bytes, static_cast<uint16_t>(columns.size()));
        for (size_t i = 0; i < columns.size(); ++i) {
            // A set bit means that there is a value. A null number still fills its place, so that
            // those behind it don't move.
            if (!row[i].IsNull()) mask[i / 8] |= static_cast<char>(1 << i % 8);
            if (columns[i].type == kInteger) Append(bytes, row[i].ToInt());
            else if (columns[i].type == kDate) Append(bytes, row[i].ToDouble());
            else values.push_back(Utf16(row[i].ToText()));
        }
        if (!values.empty()) {
            std::string offsets;  // last one first
            for (const std::string& value : values) {
                std::string offset;
                // After an integer, the texts "ab" and "c" begin at 6 and 10 and end at 12; stored
                // are 12, 10, 6 and the count 2.
                Append(offset, static_cast<uint16_t>(bytes.size()));
                offsets.insert(0, offset);
                bytes += value;
            }
            Append(bytes, static_cast<uint16_t>(bytes.size()));
            bytes += offsets;
            Append(bytes, static_cast<uint16_t>(values.size()));
        }
        return bytes + mask;
    }

    /// Rows lie from the end of the page upwards.
    static void FillDataPage(char* page, size_t definition, const std::vector<std::string>& rows) {
        page[0] = 1, page[1] = 1;
        Put(page + 4, static_cast<uint32_t>(definition));
        Put(page + 12, static_cast<uint16_t>(rows.size()));
        size_t end = kPage;
        for (size_t i = 0; i < rows.size(); ++i) {
            // Rows of 100 and 50 bytes begin at 3996 and 3946. What is left between them and the
            // list, here 3928 bytes, goes into the head at the end.
            end -= rows[i].size();
            std::memcpy(page + end, rows[i].data(), rows[i].size());
            Put(page + 14 + 2 * i, static_cast<uint16_t>(end));
        }
        Put(page + 2, static_cast<uint16_t>(end - 14 - 2 * rows.size()));
    }

    std::string m_pages;
    // A map's index here is its row on page 1, and definitions refer to it, so the order must
    // stay.
    std::vector<std::string> m_maps;
    std::vector<Row> m_catalogue;
};
