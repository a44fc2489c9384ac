/*
 * Writes entries with their texts into a copy, opens another database where the same entries have
 * lost some of them, and checks what restoreDescriptions() fills in, leaves alone and reports.
 */
#include "maintenance/descriptions.h"

#include "engine/files/fileconnection.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

/// Entries that lost their texts get them back from a copy; where both tell something, nobody decides for the user.
TEST(TakeDescriptions, FillsWhatWasLost)
{
    QTemporaryDir copy;
    makeDatabase(copy.path());
    // Writes to whichever database is open, first the copy and then the damaged one.
    const auto fill = [](const char *rows) {
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Nr dowodu","Zdarzenie2","Uwagi","Notatki") VALUES)"
                       + QString(rows));
    };
    {
        openDatabase(copy.path());
        openFirm(copy.path() + "/DANE.1");
        fill(
            R"((1,'A','papier','w terminie','długa notatka o papierze'),(2,'B','tusz',NULL,NULL),(3,'C','klej','x','y'),
                (4,'D','taśma',NULL,NULL))");
        // A view planted in the copy, to see below that it is gone after restoring.
        database().exec("CREATE VIEW firm.obcy AS SELECT 1");
        closeDatabase();
    }
    OpenDatabase db;
    // Entry 1 lost everything, 2 has another number, 3 another description, 4 a remark of its own,
    // and 5 isn't in the copy.
    fill("(1,'A',NULL,NULL,NULL),(2,'B2',NULL,NULL,NULL),(3,'C','farba',NULL,NULL),(4,'D','taśma','swoje',NULL),"
         "(5,'E','nowe',NULL,NULL)");
    EXPECT_EQ(restoreDescriptions(1, copy.path()).join('|'),
              "Firma nr 1 @i=2: Niezgodne pola Nr dowodu (B) i (B2)|"
              "Firma nr 1 @i=3: Niezgodne pola Opis zdarzenia (klej) i (farba)");
    EXPECT_TRUE(FileConnection(copy.path() + "/DANE.1/lidvar.db")
                    .texts("SELECT name FROM sqlite_schema WHERE type='view'")
                    .isEmpty())
        << "it would run in our queries";
    // Entry 3 doesn't get its remark 'x' either: one contradiction holds back the whole entry. The
    // last column shows the first 20 characters of the note.
    QStringList texts;
    for (const QVariantList &row : database().select(
             R"(SELECT "Zdarzenie2","@Zdarzenie2","Uwagi","Notatki20znakow" FROM firm."KSIEGA" ORDER BY "@I")"))
        texts << row[0].toString() + '/' + row[1].toString() + '/' + row[2].toString() + '/' + row[3].toString();
    EXPECT_EQ(texts.join('|'), "papier/papier/w terminie/długa notatka o papi|///|farba///|taśma/taśma/swoje/|nowe///");
}
