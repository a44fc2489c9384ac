// Whatever is paid, corrected, set off and taken back in whatever order: documents, cash items and reports agree.

#include "cash/cashfixture.h"
#include "cash/itempayments.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "ledger/offers.h"
#include "settlements/operations.h"
#include "support/agreeing_user.h"
#include <random>

using enum EntryKind;

namespace {

struct AnyMoney : CashTest {
    int number(int below) { return int(m_random() % unsigned(below)); }
    Currency amount() { return Currency::fromGrosze(number(100'000) + 1); }
    QString name() { return QStringList{"ANNA", "BASIA", "CELINA"}[number(3)]; }
    QDate date() { return QDate(2013, 1, 14).addDays(number(4)); }

    /// One of the rows that a condition leaves; 0 when it leaves none.
    int anyOf(const QString &table, const QString &condition = "1=1")
    {
        const auto ids =
            database().select(R"(SELECT "@I" FROM firm.")" + table + R"(" WHERE )" + condition + R"( ORDER BY "@I")");
        return ids.isEmpty() ? 0 : ids[number(int(ids.size()))][0].toInt();
    }
    static inline const QString isOpen = R"(coalesce("Paid",0)=0 AND coalesce("@IKP",0)=0 AND "@IDoc">0)";
    static inline const QString isFree = R"("@IKP">0 AND coalesce("@IDoc",0)=0)";

    void addDocument()
    {
        const bool foreign = number(3) == 0;
        invoice(number(2) ? Sale : Purchase, "FV " + QString::number(++m_documents), name(),
                number(6) ? amount() : -amount(), foreign ? euro : zloty,
                foreign ? Currency::fromRaw(41'000 + number(999)) : 1);
        if (number(3))
            return;
        entries.edit(); // with VAT, which is paid in zł where the user wants that
        positions.edit();
        positions["Vat%"] = int(VatRate::R23);
        positions.post();
        if (foreign && number(2))
            entries["VatInPLN"] = true;
        const Choices modes = offeredVatModes(BooksOfFirm(), EntryKind(entries["Rodzaj"].asInteger()), 2013);
        entries["Sposob rozlicz. vat"] = modes[number(int(modes.size()))].code;
        entries.post();
    }
    bool goTo(int entry)
    {
        entries.EnsureOpen();
        entries.refresh();
        return entry != 0 && entries.Locate("@I", {entry});
    }
    /// All that an edit may change in an entry.
    static std::string detailsOf(int entry)
    {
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
        if (number(3))
            return entries.post();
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
        QzTable &rows = payments.tblPlatnosc;
        if (rows.isEmpty())
            return;
        const std::string before = detailsOf(entries["@I"].asInteger());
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
            for (const char *column : {"PaidWaluta", "Paid"})
                rows[column].clear();
            rows.post();
            break;
        default:
            rows.edit();
            rows["PaidWaluta"] = number(2) ? rows["ToPayWaluta"].asCurrency() : amount();
            rows["Data"] = date();
            rows.post();
        }
        postOrGiveUp(before);
    }
    void payInCash()
    {
        const int payment = number(3) ? anyOf("PLATNOSC", isOpen) : 0;
        const Row row = payment == 0 ? Row() : StoredRows("PLATNOSC", R"("@I"=?1)", {payment})[0];
        const int side = payment == 0 ? number(2) : row["Rodzaj"].asInteger();
        const int buyer = payment == 0 ? contractor(name()) : row["@IKontrah"].asInteger();
        const int currency = payment == 0 ? (number(3) ? zloty : euro) : row["@IWalutaToPay"].asInteger();
        const Currency part = payment != 0 && number(2) ? Currency() : amount();
        item({.report = m_other != 0 && number(4) == 0 ? m_other : m_report,
              .kind = side == 0 ? CashItemKind::Receipt : CashItemKind::Payment,
              .date = date().startOfDay(),
              .contractor = buyer,
              .settlementCurrency = currency,
              .payments = {{.payment = payment, .amount = part, .side = side, .text = "zaliczka"}}});
    }
    void changeItem()
    {
        const int item = anyOf("KP");
        cash.tblKP.refresh();
        if (item == 0 || !cash.tblKP.Locate("@I", {item}))
            return;
        cash.tblKP.BeforeDeleteConfirmation = false;
        switch (number(4)) {
        case 0:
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
            try {
                cash.tblKPPoz.remove();
            } catch (const AbortError &) {
            }
        }
        cash.tblKP.post();
    }
    void settle()
    {
        const int one = anyOf("PLATNOSC", number(2) ? isOpen : isFree);
        if (one == 0)
            return;
        const int buyer = database().value(R"(SELECT "@IKontrah" FROM firm."PLATNOSC" WHERE "@I"=?1)", {one}).toInt();
        const QString same = QString(R"("@IKontrah"=%1 AND "@I"<>%2 AND )").arg(buyer).arg(one);
        switch (number(4)) {
        case 0:
            DivideItem(one, amount(), date().addDays(30));
            break;
        case 1:
            if (const int other = anyOf("PLATNOSC", same + isOpen))
                MergeItems({one, other}, one);
            break;
        default:
            QList<int> chosen{one};
            for (int i = number(3); i >= 0; --i)
                if (const int other = anyOf("PLATNOSC", same + isOpen); other != 0 && !chosen.contains(other))
                    chosen << other;
            AssociateItems(chosen, date());
        }
    }
    void takeApart()
    {
        if (const int one = anyOf("PLATNOSC", R"("@IKomp">0 OR ("@IKP">0 AND "@IDoc">0))"))
            TakeApart(one);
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
        const auto sum = [](const char *amount, const char *by, const char *more = "") {
            return QString(
                       R"((SELECT coalesce(sum(CASE "Rodzaj" WHEN 0 THEN "%1" ELSE -"%1" END),0) FROM firm."PLATNOSC"
                              WHERE "%2"="k"."@I"%3))")
                .arg(amount, by, more);
        };
        const auto differs = [](const QString &a, const QString &b) {
            return "abs(coalesce(" + a + ",0)-coalesce(" + b + ",0))>0.001";
        };
        const QString asked = sum("ToPay", "@IDoc"), difference = sum("RoznicaKurs", "@IDoc");
        const char *const inEuro = R"( AND "@IWalutaToPay"=2)";
        const QString askedForeign = sum("ToPayWaluta", "@IDoc", inEuro);
        const std::tuple<const char *, const char *, QString> rules[]{
            {"asks for its amount", "KSIEGA",
             R"(coalesce("@IWaluta",1)=1 AND )" + differs(R"((coalesce("@PB",0)-coalesce("@RB",0)))", asked)},
            {"asks for its euros", "KSIEGA",
             R"("@IWaluta"=2 AND )"
                 + differs(R"((SELECT sum(CASE WHEN "k"."Rodzaj"=1 THEN 1 ELSE -1 END
                                          *CASE "k"."VatInPLN" WHEN 1 THEN "NettoWaluta" ELSE "BruttoWaluta" END)
                               FROM firm."KSIEGPOZ" WHERE "@IKsiega"="k"."@I"))",
                           askedForeign)},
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
            {"counts its payments", "KP",
             differs(R"("Liczba_pozycji")", R"((SELECT count(*) FROM firm."PLATNOSC" WHERE "@IKP"="k"."@I"))")},
            {"has the balance of its items", "KASA",
             differs(
                 R"("Saldo")",
                 R"((SELECT sum(coalesce("Obrot_WN",0)-coalesce("Obrot_MA",0)) FROM firm."KP" WHERE "@IKB"="k"."@I"))")},
            {"came from somewhere", "PLATNOSC", R"(coalesce("@IDoc",0)=0 AND coalesce("@IKP",0)=0)"},
            {"is above 0", "PLATNOSC", R"("ToPay"<0 OR "Paid"<0 OR "PaidWaluta"<0 OR "ToPayWaluta"<0)"},
            {"has a partner", "PLATNOSC",
             R"("@IKomp">0 AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "o" WHERE "o"."@I"="k"."@IKomp"
                AND "o"."@IKomp"="k"."@I" AND "o"."PaidWaluta"="k"."PaidWaluta" AND "o"."Rodzaj"<>"k"."Rodzaj"))"},
            {"is paid as a whole", "PLATNOSC", R"("@IDoc">0 AND "Paid">0 AND "PaidWaluta"<"ToPayWaluta")"},
            {"is dated", "PLATNOSC", R"("Paid">0 AND "Data" IS NULL)"},
            {"tells its difference", "PLATNOSC",
             R"("@IDoc">0 AND coalesce("Paid",0)=0 AND coalesce("RoznicaKurs",0)<>0)"},
        };
        std::string found;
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
        contractor("BASIA");
        database().exec(R"(UPDATE firm."KONTRAH" SET "@IForma"=?1 WHERE "Skrot"='BASIA')", {payments.CashFormId()});
    }
    /// Does anything, and answers what.
    const char *work(int step)
    {
        static const std::pair<const char *, void (AnyMoney::*)()> steps[]{
            {"add", &AnyMoney::addDocument}, {"correct", &AnyMoney::correctDocument}, {"by hand", &AnyMoney::payByHand},
            {"cash", &AnyMoney::payInCash},  {"item", &AnyMoney::changeItem},         {"settle", &AnyMoney::settle},
            {"apart", &AnyMoney::takeApart}, {"remove", &AnyMoney::removeDocument}};
        const auto &[name, action] = steps[step < 8 ? 0 : number(std::size(steps))];
        try {
            (this->*action)();
        } catch (const Error &) { // what the rules refuse changes nothing
            for (QzTable *table : {&payments.tblPlatnosc, &positions, &cash.tblKPPoz, &cash.tblKP, &entries})
                if (table->isEditing())
                    table->cancel();
        }
        return name;
    }

