#include "core/tracking_clients.h"

#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/module.h"
#include "platform/notice.h"
#include "platform/paths.h"

CDVSTClientInterface::CDVSTClientInterface(std::string path, std::string applicationName, std::string version,
                                           std::string folder)
    : m_path(std::move(path)),
      m_applicationName(std::move(applicationName)),
      m_version(std::move(version)),
      m_folder(std::move(folder)) {}

CDVSTClientInterface::~CDVSTClientInterface() = default;

bool CDVSTClientInterface::LoadAndBind() {
    auto module = Module::Load(m_path);
    if (!module) {
        m_error = module.Failure().text;
        return false;
    }
    const Module& library = *module.Value();
    m_start = library.Find<void(char*, int32_t, char*, int32_t, char*, int32_t)>("DV_OnStartApplication");
    m_print = library.Find<void(char*, int32_t)>("DV_OnPrintJob");
    m_close = library.Find<void()>("DV_OnCloseApplication");
    m_options = library.Find<int32_t(void*)>("DV_OnChangeOptions");
    if (!m_start || !m_print || !m_close || !m_options) return false;
    m_module = std::move(module.Value());
    return true;
}

template <class Call>
int CDVSTClientInterface::Guarded(const char* hook, Call call) {
    {
        const std::lock_guard lock(m_mutex);
        if (!m_module) return 0;
        ++m_running;
    }
    int result = 0;
    try {
        result = call();
    } catch (...) {
        TraceLog("CCM:: Exception occured in %s of %s", hook, m_path.c_str());
    }
    const std::lock_guard lock(m_mutex);
    --m_running;
    return result;
}

int CDVSTClientInterface::StartApplication() {
    return Guarded("DV_OnStartApplication", [this] {
        std::string name = m_applicationName, version = m_version, folder = m_folder;
        m_start(name.data(), static_cast<int32_t>(name.size()), version.data(), static_cast<int32_t>(version.size()),
                folder.data(), static_cast<int32_t>(folder.size()));
        return 1;
    });
}

int CDVSTClientInterface::PrintJob(const std::string& text) {
    return Guarded("DV_OnPrintJob", [&] {
        std::string copy = text;
        m_print(copy.data(), static_cast<int32_t>(copy.size()));
        return 1;
    });
}

int CDVSTClientInterface::ChangeOptions() {
    return Guarded("DV_OnChangeOptions", [this] { return m_options(nullptr); });
}

bool CDVSTClientInterface::Unload() {
    std::unique_ptr<Module> module;
    {
        const std::lock_guard lock(m_mutex);
        module = std::move(m_module);
        if (module && m_running > 0) {
            TraceLog("%s still works and stays loaded", m_path.c_str());
            module->StayLoaded();
            return false;
        }
    }
    if (!module) return true;
    try {
        m_close();
    } catch (...) {
        TraceLog("CCM:: Exception occured in DV_OnCloseApplication of %s", m_path.c_str());
    }
    return true;
}

CControllerManager::CControllerManager(std::string folder, std::string applicationName, std::string version,
                                       std::string filesFolder)
    : m_folder(std::move(folder)),
      m_applicationName(std::move(applicationName)),
      m_version(std::move(version)),
      m_filesFolder(filesFolder.empty() ? m_folder : std::move(filesFolder)) {
    TraceLog("controller mgr started");
}

bool CControllerManager::LoadClients() {
    if (!IsDirectory(m_folder)) return false;
    std::vector<std::string> found;
    FindFiles(m_folder, "*.so", kFileNormal | kFileReadOnly | kFileArchive, found);
    TraceLog("total tracking clients: %zu found in folder %s", found.size(), m_folder.c_str());
    if (!found.empty() && m_filesFolder != m_folder) MadeClosedFolder(m_filesFolder);
    for (const std::string& path : found) {
        TraceLog("loading tracking client %s", path.c_str());
        auto client = std::make_shared<CDVSTClientInterface>(path, m_applicationName, m_version, m_filesFolder);
        if (client->LoadAndBind()) {
            client->StartApplication();
            const std::lock_guard lock(m_mutex);
            m_clients[path] = std::move(client);
        } else {
            Notice("The accounting plug-in " + path +
                   " can't be used: " + (client->LastError().empty() ? "it lacks a hook." : client->LastError()));
        }
    }
    return true;
}

std::map<std::string, std::shared_ptr<CDVSTClientInterface>> CControllerManager::Clients() const {
    const std::lock_guard lock(m_mutex);
    return m_clients;
}

bool CControllerManager::NotifyPrintJob(const std::string& text) {
    for (const auto& [path, client] : Clients()) {
        TraceLog("dispatching to tracking client %s", path.c_str());
        if (!client->PrintJob(text)) Notice(path + ": a job was not passed on to the accounting.");
    }
    return true;
}

bool CControllerManager::ChangeOptions() {
    const auto clients = Clients();
    if (clients.empty()) return false;
    clients.begin()->second->ChangeOptions();
    return true;
}

std::vector<std::string> CControllerManager::ListClients() const {
    std::vector<std::string> paths;
    for (const auto& [path, client] : Clients()) paths.push_back(path);
    return paths;
}

void CControllerManager::UnloadClients() {
    TraceLog("unloading tracking clients");
    for (const auto& [path, client] : Clients()) {
        TraceLog("unloading: %s", path.c_str());
        client->Unload();
    }
    const std::lock_guard lock(m_mutex);
    m_clients.clear();
}
