#pragma once

#include "base/currency.h"
#include "print/printout.h"
#include <QDate>
#include <QHash>
#include <array>

/// What others owe the firm and the firm owes them, on one day: the instalments of documents issued by then and not
/// paid by then, also when they were paid later. What lowers a debt stands beside it with a minus: credit notes,
/// overpayments and payments that nobody matched with a document.
struct ReceivablesOptions {
    enum Order { ByDaysLate, ByDueDate, ByContractor } order = ByDaysLate;
    enum Sides { Receivables, Liabilities, Both } sides = Receivables; ///< with both, liabilities count minus
    enum Which { Overdue, NotYetDue, All } which = All;
    QDate day;
    std::array<int, 3> ranges{30, 60, 90}; ///< days late, up to and with these
    QString group; ///< of contractors; "" for all
    QString form; ///< of payment
    int branch = 0;
};

struct OpenInstalment {
    QString contractor;
    QString document;
    QDate issued;
    QDate due;
    int daysLate = 0; ///< below 1: not due before the day; of a payment since it was made
    Currency amount; ///< in zł
    Currency foreign; ///< in the currency of the document
    int currency = 0;
};

/// They in the order of the report. Old books have a hundred thousand: their documents' numbers are only read for the
/// rows that are asked for.
class OpenInstalments {
public:
    explicit OpenInstalments(const ReceivablesOptions &options); ///< throws for a group or form that is gone
    size_t count() const { return m_items.size(); }
    std::vector<OpenInstalment> rows(size_t first, size_t behind) const;
    std::vector<OpenInstalment> all() const { return rows(0, count()); }

    struct Item {
        int key, entry, currency;
        int contractor; ///< his place by name and key; 0 for nobody
        int name; ///< the place of the first one who is called so
        QDate issued, due;
        int daysLate;
        Currency amount, foreign;
    };

private:
    std::vector<Item> m_items;
    QHash<int, QString> m_names; ///< by place
};

/// The debts of one contractor by their age.
struct AgedDebts {
    QString contractor;
    std::array<Currency, 5> amounts; ///< not due, three ranges, beyond them

    void add(int daysLate, Currency amount, const std::array<int, 3> &ranges);
    Currency sum() const;
    bool operator==(const AgedDebts &) const = default;
};
std::vector<AgedDebts> agedDebts(const ReceivablesOptions &options); ///< by name

/// Instalments that became bad debts in a period, or ceased to be: those for which VAT or costs are corrected then.
struct BadDebtOptions {
    QDate from, to;
    bool vat = true;
    bool purchases = true; ///< of the VAT: of purchases, else of sales
    bool costs = false; ///< "PIT"
    int branch = 0;
};
struct BadDebt {
    QString contractor;
    QString document;
    QDate issued, due, paid;
    int daysLate = 0; ///< at the end of the period
    int daysSinceEntry = 0;
    Currency amount;
    Currency vat; ///< that the VAT register corrects in the period, on the first row of each document
};
std::vector<BadDebt> badDebts(const BadDebtOptions &options);

Printout receivablesPages(const ReceivablesOptions &options);
Printout badDebtPages(const BadDebtOptions &options);
