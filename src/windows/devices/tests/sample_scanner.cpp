// A scanner whose paper is made of files: it "scans" those that the description names, separated by "|".
#include <atomic>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "core/name_patterns.h"
#include "devices/scanner_plugin.h"
#include "platform/paths.h"
#include "platform/text.h"

#define EXPORTED extern "C" [[gnu::visibility("default")]]

namespace {

std::jthread scanner;
std::atomic<bool> running = false;
std::string lastError = "Scan API not Initialized";

void Scan(const _tagScanCallbackInfo& scan) {
    std::vector<std::string> sheets;
    SplitString(scan.description, "|", sheets);
    int number = scan.startIndex;
    for (const std::string& sheet : sheets) {
        const std::string path = JoinPath({scan.folder, ExpandHashCounter(scan.filePattern, number++)});
        std::error_code jam;
        if (!std::filesystem::copy_file(sheet, path, jam)) return;
        scan.callback->OnScanFile(scan.scannerName, path);
    }
}

}  // namespace

EXPORTED int DVS_Init() { return !running.exchange(true); }

EXPORTED int DVS_MonitorScanner(const _tagScanCallbackInfo* scan) {
    if (scan->scannerName == "on fire") throw std::runtime_error("fire");
    lastError = "no " + scan->kindName + " scanner at " + scan->scannerName;
    if (scan->scannerName == "nobody") return 0;
    scanner = std::jthread([copy = *scan] { Scan(copy); });
    return 1;
}

EXPORTED int DVS_StopMonitoring(const std::string*) {
    scanner = {};
    return 1;
}

EXPORTED int DVS_UninitLib() {
    scanner = {};
    return running.exchange(false);
}

#ifndef WITHOUT_LAST_ERROR
EXPORTED std::string DVS_GetLastError() { return lastError; }
#endif
