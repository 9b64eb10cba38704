#include "windows/editor/preflight.h"

#include <algorithm>

#include "devices/device_manager.h"
#include "dispatch/smart_stream.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/small_dialogs.h"
#include "windows/editor/plot_list_view.h"

void CheckPageWidePreflight(CPlotListView& view) {
    ApplicationServices& services = view.Frame().Services();
    _tagJobSettings& settings = view.Model().Settings();
    const auto isPageWide = [](const DevicePtr& device) { return device->PrinterType == kPrinterHpPageWide; };
    if (!services.skipProcessorChoice && settings.processingEngine != kJobPageWideEngine && HasSmartStreamEngine() &&
        std::ranges::any_of(services.devices.GetDeviceList(), isPageWide)) {
        CChooseProcessorDlg dialog(&view);
        if (dialog.exec() == QDialog::Accepted && dialog.Chosen() == CChooseProcessorDlg::kSmartStream)
            settings.processingEngine = kJobPageWideEngine;
    }
    ShowPageWidePreflight(view);
}

void ShowPageWidePreflight(CPlotListView& view) {
    JobModel& model = view.Model();
    const bool preflight = model.Settings().processingEngine == kJobPageWideEngine;
    view.ShowPreflight(preflight);
    if (!preflight || model.Settings().colorMode == kJobColorColor) return;
    model.Settings().colorMode = kJobColorColor;
    model.Change(model.AllRows(), [](_tagJobFileInfo& record) { record.colorMode = kJobColorColor; });
    view.ShowSelection();
}
