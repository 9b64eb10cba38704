#pragma once

#include <cstdint>
#include <ctime>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8 in memory. Old formats hold bytes of a code page; they pass this border and no other.

/// The code page of stored texts: 1252, in the Chinese edition 936. Set once at start, before any other thread.
void SetStoredCodePage(int codePage);
int StoredCodePage();

/// Stored bytes as UTF-8: what is valid UTF-8 is taken so, everything else by the stored code page. Never fails.
std::string FromStored(std::string_view bytes);
/// The bytes to store: the code page when the text fits and would be read back the same, else UTF-8.
std::string ToStored(std::string_view text);

/// A fixed field of a record, up to its first zero, as UTF-8.
std::string ReadField(std::span<const char> field);
/// Fills the whole field: the stored form cut at a character, then zeros; the last byte is always zero.
/// False when the text did not fit whole.
bool WriteField(std::span<char> field, std::string_view text);

/// Plot-file text by its Windows code page (1250-1258, 874, 932, 936, 949, 950, 437, 850, 852; 1051 = the plotters'
/// Roman-8, 1200 = UTF-16LE) as UTF-16.
/// Bytes without a character become U+FFFD.
std::u16string DecodeText(std::string_view bytes, int codePage);
/// The other way; false when a character does not exist in the code page ('?' stands in its place).
bool EncodeText(std::u16string_view text, int codePage, std::string& bytes);
std::u16string ToUtf16(std::string_view utf8);
std::string ToUtf8(std::u16string_view text);
bool IsValidUtf8(std::string_view bytes);

/// At most maxBytes of the text, never half a character.
std::string CutText(std::string_view text, size_t maxBytes);

/// Folded for comparisons without regard to case; knows more than ASCII.
std::string FoldCase(std::string_view text);
bool SameNoCase(std::string_view a, std::string_view b);
int CompareNoCase(std::string_view a, std::string_view b);

/// printf into a text; "%f" writes a point in every locale (the C library's number locale is "C", see application.h).
[[gnu::format(printf, 1, 2)]] std::string Format(const char* format, ...);
/// strftime codes in the "C" locale.
std::string FormatTime(const std::tm& time, const std::string& format);
std::tm LocalTime(std::time_t time);
std::tm LocalTimeNow();
/// Reads back exactly what FormatTime wrote with the same format; false for anything else, the output untouched.
bool ParseTime(const std::string& text, const std::string& format, std::tm& time);

/// The number at the start of the text (after blanks), 0 when there is none; a point is the only decimal mark.
double ToNumber(std::string_view text);
/// The same for whole numbers; saturates.
int ToInt(std::string_view text);
/// True when the text has at least one character and every one is a digit 0 to 9.
bool IsNumeric(std::string_view text);

std::string TrimBlanks(std::string_view text);
/// "&" first, then "<", ">", "'" and the double quote, each as its entity.
std::string EscapeXml(std::string_view text);
/// Cuts the text at every character of the delimiters; no piece is ever empty. An empty text answers 0 and leaves the
/// pieces as they were.
int SplitString(const std::string& text, const std::string& delimiters, std::vector<std::string>& pieces,
                bool skipEmpty = true);
