#include "assets/depreciation.h"

#include <algorithm>
#include <map>

bool changesValue(OperationKind kind)
{
    using enum OperationKind;
    return kind == Acceptance || kind == Improvement || kind == Revaluation || kind == Correction;
}

bool isDisposal(OperationKind kind)
{
    return kind >= OperationKind::Liquidation;
}

AssetWorth worthAfter(const QList<AssetOperation> &operations)
{
    AssetWorth worth;
    for (const AssetOperation &operation : operations)
        if (changesValue(operation.kind))
            worth.add(operation);
    return worth;
}

Currency leastToWriteOff(const QList<AssetOperation> &operations, TRokMiesiac month)
{
    AssetWorth worth;
    std::map<TRokMiesiac, Currency> left; // at the end of months with operations
    for (const AssetOperation &operation : operations)
        if (changesValue(operation.kind)) {
            worth.add(operation);
            left[TRokMiesiac::of(operation.date)] = worth.toWriteOff();
        }
    auto now = left.upper_bound(month);
    if (now != left.begin())
        --now;
    Currency least = now == left.end() ? Currency() : now->second;
    for (; now != left.end(); ++now)
        least = std::min(least, now->second);
    return least;
}

std::optional<Currency> MonthlyWriteOff(DepreciationMethod method, Currency value, double rate, double factor)
{
    if (method == DepreciationMethod::OneOff)
        return value.rounded();
    if (value.isZero() || rate == 0 || factor == 0)
        return {};
    return Currency::fromDouble(RoundDecimal(-2, rate * value.toDouble() * factor / 1200));
}

namespace {

constexpr int longestPlan = 1200; // months

TRokMiesiac next(TRokMiesiac month)
{
    month.NextMonth();
    return month;
}

/// The first month in which an operation changes the write-offs.
TRokMiesiac actsFrom(const AssetOperation &operation)
{
    const TRokMiesiac own = TRokMiesiac::of(operation.date);
    if (operation.kind == OperationKind::Acceptance)
        return own;
    return operation.fromJanuary ? TRokMiesiac{own.rok + 1, 1} : next(own);
}

/// Goes through the months one by one.
class Planner {
public:
    Planner(const DepreciationTerms &terms, const QList<AssetOperation> &operations, const QList<PlanMonth> &decided)
        : m_terms(terms), m_operations(operations), m_decided(decided)
    {
        for (const AssetOperation &operation : operations) {
            const TRokMiesiac month = TRokMiesiac::of(operation.date);
            if (operation.kind == OperationKind::Acceptance && !m_accepted)
                m_accepted = month;
            if (isDisposal(operation.kind) && !m_disposed)
                m_disposed = month;
            if (changesValue(operation.kind))
                m_lastChange = std::max({m_lastChange, month, actsFrom(operation)});
        }
        for (const PlanMonth &month : decided) {
            if (month.writtenOff)
                m_lastDone = std::max(m_lastDone, month.month);
            if (month.typed && month.plan && !month.plan->isZero())
                m_lastTyped = std::max(m_lastTyped, month.month);
        }
        if (m_accepted)
            m_firstYear = next(*m_accepted).rok;
        if (m_disposed) {
            m_lastPlanned = *m_disposed;
            if (!terms.inMonthOfDisposal)
                m_lastPlanned->PriorMonth();
        }
    }

    QList<PlanMonth> run(std::optional<TRokMiesiac> until)
    {
        QList<PlanMonth> rows;
        if (!m_accepted)
            return rows;
        for (TRokMiesiac month = *m_accepted; rows.size() < longestPlan; month.NextMonth()) {
            rows << planned(month, rows.isEmpty() ? PlanMonth() : rows.last());
            if (m_disposed ? month >= *m_disposed : isOver(month) && (!until || month >= *until))
                break;
        }
        return rows;
    }

private:
    PlanMonth planned(TRokMiesiac month, const PlanMonth &previous)
    {
        PlanMonth row{.month = month};
        if (month.miesiac == 1)
            m_beforeYear = m_writtenOff;
        takeOperations(row, previous);
        while (m_place < m_decided.size() && m_decided[m_place].month < month)
            ++m_place;
        const PlanMonth *decided =
            m_place < m_decided.size() && m_decided[m_place].month == month ? &m_decided[m_place] : nullptr;
        if (month <= m_lastDone)
            keep(row, decided);
        else if (decided && decided->typed && decided->plan)
            takeTyped(row, *decided->plan);
        else
            plan(row);
        sumUp(row, previous);
        return row;
    }

