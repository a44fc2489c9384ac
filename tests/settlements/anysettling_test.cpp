// Whatever is paired, set off, divided, joined and taken apart, and in whatever order: documents ask for what they come
// to, and money stays what was paid.

#include "core/typedrows.h"
#include "settlements/operations.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include <random>

namespace {

// Takes random steps through one set of books. The parameter is the seed, so a failing story can
// be told again. step() does one thing and names it in did, addMoney() keeps a tally in m_money,
// and contradictions() compares the stored rows with the documents and that tally.
struct AnySettling : BooksTest, testing::WithParamInterface<int> {
    AnySettling()
    {
        dataModule<TdtmPlatnosc>().tblForma.EnsureOpen();
        storeUncounted(R"(INSERT INTO firm."KP"("@I") VALUES(900),(901),(902))");
        storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta") VALUES(8,'WĄŻ',14,1))");
    }

    // Gives 0 to end-1. The end must be above zero, as the remainder by zero is undefined.
    int below(int end) { return int(m_random() % unsigned(end)); }
    // The last possible day is 2014-07-19, before the September date given to divided items.
    QDate day() { return QDate(2014, 1, 1).addDays(below(200)); }

    void addMoney()
    {
        const Currency amount = 50 + below(20) * 50;
        const int side = below(2);
        insertRow("PLATNOSC",
                  {{"@IKontrah", 7},
                   {"@IKP", 900 + below(3)},
                   {"Rodzaj", side},
                   {"@IWalutaToPay", 1},
                   {"Paid", QVariant::fromValue(amount)},
                   {"PaidWaluta", QVariant::fromValue(amount)},
                   {"Kurs", 1},
                   {"Data", day()},
                   {"@IForma", 1},
                   {"KP", "KP/5"}});
        // Counted only after the row is in, so a failed insert leaves the tally right. Side 1
        // counts as negative.
        m_money += side == 0 ? amount : -amount;
    }
    QList<int> someRows(const QString &condition, int most)
    {
        // Sorted by key before shuffling, so that the choice depends on the seed and not on the
        // order in which the database answers.
        QList<int> keys;
        for (const auto &[key] :
             rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE )" + condition + R"( ORDER BY "@I")"))
            keys << key;
        std::ranges::shuffle(keys, m_random);
        // Gives between one and most keys, fewer if there are not enough, and none if nothing
        // fits.
        return keys.mid(0, 1 + below(most));
    }
    void step()
    {
        const int kind = below(9);
        // The names follow the numbers of the cases below and must be changed with them. Set
        // before the step runs, so that a refused one is named too.
        did = std::array{"document", "document", "money",      "associate", "associate",
                         "divide",   "merge",    "take apart", "change"}[kind];
        switch (kind) {
        case 0:
        case 1:
            // One document in five is for -100, the others for 100 to 1000.
            add(below(2) ? EntryKind::Sale : EntryKind::Purchase, day(), below(5) == 0 ? -100 : 100 * (1 + below(10)));
            return;
        case 2:
            return addMoney();
        case 3:
        case 4:
            return associateItems(someRows(R"(coalesce("Paid",0)=0 OR coalesce("@IDoc",0)=0)", 5), day());
        case 5:
            for (const int row : someRows(R"(coalesce("Paid",0)=0)", 1))
                divideItem(row, 10 + below(90), QDate(2014, 9, 1));
            return;
        case 6:
            // Picks a document by a guessed key and goes on only if it has at least two unpaid
            // items; otherwise the step does nothing.
            if (const auto rows = someRows(R"(coalesce("Paid",0)=0 AND "@IDoc"=)" + QString::number(1 + below(20)), 4);
                rows.size() > 1)
                mergeItems(rows, rows.first());
            return;
        case 7:
            return dissociateItems(someRows(R"("@IKP">0 OR "@IKomp">0)", 3));
        default:
            if (!entries.isEmpty())
                changeDocument();
        }
    }
    void changeDocument()
    {
        // Other steps write to the books behind this table, so its rows are read again before one
        // is chosen. An empty table would make below() divide by zero; the caller sees to that.
        entries.refresh();
        entries.setRecNo(1 + below(entries.recordCount()));
        if (below(3) == 0)
            return entries.remove();
        entries.edit();
        switch (below(4)) {
        case 0:
            entries["Data wpisu"] = day();
            break;
        case 1:
            entries["@IKontrah"] = 7 + below(2);
            break;
        default:
            positions.first();
            positions.edit();
            positions["Netto"] = 100 * (1 + below(10));
            // The position is posted while its document is still being edited, and the document
            // after it. If either throws, both may stay in editing, and the test cancels them.
            positions.post();
        }
        entries.post();
    }
    std::string contradictions() const
    {
        // Adds up one column of the payments chosen by a condition, with side 0 as plus and the
        // other as minus; no rows give 0.
        const QString sum = R"((SELECT coalesce(sum(CASE "Rodzaj" WHEN 0 THEN "%1" ELSE -"%1" END),0)
                                FROM firm."PLATNOSC" WHERE %2))";
        const QString asked = sum.arg("ToPay", R"("@IDoc"=k."@I")"), paid = sum.arg("Paid", R"("@IDoc"=k."@I")");
        const auto found = [](const char *what, const std::string &rows) {
            return rows.empty() ? rows : what + (": " + rows) + '\n';
        };
        // A document's items must ask for "@PB" less "@RB", and "Do zaplaty" must be what they ask
        // less what is paid: 300 asked and 100 paid leave 200. The small tolerance allows for
        // fractions.
        return found("documents ask for another amount",
                     stored(R"(SELECT k."@I" FROM firm."KSIEGA" k
                               WHERE abs(coalesce("@PB",0)-coalesce("@RB",0)-)"
                            + asked + R"()>0.001 OR abs(coalesce("Do zaplaty",0)-)" + asked + '+' + paid + ")>0.001"))
            + found("money of reports",
                    stored("SELECT * FROM (SELECT " + sum.arg("Paid", R"("@IKP">0)") + " AS sum) s WHERE abs(sum-("
                           + m_money.toString() + "))>0.001"))
            + found("payments of another contractor than their document", stored(R"(SELECT p."@I" FROM firm."PLATNOSC" p
                               JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc" WHERE p."@IKontrah"<>k."@IKontrah")"))
            + found("set off against nothing", stored(R"(SELECT a."@I" FROM firm."PLATNOSC" a
                               LEFT JOIN firm."PLATNOSC" b ON b."@I"=a."@IKomp"
                               WHERE a."@IKomp">0 AND (b."@IKomp" IS NULL OR b."@IKomp"<>a."@I"
                                                       OR b."Rodzaj"=a."Rodzaj" OR abs(a."Paid"-b."Paid")>0.001))"));
    }

    QString did;
    Currency m_money;
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnySettling, LosesNothing)
{
    const AgreeingUser agreeing;
    open();
    entries.BeforeDeleteConfirmation = false;
    const auto payments = [] { return stored(R"(SELECT * FROM firm."PLATNOSC" ORDER BY "@I")"); };
    QString story;
    for (int i = 0; i < 60; ++i) {
        // A refused step may change no payment at all, so they are all written down first.
        const std::string before = payments();
        try {
            step();
        } catch (const Error &) {
            did += " refused";
            // Positions are cancelled before the document they belong to.
            for (QzTable *table : {&positions, &entries})
                if (table->isEditing())
                    table->cancel();
            ASSERT_EQ(payments(), before) << story.toStdString() << did.toStdString();
        }
        story += did + ", ";
        // Checked after each step, so the last one in the story is the one that broke a rule.
        ASSERT_EQ(contradictions(), "") << story.toStdString();
    }
}

// The end is not included: with no more than 20 stories asked for, the seeds are 1 to 20.
INSTANTIATE_TEST_SUITE_P(Any, AnySettling, testing::Range(1, 1 + std::max(20, stories())));
