// Months of work in a few seconds: whatever is typed, corrected, paid, set off, closed and deleted, in whatever order,
// the books agree, an undone step and a slip leave no trace, and closed declarations stay.

#include "assets/srdm.h"
#include "cash/anysetting.h"
#include "cash/bookable.h"
#include "contractors/kdm.h"
#include "core/typedrows.h"
#include "data/closingdates.h"
#include "data/vatmodes.h"
#include "internal/generators.h"
#include "payments/bookedpayments.h"
#include "settlements/items.h"
#include <QSet>

namespace {

// Each method is one kind of event or one check. The test below picks events by the step's number
// or by chance, and runs the checks after each step.
struct AnyStory : AnySetting, testing::WithParamInterface<int> {
    AnyStory()
    {
        // All that is drawn afterwards follows from the parameter, so a failing story can be
        // repeated by its seed.
        m_random.seed(unsigned(GetParam()));
        // Even seeds keep the books by accrual and odd ones by cash: seed 4 accrual, seed 5 cash.
        setFirm("MetodaKasowaNew", GetParam() % 2 == 0 ? Books::Accrual : Books::Cash);
        const int euros = addDesk("EURO");
        storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1 WHERE "@I"=?2)", {euro, euros});
        m_other = report(1, 31, euros);
        cash.tblKasa.edit();
        cash.tblKasa["Do"] = QDate(2013, 2, 28).startOfDay();
        cash.tblKasa.post();
        for (QzTable *table : {&assets.tblST, &assets.tblDokST}) {
            table->EnsureOpen();
            table->BeforePostConfirmation = false;
        }
    }

