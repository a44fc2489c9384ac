#include "vat/yearplan.h"

#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "vat/storeddeclarations.h"
#include <algorithm>

bool isOwed(const DeclarationPeriod &period, std::span<const VatPeriod> periods)
{
    return owesVatDeclaration(periods, period)
        || hasRows(R"(firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
                      WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND (v."Vat"<>0 OR k."Rodzaj"<>?3))",
                   {period.from(), period.to(), int(EntryKind::Sale)}); // which may be invoiced after that time
}

static bool isSent(int declaration)
{
    return database()
        .value(R"(SELECT coalesce("STATUS",0)+coalesce("STATUS_UE",0)+coalesce("STATUS_UEK",0) FROM firm."VAT7"
                  WHERE "@I"=?1)",
               {declaration})
        .toBool();
}

/// Each day is declared once, also when a firm's way of declaring is changed for a time that is closed already: what is
/// left of a quarter is declared by months then.
static std::vector<DeclarationPeriod> besideClosed(const std::vector<DeclarationPeriod> &owed,
                                                   const std::vector<Vat7Row> &stored, QDate until)
{
    const auto isClosed = [&](QDate from, QDate to) {
        return std::ranges::any_of(stored, [&](const Vat7Row &row) {
            return row.closed && row.period.from() <= to && row.period.to() >= from;
        });
    };
    std::vector<DeclarationPeriod> periods;
    for (const DeclarationPeriod &period : owed) {
        if (!isClosed(period.from(), period.to())) {
            periods.push_back(period);
            continue;
        }
        for (QDate month = period.from(); month <= std::min(period.to(), until); month = month.addMonths(1))
            if (!isClosed(month, month))
                periods.push_back({month.year(), month.month() - 1});
    }
    return periods;
}

std::vector<DeclarationPeriod> Vat7Year::open() const
{
    std::vector<DeclarationPeriod> periods;
    for (const Vat7Row &row : rows)
        if (!row.closed)
            periods.push_back(row.period);
    return periods;
}

std::vector<Vat7Row> declarationsOf(int year)
{
    return storedDeclarations<Vat7Figures>(R"("Rok"=?1)", {year});
}

Vat7Year planYear(int year, QDate until)
{
    Vat7Year plan{.periods = vatPeriodsOf(session().firm().number), .stored = declarationsOf(year)};
    const std::vector<VatPeriod> &periods = plan.periods;
    const auto owedUntil = [&](QDate day) {
        std::vector<DeclarationPeriod> due = dueVat7(year, day, periods);
        std::erase_if(due, [&](const DeclarationPeriod &period) { return !isOwed(period, periods); });
        return besideClosed(due, plan.stored, day);
    };
    const std::vector<DeclarationPeriod> due = owedUntil(until), ofYear = owedUntil(QDate(year, 12, 31));
    const auto in = [](const std::vector<DeclarationPeriod> &list, int month) {
        return std::ranges::find(list, month, &DeclarationPeriod::month);
    };
    for (Vat7Row row : plan.stored) {
        const auto now = in(ofYear, row.period.month);
        if (row.closed) {
            plan.contradictions << contradictions(row.period, periods);
        } else if ((now == ofYear.end() || (*now != row.period && in(due, row.period.month) == due.end()))
                   && !isSent(row.id)) {
            plan.noLongerDue.push_back(std::move(row));
            continue;
        } else if (now != ofYear.end()) {
            row.period = *now;
        }
        plan.rows.push_back(std::move(row));
    }
    for (const DeclarationPeriod &period : due)
        if (std::ranges::none_of(plan.rows, [&](const Vat7Row &row) { return row.period.month == period.month; }))
            plan.rows.push_back({.period = period});
    std::ranges::sort(plan.rows, {}, [](const Vat7Row &row) { return row.period.month; });
    return plan;
}
