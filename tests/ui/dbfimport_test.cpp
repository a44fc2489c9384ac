/*
 * Drives the DBF import dialog and the DBF preview through clicks and key presses, then checks the
 * messages, the table rows and the file bytes they leave. A typical test writes a small DBF to one
 * shared path, queues answers for the expected message boxes, runs the import and compares the
 * rows in record order. Answers must be queued before the click that raises the questions, because
 * the boxes come up while that click is still being handled.
 */
#include "base/files.h"
#include "core/qztable.h"
#include "core/typedrows.h"
#include "support/dbf.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/radiobox.h"
#include "ui/files/dbffile.h"
#include "ui/files/dbfpreview.h"
#include "ui/files/fieldjoins.h"
#include "ui/files/importdbfdialog.h"
#include "ui/grid/datagrid.h"
#include <QListWidget>

// Each test starts with one row, Cis, in contractors. Its presence or absence afterwards tells
// whether an import replaced the old rows or added to them. In the answer lists for a filled
// table, the second answer decides this: No keeps the old rows, Yes replaces them and takes one
// more answer.
class DbfImport : public testing::Test {
protected:
    DbfImport()
    {
        contractors.EnsureOpen();
        contractors.append();
        contractors["Skrot"] = "Cis";
        contractors.post();
    }
    /// Answers the last message.
    QString import(QzTable &table, const QStringList &joins, std::initializer_list<Answer> answers,
                   const std::function<void(TImportDbfF &)> &before = {})
    {
        TImportDbfF dialog(table);
        dialog.setFileName(file);
        dialog.findChild<FieldJoins *>()->setJoins(joins);
        showAndActivate(dialog);
        for (const Answer answer : answers)
            user.answer(answer);
        if (before)
            before(dialog);
        click(dialog, "&Start");
        // Read while the dialog still exists; it is destroyed on return.
        stayedOpen = dialog.isVisible();
        // With no message at all the index is -1, and value() gives an empty string instead of
        // failing.
        const QString last = user.texts().value(user.texts().size() - 1);
        user.take();
        // Dropping the folder lets expectations name plain in.dbf wherever the database was
        // opened.
        return QString(last).remove(openDatabase.folder() + '/');
    }
    // Ordered by "@I", so the result also shows in which order rows were added; duplicates are
    // kept.
    QString names() const
    {
        QStringList names;
        for (const auto &[name] :
             rowsOf<QString>(R"(SELECT "Skrot" FROM )" + contractors.sqlName() + R"( ORDER BY "@I")"))
            names << name;
        return names.join(',');
    }

    static constexpr Answer Yes = Answer::Yes, No = Answer::No;
    // Declared before contractors and file: members are initialised in this order, and file takes
    // its path from here.
    OpenDatabase openDatabase;
    ScriptedMessages user;
    QzTable contractors{"KONTRAH"};
    const QString file = openDatabase.folder() + "/in.dbf";
    const QString fine = "I OK. Import zakończony pomyślnie";
    const QString failed = "E Błąd. Import przerwany\r\n\r\n";
    bool stayedOpen = false;
};

