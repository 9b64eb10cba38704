#pragma once

#include <cstdint>
#include <span>
#include <string>

/// 1 "Printed", 2 "Error", 3 "Received", -1 "Hold", anything else "Pending".
std::string GetJobStatusName(int status);
/// The name of an image alignment in the language of the user interface; unknown codes are "Top Left".
std::string GetAlignmentName(int alignment);

/// "30x42", "8.50x11".
std::string FormatSheetSizeName(float width, float height);
/// A size text in inches as a name in millimetres.
std::string FormatMetricSheetSizeName(const std::string& inches);

/// The extension is "pjt" or "job".
bool IsJobFile(const std::string& path);

/// The last job that was sent lies under this name in the temporary folder. The next one takes its place.
constexpr char kLastSentJob[] = "~tmp20dv.pjt";
std::string LastSentJobPath();

/// An open raw connection to a printer.
class RawPrinter {
public:
    virtual ~RawPrinter() = default;
    /// How many bytes the printer took, -1 for a failure.
    virtual int64_t Write(std::span<const uint8_t> bytes) = 0;
};
enum class SendFileResult { Sent = 0, CannotOpen = 3, ReadFailed = 4, WriteFailed = 5, ShortWrite = 6 };
/// Sends the file unchanged.
SendFileResult SendFileToPrinter(RawPrinter& printer, const std::string& path);
