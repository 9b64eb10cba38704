#pragma once

#include "dispatch/dispatcher.h"

/// Archives a job into a new folder of the item's destination, or into a zip file there; the job can be opened from
/// there wherever it is taken. The archive appears when it is complete. Never posted; on any thread.
class CJobArchiveDispatcher : public IDispatcher {
public:
    using IDispatcher::IDispatcher;
    bool Dispatch() override;

    bool m_bZip = false;

private:
    bool Fail(const std::string& text);
    bool ArchiveToZip(const std::string& name, CJobDef& job, const class PackedFiles& files);
    bool ArchiveToFolder(const std::string& name, CJobDef& job, const PackedFiles& files);
    bool CopyFiles(const std::string& folder, const PackedFiles& files);
};
