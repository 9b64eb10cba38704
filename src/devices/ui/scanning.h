#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/messages.h"

class DeviceContext;
class QWidget;
struct ScanPreset;

enum ScannerKind { kScannerOce = 0, kScannerTwain = 1, kScannerECopy = 2, kScannerRoz = 3, kScannerFtp = 4, kScannerRowe = 5 };

/// What a scanner plug-in is asked to do.
struct _tagScanRequest {
    std::string scannerName;  // or its address
    std::string description, userName, password;
    std::string folder;       // for the scanned files
    std::string filePattern;  // "SCAN####.tif"
    int startIndex = 1;
    int port = 8040;
    int kind = kScannerOce;
    bool forceSession = false;
    bool deleteAfterDownload = false;
    int bitsPerPixel = 1;     // 24: in colour
    WindowHandle editor;      // gets WM_SCAN_FILEREADY and WM_SCAN_PRINTFILES
    /// Draws a scanned file for the plug-in, on its thread; the context gets the picture.
    std::function<bool(const std::string& path, DeviceContext& context)> preview;
};

/// To a job editor: print these files on this device. Payload ScannedFiles.
inline constexpr int WM_SCAN_PRINTFILES = 39185;
struct ScannedFiles {
    std::vector<std::string> paths;
    std::string device;
};

/// Shows "Scan Settings", with what the command line asked for when there is something. Nothing when the operator
/// cancelled. It isn't available yet: he is told so.
std::optional<_tagScanRequest> AskScanSettings(const ScanPreset* preset, QWidget* owner);

/// The one host of scanner plug-ins, one scanner at a time. There are no plug-ins yet: nothing can be started. UI thread.
class CScanManager {
public:
    static CScanManager& GetInstance();
    /// False with the reason in GetErrorText.
    bool StartScanner(const std::string& pluginFolder, const _tagScanRequest& request);
    bool StopScanner(const std::string& scannerName);
    const std::string& GetErrorText() const { return m_error; }

private:
    std::string m_error;
};
