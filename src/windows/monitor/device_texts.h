#pragma once

#include <string>
#include <vector>

#include "devices/device_interface.h"
#include "platform/result.h"

/// Columns of the list of a printer's own jobs, in the order of its header text.
enum PrinterJobColumn {
    kPrinterJobNumber, kPrinterJobName, kPrinterSender, kPrinterType, kPrinterSets, kPrinterSheets, kPrinterStatus,
    kPrinterSchedule, kPrinterReason, kPrinterColumnCount
};

/// 0xRRGGBB.
uint32_t GetJobStateColor(int state);
std::string GetJobStateText(int state);
/// An interrupted job may tell why.
std::string GetJobHoldStateText(int holdState, const std::string& stateText);
std::string GetJobErrorText(int code);
/// The cells of one row.
std::vector<std::string> PrinterJobCells(const _tagJobInfo& job);

/// One roll as the panel shows it; without a name there is nothing to show.
struct RollLine {
    std::string text;
    bool empty = false;
};
/// The rolls 1, 2, … as far as the device has them.
std::vector<RollLine> RollLines(const CDeviceInfo& device, const std::vector<_tagMediaInfo>& media);
std::string InkText(const std::vector<InkInfo>& inks);

/// Tells whoever feeds a queue which rolls its printer has. Rolls that aren't reported any more stay in the file.
Status WritePrinterInfo(const std::string& file, const CDeviceInfo& device, const std::vector<_tagMediaInfo>& media);
