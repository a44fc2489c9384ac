#include "cash/report.h"

#include "base/clock.h"
#include "base/formats.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "payments/dtmplatnosc.h"

int CashReport::form() const
{
    if (desk <= 0)
        return dataModule<TdtmPlatnosc>().TransferFormId();
    return database().value(R"(SELECT "@IForma" FROM firm."DOCTYPE" WHERE "@I"=?1)", {desk}).toInt();
}

QString CashReport::name() const
{
    return database()
        .value(desk > 0 ? R"(SELECT "Nazwa" FROM firm."DOCTYPE" WHERE "@I"=?1)"
                        : R"(SELECT "Nazwa" FROM bin."BANKACC" WHERE "@I"=?1)",
               {numbering()})
        .toString();
}

CashReport cashReport(const Row &row)
{
    return {.id = row["@I"].asInteger(),
            .ofBank = row["Rodzaj"].asInteger() == 1,
            .desk = row["@IKasa"].asInteger(),
            .account = row["@IBankAcc"].asInteger(),
            .currency = row["@IWaluta"].asInteger(),
            .from = row["Od"].value().toDateTime(),
            .to = row["Do"].value().toDateTime(),
            .closed = row["Closed"].asInteger() == 1,
            .perUser = row["DivideIntoUsers"].asBoolean(),
            .otherUser = row["F7Faktury"].asInteger(),
            .otherUserSymbol = row["UserSymbol"].asString()};
}

CashReport cashReport(int id)
{
    return cashReport(storedRows("KASA", R"("@I"=?1)", {id}).value(0));
}

QDateTime cashTime(const QDateTime &time)
{
    return GetFirmBoolean("KasaGodziny") || time.isNull() ? time : QDateTime(time.date(), QTime(0, 0));
}

QString FormatReportDate(const QDateTime &date)
{
    return formatDate(date.date()) + (GetFirmBoolean("KasaGodziny") ? date.toString(" HH:mm") : QString());
}

QDateTime workingTime()
{
    return {WorkingDate(), Clock::now().time()};
}

QDateTime dateInReport(const CashReport &report, const QDateTime &time)
{
    return cashTime(time) > cashTime(report.to)  ? report.to
        : cashTime(time) < cashTime(report.from) ? report.from
                                                 : time;
}

void numberCashItem(TNr &numbers, QzTable &item, const CashReport &report, const Table &desks)
{
    const auto kind = CashItemKind(item["Rodzaj"].asInteger());
    if (report.ofBank || kind == CashItemKind::Other)
        return;
    const OtherUsersNumbers symbol(report);
    numbers.NumberCashDocument(item, R"("Rodzaj"=?1 AND "KasaRodzaj"=?2)", {int(kind), item["KasaRodzaj"].value()},
                               {.date = "Data"}, &desks,
                               DefinitionFields::withSuffix(kind == CashItemKind::Receipt ? "KP" : "KW"));
}