    int m_report = 0, m_documents = 0;
    int m_other = 0; ///< the report of another desk
    std::mt19937 m_random{7};
};

} // namespace

TEST_F(AnyMoney, DocumentsAndCashAgree)
{
    const AgreeingUser agreeing;
    beginWork();
    for (int step = 0; step < 150; ++step) {
        const char *const name = work(step);
        ASSERT_EQ(contradictions(), "") << name << " in step " << step;
        const int entry = anyOf("KSIEGA");
        const std::string reckoned = detailsOf(entry);
        ledger.details.storeSettled(entry);
        ASSERT_EQ(detailsOf(entry), reckoned) << "reckoned anew after " << name << " in step " << step;
    }
}

namespace {

/// Books in which anything happened until a report is deleted.
struct BooksWithReport : AnyMoney {
    explicit BooksWithReport(unsigned seed)
    {
        m_random.seed(seed);
        beginWork();
        m_other = report(1, 31, addDesk("KASA 2"));
        for (int step = 0; step < 80; ++step)
            work(step);
        database().exec(R"(UPDATE firm."PLATNOSC" SET "Data wyst.noty ods."='2013-02-01' WHERE "@IKP">0 AND "@I"%3=0)");
        cash.tblKasa.BeforeDeleteConfirmation = cash.tblKP.BeforeDeleteConfirmation = false;
        cash.ShowStored();
        cash.tblKasa.Locate("@I", {m_report});
    }
    void TestBody() override { }

