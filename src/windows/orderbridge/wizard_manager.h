#pragma once

#include "windows/controls/property_sheet.h"
#include "windows/orderbridge/orderbridge.h"

/// The wizard that fills a job with files of a project.
class CWizardManager {
public:
    CWizardManager(JobFileList& files, _tagJobSettings& settings, const _tagDVRVLibInitInfo& database);
    /// True when it ended with Finish.
    bool Run();

    const _tagDVRVLibInitInfo& Database() const { return m_database; }
    const std::string& GetProjectKey() const { return m_strProjectKey; }
    const std::string& GetProjectTitle() const { return m_strProjectTitle; }
    void SetProject(std::string key, std::string title);

    /// Replaces the files by those of the set and takes over its project. The operator decides on missing files. False,
    /// and nothing is changed, when the operator did not wait for the search.
    bool BuildFiles(const Recordset& fileSet);

private:
    JobFileList& m_files;
    _tagJobSettings& m_settings;
    const _tagDVRVLibInitInfo m_database;
    std::string m_strProjectKey, m_strProjectTitle;
    CDVTPropertySheet m_sheet;
};
