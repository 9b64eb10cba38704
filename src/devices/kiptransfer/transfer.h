#pragma once

#include <functional>
#include <iosfwd>
#include <string>
#include <vector>

#include "platform/result.h"

/// How the tool talks with ROZ printers.
class IRozLink {
public:
    virtual ~IRozLink() = default;
    /// A file by its path on the printer, such as "\LogDir\JobList.Dat".
    virtual Result<std::string> Fetch(const std::string& address, const std::string& path) = 0;
    virtual Status DeleteJob(const std::string& address, const std::string& jobName) = 0;
    /// Every printer that answers, with what it tells about itself.
    virtual Status Discover(const std::function<void(const std::string& address, const std::string& about)>& found) = 0;
};

/// Reaches nobody: how these printers talk isn't known yet.
class UnknownRozLink : public IRozLink {
public:
    Result<std::string> Fetch(const std::string& address, const std::string& path) override;
    Status DeleteJob(const std::string& address, const std::string& jobName) override;
    Status Discover(const std::function<void(const std::string&, const std::string&)>& found) override;
};

/// Does what the arguments (without the program's name) say and gives the exit code, 0 for success:
///   -r -i <address> -c <path on the printer> -u <local file>   copies a file from the printer
///   -r -i <address> -d <job>                                   deletes a job
///   -f                                                         lists the printers of the network
/// One word on the output tells how it went, except for the list.
int RunTransfer(const std::vector<std::string>& arguments, IRozLink& link, std::ostream& output, std::ostream& errors);
