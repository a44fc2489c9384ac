// A field of a stored document that is changed by mistake, and put right later, leaves no trace: the books are those of
// somebody who never erred.

#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include <random>

namespace {

using enum EntryKind;

// Makes random documents and reads from the database what became of them. addDocument() stores
// one, slipAndPutRight() changes a field of it and changes it back through type(), and state()
// puts all that matters into one text. The tests compare that text before and after, and remove
// each document before they add the next.
struct ChangedBack : BooksTest {
    ChangedBack()
    {
        database().exec(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","Uklad","Pierwszy","Wroku")
                           VALUES(1,'FW',5,'#/RRRR',1,2014))");
        // Events and contractors have the keys 1 to 4, because addDocument() and anyOther() draw
        // them as 1 + number(4). They differ in "Termin" and "Kiedy vat", so that taking one for
        // another can matter to more than the field itself.
        storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie","Termin","Kiedy vat")
                          VALUES(1,'A',NULL,NULL),(2,'B',21,NULL),(3,'C',NULL,16),(4,'D',NULL,4))");
        storeUncounted(
            R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat","PlatnikVat","@IForma")
               VALUES(1,'ZWYKŁY',14,1,NULL,1,NULL),(2,'MAŁY DOSTAWCA',7,1,2,1,NULL),(3,'BEZ VAT',14,1,NULL,0,NULL),
                     (4,'MAŁY ODBIORCA',30,1,13,1,NULL))");
        storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt") VALUES(1,'BUDOWA'))");
        open();
        payments.EnsureOpen();
        payments.BeforePostConfirmation = entries.BeforeDeleteConfirmation = false;
    }

    // From 0 to below-1, so `below` must be at least 1. The remainder gives the same numbers with
    // every standard library, which the distributions of <random> don't promise.
    int number(int below) { return int(m_random() % unsigned(below)); }
    // From 1 January to 10 April 2014, since number(100) is at most 99.
    QDate day() { return QDate(2014, 1, 1).addDays(number(100)); }
    // Null when there is nothing to choose from, which callers have to check before they set a
    // field.
    QVariant any(Choices choices, int without = -1)
    {
        choices.removeIf([without](const Choice &choice) { return choice.code == without; });
        return choices.isEmpty() ? QVariant() : choices[number(int(choices.size()))].code;
    }

    void addDocument()
    {
        static constexpr EntryKind kinds[]{Sale, Purchase, EuSupply, EuAcquisition, ServiceImport, BuyerIsTaxpayer};
        setFirm("MetodaKasowaNew", number(2) ? Books::Cash : Books::Accrual);
        // The second method goes with 10 February, and the days drawn by day() lie on both sides
        // of it.
        setFirm("@MethodsBefore", textOf({{QDate(2014, 2, 10), number(2) ? Books::Cash : Books::Accrual}}));
        begin(kinds[number(std::size(kinds))], day());
        entries["@IKontrah"] = 1 + number(4);
        // One document in three, on average, is issued up to 19 days before the date of its entry.
        if (number(3) == 0)
            entries["Data wystawienia"] = entries["Data wpisu"].asDate().addDays(-number(20));
        if (number(3) == 0)
            entries["@IZdarzenie1"] = 1 + number(4);
        const bool isCreditNote = number(4) == 0;
        // number(2) is 0 or 1, which makes one or two positions.
        for (int i = number(2); i >= 0; --i) {
            positions.append();
            // Where there is a choice, it is typed about every second time; otherwise the position
            // keeps what it started with. The net amount follows when these are settled.
            for (const char *column : {"Kolumna", "Vat%", "Cel"})
                if (const QVariant value = anyOther(column); !value.isNull() && number(2))
                    positions[column].setValue(value);
            positions["Netto"] = isCreditNote ? -100 : 1000;
            positions.post();
        }
        if (number(3) == 0) {
            // Pays a third, two thirds or all of the first instalment, 0 to 39 days after the
            // issue, while the entry itself is still being typed.
            payments.first();
            payments.edit();
            payments["Paid"] = payments["ToPay"].asCurrency().share(1 + number(3), 3, 2);
            payments["Data"] = entries["Data wystawienia"].asDate().addDays(number(40));
            payments.post();
        }
        entries.post();
    }

    /// What a slip can put there.
    QVariant anyOther(const QString &column)
    {
        // A document that is of this kind already gets its own value again, and slipAndPutRight()
        // then leaves it alone.
        if (column == "Rodzaj")
            return int(isSale(ledger.current.kind()) ? EuSupply : Purchase);
        if (column == "@IKontrah" || column == "@IZdarzenie1")
            return 1 + number(4);
        if (column == "Sposob rozlicz. vat")
            return any(ledger.typed.vatModes());
        if (column == "Kolumna")
            return any(ledger.current.columns());
        if (column == "Vat%")
            return any(ledger.current.rates(), int(VatRate::Np)); // not in the registers
        if (column == "Cel")
            return any(ledger.current.purposes());
        if (column == "@IKontrakt")
            return 1;
        // From 300 to 1199, so that the -100 of a credit note becomes positive for a while.
        if (column == "Netto")
            return QVariant::fromValue(Currency(300 + number(900)));
        // The columns that are left are dates.
        return day();
    }
    void type(QzTable &table, const QString &column, const QVariant &value)
    {
        // The entry is put into edit mode even if only a position or an instalment changes, and it
        // is posted last. Both the slip and its correction go to the first row of the table.
        entries.edit();
        if (&table != &entries) {
            table.first();
            table.edit();
        }
        table[column].setValue(value);
        if (&table != &entries)
            table.post();
        entries.post();
        entries.refresh();
    }
    /// A position without VAT keeps no purpose, and VAT that became a cost stays one where nobody deducts it.
    bool isForgotten(const QString &column, const QVariant &right) const
    {
        // Looks at the current position, so the caller has to be on the right row:
        // slipAndPutRight() calls first() before it asks. A rate is only tried out where the
        // purpose is So and the present rate is a taxed one.
        const bool isDeducted =
            positions["Cel"].asInteger() == int(Purpose::So) && !isUntaxed(vatRateOf(positions["Vat%"].asInteger()));
        return (column == "Vat%" && !isDeducted) || (column == "Cel" && right == int(Purpose::Bo));
    }
    /// Answers what was changed, and back; "" when nothing could be.
    std::string slipAndPutRight()
    {
        static const std::pair<QzTable &, const char *> cells[]{{entries, "Rodzaj"},
                                                                {entries, "Data wpisu"},
                                                                {entries, "Data wystawienia"},
                                                                {entries, "@IKontrah"},
                                                                {entries, "@IZdarzenie1"},
                                                                {entries, "Termin"},
                                                                {positions, "Kolumna"},
                                                                {positions, "Vat%"},
                                                                {positions, "Cel"},
                                                                {positions, "Netto"},
                                                                {positions, "@IKontrakt"},
                                                                {payments, "Termin"},
                                                                {entries, "Sposob rozlicz. vat"}};
        const auto &[table, column] = cells[number(std::size(cells))];
        // Works for entries, too: the tests remove every document before the next, so the first
        // entry is the one just added.
        table.first();
        const QVariant right = table[column].value(), wrong = anyOther(column);
        // Nothing to choose, the same value again, or one that wouldn't come back: no slip is
        // made, and the empty answer keeps it from being counted.
        if (wrong.isNull() || wrong == right || isForgotten(column, right))
            return {};
        try {
            type(table, column, wrong);
        } catch (const Error &) { // refused
            // The row goes first, then its entry. A refused slip must leave no trace either, as
            // the test compares the state whatever is answered here.
            table.cancel();
            entries.cancel();
            return {};
        }
        // Stands outside the try, so that a correction which is refused fails the test.
        type(table, column, right);
        return (QString(column) + ": " + right.toString() + ", " + wrong.toString()).toStdString();
    }

    // Positions are sorted by what they say, and VAT rows are summed by kind and day, so it
    // doesn't matter if rows were stored anew or split differently. Instalments go by their key,
    // so their order does matter. A missing event or form counts as 0.
    std::string state() const
    {
        const QString id = entries["@I"].asString();
        const auto rows = [&id](const char *sql) { return stored(QString(sql).arg(id)) + "\n"; };
        return rows(R"(SELECT "Rodzaj","Data wpisu","Data wystawienia","Data sprzedazy","Data otrzymania","@IKontrah",
                              coalesce("@IZdarzenie1",0),"Termin","Sposob rozlicz. vat","Przychod","Rozchod",
                              "Do zaplaty" FROM firm."KSIEGA" WHERE "@I"=%1)")
            + rows(R"(SELECT "Kolumna","Vat%","Cel","Netto","Vat","Brutto","@IKontrakt","R" FROM firm."KSIEGPOZ"
                      WHERE "@IKsiega"=%1 ORDER BY 1,2,3,4)")
            + rows(R"(SELECT "Rodzaj","Data Vat",round(sum("Netto"),2),round(sum("Vat"),2) FROM firm."KSIEGVAT"
                      WHERE "@IKsiega"=%1 GROUP BY "Rodzaj","Data Vat" ORDER BY 1,2)")
            + rows(R"(SELECT "Rodzaj","ToPay","Termin","Paid","Data",coalesce("@IForma",0) FROM firm."PLATNOSC"
                      WHERE "@IDoc"=%1 ORDER BY "@I")");
    }

    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;

