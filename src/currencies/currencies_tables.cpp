// The central bank's tables on their way into the rates.

#include "base/clock.h"
#include "base/dates.h"
#include "base/formats.h"
#include "core/administratorsini.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/progress.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "currencies/currencylist.h"
#include "currencies/ratetables.h"
#include "network/fetchfile.h"
#include <QSet>

namespace {

constexpr int shortRange = 5; // steps without a dialog

/// What a table says of one of our currencies.
struct NewRate {
    int currency;
    int row; ///< that holds another rate of that day; 0: there is none
    Currency rate;
};

/// The rate of that day which is there already stays unless the user takes the bank's one.
bool agrees(const QString &code, const RateTable &table, Currency present, Currency rate)
{
    return userAgrees(QString("Dla waluty %1 na dzień %2 jest już wpisany kurs: %3. Natomiast kurs w tabeli NBP wynosi "
                              "%4. Czy wpisać kurs z tabeli NBP?")
                          .arg(code, formatDate(table.published), formatAmount(present, 4), formatAmount(rate, 4)));
}

/// All of a table, or nothing.
void write(const QList<NewRate> &rates, const RateTable &table)
{
    const QString folder = database().installationFolder();
    Transaction together(database(), folder);
    for (const auto &[currency, row, rate] : rates)
        if (row == 0 && !hasRows(R"(bin."WALPOZ" WHERE "@I_WALUTY"=?1 AND "DATA"=?2)", {currency, table.published}))
            database().exec(
                R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS","Tabela","@F7DataCzas")
                   VALUES(?1,?2,?3,?4,?5,?6))",
                {database().nextKey(folder, "WALPOZ"), currency, table.published, rate.toDouble(), table.number,
                 Clock::now()});
        else // nothing when a colleague has read the same table meanwhile
            database().exec(R"(UPDATE bin."WALPOZ" SET "KURS"=?1,"Tabela"=?2 WHERE "@I"=?3 AND coalesce("@UC",0)=0)",
                            {rate.toDouble(), table.number, row});
    together.commit();
}

} // namespace

QSet<QString> TdtmWaluty::storeTable(const RateTable &table)
{
    QHash<QString, int> currencies;
    for (const auto &[number, id] :
         rowsOf<int, int>(R"(SELECT "NAZWA_NUM","@I" FROM bin."WALUTY" WHERE "NAZWA_NUM">0)"))
        currencies.insert(currencyCode(number), id);
    QList<NewRate> rates;
    QString used;
    for (const auto &[code, quoted] : table.quotes) {
        const int unit = CurrencyUnit(currencyPlace(code));
        const Currency rate = quoted.rate.share(unit, quoted.unit);
        if (rate.share(quoted.unit, unit)
            != quoted.rate) // four decimals don't hold it: the user is told that it is missing
            continue;
        const int currency = currencies.take(code);
        if (currency == 0)
            continue;
        const auto present = rowOf<int, Currency, int>(
            R"(SELECT "@I","KURS","@UC" FROM bin."WALPOZ" WHERE "@I_WALUTY"=?1 AND "DATA"=?2)",
            {currency, table.published});
        if (!present) {
            rates.append({currency, 0, rate});
            continue;
        }
        const auto &[id, before, uses] = *present;
        if (before == rate)
            continue;
        if (uses > 0)
            used += QString("\r%1: %2 (NBP: %3)").arg(code, formatAmount(before, 4), formatAmount(rate, 4));
        else if (agrees(code, table, before, rate))
            rates.append({currency, id, rate});
    }
    write(rates, table);
    if (!used.isEmpty())
        WarningMsg("Kursy z dnia " + formatDate(table.published)
                   + " wpisane już na dokumenty różnią się od tabeli NBP. Nie można ich modyfikować:" + used);
    if (tblWalutyPoz.active() && !rates.isEmpty())
        tblWalutyPoz.RefreshKeepPosition();
    return {currencies.keyBegin(), currencies.keyEnd()};
}

static void tellMissing(const QSet<QString> &codes)
{
    QStringList list(codes.begin(), codes.end());
    list.sort();
    if (!list.isEmpty())
        ShowCondWarning(CondMessage::MissingRate,
                        "Kursy walut wymienionych poniżej NIE zostały automatycznie odczytane z internetu. Dla tych "
                        "walut kurs należy wprowadzić ręcznie.\r\n"
                            + list.join("\r\n"),
                        CondKind::Warning, CondScope::Computer);
}

void TdtmWaluty::ReadRateTableFile(const QByteArray &file)
{
    tellMissing(storeTable(readRateTable(file)));
}

static QString serviceAddress()
{
    return administratorsIniReadString(u"Serwis", u"Kursy");
}

