/*
 * Makes one radio button for each text in a group that keeps at most one checked, and finds a
 * button again by its text's place in the list.
 */
#include "ui/controls/radiobox.h"

#include "ui/controls/guarded.h"
#include <QBoxLayout>
#include <QButtonGroup>
#include <QRadioButton>

RadioBox::RadioBox(const QString &title, const QStringList &texts, Qt::Orientation direction)
    : QGroupBox(title), m_buttons(new QButtonGroup(this))
{
    auto *layout = new QBoxLayout(direction == Qt::Vertical ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, this);
    for (const QString &text : texts) {
        auto *button = new QRadioButton(text);
        // The size before adding is the id, so three texts get 0, 1 and 2.
        m_buttons->addButton(button, int(m_buttons->buttons().size()));
        layout->addWidget(button);
    }
    if (direction == Qt::Vertical)
        layout->addStretch(); // in a higher box the texts stay together
    choose(0);
    // idClicked comes from clicks, not from setChecked(), so choose() doesn't call onChange.
    connect(m_buttons, &QButtonGroup::idClicked, this, [this] {
        if (onChange)
            guarded(onChange);
    });
}

int RadioBox::chosen() const
{
    return m_buttons->checkedId();
}

void RadioBox::choose(int place)
{
    if (QAbstractButton *button = m_buttons->button(place))
        button->setChecked(true);
}
