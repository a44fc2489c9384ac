/*
 * Asks for the reason of a correction, remembers it and shows the printout made with it.
 */
#include "edecl/windows/ordzu.h"

#include "edecl/vatoptions.h"
#include "print/forms/declarations.h"
#include "ui/dialogs/okcancel.h"
#include <QPlainTextEdit>
#include <QVBoxLayout>

TfrmOrdZu::TfrmOrdZu(const QString &reason, QWidget *parent)
    : QDialog(parent), memUzasadnienie(new QPlainTextEdit(reason))
{
    setWindowTitle("Uzasadnienie przyczyn korekty");
    memUzasadnienie->setTabChangesFocus(true);
    memUzasadnienie->selectAll();
    auto *rows = new QVBoxLayout(this);
    rows->addWidget(memUzasadnienie);
    rows->addWidget(new OkCancel(*this));
    resize(fontMetrics().averageCharWidth() * 80, fontMetrics().height() * 16);
}

QString TfrmOrdZu::reason() const
{
    return memUzasadnienie->toPlainText();
}

void printOrdZu(const QString &key, Declaration declaration, QWidget *parent)
{
    TfrmOrdZu dialog(storedVatOptions(key, declaration.year()).reason, parent);
    if (dialog.exec() != QDialog::Accepted)
        return;
    // The reason travels inside the declaration, so it must be put there before storing and
    // printing. The declaration was passed by value, so the caller's own keeps its old reason.
    declaration.options.reason = dialog.reason();
    // Stored before the printout is made, so the text is kept even if printing fails.
    storeCorrectionReason(key, declaration);
    Printout printout(PrintKind::OrdZu);
    printout.frame.header = false;
    PrintDeclaration(printout, declaration);
    ShowPrintout(std::move(printout));
}
