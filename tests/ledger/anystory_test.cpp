// Documents that change their days, kind, contractor, currency and amount while they are paid bit by bit are in the end
// what somebody has who typed them so.

#include "currencies/currencylist.h"
#include "payments/dtmplatnosc.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include <random>

namespace {

using enum EntryKind;

// Types a document, changes it in several steps, each posted by itself, and then types a second
// one straight from what the first shows in the end. The VAT rows and totals of both must be the
// same. The helpers work on the current rows of entries, positions and payments, so the order in
// the test matters: state() and seen() must read the first document before typeStraight() moves on
// to the second. Each test parameter is a seed and also chooses the firm's VAT method.
struct AnyStory : BooksTest, testing::WithParamInterface<int> {
    static constexpr int zloty = 1, euro = 2;

    AnyStory()
    {
        // Every third seed has the accrual method: 3, 6, 9 and so on.
        setFirm("MetodaKasowaNew", GetParam() % 3 == 0 ? Books::Accrual : Books::Cash);
        database().exec(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","Uklad","Pierwszy","Wroku")
                           VALUES(1,'FW',5,'#/RRRR',1,2014))");
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(?1,?2))", {euro, currencyPlace("EUR")});
        // day() reaches from 1 January to 19 July 2014, so both changes of the rate lie within it
        // and the first rate covers all earlier days.
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                          VALUES(3,2,'2013-01-01',4.1),(4,2,'2014-03-01',4.2),(5,2,'2014-05-01',4.35))");
        // The contractors differ in their terms and VAT settings, so changing from one to another
        // in change() can alter more than the name.
        storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat","PlatnikVat")
                          VALUES(1,'A',14,1,NULL,1),(2,'B',7,1,2,1),(3,'C',14,1,NULL,0),(4,'D',30,1,13,1))");
        open();
        payments.BeforePostConfirmation = false;
        payments.EnsureOpen();
    }

    int number(int below) { return int(m_random() % unsigned(below)); }
    QDate day() { return QDate(2014, 1, 1).addDays(number(200)); }
    Currency amount() { return (1 + number(30)) * 100; }
    bool isPurchaseTyped() const { return isPurchase(ledger.current.kind()); }
    // Asks the database and not the table. That is enough because the test posts the entry after
    // each change.
    bool isPaid() const
    {
        return !database()
                    .value(R"(SELECT 1 FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "Paid">0)", {entries["@I"].value()})
                    .isNull();
    }
    // The column in which the net amount is typed follows the currency, so it must be asked again
    // after the currency has changed.
    const char *typedNet() const { return entries["@IWaluta"].asInteger() == euro ? "NettoWaluta" : "Netto"; }

    void changePosition(const char *column, const QVariant &value)
    {
        positions.first();
        positions.edit();
        positions[column].setValue(value);
        positions.post();
    }
    /// Never so that it was paid too much: another story.
    void change()
    {
        static constexpr const char *days[]{"Data wpisu", "Data wystawienia", "Data sprzedazy", "Data otrzymania"};
        switch (number(12)) {
        case 0:
            // The kind changes only within its side: the condition holds for a sale in place of a
            // sale or a purchase in place of a purchase, and fails for a mix of both.
            if (const EntryKind kind = anyKind(); isSale(kind) != isPurchaseTyped() && !isPaid())
                entries["Rodzaj"] = int(kind);
            break;
        case 1:
            // The amount only ever grows, so it can't fall below what was paid already.
            changePosition(typedNet(), QVariant::fromValue(positions[typedNet()].asCurrency() + amount()));
            break;
        case 2:
            if (isPurchaseTyped())
                changePosition("Cel", int(number(2) ? Purpose::So : Purpose::Bo));
            break;
        case 3:
            entries["@IKontrah"] = 1 + number(4);
            break;
        case 4:
            // A payment is an amount in the document's currency, so that stays fixed once
            // something is paid.
            if (!isPaid())
                takeCurrency();
            break;
        case 5:
        case 6:
        case 7:
        case 8:
            // The day of receipt is the last in the list and is drawn for purchases alone.
            entries[days[number(isPurchaseTyped() ? 4 : 3)]] = day();
            break;
        // Three of the twelve numbers lead here, so about a quarter of the changes concern
        // payments.
        default:
            pay();
        }
    }
    void takeCurrency()
    {
        entries["@IWaluta"] = number(2) ? zloty : euro;
        entries["VatInPLN"] = false;
    }
    EntryKind anyKind()
    {
        static constexpr EntryKind kinds[]{Sale, Purchase, EuAcquisition, ServiceImport, BuyerIsTaxpayer, GoodsImport};
        return kinds[number(std::size(kinds))];
    }
    void pay()
    {
        // Needs at least one instalment, so a position must have been posted before.
        payments.setRecNo(1 + number(payments.recordCount()));
        payments.edit();
        // An open instalment is paid by half or in full, 50 or 100 of 100. A paid one gets another
        // day or loses its payment again.
        if (payments["Paid"].asCurrency().isZero()) {
            payments["PaidWaluta"] = payments["ToPayWaluta"].asCurrency().share(1 + number(2), 2, 2);
            payments["Data"] = day();
        } else if (number(2)) {
            payments["Data"] = day();
        } else {
            payments["PaidWaluta"].clear();
        }
        payments.post();
    }

    /// What its user sees in the current document, and its payments.
    struct Document {
        // The net amount is kept apart from the position's other columns because its column
        // depends on the currency.
        QVariantList columns, position;
        QVariant net;
        std::vector<std::pair<Currency, QDate>> paid;
    };
    // Typed in this order: the kind, contractor and currency come first, and the days, rates and
    // terms after them.
    static constexpr const char *columns[]{
        "Rodzaj",          "@IKontrah", "@IWaluta", "Data wpisu", "Data wystawienia", "Data sprzedazy",
        "Data otrzymania", "Kurs",      "KursV",    "VatInPLN",   "Termin",           "Sposob rozlicz. vat"};
    static constexpr const char *ofPosition[]{"Vat%", "Cel"};

    template <std::size_t size> static QVariantList read(const QzTable &table, const char *const (&names)[size])
    {
        QVariantList values;
        for (const char *name : names)
            values << table[name].value();
        return values;
    }
    template <std::size_t size>
    static void type(QzTable &table, const char *const (&names)[size], const QVariantList &values)
    {
        // Each column is compared just before it is typed, so a value that an earlier column has
        // already brought about is not typed again.
        for (std::size_t i = 0; i < size; ++i)
            if (table[names[i]].value() != values[qsizetype(i)])
                table[names[i]].setValue(values[qsizetype(i)]);
    }

    Document seen()
    {
        Document document{read(entries, columns), read(positions, ofPosition), positions[typedNet()].value(), {}};
        // Open instalments are left out, as they follow from the amount and the payments.
        for (payments.first(); !payments.eof(); payments.next())
            if (!payments["Paid"].asCurrency().isZero())
                document.paid.emplace_back(payments["PaidWaluta"].asCurrency(), payments["Data"].asDate());
        return document;
    }
    void typeStraight(const Document &document)
    {
        entries.append();
        entries["Nr dowodu"] = "X";
        type(entries, columns, document.columns);
        positions.append();
        type(positions, ofPosition, document.position);
        positions[typedNet()].setValue(document.net);
        positions.post();
        // The payments come after the position, which gives them an amount to pay. Each goes into
        // the last instalment, where the rest left by the one before is expected: of 300, first
        // 150 and then the other 150.
        for (const auto &[amount, day] : document.paid) {
            payments.last();
            payments.edit();
            payments["PaidWaluta"] = amount;
            payments["Data"] = day;
            payments.post();
        }
        entries.post();
    }
    std::string state() const
    {
        const QString id = entries["@I"].asString();
        // Sums the VAT rows by kind, day and purpose, so it doesn't matter into how many rows the
        // steps have split them. Groups of up to 0.02 are left out: rows that cancel each other or
        // remainders of rounding.
        return stored(QString(R"(SELECT "Rodzaj","Data Vat","Cel",round(sum("Netto"),2),round(sum("Vat"),2)
                                 FROM firm."KSIEGVAT" WHERE "@IKsiega"=%1 GROUP BY 1,2,3
                                 HAVING abs(sum("Netto"))>0.02 ORDER BY 1,2,3)")
                          .arg(id))
            + '\n'
            + stored(QString(R"(SELECT "Przychod","Rozchod","Do zaplaty","DoZaplatyWaluta","RoznicaKurs"
                                FROM firm."KSIEGA" WHERE "@I"=%1)")
                         .arg(id));
    }

    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;

private:
    const AgreeingUser m_agreeing;
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnyStory, EndsAsIfTypedStraight)
{
    for (int i = 0; i < 40; ++i) {
        begin(anyKind(), day());
        takeCurrency();
        addPosition(typedNet(), amount());
        entries.post();
        // One to eight changes.
        for (int step = number(8); step >= 0; --step) {
            entries.edit();
            change();
            entries.post();
        }
        const std::string changed = state();
        // seen() is evaluated before typeStraight() appends anything, so it still reads the
        // changed document.
        typeStraight(seen());
        EXPECT_EQ(changed, state()) << "document " << i;
    }
}

// The end of the range is excluded, so this gives as many seeds as stories() says, starting at 1.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyStory, testing::Range(1, 1 + stories()));
