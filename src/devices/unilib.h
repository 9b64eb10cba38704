#pragma once

#include <memory>
#include <string>

#include "platform/module.h"

/// One conversation with an HP PageWide XL printer through HP's status library, which is no part of the program: it is
/// loaded from beside it.
class Unilib {
public:
    static constexpr char kLibrary[] = "Unilib.so";

    static Result<std::unique_ptr<Unilib>> Connect(const std::string& library, const std::string& address);
    ~Unilib();
    Unilib(const Unilib&) = delete;
    Unilib& operator=(const Unilib&) = delete;

    Status WakePrinter();
    Status DeletePrintJob(const std::string& jobName);
    // XML; never empty.
    Result<std::string> GetMediaStatus();
    Result<std::string> GetPrinterConfiguration();
    Result<std::string> GetPrinterStatus();
    Result<std::string> GetJobAccountingInfo();

private:
    Unilib(std::unique_ptr<Module> module, std::string address)
        : m_module(std::move(module)), m_address(std::move(address)) {}
    template <class... Arguments>
    Status Call(const char* name, Arguments... arguments);
    template <class... Options>
    Result<std::string> Read(const char* name, Options... options);

    const std::unique_ptr<Module> m_module;
    const std::string m_address;
    void* m_context = nullptr;
};
