#pragma once

#include <QAbstractScrollArea>
#include <functional>

/// Shows sheets of paper one below the other, as they will be printed. At first they are as wide as the window, but not
/// much larger than real; Ctrl with the wheel or + and - changes that, Ctrl+0 goes back.
class SheetView : public QAbstractScrollArea {
    Q_OBJECT

public:
    explicit SheetView(QWidget *parent = nullptr);

    /// `paint` paints a sheet, from 0, with the corner of the paper at the painter's origin. `paper` is in pixels of
    /// 1/96 inch, as everything that it paints.
    void setSheets(int count, QSizeF paper, std::function<void(QPainter &, int sheet)> paint);
    void clear() { setSheets(0, {}, {}); }

    double zoom() const; ///< pixels of the screen for 1/96 inch
    void setZoom(double zoom); ///< 0: as wide as the window

Q_SIGNALS:
    void zoomChanged();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QSizeF whole() const; ///< all sheets with the gaps between them, zoomed
    void setBars();

    int m_count = 0;
    QSizeF m_paper;
    std::function<void(QPainter &, int)> m_paint;
    double m_zoom = 0;
};
