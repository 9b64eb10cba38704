#include <QLabel>
#include <QPointer>
#include <algorithm>

#include "jobs/file_record.h"
#include "platform/gdi/device_context.h"
#include "platform/paths.h"
#include "render/view/image_source.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/scanning.h"
#include "windows/viewers/sheet_painting.h"

namespace {

constexpr int kPreviewSize = 420;
constexpr char kWindowName[] = "ScanPreview";

/// The scale is told when the file's size in pixels is known. Null for a file that can't be shown.
template <class Scale>
BitmapPtr Draw(const std::string& path, const _tagImageRenderParams& params, Scale scaleFor) {
    CJobFileDef file;
    file.record = std::make_unique<_tagJobFileInfo>();
    InitJobFileFromPath(path, file);
    const auto source = CImageSourceFactory::CreateImageSource(path, file.record->fileType);
    if (!source) return nullptr;
    source->SetFileName(path);
    source->m_quiet = true;
    if (!source->Load()) return nullptr;
    const IntSize size = source->GetImageSize();
    const double scale = scaleFor(size);
    const IntSize drawn{std::max(static_cast<int>(size.cx * scale), 1), std::max(static_cast<int>(size.cy * scale), 1)};
    auto picture = source->Render(
        params, {.whole = drawn, .dpi = source->GetResolution().x * scale, .part = {0, 0, drawn.cx, drawn.cy}});
    return picture ? picture.Value() : nullptr;
}

void ShowPicture(QWidget& owner, const std::string& path, const QImage& image) {
    auto* window = owner.findChild<QLabel*>(kWindowName, Qt::FindDirectChildrenOnly);
    if (!window) {
        window = new QLabel(&owner, Qt::Tool);
        window->setObjectName(kWindowName);
        window->setAttribute(Qt::WA_ShowWithoutActivating);  // the operator may be typing
        window->setAlignment(Qt::AlignCenter);
        window->resize(kPreviewSize, kPreviewSize);
        window->move(owner.mapToGlobal(QPoint(owner.width() - kPreviewSize - 24, owner.height() - kPreviewSize - 56)));
    }
    window->setWindowTitle(QString::fromStdString(GetFilePart(path, FilePart::Name)));
    window->setPixmap(QPixmap::fromImage(image));
    window->show();
}

}  // namespace

bool RenderScanPreview(const std::string& path, DeviceContext& context) {
    const BitmapPtr picture = Draw(path, {}, [](const IntSize&) { return 0.5; });
    if (picture) context.SelectBitmap(picture);
    return picture != nullptr;
}

void ShowScan(CPlotListView& view, const std::string& path) {
    const QPointer<QWidget> owner = view.Frame().Window();
    BusyWork::Start([owner, path, ratio = view.devicePixelRatioF()] {
        const BitmapPtr picture = Draw(path, {.colour = true, .antialias = true}, [&](const IntSize& size) {
            return std::min(1.0, kPreviewSize * ratio / std::max({size.cx, size.cy, 1}));
        });
        if (!picture) return;  // the job's row tells
        QImage image = ToImage(picture);
        image.setDevicePixelRatio(ratio);
        PostToUi([owner, path, image] {
            if (owner) ShowPicture(*owner, path, image);
        });
    });
}
