#include "print/forms/vat/vatuesource.h"

#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/taxpayer.h"
#include "vat/eusummaries.h"

namespace {

/// The last month of the row's quarter, counted from 0.
int lastMonthOfQuarter(const Declaration &print)
{
    int month = print.month();
    while (!IsQuarterEndMonth(print.year(), month + 1))
        ++month;
    return month;
}

Declaration begin(const Dataset &vat7, const QString &form, std::optional<int> month)
{
    Declaration print = {.row = currentRow(vat7), .taxpayer = currentTaxpayer()};
    print.form = form;
    if (!filesEuSummariesMonthly({print.year(), print.month() + 1, 1}))
        return print;
    if (!month || *month < 1 || *month > 12)
        throw Error("Proszę wybrać miesiąc, za który ma być złożona informacja " + form + '.');
    print.eu.month = month;
    return print;
}

/// A quarterly form is signed by who signed the VAT-7 of the quarter's last month. False when there is none.
bool signAsLastMonth(Declaration &print)
{
    const int last = lastMonthOfQuarter(print);
    if (print.eu.month || print.row["@VAT7K"].asBoolean() || print.row["@VAT7D"].asBoolean() || last == print.month())
        return true;
    for (const auto &[name, surname, phone, day] : rowsOf<QString, QString, QString, QDate>(
             R"(SELECT "Imie","Nazwisko","Telefon","Data_wyp" FROM firm."VAT7" WHERE "Rok"=?1 AND "Miesiac"=?2)",
             {print.year(), last})) {
        print.row.set({{"Imie", name}, {"Nazwisko", surname}, {"Telefon", phone}, {"Data_wyp", day}});
        return true;
    }
    return false;
}

DeclarationPeriod periodOf(const Declaration &print)
{
    return print.eu.month ? DeclarationPeriod{print.year(), *print.eu.month - 1, VatDeclaration::Monthly}
                          : DeclarationPeriod{print.year(), lastMonthOfQuarter(print), VatDeclaration::Quarterly};
}

} // namespace

void checkEuNumbers(const Declaration &print)
{
    QStringList names;
    if (print.form == "VAT-UE")
        names = euContractorsWithoutNumber(periodOf(print));
    for (const EuCorrection &correction : print.eu.corrections)
        if (const auto [country, number] =
                SplitEuVatNumber(correction.contractor.value_or(correction.contractorBefore));
            number.isEmpty())
            names << "korekta kwoty " + formatAmount(correction.after) + " zł, kraj " + country;
    if (!names.isEmpty())
        throw Error(ErrorKind::FieldRequired, "Brak numeru VAT UE kontrahenta: " + names.join(", "));
}

Declaration vatUeOf(const Dataset &vat7, std::optional<int> month)
{
    Declaration print = begin(vat7, "VAT-UE", month);
    print.eu.summaries = euSummariesOf(periodOf(print));
    if (!signAsLastMonth(print))
        WarningMsg("Brak ostatniego miesiąca kwartału.");
    return print;
}

Declaration vatUekOf(const Dataset &vat7, const QList<EuCorrection> &corrections, const QString &number,
                     std::optional<int> month)
{
    Declaration print = begin(vat7, "VAT-UEK", month);
    print.eu.corrections = corrections;
    print.eu.correctionNumber = number;
    if (!signAsLastMonth(print))
        print.row.set({{"Imie", {}}, {"Nazwisko", {}}, {"Telefon", {}}});
    print.row.set("Data_wyp", WorkingDate());
    return print;
}
