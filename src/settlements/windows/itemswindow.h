#pragma once

#include "core/detailrows.h"
#include "core/typedrows.h"
#include "payments/interest.h"
#include "ui/windows/queryform.h"
#include <unordered_map>

class QLabel;

/// What windows of settlements share: a list of payments and instalments, chosen by their state and days, with the sums
/// of both sides in each currency. Highlighted rows are the chosen ones; without any it is the current row.
class ItemsWindow : public T_frmQueryForm {
    Q_OBJECT

public:
    explicit ItemsWindow(QWidget *parent = nullptr);
    ~ItemsWindow() override;

    enum Range { Paid, Unpaid, Overdue, Unsettled }; ///< unsettled: in no report and not set off, or of no document
    Range DefaultRange = Unsettled;
    bool OpenFirst = false; ///< those that are paid stand behind them, however the rows are sorted
    bool BeginsWithDefaults = false; ///< each show does; else with what the user chose last

    void followColleagues() override { runIfChanged(); }

protected:
    virtual std::optional<int> contractor() const = 0; ///< whose payments they are; nothing: everybody's
    virtual QStringList subject() const { return {}; } ///< what else they have to be: SQL over the payment "A" alone
    virtual QString shownAmount(const QString &amount) const { return amount; } ///< SQL of one that a row shows
    void RunQuery() override;
    void FormShow() override;
    void FormActivate() override; ///< shows what was paid meanwhile
    void DefaultParameters() override;
    void AfterFilterChange() override;
    void AfterHighlightRemove() override { showSums(); }
    void AfterHighlightsChanged() override { showSums(); }
    void AfterScrollHook() override { showSums(); }
    Sums sumsOf(const QStringList &fields) const override;

    QList<int> marked() const; ///< keys of the highlighted rows that show
    QList<int> chosen() const; ///< their keys, in the order of the list
    void showAnew(int row = 0); ///< after rows were changed; on that row when it is still there
    int entryOfRow() const; ///< 0 without one
    void showEntry(); ///< in the ledger's window; once that is closed, this one shows again as it was
    bool isBack() const { return m_isBack; } ///< it shows again
    static QString shown(const char *label, const QString &text); ///< " Zakres: NIEZAPŁACONE", nothing without a text
    virtual void showState(); ///< what is chosen, in the status bar
    virtual void showSums();
    QString sumsText() const; ///< of all rows shown
    QString codeOf(int currency) const;
    /// Columns of the payments shown, "A". `end` follows the conditions.
    template <typename... T>
    std::vector<std::tuple<T...>> itemsAs(const QString &columns, const QString &end = {}) const
    {
        const auto [sql, values] = itemsSql(columns, end);
        return rowsOf<T...>(sql, values);
    }

    QLabel *m_sumsLabel;

private:
    void runIfChanged();
    QString conditions() const;
    ColumnValues parameters() const; ///< what they name as `:Name`
    void showCalculated();
    std::vector<int> keysWhere(const Field &calculated, const std::function<bool(Currency value)> &matches) const;
    const LateInterest &lateness(QDate due, QDate until) const;
    QString codeSql(const QString &currency) const;
    std::pair<QString, QVariantList> itemsSql(const QString &columns, const QString &end) const;

    std::vector<std::tuple<int, int, Currency>> m_balances; ///< by currency and side
    qint64 m_payments = 0; ///< which state of them the rows are from
    PeriodBox *m_dueBox;
    bool m_isBack = false;
    std::vector<InterestRate> m_rates;
    FreeDays m_freeDays = FreeDays::None;
    // What many rows have in common, since the query ran
    mutable std::unordered_map<qint64, LateInterest> m_lateness; ///< by two days
    mutable QHash<int, QString> m_codes;
};