    void takeOperations(PlanMonth &row, const PlanMonth &previous)
    {
        row.valueBefore = previous.value;
        bool anyActs = false;
        for (const AssetOperation &operation : m_operations) {
            if (!changesValue(operation.kind))
                continue;
            if (TRokMiesiac::of(operation.date) == row.month) {
                m_now.add(operation);
                (operation.value.sign() > 0 ? row.valueAdded : row.valueTaken) += operation.value.abs();
                (operation.depreciation.sign() > 0 ? row.added : row.taken) += operation.depreciation.abs();
                m_least = leastToWriteOff(m_operations, row.month);
            }
            anyActs = anyActs || actsFrom(operation) == row.month;
        }
        if (anyActs) // all of them by date: one that waits for January doesn't bring back the rate of its day
            m_acting = actingIn(row.month);
        row.rate = rate();
        row.factor = factor();
        if (declines() && yearAmount() < straightYearAmount())
            m_straight = true;
    }

    AssetWorth actingIn(TRokMiesiac month) const
    {
        QList<AssetOperation> acting = m_operations;
        acting.removeIf([month](const AssetOperation &operation) { return actsFrom(operation) > month; });
        return worthAfter(acting);
    }

    /// A month that is written off, or lies before one that is.
    void keep(PlanMonth &row, const PlanMonth *decided)
    {
        if (isPlanned(row.month) && !left().isZero() && !(decided && decided->typed))
            ++m_months;
        if (!decided) { // old books begin with the month after the acceptance
            if (row.month == *m_accepted)
                row.plan = row.writtenOff = Currency();
            return;
        }
        row.plan = decided->plan;
        row.typed = decided->typed;
        row.writtenOff = decided->writtenOff;
        row.rate = decided->rate;
        row.factor = decided->factor;
        m_writtenOff += row.writtenOff.value_or(Currency());
    }

    void takeTyped(PlanMonth &row, Currency amount)
    {
        if (endsPeriod(row.month)) // in place of all that the period would have had
            m_period = {};
        row.typed = true;
        row.plan = std::clamp(amount, Currency(), positive(left() - m_period));
        m_writtenOff += *row.plan;
    }

    void plan(PlanMonth &row)
    {
        if (row.month == *m_accepted)
            row.plan = Currency();
        if (isPlanned(row.month)) {
            const Currency rest = left() - m_period;
            Currency amount = std::min(monthAmount(row.month), positive(rest));
            if (amount.sign() > 0) {
                ++m_months;
                if ((rest - amount).raw() <= m_months * Currency::scale / 200)
                    amount = rest;
                m_period += amount;
            }
        }
        if (endsPeriod(row.month) && !m_period.isZero()) {
            row.plan = m_period;
            m_writtenOff += m_period;
            m_period = {};
        }
    }

    /// Where what came together since the last write-off is written off.
    bool endsPeriod(TRokMiesiac month) const
    {
        return m_terms.periodicity == Periodicity::Monthly || month.miesiac == 12 || month == m_lastPlanned
            || (m_terms.periodicity == Periodicity::Quarterly && month.miesiac % 3 == 0)
            || m_terms.method == DepreciationMethod::OneOff;
    }

