#pragma once

#include <string>

// A scan folder counts its scans in the file SCAN.NUM; each scan goes into a sub-folder named by its number.

/// The next scan's number with eight digits. Empty when the folder can't keep count.
std::string ReadScanCounter(const std::string& folder);
/// Notes that this number is taken. A higher one, noted by another station, stays.
bool WriteScanCounter(const std::string& folder, const std::string& counter);
/// Makes the folder of this number in the scan folder, or of the next one that nobody has. The number that it became;
/// empty when no folder can be made.
std::string ClaimScanFolder(const std::string& folder, const std::string& counter);
/// The highest number that a file of this pattern ("SCAN####", with or without extension) has there; 0 without one.
int HighestScan(const std::string& folder, const std::string& pattern);
