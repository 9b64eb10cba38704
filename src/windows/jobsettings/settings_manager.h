#pragma once

#include <QString>
#include <memory>
#include <string>

#include "windows/jobsettings/job_pages.h"

class CPrefernecesSheet;
class QWidget;

/// Edits the settings that new jobs begin with: the site's or those of a queue.
class CDVSettingsManager {
public:
    CDVSettingsManager(QWidget* owner, unsigned pages, const QString& title, bool metric)
        : m_owner(owner), m_pages(pages), m_title(title), m_metric(metric) {}

    /// True when the operator confirmed and the file is written; of a failure the operator has been told. A file that
    /// can't be read is made anew. Where somebody else changed it meanwhile he is asked, and may go on editing.
    bool EditDefaultSettings(const std::string& path);
    /// True when the operator confirmed; else nothing has changed.
    bool EditSettings(_tagDefaultJobSettings& settings);

    /// The options outlive it.
    std::unique_ptr<CPrefernecesSheet> MakeSheet(JobOptions& options) const;

private:
    bool Edit(JobOptions& options) const;

    QWidget* const m_owner;
    const unsigned m_pages;
    const QString m_title;
    const bool m_metric;
};
