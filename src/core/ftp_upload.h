#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/ftp_locations.h"

class Progress;

/// Sends the files under the remote names into the location's folder, which is made when it is missing. 0 when all are
/// there, -1 at the first failure and when the operator cancels. The connection is encrypted when the server can do
/// that. Waits for the server: not for the UI thread.
int32_t SendFilesToFtp(const std::vector<std::string>& files, const std::vector<std::string>& remoteNames,
                       const _tagFTPLocation& location, Progress& progress);
