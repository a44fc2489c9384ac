#include "cash/emptydesks.h"

#include "base/polish.h"
#include "core/condmessages.h"
#include "currencies/currencies.h"

void EmptyDesks::warn() const
{
    const CashReport report = m_cash.report();
    const bool isForeign = isForeignCurrency(report.currency); // its amounts in zł come and go at other rates
    const auto turnover = [&](const QString &column) {
        return tblKP[column + (isForeign ? "_waluta" : "")].asCurrency();
    };
    const Currency balance = turnover("Obrot_WN") - turnover("Obrot_MA");
    const Currency left = Currency::fromDouble(
        database()
            .value(QString(R"(SELECT "%1" FROM firm."KASA" WHERE "@I"=?1)").arg(isForeign ? "StanWaluta" : "Stan"),
                   {report.id})
            .toDouble());
    if (balance >= 0 || left + balance >= 0)
        return; // an account may be overdrawn, and who knows it says so; a desk can't be
    report.desk > 0
        ? ShowCondWarning(CondMessage::EmptyCashDesk, "Brak środków w kasie " + PolishUpperCase(report.name()) + '!')
        : ShowCondWarning(CondMessage::EmptyAccount,
                          "Brak środków na rachunku " + PolishUpperCase(report.name()) + '!');
}
