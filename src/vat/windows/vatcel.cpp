#include "vat/windows/vatcel.h"

#include "ui/controls/controllooks.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/okcancel.h"
#include <QVBoxLayout>

TfrmVatCel::TfrmVatCel(const QString &form, bool correction, QWidget *parent)
    : QDialog(parent), grpCel(new RadioBox("Cel złożenia formularza", {"złożenie deklaracji", "korekta deklaracji"}))
{
    setWindowTitle("Deklaracja " + form);
    grpCel->choose(correction ? 1 : 0);
    auto *rows = new QVBoxLayout(this);
    rows->addStrut(titleWidth(*this));
    rows->addWidget(grpCel);
    rows->addWidget(new OkCancel(*this));
}

bool TfrmVatCel::isCorrection() const
{
    return grpCel->chosen() != 0;
}

std::optional<bool> askWhetherCorrection(const QString &form, bool byDefault, QWidget *parent)
{
    TfrmVatCel dialog(form, byDefault, parent);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    return dialog.isCorrection();
}
