#pragma once

#include <map>

#include "windows/controls/frame_parts.h"
#include "windows/controls/property_grid.h"
#include "windows/jobsettings/job_properties.h"

/// "Properties": the settings of the job in front and of its selected file. What the operator changes goes into their
/// records; the job's editor is told.
class CPanePropertyGrid : public QWidget, public IFramePane {
public:
    explicit CPanePropertyGrid(IMainFrame& frame);

    QWidget* Widget() override { return this; }
    void UpdateFromJob(_tagJobSettings* settings, CJobFileDef* file, JobFileList* files, int index,
                       const std::string& path) override;
    /// The entries for a row's value; null when it can't be given to other files.
    QMenu* MakeApplyMenu(PropertyItem* item);

private:
    bool HasRow(const JobProperty& property) const;
    void BuildCategories();
    void ShowValues();
    void OnItemValueChanged(PropertyItem* item);
    void Ask(int request, const JobProperty& property, const std::string& value = {});

    IMainFrame& m_frame;
    PropertyGrid* m_grid;
    std::map<PropertyItem*, const JobProperty*> m_rows;
    JobPropertyRecords m_records;
    uint64_t m_file = 0;    // the runtimeId of the file's node
    WindowHandle m_editor;  // of the job
};
