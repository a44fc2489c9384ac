#pragma once

#include "contractors/interest.h"
#include "core/detailrows.h"
#include "engine/numberrows.h"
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
    bool BeginsWithDefaults = false; ///< each show does; else with what the user chose last

protected:
    virtual QString subject() const = 0; ///< which rows the window is about: SQL over the payment "A" alone
    virtual ColumnValues parameters() const; ///< what it names as `:Name`
    virtual bool isAboutAll() const { return false; } ///< and not about one contractor or document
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

    QList<int> chosen() const; ///< their keys, in the order of the list
    void showAnew(int row = 0); ///< after rows were changed; on that row when it is still there
    int entryOfRow() const; ///< 0 without one
    void showEntry() const; ///< in the ledger's window
    static QString shown(const char *label, const QString &text); ///< " Zakres: NIEZAPŁACONE", nothing without a text
    virtual void showState(); ///< what is chosen, in the status bar
    virtual void showSums();
    QString sumsText() const; ///< of all rows shown

    QLabel *m_sumsLabel;

private:
    QString conditions() const;
    void showCalculated();
    std::vector<int> keysWhere(const Field &calculated, const std::function<bool(Currency value)> &matches) const;
    const LateInterest &lateness(QDate due, QDate until) const;
    QString codeOf(int currency) const;
    QString codeSql(const QString &currency) const;
    QString marksSql() const;
    QString longTable() const; ///< for the query, see there
    template <typename... T> std::vector<std::tuple<T...>> numbersOf(const QString &columns, NumberRows which) const;
    void readSums();

    struct CurrencySums {
        QString code;
        Currency received, paid;
    };
    QList<CurrencySums> m_currencySums;
    qint64 m_payments = 0; ///< which state of them the rows are from
    PeriodBox *m_dueBox;
    std::vector<InterestRate> m_rates;
    FreeDays m_freeDays = FreeDays::None;
    // What many rows have in common, since the query ran
    mutable std::unordered_map<qint64, LateInterest> m_lateness; ///< by two days
    mutable QHash<int, QString> m_codes;
};
