/*
 * Turns the cost of one month of a vehicle into an internal document and closes that month by it.
 * The booking refreshes the month's row inside a transaction, tests again whether it may be
 * booked, stores the document with a text table of the year so far, and writes the document's id
 * and number back to the row. That mark is what later tests for a closed month look at. A caller
 * can ask beforehand whether the month is bookable and which earlier ones would be shut out.
 */
#include "vehicles/costdocument.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/yearmonth.h"
#include "core/detailrows.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "entries/books.h"
#include "internal/generated.h"
#include "internal/ksdm.h"
#include "internal/texttable.h"
#include "vehicles/records.h"
#include <algorithm>

// --- The text

QString CostTableText(const CostText &text)
{
    // The guard must outlive the calls of ofMonth: widths are measured on the same texts that are
    // written below, so both need the same thousands separator.
    Formats amounts = formats();
    amounts.thousands = u'.';
    const FormatsGuard guard(amounts);
    const auto ofMonth = [](const VehicleMonth &m) {
        const auto orBlank = [](Currency amount) { return amount.isZero() ? QString() : formatAmount(amount); };
        return QStringList{orBlank(m.trips), formatAmount(m.tripsSum), orBlank(m.invoices), formatAmount(m.invoicesSum),
                           orBlank(m.cost),  formatAmount(m.costSum)};
    };
    std::array<int, 6> widths;
    // "Miesięcznie" and "Narastająco" both have 11 characters, so this least width keeps the
    // titles whole in a year of small amounts.
    widths.fill(int(QString("Miesięcznie").size()));
    for (int month = 0; month < text.month; ++month)
        for (std::size_t i = 0; i < widths.size(); ++i)
            widths[i] = std::max(widths[i], int(ofMonth(text.costs[std::size_t(month)])[qsizetype(i)].size()));

    QString groups = "|", titles = "|", rules = "|", groupRules = "|", amountsLine = "|";
    int all = 1;
    for (std::size_t i = 0; i < widths.size(); ++i) {
        const int width = widths[i];
        // Counts the left edge once and a bar after each column: six columns of 11 make a frame of
        // 1 + 6 * 12 = 73 characters.
        all += width + 1;
        titles += '^' + QString::number(width) + '|';
        amountsLine += '>' + QString::number(width) + '|';
        rules += QString(width, u'-') + '|';
        if (i % 2 == 0)
            continue;
        // A group heading covers two columns and the bar between them: 11 + 1 + 11 = 23.
        const int pair = widths[i - 1] + 1 + width;
        groups += '^' + QString::number(pair) + '|';
        groupRules += QString(pair, u'-') + '|';
    }
    const QString margin(14, u' ');
    const QStringList kinds{"Miesięcznie", "Narastająco"};

    QStringList lines{"Numer rejestracyjny: " + text.number, textLine(">21", {"Marka: "}) + text.make};
    if (!text.user.isEmpty())
        lines << "         Właściciel: " + text.owner;
    lines << "   Użytkowany przez: " + (text.user.isEmpty() ? text.owner : text.user) << QString() << QString()
          << margin + QString(all, u'-') << margin + textLine(groups, {"Przejazdy", "Faktury", "Koszty"})
          << margin + groupRules << margin + textLine(titles, kinds + kinds + kinds) << margin + rules;
    // The month's name fills the 14 characters that the margin leaves free on the other lines.
    for (int month = 1; month <= text.month; ++month)
        lines << textLine(">14" + amountsLine,
                          QStringList{MonthName(month) + QString(" %1").arg(text.year % 100, 2, 10, QChar(u'0'))}
                              + ofMonth(text.costs[std::size_t(month - 1)]));
    lines << margin + QString(all, u'-');
    return lines.join('\r');
}

// --- The document

static TRokMiesiac monthOf(const QzTable &costs)
{
    return {costs["Rok"].asInteger(), costs["Miesiac"].asInteger()};
}

bool mayBookCosts(const VehicleRecords &records)
{
    const QzTable &row = records.tblKosztPrzeb;
    // A document number without an id counts as booked too, and a cost of zero gives nothing to
    // book.
    if (row.isEmpty() || row["@IDowodu"].asInteger() > 0 || !row["Nr Dowodu"].isNull()
        || row["Koszty"].asCurrency().isZero())
        return false;
    const QDate closed = records.VehicleClosedDate(row["Rok"].asInteger());
    // With March closed to the 31st, March itself fails and April, which ends later, passes.
    return closed.isNull() || closed < monthOf(row).LastDayDate();
}

QStringList monthsLeftBehind(const VehicleRecords &records)
{
    const QzTable &row = records.tblKosztPrzeb;
    const int year = row["Rok"].asInteger();
    const QDate closed = records.VehicleClosedDate(year);
    QStringList months;
    // Months that the closed date already covers are left out, since they can't be booked any more
    // in any case.
    for (const auto &[month] : rowsOf<int>(R"(SELECT "Miesiac" FROM firm."KOSPRZEB" WHERE "@ISamochodu"=?1 AND "Rok"=?2
                              AND "Miesiac"<?3 AND coalesce("Koszty",0)<>0 AND coalesce("@IDowodu",0)=0
                              AND "Nr Dowodu" IS NULL ORDER BY "Miesiac")",
                                           {row["@ISamochodu"].value(), year, row["Miesiac"].value()}))
        if (closed.isNull() || closed < TRokMiesiac{year, month}.LastDayDate())
            months << MonthName(month);
    return months;
}

int bookCosts(VehicleRecords &records)
{
    QzTable &row = records.tblKosztPrzeb;
    const QzTable &vehicle = records.tblSam;
    const TRokMiesiac month = monthOf(row);
    const int event = eventNamed("Koszty przejazdów pojazdem prywatnym w celach służbowych");
    const int column = otherCostsColumnOf(Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt()));
    const QString user = vehicle["UzytBibl"].asString();

    Transaction together(database(), row.databaseName());
    row.refresh(); // what another computer changed or booked meanwhile
    // Asked after the refresh and inside the transaction, so that a document made elsewhere since
    // the row was loaded stops this one.
    if (!mayBookCosts(records))
        throw Error("Nie można utworzyć dowodu wewnętrznego z kosztami za ten miesiąc.");
    const Currency cost = row["Koszty"].asCurrency();
    const StoredInternalDocument document = storeInternalDocument(
        {.kind = InternalKind::VehicleCosts,
         .date = month.LastDayDate(),
         .event = event,
         .description = "za miesiąc " + row["Okres"].asString(),
         .content = CostTableText({.number = vehicle["Nr rej"].asString(),
                                   .make = vehicle["Marka"].asString(),
                                   .owner = vehicle["Wlasciciel"].asString(),
                                   .user = user.isEmpty() ? vehicle["Uzytkownik"].asString() : user,
                                   .year = month.rok,
                                   .month = month.miesiac,
                                   .costs = records.yearOfCosts(month.rok)}),
         .positions = {{column, cost}}},
        [&](const StoredInternalDocument &stored) {
            // Written before the commit, so the document and the mark that closes the month are
            // stored together or not at all.
            updateRow("KOSPRZEB", row["@I"].asInteger(), {{"@IDowodu", stored.id}, {"Nr Dowodu", stored.number}});
        });
    together.commit();
    row.refresh();
    dataModule<TKsDM>().showWritten();
    return document.id;
}
