#include "ui/controls/icons.h"

#include "ui/controls/desktopcolours.h"
#include <QAbstractButton>
#include <QFile>
#include <QIconEngine>
#include <QPainter>

namespace {

/// Of some icons the theme draws larger ones in colours, which an enlarged toolbar would mix with plain ones. There the
/// usual drawing is enlarged.
class ToolbarIcon : public QIconEngine {
public:
    explicit ToolbarIcon(const QString &name) : m_name(name) { }

    QPixmap scaledPixmap(const QSize &size, QIcon::Mode mode, QIcon::State state, qreal scale) override
    {
        return drawing(size).pixmap(size / scale, scale, mode, state);
    }
    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        return scaledPixmap(size, mode, state, 1);
    }
    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal scale = painter->device()->devicePixelRatioF();
        drawing((QSizeF(rect.size()) * scale).toSize()).paint(painter, rect, Qt::AlignCenter, mode, state);
    }
    QString iconName() override { return m_name; }
    bool isNull() override { return !QIcon::hasThemeIcon(m_name); }
    QIconEngine *clone() const override { return new ToolbarIcon(m_name); }

private:
    /// Looked up anew, because the theme changes with the desktop's colours.
    QIcon drawing(const QSize &size) const
    {
        constexpr int usual = 22;
        if (size.height() > usual && size.height() <= 3 * usual)
            for (const QString &folder : QIcon::themeSearchPaths()) {
                const QString file =
                    QString("%1/%2/actions/%3/%4.svg").arg(folder, QIcon::themeName()).arg(usual).arg(m_name);
                if (QFile::exists(file))
                    return QIcon(file);
            }
        return QIcon::fromTheme(m_name);
    }

    QString m_name;
};

} // namespace

QIcon themeIcon(const QString &name)
{
    chooseIconTheme();
    if (name.isEmpty() || !QIcon::hasThemeIcon(name)) // Qt has one called ""
        return {};
    return QIcon(new ToolbarIcon(name));
}

void setIconOrText(QAbstractButton &button, const QString &icon, const QString &text)
{
    const QIcon found = themeIcon(icon);
    button.setIcon(found);
    button.setText(found.isNull() ? text : QString());
}
