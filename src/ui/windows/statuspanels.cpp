/*
 * Shows a line of labels that are made when first written to and hidden while empty. Writers go
 * through panel, which fills the line up to the number asked for; readers make nothing. Clicks on
 * the labels reach `click` through the event filter.
 */
#include "ui/windows/statuspanels.h"

#include "ui/controls/guarded.h"
#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>

StatusPanels::StatusPanels(QWidget *parent) : QWidget(parent)
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(2, 1, 2, 1);
    layout->setSpacing(3);
    layout->addStretch();
}

QLabel &StatusPanels::panel(int number)
{
    // Numbers may be skipped: writing to panel 3 of an empty line makes 0 to 3, the first three
    // hidden.
    while (m_panels.size() <= number) {
        auto *label = new QLabel(this);
        label->setFrameShape(QFrame::StyledPanel);
        label->setMargin(1);
        label->setVisible(false);
        label->installEventFilter(this);
        // The stretch stays last, as each label goes in just before it.
        static_cast<QBoxLayout *>(layout())->insertWidget(int(m_panels.size()), label);
        m_panels.append(label);
    }
    return *m_panels[number];
}

void StatusPanels::setText(int number, const QString &text)
{
    panel(number).setText(text);
    panel(number).setVisible(!text.isEmpty());
}

QString StatusPanels::text(int number) const
{
    return number < m_panels.size() ? m_panels[number]->text() : QString();
}

// Panels with an icon have no text and are left out. From 1, with "A", " B " and "", the result is
// "B".
QString StatusPanels::rowsText(int from, bool highlightedOnly) const
{
    QStringList texts;
    for (int panel = from; panel < count(); ++panel)
        if (const QString own = text(panel).trimmed(); !own.isEmpty())
            texts.append(own);
    if (highlightedOnly)
        texts.append("TYLKO PODŚWIETLONE POZYCJE");
    return texts.join(", ");
}

void StatusPanels::setIcon(int number, const QIcon &icon)
{
    panel(number).setPixmap(icon.pixmap(16, 16, QIcon::Normal, QIcon::Off));
    panel(number).setVisible(!icon.isNull());
}

void StatusPanels::setHint(int number, const QString &hint)
{
    panel(number).setToolTip(hint);
}

bool StatusPanels::eventFilter(QObject *watched, QEvent *event)
{
    const auto number = m_panels.indexOf(watched);
    if (event->type() == QEvent::MouseButtonRelease && number >= 0 && click)
        guarded([&] { click(int(number)); });
    return false;
}