    void deleteTogether() { cash.tblKasa.remove(); }
    void deleteOneByOne()
    {
        while (!cash.tblKP.isEmpty()) { // what came last goes first
            const int item = database().value(R"(SELECT max("@I") FROM firm."KP" WHERE "@IKB"=?1)", {m_report}).toInt();
            for (const int payment : paymentsOf(item))
                releasePayment(payment);
            cash.tblKP.Locate("@I", {item});
            cash.tblKP.remove();
        }
        cash.tblKasa.remove();
    }
    /// All rows of the firm, but for when they were written.
    static QStringList everything()
    {
        QStringList rows;
        for (const TableDef &table : Catalogue::instance().tables()) {
            if (!database().tableExists(database().firmFolder(), table.name))
                continue;
            QStringList columns;
            for (const ColumnDef &column : table.columns)
                if (!column.name.endsWith("DataCzas"))
                    columns << quotedName(column.name);
            for (const QVariantList &row : database().select("SELECT " + columns.join(',') + " FROM firm."
                                                             + quotedName(table.name) + " ORDER BY 1,2")) {
                QStringList values{table.name};
                for (qsizetype i = 0; i < row.size(); ++i)
                    if (!row[i].isNull())
                        values << columns[i] + '=' + row[i].toString();
                rows << values.join(' ');
            }
        }
        return rows;
    }
    static QStringList after(unsigned seed, void (BooksWithReport::*deletion)())
    {
        BooksWithReport books(seed);
        (books.*deletion)();
        EXPECT_EQ(contradictions(), "") << seed;
        return everything();
    }

