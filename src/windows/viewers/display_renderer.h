#pragma once

#include <QColor>
#include <QCursor>
#include <QTimer>
#include <QWidget>
#include <optional>

#include "render/view/graphics_pipeline.h"
#include "windows/viewers/sheet_drawer.h"
#include "windows/viewers/sheet_painting.h"

class CRulerHorz;
class CRulerVert;
class QScrollBar;

/// A pipeline with its window: the sheet on its desk, crop, margins and outlines of what is dragged, scroll bars and
/// rulers. Loading and drawing happen on other threads; until a new picture is there the last one is shown in its new
/// place.
class CDisplayRenderer : public QWidget, public IImageDisplay {
    Q_OBJECT
public:
    explicit CDisplayRenderer(QWidget* parent = nullptr);
    ~CDisplayRenderer() override;

    /// Not to be touched while it is loading.
    CAVGraphicsPipeline& Pipeline() { return m_pipeline; }
    const CAVGraphicsPipeline& Pipeline() const { return m_pipeline; }
    bool IsLoading() const { return m_loading; }
    void HideRulers();
    /// The pointer on the canvas, but while something is awaited.
    void SetPointer(const QCursor& pointer);
    /// Escape stops it: files that were not read then say so. False in that case. Keeping the input, nothing stops it,
    /// and keys pressed meanwhile reach their window afterwards.
    bool Show(const std::vector<CImageCommandState>& layers, bool keepInput = false);
    /// Does nothing while files are being loaded.
    void Dispatch(CEventInfo& event);

    /// Where the mouse works. Its points become those of commands by InPicture.
    QWidget* Canvas() { return m_canvas; }
    IntPoint InPicture(const QPointF& point) const;
    QPointF OnCanvas(IntPoint point) const;
    /// Nothing beside the sheet and before its picture is there.
    std::optional<QColor> ColourAt(IntPoint point) const;
    /// The picture is the one that the last command asked for.
    bool IsUpToDate() const { return !m_loading && !m_drawer.IsDrawing(); }
    QScrollBar* ScrollBar(Qt::Orientation orientation) const {
        return orientation == Qt::Horizontal ? m_across : m_down;
    }

    // ---- IImageDisplay ----
    int HorizontalScroll(const CEventInfo& event) override;
    int VerticalScroll(const CEventInfo& event) override;
    bool IsBusy() const override { return m_loading; }
    void Update() override;
    void Redraw() override { m_canvas->update(); }

signals:
    /// After each change of what is shown.
    void Changed();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void ShowPointer();
    void Paint();
    void PaintDragged(QPainter& painter) const;
    void TakeDragged();
    void LayOutScrollBars();
    void LayOutRulers();
    void ScrollTo(ImageCommand code, int position);

    CAVGraphicsPipeline m_pipeline{this};
    SheetDrawer m_drawer;
    ShownSheet m_shown;
    std::string m_failure;        // of the picture as a whole
    bool m_loading = false;
    QString m_loadingText;
    QCursor m_pointer;
    QTimer m_soon;  // runs while nobody needs a sign yet that something is on its way
    struct Dragged {
        const CImageDrawState* layer;
        QImage image;
        QPoint corner;  // from that of the layer's image
    };
    std::vector<Dragged> m_dragged;  // the picture of the sheet lacks them
    QWidget* m_canvas;
    QScrollBar *m_across, *m_down;
    CRulerHorz* m_horizontal;
    CRulerVert* m_vertical;
};
