#pragma once

#include <QColor>
#include <QGroupBox>
#include <array>

class QLabel;
class QSlider;

int brightnessOf(const QColor &colour); ///< 0 to 255: the mean of red, green and blue
/// The same hue at another brightness, as far as 255 allows; black becomes a grey.
QColor withBrightness(const QColor &colour, int brightness);

/// The five shades of the printouts, white to black, each to be chosen or made lighter and darker.
class ShadesBox : public QGroupBox {
    Q_OBJECT

public:
    using Palette = std::array<QString, 5>; ///< "#RRGGBB"
    explicit ShadesBox(const Palette &shades);
    Palette shades() const;

private:
    struct Shade {
        QColor base; ///< as it was chosen: moving the slider back gives it again
        QSlider *slider = nullptr;
        QLabel *swatch = nullptr;
        int beforeJoint = 0; ///< the slider's place with the joint one in the middle
        QColor colour() const;
        void show() const;
    };
    void setShades(const Palette &shades);
    void choose(Shade &shade, const QColor &colour);
    void centreJoint();
    void moveAll(int percent);

    std::array<Shade, 5> m_shades;
    QSlider *m_joint;
};
