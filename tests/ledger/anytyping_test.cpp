// However often its user errs on the way, a document that says the same in the end has its VAT on the same day.

#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include <random>

namespace {

// Types the same random document without and with slips and compares how and when its VAT is
// settled and when it is due. The constructor prepares contractors and events with different VAT
// settings, and purchases that can be corrected. typed() makes the slips, lets putRight() correct
// them in random order, reads the result and deletes the document again, so both runs start from
// the same books.
struct AnyTyping : BooksTest {
    AnyTyping()
    {
        storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie","Termin","Kiedy vat")
                          VALUES(1,'A',NULL,NULL),(2,'B',21,NULL),(3,'C',NULL,16),(4,'D',NULL,4))");
        storeUncounted(
            R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat","PlatnikVat","@IZdarzenie")
               VALUES(1,'ZWYKŁY',14,1,NULL,1,NULL),(2,'MAŁY DOSTAWCA',7,1,2,1,NULL),(3,'BEZ VAT',14,1,NULL,0,NULL),
                     (4,'MA ZDARZENIE',14,1,NULL,1,2),(5,'MAŁY ODBIORCA',30,1,13,1,3))");
        open();
        entries.BeforeDeleteConfirmation = false;
        // Each contractor gets two purchases, one under each method. any() works out their ids
        // from this order, so contractor 3 has 5 and 6; entries added before or between them would
        // shift the ids.
        for (int contractor = 1; contractor <= contractors; ++contractor)
            for (const Books::Method method : {Books::Cash, Books::Accrual}) {
                setFirm("MetodaKasowaNew", method);
                begin(EntryKind::Purchase, QDate(2014, 1, 7));
                entries["@IKontrah"] = contractor;
                addPosition("Netto", 1000);
                entries.post();
            }
        setFirm("@MethodsBefore", textOf({{QDate(2014, 2, 10), Books::Cash}}));
    }

    using Document = QMap<QString, QVariant>; ///< by column

    int number(int below) { return int(m_random() % unsigned(below)); }
    Document any()
    {
        const auto day = [this] { return QDate(2013, 12, 1).addDays(number(150)); };
        // 0 stands for an empty column.
        const auto key = [](int id) { return id > 0 ? QVariant(id) : QVariant(); };
        const bool isPurchase = number(2);
        // A third of the purchases and all sales correct nothing.
        const int contractor = number(contractors) + 1, corrected = isPurchase ? number(3) : 0;
        Document document{{"Rodzaj", int(isPurchase ? EntryKind::Purchase : EntryKind::Sale)},
                          {"@IKontrah", contractor},
                          {"@IZdarzenie1", key(number(5))},
                          {"Data wpisu", QDate(2014, 1, 1).addDays(number(120))},
                          {"Data wystawienia", day()},
                          {"Data sprzedazy", day()}};
        if (isPurchase) {
            document["Data otrzymania"] = day();
            // Chooses one of the contractor's own two purchases: for contractor 3, 1 gives 6 and 2
            // gives 5.
            document["@KorektaDoI"] = key(corrected == 0 ? 0 : 2 * contractor - corrected + 1);
        }
        return document;
    }
    void type(const Document &document, const QString &column)
    {
        // A column that can't be typed yet is skipped silently. The corrected document waits until
        // the entry has the contractor it belongs to.
        const bool isOfPurchase = column == "Data otrzymania" || column == "@KorektaDoI"; // its page alone has them
        const bool isOfOther = column == "@KorektaDoI" && document["@IKontrah"] != entries["@IKontrah"].value();
        if ((!isOfPurchase || ledger.current.kind() == EntryKind::Purchase) && !isOfOther)
            entries[column].setValue(document[column]);
    }

    void slip()
    {
        // Takes one column from another random document. It may happen to hold the right value or
        // be skipped by type(), and then the slip changes nothing.
        const Document wrong = any();
        type(wrong, wrong.keys()[number(int(wrong.size()))]);
    }
    /// What its user sees to be wrong, in any order.
    void putRight(const Document &document)
    {
        // Looks at all columns again after each one typed, because typing one may change another.
        // The loop ends only when everything agrees, so a column added to any() must be one that
        // the entry can take.
        for (;;) {
            QStringList wrong;
            for (const auto &[column, value] : document.asKeyValueRange())
                if (entries[column].value() != value)
                    wrong << column;
            if (wrong.isEmpty())
                return;
            type(document, wrong[number(int(wrong.size()))]);
        }
    }

    /// How its VAT is settled, when, and when it is due.
    std::string typed(const Document &document, int slips)
    {
        entries.append();
        // The kind comes first, as type() decides by it which columns can be typed.
        entries["Rodzaj"] = document["Rodzaj"].toInt();
        entries["Nr dowodu"] = "X";
        for (int i = 0; i < slips; ++i)
            slip();
        // With more than two slips the document is posted while still wrong and corrected in a
        // second edit. It then has its position already, which is why the one below is added only
        // in the other case.
        if (slips > 2) { // they are noticed later
            entries["@IKontrah"] = 1;
            addPosition("Netto", -10);
            entries.post();
            entries.edit();
        }
        putRight(document);
        if (slips <= 2)
            addPosition("Netto", -10);
        entries.post();
        // The left join gives a row even if the document has no VAT rows.
        const std::string vat =
            stored(QString(R"(SELECT k."Sposob rozlicz. vat",v."Data Vat",k."Termin" FROM firm."KSIEGA" k
                              LEFT JOIN firm."KSIEGVAT" v ON v."@IKsiega"=k."@I" WHERE k."@I"=%1)")
                       .arg(entries["@I"].asInteger()));
        // Left in the books, it could influence the next document.
        entries.remove();
        return vat;
    }

private:
    static constexpr int contractors = 5;
    const AgreeingUser m_agreeing;
    std::mt19937 m_random{7};
};

} // namespace

TEST_F(AnyTyping, SlipsLeaveNoTrace)
{
    for (int i = 0; i < 100; ++i) {
        const Document document = any();
        // Even without slips the columns are typed in random order, so the comparison also covers
        // the order of typing.
        const std::string expected = typed(document, 0);
        ASSERT_EQ(typed(document, 1 + number(6)), expected) << "document " << i;
    }
}
