#pragma once

#include "base/currency.h"
#include <QDate>
#include <QString>
#include <span>

/// The calculation parameters of the income tax on a day, called as they are.
struct TaxScale {
    Currency prog1, prog2; ///< thresholds; 0: the scale has no such rate
    Currency procent1, procent2, procent3; ///< rates below, between and above them, in percent
    Currency Kwota_ulgi_roczna; ///< taken off the tax once a year
};

/// "Ograniczenie podatku": how many of the rates an owner can reach.
enum class RateLimit { FirstRate, TwoRates, None };

/// Tax by the scale, to ten-thousandths. With the allowance the whole of a year is taken off, in every month.
Currency scaleTax(Currency base, const TaxScale &scale, RateLimit limit, bool allowance);

/// 19 %, to ten-thousandths.
Currency LinearTax(Currency amount);

/// What one firm earned in a month, for one of its owners.
struct IncomeItem {
    int firm = 0;
    Currency revenue, costs; ///< of the whole firm
    Currency share; ///< of the owner, in percent
};

struct RevenueAndCosts {
    Currency revenue, costs;

    bool operator==(const RevenueAndCosts &) const = default;
};

/// The owner's part of the items of a year so far, in the order of firms and months. Months with the same share count
/// together, so that no grosz is lost by rounding each.
RevenueAndCosts ownersIncome(std::span<const IncomeItem> items);

/// The column that keeps the amount of the period where `name` keeps that of the year: "S0_straty" for "S_straty".
inline QString ownColumn(const QString &name)
{
    return name.left(1) + '0' + name.mid(1);
}

/// A month or a quarter for which an owner's tax is reckoned. A quarter is known by its last month.
struct TaxPeriod {
    int year = 0;
    int month = 0; ///< from 0, as "Miesiac"
    bool quarterly = false;

    QDate date() const { return QDate(year, month + 1, 1); } ///< "@Data"
};

/// Whether a row stays as it is: because it is closed, or because it lies ahead in the year of work.
bool isTaxRowLocked(const TaxPeriod &period, bool closed, QDate today, int workingYear);
