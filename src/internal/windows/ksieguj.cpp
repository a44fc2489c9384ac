#include "internal/windows/ksieguj.h"

#include "ui/controls/icons.h"
#include "ui/dialogs/paneldialog.h"
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

std::optional<ToBook> askWhatToBook(bool onlyCurrent, ToBook proposed, QWidget *parent)
{
    QGroupBox panel("Dowód wewnętrzny");
    auto *rows = new QVBoxLayout(&panel);
    auto *current = new QRadioButton("&Bieżący"), *all = new QRadioButton("&Wszystkie");
    rows->addWidget(current);
    rows->addWidget(all);
    (proposed == ToBook::All ? all : current)->setChecked(true);
    all->setEnabled(!onlyCurrent);
    PanelDialog dialog("KSIĘGUJ", panel, parent);
    dialog.setWindowIcon(themeIcon("view-financial-transfer-reconcile"));
    dialog.okButton->setText("Wy&konaj");
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    return all->isChecked() ? ToBook::All : ToBook::Current;
}