    void sumUp(PlanMonth &row, const PlanMonth &previous) const
    {
        const bool sameYear = previous.month.rok == row.month.rok;
        row.before = sameYear ? previous.depreciation - previous.ofYear : previous.depreciation;
        row.ofYear = (sameYear ? previous.ofYear : Currency()) + row.writtenOff.value_or(Currency());
        if (row.month == m_disposed) { // all of it leaves the books
            row.valueTaken = row.valueBefore + row.valueAdded;
            row.taken = row.before + row.added + row.ofYear;
        } else
            row.plannedBookValue = m_now.value - m_now.depreciation - m_writtenOff;
        row.value = row.valueBefore + row.valueAdded - row.valueTaken;
        row.depreciation = row.before + row.added - row.taken + row.ofYear;
    }

    bool isPlanned(TRokMiesiac month) const
    {
        return (month > *m_accepted || m_terms.method == DepreciationMethod::OneOff)
            && (!m_lastPlanned || month <= *m_lastPlanned) && (!isFirstYearOf30(month) || month.miesiac == 12);
    }
    bool isFirstYearOf30(TRokMiesiac month) const
    {
        return m_terms.method >= DepreciationMethod::StraightLine30 && month.rok <= m_firstYear;
    }

    double rate() const { return m_acting.rate.value_or(m_terms.rate); }
    double factor() const { return m_acting.factor.value_or(m_terms.factor); }
    bool declines() const
    {
        return !m_straight
            && (m_terms.method == DepreciationMethod::Declining || m_terms.method == DepreciationMethod::Declining30);
    }
    // Times 100, and unrounded: from the year on in which the declining amount is lower than the straight one.
    double yearAmount() const
    {
        return (m_acting.value - m_acting.depreciation - m_beforeYear).toDouble() * rate() * factor();
    }
    double straightYearAmount() const { return m_acting.value.toDouble() * rate() - 1e-6; }

    Currency monthAmount(TRokMiesiac month) const
    {
        using enum DepreciationMethod;
        if (m_terms.method == OneOff)
            return positive(left());
        if (isFirstYearOf30(month))
            return m_acting.value.share(30, 100, 2);
        const Currency base = declines() ? m_acting.value - m_acting.depreciation - m_beforeYear : m_acting.value;
        const bool withoutFactor = m_straight; // of the declining balance
        return MonthlyWriteOff(StraightLine, base, rate(), withoutFactor ? 1 : factor()).value_or(Currency());
    }

    /// What is still to be written off; a decrease counts even before its time, an increase when it acts.
    Currency left() const { return positive(std::min(m_least, m_acting.toWriteOff()) - m_writtenOff); }

    bool isOver(TRokMiesiac month) const
    {
        if (month < m_lastChange || month < m_lastDone || !m_period.isZero())
            return false;
        if (left().isZero())
            return true;
        return !isFirstYearOf30(next(month)) && month >= m_lastTyped && monthAmount(next(month)).sign() <= 0;
    }

    const DepreciationTerms &m_terms;
    const QList<AssetOperation> &m_operations;
    const QList<PlanMonth> &m_decided; ///< by month
    qsizetype m_place = 0; ///< in them

    std::optional<TRokMiesiac> m_accepted, m_disposed, m_lastPlanned;
    TRokMiesiac m_lastChange, m_lastDone, m_lastTyped;
    int m_firstYear = 0; ///< with write-offs

    AssetWorth m_now; ///< with all operations so far
    AssetWorth m_acting; ///< with those that act already
    Currency m_least; ///< to write off, now and whatever comes
    bool m_straight = false; ///< the declining balance has come to the straight line, and stays there
    Currency m_writtenOff; ///< done and planned, without what operations brought
    Currency m_beforeYear; ///< the same at the last turn of the year
    Currency m_period; ///< planned since the last write-off
    int m_months = 0; ///< whose amounts were reckoned, each with its rounding
};

} // namespace

QList<PlanMonth> depreciationPlan(const DepreciationTerms &terms, const QList<AssetOperation> &operations,
                                  const QList<PlanMonth> &decided, std::optional<TRokMiesiac> until)
{
    return Planner(terms, operations, decided).run(until);
}
