#pragma once

#include <QDialog>
#include <string>
#include <vector>

#include "records/job_tree.h"
#include "windows/monitor/job_details.h"

class QLineEdit;
class QPlainTextEdit;
class QSpinBox;

/// One job of a queue: its details, which the operator may correct, and its files. Only tickets keep corrections. What
/// he leaves as it was is not written, so that nobody else's change is lost.
class CJobAcknowldgeDlg : public QDialog {
public:
    CJobAcknowldgeDlg(const std::string& path, CJobDef job, const ShownFile& file, QWidget* parent);
    JobAnswer Answer() const { return m_answer; }

private:
    struct Entry {
        QWidget* field;
        QString (*text)(const QWidget&);
        QString shown;  // before the operator changed it
    };
    QWidget* DetailsGroup();
    QWidget* FileTable();
    /// False when a text is too long or the ticket can't be written, of which the operator has been told.
    bool Store(bool hold);
    void Finish(JobAnswer answer);

    const std::string m_path;
    const CJobDef m_job;
    const ShownFile& m_file;
    const bool m_isTicket;
    JobAnswer m_answer = JobAnswer::Cancelled;
    std::vector<Entry> m_entries;  // in the order of the table of fields
    QSpinBox* m_sets;
    int m_shownSets = 0;
};
