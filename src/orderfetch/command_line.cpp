#include "orderfetch/command_line.h"

DownloadCommandLine DownloadCommandLine::Parse(const std::vector<std::string>& arguments) {
    DownloadCommandLine line;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (!argument.starts_with('-')) {
            line.package = argument;
            break;
        }
        switch (argument.size() > 1 ? argument[1] : ' ') {  // the rest of an option doesn't count
            case 'a': line.automatic = true; break;
            case 'c': line.subfolders = true; break;
            case 'f': line.destination = ++i < arguments.size() ? arguments[i] : ""; break;
            case 'p': line.orderService = true; break;
            case 'r': line.replace = true; break;
            case 's': line.keepPackage = true; break;
            default: break;
        }
    }
    return line;
}
