#include "windows/editor/file_zoom.h"

#include <QGuiApplication>

#include "core/settings.h"
#include "core/typed_number.h"
#include "core/utilities.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

void ZoomRecord(_tagJobFileInfo& record, float percent, bool withPaper) {
    const float before = GetZoomPercent(record.zoom, record.zoomFraction);
    if (withPaper && before > 0 && before != percent) {
        const float factor = percent / before;
        const std::string paper = ReadField(record.paperSize);
        WriteField(record.paperSize, FormatSheetSizeName(GetSizeWidth(paper) * factor, GetSizeHeight(paper) * factor));
        if (record.placement == kJobPlaceByOffset) {
            record.shiftX *= factor;
            record.shiftY *= factor;
        }
    }
    SplitZoomPercent(percent, record.zoom, record.zoomFraction);
}

}  // namespace

float ReadZoom(const std::string& text, float largest) {
    const Result<double> percent = ReadTypedNumber(text, "%");
    return percent && percent.Value() >= 1 && percent.Value() <= largest ? static_cast<float>(percent.Value()) : 0;
}

void SetFileZoom(JobModel& model, const std::vector<JobRowId>& rows, float percent, bool withPaper) {
    model.Change(rows, [=](_tagJobFileInfo& record) { ZoomRecord(record, percent, withPaper); });
}

bool DoesPaperFollow() {
    return QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier) ||
           CSettingsManager().GetSingleClkMode() != 0;
}

void SetFilesZoom(JobModel& model, float percent, int scope) {
    const bool withPaper = DoesPaperFollow();
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { ZoomRecord(record, percent, withPaper); });
}
