#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/messages.h"

class DeviceContext;

// What a scanner plug-in is and gets. It watches its scanner on threads of its own. Its entries are called on a thread
// that is not the UI thread; for windows of its own there is CallOnUi. An exception ends the scan and is told.

/// To a job editor, posted by the plug-in: print these files on this device. Payload ScannedFiles.
inline constexpr int WM_SCAN_PRINTFILES = 39185;
struct ScannedFiles {
    std::vector<std::string> paths;
    std::string device;
};
/// To a job editor, posted by the plug-in: the operator ended the scan in a window of the plug-in.
inline constexpr int WM_SCAN_CANCELLED = 1075;

/// Where scanned files are reported to. It ends with DVS_UninitLib.
class IRCLScanCallback {
public:
    /// Once for each file, when it is whole. From any thread.
    virtual void OnScanFile(std::string scannerName, std::string path) = 0;

    /// Gives the context the picture of a scanned file; false when it has none. From any thread; may be missing.
    std::function<bool(const std::string& path, DeviceContext& context)> preview;
    WindowHandle editor;

protected:
    ~IRCLScanCallback() = default;
};

/// The scan as it was asked for.
struct _tagScanCallbackInfo {
    std::string scannerName;  // or its address; names the scan
    std::string description, userName, password;
    std::string kindName;     // "OCE", "TWAIN", "ECOPY", "ROZ", "FTP", "ROWE"
    std::string folder;       // for the scanned files
    std::string filePattern;  // "SCAN####.tif": the files' numbers stand for the "#"
    int startIndex = 1;
    int port = 8040;
    bool forceSession = false;
    bool deleteAfterDownload = false;  // files that lie on the scanner's controller
    int bitsPerPixel = 1;              // 24: in colour
    IRCLScanCallback* callback = nullptr;
};

// The entries. All but the last return 0 for a failure. DVS_UninitLib may be missing.
extern "C" {
int DVS_Init();
/// The plug-in copies the record during the call.
int DVS_MonitorScanner(const _tagScanCallbackInfo* scan);
int DVS_StopMonitoring(const std::string* scannerName);
/// Nothing is reported any more when it returns.
int DVS_UninitLib();
/// Why the last call failed.
std::string DVS_GetLastError();
}
