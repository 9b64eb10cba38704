#pragma once

#include <optional>
#include <string>
#include <vector>

class QWidget;

struct UnzippedPackage {
    std::vector<std::string> files;  // full paths, in the order of the package
    std::string jobFile;             // the job of the package, when the operator wants it opened; else empty
};

/// Unpacks a zip package into a folder of the operator's choice. A job file in it is his to open or to leave out.
/// Nothing when he cancelled or it failed; he has been told.
std::optional<UnzippedPackage> UnzipPackage(QWidget* owner, const std::string& package);
