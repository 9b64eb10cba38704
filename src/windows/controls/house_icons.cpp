/*
 * Draws the program's icons from SVG resources at whatever size is asked for. HouseIcon wraps a
 * name in an engine, and the engine renders the SVG when a pixmap is first needed and keeps it in
 * Qt's pixmap cache. Disabled icons come from the same SVG, greyed pixel by pixel.
 */
#include <QDir>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

#include "windows/controls/house_style.h"

// The resources lie in a static library and have to be called for.
static void LoadHouseResources() { Q_INIT_RESOURCE(house_icons); }

namespace {
QString IconPath(const QString& name) { return ":/house/icons/" + name + ".svg"; }

/// Greyed and half faded: readable, but plainly not to be pressed.
QImage Disabled(QImage image) {
    for (int y = 0; y < image.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            // The stored channels are already scaled by alpha, so that is undone before the grey
            // is reckoned and applied again after.
            const QRgb pixel = qUnpremultiply(line[x]);
            // Lifts the grey into 90 to 255: black becomes 90, white stays 255. An opaque alpha of
            // 255 becomes 140.
            const int grey = 90 + qGray(pixel) * 165 / 255;
            line[x] = qPremultiply(qRgba(grey, grey, grey, qAlpha(pixel) * 11 / 20));
        }
    }
    return image;
}

class HouseIconEngine : public QIconEngine {
public:
    explicit HouseIconEngine(const QString& name) : m_name(name) {}

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        // Only Disabled looks different, so the other modes share one entry; the state is ignored.
        const QString key = QString("house-icon %1 %2x%3 %4")
                                .arg(m_name).arg(size.width()).arg(size.height()).arg(mode == QIcon::Disabled);
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap)) return pixmap;
        QImage image(size, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        {
            // The block ends the painter before the image is handed on below.
            QSvgRenderer renderer(IconPath(m_name));
            renderer.setAspectRatioMode(Qt::KeepAspectRatio);
            QPainter painter(&image);
            renderer.render(&painter);
        }
        pixmap = QPixmap::fromImage(mode == QIcon::Disabled ? Disabled(std::move(image)) : std::move(image));
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }
    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        // Renders in device pixels: a 16 by 16 rectangle at scale 1.5 gets a 24 by 24 pixmap.
        const qreal scale = painter->device() ? painter->device()->devicePixelRatio() : 1.0;
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * scale).toSize(), mode, state));
    }
    QIconEngine* clone() const override { return new HouseIconEngine(m_name); }
    QString key() const override { return "house-icon"; }
    QString iconName() override { return m_name; }

private:
    QString m_name;
};
}  // namespace

QIcon HouseIcon(const QString& name) {
    LoadHouseResources();
    return QFile::exists(IconPath(name)) ? QIcon(new HouseIconEngine(name)) : QIcon();
}

QStringList HouseIconNames() {
    LoadHouseResources();
    QStringList names;
    // Cuts off the four characters of ".svg", so "print.svg" gives "print".
    for (const QString& file : QDir(":/house/icons").entryList(QDir::Files, QDir::Name)) names << file.chopped(4);
    return names;
}