bool TdtmWaluty::hasService()
{
    return fetchFile() && !serviceAddress().isEmpty();
}

QByteArray TdtmWaluty::fetch(const QString &path) const
{
    if (!hasService())
        throw Error("Adres serwisu z kursami walut nie jest ustawiony. Podaje się go w oknie Ustawienia - Środowisko, "
                    "na stronie Internet.\r\n\r\nKursy można też wpisać w oknie WALUTY albo wczytać tam tabelę z "
                    "pliku.");
    return fetchFile()(serviceAddress() + path);
}

void TdtmWaluty::ReadCurrentTable()
{
    const QString path = currentTablePath(fetch(RateIndexPath));
    if (path.isEmpty())
        throw Error("Brak tekstu href=xml/ na stronie: " + RateIndexPath);
    ReadRateTableFile(fetch(path));
}

namespace {

/// Finds the tables of one year. They are numbered by working days, but now and then the bank leaves one out.
class Archive {
public:
    using Service = std::function<QByteArray(const QString &path)>;
    explicit Archive(Service service) : m_service(std::move(service)) { }

    /// Nothing when there is none for that day. `number`: the day's place among the working days of its year.
    std::optional<RateTable> tableOf(QDate day, int number)
    {
        for (const int step : {0, -1, -2, -3, 1, 2})
            try {
                const RateTable table = readRateTable(m_service(archivedTablePath(number + m_shift + step, day)));
                m_shift += step;
                return table;
            } catch (const Error &) { // not this one
            }
        return {};
    }

private:
    Service m_service;
    int m_shift = 0; ///< of the bank's numbers against ours, as the last table had it
};

} // namespace

int TdtmWaluty::ReadArchiveTables(QDate first, QDate last, bool quiet)
{
    if (first.year() != last.year()) {
        if (!quiet)
            ErrorMsg("Daty okresu muszą być z tego samego roku!");
        return 0;
    }
    ReenableCondWarning(CondMessage::MissingRateTable);
    last = std::max(first, std::min(last, Clock::today())); // later ones aren't published yet
    const int days = int(first.daysTo(last));
    Progress progress(shortRange, days + 2, "Odczytywanie tabel kursowych", "Nawiązywanie połączenia");
    fetch(RateIndexPath); // throws when there is no connection
    Archive archive([this](const QString &path) { return fetch(path); });
    QSet<QString> missing;
    int read = 0, number = 0;
    for (QDate day(first.year(), 1, 2); day <= last && !progress.broken(); day = day.addDays(1)) {
        number += IsWorkingDay(day);
        if (day < first || !IsWorkingDay(day))
            continue;
        progress.step("Odczyt tabeli z dnia: " + dateToDMY(day));
        if (const auto table = archive.tableOf(day, number)) {
            missing = storeTable(*table);
            ++read;
        } else if (!quiet
                   && !userAgrees(CondMessage::MissingRateTable,
                                  "Nie udało się odczytać tabeli z dnia: " + dateToDMY(day)
                                      + "\r\nCzy chcesz kontynuować odczytywanie?"))
            break;
    }
    tellMissing(missing);
    return read;
}

/// While a document is typed the user's settings say whether tables are fetched, and whether he is asked.
bool TdtmWaluty::fetchTables(const QString &reason, QDate day, bool quiet)
{
    enum { Ask, Unasked, Never };
    const int choice = IniReadInteger(u"Waluty", u"KursyWalutInternet", 1, Ask);
    const QDate today = Clock::today();
    if (!hasService() || choice == Never || (quiet && choice == Ask) || day > today || database().inTransaction()
        || (choice == Ask && !userAgrees(reason + " Czy pobrać tabelę kursów z internetu?")))
        return false;
    QDate next = day.addDays(1);
    while (!IsWorkingDay(next))
        next = next.addDays(1);
    bool fetched = false;
    const auto fetch = [&] { fetched = ReadArchiveTables(day, next.year() == day.year() ? next : day, true) > 0; };
    if (!quiet)
        showErrors(fetch);
    else
        try {
            fetch();
        } catch (const Error &) { // the caller sees that there is no rate
        }
    return fetched;
}

/// A new currency that its window stored without a rate.
void TdtmWaluty::offerFirstRates()
{
    if (!hasService() || !tblWaluty.Window || rateFound(R"("@I_WALUTY"=?1)", {tblWaluty["@I"].value()}).rate.isKnown()
        || !userAgrees("Ta waluta nie ma żadnego kursu! Czy chcesz teraz pobrać aktualne kursy z internetu?"))
        return;
    ReadCurrentTable();
    QDate before = Clock::today().addDays(-1);
    while (!IsWorkingDay(before))
        before = before.addDays(-1);
    ReadArchiveTables(before, before);
}
