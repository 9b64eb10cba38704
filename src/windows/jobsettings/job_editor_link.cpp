/*
 * Finds the editor by comparing job pointers, so an equal copy of the job finds nothing. The
 * active view is tried before the plot list.
 */
#include "windows/jobsettings/job_editor_link.h"

#include "windows/controls/main_frame_interface.h"

WindowHandle FindJobEditor(IMainFrame& frame, const _tagJobSettings* job) {
    for (ZAzarListIterator* editor : {dynamic_cast<ZAzarListIterator*>(frame.Documents().ActiveView()),
                                      frame.GetPlotListIterator().Get()})
        if (editor && job && editor->GetJobSettings() == job)
            if (const auto* view = dynamic_cast<IDocumentView*>(editor->GetView())) return view->Messages();
    return {};
}
