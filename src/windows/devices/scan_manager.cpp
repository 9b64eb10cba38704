/*
 * Runs one scanner plug-in at a time, for the whole program. StartScanner loads the library for
 * the requested kind, looks up its entries, initialises it and starts monitoring; scanned files
 * then reach the editor as posted messages. StopScanner stops the plug-in and releases it. A mutex
 * guards the active plug-in and the last error text, and exceptions from the plug-in's entries are
 * caught at each call.
 */
#include "core/strings.h"
#include "core/window_messages.h"
#include "windows/devices/scanning.h"
#include "platform/log_file.h"
#include "platform/module.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr int kTextBusy = 436, kTextNotAvailable = 437, kTextNotLoaded = 438, kTextInvalid = 439,
              kTextNotInitialised = 440, kTextNotMonitored = 441, kTextException = 442;

// The request's kind is the index here, so the order must match the scanner kinds. ROZ and FTP
// share a library and differ only in the name handed to it.
constexpr struct {
    const char *name, *file;
} kKinds[] = {{"OCE", "DVOCeScanDLL.dll"}, {"TWAIN", "DVTwainScanDLL.dll"}, {"ECOPY", "DVECopyScanDLL.dll"},
              {"ROZ", "imagepull.dll"},    {"FTP", "imagepull.dll"},        {"ROWE", "DVRoweScanDll.dll"}};

bool IsKnown(int kind) { return kind >= 0 && kind < static_cast<int>(std::size(kKinds)); }

Error Told(int text, const std::string& reason) { return Error{Format(LoadResString(text).c_str(), reason.c_str())}; }

/// Passes scanned files on, from the plug-in's thread.
class CScanCallBackHandler : public IRCLScanCallback {
public:
    explicit CScanCallBackHandler(const _tagScanRequest& request) {
        preview = request.preview;
        editor = request.editor;
    }
    virtual ~CScanCallBackHandler() = default;
    void OnScanFile(std::string scannerName, std::string path) override {
        // Copied first, because the path is moved into the message and would be empty when the log
        // needs it.
        const std::string scanned = path;
        if (!PostMessage(editor,
                         WindowMessage::With(WM_SCAN_FILEREADY, std::pair(std::move(scannerName), std::move(path)))))
            TraceLog("Scanned after its job was closed: %s", scanned.c_str());
    }
};

}  // namespace

/// The plug-in at work. Its entries may throw anything.
struct _tagScannerPlugin {
    explicit _tagScannerPlugin(const _tagScanRequest& request) : request(request), handler(request) {}
    // Covers a start that failed after initialising, where Stop is never called. The body runs
    // before the members are destroyed, so the library is still held.
    ~_tagScannerPlugin() { Uninit(); }

    Status Load(const std::string& folder) {
        const std::string path = IsKnown(request.kind) ? JoinPath({folder, kKinds[request.kind].file}) : std::string();
        // Looked up before loading, so that an absent library and one that won't load get
        // different texts. An unknown kind has an empty path.
        if (Module::Locate(path).empty()) return Error{LoadResString(kTextNotAvailable)};
        auto loaded = Module::Load(path);
        if (!loaded) {
            std::string text = LoadResString(kTextNotLoaded);
            // The resource text expects a number at "%d", but the reason is text, so it is put in
            // by hand and not by Format.
            if (const size_t code = text.find("%d"); code != std::string::npos)
                text.replace(code, 2, loaded.Failure().text);
            return Error{text};
        }
        const Module& found = *loaded.Value();
        init = found.Find<decltype(DVS_Init)>("DVS_Init");
        monitor = found.Find<decltype(DVS_MonitorScanner)>("DVS_MonitorScanner");
        stop = found.Find<decltype(DVS_StopMonitoring)>("DVS_StopMonitoring");
        lastError = found.Find<decltype(DVS_GetLastError)>("DVS_GetLastError");
        if (!init || !monitor || !stop || !lastError) return Error{LoadResString(kTextInvalid)};
        // Optional, hence not part of the check above. It is looked up after that check, so that
        // an incomplete plug-in leaves uninit null and is never called by the destructor.
        uninit = found.Find<decltype(DVS_UninitLib)>("DVS_UninitLib");
        module = std::move(loaded.Value());
        return {};
    }

    Status StartMonitoring() try {
        // 0 means failure for init and monitor alike; the plug-in's own reason is fetched before
        // any other entry is called.
        if (init() == 0) return Told(kTextNotInitialised, lastError());
        _tagScanCallbackInfo scan = request;
        scan.kindName = kKinds[request.kind].name;
        // A member and not a local, since files arrive through it after this method has returned.
        scan.callback = &handler;
        if (monitor(&scan) == 0) return Told(kTextNotMonitored, lastError());
        return {};
    } catch (...) {
        return Error{LoadResString(kTextException)};
    }

    bool Stop() {
        try {
            stop(&request.scannerName);
        } catch (...) {
            // Logged only: the plug-in must still be uninitialised.
            TraceLog("The scanner plug-in failed to stop: %s", module->Path().c_str());
        }
        return Uninit();
    }

    bool Uninit() try {
        // Cleared before the call, so the entry runs at most once: the destructor after Stop finds
        // null. The result is true only if the entry exists and returns something other than 0.
        const auto end = std::exchange(uninit, nullptr);
        return end && end() != 0;
    } catch (...) {
        return false;
    }

    const _tagScanRequest request;
    CScanCallBackHandler handler;
    std::unique_ptr<Module> module;
    decltype(&DVS_Init) init = nullptr;
    decltype(&DVS_MonitorScanner) monitor = nullptr;
    decltype(&DVS_StopMonitoring) stop = nullptr;
    decltype(&DVS_UninitLib) uninit = nullptr;
    decltype(&DVS_GetLastError) lastError = nullptr;
};

CScanManager::CScanManager() = default;
CScanManager::~CScanManager() = default;

CScanManager& CScanManager::GetInstance() {
    static CScanManager manager;
    return manager;
}

std::string CScanManager::GetErrorText() const {
    const std::lock_guard lock(m_mutex);
    // Copied under the lock, as another thread may replace the text.
    return m_error;
}

bool CScanManager::StartScanner(const std::string& pluginFolder, const _tagScanRequest& request) {
    const std::lock_guard lock(m_mutex);
    // A second start is refused and the running scanner isn't touched.
    if (m_active) {
        m_error = LoadResString(kTextBusy);
        return false;
    }
    auto plugin = std::make_unique<_tagScannerPlugin>(request);
    Status started = plugin->Load(pluginFolder);
    if (started) started = plugin->StartMonitoring();
    // Stored only once monitoring runs; after a failure the plug-in is destroyed on return and
    // m_active stays null.
    if (started) m_active = std::move(plugin);
    else m_error = started.Failure().text;
    return bool(started);
}

bool CScanManager::StopScanner(const std::string& scannerName) {
    const std::lock_guard lock(m_mutex);
    // Taken out first, which leaves m_active null and the manager free for a new start. The
    // plug-in is destroyed before the lock is released, so no start can overlap its end.
    const auto plugin = std::move(m_active);
    return plugin && plugin->request.scannerName == scannerName && plugin->Stop();
}
