/*
 * Settles whether the PageWide engine prepares the job, then brings the view and the colour mode
 * in line with that. The question may change processingEngine, and the rest depends on this
 * setting alone, so a job that already had the engine is treated the same way.
 */
#include "jobs/editor/preflight.h"

#include <algorithm>

#include "app/controls/main_frame_interface.h"
#include "app/controls/small_dialogs.h"
#include "devices/device_manager.h"
#include "dispatch/smart_stream.h"
#include "jobs/editor/plot_list_view.h"

void CheckPageWidePreflight(CPlotListView& view) {
    ApplicationServices& services = view.Frame().Services();
    _tagJobSettings& settings = view.Model().Settings();
    const auto isPageWide = [](const DevicePtr& device) { return device->PrinterType == kPrinterHpPageWide; };
    if (!services.skipProcessorChoice && settings.processingEngine != kJobPageWideEngine && HasSmartStreamEngine() &&
        std::ranges::any_of(services.devices.GetDeviceList(), isPageWide)) {
        CChooseProcessorDlg dialog(&view);
        // Cancel or another choice leaves the engine of the job as it was.
        if (dialog.exec() == QDialog::Accepted && dialog.Chosen() == CChooseProcessorDlg::kSmartStream)
            settings.processingEngine = kJobPageWideEngine;
    }
    const bool preflight = settings.processingEngine == kJobPageWideEngine;
    // Called with false too, so that the view follows a job that doesn't use this engine.
    view.ShowPreflight(preflight);
    if (!preflight) return;
    settings.colorMode = kJobColorColor;
    view.ShowSelection();  // counts the files
}
