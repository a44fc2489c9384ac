#include "edecl/windows/choicebox.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QRadioButton>

ChoiceBox::ChoiceBox(const QString &title, const QStringList &choices, QWidget *parent)
    : QGroupBox(title, parent), m_buttons(new QButtonGroup(this))
{
    auto *row = new QHBoxLayout(this);
    for (const QString &choice : choices) {
        auto *button = new QRadioButton(choice);
        m_buttons->addButton(button, int(m_buttons->buttons().size()));
        row->addWidget(button);
    }
    setIndex(0);
    connect(m_buttons, &QButtonGroup::idClicked, this, &ChoiceBox::chosen);
}

int ChoiceBox::index() const
{
    return m_buttons->checkedId();
}

void ChoiceBox::setIndex(int index)
{
    m_buttons->button(index)->setChecked(true);
}
