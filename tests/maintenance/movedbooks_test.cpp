/*
 * Archives a generated year of two firms and checks that it comes back the same wherever it is
 * restored: over the damaged original, into an empty database, and as a new firm beside those of
 * another office. What is compared are the rows of the tables and the pages of the printed books,
 * both gathered into maps before archiving and again after each restore. Each step works on the
 * database that is open just then, so the steps of the test can't be reordered freely.
 */
#include "base/files.h"
#include "base/folders.h"
#include "core/datamodule.h"
#include "core/relations.h"
#include "core/settings.h"
#include "database/databasefolder.h"
#include "engine/catalogue.h"
#include "engine/files/repair.h"
#include "maintenance/archiving.h"
#include "maintenance/restoring.h"
#include "print/books/books.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "vat/vatdeclarations.h"
#include <gmock/gmock.h>

namespace {

constexpr int year = 2021;

using Shown = QMap<QString, QStringList>; ///< the rows of tables, or the pages of printouts

/// A year of an office's books, and all that can be seen of them.
class MovedBooks : public testing::Test {
protected:
    MovedBooks()
    {
        session().tempFolder = disk.filePath("temp");
        ForceFolders(session().tempFolder);
        session().databaseFolder = database().root(); // where the small files lie, too
        programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar");
    }

    // Fills the open database; another seed is used for the books of another office. Tables are
    // closed before the use counters are rebuilt.
    static void fill(unsigned seed)
    {
        makeBooks(database(), {.firms = 2, .contractors = 12, .documents = 90, .year = year, .seed = seed});
        database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"='2015-01-01')");
        openFirm(folder(1));
        dataModule<VatDeclarations>().openVat7Year(year);
        DataModules::closeAllTables();
        RebuildUseCounters([](int) {}, [](const QString &, const QString &) {}, true);
    }
    /// Of a firm's folder or BIN. `foreign`: with what names rows of general data, whose keys differ between databases.
    static Shown tables(const QString &folder, bool foreign = true)
    {
        Shown all;
        for (const QString &name : tablesOfFolder(folder)) {
            const TableDef &table = *Catalogue::instance().find(name);
            if (table.name.startsWith("ARCH")) // an archive leaves its sign there
                continue;
            QStringList columns;
            // Archiving marks are left out, as they change by themselves. Without `foreign`, a
            // column stays if it refers to a table of the firm's own folder, or if it refers to
            // nothing and its name doesn't begin with "@F".
            for (const ColumnDef &column : table.columns)
                if (!column.name.startsWith("LastArchive")
                    && (foreign || (column.refersTo.isEmpty() && !column.name.startsWith("@F"))
                        || tablesOfFolder("DANE.1").contains(column.refersTo)))
                    columns << quotedName(column.name);
            // Rows are compared by their place in the list, so they are sorted by the key where
            // the table has one.
            for (const QVariantList &row : database().select(
                     "SELECT " + columns.join(',') + " FROM " + database().schema(folder) + '.' + quotedName(name)
                     + (table.key.isEmpty() ? "" : " ORDER BY " + quotedName(table.key)))) {
                QStringList values;
                for (const QVariant &value : row)
                    values << value.toString();
                all[name] << values.join('|');
            }
        }
        return all;
    }
    static QString folder(int firm) { return database().root() + "/DANE." + QString::number(firm); }

    // Opens the firm and leaves it open, with the session set to it and to the whole year;
    // whatever uses the schema "firm" afterwards works on this one.
    static Shown printed(int firm)
    {
        openFirm(folder(firm));
        session().setFirm({firm, "FIRMA", folder(firm)});
        session().setDates({.date = {year, 12, 31},
                            .periodBegin = {year, 1, 1},
                            .periodEnd = {year, 12, 31},
                            .periodKind = WholeYear,
                            .year = year});
        Shown pages;
        for (const Book book : {Book::Ledger, Book::Revenue, Book::SalesVat, Book::PurchaseVat, Book::PurchaseKinds,
                                Book::AllPurchaseRates, Book::OtherSales}) {
            const Printout printout = makeBook(book, {{year, 1, 1}, {year, 12, 31}, true}, {});
            // Pages are kept under book and document number, as the content of the files they are
            // written to, so a page is the same only if its file is.
            for (const PrintoutDocument &document : printout.documents())
                for (const PrintoutPage &page : document.pages)
                    pages[QString("%1/%2").arg(int(book)).arg(document.number)] << readFile(page.written());
        }
        return pages;
    }
    /// The first row or page of each kind that isn't the same; "" when all are.
    static std::string difference(const Shown &now, const Shown &before)
    {
        // Names from both sides are looked at, and rows up to the longer list. value(i) gives ""
        // beyond the end, so a lost row is told as empty now, and an added one as empty before.
        QString found;
        for (const QString &name :
             QSet<QString>(now.keyBegin(), now.keyEnd()) + QSet<QString>(before.keyBegin(), before.keyEnd()))
            for (qsizetype i = 0; i < std::max(now[name].size(), before[name].size()); ++i)
                if (now[name].value(i) != before[name].value(i)) {
                    found += name + ": " + now[name].value(i) + "\n  was " + before[name].value(i) + '\n';
                    break;
                }
        return found.toStdString();
    }
    void restore(const QList<Restoring::Choice> &choices) const
    {
        DataModules::closeAllTables();
        // The archive is expected in one file; a request for another volume ends the restore with
        // an error instead of waiting for somebody.
        const auto noVolume = [](const QString &) -> QString { throw AbortError(); };
        Restoring{ChosenArchive::read(file, noVolume), {}, choices}.run();
    }

