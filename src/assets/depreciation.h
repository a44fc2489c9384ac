#pragma once

#include "base/currency.h"
#include "base/yearmonth.h"
#include <QList>
#include <optional>

enum class DepreciationMethod { OneOff, StraightLine, Declining, StraightLine30, Declining30 };
enum class Periodicity { Monthly, Quarterly, Yearly };

/// What happens to an asset, as its operations are stored.
enum class OperationKind {
    Acceptance,
    Move,
    NewPerson,
    Improvement,
    Revaluation,
    Correction,
    Liquidation,
    Sale,
    Transfer
};
bool changesValue(OperationKind kind);
bool isDisposal(OperationKind kind);

/// An operation as one track sees it.
struct AssetOperation {
    OperationKind kind = OperationKind::Acceptance;
    QDate date;
    Currency value; ///< added to the asset's value, or taken off
    Currency depreciation; ///< the same of what is written off: at the acceptance what a former owner wrote off
    Currency notDepreciated; ///< part of the value that is never written off
    bool fromJanuary = false; ///< the write-offs of its year stay as they are
    std::optional<double> rate, factor; ///< from then on; none: as before
};

/// What operations have made of an asset, without its own write-offs.
struct AssetWorth {
    Currency value, depreciation, notDepreciated;
    std::optional<double> rate, factor; ///< the last ones

    void add(const AssetOperation &operation)
    {
        value += operation.value;
        depreciation += operation.depreciation;
        notDepreciated += operation.notDepreciated;
        rate = operation.rate ? operation.rate : rate;
        factor = operation.factor ? operation.factor : factor;
    }
    Currency toWriteOff() const { return value - depreciation - notDepreciated; }
};
AssetWorth worthAfter(const QList<AssetOperation> &operations);
/// The least that operations, by date, leave to write off at the end of `month` or of any later one. Whoever has
/// written off more by then passes the asset's value.
Currency leastToWriteOff(const QList<AssetOperation> &operations, TRokMiesiac month);

/// What one track is written off by.
struct DepreciationTerms {
    DepreciationMethod method = DepreciationMethod::StraightLine;
    Periodicity periodicity = Periodicity::Monthly;
    double rate = 0; ///< percent a year, where no operation tells another one
    double factor = 1;
    bool inMonthOfDisposal = true;
};

/// A month of the plan, with the sums as they stand in the books at its end.
struct PlanMonth {
    TRokMiesiac month;
    std::optional<Currency> plan; ///< none in months without a planned write-off
    std::optional<Currency> writtenOff; ///< none while it isn't done; done with 0 is 0
    bool typed = false; ///< the user decided on `plan`

    Currency valueBefore, valueAdded, valueTaken, value;
    /// `ofYear` are the write-offs done since January; `before` is without them, so that before + added - taken +
    /// ofYear = depreciation.
    Currency before, added, taken, ofYear, depreciation;
    Currency plannedBookValue; ///< as it will be when all is written off as planned
    double rate = 0, factor = 0;

    bool operator==(const PlanMonth &) const = default;
};

/// The depreciation plan of one track of an asset: a row for each month from its acceptance to the last write-off or
/// the disposal, and on to `until`.
///
/// `decided` are months of an earlier plan: those written off, and everything before the last of them, stay as they
/// are; a typed plan stays as far as there is something left to write off. All others are planned anew, and none passes
/// what later operations leave of the value. Amounts are rounded to 0.01, halves away from zero, and the last write-off
/// takes along what rounding has left: at most 0.005 a month.
///
/// Operations hold from the month after theirs, one-off write-offs in the month of the acceptance. Without an
/// acceptance there is no plan. What would take longer than a hundred years isn't planned to its end.
QList<PlanMonth> depreciationPlan(const DepreciationTerms &terms, const QList<AssetOperation> &operations,
                                  const QList<PlanMonth> &decided = {}, std::optional<TRokMiesiac> until = {});

/// By straight line and in the first year of the declining balance; the whole value of a one-off write-off. None while
/// rate, factor or value is missing.
std::optional<Currency> MonthlyWriteOff(DepreciationMethod method, Currency value, double rate, double factor);
