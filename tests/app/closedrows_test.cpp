/*
 * Goes through the catalogue and, for each table with dates that a closed period guards, stores a
 * row dated on the closing day, then tries to change and to delete it. The rows go in by SQL and
 * are then found through the program's own tables. A witness gathers both questions and thrown
 * errors, so either form of guarding counts if it says that the period is closed.
 */
#include "app/program.h"
#include "core/datamodule.h"
#include "engine/rowrules.h"
#include "support/agreeing_user.h"
#include "support/uncounted.h"
#include <gmock/gmock.h>

namespace {

/// Agrees to everything, so that only what is refused stays, and remembers what was asked.
struct AgreeingWitness : AgreeingUser {
    Answer confirm(const QString &text, Buttons, Answer) override
    {
        heard += text;
        return Answer::Yes;
    }
    /// What the program says to it.
    std::string about(const std::function<void()> &operation)
    {
        // Starts afresh, so the change and the deletion are judged apart. A refusal that is thrown
        // joins the questions asked before it.
        heard.clear();
        try {
            operation();
        } catch (const Error &error) {
            heard += error.message;
        }
        return heard.join('\n').toStdString();
    }
    QStringList heard;
};

} // namespace

/// Each table whose rows a closed period guards (engine/rowrules.h) refuses to change and to delete them, or asks.
TEST_F(Program, ClosedRowsAreGuarded)
{
    start();
    const AgreeingWitness deaf; // of what the start says
    storeUncounted(R"(INSERT INTO firm."ST"("@I","Skrot") VALUES(1,'KOPARKA'))");
    WorkDates dates = session().dates();
    // The rows below carry this very date, so the last closed day itself must count as closed.
    dates.generalClose = QDate(2014, 1, 31);
    session().setDates(dates);
    int guarded = 0;
    for (const TableDef &definition : Catalogue::instance().tables()) {
        const QString &name = definition.name;
        const QStringList &closed = rowRulesOf(name).closed;
        if (closed.isEmpty())
            continue;
        ++guarded;
        QStringList columns{"\"@I\""}, values{"1"};
        // Rows that belong to a master point to its row 1, such as the one stored in "ST" above.
        for (const char *master : {"@I_ST", "@IKB"})
            if (definition.column(master))
                columns << quotedName(master), values << "1";
        // Each guarded date gets the closing day, so the row is closed whichever of them is looked
        // at.
        for (const QString &date : closed)
            columns << quotedName(date), values << "'2014-01-31'";
        storeUncounted(
            QString(R"(INSERT INTO firm."%1"(%2) VALUES(%3))").arg(name, columns.join(','), values.join(',')));

        QzTable *table = DataModules::findTable(name);
        ASSERT_TRUE(table) << name;
        // A detail table shows the rows of its master's current row, so the master has to stand on
        // row 1 first.
        if (auto *master = dynamic_cast<QzTable *>(table->master())) {
            master->EnsureOpen();
            master->refresh();
            EXPECT_TRUE(master->locateKnown("@I", {1})) << name;
        }
        table->EnsureOpen();
        table->refresh();
        // Reported without ending the test, so that the remaining tables are still tried.
        if (!table->locateKnown("@I", {1})) {
            ADD_FAILURE() << name << " doesn't show its row";
            continue;
        }
        AgreeingWitness witness;
        // If the question is agreed to, the edit begins, and cancel() drops it before the deletion
        // is tried.
        EXPECT_THAT(witness.about([&] {
            table->edit();
            table->cancel();
        }),
                    testing::HasSubstr("jest zamknięty"))
            << name << " is changed";
        EXPECT_THAT(witness.about([&] { table->remove(); }), testing::HasSubstr("jest zamknięty"))
            << name << " is deleted";
    }
    // Without this the test would pass if the rules named no tables and the loop checked nothing.
    EXPECT_GT(guarded, 5);
}
