#include "pit/forecast.h"

#include "base/errors.h"
#include "core/detailrows.h"
#include "core/opendatabase.h"
#include "firms/dtmowners.h"
#include "pit/taxyear.h"

int forecastYear(QDate today)
{
    return today.year() + (today.month() >= 6 ? 1 : 0);
}

FixedAdvance fixedAdvanceFor(int owner, int base, int year)
{
    const bool linear = modeAt(TaxModesOf(owner).income, QDate(base, 12, 31)).linear;
    const QVariantList december = database()
                                      .select(R"(SELECT "R_dochod" FROM bin."PIT5" WHERE "@IOwner"=?1 AND "Rok"=?2
                                                 AND "Miesiac"=11 AND coalesce("@PIT5L",0)=?3)",
                                              {owner, base, linear})
                                      .value(0);
    if (december.isEmpty())
        throw Error(QString("Ten właściciel nie ma rozliczonego podatku PIT za rok %1, nie ma możliwości prognozowania "
                            "kwoty zaliczki.")
                        .arg(base));
    const Currency income = Currency::fromDouble(december[0].toDouble());
    const Row row = StoredRows("OWNERS", R"("@I"=?1)", {owner}).value(0);
    const Currency byScale =
        scaleTax(income, taxScaleAt(QDate(year, 12, 31), true), RateLimit(row["Ograniczenie_podatku"].asInteger()),
                 row["Kwota_wolna"].asBoolean())
        / 12;
    const Currency flat = income.share(19, 1200);
    const FixedAdvance advance{std::min(byScale, flat), byScale > flat};
    if (advance.amount <= 0)
        throw Error("Prognozowana kwota wynosi 0.00 PLN.");
    return advance;
}

void checkTaxPeriods(int owner, int year)
{
    const auto modes = TaxModesOf(owner).income;
    if (modes.empty())
        throw Error("Ten właściciel nie ma jeszcze żadnych wpisów w tabeli PODATKI-PODATEK DOCHODOWY.");
    if (modes.back().period.from.year() > year)
        throw Error(QString("Aby kwota zaliczki mogła zostać poprawnie wpisania, ostatnim wpisem w tabeli "
                            "PODATKI-PODATEK DOCHODOWY powinien być wpis dotyczący roku %1 lub lat poprzednich.")
                        .arg(year));
}

void setFixedAdvance(int year, const FixedAdvance &advance)
{
    QzTable &periods = dataModule<TdtmOwners>().tblPitType;
    periods.EnsureOpen();
    periods.last();
    if (periods["Od"].asDate().year() < year) {
        if (periods["Do"].isNull()) {
            EditWithRetry(periods);
            periods["Do"] = QDate(year - 1, 12, 31);
            PostWithFieldCheck(periods);
        }
        periods.append();
        periods["Od"] = QDate(year, 1, 1);
    } else {
        EditWithRetry(periods);
    }
    periods["KwotaUpr"] = advance.amount;
    periods["Pit5L"] = advance.linear;
    periods["Pit5K"] = false;
    PostWithFieldCheck(periods);
}
