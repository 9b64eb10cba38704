#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

/// Base64 text (RFC 4648, one line) and back. Keeps the last result; one object for one thread.
class CRVBase64Coder {
public:
    void Encode(const char* text);
    void Encode(const void* bytes, size_t length);
    /// Blanks, line breaks and whatever else is no base64 character are skipped; missing "=" at the end don't matter.
    void Decode(const char* text);
    void Decode(const char* text, size_t length);

    /// Followed by a zero byte. Valid until the next call.
    const uint8_t* GetPlain() const { return reinterpret_cast<const uint8_t*>(m_plain.c_str()); }
    size_t GetPlainLength() const { return m_plain.size(); }
    const char* GetEncoded() const { return m_encoded.c_str(); }
    size_t GetEncodedLength() const { return m_encoded.size(); }

    /// Bell to carriage return, and the blank.
    static bool IsBadMimeChar(char c) { return (c >= 7 && c <= 13) || c == ' '; }

private:
    std::string m_plain;
    std::string m_encoded;
};