    const AgreeingUser agreeing;
};

} // namespace

TEST(CashReports, GoWithAllTheirItemsAsOneByOne)
{
    for (const unsigned seed : {1U, 2U, 3U}) {
        const QStringList together = BooksWithReport::after(seed, &BooksWithReport::deleteTogether),
                          oneByOne = BooksWithReport::after(seed, &BooksWithReport::deleteOneByOne);
        ASSERT_EQ(together.size(), oneByOne.size()) << seed;
        for (qsizetype i = 0; i < together.size(); ++i)
            EXPECT_EQ(together[i].toStdString(), oneByOne[i].toStdString()) << seed;
    }
}

namespace {

/// Such books whose entries lie on many days and name each other, and some of which are highlighted.
struct BooksToThin : BooksWithReport {
    explicit BooksToThin(unsigned seed) : BooksWithReport(seed)
    {
        for (const auto &[entry] : rowsOf<int>(R"(SELECT "@I" FROM firm."KSIEGA" ORDER BY "@I")")) {
            const QDate day = QDate(2013, 1, 5).addDays(number(40));
            database().exec(R"(UPDATE firm."KSIEGA" SET "Data wpisu"=?2 WHERE "@I"=?1)", {entry, day});
            const bool isSale = number(2);
            if (number(4) == 0)
                database().exec(R"(INSERT INTO firm."DOWWEW"("@I","Nr dowodu","Data","@I_KSIEGI") VALUES(?1,?2,?3,?1))",
                                {entry, "DW " + QString::number(entry), day});
            const int other = anyOf("KSIEGA", R"("@I"<>)" + QString::number(entry));
            if (number(9) == 0)
                storeUncounted(isSale ? R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=?2 WHERE "@I"=?1)"
                                      : R"(UPDATE firm."KSIEGA" SET "@KorektaDoI"=?2 WHERE "@I"=?1)",
                               {entry, other});
            if (number(3) && (number(9) == 0 || !isBooked(entry)))
                m_marked << entry;
        }
        database().exec(R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed")
                           VALUES(1,'2013-01-01',2013,1,1))");
        ledger.RenumberEntries({2013, 1, 1}, {2013, 12, 31});
        entries.refresh();
    }
    static bool isBooked(int entry)
    {
        return hasRows(R"(firm."PLATNOSC" WHERE "@IDoc"=?1 AND ("@IKP">0 OR "@IKomp">0))", {entry});
    }
    void highlight(const QList<int> &marked)
    {
        entries.UnhighlightAll();
        entries.HighlightRows(marked, true);
    }

    void deleteTogether()
    {
        highlight(m_marked);
        entries.DeleteHighlighted();
    }
    void deleteOneByOne()
    {
        highlight(m_marked);
        entries.SetHighlightedOnly(true);
        QList<int> shown;
        for (entries.first(); !entries.eof(); entries.next())
            shown.prepend(entries["@I"].asInteger());
        entries.SetHighlightedOnly(false);
        for (const int entry : shown) {
            highlight({entry});
            entries.DeleteHighlighted();
        }
    }
    static QStringList after(unsigned seed, void (BooksToThin::*deletion)())
    {
        BooksToThin books(seed);
        QString refusal;
        try {
            (books.*deletion)();
        } catch (const Error &error) {
            refusal = error.message;
        }
        books.entries.UnhighlightAll();
        return everything() << refusal;
    }

    QList<int> m_marked;
};

} // namespace

TEST(Ledger, HighlightedEntriesGoTogetherAsOneByOne)
{
    int refused = 0;
    for (unsigned seed = 1; seed < 9; ++seed) {
        const QStringList together = BooksToThin::after(seed, &BooksToThin::deleteTogether),
                          oneByOne = BooksToThin::after(seed, &BooksToThin::deleteOneByOne);
        ASSERT_EQ(together.size(), oneByOne.size()) << seed;
        for (qsizetype i = 0; i < together.size(); ++i)
            EXPECT_EQ(together[i].toStdString(), oneByOne[i].toStdString()) << seed;
        refused += !together.last().isEmpty();
    }
    EXPECT_TRUE(refused > 0 && refused < 8) << refused;
}
