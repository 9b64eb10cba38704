// The hooks through which a program drives the plug-in. Texts end in a zero; they and the lengths beside them are the
// caller's.

#include <QApplication>
#include <memory>
#include <mutex>
#include <shared_mutex>

#include "companions/tallytrack/manager.h"
#include "companions/tallytrack/settings_dialog.h"
#include "platform/log_file.h"

#define HOOK extern "C" [[gnu::visibility("default")]]

namespace {

struct PlugIn {
    std::mutex mutex;
    std::shared_ptr<CTelloxSTManager> manager;  // null unless the application is started
    std::shared_mutex jobs;                     // shared by those that run

    std::shared_ptr<CTelloxSTManager> Manager() {
        const std::lock_guard lock(mutex);
        return manager;
    }
};

/// Never destroyed: a job may still wait for the service when the program ends.
PlugIn& Instance() {
    static PlugIn& plugIn = *new PlugIn;
    return plugIn;
}

}  // namespace

HOOK void DV_OnStartApplication(char*, int32_t, char*, int32_t, char* folder, int32_t) {
    const std::lock_guard lock(Instance().mutex);
    if (!Instance().manager) Instance().manager = std::make_shared<CTelloxSTManager>(folder);
}

HOOK void DV_OnPrintJob(char* record, int32_t) {
    const std::shared_lock running(Instance().jobs);
    const auto manager = Instance().Manager();
    if (!manager) return;
    try {
        manager->OnPrintJob(record);
    } catch (const std::exception& failure) {
        TraceLog("*** E: CTelloxSTManager OnPrintJob *** %s", failure.what());
    }
}

/// Waits for the jobs that are being billed.
HOOK void DV_OnCloseApplication() {
    std::shared_ptr<CTelloxSTManager> manager;
    {
        const std::lock_guard lock(Instance().mutex);
        manager.swap(Instance().manager);
    }
    const std::lock_guard ended(Instance().jobs);
    if (manager) manager->OnClose();
}

HOOK int32_t DV_OnChangeOptions(void* parent) {
    CTelloxSettingsDlg(Instance().Manager(), parent ? static_cast<QWidget*>(parent) : QApplication::activeWindow())
        .exec();
    return 1;
}
