/*
 * Reads the VAT periods of a firm, answers questions about its status on a day, and writes back
 * the share of taxed sales. `periodsFrom` builds the periods for both ways of reading them.
 * `taxedShareOf` joins the VAT registers with sales made without VAT and leaves the arithmetic to
 * `sumYearSales` and `taxedShare`. `SaveTaxedShareToVatParams` has the new periods worked out in
 * memory before it opens a transaction to store them.
 */
#include "entries/vatperiods.h"

#include "core/knownrows.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "entries/closeddeclarations.h"
#include "entries/taxedshare.h"

// The columns must stay in step with the tuple in `periodsFrom` and the types in both
// `vatPeriodsOf`. The order matters too: `withTaxedShare` takes the front as the first period and
// the back as the last.
static const char periodsOfFirm[] = R"(SELECT "Od","Do","EnableVat","Vat7K","Vat7D","ProcSO" FROM bin."VATTYPE"
                                       WHERE "@IFirma"=?1 ORDER BY "Od")";

static std::vector<VatPeriod>
periodsFrom(const std::vector<std::tuple<QDate, QDate, bool, bool, bool, std::optional<Currency>>> &rows)
{
    std::vector<VatPeriod> periods;
    for (const auto &[from, to, vatPayer, quarterly, withAdvances, taxedShare] : rows) {
        // If both flags are set, quarterly wins.
        const VatDeclaration declaration = quarterly ? VatDeclaration::Quarterly
            : withAdvances                           ? VatDeclaration::WithAdvances
                                                     : VatDeclaration::Monthly;
        periods.push_back({from, to, vatPayer, declaration, taxedShare});
    }
    return periods;
}

std::vector<VatPeriod> vatPeriodsOf(int firm)
{
    return periodsFrom(knownRowsOf<QDate, QDate, bool, bool, bool, std::optional<Currency>>(periodsOfFirm, {firm}));
}

std::vector<VatPeriod> vatPeriodsOf(Database &general, int firm)
{
    return periodsFrom(rowsOf<QDate, QDate, bool, bool, bool, std::optional<Currency>>(general, periodsOfFirm, {firm}));
}

VatPeriod VatStatusAt(QDate date)
{
    return vatStatusAt(vatPeriodsOf(session().firm().number), date);
}

VatDeclaration vatDeclarationOf(QDate day)
{
    return vatDeclarationOf(vatPeriodsOf(session().firm().number), day);
}

bool paysVatIn(QDate day)
{
    const std::vector<VatPeriod> periods = vatPeriodsOf(session().firm().number);
    const QDate last = lastMonthOfVatDeclaration(day);
    const DeclarationPeriod declared{last.year(), last.month() - 1, vatDeclarationOf(periods, day)};
    // Paying on either edge of the period is enough: a firm that declares quarterly and pays from
    // 1 March does so for the whole first quarter.
    return vatStatusAt(periods, declared.from()).vatPayer || vatStatusAt(periods, declared.to()).vatPayer;
}

bool droveTaxi()
{
    return !database()
                .value(
                    R"(SELECT 1 FROM firm."KSIEGA" WHERE "Rodzaj"=?1 AND "Data wystawienia" BETWEEN ?2 AND ?3 LIMIT 1)",
                    {int(EntryKind::Taxi), WorkingPeriodBegin(), WorkingPeriodEnd()})
                .isNull();
}

std::optional<Currency> taxedShareOf(int firm, int year)
{
    std::vector<RegisterRow> rows = registerRowsOf(firm, year);
    // Has to be asked before sales without VAT are added, or these alone would yield a share of 0
    // instead of nothing.
    if (rows.empty())
        return {};
    for (const auto &month : salesWithoutVat(firm, year))
        rows.insert(rows.end(), month.begin(), month.end());
    return taxedShare(sumYearSales(rows), year);
}

YearRegisters salesWithoutVat(int firm, int year)
{
    const std::vector<VatPeriod> periods = vatPeriodsOf(firm);
    const QDate begin(year, 1, 1), end(year, 12, 31);
    YearRegisters months;
    // A firm that pays on 1 January and has no period without VAT starting in the year needs no
    // query: all months stay empty.
    if (vatStatusAt(periods, begin).vatPayer && std::ranges::none_of(periods, [year](const VatPeriod &period) {
            return period.from.year() == year && !period.vatPayer;
        }))
        return months;
    const QString folder = database().root() + "/DANE." + QString::number(firm);
    // Summed by day, not by month, as the status may change within a month. Sales of fixed assets
    // are left out, as in `sumYearSales`.
    for (const auto &[day, net] : rowsOf<QDate, Currency>(
             QString(R"(SELECT "Data wpisu",sum("Przychod") FROM %1."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2
                        AND "Rodzaj" IN %2 AND coalesce("SprzedazST",0)=0 GROUP BY "Data wpisu" ORDER BY "Data wpisu")")
                 .arg(database().schema(folder), saleKinds.sql()),
             {begin, end}))
        if (day.isValid() && !vatStatusAt(periods, day).vatPayer && !net.isZero())
            months[std::size_t(day.month() - 1)].push_back({.entry = EntryKind::Sale, .rate = VatRate::Zw, .net = net});
    return months;
}

void SaveTaxedShareToVatParams(int year, Currency share, std::vector<VatPeriod> &periods)
{
    const int firm = session().firm().number;
    // It is the firm's first year if no VAT row is dated before its first period. Without any
    // periods there is nothing to move, and the answer is false.
    const bool isFirstYear = !periods.empty()
        && database()
               .value(R"(SELECT 1 FROM firm."KSIEGVAT" WHERE "Data Vat"<?1 LIMIT 1)", {periods.front().from})
               .isNull();
    // May throw; as the transaction isn't open yet, nothing has been written then.
    const std::vector<VatPeriod> now = withTaxedShare(periods, year, share, isFirstYear);
    Transaction together(database(), database().installationFolder());
    // Leaves without a commit and without telling the caller, whose `periods` stay as they were.
    if (vatPeriodsOf(firm) != periods)
        return;
    for (const VatPeriod &period : now) {
        // A missing share is stored as null, not 0: `periodOfShareFor` passes over periods without
        // one, but would accept a 0.
        const QVariant taxed = period.taxedShare ? QVariant::fromValue(*period.taxedShare) : QVariant();
        // Periods are recognised by their start, which `withTaxedShare` doesn't change. Of
        // existing ones it alters just the end and the share, so the update writes these two.
        if (std::ranges::find(periods, period.from, &VatPeriod::from) != periods.end())
            database().exec(R"(UPDATE bin."VATTYPE" SET "Do"=?3,"ProcSO"=?4 WHERE "@IFirma"=?1 AND "Od"=?2)",
                            {firm, period.from, period.to, taxed});
        else
            database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat","Vat7K","Vat7D","Vat7Typ",
                                                         "ProcSO")
                               VALUES(next_key('bin','VATTYPE'),?1,?2,?3,?4,?5,?6,?7,?8))",
                            {firm, period.from, period.to, period.vatPayer,
                             period.declaration == VatDeclaration::Quarterly,
                             period.declaration == VatDeclaration::WithAdvances, int(period.declaration), taxed});
    }
    together.commit();
    // Only after the commit does the caller's list follow, so that it matches what is stored.
    periods = now;
}
