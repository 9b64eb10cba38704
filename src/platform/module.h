#pragma once

#include <memory>
#include <string>

#include "platform/result.h"

/// A library loaded at run time; given back with the object, while its code stays loaded. Its
/// symbols stay its own.
class Module {
public:
    /// A full path is taken as it is, a bare name is looked for beside the program; "name.dll" stands for "name.so" or
    /// "libname.so". In a full path nobody else may be able to write.
    static Result<std::unique_ptr<Module>> Load(const std::string& path);
    /// The file that Load would take; empty when there is none.
    static std::string Locate(const std::string& path);
    ~Module();
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;
    const std::string& Path() const { return m_path; }
    /// Null when the library has no such entry.
    template <class Function>
    Function* Find(const char* name) const {
        return reinterpret_cast<Function*>(Symbol(name));
    }

    /// The library outlives the object: something may still run in it.
    void StayLoaded() { m_handle = nullptr; }

private:
    Module() = default;
    void* Symbol(const char* name) const;
    void* m_handle = nullptr;
    std::string m_path;
};
