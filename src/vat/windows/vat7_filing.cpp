#include "core/messages.h"
#include "edecl/vat7.h"
#include "edecl/vatoptions.h"
#include "edecl/vatue.h"
#include "edecl/windows/evatcel.h"
#include "edecl/windows/podpis.h"
#include "edecl/windows/vatuek.h"
#include "print/forms/declarations.h"
#include "print/forms/vat/vatsource.h"
#include "print/forms/vat/vatuesource.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include "vat/eucorrections.h"
#include "vat/eusummaries.h"
#include "vat/windows/vat7.h"
#include <QBoxLayout>
#include <QLabel>

// The e-declarations of the VAT-7 window, and VAT-UE and VAT-UEK, which are filled beside it.

/// The month of VAT-UE, where a firm files it monthly but VAT-7 by quarters.
std::optional<int> TfrmVAT7::euMonth()
{
    const int month = (*Table)["Miesiac"].asInteger() + 1;
    if (!filesEuSummariesMonthly({(*Table)["Rok"].asInteger(), month, 1}))
        return {};
    if (!isQuarterly())
        return month;
    QWidget panel;
    auto *row = new QHBoxLayout(&panel);
    auto *chosen = new SpinEdit(1, 12);
    chosen->setValue(month);
    row->addWidget(new QLabel("Miesiąc:"));
    row->addWidget(chosen);
    PanelDialog dialog("Podaj miesiąc dla VAT-UE/K", panel, this);
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        throw AbortError();
    return chosen->value();
}

Declaration TfrmVAT7::vatUe()
{
    return vatUeOf(*Table, euMonth());
}

/// The user enters what is corrected; it is kept for the next time.
Declaration TfrmVAT7::vatUek()
{
    const std::optional<int> month = euMonth();
    const int year = (*Table)["Rok"].asInteger(), kept = month ? *month - 1 : (*Table)["Miesiac"].asInteger();
    QList<EuContractorName> contractors;
    for (const KnownEuContractor &known : euContractors())
        contractors << EuContractorName{known.name, known.contractor};
    QList<EuCorrection> known = storedEuCorrections(year, kept);
    TfrmVATUEK dialog(year, contractors, known, this);
    const auto store = [&] {
        if (storedEuCorrections(year, kept) != known
            && !confirmed(
                "Inny użytkownik zmienił tymczasem korekty za ten okres. Zastąpić je tymi, które tu wpisano?"))
            return false;
        storeEuCorrections(year, kept, dialog.corrections());
        known = storedEuCorrections(year, kept);
        return true;
    };
    const auto filled = [&] { return vatUekOf(*Table, dialog.corrections(), dialog.NumerFormularzaText(), month); };
    dialog.setPrint([&] {
        guarded([&] {
            if (store()) // what is printed may be filed so
                showDeclaration(PrintKind::VatUEK, filled());
        });
    });
    do {
        if (dialog.exec() != QDialog::Accepted)
            throw AbortError();
    } while (!store());
    return filled();
}

void TfrmVAT7::fileElectronically()
{
    using enum TfrmEVatCel::Document;
    Declaration declaration = vatPrintOf(*Table, printout(), isCorrection());
    const DeclarationSubject subject{.year = declaration.year(),
                                     .month = declaration.month(),
                                     .vatForm = declaration.form,
                                     .underway = isUnderway(*Table, EdekTyp::Vat7)};
    declaration.options = storedVatOptions("VAT7", subject.incomeYear());
    declaration.options.correction = isCorrection();
    TfrmEVatCel dialog(subject, declaration.options, this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (dialog.document() == VatUE) {
        const Declaration summary = vatUe();
        checkEuNumbers(summary);
        const bool another = monthInDocument((*Table)["DOK_IMAGE_UE"].asBytes()) != summary.eu.month; // of the quarter
        return fileDeclaration(EdekTyp::VatUE, another, [&](const QString &path) { MakeEVatUE(path, summary); });
    }
    if (dialog.document() == VatUEK) // there may be several for a period
        return fileDeclaration(EdekTyp::VatUEK, true, [this](const QString &path) {
            const Declaration correction = vatUek();
            checkEuNumbers(correction);
            MakeEVatUEK(path, correction);
        });
    if (subject.underway)
        return signAndSend(*Table, EdekTyp::Vat7);
    checkMaySend(); // VAT-UE may be due while its quarter is still open
    declaration.options = dialog.options();
    storeCorrectionReason("VAT7", declaration);
    storeAuthorization(declaration.options, subject.incomeYear());
    fileDeclaration(EdekTyp::Vat7, declaration.options.correction,
                    [&](const QString &path) { MakeEVat7(path, declaration); });
}
