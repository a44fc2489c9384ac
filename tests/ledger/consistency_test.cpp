// A book that somebody keeps for long, with all the changes of mind: whatever he does, its sums agree.

#include "support/booksfixture.h"
#include <random>

using enum EntryKind;

namespace {

/// A user who agrees to everything.
class Agreeing : public ScriptedMessages {
public:
    Answer confirm(const QString &, Buttons, Answer) override { return Answer::Yes; }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes, false}; }
};

// Keeps a book at random: each call of change() adds, removes or alters one entry, and may throw
// when the program refuses.
class KeptBook : public BooksTest {
protected:
    int pick(int count) { return int(m_random() % unsigned(count)); }
    // From -2,000.00 to 17,999.99. The cast comes before the subtraction, as an unsigned number
    // would wrap round instead of going below zero.
    Currency amount() { return Currency::fromGrosze(qint64(m_random() % 2'000'000) - 200'000); }
    QDate date() { return QDate(2014, 1, 1).addDays(pick(180)); }

    void typePosition()
    {
        constexpr int rates[] = {1, 2, 4, 9, 10};
        if (pick(2))
            positions["Vat%"] = rates[pick(5)];
        positions["Netto"] = amount();
    }
    void change()
    {
        if (entries.isEmpty() || pick(3) == 0)
            return addEntry();
        // Record numbers start at 1. The book isn't empty here, so pick() isn't called with 0.
        entries.setRecNo(1 + pick(entries.recordCount()));
        if (pick(6) == 0)
            return entries.remove();
        entries.edit();
        switch (pick(4)) {
        case 0:
            entries["Data wpisu"] = date();
            break;
        case 1:
            positions.append();
            typePosition();
            positions.post();
            break;
        case 2:
            // The last position stays, since wrong() reports an entry without positions: its sums
            // would be NULL.
            if (positions.recordCount() > 1)
                positions.remove();
            break;
        default:
            positions.edit();
            typePosition();
            positions.post();
        }
        entries.post();
    }
    void addEntry()
    {
        begin(pick(2) ? Sale : Purchase, date());
        for (int i = 1 + pick(3); i > 0; --i) {
            positions.append();
            typePosition();
            positions.post();
        }
        // About one new entry in eight is given up, after its positions were already posted.
        pick(8) ? entries.post() : entries.cancel();
    }

private:
    std::mt19937 m_random{20140315};
};

/// Entries of which `condition` is not true, with what belongs to them reckoned anew.
std::string wrong(const QString &condition)
{
    // Each table is summed by entry before the join; joined row by row, two positions and three
    // instalments would give six rows and sums that are too high. The result is empty if the
    // condition holds for each entry.
    return KeptBook::stored(R"(
        WITH p AS (SELECT "@IKsiega" e, sum("Netto") net, sum("Vat") vat, sum("Brutto") gross,
                          sum(abs(round("Netto"+coalesce("Vat",0)-"Brutto",2))) off FROM firm."KSIEGPOZ" GROUP BY 1),
             v AS (SELECT "@IKsiega" e, sum("Netto") net, sum("Vat") vat FROM firm."KSIEGVAT" GROUP BY 1),
             i AS (SELECT "@IDoc" e, sum(CASE "Rodzaj" WHEN 0 THEN "ToPay" ELSE -"ToPay" END) due
                   FROM firm."PLATNOSC" GROUP BY 1)
        SELECT k."@I", k."Rodzaj", p.net, p.vat, p.gross, v.net, v.vat, i.due, k."Przychod", k."Rozchod", k."Do zaplaty"
        FROM firm."KSIEGA" k LEFT JOIN p ON p.e=k."@I" LEFT JOIN v ON v.e=k."@I" LEFT JOIN i ON i.e=k."@I"
        WHERE NOT coalesce()"
                            + condition + ",1=0)"); // nothing to compare is wrong, too
}

} // namespace

TEST_F(KeptBook, AgreesAfterEveryChange)
{
    const Agreeing agreeing;
    for (int i = 0; i < 100; ++i) {
        try {
            change();
        } catch (const Error &) { // refused: what was typed goes
            positions.cancel();
            if (entries.isEditing())
                try {
                    entries.cancel();
                } catch (const Error &) {
                    // Giving up can be refused as well. The entry is stored then, so that the next
                    // change doesn't start in the middle of this one.
                    entries.post();
                }
        }
    }
    // Differences are summed without their signs, so that one position can't make up for another.
    EXPECT_EQ(wrong("p.off=0"), "") << "positions";
    // Sums may be off by less than half a grosz. A missing VAT amount counts as 0, but an entry
    // without VAT rows has no net sum there and is reported.
    EXPECT_EQ(wrong("abs(p.net-v.net)<0.005 AND abs(coalesce(p.vat,0)-coalesce(v.vat,0))<0.005"), "") << "VAT rows";
    // Instalments of kind 0 count as plus, others as minus. A sale of 123 gross needs 123 in all,
    // a purchase of 123 needs -123.
    EXPECT_EQ(wrong(R"(abs(coalesce(i.due,0)-CASE k."Rodzaj" WHEN 1 THEN p.gross ELSE -p.gross END)<0.005)"), "")
        << "instalments";
    EXPECT_EQ(wrong(R"(abs(coalesce(k."Przychod",0)+coalesce(k."Rozchod",0)-p.net)<0.005)"), "") << "totals";
    // Numbers have to run from 1 by date, and by key within a day. IS NOT also counts an entry
    // without a number, which <> would pass over.
    EXPECT_EQ(stored(R"(SELECT count(*) FROM (SELECT "Lp", row_number() OVER (ORDER BY "Data wpisu", "@I") n
                        FROM firm."KSIEGA") WHERE "Lp" IS NOT n)"),
              "0")
        << numbers();
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGPOZ" WHERE "@IKsiega" NOT IN (SELECT "@I" FROM firm."KSIEGA")
                        UNION ALL SELECT count(*) FROM firm."PLATNOSC" WHERE "@IDoc" NOT IN (SELECT "@I" FROM firm."KSIEGA"))"),
              "0\n0")
        << "nothing is left of deleted entries";
    // The stored use count must equal the entries that name the contractor now, after all that was
    // added, given up and removed.
    EXPECT_EQ(stored(R"(SELECT "@UC" FROM firm."KONTRAH" WHERE "@I"=7)"),
              stored(R"(SELECT count(*) FROM firm."KSIEGA" WHERE "@IKontrah"=7)"));
}