    // --- Something else is typed into a document, and then what stood there before, at once or in a second edit
    void slip()
    {
        const int entry = anyOf("KSIEGA", R"("KasaBank" IS NULL)");
        if (!goTo(entry) || positions.isEmpty())
            return;
        m_told = "edit";
        // Found out before anything is typed, as it depends on the stored document; storeBetween()
        // relies on it.
        m_mayStore = isPlain(entry);
        const std::string before = everything();
        const bool isForeign = entries["@IWaluta"].asInteger() == euro;
        const char *const gross = isForeign ? "BruttoWaluta" : "Brutto";
        const QVariant ownVat = positions["Vat"].value();
        // Types a gross amount into the position. The VAT is passed only when the old amount comes
        // back, because the VAT reckoned from the gross may differ from the one that stood there.
        const auto retype = [&](Currency typed, const QVariant &vat = {}) {
            positions.edit();
            positions[gross] = typed;
            if (!vat.isNull() && positions["Vat"].value() != vat) // the seller has rounded it
                positions["Vat"].setValue(vat);
            positions.post();
        };
        const QVariant due = entries["Termin"].value();
        // Types another value, perhaps stores it, and types the old one back. The due date is
        // restored as well, since a new contractor or day can move it.
        const auto typeBetween = [&](const char *column, const QVariant &typed) {
            const QVariant own = entries[column].value();
            if (typed == own)
                return;
            entries[column].setValue(typed);
            if (!isForeign) // its amounts would take another rate
                storeBetween();
            entries[column].setValue(own);
            if (entries["Termin"].value() != due) // which he was told
                entries["Termin"].setValue(due);
        };
        // 0 and 1 change amounts, 2 to 4 something else. The check that follows must stay before
        // entries.edit(), or its return would leave the document in editing.
        const int what = number(5);
        if (what < 2 && entries["IsVat"].asBoolean() && !ledger.current.isVatLedger())
            return; // its firm pays none now: an amount would be the whole one
        entries.edit();
        switch (what) {
        case 0: {
            const Currency own = positions[gross].asCurrency();
            m_told = "amount";
            retype(own * 3);
            storeBetween();
            retype(own, ownVat);
            break;
        }
        case 1: {
            const Currency own = positions[gross].asCurrency();
            m_told = "sign";
            retype(-own);
            storeBetween();
            retype(own, ownVat);
            break;
        }
        case 2:
            m_told = "contractor";
            typeBetween("@IKontrah", contractor(name()));
            break;
        case 3:
            m_told = "day";
            typeBetween("Data wystawienia", date().addDays(20));
            break;
        case 4:
            m_told = "position";
            // The copy has to be taken before the positions are removed. There is no storing in
            // between, so the document is never posted without them.
            const auto own = ledger.positions.copyPositions();
            while (!positions.isEmpty())
                positions.remove();
            ledger.positions.pastePositions(own);
        }
        entries.post();
        // The whole books are compared and not just this document, so traces in payments, cash or
        // VAT count too.
        EXPECT_EQ(everything(), before) << m_told << " typed back";
    }
    /// Else what follows from a stored slip is told or shown, and its user has to correct that, too. In the modes 13
    /// and 14 a sale waits for its payment as its buyer's VAT has it.
    static bool isPlain(int entry)
    {
        // Looks for one reason against storing the slip. The joins are LEFT, so a document without
        // a contractor or payments is still tested by its VAT mode, while comparisons with the
        // missing columns give NULL and don't count as a reason.
        return !hasRows(R"(firm."KSIEGA" k LEFT JOIN firm."KONTRAH" c ON c."@I"=k."@IKontrah"
                           LEFT JOIN firm."PLATNOSC" p ON p."@IDoc"=k."@I"
                           WHERE k."@I"=?1
                             AND (k."Sposob rozlicz. vat" IN (13,14) OR c."Kiedy vat">=0 OR c."@IWaluta"<>k."@IWaluta"
                                  OR p."Termin"<>k."Termin" OR p."PaidWaluta">p."ToPayWaluta"
                                  OR p."@IForma"<>c."@IForma"))",
                        {entry});
    }
    void storeBetween()
    {
        // Of the slips that may be stored, about half are. Payments that the slip would drop also
        // forbid it, as typing the old value wouldn't bring them back.
        if (!m_mayStore || number(2) || !ledger.details.droppedPayments().empty()) // which he was told
            return;
        m_told += ", in two edits,";
        entries.post();
        // Editing starts again at once, so the caller goes on as if nothing had been posted.
        entries.edit();
    }

    // --- Something is done and undone
    void undo()
    {
        // Each of these does something and takes it back itself; undo() only compares the books
        // before and after.
        static const std::pair<const char *, void (AnyStory::*)()> steps[]{{"cash item", &AnyStory::payAndTakeBack},
                                                                           {"association", &AnyStory::settleAndOpen},
                                                                           {"division", &AnyStory::divideAndMerge},
                                                                           {"document", &AnyStory::addAndRemove}};
        const auto &[name, action] = steps[number(std::size(steps))];
        m_told = name;
        // The chosen method sets it when it starts taking back. The test accepts a refusal before
        // that point, but not after it.
        m_isUndoing = false;
        const std::string before = everything(Open::Together);
        (this->*action)();
        EXPECT_EQ(everything(Open::Together), before) << m_told << " undone";
    }
    // The difference between two such sets is what an action has created, however many rows that
    // is.
    static QSet<int> keysOf(const QString &table, const QString &condition = "1=1")
    {
        QSet<int> keys;
        for (const QVariantList &row :
             database().select(R"(SELECT "@I" FROM firm.")" + table + R"(" WHERE )" + condition))
            keys << row[0].toInt();
        return keys;
    }
    void payAndTakeBack()
    {
        const QSet<int> before = keysOf("KP");
        payInCash();
        m_isUndoing = true;
        for (const int item : keysOf("KP") - before) {
            cash.tblKP.BeforeDeleteConfirmation = false;
            if (goToItem(item))
                cash.tblKP.remove();
        }
    }
    void settleAndOpen()
    {
        // Instalments of a document that are linked to another document or to a cash item.
        const QString linked = R"("@IDoc">0 AND ("@IKomp">0 OR "@IKP">0))";
        const QSet<int> before = keysOf("PLATNOSC", linked);
        associate();
        m_isUndoing = true;
        for (;;) {
            // Asked anew in each round, because opening one link may open others with it, and a
            // list made once could then name rows that are no longer linked.
            const QSet<int> since = keysOf("PLATNOSC", linked) - before;
            if (since.isEmpty())
                return;
            dissociateItems({*since.begin()});
        }
    }
    void divideAndMerge()
    {
        const int one = anyOf("PLATNOSC", isOpen);
        if (one == 0)
            return;
        const QSet<int> before = keysOf("PLATNOSC");
        divideItem(one, amount(), date().addDays(90));
        m_isUndoing = true;
        // Each new part is merged into the instalment from which it was split, so its key stays
        // the one that was there before.
        for (const int part : keysOf("PLATNOSC") - before)
            mergeItems({one, part}, one);
    }
    void addAndRemove()
    {
        const QSet<int> before = keysOf("KSIEGA");
        addDocument();
        m_isUndoing = true;
        for (const int entry : keysOf("KSIEGA") - before) {
            ASSERT_TRUE(goTo(entry));
            entries.remove();
        }
    }

    // --- A part of the books is closed for a while: nothing changes there
    void closeBooks()
    {
        const QDate until = number(2) ? QDate(2013, 1, 31) : date();
        // In half of the cases only the first closing date is set, and the second stays null.
        changeClosingDates(until, number(2) ? until : QDate());
        // Taken after the closing, because inClosedBooks() reads the closing date from the
        // session.
        m_closed = inClosedBooks();
    }
    void openBooks()
    {
        changeClosingDates({}, {});
        // From here on the test has nothing to compare, until the books are closed again.
        m_closed.reset();
    }
    static std::string inClosedBooks()
    {
        // ISO dates sort as text in the order of days, so the queries can compare them with <=.
        // The cash items have a time behind the day, hence their first ten characters; the closing
        // day itself is included.
        const QString closed = session().dates().generalClose.toString(Qt::ISODate);
        return stored(QString(R"(SELECT k."Nr dowodu",k."@IKontrah",k."Data wpisu",k."Przychod",k."Rozchod",
                                        (SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=k."@I")
                                 FROM firm."KSIEGA" k WHERE k."Data wpisu"<='%1' ORDER BY k."@I")")
                          .arg(closed))
            + "\ncash:\n"
            + stored(QString(R"(SELECT "@I","Data","Obrot_WN","Obrot_MA" FROM firm."KP"
                                WHERE substr("Data",1,10)<='%1' ORDER BY "@I")")
                         .arg(closed));
    }

    // --- Something is bought that will be written off
    void buyAsset()
    {
        // Books the purchase first, then lists the asset with the same value, and last links the
        // two. wrongAssets() later expects that value and that document number to stay alike.
        begin(EntryKind::Purchase, {2013, 1, 14});
        entries["Nr dowodu"] = "ST " + QString::number(assets.tblST.recordCount());
        positions.append();
        positions["Kolumna"] = otherCostsColumn;
        const bool isMixed = number(2); // half of its VAT is deducted
        positions["Vat%"] = int(isMixed ? VatRate::R23 : VatRate::Np);
        if (isMixed)
            positions["Cel"] = int(Purpose::Sm);
        positions["Brutto"] = amount();
        // The half of the VAT that isn't deducted belongs to the value: a gross of 123 at 23%
        // gives 100 + 11.50 = 111.50.
        const Currency value = positions["Netto"].asCurrency() + positions["Vat"].asCurrency().share(50, 100, 2);
        positions.post();
        entries.post();
        assets.tblST.append();
        assets.tblST["Nazwa"] = "Drukarka";
        assets.tblST["Data przyjecia"] = QDate(2013, 1, 14);
        assets.tblST["Wartosc poczatkowa"] = value;
        assets.tblST["Stawka %"] = 30;
        assets.tblST.post();
        assets.tblDokST.append();
        assets.tblDokST["@I_KSIEGI"] = entries["@I"];
        assets.tblDokST["Kwota"] = value;
        assets.tblDokST.post();
    }

    // --- A contractor registers for VAT or gives it up, and pays otherwise: his documents stay as they are
    void changeCard(const QString &name)
    {
        const std::string before = everything();
        QzTable &cards = dataModule<TKDM>().KontrT;
        cards.BeforePostConfirmation = false;
        ASSERT_TRUE(cards.Locate("@I", {contractor(name)}));
        cards.edit();
        // A null counts as registered: null and true become false, and false becomes true.
        cards["PlatnikVat"] = !cards["PlatnikVat"].isNull() && !cards["PlatnikVat"].asBoolean();
        const bool paidInCash = cards["@IForma"].asInteger() == payments.CashFormId();
        // Whatever isn't cash becomes cash, and cash becomes a transfer.
        cards["@IForma"] = paidInCash ? payments.TransferFormId() : payments.CashFormId();
        cards.post();
        EXPECT_EQ(everything(), before) << name << " has another card";
    }

    // What the documents of payTooMuch() and takeAdvance() differ in; the rest is the same for
    // each in type().
    struct Taxed {
        EntryKind kind;
        int partner;
        QString number;
        QDate day{2013, 2, 14};
    };
    // Books a document in złoty with one position at 23% and returns its key.
    int type(const Taxed &document, Currency gross, bool isAdvance = false)
    {
        begin(document.kind, document.day);
        entries["Nr dowodu"] = document.number;
        entries["@IKontrah"] = document.partner;
        // Typed after the contractor, whose card may have another currency, for instance after
        // changeSetting().
        entries["@IWaluta"] = zloty;
        entries["Zaliczka"] = isAdvance;
        positions.append();
        positions["Vat%"] = int(VatRate::R23);
        positions["Brutto"] = gross;
        positions.post();
        entries.post();
        return entries["@I"].asInteger();
    }

    // --- A document is paid too much in January, and the rest pays one of February
    void payTooMuch()
    {
        const EntryKind kind = number(2) ? EntryKind::Sale : EntryKind::Purchase;
        const int partner = contractor(name());
        const QString count = QString::number(++m_surpluses);
        // The latest instalment with nothing paid, or 0: max() over no rows is NULL, which toInt()
        // turns into 0.
        const auto instalmentOf = [](int entry) {
            return database()
                .value(R"(SELECT max("@I") FROM firm."PLATNOSC" WHERE coalesce("Paid",0)=0 AND "@IDoc"=?1)", {entry})
                .toInt();
        };
        const int first = instalmentOf(type({kind, partner, "FN " + count, {2013, 1, 14}}, 100)),
                  second = instalmentOf(type({kind, partner, "FP " + count}, 246));
        if (first == 0 || second == 0) // paid in cash, as the contractor's card says
            return;
        askAboutPaidVat({{first, {2013, 1, 16}}});
        // 300 is paid for a document of 100, so 200 is left over as a free payment. Set against
        // the 246 of February, it can't cover the whole.
        item({.report = m_report,
              .kind = kind == EntryKind::Sale ? CashItemKind::Receipt : CashItemKind::Payment,
              .date = QDate(2013, 1, 16).startOfDay(),
              .contractor = partner,
              .settlementCurrency = zloty,
              .payments = {{.payment = first, .amount = 300}}});
        // The free rest is found by the number of the invoice with which it was paid, and
        // m_surpluses keeps that number unique.
        associateItems({anyOf("PLATNOSC", isFree + QString(R"( AND "Nr_faktury"='FN %1')").arg(count)), second},
                       date());
        const int joined = entries["@I"].asInteger();
        // The money came in January, before this document was there. In mode 2 its VAT still must
        // not be dated before "Data otrzym./sprzed.".
        EXPECT_FALSE(hasRows(R"(firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega" WHERE k."@I"=?1
                                AND k."Sposob rozlicz. vat"=2 AND v."Data Vat"<k."Data otrzym./sprzed.")",
                             {joined}));
    }

    // --- Something is paid in advance, and its final invoice has the rest
    void takeAdvance()
    {
        const Taxed document{number(3) ? EntryKind::Sale : EntryKind::Purchase, contractor(name())};
        // Both documents share one count, such as FZ 0 and FK 0, so m_advances may grow only after
        // the second is typed.
        const auto numbered = [&](const char *letters) {
            Taxed one = document;
            one.number = letters + QString::number(m_advances);
            return one;
        };
        const int advance = type(numbered("FZ "), 123, true), finalInvoice = type(numbered("FK "), 615);
        ++m_advances;
        // Narrowed to the advance just typed, so that editing can't meet another one.
        QzTable &advances = ledger.tblZaliczkaKsg;
        advances.setSqlLayer("needed", R"("@I"=?)", {advance});
        advances.EnsureOpen();
        advances.edit();
        advances["@IZalKoncowa"] = finalInvoice;
    }

    // --- Costs of what is unpaid are taken out, and each change is made up for
    static QString correctUnpaidCosts(int month)
    {
        // The last day is the one before the next month's first: for February 2013, 1 March less a
        // day is 28 February.
        const QDate from(2013, month, 1), to = from.addMonths(1).addDays(-1);
        // An empty text means that the correction was made, and otherwise it is the reason for
        // refusing. The end of the test relies on this.
        try {
            CorrectCostsForBadDebts({to, from, to});
        } catch (const Error &refused) {
            return refused.message;
        }
        return {};
    }
    static std::string correctedAlone()
    {
        // Corrections whose document is no longer in the books must cancel out: -100 and 100 add
        // up to 0 and aren't listed. The small tolerance is for sums of floating point numbers.
        return stored(R"(SELECT "@IKsiegaPitDebt",sum("Kwota") FROM firm."DWPOZ" WHERE "@IKsiegaPitDebt" NOT IN
                         (SELECT "@I" FROM firm."KSIEGA") GROUP BY 1 HAVING abs(sum("Kwota"))>0.001 ORDER BY 1)");
    }

    // --- Exchange differences of a month are booked, and payments change after that
    void bookDifferences(int month)
    {
        const QDate from(2013, month, 1), to = from.addMonths(1).addDays(-1);
        try {
            // The booked document must have the very sum of the differences of the payments that
            // point to it, so the rounded difference reads 0.
            const int made = makeExchangeDifferences({to, from, to}).id;
            EXPECT_EQ(stored("SELECT round(coalesce(sum(" + BookedDifference
                             + R"(),0)-"d"."Kwota",2) FROM firm."DOWWEW" AS "d"
                             JOIN firm."PLATNOSC" AS "p" ON "p"."@IRozniceKursDW"="d"."@I"
                             WHERE "d"."@I"=)"
                             + QString::number(made)),
                      "0");
        } catch (const Error &) { // there are none
        }
    }
    /// Each has the value and the invoice with which it was listed.
    static std::string wrongAssets()
    {
        // The join to the documents is LEFT, so an asset whose document is gone is found too: its
        // missing mark counts as 0 and not 1.
        return stored(R"(SELECT d."@I_ST",s."Wartosc zaktualizowana",d."Kwota",k."Nr dowodu" FROM firm."DOKST" AS d
                         JOIN firm."ST" AS s ON s."@I"=d."@I_ST" LEFT JOIN firm."KSIEGA" AS k ON k."@I"=d."@I_KSIEGI"
                         WHERE s."Wartosc zaktualizowana"<>d."Kwota" OR coalesce(k."Powiazanie_ST",0)<>1
                            OR k."Nr dowodu"<>d."Nr dowodu")");
    }

    // --- What must hold
    static bool isForeign(int entry)
    {
        // A document that isn't found gives 0 and so counts as foreign.
        return database().value(R"(SELECT "@IWaluta" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toInt() != zloty;
    }
    /// Contractors whose items in zł add up to something else than their documents and free payments do.
    static std::string wrongBalances()
    {
        std::string wrong;
        for (const QVariantList &row : database().select(R"(SELECT "@I" FROM firm."KONTRAH" ORDER BY "@I")")) {
            Currency balance;
            // A free item is judged by its own currency and any other by its document's. The
            // balance is asked for a day so distant that no payment of the story comes after it.
            for (const SettlementItem &item : settlementsOf({row[0].toInt()}))
                if (item.isFree() ? item.currency == zloty : !isForeign(item.document))
                    balance += item.balance({2100, 1, 1}).pln;
            const std::string id = row[0].toString().toStdString();
            // The same balance straight from the tables: what the documents have to be paid, less
            // free receipts and plus free payments out. With 46 to pay and a free receipt of 200
            // it is -154.
            const std::string sums = stored(QString(R"(SELECT round(
                coalesce((SELECT sum("Do zaplaty") FROM firm."KSIEGA" WHERE "@IKontrah"=%1 AND "@IWaluta"=1),0)
                -coalesce((SELECT sum(CASE "Rodzaj" WHEN 0 THEN "Paid" ELSE -"Paid" END) FROM firm."PLATNOSC"
                           WHERE "@IKontrah"=%1 AND coalesce("@IDoc",0)=0 AND "@IWalutaToPay"=1),0),2))")
                                                .arg(row[0].toInt()));
            // Both sides are compared as Currency, as two doubles might differ in their last
            // digits.
            if (Currency::fromDouble(QString::fromStdString(sums).toDouble()) != balance)
                wrong += id + ": " + balance.toString().toStdString() + ", not " + sums + "\n";
        }
        return wrong;
    }
    /// What an entry has is what it gets when it is reckoned anew.
    std::string notAsReckoned()
    {
        // One random document is enough for a step. Reckoning stores its result, so the test calls
        // this after the other checks of the books, which then see them as the step left them.
        const int entry = anyOf("KSIEGA");
        const std::string before = detailsOf(entry);
        ledger.details.storeSettled(entry);
        const std::string now = detailsOf(entry);
        return now == before ? std::string() : before + "\n\nreckoned anew:\n" + now;
    }

    TSrDM &assets = dataModule<TSrDM>();
    // What the step did, for the messages. The test also compares it with "remove", so the names
    // that work() returns matter.
    std::string m_told;
    std::optional<std::string> m_closed; ///< what was in the books up to the day to which they are closed

    // They number the documents of takeAdvance() and payTooMuch(), which must not repeat.
    int m_advances = 0, m_surpluses = 0;
    bool m_isUndoing = false, m_mayStore = false;
};

} // namespace

