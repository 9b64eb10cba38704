#pragma once

#include <map>
#include <memory>

#include "platform/files.h"

/// The objects of a PDF file, written one after another. A failed write is remembered and told by Finish.
class PdfObjects {
public:
    static Result<std::unique_ptr<PdfObjects>> Create(const std::string& path);

    /// An object whose text ends with its line; one with a number that was there takes the old one's place.
    void Put(int number, const std::string& text);
    /// `entries` are those of the stream's dictionary, each with the end of its line.
    void StartStream(int number, const std::string& entries);
    Status AddBytes(std::span<const uint8_t> bytes);
    void EndStream();

    /// Makes the file complete; more objects may follow, and then another Finish. Object 1 is the catalogue.
    Status Finish();
    Status Close();

private:
    PdfObjects() = default;
    void Write(const std::string& text) {
        (void)AddBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }

    std::unique_ptr<ReplacingFile> m_file;
    std::map<int, uint64_t> m_places;  // by object number
    uint64_t m_length = 0, m_start = 0;  // places of the present stream's length and bytes
    Status m_failure;
};

/// A text between its parentheses. Viewers know only ASCII and UTF-16.
std::string EscapePdfString(const std::string& text);
