#include "pit/windows/annualoptions.h"

#include "base/text.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "edecl/windows/evatcel.h"
#include "pit/annual.h"

namespace {

/// The income of an earlier year proves who sends an unsigned return, so it is a secret of this computer's user.
QString incomeName(const Row &row, const DeclarationSubject &subject)
{
    return "owner " + row["@IOwner"].asString() + " income " + QString::number(subject.incomeYear());
}

QString reasonKey(const Declaration &declaration)
{
    return declaration.form == "PIT-28" ? "ePIT28" : "PIT36L";
}

void readOptions(Declaration &declaration, const DeclarationSubject &subject)
{
    DeclarationOptions &options = declaration.options;
    options.reason = DecodeLineBreaks(
        ProgIniReadString(session().firm().section(), reasonKey(declaration), "Tu wpisz uzasadnienie..."));
    options.authorizationData = ProgIniReadBool(u"eDeklaracja", u"BezPodpisu");
    options.previousIncome = Currency::fromText(readSecret(incomeName(declaration.row, subject))).value_or(0);
}

void keepOptions(const Declaration &declaration, const DeclarationSubject &subject)
{
    const DeclarationOptions &options = declaration.options;
    ProgIniWriteString(session().firm().section(), reasonKey(declaration), EncodeLineBreaks(options.reason));
    ProgIniWriteBool(u"eDeklaracja", u"BezPodpisu", options.authorizationData);
    if (!options.previousIncome.isZero())
        writeSecret(incomeName(declaration.row, subject), options.previousIncome.toString());
}

} // namespace

bool askAnnualOptions(Declaration &declaration, bool onPaper, QWidget *parent)
{
    const Row &row = declaration.row;
    const bool lumpSum = declaration.form == "PIT-28";
    const TaxYear year(row["@IOwner"].asInteger(), lumpSum ? TaxKind::Pit28 : settlementOf(row),
                       row["Rok"].asInteger());
    const bool hasDecember = row["Rok"].asInteger() >= firstYearWithDecember;
    const Currency last = hasDecember ? row["Z_miesiac"].asCurrency() : Currency();
    const DeclarationSubject subject{
        .form = lumpSum ? DeclarationSubject::Form::Pit28 : DeclarationSubject::Form::Pit36L,
        .year = row["Rok"].asInteger(),
        .month = row["Miesiac"].asInteger(),
        .quarterly = taxPeriodOf(row).quarterly,
        .advances = lumpSum ? row["T_wplata_poprz"].asCurrency() : SumOfAdvances(year, row, last),
        .lastAdvance = last,
        .onPaper = onPaper,
        .byScale = !lumpSum && settlementOf(row) == TaxKind::Pit5};
    if (!onPaper)
        readOptions(declaration, subject);
    TfrmEVatCel dialog(subject, declaration.options, parent);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    declaration.options = dialog.options();
    constexpr int december = 11;
    if (!lumpSum && hasDecember && declaration.months[december])
        declaration.months[december]->advance = declaration.options.advances.last;
    if (!onPaper)
        keepOptions(declaration, subject);
    if (lumpSum)
        keepStatedPayments(row, declaration.options.advances.paid);
    else
        keepStatedAdvances(year, row, declaration.options.advances);
    return true;
}
