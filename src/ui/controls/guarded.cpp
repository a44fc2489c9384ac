#include "ui/controls/guarded.h"

#include "core/exceptions.h"
#include <QLabel>
#include <QMenu>
#include <QPushButton>

void guarded(const std::function<void()> &action)
{
    showErrors(action);
}

bool guardedKey(const std::function<bool()> &action)
{
    bool done = true;
    guarded([&] { done = action(); });
    return done;
}

ButtonHeld::ButtonHeld(QAction &button) : m_button(button)
{
    m_button.setCheckable(true);
    m_button.setChecked(true);
}

ButtonHeld::~ButtonHeld()
{
    m_button.setCheckable(false); // and so it isn't checked
}

QPushButton *commandButton(const QString &text, const std::function<void()> &click)
{
    auto *button = new QPushButton(text);
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, [click] { guarded(click); });
    return button;
}

QLabel *labelFor(const QString &text, QWidget *control)
{
    auto *label = new QLabel(text);
    label->setBuddy(control);
    return label;
}

void emptyMenu(QMenu &menu)
{
    menu.clear();
    qDeleteAll(menu.findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
}

QAction *addEntry(QMenu &menu, const QString &text, const std::function<void()> &click)
{
    QAction *entry = menu.addAction(text);
    // Not for the menu, which drops its connections to an entry that is moved to another place.
    QObject::connect(entry, &QAction::triggered, entry, [click] { guarded(click); });
    return entry;
}
