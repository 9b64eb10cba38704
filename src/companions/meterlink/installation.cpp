/*
 * Sets the program up as a systemd service with a user of its own, takes it away again, and tells
 * whether this process was started as that service. InstallService creates the user, finds the
 * site's folder and its group, saves the text made by ServiceUnit and enables it, each step
 * building on the one before. RemoveService stops and disables the service and deletes the
 * description, but leaves the user and its folder in place.
 */
#include "companions/meterlink/installation.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include "companions/meterlink/job_receiver.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"

namespace {

constexpr char kUser[] = "meterlink";
constexpr char kOwnFolder[] = "/var/lib/meterlink";
// The exit code of useradd for a name that is taken, which is what a repeated installation meets.
constexpr int kUserExists = 9;

const std::string& UnitFile() {
    static const std::string file = std::string("/etc/systemd/system/") + kServiceName + ".service";
    return file;
}

// The exit code alsoGood counts as success besides 0. Otherwise what the program printed becomes
// the text of the error.
Status Run(const std::vector<std::string>& arguments, int alsoGood = 0) {
    std::string output;
    ProcessRequest request;
    request.arguments = arguments;
    request.onOutput = [&](std::string_view piece) { output += piece; };
    const auto code = RunToEnd(request);
    if (!code) return code.Failure();
    if (code.Value() != 0 && code.Value() != alsoGood) return Error{arguments[0] + ": " + TrimBlanks(output)};
    return {};
}

/// One word of the description, whatever it holds.
std::string Quote(const std::string& text) {
    std::string quoted = "\"";
    for (const char c : text) {
        // Quotes and backslashes are escaped, and % is doubled because systemd would expand it:
        // 50%"a becomes "50%%\"a".
        if (c == '"' || c == '\\') quoted += '\\';
        if (c == '%') quoted += '%';
        quoted += c;
    }
    return quoted + '"';
}

}  // namespace

bool IsRunningAsService() {
    const char* id = std::getenv("SYSTEMD_EXEC_PID");
    // Children inherit the variable, so only a match with the own process number shows that
    // systemd started this very process.
    return id && ToInt(id) == getpid();
}

/// It is the one part that listens to the network: the settings name programs that every login runs.
std::string ServiceUnit(const std::string& program, const std::string& site, const std::string& jobs, unsigned group) {
    // The own folder needs no lines here, since StateDirectory already makes it writable. The "-"
    // before a path tells systemd to go on when it doesn't exist.
    const std::string rights = site == kOwnFolder ? ""
                                                  : Format("ReadOnlyPaths=%s\nReadWritePaths=%s\n", Quote(site).c_str(),
                                                           Quote("-" + jobs).c_str());
    // CAP_NET_BIND_SERVICE lets the plain user open ports below 1024, such as 515 of the job
    // receiver.
    return Format(
        "[Unit]\nDescription=%s\nAfter=network-online.target\nWants=network-online.target\n\n[Service]\n"
        "Type=exec\nExecStart=%s\nEnvironment=%s\nUser=%s\n%sStateDirectory=%s\nAmbientCapabilities=CAP_NET_BIND_SERVICE\n"
        "%sInaccessiblePaths=%s\nNoNewPrivileges=yes\nKillMode=mixed\nRestart=on-failure\n\n[Install]\n"
        "WantedBy=multi-user.target\n",
        kServiceName, Quote(program).c_str(), Quote("DRAVIK_SITE=" + site).c_str(), kUser,
        group == 0 ? "" : Format("Group=%u\n", group).c_str(), kUser, rights.c_str(),
        Quote("-" + JoinPath({site, "secrets.key"})).c_str());
}

Status InstallService(const std::string& program) {
    if (geteuid() != 0) return Error{"Only the administrator can install the service."};
    if (const Status made = Run(
            {"/usr/sbin/useradd", "--system", "--user-group", "--home-dir", kOwnFolder, "--shell", "/usr/sbin/nologin", kUser},
            kUserExists);
        !made)
        return made;
    // The folder that the stations share, where there is one; the administrator's own is closed to the service.
    const std::string site = SiteFolder() == DataFolder() ? std::string(kOwnFolder) : SiteFolder();
    struct stat facts {};
    // Stays 0 when the folder can't be examined, and then the unit gets no Group line.
    const unsigned group = stat(site.c_str(), &facts) == 0 ? facts.st_gid : 0;
    const std::string unit = ServiceUnit(program, site, MeterJobFolder(), group);
    if (const Status saved = SaveWholeFile(UnitFile(), unit); !saved) return saved;
    const Status enabled = Run({"systemctl", "enable", kServiceName});  // reads the description again, too
    // The file is what RemoveService takes as the sign of an installed service, so it mustn't stay
    // behind after a failure.
    if (!enabled) unlink(UnitFile().c_str());
    return enabled;
}

Status RemoveService() {
    if (!FileExists(UnitFile())) return Error{std::string(kServiceName) + " isn't installed"};
    (void)bool(Run({"systemctl", "stop", kServiceName}));  // also when nothing runs
    // Comes before the deletion, while systemctl can still read the unit. After a failure the file
    // remains and the removal can be repeated.
    if (const Status disabled = Run({"systemctl", "disable", kServiceName}); !disabled) return disabled;
    if (unlink(UnitFile().c_str()) != 0) return Error{UnitFile() + " can't be deleted"};
    (void)bool(Run({"systemctl", "daemon-reload"}));
    return {};
}
