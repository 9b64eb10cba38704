/*
 * Fills a scroll area either with a list of pens, a coloured button and a width for each, or with
 * a preview picture. Both replace the whole content, so a change of pens means building the list
 * anew.
 */
#include "windows/viewers/pen_bar.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QScrollBar>

#include "drawing/pen_codes.h"
#include "drawing/pen_set.h"
#include "drawing/units.h"
#include "windows/controls/dialog_parts.h"
#include "windows/viewers/pen_set_model.h"

namespace {
constexpr int kTextNoPreview = 516;
}  // namespace

CPenButton::CPenButton(const PenEntry& pen) : m_colour(ToQColor(pen.colour)) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFocusPolicy(Qt::StrongFocus);
}

void CPenButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(hasFocus() ? QPen(palette().color(QPalette::Highlight), 3) : QPen(palette().color(QPalette::Dark)));
    painter.setBrush(m_colour);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

CPensetBar::CPensetBar(QWidget* parent) : QScrollArea(parent) {
    setWidgetResizable(true);
    ShowPens(nullptr, nullptr);
}

void CPensetBar::ShowPens(const _tagStructPenSet* penSet, const _tagStructPenSet* drawingPens) {
    // Kept because setting a new widget scrolls back to the top.
    const int position = verticalScrollBar()->value();
    auto* list = new QWidget;
    list->setBackgroundRole(QPalette::Base);
    auto* grid = new QGridLayout(list);
    grid->setContentsMargins(4, 4, 4, 4);
    grid->setVerticalSpacing(2);
    grid->setColumnStretch(1, 1);
    int row = 0;
    // Without both pen sets the list stays empty, as it does at the start.
    for (int i = 0; penSet && drawingPens && i < _tagStructPenSet::kPens; ++i) {
        if (!drawingPens->pens[i].enabled) continue;
        const auto from = [&](PenSetOption option) -> const PenEntry& {
            // Colour and width are chosen separately: either may come from the drawing while the
            // other comes from the pen set.
            return (penSet->FromDrawing(option) ? drawingPens : penSet)->pens[i];
        };
        auto* button = new CPenButton(from(kColourFromDrawing));
        const PenEntry& wide = from(kWidthFromDrawing);
        const QString text =
            QString::asprintf("%3d     %.2f %s", i, double{wide.width}, FindWidthUnit(wide.widthUnit).text);
        button->setAccessibleName(text.simplified());
        // Hands over the pen's index, not its row. With only pens 1 and 4 enabled, the second row
        // reports 4.
        connect(button, &QAbstractButton::clicked, this, [this, i] { onPenClicked(i); });
        grid->addWidget(button, row, 0);
        grid->addWidget(new QLabel(text), row++, 1);
    }
    // The empty row below the last pen takes the spare height and keeps the others together at the
    // top.
    grid->setRowStretch(row, 1);
    // The old list may be the one that was clicked into.
    if (QWidget* old = takeWidget()) old->deleteLater();
    setWidget(list);
    verticalScrollBar()->setValue(position);
}

void CPensetBar::ShowPicture(const QImage& picture) {
    // A null picture is allowed and shows a centred text in its place.
    auto* label = new QLabel(picture.isNull() ? ResText(kTextNoPreview) : QString());
    if (!picture.isNull()) label->setPixmap(QPixmap::fromImage(picture));
    label->setAlignment(picture.isNull() ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignTop);
    label->setMargin(1);
    label->setBackgroundRole(picture.isNull() ? QPalette::Base : QPalette::Dark);
    // QScrollArea deletes the widget it held before, so nothing of the pen list is left to return
    // to.
    setWidget(label);
}
