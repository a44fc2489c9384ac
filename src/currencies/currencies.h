#pragma once

#include "base/exchange.h"
#include "core/datamodule.h"
#include "currencies/ratetables.h"
#include <QHash>
#include <QSet>

/// The rate of a currency, and where it comes from.
struct DayRate {
    ExchangeRate rate; ///< unknown when the currency has none: then nothing may be reckoned with it
    int row = -1; ///< "@I" of WALPOZ; -1 for none
    QDate day; ///< of the rate, which may be another day than the one asked for; null for the zł
};

/// The rate that a document being typed was given for its day.
struct GivenRate {
    int currency = 0;
    QDate day;
    DayRate given; ///< another day's when this one had none; unknown when there was none at all
};

struct RateLookup {
    QString prefix{}; ///< what the rate is for, in front of the currency in messages: "Vat"
    bool quiet = false; ///< asks and tells nothing
    bool isKnownToLack = false; ///< the user was told that the currency has no rates: once is enough
};

/// The currencies that the firms of the installation work with, and the central bank's average rates of each. The zł is
/// always one of them, with its one undated rate of 1.
class TdtmWaluty : public DataModule {
public:
    TdtmWaluty();

    QzTable tblWaluty{*this, "tblWaluty", "WALUTY"};
    QzTable tblWalutyPoz{*this, "tblWalutyPoz", "WALPOZ"}; ///< of the currency that `tblWaluty` stands on

    /// What holds for the rates of `tblWalutyPoz` holds for a window's own table of them, too.
    void keepRateRules(QzTable &rates);

    /// The rate in force on a day: that of the day or of the last working day before it. Without one another day's is
    /// taken, an earlier one if there is any, and the user is warned. May ask, so never call it inside a transaction.
    DayRate RateAtDate(int currency, QDate day, const RateLookup &how = {});
    /// The same from the tables that are there: no other day's, nothing is asked or fetched. Unknown without one.
    DayRate quotedRate(int currency, QDate day);
    /// Somebody typed the day's rate meanwhile, or mended it: a document that still has the one it was given takes the
    /// new one. `now` is the document's rate; what its user typed or chose stays.
    bool hasNewRate(const GivenRate &rate, Currency now);
    DayRate rateAtRow(int row); ///< the rate that a document remembers as "@IKurs"; unknown for a row that is gone
    /// For rules before a post: a rate that was typed now and is far from those of its time may have its comma or two
    /// digits in the wrong place. Where nobody keeps the table, other documents tell what is usual.
    static void askAboutFarRate(const QzTable &row, const QString &column, int currency, QDate day);

    // The central bank's tables. The address of its service is a setting, "Kursy" in the section "Serwis" of
    // administrator.ini; while that is empty, reading throws how rates are entered without it.

    void ReadCurrentTable();
    /// The tables of a period within one year; answers how many there were. `quiet` goes on where one is missing.
    int ReadArchiveTables(QDate first, QDate last, bool quiet = false);
    /// A table that the user has as a file. Rates that differ from those of the day are only taken when he agrees.
    void ReadRateTableFile(const QByteArray &file);

    int unitOf(int currency); ///< for how much of it its rates are: 1, 100 or 10000
    QString CodeOf(int currency); ///< "EUR"; "" for none
    int FindByCode(const QString &code); ///< -1 when the currency isn't in use

private:
    void bindCurrencies();
    void bindRates();
    static void checkRate(const QzTable &rate);
    void proposeRate(QzTable &rate);
    static bool hasService();
    QByteArray fetch(const QString &path) const;
    void offerFirstRates();
    bool fetchTables(const QString &reason, QDate day, bool quiet);
    QSet<QString> storeTable(const RateTable &table);
    DayRate nearestRate(int currency, QDate day);
    DayRate rateFound(const QString &condition, const QVariantList &values);

    QHash<int, QDate> m_missing; ///< the day whose rate of that currency the user was last told to be missing
};

bool isForeignCurrency(int currency); ///< another one than the zł, which 0 stands for as well

/// The day whose rate a document takes: the one before its issue, from 2014 on before its sale when that came first.
QDate rateDay(QDate issued, QDate sold);
/// The same of money that came or left: the day itself or, as the installation has it, the one before.
QDate rateDayOfMoney(QDate day);
