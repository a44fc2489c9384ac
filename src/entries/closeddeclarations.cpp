#include "entries/closeddeclarations.h"

#include "base/clock.h"
#include "base/dates.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "entries/books.h"
#include "entries/vatperiods.h"

static QDate monthOf(QDate day)
{
    return QDate(day.year(), day.month(), 1);
}

/// A quarterly declaration is kept under its last month. In 2004 the first quarter had four months.
static QDate lastMonthOfQuarter(QDate day, bool ofVat)
{
    if (ofVat && day.year() == 2004 && day.month() == 4)
        return monthOf(day);
    return QDate(day.year(), (day.month() + 2) / 3 * 3, 1);
}

QDate lastMonthOfVatDeclaration(QDate day)
{
    return vatDeclarationOf(day) == VatDeclaration::Monthly ? monthOf(day) : lastMonthOfQuarter(day, true);
}

namespace {
struct Vat7Row {
    QDate month;
    bool quarterly, withAdvances, closed, sent;
};
} // namespace

/// The declaration that holds a day, as it was made: the firm may declare otherwise since. Where a month has one of its
/// own, that of the quarter begins after it.
static std::optional<Vat7Row> vat7Of(QDate day)
{
    constexpr int sent = 2;
    for (const auto &[month, quarterly, withAdvances, closed, status] : rowsOf<QDate, bool, bool, bool, int>(
             R"(SELECT "@Data","@VAT7K","@VAT7D","Closed","STATUS" FROM firm."VAT7"
                WHERE "@Data" IN (?1,?2) OR ("@Data"=?3 AND ("@VAT7K"<>0 OR "@VAT7D"<>0)) ORDER BY "@Data","@I" LIMIT 1)",
             {monthOf(day), lastMonthOfVatDeclaration(day), lastMonthOfQuarter(day, true)}))
        return Vat7Row{month, quarterly, withAdvances, closed, status >= sent};
    return {};
}

std::optional<ClosedDeclaration> closedVatDeclaration(QDate day, bool taxi)
{
    if (taxi) {
        const QDate month = monthOf(day);
        const QVariant closed =
            database().value(R"(SELECT 1 FROM firm."VAT12" WHERE "@Data"=?1 AND "Closed"<>0)", {month});
        return closed.isNull() ? std::nullopt : std::optional(ClosedDeclaration("VAT-12", month));
    }
    const auto row = vat7Of(day);
    if (!row || !row->closed)
        return {};
    return ClosedDeclaration(row->withAdvances ? "VAT-7D" : row->quarterly ? "VAT-7K" : "VAT-7", row->month);
}

bool isVatClosed(QDate day)
{
    const auto row = vat7Of(day);
    return day <= GeneralCloseDate() || (row && (row->closed || row->sent));
}

bool isVatDeclared(QDate day)
{
    const QDate month = lastMonthOfVatDeclaration(day);
    return Clock::today() > EndOfMonthDate(month).addDays(vatDueDay) || isVatClosed(day);
}

QStringList closedIncomeDeclarations(QDate day)
{
    const auto books = Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt());
    const bool lumpSum = books == Books::LumpSum || books == Books::RentalAtLumpSum;
    if (books == Books::FullAccounting && DM().CurrentFirmValue("RodzajPodatnika").toInt() > 1)
        return {}; // companies pay a tax of their own
    const QString sql =
        QString(R"(SELECT DISTINCT "o"."Imię","o"."Nazwisko",%1,"d"."%2"
                                   FROM bin."PRZYCH" AS "p"
                                   JOIN bin."UDZIAL" AS "u" ON "u"."@IPrzych"="p"."@I"
                                   JOIN bin."OWNERS" AS "o" ON "o"."@I"="p"."@IOwner"
                                   JOIN bin."%3" AS "d" ON "d"."@IOwner"="o"."@I"
                                   WHERE "p"."@IFirma"=?1 AND "u"."Od"<=?2 AND coalesce("u"."Do",?2)>=?2 AND "d"."Closed"<>0
                                     AND "d"."@Data"=CASE WHEN "d"."%2"<>0 THEN ?4 ELSE ?3 END)")
            .arg(lumpSum ? "FALSE" : R"("d"."@PIT5L")", lumpSum ? "@PIT28K" : "@Pit5K", lumpSum ? "PIT28" : "PIT5");
    QStringList names;
    for (const auto &[firstName, lastName, linear, quarterly] : rowsOf<QString, QString, bool, bool>(
             sql, {session().firm().number, day, monthOf(day), lastMonthOfQuarter(day, false)})) {
        const QString declaration = lumpSum
            ? (quarterly ? "PIT28K" : "PIT28")
            : QString(linear ? "PIT-5L" : "PIT-5") + (quarterly ? " (kwartalna)" : " (miesięczna)");
        names << declaration + " dla właściciela " + PolishUpperCase(firstName + ' ' + lastName);
    }
    return names;
}

void tellKeptAmounts(const QStringList &typed)
{
    if (!typed.isEmpty())
        WarningMsg("W tych pozycjach zostają kwoty wpisane ręcznie, a wyliczone są teraz inne:\r" + typed.join('\r')
                   + "\r\rPopraw wpisane kwoty, jeżeli brakuje w nich nowych dokumentów.");
}

void tellOutdatedDeclarations(const QStringList &periods)
{
    if (!periods.isEmpty())
        InfoMsg("Deklaracje za te okresy nie są jeszcze obliczone z obecnych danych:\r- " + periods.join("\r- ")
                + "\r\rObliczy je użytkownik, który może je zmieniać, gdy otworzy to okno.");
}
