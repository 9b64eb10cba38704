#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "devices/scanner_plugin.h"

class QWidget;
struct ApplicationServices;

enum ScannerKind {
    kScannerOce = 0,
    kScannerTwain = 1,
    kScannerECopy = 2,
    kScannerRoz = 3,
    kScannerFtp = 4,
    kScannerRowe = 5
};

/// A scan as the operator set it up, and who gets the files.
struct _tagScanRequest : _tagScanCallbackInfo {
    int kind = kScannerOce;
    WindowHandle editor;  // gets WM_SCAN_FILEREADY and what the plug-in posts
    decltype(IRCLScanCallback::preview) preview;
};

/// Shows "Scan Settings", with what the command line asked for when there is something. Nothing when the operator
/// cancelled.
std::optional<_tagScanRequest> AskScanSettings(ApplicationServices& services, QWidget* owner);

struct _tagScannerPlugin;

/// The one host of scanner plug-ins, one scan at a time. A plug-in may take its time to find its scanner, so neither
/// call is for the UI thread.
class CScanManager {
public:
    static CScanManager& GetInstance();
    CScanManager();
    ~CScanManager();
    /// False with the reason in GetErrorText. Without a folder the plug-ins lie beside the program.
    bool StartScanner(const std::string& pluginFolder, const _tagScanRequest& request);
    /// Ends the scan, whatever its name; false when it had another one or the plug-in had trouble.
    bool StopScanner(const std::string& scannerName);
    std::string GetErrorText() const;

private:
    mutable std::mutex m_mutex;
    std::unique_ptr<_tagScannerPlugin> m_active;
    std::string m_error;
};
