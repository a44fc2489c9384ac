#pragma once

#include "base/exchange.h"
#include <QDate>
#include <QList>
#include <QString>

/// A table of average exchange rates as the central bank publishes it each working day.
struct RateTable {
    struct Quote {
        QString code;
        ExchangeRate rate;
    };
    QString number; ///< "051/A/NBP/2024"
    QDate published;
    QList<Quote> quotes;
};

/// Reads the bank's file. Throws when it is none.
RateTable readRateTable(const QByteArray &file);

// Where the bank's service keeps them, as paths on its host.

extern const QString RateIndexPath; ///< the page that links to the current table
QString currentTablePath(const QByteArray &indexPage); ///< "" when it has no such link
/// Tables are numbered through the year; their names tell number and day.
QString archivedTablePath(int number, QDate day);