    // Declared first, because the archive's path is made from it, and so that the folder is
    // removed only after the database is closed.
    QTemporaryDir disk;
    const QString file = disk.filePath("rok.spx");
    OwnSettings settings;
    OpenDatabase books;
    AgreeingUser user;
};

} // namespace

TEST_F(MovedBooks, AreTheSameWhereverTheyAreRestored)
{
    fill(1);
    const ArchiveInfo::Part first{1, database().value(R"(SELECT "Nazwa" FROM bin."FIRM" WHERE "@I"=1)").toString()};
    const ArchiveInfo::Part second{2, database().value(R"(SELECT "Nazwa" FROM bin."FIRM" WHERE "@I"=2)").toString()};
    const auto general = tables(database().installationFolder()), one = tables(folder(1)), two = tables(folder(2));
    const auto pages = printed(1);
    // These two keep the comparisons from passing on empty books: more than 30 documents printed,
    // and twelve VAT7 rows for the year.
    ASSERT_GT(pages.size(), 30);
    ASSERT_EQ(one["VAT7"].size(), 12);
    // The same rows without keys of general data, for the comparison with a firm that moves to
    // another office.
    const auto own = tables(folder(1), false);
    Archiving{file, {{}, first, second}}.run();
    const QList<Restoring::Choice> all{{{}, 0}, {first, 1}, {second, 2}};

    // Documents above number 5 are deleted, so the restore really has something to bring back.
    storeUncounted(R"(DELETE FROM firm."KSIEGA" WHERE "@I">5)");
    restore({{first, 1}});
    EXPECT_EQ(difference(tables(folder(1)), one), "") << "one firm, in its own place";
    EXPECT_EQ(difference(tables(folder(2)), two), "");
    EXPECT_EQ(difference(tables(database().installationFolder()), general), "");
    // The same archive once more, now with the general data, over books that already agree;
    // nothing may be doubled.
    restore(all);
    EXPECT_EQ(difference(tables(folder(1)), one), "") << "everything, in its own place";
    EXPECT_EQ(difference(tables(database().installationFolder()), general), "");
    EXPECT_EQ(difference(printed(1), pages), "");

    // Closes the current database and goes on in a new one under the same temporary folder. The
    // session's folder is changed before opening, so that both name the same place.
    const auto elsewhere = [&](const char *name, void (*create)(const QString &)) {
        closeDatabase();
        create(disk.filePath(name));
        session().databaseFolder = disk.filePath(name);
        openDatabase(disk.filePath(name));
    };
    elsewhere("nowa", createDatabase);
    restore(all);
    EXPECT_EQ(difference(tables(folder(1)), one), "") << "everything, in an empty database";
    EXPECT_EQ(difference(tables(folder(2)), two), "");
    EXPECT_EQ(difference(printed(1), pages), "");

    elsewhere("inna", Database::create);
    fill(2);
    // The other office's firms become 'ICH 1' and 'ICH 2', so that they can't be taken for those
    // in the archive by name.
    database().exec(R"(UPDATE bin."FIRM" SET "Nazwa"='ICH '||"@I")");
    const auto theirs = tables(folder(1));
    const auto theirPages = printed(1);
    // The office already has firms 1 and 2, so the new one becomes 3. Its keys of general data may
    // differ, hence the comparison with `own`, but its printed pages have to be the same to the
    // letter.
    restore({{first, Restoring::newFirm}});
    EXPECT_EQ(difference(tables(folder(3), false), own), "") << "one firm, beside others";
    EXPECT_EQ(difference(printed(3), pages), "");
    // The firm that was there before is compared in full, as nothing of it may change, not even
    // its keys of general data.
    EXPECT_EQ(difference(tables(folder(1)), theirs), "");
    EXPECT_EQ(difference(printed(1), theirPages), "");
}
