#include "app/shades.h"

#include "print/colours.h"
#include "ui/controls/guarded.h"
#include <QColorDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSlider>

static int scaled(int byte, int times, int by)
{
    return std::min(255, int(std::nearbyint(double(byte) * times / by)));
}

int brightnessOf(const QColor &colour)
{
    return scaled(colour.red() + colour.green() + colour.blue(), 1, 3);
}

QColor withBrightness(const QColor &colour, int brightness)
{
    const int was = brightnessOf(colour);
    if (was == 0)
        return {brightness, brightness, brightness};
    return {scaled(colour.red(), brightness, was), scaled(colour.green(), brightness, was),
            scaled(colour.blue(), brightness, was)};
}

QColor ShadesBox::Shade::colour() const
{
    return slider->value() == brightnessOf(base) ? base : withBrightness(base, slider->value());
}

void ShadesBox::Shade::show() const
{
    swatch->setPalette(QPalette(colour(), colour()));
}

ShadesBox::ShadesBox(const Palette &shades) : QGroupBox("Odcienie szarości"), m_joint(new QSlider(Qt::Horizontal))
{
    auto *layout = new QGridLayout(this);
    int row = 0;
    for (const char *name : {"Biały", "Jasny", "Pośredni", "Ciemny", "Czarny"}) {
        Shade &shade = m_shades[size_t(row)];
        shade.swatch = new QLabel;
        shade.swatch->setFrameShape(QFrame::Box);
        shade.swatch->setAutoFillBackground(true);
        shade.swatch->setMinimumWidth(fontMetrics().averageCharWidth() * 8);
        shade.slider = new QSlider(Qt::Horizontal);
        shade.slider->setObjectName(name);
        shade.slider->setRange(0, 255);
        connect(shade.slider, &QSlider::valueChanged, this, [this, &shade] {
            shade.show();
            centreJoint();
        });
        layout->addWidget(new QLabel(name), row, 0);
        layout->addWidget(shade.swatch, row, 1);
        layout->addWidget(shade.slider, row, 2);
        const auto ask = [this, &shade] {
            if (const QColor chosen = QColorDialog::getColor(shade.colour(), this); chosen.isValid())
                choose(shade, chosen);
        };
        layout->addWidget(commandButton("Ustaw", ask), row++, 3);
    }
    m_joint->setObjectName("Wszystkie");
    m_joint->setRange(-100, 100);
    connect(m_joint, &QSlider::valueChanged, this, [this](int moved) { moveAll(100 + moved); });
    layout->addWidget(new QLabel("Wszystkie"), row, 0);
    layout->addWidget(m_joint, row, 2);
    layout->addWidget(commandButton("Domyślne", [this] { setShades(PageColours().palette); }), row, 3);
    layout->setColumnStretch(2, 1);
    setShades(shades);
}

ShadesBox::Palette ShadesBox::shades() const
{
    Palette shades;
    std::ranges::transform(m_shades, shades.begin(), [](const Shade &one) { return one.colour().name().toUpper(); });
    return shades;
}

void ShadesBox::setShades(const Palette &shades)
{
    for (size_t i = 0; i < shades.size(); ++i)
        choose(m_shades[i], QColor(shades[i]));
}

void ShadesBox::choose(Shade &shade, const QColor &colour)
{
    shade.base = colour;
    shade.slider->setValue(brightnessOf(colour));
    shade.show();
    centreJoint();
}

/// The joint slider moves the shades from where the user last put them one by one.
void ShadesBox::centreJoint()
{
    const QSignalBlocker quiet(m_joint);
    m_joint->setValue(0);
    for (Shade &shade : m_shades)
        shade.beforeJoint = shade.slider->value();
}

void ShadesBox::moveAll(int percent)
{
    for (const Shade &shade : m_shades)
        if (shade.beforeJoint < 255) { // white paper stays white
            const QSignalBlocker quiet(shade.slider);
            shade.slider->setValue(scaled(shade.beforeJoint, percent, 100));
            shade.show();
        }
}
