#include "dispatch/program_settings.h"

#include <utility>

#include "core/settings.h"
#include "dispatch/dispatch_info.h"

void TakeProgramSettings(CDispatchInfo& item) {
    const CSettingsManager settings;
    item.options = 0;
    const std::pair<bool, unsigned> options[] = {{settings.GetDailyLogFile(), kDispatchDailyLogFile},
                                                 {settings.GetLogFileLevel(), kDispatchLogFileLevel},
                                                 {settings.GetEnableJobLogging(), kDispatchEnableJobLogging},
                                                 {settings.GetDWFUsePaperSettings(), kDispatchDWFUsePaperSettings},
                                                 {settings.GetRasterScalingOption() != 0, kDispatchRasterScalingOption},
                                                 {settings.GetPoolSubmit() != 0, kDispatchPoolSubmit}};
    for (const auto& [isSet, option] : options) item.options |= isSet ? option : 0;
    item.debugMode = settings.GetEnableDebugMode();
    item.retainTemporaryFiles = settings.GetRetainTempFiles();
    item.debugFolder = settings.GetDebugPath();
    item.temporaryFolder = settings.GetTempPath();
    item.pdfEngine = settings.GetPdfEngineOption();
    item.retainColorVectors = settings.GetRetainColorVectors();
    item.colorRender = settings.GetColorRender();
    item.pdfBookmarks = settings.GetEnablePDFBookmarks() != 0;
    item.bookmarkTitle = settings.GetPDFBookmarkTitle();
}
