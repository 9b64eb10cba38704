#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// The file of the queue whose folder this is; empty for any other folder.
std::string FindQueueFile(const std::string& folder);
/// Whether the folder is that of a queue, where each file is a job of its own.
bool IsQueueFolder(const std::string& folder);

/// What a job names in its own folder, there or not yet.
struct OwnFiles {
    std::vector<std::string> drawings;   // with pen sets, companions and the tickets of a work order
    bool hasOthers = false;              // it names drawings that are in none of the places where it expects them
    std::vector<std::string> elsewhere;  // what it names in other folders, as far as it is there
    std::vector<std::string> mayCome;    // where those would lie that may be being copied after it
};
/// For a job file of any kind but packages.
Result<OwnFiles> FindOwnFiles(const std::string& jobFile);

/// The drawings of an options file (".ini"): those in its folder and below. In the queue's folder, where other jobs
/// lie, those of its own name or, without any, those beside it.
std::vector<std::string> DrawingsOfIni(const std::string& path);
