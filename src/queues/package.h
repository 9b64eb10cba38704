#pragma once

#include <string>

#include "platform/result.h"

enum class PackageKind { WorkOrder, Ticket, Loose };

/// Unpacks a package (".zip") of a queue into a new folder of its name in the queue's folder; the folder appears there
/// when it is complete. Drawings without a ticket get "Job.pjt". A package that can't be unpacked is left alone, and so
/// is one that was unpacked before. Never asks anybody.
Result<PackageKind> UnpackPackage(const std::string& queueFolder, const std::string& package);

/// Whether it can be unpacked there.
Status CheckPackage(const std::string& queueFolder, const std::string& package);

/// The package is done with: it becomes "<name>.zip.bak", or goes.
enum class PackageEnd { Keep, Delete };
bool RetirePackage(const std::string& queueFolder, const std::string& package, PackageEnd end);
