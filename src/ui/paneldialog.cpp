/*
 * Shows a borrowed panel in a modal dialog with OK and Anuluj, and gives the panel back to its
 * former parent at the end. `Execute` sets the focus and runs the dialog; both buttons end it
 * through `done`, whose value becomes the `Result`. The keys handled here click the same buttons,
 * so handlers connected to them run for keys too.
 */
#include "ui/paneldialog.h"

#include "core/program.h"
#include "core/settings.h"
#include "ui/gridwindow.h"
#include "ui/guarded.h"
#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QPushButton>

// `m_home` must take the panel's parent here, because adding the panel to the layout makes the
// dialog its parent.
PanelDialog::PanelDialog(const QString &caption, QWidget &panel, QWidget *parent)
    : QDialog(parent), okButton(new QPushButton("OK")), cancelButton(new QPushButton("Anuluj")), m_panel(panel),
      m_home(panel.parentWidget()), m_buttons(new QHBoxLayout), m_enterMoves(enterMovesFocus())
{
    setWindowTitle(caption);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(&panel);
    layout->addLayout(m_buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_buttons->addStretch();
    m_buttons->addWidget(okButton);
    m_buttons->addWidget(cancelButton);
    okButton->setDefault(!m_enterMoves);
    okButton->setAutoDefault(!m_enterMoves);
    // Where Enter moves the focus, OK is neither default nor auto-default, or Enter would press it
    // instead.
    stopsEnter(*okButton);
    connect(cancelButton, &QPushButton::clicked, this, [this] { done(Cancel); });
    connect(okButton, &QPushButton::clicked, this, [this] {
        guarded([this] {
            // An exception from `onOk` skips `done(Ok)`, so the dialog stays open with what was
            // entered.
            if (onOk)
                onOk();
            done(Ok);
        });
    });
    panel.show();
    qApp->installEventFilter(this);
}

PanelDialog::~PanelDialog()
{
    // Without a change of parent, `QDialog`'s destructor would delete the panel as a child.
    m_panel.hide();
    m_panel.setParent(m_home);
}

// Each new button goes to the far left, so the one added last stands first. It never answers Enter
// by auto-default.
QPushButton *PanelDialog::addButton(const QString &text)
{
    auto *button = new QPushButton(text);
    button->setAutoDefault(false);
    m_buttons->insertWidget(0, button);
    return button;
}

PanelDialog::Result PanelDialog::Execute()
{
    focusControlOrFirst(m_panel);
    return Result(exec());
}

void PanelDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown && isOnly(*event, Qt::AltModifier))
        okButton->click();
    else if (event->key() == Qt::Key_F1 && program().showHelp)
        program().showHelp(HelpTopic);
    else if (event->key() == Qt::Key_Escape)
        cancelButton->click();
    else
        QDialog::keyPressEvent(event);
}

// The filter sits on the application and sees a key press several times, at the window and at
// parent widgets. Only the one at the focused widget counts.
bool PanelDialog::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || watched != focusWidget() || !m_enterMoves)
        return false;
    return enterKey(*focusWidget(), static_cast<QKeyEvent &>(*event));
}
