#include "ui/dialogs/paneldialog.h"

#include "core/program.h"
#include "core/settings.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrol.h"
#include "ui/controls/guarded.h"
#include "ui/windows/gridwindow.h"
#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QPushButton>

PanelDialog::PanelDialog(const QString &caption, QWidget &panel, QWidget *parent)
    : QDialog(parent), okButton(new QPushButton("OK")), cancelButton(new QPushButton("Anuluj")), m_panel(panel),
      m_home(panel.parentWidget()), m_buttons(new QHBoxLayout), m_enterMoves(enterMovesFocus())
{
    setWindowTitle(caption);
    auto *layout = new QVBoxLayout(this);
    layout->addStrut(titleWidth(*this));
    layout->addWidget(&panel);
    layout->addLayout(m_buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_buttons->addStretch();
    m_buttons->addWidget(okButton);
    m_buttons->addWidget(cancelButton);
    okButton->setDefault(!m_enterMoves);
    okButton->setAutoDefault(!m_enterMoves);
    cancelButton->setAutoDefault(false);
    stopsEnter(*okButton);
    connect(cancelButton, &QPushButton::clicked, this, [this] { done(Cancel); });
    connect(okButton, &QPushButton::clicked, this, [this] {
        guarded([this] {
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
    m_panel.hide();
    m_panel.setParent(m_home);
}

QPushButton *PanelDialog::addButton(const QString &text)
{
    auto *button = new QPushButton(text);
    button->setAutoDefault(false);
    m_buttons->insertWidget(0, button);
    return button;
}

PanelDialog::Result PanelDialog::Execute()
{
    return Result(exec());
}

void PanelDialog::showEvent(QShowEvent *event)
{
    QDialog::showEvent(event);
    FocusControlOrFirst(Focus::Set, m_panel);
}

void PanelDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1 && program().showHelp)
        program().showHelp(HelpTopic);
    else if (event->key() == Qt::Key_Escape)
        cancelButton->click();
    else
        QDialog::keyPressEvent(event);
}

/// Delete takes the choice out of a list of fixed texts; data-aware controls do that themselves.
static bool clearChoice(QWidget &control)
{
    auto *combo = qobject_cast<QComboBox *>(&control);
    if (!combo || combo->isEditable() || dynamic_cast<DBControl *>(&control) || combo->objectName() == "IndexCombo")
        return false;
    combo->setCurrentIndex(-1);
    return true;
}

bool PanelDialog::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || watched != focusWidget())
        return false;
    auto &key = static_cast<QKeyEvent &>(*event);
    if (key.key() == Qt::Key_PageDown && isOnly(key, Qt::AltModifier)) {
        okButton->click();
        return true;
    }
    if (key.key() == Qt::Key_Delete || key.key() == Qt::Key_Backspace)
        return clearChoice(*focusWidget());
    return m_enterMoves && enterKey(*focusWidget(), key);
}
