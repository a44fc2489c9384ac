#include "edecl/windows/ordzu.h"

#include "edecl/vatoptions.h"
#include "print/forms/declarations.h"
#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QVBoxLayout>

TfrmOrdZu::TfrmOrdZu(const QString &reason, QWidget *parent)
    : QDialog(parent), memUzasadnienie(new QPlainTextEdit(reason))
{
    setWindowTitle("Uzasadnienie przyczyn korekty");
    memUzasadnienie->setTabChangesFocus(true);
    memUzasadnienie->selectAll();
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    buttons->addButton("&Anuluj", QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *rows = new QVBoxLayout(this);
    rows->addWidget(memUzasadnienie);
    rows->addWidget(buttons);
    resize(fontMetrics().averageCharWidth() * 80, fontMetrics().height() * 16);
}

QString TfrmOrdZu::reason() const
{
    return memUzasadnienie->toPlainText();
}

void PrintOrdZu(const QString &key, Declaration declaration, QWidget *parent)
{
    TfrmOrdZu dialog(storedVatOptions(key, declaration.year()).reason, parent);
    if (dialog.exec() != QDialog::Accepted)
        return;
    declaration.options.reason = dialog.reason();
    storeCorrectionReason(key, declaration);
    Printout printout(PrintKind::OrdZu);
    printout.frame.header = false;
    PrintDeclaration(printout, declaration);
    ShowPrintout(std::move(printout));
}