TEST_P(AnyStory, TheBooksStayRight)
{
    CarefulUser user;
    std::string declared;
    bool isOutdated = false;
    // January is declared in one of the steps 30 to 89, so there is work both before and after it.
    const int declaredIn = 30 + number(60);
    for (int step = 0; step < 120; ++step) {
        m_told.clear();
        user.told.clear();
        // It comes before changeSetting() below, which would overwrite the pending change. January
        // is declared with the old setting back in place, too.
        if (step % 5 == 0 || step == declaredIn)
            putBackSetting();
        if (step == declaredIn) {
            declareJanuary();
            declared = declaredInJanuary();
        }
        if (step == 10 || step == 20)
            buyAsset();
        if (step % 20 == 15)
            takeAdvance();
        if (step % 20 == 5)
            changeCard(step % 40 == 5 ? "ANNA" : "BASIA");
        // Step 40 writes off February and step 80 March.
        if (step == 40 || step == 80)
            assets.writeOffMonth(assets.tblST, {2013, 1 + step / 40}, WriteOffDocuments::None);
        // Step 60 corrects February and step 90 March.
        if (step == 60 || step == 90)
            correctUnpaidCosts(step / 30);
        // Whole division gives January in step 50 and February in step 70.
        if (step == 50 || step == 70)
            bookDifferences(step / 20 - 1);
        if (step >= 10 && step % 5 == 0)
            changeSetting();
        // Closed in steps ending in 6 and opened in those ending in 9, before the step's own work,
        // so three steps in ten work on closed books. Assets, advances, cards and surpluses fall
        // on other steps.
        if (step % 10 == 6 && step > 10)
            closeBooks();
        if (step % 10 == 9)
            openBooks();
        // The first nine steps, apart from the surplus in step 2, only add work, so that undo()
        // and slip() find something. Later a half of the draws is work, a sixth undoing and a
        // third slips.
        const int what = step < 9 ? 0 : number(6);
        if (step % 20 == 2) {
            m_told = "surplus";
            try {
                payTooMuch();
            } catch (const Error &) { // a part of it stays free
                // The refused step may have left tables in editing, which would disturb the next
                // one.
                giveUp();
            }
        } else if (what < 3) {
            m_told = work(step);
        } else {
            try {
                what == 3 ? undo() : slip();
            } catch (const Error &) { // what the rules refuse changes nothing
                EXPECT_FALSE(what == 3 && m_isUndoing) << m_told << " can't be undone: " << user.told.join('\n');
                giveUp();
            }
        }
        // Asked before the checks, so a failure inside the action itself is reported with its step
        // and not as a contradiction that came of it.
        ASSERT_FALSE(HasFailure()) << "in step " << step;
        if (m_closed) {
            ASSERT_EQ(inClosedBooks(), *m_closed) << m_told << " in step " << step << user.told.join('\n');
        }
        ASSERT_EQ(contradictions(), "") << m_told << " in step " << step;
        ASSERT_EQ(wrongAssets(), "") << m_told << " in step " << step << user.told.join('\n');
        ASSERT_EQ(wrongBalances(), "") << m_told << " in step " << step;
        // Asked again, because the checks call code that may have failed without stopping.
        ASSERT_FALSE(HasFailure()) << m_told << " in step " << step << user.told.join('\n');
        ASSERT_EQ(notAsReckoned(), "") << m_told << " in step " << step;
        if (m_told == "remove" && step >= declaredIn) { // who deletes isn't asked about declarations
            // Deleting may change a declared month. That is remembered for the end, and the new
            // state becomes the one to which later steps are held.
            isOutdated |= declaredInJanuary() != declared;
            declared = declaredInJanuary();
        }
        if (step >= declaredIn) {
            ASSERT_EQ(declaredInJanuary(), declared) << m_told << " in step " << step << user.told.join('\n');
        }
    }
    // Only what is said while the year is opened should count below.
    user.told.clear();
    vat.openVat7Year(2013);
    // The program may say that declarations have changed since they were closed only if a deletion
    // really changed January.
    EXPECT_TRUE(isOutdated || !user.told.join(' ').contains("zmieniły się od czasu zamknięcia"))
        << user.told.join('\n');
    // The first run takes in what is still to be corrected or made up for, and its own refusal
    // doesn't matter. After it no correction may stand without its document, and the second run
    // must be refused.
    correctUnpaidCosts(4);
    EXPECT_EQ(correctedAlone(), "");
    EXPECT_NE(correctUnpaidCosts(4), "") << "nothing is left to correct";
}

// Neighbouring seeds take different methods of bookkeeping, so two stories already cover both.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyStory, testing::Range(1, 1 + stories()));
