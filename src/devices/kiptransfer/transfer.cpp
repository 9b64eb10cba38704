#include "devices/kiptransfer/transfer.h"

#include <ostream>

#include "platform/files.h"

namespace {

Error Unreachable(const std::string& address) { return Error{"The printer " + address + " cannot be reached."}; }

Status Copy(IRozLink& link, const std::string& address, const std::string& path, const std::string& localFile) {
    const auto content = link.Fetch(address, path);
    if (!content) return content.Failure();
    return SaveWholeFile(localFile, content.Value());
}

}  // namespace

Result<std::string> UnknownRozLink::Fetch(const std::string& address, const std::string&) {
    return Unreachable(address);
}
Status UnknownRozLink::DeleteJob(const std::string& address, const std::string&) { return Unreachable(address); }
Status UnknownRozLink::Discover(const std::function<void(const std::string&, const std::string&)>&) {
    return Error{"The search for ROZ printers is not available."};
}

int RunTransfer(const std::vector<std::string>& arguments, IRozLink& link, std::ostream& output, std::ostream& errors) {
    const auto is = [&](std::initializer_list<const char*> pattern) {  // null: a value
        return std::equal(
            arguments.begin(), arguments.end(), pattern.begin(), pattern.end(),
            [](const std::string& argument, const char* wanted) { return !wanted || argument == wanted; });
    };
    Status done;
    const bool list = is({"-f"});
    if (is({"-r", "-i", nullptr, "-c", nullptr, "-u", nullptr})) {
        done = Copy(link, arguments[2], arguments[4], arguments[6]);
    } else if (is({"-r", "-i", nullptr, "-d", nullptr})) {
        done = link.DeleteJob(arguments[2], arguments[4]);
    } else if (list) {
        done = link.Discover([&](const std::string& address, const std::string& about) {
            output << " " << address << " " << (about.empty() ? "ROZ PRINTER" : about) << " \n";
        });
    } else {
        output << "Bad command\n";
        return 2;
    }
    if (!done) errors << done.Failure().text << "\n";
    if (!list) output << (done ? "Success" : "Failure") << "\n";
    return done ? 0 : 1;
}
