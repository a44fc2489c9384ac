#include "ledger/oldpayments.h"

#include "base/inifile.h"
#include "core/exceptions.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/sessionlog.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "ledger/closeddeclarations.h"
#include "ledger/dtmksiega.h"
#include <QMap>

static constexpr auto doneKey = u"CheckKsiega_1_20_3", acquisitionsKey = u"VatNabywcyPoZakupie",
                      salesAbroadKey = u"VatSprzedazyZagranicznej", deadlinesKey = u"VatOdDniaSprzedazy";

void noteOldPayments(IniFile &settings, int firm)
{
    const QString section = Firm{firm, {}, {}}.section();
    if (!settings.readBool(section, doneKey))
        settings.write(section, doneKey, false);
}

void forgetOldPayments(IniFile &settings, int firm)
{
    for (const char16_t *key : {doneKey, acquisitionsKey, salesAbroadKey, deadlinesKey})
        settings.deleteKey(Firm{firm, {}, {}}.section(), key);
}

/// Entries whose VAT waits for payments, or which tell another rest than their payments leave. Where positions or
/// instalments are missing, or bad debts were corrected, they stay for the check of the books, which shows them to the
/// user.
static QList<int> entriesToSettle()
{
    QList<int> entries;
    for (const auto &[entry] : rowsOf<int>(R"(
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
                                           {int(DM().CurrentFirmValue("Metoda kasowa").toBool()), DM().ZlotyId()}))
        entries << entry;
    return entries;
}

/// One entry that can't be reckoned must not keep the user from his books.
static void updateEach(const QList<int> &entries, const QString &what, const std::function<void(int entry)> &update)
{
    Progress progress(500, int(entries.size()), "Aktualizowanie danych", "KSIĘGA - " + what, Progress::NoBreak);
    Transaction together(database(), database().firmFolder());
    for (const int entry : entries) {
        try {
            update(entry);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::General && error.kind != ErrorKind::InvalidValue)
                throw;
            LogErrorMsg("Rekord @I=" + QString::number(entry) + ": " + reasonOf(error));
        }
        progress.step();
    }
    together.commit();
}

void settleOldPayments(TdtmKsiega &ledger)
{
    const QString section = session().firm().section();
    if (!programIni().read().value(section, doneKey) || ProgIniReadBool(section, doneKey))
        return;
    updateEach(entriesToSettle(), "płatności", [&](int entry) { ledger.details.SettleOldPayments(entry); });
    ProgIniWriteBool(section, doneKey, true);
}

void declareOldAcquisitions(TdtmKsiega &ledger)
{
    const QString section = session().firm().section();
    if (ProgIniReadBool(section, acquisitionsKey))
        return;
    QList<int> entries;
    for (const auto &[entry, received] : rowsOf<int, QDate>(
             R"(SELECT "@I","Data otrzym./sprzed." FROM firm."KSIEGA"
                WHERE ("Rodzaj" IN (6,7,8) OR ("Rodzaj"=14 AND "ImpTow"<>0)) AND "Sposob rozlicz. vat"=2 AND coalesce("KorektaVat",0)=0
                  AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ")
                  AND "@I" NOT IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt" IS NOT NULL))"))
        if (received.isValid() && !IsVatDeclared(received))
            entries << entry;
    if (!entries.isEmpty())
        updateEach(entries, "VAT", [&](int entry) { ledger.RebuildVatRows(entry); });
    ProgIniWriteBool(section, acquisitionsKey, true);
}

void declareOldSalesAbroad(TdtmKsiega &ledger)
{
    const QString section = session().firm().section();
    if (ProgIniReadBool(section, salesAbroadKey))
        return;
    const Books books = BooksOfFirm();
    QMap<int, int> modes;
    for (const auto &[entry, kind, entered, sold, mode] : rowsOf<int, EntryKind, QDate, QDate, int>(
             R"(SELECT "@I","Rodzaj","Data wpisu","Data otrzym./sprzed.","Sposob rozlicz. vat" FROM firm."KSIEGA"
                WHERE "Rodzaj" IN (?1,?2) AND coalesce("KorektaVat",0)=0
                  AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ")
                  AND "@I" NOT IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt" IS NOT NULL))",
             {int(EntryKind::EuSupply), int(EntryKind::ServiceExport)}))
        if (sold.isValid() && books.method == Books::Cash && vatMode(mode).by == VatMode::By::Payments
            && !IsVatDeclared(sold))
            modes[entry] = defaultVatMode(Books::Cash, kind, entered.year());
    if (!modes.isEmpty())
        updateEach(modes.keys(), "VAT", [&](int entry) {
            UpdateRow("KSIEGA", entry, {{"Sposob rozlicz. vat", modes[entry]}});
            ledger.RebuildVatRows(entry);
        });
    ProgIniWriteBool(section, salesAbroadKey, true);
}

void bringOldDeadlinesForward(TdtmKsiega &ledger)
{
    const QString section = session().firm().section();
    if (ProgIniReadBool(section, deadlinesKey))
        return;
    QList<int> sales;
    for (const auto &[sale, sold, mode] : rowsOf<int, QDate, int>(
             R"(SELECT "@I","Data otrzym./sprzed.","Sposob rozlicz. vat" FROM firm."KSIEGA"
                WHERE "Sposob rozlicz. vat" IN (8,14) AND "Data otrzym./sprzed."<"Data wystawienia"
                  AND coalesce("KorektaVat",0)=0 AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT"))"))
        if (!IsVatDeclared(sold.addDays(vatMode(mode).days)))
            sales << sale;
    if (!sales.isEmpty())
        updateEach(sales, "VAT", [&](int sale) { ledger.RebuildVatRows(sale); });
    ProgIniWriteBool(section, deadlinesKey, true);
}
