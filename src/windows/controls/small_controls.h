#pragma once

#include <QPixmap>
#include <QPointer>
#include <QWidget>

/// One roll of a printer: its name and media on the colour of its state.
class CRollInfoCtrl : public QWidget {
public:
    explicit CRollInfoCtrl(QWidget* parent = nullptr);
    /// The owner calls update() afterwards.
    void SetRollInfo(const QString& name, const QString& media, int status, float width, int value);
    /// 0 red, 1 yellow, 2 light green, others green.
    QColor GetStatusColor() const;
    float RollWidth() const { return m_width; }
    int Value() const { return m_value; }
    QSize sizeHint() const override { return {120, 22}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_name = "EMPTY", m_media;
    int m_status = 0;
    float m_width = 0;
    int m_value = 2;
};

/// Shows a picture on a coloured ground. The owner sets the members and calls update().
class CDVStaticImageCtrl : public QWidget {
public:
    enum StretchMode { kNatural = 0, kFullWidth = 1, kFullHeight = 2, kWhole = 4 };
    using QWidget::QWidget;

    QPixmap picture;
    int stretch = kNatural;
    bool centred = true;
    int borderWidth = 0;
    QColor borderColor = Qt::black;
    QColor background = Qt::white;

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// A page without a frame of its own that takes the background of the panel it lies in.
class CTaskPanelDlg : public QWidget {
public:
    using QWidget::QWidget;
    /// Null: the usual background.
    void SetHost(QWidget* panel);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void TakeColour();
    QPointer<QWidget> m_host;
};
