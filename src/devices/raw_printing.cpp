#include "devices/raw_printing.h"

#include <algorithm>

#include "core/operator.h"
#include "core/utilities.h"
#include "platform/log_file.h"
#include "platform/text.h"

namespace {

class SpooledPrinter : public RawPrinter {
public:
    explicit SpooledPrinter(SpoolDocument& document) : m_document(document) {}
    int64_t Write(std::span<const uint8_t> bytes) override {
        status = m_document.Write(bytes);
        return status ? static_cast<int64_t>(bytes.size()) : -1;
    }
    Status status;

private:
    SpoolDocument& m_document;
};

}  // namespace

std::optional<std::string> ChoosePrinter(Spooler& spooler) {
    PicturePtr picture = spooler.Printers();
    if (picture->printers.empty()) picture = spooler.Refresh();
    std::vector<std::string> names;
    for (const PrinterQueue& printer : picture->printers) names.push_back(printer.name);
    if (names.empty()) return "";
    const auto first = std::ranges::find(names, picture->defaultPrinter);
    const auto chosen = AskChoice("Printer", names, first == names.end() ? 0 : static_cast<int>(first - names.begin()));
    if (!chosen) return std::nullopt;
    return names.at(static_cast<size_t>(*chosen));
}

int SendFileToPrinterRaw(const std::string& printerName, const std::string& documentName, const std::string& path,
                         std::string& errorText, Spooler& spooler) {
    const std::optional<std::string> printer = printerName.empty() ? ChoosePrinter(spooler) : printerName;
    if (!printer) return 0;
    if (printer->empty()) return -1;

    SpoolDocument document(spooler);
    const auto failed = [&](int code, const char* text, const Status& status) {
        errorText = Format(text, document.ErrorCode()) + "\n" + status.Failure().text;
        TraceLog("%s: %s", printer->c_str(), errorText.c_str());
        return code;
    };
    if (const Status done = document.Open(*printer); !done) return failed(9, "Failed to Open Printer-(%d)", done);
    if (const Status done = document.Start(documentName); !done)
        return failed(1, "Failed to Start Print Document-(%d)", done);
    if (const Status done = document.StartData(); !done) return failed(2, "Failed to Start Print Page-(%d)", done);
    SpooledPrinter connection(document);
    const SendFileResult sent = SendFileToPrinter(connection, path);
    if (sent == SendFileResult::CannotOpen || sent == SendFileResult::ReadFailed) {
        errorText = path + ": the file can't be read";
        return static_cast<int>(sent);
    }
    constexpr char kNotSent[] = "Failed to Dispatch job to Printer Error Message (Failed to connect to Printer -%d)";
    if (sent != SendFileResult::Sent) return failed(static_cast<int>(sent), kNotSent, connection.status);
    if (const Status done = document.End(); !done) return failed(8, kNotSent, done);
    return 0;
}
