#include "ledger/vatperiods.h"

#include "core/opendatabase.h"
#include "core/session.h"

std::vector<VatPeriod> VatPeriodsOf(int firm)
{
    std::vector<VatPeriod> periods;
    for (const QVariantList &row : database().select(
             R"(SELECT "Od","Do","EnableVat","Vat7K","Vat7D","ProcSO" FROM bin."VATTYPE" WHERE "@IFirma"=?1
                ORDER BY "Od")",
             {firm})) {
        const VatDeclaration declaration = row[3].toBool() ? VatDeclaration::Quarterly
            : row[4].toBool()                              ? VatDeclaration::WithAdvances
                                                           : VatDeclaration::Monthly;
        periods.push_back({row[0].toDate(), row[1].toDate(), row[2].toBool(), declaration, {}});
        if (!row[5].isNull())
            periods.back().taxedShare = Currency::fromDouble(row[5].toDouble());
    }
    return periods;
}

VatPeriod VatStatusAt(QDate date)
{
    return vatStatusAt(VatPeriodsOf(session().firm().number), date);
}
