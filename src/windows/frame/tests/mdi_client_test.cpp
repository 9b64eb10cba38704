/*
 * Checks that the document area paints the picture and the background colour stored in the
 * registry, in four display modes. Each round writes the mode before it builds the area, then
 * compares three pixels of the viewport.
 */
#include "windows/frame/mdi_client.h"

#include <gtest/gtest.h>

#include <QImage>
#include <QTest>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/registry.h"

TEST(WindowArea, ShowsThePictureOfTheSettings) {
    const QString file = QString::fromStdString(MakeTempFolder(PrivateTempFolder(), "picture").Value() + "red.png");
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(file));
    CRegistryKey key;
    ASSERT_TRUE(key.SetKey("Software\\Dravik\\Dravik\\MDIClient", true));
    key.WriteString("FileName", file.toStdString());
    key.WriteInt("BkColor", 0xFF0000);  // blue
    key.WriteInt("OriginX", 150);
    key.WriteInt("OriginY", 5);

    struct Case {
        CMDIClient::DisplayMode mode;
        QColor corner, middle, atOrigin;
    };
    // The area is 200 by 100 and the picture 40 by 20. Centred, it covers x 80 to 119 and y 40 to
    // 59, so only the middle is red. From the origin at 150, 5 it reaches to 189, 24 and covers
    // the point 160, 10 alone.
    for (const Case& c : {Case{CMDIClient::kTile, Qt::red, Qt::red, Qt::red},
                          {CMDIClient::kStretch, Qt::red, Qt::red, Qt::red},
                          {CMDIClient::kCentre, Qt::blue, Qt::red, Qt::blue},
                          {CMDIClient::kAtOrigin, Qt::blue, Qt::blue, Qt::red}}) {
        SCOPED_TRACE(c.mode);
        key.WriteInt("DisplayMode", c.mode);
        CMDIClient area(nullptr);
        area.setFrameShape(QFrame::NoFrame);
        area.resize(200, 100);
        // The picture comes a little later than the window.
        EXPECT_TRUE(QTest::qWaitFor([&] {
            const QImage shown = area.viewport()->grab().toImage();
            return shown.pixelColor(1, 98) == c.corner && shown.pixelColor(100, 50) == c.middle &&
                   shown.pixelColor(160, 10) == c.atOrigin;
        }));
        area.SaveState();
    }
    EXPECT_EQ(key.ReadInt("BkColor", 0), 0xFF0000);
    // Without a readable picture the background colour fills the area.
    key.WriteString("FileName", "/nowhere.png");
    CMDIClient plain(nullptr);
    plain.resize(200, 100);
    EXPECT_EQ(plain.viewport()->grab().toImage().pixelColor(100, 50), QColor(Qt::blue));
}
