#include "platform/module.h"

#include <dlfcn.h>

#include <vector>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/rights.h"
#include "platform/text.h"

std::string Module::Locate(const std::string& path) {
    const std::string name = GetFilePart(path, FilePart::Name);
    if (name.empty()) return {};
    std::vector<std::string> folders{GetFilePart(path, FilePart::Folder)};
    if (folders[0].empty()) folders = {ExecutableFolder(), ExecutableFolder() + "../lib/dravik/"};
    std::vector<std::string> names{name};
    if (SameNoCase(GetFilePart(name, FilePart::Extension), "dll")) {
        const std::string bare = GetFilePart(name, FilePart::BareName);
        names = {bare + ".so", "lib" + bare + ".so"};
    }
    for (const std::string& folder : folders)
        for (const std::string& candidate : names)
            if (const std::string file = FindPathNoCase(folder + candidate); FileExists(file)) return file;
    return {};
}

Result<std::unique_ptr<Module>> Module::Load(const std::string& path) {
    const std::string file = Locate(path);
    if (file.empty()) return Error{path + ": the module is missing."};
    if (!GetFilePart(path, FilePart::Folder).empty())
        if (const Status safe = IsSafeToRun(file); !safe) return safe.Failure();
    // Its code stays: a queued message may still have its payload to end with.
    void* handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (handle == nullptr) {
        const char* reason = dlerror();
        return Error{file + ": " + (reason != nullptr ? reason : "can't be loaded.")};
    }
    std::unique_ptr<Module> module(new Module);
    module->m_handle = handle;
    module->m_path = file;
    return module;
}

Module::~Module() {
    if (m_handle != nullptr) dlclose(m_handle);
}

void* Module::Symbol(const char* name) const { return dlsym(m_handle, name); }
