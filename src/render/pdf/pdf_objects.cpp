/*
 * Writes numbered objects one after another and notes where each starts, from which Finish makes
 * the cross-reference table and the trailer. Only one stream can be open at a time, because
 * m_length and m_start belong to the present one, and no other object may be put until EndStream.
 */
#include "render/pdf/pdf_objects.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr uint64_t kLastPlace = 9'999'999'999;  // ten digits

}  // namespace

Result<std::unique_ptr<PdfObjects>> PdfObjects::Create(const std::string& path) {
    auto file = ReplacingFile::Create(path);
    if (!file) return file.Failure();
    std::unique_ptr<PdfObjects> objects(new PdfObjects);
    objects->m_file = std::move(file.Value());
    objects->Write("%PDF-1.3\r%\r");
    return objects;
}

Status PdfObjects::AddBytes(std::span<const uint8_t> bytes) {
    // m_failure counts as true while all went well. After the first failure nothing more is
    // written and that failure stays.
    if (m_failure) m_failure = m_file->Write(bytes);
    return m_failure;
}

void PdfObjects::Put(int number, const std::string& text) {
    m_places[number] = m_file->Size();
    Write(Format("%d 0 obj\r", number) + text + "endobj\r");
}

void PdfObjects::StartStream(int number, const std::string& entries) {
    m_places[number] = m_file->Size();
    Write(Format("%d 0 obj\r<<\r", number) + entries);
    m_length = m_file->Size();
    // Holds the place for a length not known yet. EndStream writes over it with the same ten
    // columns, so no byte behind it moves.
    Write(Format("/Length %10d >>\rstream\n", 0));
    m_start = m_file->Size();
}

void PdfObjects::EndStream() {
    // Taken before the closing words are written, which don't belong to the length.
    const std::string length = Format("/Length %10llu", static_cast<unsigned long long>(m_file->Size() - m_start));
    if (m_failure)
        m_failure = m_file->WriteAt(m_length, {reinterpret_cast<const uint8_t*>(length.data()), length.size()});
    Write("\rendstream\rendobj\r");
}

Status PdfObjects::Finish() {
    const uint64_t table = m_file->Size();
    // The table runs without gaps up to the highest number: objects 1, 2 and 5 give size 6, with 3
    // and 4 marked as free. Each entry has exactly 20 bytes, as the format demands.
    const int size = m_places.empty() ? 1 : m_places.rbegin()->first + 1;
    std::string text = Format("xref\r0 %d\r0000000000 65535 f \r", size);
    for (int number = 1; number < size; ++number) {
        const auto place = m_places.find(number);
        text += place == m_places.end() ? "0000000000 65535 f \r"
                                        : Format("%010llu 00000 n \r", static_cast<unsigned long long>(place->second));
    }
    text += Format("trailer\r<</Size %d /Root 1 0 R >>\rstartxref\r%llu\r%%%%EOF\r\n", size,
                   static_cast<unsigned long long>(table));
    Write(text);
    if (m_failure && table > kLastPlace) m_failure = Error{"The PDF file becomes too large."};
    if (m_failure) m_failure = m_file->Publish();
    return m_failure;
}

Status PdfObjects::Close() { return m_failure ? m_file->Commit() : m_failure; }

std::string EscapePdfString(const std::string& text) {
    std::string bytes = text;
    // One character outside printable ASCII turns the whole text into UTF-16, high byte first,
    // behind its byte order mark.
    if (std::ranges::any_of(text, [](char c) { return c < ' ' || c > '~'; })) {
        bytes = "\xFE\xFF";
        for (const char16_t c : ToUtf16(text)) bytes += {static_cast<char>(c >> 8), static_cast<char>(c)};
    }
    std::string escaped;
    // Escapes bytes, not characters, since half of a UTF-16 unit can look like a parenthesis:
    // U+0128 ends in 0x28.
    for (const char c : bytes) {
        if (c == '\r') {  // would be read as a line feed
            escaped += "\\r";
            continue;
        }
        if (c == '\\' || c == '(' || c == ')') escaped += '\\';
        escaped += c;
    }
    return escaped;
}
