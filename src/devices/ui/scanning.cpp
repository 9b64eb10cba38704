#include "devices/ui/scanning.h"

#include "app/core/operator.h"
#include "app/core/strings.h"

namespace {
constexpr int kTextNotAvailable = 437;
}

std::optional<_tagScanRequest> AskScanSettings(const ScanPreset*, QWidget*) {
    AskOperator(kBoxOk | kBoxWarning, "Scanning is not available.");
    return std::nullopt;
}

CScanManager& CScanManager::GetInstance() {
    static CScanManager manager;
    return manager;
}

bool CScanManager::StartScanner(const std::string&, const _tagScanRequest&) {
    m_error = LoadResString(kTextNotAvailable);
    return false;
}

bool CScanManager::StopScanner(const std::string&) { return false; }