TEST_F(DbfImport, IsJoinedByKeyboardAndRemembered)
{
    // The second record carries the deletion mark "*", so Buk must not appear among the imported
    // names.
    QByteArray bytes = dbfOf({{"NAZWA", 'C', 10}, {"LIMIT", 'N', 12, 2}},
                             {{encode(u"Żółw", CodePage::Cp852), "  1234567.89"}, {"Buk", "1", "*"}});
    // Byte 29 of a DBF header marks the code page. The text is encoded as Cp852, so Żółw arrives
    // intact if the import decodes it with that page.
    replaceFile(file, bytes.replace(29, 1, "\x64"));
    {
        TImportDbfF dialog(contractors);
        dialog.setFileName(file);
        showAndActivate(dialog);
        const auto lists = dialog.findChildren<QListWidget *>();
        // Relies on focus being back in the left list after each join. The selection there moves
        // on too: LIMIT goes to LimitKredytu, then NAZWA, the last line, serves both Skrot and
        // Dane.
        const auto join = [&](const char *field) {
            press(Qt::Key_Tab);
            lists[1]->setCurrentItem(lists[1]->findItems(field, Qt::MatchExactly).value(0));
            press(Qt::Key_Tab);
            press(Qt::Key_Space); // "Połącz"
        };
        lists[0]->setFocus();
        press(Qt::Key_Home);
        for (const char *field : {"LimitKredytu", "Skrot", "Dane"})
            join(field);
        picture(dialog, "import-dbf");
        for (const Answer answer : {Yes, No, Yes})
            user.answer(answer);
        click(dialog, "&Start");
        EXPECT_EQ(user.texts().last(), fine);
    }
    EXPECT_EQ(names(), "Cis,Żółw");
    contractors.last();
    EXPECT_EQ(contractors["LimitKredytu"].asCurrency(), 1234567.89_zl);
    EXPECT_EQ(contractors["Dane"].asString(), "Żółw");

    // With the file gone, the new dialog can show its fields and join counts only from what the
    // earlier import remembered.
    QFile::remove(file);
    TImportDbfF again(contractors);
    EXPECT_EQ(again.fileName(), file);
    EXPECT_EQ(again.findChild<RadioBox *>()->chosen(), 2);
    EXPECT_EQ(again.findChild<FieldJoins *>()->sourceLines(), QStringList({"LIMIT <1>", "NAZWA <2>"}));
}

TEST_F(DbfImport, DeletesNothingForAFileThatWouldFail)
{
    const QList<DbfField> fields{{"A", 'C', 3}, {"B", 'N', 3}};
    const QByteArray bad = dbfOf(fields, {{"Buk", "1"}, {"Dab", "***"}, {"Iwa", "2"}});
    const QStringList joins{"A -> Skrot", "B -> LimitKredytu"};
    // Every case is run with the answers for replacing, so Cis surviving proves that the whole
    // file is checked before anything is deleted. The truncated file also holds the bad record 2,
    // yet the damage to the file is what gets reported.
    const std::pair<QByteArray, QString> cases[] = {
        {bad, "Rekord 2, pole B: Niedozwolona wartość: ***"},
        {bad.chopped(3), "Plik in.dbf jest niekompletny lub uszkodzony."},
        {dbfOf({fields[0]}, {{"Buk"}}), "W pliku in.dbf nie ma pola B."},
        {dbfOf({fields[0], {"B", 'C', 3}}, {{"Buk", "sto"}}), "Rekord 1, pole B: Niedozwolona liczba."},
    };
    for (const auto &[bytes, fault] : cases) {
        replaceFile(file, bytes);
        // Compares just the beginning, as the message may go on after the fault.
        EXPECT_EQ(import(contractors, joins, {Yes, Yes, Yes, Yes}).left(failed.size() + fault.size()), failed + fault);
        EXPECT_EQ(names(), "Cis");
        EXPECT_TRUE(stayedOpen);
    }
    // When rows are added rather than replaced, Buk is stored before record 2 fails.
    replaceFile(file, bad);
    import(contractors, joins, {Yes, No, Yes});
    EXPECT_EQ(names(), "Cis,Buk") << "rows before the error stay";
    // Without a join for B its "***" is never converted, so the same file now imports and replaces
    // Cis and Buk.
    EXPECT_EQ(import(contractors, {"A -> Skrot"}, {Yes, Yes, Yes, Yes}), fine);
    EXPECT_EQ(names(), "Buk,Dab,Iwa");
}

