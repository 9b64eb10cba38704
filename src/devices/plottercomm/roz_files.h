#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/threads.h"

// The files of a ROZ printer, copied into a folder of its own by the tool kiptransfer.

inline constexpr char kRozJobList[] = "JobList.Dat", kRozUnits[] = "RozStat.st", kRozStatus[] = "RozUnattend.Dat",
                      kRozRolls[] = "RollInfo.Dat";

using RozCancel = std::shared_ptr<WaitEvent>;

/// Runs kiptransfer with these arguments; true when it succeeded. It ends soon after the event.
using RozTool = std::function<bool(const std::vector<std::string>& arguments, const RozCancel& cancel)>;
/// Another one for the whole process; none: the program beside this one.
void SetRozTool(RozTool tool);
bool RunRozTool(const std::string& address, const std::vector<std::string>& arguments, const RozCancel& cancel);

/// True for what can be a host name or an IP address, and thus a folder's name too.
bool IsRozAddress(const std::string& address);
/// Where the printer's files lie, with a closing separator.
std::string RozFolder(const std::string& address);
/// Copies one; an earlier copy stays when that fails.
bool FetchRozFile(const std::string& address, const std::string& printerPath, const std::string& localName,
                  const RozCancel& cancel);
/// Copies the four files above; false when the printer gave none of them.
bool DownloadStatusFiles(const std::string& address, const RozCancel& cancel);
