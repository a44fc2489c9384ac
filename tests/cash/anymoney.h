/*
 * Plays random bookkeeping through the tables of the program and searches what they stored for
 * contradictions. beginWork() comes first, as it makes the report that the cash actions use; then
 * each call of work() draws one action, which picks stored rows with anyOf() and edits them as a
 * user would. An action that is refused ends in giveUp(), which closes the edits left open so that
 * the next step can begin. contradictions() only reads stored rows with SQL and answers with an
 * empty text when every rule holds. All choices come from m_random, so its seed decides the story.
 */
#pragma once

#include "cash/cashfixture.h"
#include "cash/itempayments.h"
#include "entries/books.h"
#include "ledger/booking.h"
#include "settlements/operations.h"
#include <random>

/// A bookkeeper and a cashier who do anything in any order, and what must hold whatever they do.
struct AnyMoney : CashTest {
    // Gives 0 to below-1, and below must be above 0. Used as a condition, number(3) holds in two
    // cases of three and number(2) in half of them.
    int number(int below) { return int(m_random() % unsigned(below)); }
    // From 0.01 to 1000.00, so an amount is never 0.
    Currency amount() { return Currency::fromGrosze(number(100'000) + 1); }
    QString name() { return QStringList{"ANNA", "BASIA", "CELINA"}[number(3)]; }
    QDate date()
    {
        // Four days in each month, the 14th to the 17th, so that many things fall on the same day.
        // With two months a draw of 7 gives month 1+7/4=2 and day 14+7%4=17, which is 17 February.
        // More than 12 months would give dates that do not exist.
        const int day = number(4 * m_months);
        return {2013, 1 + day / 4, 14 + day % 4};
    }

    /// One of the rows that a condition leaves; 0 when it leaves none.
    int anyOf(const QString &table, const QString &condition = "1=1")
    {
        // The order by id makes the choice depend on the seed alone. The condition is pasted into
        // the query as it is, and no number is drawn when it leaves no rows.
        const auto ids =
            database().select(R"(SELECT "@I" FROM firm.")" + table + R"(" WHERE )" + condition + R"( ORDER BY "@I")");
        return ids.isEmpty() ? 0 : ids[number(int(ids.size()))][0].toInt();
    }
    // These conditions sort the instalments by where they came from: "@IDoc" names the document,
    // "@IKP" the cash item and "@IKomp" the payment they were set off against. A missing reference
    // may be stored as NULL or as 0, hence coalesce().
    static inline const QString isOpen = R"(coalesce("Paid",0)=0 AND coalesce("@IKP",0)=0 AND "@IDoc">0)";
    static inline const QString isFree = R"("@IKP">0 AND coalesce("@IDoc",0)=0)";
    static inline const QString isPaidByHand = // without a surplus, which stays apart once it was set off
        R"("PaidWaluta"="ToPayWaluta" AND "Paid">0 AND "@IDoc">0 AND coalesce("@IKP",0)=0 AND coalesce("@IKomp",0)=0)";

    void addDocument()
    {
        const bool foreign = number(3) == 0;
        // One amount in six is negative. Rates in euro run from 4.1000 to 4.1998. With a single
        // month the document is dated 5 January, before the 14th, on which the first payment can
        // fall.
        invoice(number(2) ? EntryKind::Sale : EntryKind::Purchase, "FV " + QString::number(++m_documents), name(),
                number(6) ? amount() : -amount(), foreign ? euro : zloty,
                foreign ? Currency::fromRaw(41'000 + number(999)) : 1, m_months > 1 ? date() : QDate(2013, 1, 5));
        if (number(3))
            return;
        entries.edit(); // with VAT, which is paid in zł where the user wants that
        positions.edit();
        positions["Vat%"] = int(VatRate::R23);
        // The draw of 0 or 1 becomes one grosz more or one grosz less, so the VAT no longer equals
        // what the rate gives.
        if (number(3) == 0) // as the seller rounded it
            positions["Vat"] = positions["Vat"].asCurrency() + Currency::fromGrosze(1 - 2 * number(2));
        positions.post();
        if (foreign && number(2))
            entries["VatInPLN"] = true;
        // The modes depend on the kind of the entry, so they are asked for while the entry is
        // current; the choice is made only among those offered.
        const Choices modes =
            offeredVatModes(booksOfFirm(), booksOfFirm().method, EntryKind(entries["Rodzaj"].asInteger()), 2013);
        if (!modes.isEmpty()) // the firm pays VAT
            entries["Sposob rozlicz. vat"] = modes[number(int(modes.size()))].code;
        entries.post();
    }
    bool goTo(int entry)
    {
        // The refresh brings in rows that were stored since the table was last read. Entry 0,
        // which anyOf() gives for no row, is answered with false, and callers then do nothing.
        entries.EnsureOpen();
        entries.refresh();
        return entry != 0 && entries.Locate("@I", {entry});
    }
    /// All that an edit may change in an entry.
    static std::string detailsOf(int entry)
    {
        // The ids of the instalments are not selected and only break ties in the order.
        // Instalments that were stored anew under other ids thus still give the same text.
        const QString id = QString::number(entry);
        return stored(R"(SELECT "Rodzaj","ToPay","ToPayWaluta","ToPayKurs","Termin","Paid","PaidWaluta","Kurs","Data",
                                "@IForma","KP","@IKP","@IKomp","RoznicaKurs","@Paid","@PaidWaluta","@Data","Nr_faktury"
                         FROM firm."PLATNOSC" WHERE "@IDoc"=)"
                      + id + R"( ORDER BY "Rodzaj","ToPay","ToPayWaluta","Paid","Termin","@I")")
            + "\n" + stored(R"(SELECT * FROM firm."KSIEGA" WHERE "@I"=)" + id) + "\n"
            + stored(R"(SELECT "Netto","Vat","Brutto","Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=)" + id);
    }
    void postOrGiveUp(const std::string &before)
    {
        // Two edits in three are stored. The others are cancelled, and then the database must hold
        // what detailsOf() read before the edit began, so callers have to take that text before
        // they change anything.
        if (number(3))
            return entries.post();
        // Read before the cancel, while the edited entry is surely the current row.
        const int entry = entries["@I"].asInteger();
        entries.cancel();
        EXPECT_EQ(detailsOf(entry), before);
    }
    void correctDocument()
    {
        if (!goTo(anyOf("KSIEGA")))
            return;
        const std::string before = detailsOf(entries["@I"].asInteger());
        entries.edit();
        switch (number(4)) {
        case 0:
            positions.edit();
            positions[entries["@IWaluta"].asInteger() == euro ? "BruttoWaluta" : "Brutto"] = amount();
            positions.post();
            break;
        case 1:
            entries["@IKontrah"] = contractor(name());
            break;
        case 2:
            entries["Data wystawienia"] = date();
            break;
        // An entry in złoty has no rate to correct, so it goes on to postOrGiveUp() with nothing
        // changed.
        case 3:
            if (entries["@IWaluta"].asInteger() == euro)
                entries["Kurs"] = Currency::fromRaw(41'000 + number(999));
        }
        postOrGiveUp(before);
    }
    void payByHand()
    {
        if (!goTo(anyOf("KSIEGA")))
            return;
        // Posting a row here is not the last word: postOrGiveUp() then posts or cancels the whole
        // entry, and after a cancel the instalments must be as they were, although rows.post()
        // went through.
        QzTable &rows = payments.tblPlatnosc;
        if (rows.isEmpty())
            return;
        const std::string before = detailsOf(entries["@I"].asInteger());
        // Record numbers begin with 1, and the check above makes sure that there is at least one
        // row to draw from.
        rows.setRecNo(1 + number(rows.recordCount()));
        switch (number(6)) {
        case 0:
            rows.remove();
            break;
        case 1:
            rows.edit();
            rows["@IForma"] = number(2) ? payments.CashFormId() : payments.TransferFormId();
            rows.post();
            break;
        case 2:
            rows.edit();
            rows["ToPayWaluta"] = amount();
            rows.post();
            break;
        case 3:
            rows.edit();
            // Without both amounts the instalment is unpaid again.
            for (const char *column : {"PaidWaluta", "Paid"})
                rows[column].clear();
            rows.post();
            break;
        default:
            rows.edit();
            // Half of the payments are in full; the rest have an amount of their own, which may be
            // less or more than what was asked.
            rows["PaidWaluta"] = number(2) ? rows["ToPayWaluta"].asCurrency() : amount();
            rows["Data"] = date();
            rows.post();
        }
        postOrGiveUp(before);
    }
    void payInCash()
    {
        // Two times in three an open instalment is paid, if there is one; otherwise payment stays
        // 0 and the item takes money without a document.
        const int payment = number(3) ? anyOf("PLATNOSC", isOpen) : 0;
        const Row row = payment == 0 ? Row() : storedRows("PLATNOSC", R"("@I"=?1)", {payment})[0];
        // An instalment dictates side, contractor and currency, so that the item fits it. For new
        // money they are drawn, and the empty row is never read.
        const int side = payment == 0 ? number(2) : row["Rodzaj"].asInteger();
        const int buyer = payment == 0 ? contractor(name()) : row["@IKontrah"].asInteger();
        const int currency = payment == 0 ? (number(3) ? zloty : euro) : row["@IWalutaToPay"].asInteger();
        // Only the payment of an instalment may go without an amount; new money always gets one.
        const Currency part = payment != 0 && number(2) ? Currency() : amount();
        const QDate day = date();
        // Comes before the item is made, with the same day and amount that the item is then given.
        if (payment != 0)
            askAboutPaidVat({{payment, day, part}});
        // One item in four goes to the other desk, provided that a test has set m_other.
        item({.report = m_other != 0 && number(4) == 0 ? m_other : m_report,
              .kind = side == 0 ? CashItemKind::Receipt : CashItemKind::Payment,
              .date = day.startOfDay(),
              .contractor = buyer,
              .settlementCurrency = currency,
              .payments = {{.payment = payment, .amount = part, .side = side, .text = number(2) ? "zaliczka" : ""}}});
    }
    /// Field by field, as a cashier does: the rate may come last.
    void typeItem()
    {
        cash.tblKasa.refresh();
        if (!cash.tblKasa.Locate("@I", {m_other != 0 && number(2) ? m_other : m_report}))
            return;
        const int buyer = contractor(name()), currency = number(2) ? zloty : euro;
        const QString ofBuyer = QString(R"( AND "@IKontrah"=%1 AND "@IWalutaToPay"=%2)").arg(buyer).arg(currency);
        cash.NewKind = number(2) ? CashItemKind::Receipt : CashItemKind::Payment;
        cash.tblKP.append();
        cash.tblKP["Data"] = date().startOfDay();
        cash.tblKP["@IKontrah"] = buyer;
        if (cash.tblKP["@IWalutaR"].asInteger() != currency)
            cash.tblKP["@IWalutaR"] = currency;
        // Half of the items get their payments while the rate is empty. The rate that was offered
        // is kept here and put back once the lines stand, so the lines must be converted at that
        // point.
        const QVariant rate = cash.tblKP["Kurs"].value();
        const bool isRateLast = number(2);
        if (isRateLast)
            cash.tblKP["Kurs"].clear();
        // The count runs from the draw down to 0, so there are one to three attempts, and one that
        // finds no open instalment is skipped.
        for (int chosen = number(3); chosen >= 0; --chosen)
            if (const int instalment = anyOf("PLATNOSC", isOpen + ofBuyer))
                cash.pay({instalment});
        if (number(2)) {
            // A new line is needed when there is none; otherwise two times in three the current
            // line gets another amount, which may be the line of an instalment just paid.
            cash.tblKPPoz.isEmpty() || number(3) == 0 ? cash.tblKPPoz.append() : cash.tblKPPoz.edit();
            cash.tblKPPoz["PaidWaluta"] = amount();
            cash.tblKPPoz.post();
        }
        if (isRateLast)
            cash.tblKP["Kurs"].setValue(rate);
        // With no instalment found and no line typed the item is empty, and it is dropped instead
        // of posted.
        if (cash.tblKPPoz.isEmpty())
            return giveUp();
        cash.tblKP.post();
    }
    bool goToItem(int item)
    {
        cash.tblKasa.refresh();
        // The report that holds the item has to become current first, because tblKP is searched
        // only after it was refreshed for that report.
        cash.tblKasa.Locate("@I", {database().value(R"(SELECT "@IKB" FROM firm."KP" WHERE "@I"=?1)", {item})});
        cash.tblKP.refresh();
        return item != 0 && cash.tblKP.Locate("@I", {item});
    }
    void changeItem()
    {
        if (!goToItem(anyOf("KP")))
            return;
        cash.tblKP.BeforeDeleteConfirmation = false;
        switch (number(4)) {
        case 0:
            // Returns at once, since no item is left for the post at the end.
            cash.tblKP.remove();
            return;
        case 1:
            cash.tblKP.edit();
            cash.tblKP["Data"] = date().startOfDay();
            break;
        case 2:
            if (cash.tblKPPoz.isEmpty())
                return;
            cash.tblKPPoz.edit();
            cash.tblKPPoz["PaidWaluta"] = amount();
            cash.tblKPPoz.post();
            break;
        case 3:
            if (cash.tblKPPoz.isEmpty())
                return;
            // An abort ends only the removal of the line; the item is posted all the same.
            try {
                cash.tblKPPoz.remove();
            } catch (const AbortError &) {
            }
        }
        cash.tblKP.post();
    }
    /// An open instalment or a payment without a document, and the condition that others of its contractor fulfil.
    std::pair<int, QString> anyUnsettled()
    {
        const int one = anyOf("PLATNOSC", number(2) ? isOpen : isFree);
        const QVariant buyer = database().value(R"(SELECT "@IKontrah" FROM firm."PLATNOSC" WHERE "@I"=?1)", {one});
        // The condition ends with AND, so the caller has to append one of its own. Leaving out the
        // row itself keeps it from being settled with itself.
        return {one, QString(R"("@IKontrah"=%1 AND "@I"<>%2 AND )").arg(buyer.toInt()).arg(one)};
    }
    void settle()
    {
        const auto [one, same] = anyUnsettled();
        // Cases 2 and 3 both associate, so that comes up half of the time; associate() draws a
        // pair of its own and ignores the one drawn here.
        switch (number(4)) {
        case 0:
            divideItem(one, amount(), date().addDays(30));
            break;
        case 1:
            if (const int other = anyOf("PLATNOSC", same + isOpen))
                mergeItems({one, other}, one);
            break;
        default:
            associate();
        }
    }
    void associate()
    {
        const auto [one, same] = anyUnsettled();
        QList<int> chosen{one};
        // One time in four a partner that was paid by hand is looked for. When there is none,
        // typed is 0 and the open instalments below are tried instead.
        if (const int typed = number(4) == 0 ? anyOf("PLATNOSC", same + isPaidByHand) : 0)
            return associateItems({one, typed}, date());
        // One to three attempts. An instalment that was already chosen is passed over without
        // another draw, so the list may end with the first row alone.
        for (int i = number(3); i >= 0; --i)
            if (const int other = anyOf("PLATNOSC", same + isOpen); other != 0 && !chosen.contains(other))
                chosen << other;
        associateItems(chosen, date());
    }
    /// Somebody paid by mistake, and has his money back.
    void giveBack()
    {
        const int buyer = contractor(name());
        const Currency sum = amount();
        for (const auto kind : {CashItemKind::Receipt, CashItemKind::Payment})
            item({.report = m_report,
                  .kind = kind,
                  .date = QDate(2013, 1, kind == CashItemKind::Receipt ? 15 : 16).startOfDay(),
                  .contractor = buyer,
                  .settlementCurrency = zloty,
                  .payments = {{.amount = sum, .side = int(kind)}}});
    }
    void takeApart()
    {
        // A set, because the attempts may draw the same payment twice. It takes payments that were
        // set off against another and cash payments that were joined to a document.
        QSet<int> chosen;
        for (int i = number(3); i >= 0; --i)
            if (const int one = anyOf("PLATNOSC", R"("@IKomp">0 OR ("@IKP">0 AND "@IDoc">0))"))
                chosen << one;
        if (!chosen.isEmpty())
            dissociateItems(chosen.values());
    }
    void removeDocument()
    {
        if (!goTo(anyOf("KSIEGA")))
            return;
        entries.BeforeDeleteConfirmation = false;
        entries.remove();
    }

    static std::string contradictions()
    {
        // Builds a subquery that adds up the instalments of the row "k" of the outer query. Those
        // with "Rodzaj" 0 count as plus and the others as minus, so 100.00 on one side and 20.00
        // on the other make 80.00. No rows make 0.
        const auto sum = [](const char *amount, const char *by, const char *more = "") {
            return QString(
                       R"((SELECT coalesce(sum(CASE "Rodzaj" WHEN 0 THEN "%1" ELSE -"%1" END),0) FROM firm."PLATNOSC"
                              WHERE "%2"="k"."@I"%3))")
                .arg(amount, by, more);
        };
        // NULL counts as 0. The tolerance of 0.001 lets the noise of floating point pass, while a
        // single grosz is still found.
        const auto differs = [](const QString &a, const QString &b) {
            return "abs(coalesce(" + a + ",0)-coalesce(" + b + ",0))>0.001";
        };
        // The amount left open is what was asked, less what was paid, plus the difference. An
        // entry that asks for 410.00 and got 420.00 needs a difference of 10.00 to come to 0.
        const QString asked = sum("ToPay", "@IDoc"), difference = sum("RoznicaKurs", "@IDoc");
        const char *const inEuro = R"( AND "@IWalutaToPay"=2)";
        // Only instalments in euro are counted. Where "VatInPLN" is 1 the entry must ask for its
        // net in euros, otherwise for its gross.
        const QString askedForeign = sum("ToPayWaluta", "@IDoc", inEuro);
        // Each condition selects the rows that break its rule. A conversion may be right in either
        // direction: 100.01 zł at 4.1 is 24.39 euro, but 24.39 euro times 4.1 rounds to 100.00 zł,
        // so a check of one direction alone would report a correct line.
        const std::tuple<const char *, const char *, QString> rules[]{
            {"asks for its amount", "KSIEGA",
             R"(coalesce("@IWaluta",1)=1 AND )" + differs(R"((coalesce("@PB",0)-coalesce("@RB",0)))", asked)},
            {"asks for its euros", "KSIEGA",
             R"("@IWaluta"=2 AND )"
                 + differs(R"((SELECT sum(CASE WHEN "k"."Rodzaj"=1 THEN 1 ELSE -1 END
                                          *CASE "k"."VatInPLN" WHEN 1 THEN "NettoWaluta" ELSE "BruttoWaluta" END)
                               FROM firm."KSIEGPOZ" WHERE "@IKsiega"="k"."@I"))",
                           askedForeign)},
            {"is converted at its rate", "KSIEGA",
             R"("@IWaluta"=2 AND EXISTS (SELECT 1 FROM firm."KSIEGPOZ" AS "p" WHERE "@IKsiega"="k"."@I"
                AND abs(round("p"."BruttoWaluta"*"k"."Kurs",2)-"p"."Brutto")>0.001
                AND abs(round("p"."Brutto"/"k"."Kurs",2)-"p"."BruttoWaluta")>0.001))"},
            {"is open", "KSIEGA",
             differs(R"("Do zaplaty")", "(" + asked + "-" + sum("Paid", "@IDoc") + "+" + difference + ")")},
            {"is open in euros", "KSIEGA",
             R"("@IWaluta"=2 AND )"
                 + differs(R"("DoZaplatyWaluta")",
                           "(" + askedForeign + "-" + sum("PaidWaluta", "@IDoc", inEuro) + ")")},
            {"has the differences of its payments", "KSIEGA", differs(R"("RoznicaKurs")", difference)},
            {"settles its VAT", "KSIEGA",
             R"("@IWaluta"=1 AND )"
                 + differs(R"((SELECT sum("Vat") FROM firm."KSIEGVAT" WHERE "@IKsiega"="k"."@I"))",
                           R"((SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"="k"."@I"))")},
            {"settles its net", "KSIEGA",
             R"("@IWaluta"=1 AND )"
                 + differs(R"((SELECT sum("Netto") FROM firm."KSIEGVAT" WHERE "@IKsiega"="k"."@I"))",
                           R"((SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"="k"."@I" AND "Vat%">0))")},
            {"turns over what it pays", "KP",
             differs(R"((coalesce("Obrot_WN",0)-coalesce("Obrot_MA",0)))", sum("Paid", "@IKP"))},
            {"has a number of its own", "KP",
             R"(EXISTS (SELECT 1 FROM firm."KP" AS "o" JOIN firm."KASA" AS "r" ON "r"."@I"="o"."@IKB"
                        WHERE "o"."NumerKp"="k"."NumerKp" AND "o"."@I"<>"k"."@I"
                          AND "r"."@IKasa"=(SELECT "@IKasa" FROM firm."KASA" WHERE "@I"="k"."@IKB")))"},
            {"counts its payments", "KP",
             differs(R"("Liczba_pozycji")", R"((SELECT count(*) FROM firm."PLATNOSC" WHERE "@IKP"="k"."@I"))")},
            {"has the balance of its items", "KASA",
             differs(
                 R"("Saldo")",
                 R"((SELECT sum(coalesce("Obrot_WN",0)-coalesce("Obrot_MA",0)) FROM firm."KP" WHERE "@IKB"="k"."@I"))")},
            {"came from somewhere", "PLATNOSC", R"(coalesce("@IDoc",0)=0 AND coalesce("@IKP",0)=0)"},
            {"is above 0", "PLATNOSC", R"("ToPay"<0 OR "Paid"<0 OR "PaidWaluta"<0 OR "ToPayWaluta"<0)"},
            {"has a partner", "PLATNOSC",
             R"("@IDoc">0 AND "@IKomp">0 AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "o" WHERE "o"."@I"="k"."@IKomp"
                AND "o"."@IKomp"="k"."@I" AND "o"."PaidWaluta"="k"."PaidWaluta" AND "o"."Rodzaj"<>"k"."Rodzaj"))"},
            {"is paid as a whole", "PLATNOSC", R"("@IDoc">0 AND "Paid">0 AND "PaidWaluta"<"ToPayWaluta")"},
            {"deducts no VAT before its invoice comes", "KSIEGA",
             R"("Sposob rozlicz. vat"=2 AND EXISTS (SELECT 1 FROM firm."KSIEGVAT" WHERE "@IKsiega"="k"."@I"
                                                    AND "Data Vat"<"k"."Data otrzym./sprzed."))"},
            {"is dated", "PLATNOSC", R"("Paid">0 AND "Data" IS NULL)"},
            {"tells its difference", "PLATNOSC",
             R"("@IDoc">0 AND coalesce("Paid",0)=0 AND coalesce("RoznicaKurs",0)<>0)"},
        };
        std::string found;
        // The parts form a sentence that names the offenders by id, such as "KP counts its
        // payments, but not" and the ids. All rules are checked, even after one has failed.
        for (const auto &[rule, table, condition] : rules)
            if (const std::string rows =
                    stored(QString(R"(SELECT "@I" FROM firm."%1" AS "k" WHERE %2)").arg(table, condition));
                !rows.empty())
                found += std::string(table) + " " + rule + ", but not " + rows + "\n";
        return found;
    }

    void beginWork()
    {
        entries.BeforeDeleteConfirmation = false;
        payments.tblPlatnosc.BeforeDeleteConfirmation = payments.tblPlatnosc.BeforePostConfirmation = false;
        cash.tblKPPoz.BeforeDeleteConfirmation = cash.tblKPPoz.BeforePostConfirmation = false;
        m_report = report(1, 31);
        // Makes sure that the contractor is stored before the UPDATE, which would otherwise change
        // no row. Her form of payment then is cash.
        contractor("BASIA");
        database().exec(R"(UPDATE firm."KONTRAH" SET "@IForma"=?1 WHERE "Skrot"='BASIA')", {payments.CashFormId()});
    }
    /// Does anything, and answers what.
    const char *work(int step)
    {
        static const std::pair<const char *, void (AnyMoney::*)()> steps[]{
            {"add", &AnyMoney::addDocument},       {"correct", &AnyMoney::correctDocument},
            {"by hand", &AnyMoney::payByHand},     {"cash", &AnyMoney::payInCash},
            {"item", &AnyMoney::changeItem},       {"settle", &AnyMoney::settle},
            {"apart", &AnyMoney::takeApart},       {"back", &AnyMoney::giveBack},
            {"remove", &AnyMoney::removeDocument}, {"type", &AnyMoney::typeItem}};
        // The first eight steps add documents, so that the later ones find rows to work on. From
        // then on all ten actions are equally likely.
        const auto &[name, action] = steps[step < 8 ? 0 : number(std::size(steps))];
        try {
            (this->*action)();
        } catch (const Error &) { // what the rules refuse changes nothing
            giveUp();
        }
        return name;
    }
    void giveUp()
    {
        // Lines come before the entry that owns them. Only tables in an edit are cancelled, so
        // this may be called at any moment.
        for (QzTable *table : {&payments.tblPlatnosc, &positions, &cash.tblKPPoz, &entries})
            if (table->isEditing())
                table->cancel();
        if (!cash.tblKP.isEditing())
            return;
        // An item can refuse to be cancelled. Then it is posted instead with the date it had
        // before, so that no edit stays open either way.
        try {
            cash.tblKP.cancel();
        } catch (const Error &) { // it has stored payments
            cash.tblKP["Data"].setValue(cash.tblKP["Data"].oldValue());
            try {
                cash.tblKP.post();
            } catch (const Error &) { // each month began anew for a while, so that its number is there twice
                // Ids are unique, so no two items get the same number in this way.
                cash.tblKP["@Nr"] = 1000 + cash.tblKP["@I"].asInteger();
                cash.tblKP.post();
            }
        }
    }

    int m_report = 0, m_documents = 0;
    int m_months = 1; ///< in which anything is dated, from January on
    int m_other = 0; ///< the report of another desk
    // Has a fixed seed, so a test that sets none still repeats the same story.
    std::mt19937 m_random{7};
};
