// A status library whose printers are folders: each question is answered from the file of its name.
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

using Folder = std::filesystem::path;

namespace {

// The file is read again for each question, so a test can change an answer at any time. Without
// the file the result is 0 and the caller's buffer and length stay untouched. "refused" gives 5
// but still allocates, so that buffer has to be released as well.
int Answer(void* context, const char* question, char** buffer, int* length) {
    std::ifstream file(*static_cast<Folder*>(context) / question);
    if (!file) return 0;
    const std::string text(std::istreambuf_iterator<char>(file), {});
    *buffer = new char[text.size()];  // without a zero at the end
    std::memcpy(*buffer, text.data(), text.size());
    *length = static_cast<int>(text.size());
    return text == "refused" ? 5 : 1;
}

}  // namespace

extern "C" {

// Name and locale must match to the letter and the folder must exist; otherwise no context is
// written.
int createContext(const char* address, const char* printer, const char* locale, void*, void*, void*, void*,
                  void** context) {
    if (!std::filesystem::exists(address) || std::strcmp(printer, "HP PageWide XL 8000 Printer") != 0 ||
        std::strcmp(locale, "en-US") != 0)
        return 10060;
    *context = new Folder(address);
    return 1;
}
int deleteContext(void** context) {
    delete static_cast<Folder*>(*context);
    return 1;
}
// Pairs with the new[] in Answer. The caller's pointer keeps its old value, so it must not be
// released twice.
int deleteBuffer(char** buffer) {
    delete[] *buffer;
    return 1;
}
int wakePrinter(void*) { return 1; }
int getMediaStatus(void* context, char** buffer, int* length) { return Answer(context, "media", buffer, length); }
int getPrinterConfiguration(void* context, char** buffer, int* length) {
    return Answer(context, "configuration", buffer, length);
}
int getPrinterStatus(void* context, char** buffer, int* length) { return Answer(context, "status", buffer, length); }
int getJobAccountingInfo(void* context, int, char** buffer, int* length) {
    return Answer(context, "jobs", buffer, length);
}
// Removes the file named after the job; a missing one gives 0. The "jobs" file doesn't change with
// it.
int deletePrintJob(void* context, const char* job) {
    return std::filesystem::remove(*static_cast<Folder*>(context) / job) ? 1 : 0;
}

}  // extern "C"