TEST_F(DbfImport, DeletesNothingWhenOneRowMustStay)
{
    replaceFile(file, dbfOf({{"A", 'C', 3}}, {{"Buk"}, {"Iwa"}}));
    import(contractors, {"A -> Skrot"}, {Yes, No, Yes});
    // Cis precedes Buk, so deleting row by row could remove it before Buk refuses. Finding all
    // three names shows that a failed replacement leaves no partial deletion.
    const auto replaceAll = [&] {
        const QString told = import(contractors, {"A -> Skrot"}, {Yes, Yes, Yes, Yes});
        EXPECT_EQ(names(), "Cis,Buk,Iwa");
        return told;
    };
    const QString useBuk = "UPDATE " + contractors.sqlName() + R"( SET "@UC"=?1 WHERE "Skrot"='Buk')";
    database().exec(useBuk, {1});
    EXPECT_EQ(replaceAll(), "E Błąd. Import przerwany");
    database().exec(useBuk, {0});

    contractors.on.beforeDelete += [&] {
        if (contractors["Skrot"].asString() == "Buk")
            throw Error("tego nie");
    };
    EXPECT_EQ(replaceAll(), failed + "tego nie");
    // Cleared so that the next failure comes from the open edit and not from this handler.
    contractors.on.beforeDelete.clear();

    QzTable other("KONTRAH");
    other.EnsureOpen();
    other.locateKnown("Skrot", {"Buk"});
    // Buk stays in edit through a second table object until the test ends, which must block the
    // replacement.
    other.edit();
    EXPECT_TRUE(replaceAll().startsWith(failed));
}

TEST_F(DbfImport, AsksAboutARowThatTheTableRefuses)
{
    replaceFile(file, dbfOf({{"A", 'C', 3}}, {{"Buk"}, {""}, {"Iwa"}}));
    contractors["Skrot"].required = true;
    // The fourth answer belongs to the record with the empty name: Yes skips it and goes on to
    // Iwa.
    EXPECT_EQ(import(contractors, {"A -> Skrot"}, {Yes, No, Yes, Yes}), fine);
    EXPECT_EQ(names(), "Cis,Buk,Iwa");
    // No stops at that record, but the Buk added just before it stays, giving a second Buk.
    EXPECT_EQ(import(contractors, {"A -> Skrot"}, {Yes, No, Yes, No}), failed + "Nieokreślone pole SKRÓT NAZWY");
    EXPECT_EQ(names(), "Cis,Buk,Iwa,Buk");
}

TEST_F(DbfImport, ClosesAfterABreak)
{
    replaceFile(file, dbfOf({{"A", 'C', 3}}, QList<QByteArrayList>(1000, {"Buk"})));
    // The zero timer is queued before Start is clicked and fires once events are processed, so the
    // break works only if the import lets events through while it runs.
    EXPECT_EQ(import(contractors, {"A -> Skrot"}, {Yes, No, Yes},
                     [](TImportDbfF &dialog) { QTimer::singleShot(0, &dialog, [&] { click(dialog, "&Przerwij"); }); }),
              failed + "Import przerwany przez użytkownika");
    EXPECT_FALSE(stayedOpen);
    // Cis alone would be 1 and a full import 1001, so the count proves a stop partway. Unlike the
    // failures above, a break also closes the dialog.
    EXPECT_GT(contractors.recordCount(), 1);
    EXPECT_LT(contractors.recordCount(), 1000);
}

TEST_F(DbfImport, BringsBackWhatWasExported)
{
    QzTable documents("DOWWEW");
    documents.EnsureOpen();
    documents.SetSilent(true);
    const QStringList fields{"@I", "Data", "Rodzaj", "Nr kolejny", "Nr dowodu", "Tresc", "Kwota", "@F7DataCzas"};
    documents["Rodzaj"].codedValues = {"Zakup", "Sprzedaż"};
    // Values likely to suffer in a text format: a leap day, a leading space, a line break, a
    // negative amount with four decimals, zero and a null date with time.
    const QVariantList rows[] = {
        {7, QDate(2024, 2, 29), 1, -5, " Żółć/1", "Zakup\r\nznaczków", QVariant::fromValue(-12345678901.2345_zl),
         QDateTime({2024, 3, 5}, {13, 5, 7})},
        {9, QDate(1999, 12, 31), 0, 0, "2", "x", QVariant::fromValue(0_zl), QVariant()},
    };
    for (const QVariantList &row : rows) {
        documents.append();
        for (int i = 0; i < fields.size(); ++i)
            documents[fields[i]].setValue(row[i]);
        documents.post();
    }
    documents.SetSilent(false);
    replaceFile(file, dbfFile(documents, fields));
    QStringList joins;
    // Joins are built from the names in the file, since DBF allows ten characters and
    // "@F7DataCzas" has eleven. The index leads back to the table's field, as both follow the same
    // order.
    for (const DbfTable exported(file, CodePage::Win1250); const auto &field : exported.fields())
        joins.append(field->name() + " -> " + fields[field->index()]);
    EXPECT_EQ(import(documents, joins, {Yes, Yes, Yes, Yes}), fine);
    ASSERT_EQ(documents.recordCount(), 2);
    documents.first();
    for (const QVariantList &row : rows) {
        for (int i = 0; i < fields.size(); ++i)
            EXPECT_EQ(documents[fields[i]].value(), row[i]) << fields[i] << documents[fields[i]].asString();
        documents.next();
    }

    documents["Kwota"].displayFormat = "?";
    // 12345 begins the first row's amount, so finding it would mean the raw value was written
    // despite the display format.
    EXPECT_FALSE(dbfFile(documents, fields).contains("12345")) << "what is hidden from the user stays hidden";
}

