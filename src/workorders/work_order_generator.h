#pragma once

#include <string>

#include "records/work_order.h"
#include "workorders/set_folder.h"
#include "workorders/summary.h"

/// Makes the summaries and packages of work orders, and reads packages back. For one request.
///
/// A package NAME is a folder: NAME/NAME.dwo, beside it the order's transmittal and distribution files, and for every
/// set NAME/JOB/JOB.pjs with its companion JOB.pje and the job's files.
class CDvWorkOrderGenerator {
public:
    explicit CDvWorkOrderGenerator(bool summaryAsHtml = false) : m_html(summaryAsHtml), m_summary(summaryAsHtml) {}
    virtual ~CDvWorkOrderGenerator() = default;

    /// Writes the package into the folder, under the name as one harmless path component, and composes the summary. An
    /// older package of that name stays, and the new one gets a number, or it is replaced once the new one is there
    /// whole. The sets of the record then name its files; after a failure they are as they were.
    enum class OlderPackage { Keep, Replace };
    bool GenerateWorkOrder(const std::string& folder, const std::string& name, _tagWorkOrderData& order,
                           OlderPackage older = OlderPackage::Keep);
    /// Fills a new record from a ".dwo" file and composes the summary, with the files of the sets when asked.
    bool GenerateSummaryFromFile(const std::string& path, _tagWorkOrderData& order, bool listFiles);
    bool GenerateSummaryFromRecord(const std::string& orderNumber, _tagWorkOrderData& order);
    /// Writes the summary to "NAME.htm" or "NAME.txt" in the folder and gives the path; that of another order keeps its
    /// name, and this one gets a number. Shows it, prints it and makes "NAME.htm.pdf" of it as asked. An empty printer
    /// name means the user's usual printer. Failures are told to the operator.
    std::string GenerateSummaryOutput(const std::string& folder, const std::string& name, bool show, bool print,
                                      bool pdf, const std::string& printer = {});

    const std::string& GetErrorText() const { return m_error; }
    const std::string& GetSummary() const { return m_summary.Text(); }
    /// The path of the last package written.
    const std::string& GetWorkOrderPath() const { return m_workOrderPath; }

private:
    bool Fail(const std::string& text);
    bool WritePackage(const std::string& folder, const std::string& name, _tagWorkOrderData& order, bool replaces);
    bool WriteSetPackage(_tagMOSectionInfo& set, _tagMOSectionExtInfo* companion, const std::string& package, int index,
                         const _tagWorkOrderData& order, FolderNames& names);
    bool AddSetFileList(const _tagMOSectionInfo& set, WorkOrderSummary& summary);
    bool ReadCompanion(const _tagMOSectionInfo& set, _tagWorkOrderData& order, WorkOrderSummary& summary);

    bool m_html;
    WorkOrderSummary m_summary;
    std::string m_error, m_workOrderPath;
};

/// A document that the order names, where it lies now: by its stored path, or else beside the work-order file. Empty
/// when it is missing.
std::string FindAttached(const std::string& stored, const _tagWorkOrderData& order);

/// "%m/%d/%y %I:%M %p" with the date format of the site.
std::string WorkOrderTimeFormat();
