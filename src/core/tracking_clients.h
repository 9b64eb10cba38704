#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class Module;

/// One tracking plug-in. Its hooks get writable copies of texts in UTF-8, each with its length; they are the caller's
/// and end with the call.
class CDVSTClientInterface {
public:
    CDVSTClientInterface(std::string path, std::string applicationName, std::string version, std::string folder);
    virtual ~CDVSTClientInterface();

    /// Loads the library; false also when it lacks one of the four hooks.
    bool LoadAndBind();
    // Each answers 0 when the plug-in isn't bound or its hook failed.
    int StartApplication();
    int PrintJob(const std::string& text);
    int ChangeOptions();
    /// Tells the plug-in that the application closes and unloads it. While one of its hooks runs neither is done: it
    /// then stays loaded to the end of the program, and this answers false. No hook is called afterwards.
    bool Unload();

    /// Empty when the library was loaded.
    const std::string& LastError() const { return m_error; }

private:
    template <class Call>
    int Guarded(const char* hook, Call call);

    const std::string m_path, m_applicationName, m_version, m_folder;
    std::string m_error;
    std::mutex m_mutex;
    int m_running = 0;                 // hooks
    std::unique_ptr<Module> m_module;  // null: no hook may be called
    void (*m_start)(char*, int32_t, char*, int32_t, char*, int32_t) = nullptr;
    void (*m_print)(char*, int32_t) = nullptr;
    void (*m_close)() = nullptr;
    int32_t (*m_options)(void*) = nullptr;
};

/// The tracking plug-ins of one folder; they keep their files there or in another one. They are loaded and unloaded on
/// the UI thread; jobs are passed on from any thread.
class CControllerManager {
public:
    CControllerManager(std::string folder, std::string applicationName, std::string version,
                       std::string filesFolder = {});
    virtual ~CControllerManager() = default;

    /// False when there is no such folder.
    bool LoadClients();
    bool NotifyPrintJob(const std::string& text);
    /// Shows the options of the first client; false without one.
    bool ChangeOptions();
    std::vector<std::string> ListClients() const;
    void UnloadClients();

private:
    /// Stay valid while they are used, whoever unloads them meanwhile.
    std::map<std::string, std::shared_ptr<CDVSTClientInterface>> Clients() const;

    const std::string m_folder, m_applicationName, m_version, m_filesFolder;
    mutable std::mutex m_mutex;
    std::map<std::string, std::shared_ptr<CDVSTClientInterface>> m_clients;
};
