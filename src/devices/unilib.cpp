#include "devices/unilib.h"

#include <algorithm>

#include "devices/unilib_transport.h"

namespace {

constexpr int kSuccess = 1;
constexpr char kPrinterName[] = "HP PageWide XL 8000 Printer", kLocale[] = "en-US";

}  // namespace

template <class... Arguments>
Status Unilib::Call(const char* name, Arguments... arguments) {
    auto* const function = m_module->Find<int(Arguments...)>(name);
    if (function == nullptr) return Error{m_module->Path() + " has no " + name + "."};
    const int code = function(arguments...);
    return code == kSuccess ? Status() : Error{m_address + ": " + name + " failed (" + std::to_string(code) + ")."};
}

template <class... Options>
Result<std::string> Unilib::Read(const char* name, Options... options) {
    char* buffer = nullptr;
    int length = 0;
    const Status read = Call(name, m_context, options..., &buffer, &length);
    std::string text;
    if (buffer != nullptr && length > 0) text.assign(buffer, static_cast<size_t>(length));
    if (buffer != nullptr) static_cast<void>(Call("deleteBuffer", &buffer));
    if (!read) return read.Failure();
    text.erase(std::min(text.find('\0'), text.size()));
    if (text.empty()) return Error{m_address + ": " + name + " gave nothing."};
    return text;
}

Result<std::unique_ptr<Unilib>> Unilib::Connect(const std::string& library, const std::string& address) {
    auto module = Module::Load(library);
    if (!module) return Error{"HP's status library is not available. " + module.Failure().text};
    std::unique_ptr<Unilib> unilib(new Unilib(std::move(module.Value()), address));
    const Status created = unilib->Call("createContext", unilib->m_address.c_str(), &kPrinterName[0], &kLocale[0],
                                        &fnCbIO_Connect, &fnCbIO_Close, &fnCbIO_Send, &fnCbIO_Recv, &unilib->m_context);
    if (!created) return created.Failure();
    return unilib;
}

Unilib::~Unilib() {
    if (m_context != nullptr) static_cast<void>(Call("deleteContext", &m_context));
}

Status Unilib::WakePrinter() { return Call("wakePrinter", m_context); }
Status Unilib::DeletePrintJob(const std::string& jobName) { return Call("deletePrintJob", m_context, jobName.c_str()); }
Result<std::string> Unilib::GetMediaStatus() { return Read("getMediaStatus"); }
Result<std::string> Unilib::GetPrinterConfiguration() { return Read("getPrinterConfiguration"); }
Result<std::string> Unilib::GetPrinterStatus() { return Read("getPrinterStatus"); }
Result<std::string> Unilib::GetJobAccountingInfo() { return Read("getJobAccountingInfo", 0); }
