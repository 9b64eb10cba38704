#pragma once

#include <QAbstractButton>
#include <QScrollArea>
#include <functional>

struct PenEntry;
struct _tagStructPenSet;

/// A pen in its colour.
class CPenButton : public QAbstractButton {
public:
    explicit CPenButton(const PenEntry& pen);
    QSize sizeHint() const override { return {24, 16}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const QColor m_colour;
};

/// The pens that a drawing uses, each with its number and width; or a picture.
class CPensetBar : public QScrollArea {
public:
    explicit CPensetBar(QWidget* parent = nullptr);

    std::function<void(int pen)> onPenClicked;

    /// Keeps nothing of the two sets; null for none.
    void ShowPens(const _tagStructPenSet* penSet, const _tagStructPenSet* drawingPens);
    /// A null picture says that there is none to show.
    void ShowPicture(const QImage& picture);
};
