/*
 * Reads a typed zoom and gives drawings a new one. Rows and scopes both end in ZoomSheet, so the
 * paper follows by one rule; the scope version asks DoesPaperFollow itself, the row version is
 * told.
 */
#include "windows/editor/file_zoom.h"

#include <QGuiApplication>

#include "core/settings.h"
#include "core/typed_number.h"
#include "core/utilities.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "windows/editor/sheet_changes.h"

namespace {

void ZoomSheet(WholeSheet& sheet, float percent, bool withPaper) {
    const float before = GetZoomPercent(sheet.zoom, sheet.zoomFraction);
    // The paper grows by new over old zoom: from 50 to 100 percent the factor is 2, and paper of
    // 100 by 200 becomes 200 by 400. The old zoom has to be read before SplitZoomPercent
    // overwrites it, and one of 0 can't be divided by.
    if (withPaper && sheet.hasPaper && before > 0 && before != percent) {
        const float factor = percent / before;
        const std::string paper = ReadField(sheet.paperSize);
        WriteField(sheet.paperSize, FormatSheetSizeName(GetSizeWidth(paper) * factor, GetSizeHeight(paper) * factor));
        if (sheet.placement == kJobPlaceByOffset) {
            sheet.shiftX *= factor;
            sheet.shiftY *= factor;
        }
    }
    SplitZoomPercent(percent, sheet.zoom, sheet.zoomFraction);
}

}  // namespace

float ReadZoom(const std::string& text, float largest) {
    const Result<double> percent = ReadTypedNumber(text, "%");
    return percent && percent.Value() >= 1 && percent.Value() <= largest ? static_cast<float>(percent.Value()) : 0;
}

void SetFileZoom(JobModel& model, const std::vector<JobRowId>& rows, float percent, bool withPaper) {
    ChangeDrawings(model, rows, [=](WholeSheet& sheet) { ZoomSheet(sheet, percent, withPaper); });
}

bool DoesPaperFollow() {
    return QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier) ||
           CSettingsManager().GetSingleClkMode() != 0;
}

void SetFilesZoom(JobModel& model, float percent, int scope) {
    const bool withPaper = DoesPaperFollow();
    ChangeDrawings(model, scope, [=](WholeSheet& sheet) { ZoomSheet(sheet, percent, withPaper); });
}
