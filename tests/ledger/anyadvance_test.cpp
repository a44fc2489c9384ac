// An advance and its final invoice, typed with any slips that are put right later, are in the books as if typed once:
// linked, and each with its own amounts.

#include "currencies/currencylist.h"
#include "payments/bookedpayments.h"
#include "payments/dtmplatnosc.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include <random>
#include <ranges>

namespace {

// Plays a story of two advances and their final invoice, drawn at random from a seed, and returns
// the resulting books as text. The constructor draws the firm's VAT method and what the three
// documents should say; books() types, links and pays them, lets slips happen and puts everything
// right again. The test plays each seed without and with slips and compares the two texts. This
// works because both runs make the same draws until the payments are typed, so a new draw before
// that point must not depend on the number of slips.
struct AnyAdvance : BooksTest {
    explicit AnyAdvance(unsigned seed)
    {
        m_random.seed(seed);
        // A contractor to be chosen by mistake in typeWrong(); the documents themselves belong to
        // 7.
        storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta") VALUES(8,'KOT',14,1))");
        setFirm("MetodaKasowaNew", below(2) ? Books::Cash : Books::Accrual);
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {currencyPlace("EUR")});
        // The rates change in the middle of February and on 10 March, so the days of the advances,
        // of the final invoice and of a mistyped entry can fall on either side of a change.
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                          VALUES(3,2,'2013-01-01',4.1),(4,2,'2014-02-15',4.2),(5,2,'2014-03-10',4.35))");
        open();
        entries.BeforeDeleteConfirmation = false;
        const EntryKind kind = below(2) ? EntryKind::Sale : EntryKind::Purchase;
        // R23 stands in the list twice and so is drawn in half of the stories.
        const int rate = int(std::array{VatRate::R23, VatRate::R23, VatRate::R8, VatRate::Zw}[below(4)]);
        const int currency = below(3) ? 1 : 2;
        // 25 to 1000 in steps of 25.
        const Currency net = (1 + below(40)) * 25;
        // The final invoice has 3 to 5 times the net of one advance, hence more than both
        // together: with 100 each, the advances make 200 and the invoice at least 300.
        const int inFinal = 3 + below(3);
        for (Document &document : m_documents) {
            // The place in the array decides the role, which is why the loop compares addresses
            // and has to run by reference.
            const bool isAdvance = &document != &m_documents[2];
            document.isPaid = below(2);
            document.columns = {
                {"Rodzaj", int(kind)},   {"Nr dowodu", isAdvance ? &document == m_documents ? "FZ 1" : "FZ 2" : "FK 1"},
                {"@IKontrah", 7},        {"@IWaluta", currency},
                {"Zaliczka", isAdvance}, {"Data wpisu", QDate(2014, isAdvance ? 2 : 3, 1 + below(28))}};
            document.position = {
                {"Vat%", rate},
                {currency == 1 ? "Netto" : "NettoWaluta", QVariant::fromValue(isAdvance ? net : net * inFinal)}};
        }
    }
    // Has to exist because it is pure virtual in testing::Test. booksAfter() constructs the story
    // itself, so googletest runs neither this nor SetUp() and TearDown() for it.
    void TestBody() override { }

    using Values = QMap<QString, QVariant>;
    // What the user means to type. The slips change the entry in the books but never these values,
    // so putRight() can go back to them.
    struct Document {
        QString number() const { return columns["Nr dowodu"].toString(); }
        Values columns, position;
        bool isPaid = false;
        int id = 0;
    };

    // The order of typing. Iterating over the map would go by name instead and put "@IKontrah"
    // before "Rodzaj".
    static constexpr const char *inOrder[]{"Rodzaj", "Data wpisu", "Nr dowodu", "@IKontrah", "@IWaluta", "Zaliczka"};

    // From 0 to limit - 1; the limit must be positive. The sequence of std::mt19937 is fixed by
    // the standard, so a seed that fails can be repeated elsewhere.
    int below(int limit) { return int(m_random() % unsigned(limit)); }

    static void put(QzTable &row, const Values &values, const QString &column)
    {
        // Columns that agree already are left untouched, so putting right sets no more than what
        // differs.
        if (row[column].value() != values[column])
            row[column].setValue(values[column]);
    }
    void type(Document &document)
    {
        entries.append();
        for (const char *column : inOrder)
            put(entries, document.columns, column);
        positions.append();
        // The keys are sorted, so reversing them types "Vat%" before "Netto" or "NettoWaluta".
        for (const QString &column : document.position.keys() | std::views::reverse)
            put(positions, document.position, column);
        positions.post();
        entries.post();
        // A document that was deleted and typed again has a new id, and the later Locate() calls
        // and settle() need the current one.
        document.id = entries["@I"].asInteger();
    }
    void pay(const Document &document)
    {
        entries.Locate("@I", {document.id});
        entries.edit();
        QzTable &instalments = dataModule<TdtmPlatnosc>().tblPlatnosc;
        instalments.edit();
        instalments["Paid"] = instalments["ToPay"].asCurrency();
        // Ten days after the intended day of the entry: 25 February gives 7 March.
        instalments["Data"] = document.columns["Data wpisu"].toDate().addDays(10);
        instalments.post();
        entries.post();
    }
    // Links the advances to the final invoice. All three must have been typed before, as the id of
    // the last one is what gets written.
    void settle()
    {
        for (const Document &advance : std::span(m_documents).first(2)) {
            QzTable &advances = ledger.tblZaliczkaKsg;
            advances.setSqlLayer("needed", R"("@I"=?)", {advance.id});
            advances.EnsureOpen();
            if (advances.isEmpty() || advances["@IZalKoncowa"].asInteger() == m_documents[2].id)
                continue; // it isn't one now, or is settled
            advances.edit();
            advances["@IZalKoncowa"] = m_documents[2].id;
        }
    }

    void slip()
    {
        Document &document = m_documents[below(3)];
        m_told += " " + document.number().toStdString() + " ";
        // About one slip in eight on an unpaid document deletes it. It is typed again with its
        // right values, but under a new id, so the links have to be made anew.
        if (!document.isPaid && below(8) == 0) {
            m_told += "deleted;";
            entries.Locate("@I", {document.id});
            entries.remove();
            type(document);
            return settle();
        }
        ASSERT_TRUE(entries.Locate("@I", {document.id}));
        entries.edit();
        // One or two mistakes within the same edit.
        for (int i = below(2); i >= 0; --i)
            typeWrong(document);
        entries.post();
        m_told += ";";
    }
    // Expects the entry to be current and in edit mode. The number of the case goes into m_told,
    // so a failure shows which mistakes led to it.
    void typeWrong(const Document &document)
    {
        const int what = below(8);
        m_told += std::to_string(what) + " ";
        switch (what) {
        case 0:
            entries["@IKontrah"] = 8;
            break;
        case 1:
            entries["Data wpisu"] = QDate(2014, 1 + below(3), 1 + below(28));
            break;
        case 2:
            entries["Zaliczka"] = !entries["Zaliczka"].asBoolean();
            break;
        case 3:
            entries["Nr dowodu"] = document.number() + "a";
            break;
        // The currency stays as it is once the document is paid.
        case 7:
            if (!document.isPaid)
                entries["@IWaluta"] = entries["@IWaluta"].asInteger() == 1 ? 2 : 1;
            break;
        // Cases 4 to 6: one changes the rate, the other two the net amount, to 10 up to 1000.
        default:
            positions.edit();
            if (what == 4)
                positions["Vat%"] = int(below(2) ? VatRate::R5 : VatRate::Zw);
            else
                positions["Netto"] = (1 + below(100)) * 10;
            positions.post();
        }
    }
    // Restores the columns and the position but not the link to the final invoice; books() calls
    // settle() for that.
    void putRight(Document &document)
    {
        ASSERT_TRUE(entries.Locate("@I", {document.id}));
        entries.edit();
        for (const char *column : inOrder)
            put(entries, document.columns, column);
        positions.edit();
        for (const QString &column : document.position.keys() | std::views::reverse)
            put(positions, document.position, column);
        positions.post();
        entries.post();
    }

    std::string books(int slips)
    {
        for (Document &document : m_documents)
            type(document);
        settle();
        for (const Document &document : m_documents)
            if (document.isPaid)
                pay(document);
        for (int i = 0; i < slips; ++i) {
            slip();
            // The document put right here need not be the one that has just been spoilt, so
            // mistakes in several documents can pile up.
            if (below(2))
                putRight(m_documents[below(3)]);
        }
        if (slips > 0) {
            // Goes round from a random start and comes back to it: a start of 2 gives 2, 0, 1, 2.
            const int first = below(3);
            for (const int which : {0, 1, 2, 3}) // one may have had to wait for another
                putRight(m_documents[(first + which) % 3]);
            settle();
        }
        // Documents are named by their numbers, since the ids differ after a deletion. The left
        // join keeps entries without a final invoice and shows them with an empty number.
        return stored(R"(SELECT k."Nr dowodu",k."Rodzaj",k."@IKontrah",k."Data wpisu",k."Zaliczka",f."Nr dowodu",
                                k."Przychod",k."Rozchod",k."VatToPay",k."Do zaplaty",k."Termin"
                         FROM firm."KSIEGA" k LEFT JOIN firm."KSIEGA" f ON f."@I"=k."@IZalKoncowa"
                         ORDER BY k."Nr dowodu" DESC)")
            + "\npositions\n" + stored(R"(SELECT k."Nr dowodu",p."Kolumna",p."Vat%",p."Cel",p."Netto",p."Vat",p."Brutto"
                        FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega" ORDER BY 1 DESC,p."Netto" DESC)")
            + "\nregister\n"
            + stored(R"(SELECT k."Nr dowodu",v."Rodzaj",v."Vat%",sum(v."Netto"),sum(v."Vat"),v."Data Vat"
                        FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega" GROUP BY 1,2,3,6
                        ORDER BY 1 DESC,4 DESC)")
            + "\ninstalments\n"
            + stored(R"(SELECT k."Nr dowodu",p."Rodzaj",p."ToPay",p."Termin",p."Paid",p."Data" FROM firm."PLATNOSC" p
                        JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc" ORDER BY 1 DESC,3)")
            + "\nexchange differences\n"
            + stored(R"(SELECT "k"."Nr dowodu",)" + DifferenceDay + ',' + BookedDifference
                     + R"( FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                          ORDER BY 1 DESC,"p"."ToPay")");
    }

    std::string m_told;

private:
    AgreeingUser m_user;
    // The two advances, then the final invoice.
    Document m_documents[3];
    std::mt19937 m_random;
};

std::string booksAfter(unsigned seed, int slips, std::string &told)
{
    AnyAdvance story(seed);
    const std::string books = story.books(slips);
    told = story.m_told;
    return books;
}

} // namespace

TEST(AnyAdvanceAndItsFinalInvoice, LoseNothingBySlips)
{
    for (int seed = 1; seed <= stories(30); ++seed) {
        std::string told;
        const std::string expected = booksAfter(unsigned(seed), 0, told);
        // One to four slips: seed 7 has 4. This call also replaces told, which the run without
        // slips left empty.
        EXPECT_EQ(booksAfter(unsigned(seed), 1 + seed % 4, told), expected) << "seed " << seed << ":" << told;
    }
}
