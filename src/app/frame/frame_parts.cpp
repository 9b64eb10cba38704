/*
 * Collects the parts of this build: each WITH_ switch adds its own share. The factory stored for
 * jobs makes a fresh view at each call.
 */
#include "app/controls/main_frame_interface.h"
#include "app/frame/application.h"
#ifdef WITH_JOBS_SETTINGS
#include "jobs/settings/frame_commands.h"
#endif
#ifdef WITH_JOBS_EDITOR
#include "jobs/editor/plot_list_view.h"
#endif

FrameParts MakeFrameParts() {
    FrameParts parts;
#ifdef WITH_JOBS_EDITOR
    parts.documents[DocumentKind::Job] = [](IMainFrame& frame, const std::string& path) {
        return std::make_unique<CPlotListView>(frame, path);
    };
#endif
#ifdef WITH_JOBS_SETTINGS
    AddJobSettings(parts);
#endif
    return parts;
}
