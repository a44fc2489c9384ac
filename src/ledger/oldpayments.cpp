#include "ledger/oldpayments.h"

#include "base/clock.h"
#include "base/inifile.h"
#include "core/exceptions.h"
#include "core/progress.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/sessionlog.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "entries/closeddeclarations.h"
#include "ledger/dtmksiega.h"

static const QString doneKey = "CheckKsiega_1_20_3", rebuiltKey = "VatPrzeliczony";

void noteOldPayments(IniFile &settings, int firm)
{
    const QString section = Firm{firm, {}, {}}.section();
    if (!settings.readBool(section, doneKey))
        settings.write(section, doneKey, false);
}

void forgetOldPayments(IniFile &settings, int firm)
{
    for (const QString &key : {doneKey, rebuiltKey})
        settings.deleteKey(Firm{firm, {}, {}}.section(), key);
}

/// Entries whose VAT waits for payments, or which tell another rest than their payments leave. Where positions or
/// instalments are missing, or bad debts were corrected, they stay for the check of the books, which shows them to the
/// user.
static QList<int> entriesToSettle()
{
    return listOf<int>(R"(
        SELECT k."@I" FROM firm."KSIEGA" k
          JOIN (SELECT "@IDoc", sum(CASE WHEN "Rodzaj"=1 THEN -"ToPay" ELSE "ToPay" END) AS due,
                       sum(CASE WHEN "Rodzaj"=1 THEN -coalesce("Paid",0) ELSE coalesce("Paid",0) END) AS paid
                FROM firm."PLATNOSC" GROUP BY "@IDoc") p ON p."@IDoc"=k."@I"
        WHERE ((k."Sposob rozlicz. vat"=2 AND ?1=1) OR (k."Sposob rozlicz. vat" IN (2,5,6,7,8,10,13,14) AND p.due<0)
               OR abs(p.due-p.paid-coalesce(k."Do zaplaty",0))>=0.005)
          AND coalesce(k."@IWaluta",0) IN (0,?2)
          AND abs(coalesce(k."@PB",0)-coalesce(k."@RB",0)-p.due)<0.005
          AND k."@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ")
          AND k."@I" NOT IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt" IS NOT NULL))",
                       {int(DM().CurrentFirmValue("Metoda kasowa").toBool()), DM().zlotyId()});
}

/// One entry that can't be reckoned must not keep the user from his books.
static void updateEach(const QList<int> &entries, const QString &what, const std::function<void(int entry)> &update)
{
    Progress progress(500, int(entries.size()), "Aktualizowanie danych", "KSIĘGA - " + what, Progress::NoBreak);
    for (const int entry : entries) {
        try {
            Transaction whole(database(), database().firmFolder());
            update(entry);
            whole.commit();
        } catch (const Error &error) {
            if (error.kind != ErrorKind::General && error.kind != ErrorKind::InvalidValue)
                throw;
            LogErrorMsg("Rekord @I=" + QString::number(entry) + ": " + reasonOf(error));
        }
        progress.step();
    }
}

/// A server tells what it refuses later than that, and takes all back: then each is tried by itself.
static void updateAll(const QList<int> &entries, const QString &what, const std::function<void(int entry)> &update)
{
    try {
        Transaction together(database(), database().firmFolder());
        updateEach(entries, what, update);
        together.commit();
    } catch (const Error &error) {
        if (!opensAllTheSame(error))
            throw;
        updateEach(entries, what, update);
    }
}

void settleOldPayments(TdtmKsiega &ledger)
{
    if (programIni().read().value(session().firm().section(), doneKey))
        onceInBooks(database().firmFolder(), doneKey, [&] {
            updateAll(entriesToSettle(), "płatności", [&](int entry) { ledger.details.settleOldPayments(entry); });
        });
}

/// Those that wait for a payment with it, where a declaration that is still to come may have it.
static QList<int> entriesWithOpenVat()
{
    QList<int> entries;
    for (const auto &[entry, mode] : rowsOf<int, int>(
             R"(SELECT "@I","Sposob rozlicz. vat" FROM firm."KSIEGA" WHERE coalesce("KorektaVat",0)=0
                  AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ")
                  AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Data Vat" IS NULL OR "Data Vat">?1)
                  AND "@I" NOT IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt" IS NOT NULL))",
             {Clock::today().addMonths(-4)}))
        if (vatMode(mode).by == VatMode::By::Payments)
            entries << entry;
    return entries;
}

void rebuildOldVat(TdtmKsiega &ledger)
{
    onceInBooks(database().firmFolder(), rebuiltKey, [&] {
        const QList<int> entries = entriesWithOpenVat();
        if (entries.isEmpty())
            return;
        updateAll(entries, "rozliczenie podatku VAT", [&](int entry) {
            if (std::ranges::none_of(ledger.details.vatDaysChangedBy({{entry, std::identity()}}), isVatDeclared))
                ledger.RebuildVatRows(entry);
        });
    });
}
