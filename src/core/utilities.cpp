#include "core/utilities.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

std::string FormatLength(float length) {
    const bool whole = length == std::trunc(length) && std::abs(length) < 1e9f;
    return whole ? Format("%d", static_cast<int>(length)) : Format("%.2f", static_cast<double>(length));
}

}  // namespace

std::string GetJobStatusName(int status) {
    switch (status) {
        case 1: return "Printed";
        case 2: return "Error";
        case 3: return "Received";
        case -1: return "Hold";
        default: return "Pending";
    }
}

std::string GetAlignmentName(int alignment) {
    // String ids: top left, top, top right, left, center, right, bottom left, bottom, bottom right, title block.
    static constexpr std::array kNames{210, 215, 211, 217, 212, 218, 213, 216, 214, 219};
    return LoadResString(kNames[alignment >= 0 && alignment < static_cast<int>(kNames.size()) ? alignment : 0]);
}

std::string FormatSheetSizeName(float width, float height) { return FormatLength(width) + "x" + FormatLength(height); }

std::string FormatMetricSheetSizeName(const std::string& inches) {
    constexpr double kMillimetresPerInch = 25.4;
    return FormatSheetSizeName(static_cast<float>(GetSizeWidth(inches) * kMillimetresPerInch),
                               static_cast<float>(GetSizeHeight(inches) * kMillimetresPerInch));
}

bool IsJobFile(const std::string& path) {
    const std::string extension = GetFilePart(path, FilePart::Extension);
    return SameNoCase(extension, "pjt") || SameNoCase(extension, "job");
}

std::string LastSentJobPath() { return CSettingsManager().GetTempPath() + kLastSentJob; }

SendFileResult SendFileToPrinter(RawPrinter& printer, const std::string& path) {
    constexpr size_t kPieceSize = 65536;
    if (IsDirectory(path)) return SendFileResult::CannotOpen;
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) return SendFileResult::CannotOpen;
    std::vector<uint8_t> piece(kPieceSize);
    while (const size_t got = std::fread(piece.data(), 1, piece.size(), file.get())) {
        const int64_t taken = printer.Write(std::span(piece).first(got));
        if (taken < 0) return SendFileResult::WriteFailed;
        if (static_cast<size_t>(taken) < got) return SendFileResult::ShortWrite;
    }
    return std::ferror(file.get()) != 0 ? SendFileResult::ReadFailed : SendFileResult::Sent;
}