private:
    const AgreeingUser m_agreeing;
    // The seed is fixed and the fixture is made anew for each test, so a failure comes back with
    // the same document number in the next run.
    std::mt19937 m_random{7};
};

} // namespace

TEST_F(ChangedBack, LeavesNoTrace)
{
    int changes = 0;
    for (int i = 0; i < 150; ++i) {
        addDocument();
        const std::string before = state();
        const std::string changed = slipAndPutRight();
        EXPECT_EQ(state(), before) << "document " << i << ", " << changed;
        entries.remove();
        changes += !changed.empty();
    }
    // More than half of the 150 slips must have been made and put right. Otherwise the test could
    // pass on documents that were hardly touched.
    EXPECT_GT(changes, 75);
}

/// Details are stored while they are typed, and go back with their entry.
TEST_F(ChangedBack, WhatIsGivenUpLeavesNoTrace)
{
    const auto typeAnything = [this] {
        static const QStringList ofEntry{"Rodzaj", "Data wpisu", "@IKontrah", "Sposob rozlicz. vat", "Termin"};
        // 0 sets a field of the entry, 1 pays on the first instalment, 2 adds a position, 3
        // removes the first position and 4 changes its net amount.
        const int kind = number(5);
        if (kind == 0) {
            const QString column = ofEntry[number(int(ofEntry.size()))];
            if (const QVariant value = anyOther(column); !value.isNull())
                entries[column].setValue(value);
            return;
        }
        QzTable &rows = kind == 1 ? payments : positions;
        // Where there is no row to change or remove, a position is added instead, even if it was
        // the instalments that were empty.
        if (kind == 2 || rows.isEmpty())
            return addPosition("Netto", 100 * (1 + number(9)));
        rows.first();
        if (kind == 3)
            return rows.remove();
        rows.edit();
        rows[kind == 1 ? "Paid" : "Netto"] = 100 * (1 + number(9));
        rows.post();
    };
    for (int i = 0; i < 150; ++i) {
        addDocument();
        const std::string before = state();
        entries.edit();
        for (int steps = 1 + number(6); steps > 0; --steps)
            try {
                typeAnything();
            } catch (const Error &) { // refused
                // It isn't known which table refused, so both give up their row. The entry stays
                // in edit mode, and the remaining steps go on from there.
                positions.cancel();
                payments.cancel();
            }
        entries.cancel();
        // Ends the test at the first difference, so that the message names the document where it
        // began.
        ASSERT_EQ(state(), before) << "document " << i;
        entries.remove(); // nobody holds a part of it
    }
}
