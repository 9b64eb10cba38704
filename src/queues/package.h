#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// Unpacks the package of a queue and puts it aside. It never comes again, also when it can't be moved. Gives the jobs
/// that were in it.
Result<std::vector<std::string>> TakePackage(const std::string& queueFolder, const std::string& package);

enum class PackageKind { WorkOrder, Ticket, Loose };

/// Unpacks a package (".zip") of a queue into a new folder of its name in the queue's folder; the folder appears there
/// when it is complete. Drawings without a ticket get "Job.pjt". A package that can't be unpacked is left alone, and so
/// is one that was unpacked before. Its tickets get nothing but what lies in the package, or on a share that the site's
/// path table names. Never asks anybody.
Result<PackageKind> UnpackPackage(const std::string& queueFolder, const std::string& package);

/// The package is done with: it becomes "<name>.zip.bak", or goes.
enum class PackageEnd { Keep, Delete };
Status RetirePackage(const std::string& queueFolder, const std::string& package, PackageEnd end);