TEST_F(DbfImport, ComputesCheckDigits)
{
    QzTable transfers("NPRZELEW");
    transfers.EnsureOpen();
    // The file fills two fields, so the others must not be required or the row would be refused.
    for (const auto &field : transfers.fields())
        field->required = false;
    replaceFile(file, dbfOf({{"BANK", 'N', 8}, {"KONTO", 'C', 16}}, {{"10901014", "0000071219812874"}}));
    EXPECT_EQ(import(transfers, {"BANK -> Nr banku", "KONTO -> Nr rachunku odbiorcy"}, {Yes, Yes},
                     [](TImportDbfF &dialog) { click(dialog, "dla rach. odbiorcy"); }),
              fine);
    // The mod 97 rule for Polish accounts: bank and account digits followed by 252100 leave 37,
    // and 98 - 37 = 61. ZLk stays null because its digits were not requested.
    EXPECT_EQ(transfers["Lk"].asString(), "61");
    EXPECT_TRUE(transfers["ZLk"].isNull());
}

TEST_F(DbfImport, ShowsAndMendsItsFileFirst)
{
    const QList<DbfField> fields{{"NAZWA", 'C', 12}, {"KWOTA", 'N', 9, 2}, {"DATA", 'D', 8}, {"VAT", 'L', 1}};
    replaceFile(file, dbfOf(fields, {{"Buk", "12.50", "20240131", "T"}, {"Dab", "***", "", "F"}}));
    // Handed over before ShowFile opens the preview, and run while it is open.
    inDialog<TDbfPreviewF>([&](TDbfPreviewF &preview) {
        EXPECT_EQ(preview.windowTitle(), "PLIK: " + file);
        const DataGrid &grid = *preview.findChild<DataGrid *>();
        picture(preview, "preview-dbf");
        for (const auto &[name, answer] : {std::pair{"Iwa", Yes}, {"Jesion", No}}) {
            user.answer(answer);
            type(name);
            press(Qt::Key_Return);
        }
        press(Qt::Key_Down);
        user.answer(No);
        press(Qt::Key_Delete);
        press(Qt::Key_Tab);
        // The unreadable "***" is shown as "###" and can still be overwritten.
        EXPECT_EQ(grid.cell(grid.currentIndex()).text, "###");
        type("7,5");
        user.answer(Yes);
        press(Qt::Key_Return);
        press(Qt::Key_Escape);
        EXPECT_FALSE(preview.isVisible());
        // Ends the dialog even if Escape did not, so that ShowFile can return.
        preview.done(0);
    });
    TDbfPreviewF::ShowFile(file, CodePage::Win1250, nullptr);
    EXPECT_EQ(user.take(), "? Wprowadzić zmiany?\n? Wprowadzić zmiany?\n? Usunąć rekord?\n? Wprowadzić zmiany?");
    // Comparing whole files shows that refused changes left no trace. The typed 7,5 is stored as
    // 7.50, padded with five spaces to the field width of 9.
    EXPECT_EQ(readFile(file), dbfOf(fields, {{"Iwa", "12.50", "20240131", "T"}, {"Dab", "     7.50", "", "F"}}));
}
