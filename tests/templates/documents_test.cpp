/*
 * Prints documents from layout files and checks the pages, the stored files and the error
 * messages. A test usually fills tables, puts a layout's text through print or a stored layout
 * through PrintDocument, and reads back the first page; the dataset passed along stands for the
 * window the user prints from and decides which rows the tags mean. The tests also cover how
 * layouts are named, stored, chosen and deleted, and which data a user's rights let through. The
 * session, the program object and the data modules are global, so the fixture sets them up and
 * clears the program's hooks after a test.
 */
#include "base/codepages.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "core/program.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "data/dm.h"
#include "support/impatient.h"
#include "support/open_database.h"
#include "support/process.h"
#include "support/scripted_messages.h"
#include "templates/datagroups.h"
#include "templates/documents.h"
#include <gmock/gmock.h>

namespace {

// An empty result means that nothing was thrown, so comparing with "" asserts success. Exceptions
// of other types pass through and fail the test.
QString errorOf(const std::function<void()> &action)
{
    try {
        action();
        return {};
    } catch (const Error &error) {
        return error.message;
    }
}

QString pageOf(const Printout &printout)
{
    // A non-breaking space is turned into a tilde to make it visible. In expected texts a tilde is
    // therefore either a thousands separator or a value that is empty, since an empty value prints
    // as such a space.
    return decodeWin1250(readFile(printout.firstFile())).replace(QChar::Nbsp, u'~');
}

class Documents : public testing::Test {
protected:
    Documents()
    {
        database().exec(
            R"(INSERT INTO bin."FIRM"("@I","Nazwa","Notatki") VALUES(1,'NASZA','tajne'),(2,'OBCA','inne'))");
        // These bare calls bring the data modules into being. A group of tags is offered only once
        // its module exists, as AGroupComesWithItsDataModule shows.
        DM();
        dataModule<TKDM>();
        number = storeOwnDocument({.name = "Umowa", .windows = {"KON", "MEN"}});
    }
    ~Documents() override
    {
        // Tests put hooks for rights into the global program object; without this reset they would
        // still act in the next test.
        program() = {};
        programIni().close();
    }

    QzTable &contractors(const QStringList &names)
    {
        // Only the short name is filled in. The table is left on the last row added, so a tag
        // outside a loop means that one until a test moves the table.
        QzTable &table = dataModule<TKDM>().KontrT;
        table.EnsureOpen();
        for (const QString &name : names) {
            table.append();
            table["Skrot"] = name;
            table.post();
        }
        return table;
    }
    QString print(const QString &text, const Dataset *shown = nullptr) const
    {
        // The layout is made up on the spot and not stored. Without a dataset the print comes from
        // no particular window.
        return pageOf(findDocument(number)->Render({.text = text}, shown));
    }
    static QStringList captions(const QList<ListedLayout> &layouts)
    {
        QStringList texts;
        for (const ListedLayout &layout : layouts)
            texts << layout.caption;
        return texts;
    }

    OpenDatabase db;
    ScriptedMessages user;
    int number = 0;
};

} // namespace

TEST_F(Documents, AnOwnOneIsKeptForAllUsers)
{
    // Line ends are collapsed to single spaces, so the whole INI file compares as one line.
    EXPECT_EQ(decodeWin1250(readSharedFile("Dokument.ini")).simplified(),
              "[AktywneMakiety] 900=0900.mkl [NazwyDokumentów] 900=Umowa [WJakichOknach] 900=;KON;MEN;");
    contractors({"ALFA"});
    EXPECT_THAT(pageOf(PrintDocument(number)).toStdString(),
                testing::AllOf(testing::HasSubstr(">UMOWA<"), testing::HasSubstr(">ALFA<")));
    // The standard layout written for a new document must itself pass the check for unknown tags.
    findDocument(number)->check(loadLayout(number, "0900.mkl"), {});

    // Names are compared trimmed and regardless of case, so " umowa" collides with "Umowa".
    EXPECT_EQ(errorOf([] { storeOwnDocument({.name = " umowa"}); }), "Istnieje już dokument o nazwie umowa.");
    EXPECT_EQ(errorOf([] { storeOwnDocument({.name = " "}); }), "Podaj nazwę dokumentu.");
    // No document 901 exists, but a layout file carrying its number does. A new document given 901
    // would take over that file.
    saveLayout(901, "0901_2.mkl", {});
    EXPECT_EQ(storeOwnDocument({.name = "Pismo"}), 902) << "not with layouts that another left";

    storeLayout(number, "0900.mkl", {.text = "#TytułDokumentu#"});
    // Passing an existing number renames the document in place. The title tag prints the name in
    // capitals, while the printout keeps it as typed.
    storeOwnDocument({number, "Żądanie", {}});
    EXPECT_EQ(pageOf(PrintDocument(number)), "ŻĄDANIE") << "renamed, with the layout as the user left it";
    EXPECT_EQ(PrintDocument(number).name(), "Żądanie") << "as the preview and a PDF file call it";

    storeLayout(number, "0900_2.mkl", {.description = "Druga"});
    deleteOwnDocument(number);
    EXPECT_FALSE(findDocument(number));
    EXPECT_TRUE(layoutFiles(number).isEmpty());
    // Deleting document 900 removes both of its layouts and leaves those of 902 alone.
    EXPECT_EQ(layoutFiles(902), QStringList("0902.mkl"));
}

TEST_F(Documents, EachLayoutHasItsOwnPage)
{
    // The free names are 0900_2.mkl here and 0900_3.mkl for the next one, as the calls further
    // down rely on.
    storeLayout(number, freeLayoutFile(number),
                {.description = "Pozioma", .page = {.landscape = true}, .footer = false, .text = "2"});
    storeLayout(number, freeLayoutFile(number), {.description = "Robocza", .inPrintMenu = false, .text = "3"});
    EXPECT_EQ(errorOf([&] { storeLayout(number, "0900_4.mkl", {.description = "POZIOMA"}); }),
              "Dokument ma już makietę o opisie POZIOMA.");
    // saveLayout writes past the check for equal descriptions that storeLayout makes, like a file
    // copied by hand.
    saveLayout(number, "0900kopia.MKL", {.description = "Pozioma"});
    replaceSharedFile("0900uszkodzona.mkl", "x");
    setActiveLayout(number, "0900_2.mkl");
    // The active layout leads the menu, and a repeated description gets its file name to tell the
    // two apart. "Robocza" is kept out by its setting and the damaged file because it can't be
    // read, yet both are among the five that layoutsOf lists.
    EXPECT_EQ(captions(printMenuLayouts(number)), QStringList({"Pozioma", "Standard", "Pozioma [0900kopia.MKL]"}));
    EXPECT_EQ(layoutsOf(number).size(), 5);
    EXPECT_THROW(PrintDocument(number, "0900uszkodzona.mkl"), Error);

    // The settings saved here come from the upright standard layout. The active one must still
    // print in landscape afterwards.
    SavePrintSettings(number, PrintDocument(number, "0900.mkl").settings); // as the preview does
    const Printout active = PrintDocument(number);
    EXPECT_EQ(pageOf(active), "2");
    EXPECT_TRUE(active.settings.landscape);
    EXPECT_TRUE(active.frame.header);
    EXPECT_FALSE(active.frame.footer);
    EXPECT_EQ(pageOf(PrintDocument(number, "0900_3.mkl")), "3");

    deleteLayout(number, "0900_2.mkl");
    // With the active layout deleted, the standard one takes its place.
    EXPECT_EQ(activeLayoutFile(number), "0900.mkl");
}

TEST_F(Documents, ANameLeadsToNoOtherFile)
{
    // The file outside BIN and the folder 0900 really exist, so paths such as 0900/../../0900.mkl
    // lead to a readable layout. A refusal thus comes from the name and not from a missing file.
    replaceFile(db.folder() + "/0900.mkl", layoutBytes({.text = "poza BIN"}));
    ForceFolders(session().binFile("0900"));
    saveLayout(901, "0901.mkl", {});
    for (const QString name :
         {"../0900.mkl", "0900/../../0900.mkl", "0900\\..\\..\\0900.mkl", "0901.mkl", "0900.ini"}) {
        const QString refusal = "Nieprawidłowa nazwa pliku makiety: " + name;
        EXPECT_EQ(errorOf([&] { PrintDocument(number, name); }), refusal);
        EXPECT_EQ(errorOf([&] { saveLayout(number, name, {}); }), refusal);
        EXPECT_EQ(errorOf([&] { deleteLayout(number, name); }), refusal);
        // Choosing such a name as the active layout raises no error, but it doesn't take effect
        // either.
        setActiveLayout(number, name);
        EXPECT_EQ(activeLayoutFile(number), "0900.mkl");
    }
}

TEST_F(Documents, TheCheckNamesWhatIsUnknown)
{
    const auto fault = [&](const QString &text) {
        return errorOf([&] { findDocument(number)->check({.text = text}, "0900.mkl"); });
    };
    // Colours such as #ffffff, tags set side by side and a bracket or percent sign within a name
    // must not be taken for faults.
    EXPECT_EQ(fault("<td #bgJasny# color=#ffffff>#Lp# #F_Pełna_nazwa##IF KON_Rabat_(%)=\"1\"##AON##ENDIF#"), "");
    for (const QString tag : {"#KON_Skrót nazwy#", "#KON_@I#", "#KON_Lp#", "#KON_Dopiski#", "#ST_Nazwa#", "#Data#"})
        EXPECT_EQ(fault("a " + tag), "Błąd składni - nieznany tag (" + tag + ") w makiecie 0900.mkl dokumentu Umowa");
    EXPECT_TRUE(fault("#IF Coś##ENDIF#").startsWith("Błąd składni - nieznany tag (#Coś#)"));
    EXPECT_TRUE(fault("#LOOP Pojazdy##ENDLOOP#").startsWith("Błąd składni - nieznana grupa danych (Pojazdy)"));
    // Rendering is more lenient than the check: an unknown tag stays in the page as typed, and an
    // unknown loop vanishes together with its contents.
    EXPECT_EQ(print("#KON_@I# #ST_Nazwa##LOOP Pojazdy#a#ENDLOOP#"), "#KON_@I# #ST_Nazwa#");
}

TEST_F(Documents, ValuesArePrintedByTheirType)
{
    // The name holds markup, quotes and a tag. It has to be escaped for HTML, and its #AON# must
    // stay as text.
    QzTable &table = contractors({"<A&B> \"#AON#\" 'x'"});
    table.edit();
    table["Uwagi"] = "raz\r\ndwa";
    table["LimitKredytu"] = Currency::fromDouble(-1234567.895);
    table["Rabat"] = 2.5;
    table["Termin"] = 1400;
    table["Wojewodztwo"] = 4;
    table.post();
    WorkDates dates = session().dates();
    // The date tag follows the session's dates and not the clock, which keeps the expected text
    // fixed.
    dates.date = QDate(2024, 3, 5);
    session().setDates(dates);
    // An amount is rounded to two places and grouped by thousands, while a plain number such as
    // 1400 isn't grouped. Two empty fields give two tildes. The charset is rewritten because pages
    // are stored in Windows-1250.
    for (const auto &[text, expected] : std::initializer_list<std::pair<QString, QString>>{
             {"#KON_Skrót_nazwy#", "&lt;A&amp;B&gt; &quot;#AON#&quot; &#39;x&#39;"},
             {"#KON_Uwagi#", "raz<BR>dwa"},
             {"#KON_Limit_kredytu# #KON_Rabat_(%)# #KON_Termin_(dni)#", "-1~234~567,90 2,50 1400"},
             {"#KON_Województwo# #KON_Stały# #KON_UE#", "łódzkie Tak Nie"},
             {"#KON_NIP##KON_Grupa#", "~~"},
             {"<meta charset=\"UTF-8\">ż", "<meta charset=\"windows-1250\">ż"},
             {"#AktualnaData# #HTMLTitle#", "05-03-2024 Umowa"},
             {"#SON##bgJasny##_KolorRamki#", "<FONT Face=\"Arial\" Size=\"-2\"> bgcolor=#ececec #bcbcbc"}})
        EXPECT_EQ(print(text), expected);

    // A field's own display format takes precedence over the format of its type, even one with no
    // digits such as "?".
    table["Rabat"].displayFormat = "0.0000;-0.0000";
    table["LimitKredytu"].displayFormat = "?";
    EXPECT_EQ(print("#KON_Rabat_(%)# #KON_Limit_kredytu#"), "2,5000 ?");
    // noGreys turns the shade of #bgJasny# white, while the variant with an underscore keeps its
    // grey.
    const Layout plain{.page = {.colours = {.noGreys = true}}, .text = "#bgJasny##_bgJasny#"};
    EXPECT_EQ(pageOf(findDocument(number)->Render(plain)), " bgcolor=#ffffff  bgcolor=#ececec ");
}

TEST_F(Documents, ALoopTakesTheRowsShownAndMovesNothing)
{
    QzTable &table = contractors({"A", "B", "C", "D"});
    table.ApplyFilterText("[Skrot]<>'C'");
    table.setRecNo(2);
    const QString text = "#LOOP Kontrahenci##KON_Skrót_nazwy##ENDLOOP# #KON_Skrót_nazwy#";
    // The filter leaves A, B and D, and the second of them is B. The loop walks through the three,
    // and the tag after it still prints B because the table hasn't moved.
    EXPECT_EQ(print(text, &table), "ABD B");
    EXPECT_EQ(table.recNo(), 2);

    table.insert();
    table["Skrot"] = "N";
    // The tag shows the unsaved row being typed, whereas the loop lists stored rows only.
    EXPECT_EQ(print(text), "ABD N");
    EXPECT_EQ(table.state(), DatasetState::Insert) << "what is typed in another window isn't stored by a print";
    table.cancel();

    table.ApplyFilterText("[Skrot]='Z'");
    EXPECT_EQ(print(text, &table), " ~");
}

TEST_F(Documents, ABrokenLoopPrintsNothing)
{
    // The rows are numerous enough for the loop to notice the impatient user before it ends,
    // though its body is empty.
    database().exec(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<3000) INSERT INTO )"
                    + contractors({}).sqlName() + R"(("@I","Skrot") SELECT i,i FROM n)");
    const ImpatientUser impatient;
    EXPECT_EQ(errorOf([&] { print("#LOOP Kontrahenci##ENDLOOP#"); }),
              "Przygotowywanie wydruku przerwane przez użytkownika");
}

TEST_F(Documents, TheFirmIsTheCurrentOneOutsideItsWindow)
{
    QzTable &firms = DM().FirmT;
    firms.EnsureOpen();
    ASSERT_TRUE(firms.Locate("@I", {2}));
    // The table of firms stands on firm 2, but from the contractors' window the tag means the
    // current firm, which is 1.
    EXPECT_EQ(print("#F_Skrót_nazwy#", &contractors({"A"})), "NASZA");
    EXPECT_EQ(print("#F_Skrót_nazwy#", &firms), "OBCA");
    DM().BankAccT.EnsureOpen();
    EXPECT_EQ(print("#F_Skrót_nazwy#", &DM().BankAccT), "OBCA") << "whose details the window shows";
}

TEST_F(Documents, AShareholderComesWithHisOwnOwnerAndFirm)
{
    // Groups of tags find their rows by the names of the module and the table, so a small module
    // under the right names stands in for the window's own. The rows follow the firm selected in
    // FirmT.
    struct Shareholders : DataModule {
        Shareholders() : DataModule("dtmOwners") { rows.setMaster(&DM().FirmT, "@I", "@IFirma"); }
        QzTable rows{*this, "tblUdzialowcy", "PRZYCH"};
    };
    database().exec(R"(INSERT INTO bin."OWNERS"("@I","Nazwisko") VALUES(1,'A'),(2,'B'),(3,'C'))");
    storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,3,1),(2,2,1),(3,1,2))");
    QzTable &firms = DM().FirmT;
    firms.EnsureOpen();
    ASSERT_TRUE(firms.Locate("@I", {1}));
    QzTable &holders = dataModule<Shareholders>().rows;
    holders.EnsureOpen();
    const QString text = "#F_Skrót_nazwy# #OWN_Nazwisko# #LOOP Przychody##OWN_Nazwisko##ENDLOOP#";
    // The first share of firm 1 belongs to owner 3, so the single tag prints C and the loop C and
    // B. Without the window, the single tag falls back to the first owner, A.
    EXPECT_EQ(print(text, &holders), "NASZA C CB");
    EXPECT_EQ(print(text), "NASZA A CB");

    program().applyTableRights = [](QzTable &guarded) {
        if (guarded.tableName() == "OWNERS")
            guarded.RightsFilter = "[Nazwisko]<>'C'";
    };
    // The filter hides the owner and not the share: its row stays in the loop with an empty name.
    EXPECT_EQ(print(text, &holders), "NASZA ~ ~B");

    ASSERT_TRUE(firms.Locate("@I", {2}));
    EXPECT_EQ(print(text, &holders), "OBCA A A");
    // Without the window, the firm tag would mean firm 1 while the shares are those of firm 2, so
    // the print is refused instead of mixing the two.
    EXPECT_EQ(errorOf([&] { print(text); }),
              "Dane PRZYCHODY dotyczą firmy wybranej w oknie FIRMY, a nie jest to aktualna firma.");
}

/// A note to the seller must not show the tax number of whoever the table of contractors stands on.
TEST_F(Documents, ATagSaysWhichOfSeveralContractorsItMeans)
{
    struct Notes : DataModule {
        Notes() : DataModule("dtmNoty") { }
        QzTable rows{*this, "NotyKoT", "NOTYKO"};
    };
    contractors({"ALFA", "BETA", "GAMMA"}).first();
    QzTable &notes = dataModule<Notes>().rows;
    notes.EnsureOpen();
    notes.append();
    notes["@IKontrahent"] = 2;
    notes["@IAdresat"] = 3;
    notes["Numer"] = "1";
    notes.post();
    // The note refers to two contractors, so the plain tag stays empty. Printing ALFA, on which
    // the table happens to stand, would be wrong; the suffix picks BETA or GAMMA.
    EXPECT_EQ(print("#KON_Skrót_nazwy#/#KON_Skrót_nazwy@Kontrahent#/#KON_Skrót_nazwy@Adresat#", &notes),
              "~/BETA/GAMMA");
    EXPECT_EQ(print("#LOOP NK - Noty korygujące##KON_Skrót_nazwy##KON_Skrót_nazwy@Adresat##ENDLOOP#"), "~GAMMA");
    QzTable entries("KSIEGA");
    entries.open();
    entries.append();
    entries["@IKontrah"] = 1;
    entries["@IKontrahVat"] = 2;
    EXPECT_EQ(print("#KON_Skrót_nazwy#", &entries), "ALFA") << "an entry's own contractor, not that of its VAT";
    entries.cancel();
    const auto fault = [&](const QString &text) {
        return errorOf([&] { findDocument(number)->check({.text = text}, "0900.mkl"); });
    };
    EXPECT_EQ(fault("#KON_NIP@Adresat#"), "");
    EXPECT_NE(fault("#KON_NIP@Sprzedawca#"), "");
}

TEST_F(Documents, ALoopAndItsSumsTakeTheRowsOfTheDocument)
{
    struct InternalDocuments : DataModule {
        // The positions aren't tied to the documents by a master link, so the loop and the sum
        // have to narrow the rows through @IDW themselves.
        InternalDocuments() : DataModule("dtmDW") { }
        QzTable documents{*this, "tblDW", "DOWWEW"}, positions{*this, "tblPoz", "DWPOZ"};
    };
    database().exec(R"(INSERT INTO firm."DOWWEW"("@I") VALUES(1),(2))");
    database().exec(
        R"(INSERT INTO firm."DWPOZ"("@I","@IDW","Opis","Kwota") VALUES(1,1,'a',10.5),(2,2,'b',7),(3,1,'c',1000))");
    auto &module = dataModule<InternalDocuments>();
    module.documents.EnsureOpen();
    const QString text = "#LOOP DW - pozycje##DWP_Opis##ENDLOOP# #SUM DWP_Kwota#";
    // Document 1 has the rows a and c, 10.50 + 1000 = 1010,50. With no window shown, further down,
    // the rows of both documents count, 1017,50 in total.
    EXPECT_EQ(print(text, &module.documents), "ac 1~010,50");
    module.documents.next();
    EXPECT_EQ(print(text, &module.documents), "b 7,00");
    EXPECT_EQ(print(text), "abc 1~017,50");
    EXPECT_EQ(module.positions.recNo(), 1);
}

TEST_F(Documents, CopiesSayWhatTheyAre)
{
    saveLayout(number, "0900_2.mkl", {.description = "Druga", .text = "#OryginałKopia#"});
    // One printout holds a page for each mark. Without marks, the same tag prints both words for
    // the user to choose from.
    const Printout printout = PrintDocument(number, "0900_2.mkl", nullptr, copyMarks(Copies::OriginalAndTwo));
    QStringList pages;
    for (const PrintoutPage &page : printout.documents()[0].pages)
        pages << decodeWin1250(readFile(page.file));
    EXPECT_EQ(pages, QStringList({"<b>Oryginał</b>", "Kopia", "Kopia"}));
    EXPECT_EQ(pageOf(PrintDocument(number, "0900_2.mkl")), "Oryginał / Kopia");

    EXPECT_EQ(layoutChoices(number), QStringList({"Standard [0900.mkl]", "Druga [0900_2.mkl]"}));
    // A remembered choice is recognised by the file name in brackets, so it survives a change of
    // description. A file of another document falls back to the standard layout.
    EXPECT_EQ(chosenLayout(number, "Stara nazwa [0900_2.mkl]"), "0900_2.mkl");
    EXPECT_EQ(chosenLayout(number, "Standard [0901.mkl]"), "0900.mkl") << "of another document";
}

TEST_F(Documents, TagsShowNothingThatTheUserMayNotSee)
{
    QzTable &table = contractors({"A", "B", "C"});
    program().applyTableRights = [](QzTable &guarded) {
        if (guarded.tableName() == "KONTRAH")
            guarded.RightsFilter = "[Skrot]<>'C'";
    };
    // The table stands on C, which the filter hides: the loop leaves it out and the single tag
    // prints as empty.
    EXPECT_EQ(print("#LOOP Kontrahenci##KON_Skrót_nazwy##ENDLOOP# #KON_Skrót_nazwy#"), "AB ~");
    // A condition must not tell what the tag itself conceals, so it fails although the row holds
    // C.
    EXPECT_EQ(print("#IF KON_Skrót_nazwy=\"C\"#zgadnięte#ENDIF#"), "");
    table.first();
    EXPECT_EQ(print("#KON_Skrót_nazwy# #F_Notatki#"), "A tajne");

    program().hasRight = [](const QString &) { return false; };
    EXPECT_EQ(errorOf([&] { print("#KON_NIP#"); }), "Brak praw dostępu do danych: KONTRAHENCI");
    EXPECT_EQ(errorOf([&] { print("#LOOP Firmy##ENDLOOP#"); }), "Brak praw dostępu do danych: FIRMY");
    EXPECT_EQ(print("#F_Skrót_nazwy# #F_Notatki#"), "NASZA ~") << "the head of a letter, but not the firm's card";
}

TEST_F(Documents, AGroupComesWithItsDataModule)
{
    struct Vehicles : DataModule {
        Vehicles() : DataModule("dtmSam") { trips.setMaster(&cars, "@I", "@ISamochodu"); }
        QzTable cars{*this, "tblSam", "SAM"};
        QzTable trips{*this, "tblPrzej", "PRZEJ"};
    };
    const auto offered = [](const QString &prefix) {
        // Exactly one match is required, so a group offered twice would fail as well.
        return std::ranges::count(offeredGroups(DataGroup::Windows), prefix, &DataGroup::prefix) == 1;
    };
    EXPECT_TRUE(offered("MEN") && offered("KON"));
    EXPECT_FALSE(offered("POJ"));
    dataModule<Vehicles>().cars.EnsureOpen();
    EXPECT_TRUE(offered("POJ"));

    database().exec(R"(INSERT INTO firm."SAM"("@I") VALUES(1))");
    database().exec(R"(INSERT INTO firm."PRZEJ"("@I","@ISamochodu") VALUES(1,1),(2,1),(3,2))");
    // The rows were inserted past the open table, which has to be read again to stand on vehicle
    // 1. Its trips are 1 and 2, hence "12".
    dataModule<Vehicles>().cars.refresh();
    const QString trips = "#LOOP Poj - przejazdy##Lp##ENDLOOP#";
    EXPECT_EQ(print(trips), "12");
    program().applyTableRights = [](QzTable &table) {
        table.RightsFilter = table.tableName() == "SAM" ? "[@I]>1" : "";
    };
    EXPECT_EQ(print(trips), "") << "of a vehicle that is hidden";

    // A group without a table or a right has an empty name there; one that is given must exist in
    // the catalogue.
    for (const DataGroup &group : MKLTagGroups()) {
        EXPECT_TRUE(!*group.table || Catalogue::instance().find(group.table)) << group.prefix;
        EXPECT_TRUE(!*group.right || Catalogue::instance().find("RIGHTS")->column(group.right)) << group.prefix;
    }
}

TEST_F(Documents, OneOfTheProgramHasTagsOfItsOwn)
{
    // A document built into the program defines its own tags and body. The using line makes the
    // two inherited methods callable from the test.
    struct Acceptance : TMKL {
        Acceptance() : TMKL(202, "OT - Przyjęcie", "_ot") { AddTag("#Wiersze#", {}); }
        QStringList Body() const override { return {"[#Wiersze#]"}; }
        void FillTags() override { SetTagValue("#Wiersze#", rows, "brak"); }
        using TMKL::AddTag, TMKL::SetTagValue;
        Html rows = "<TR>";
    };
    Acceptance document;
    saveLayout(202, "0202.mkl", {.text = "stara"});
    document.WriteStandardLayout();
    Layout layout = loadLayout(202, "0202.mkl");
    saveLayout(202, "0202.mkl", {.text = "Rachunek 99 0000"}); // by a colleague, while it is printed
    // The document keeps the layout that was loaded before, so the colleague's change doesn't
    // reach this print. The file name matches regardless of case.
    EXPECT_EQ(document.load("0202.MKL"), layout);
    layout.footer = false;
    const Printout printout = document.Render(layout);
    EXPECT_TRUE(printout.firstFile().endsWith("/_ot02021.htm"));
    EXPECT_TRUE(printout.frame.footer);
    EXPECT_TRUE(pageOf(printout).contains("<TITLE>OT Przyjęcie środka trwałego</TITLE>"));
    EXPECT_TRUE(pageOf(printout).contains("[<TR>]"));
    document.rows = " ";
    // A blank value gives way to the third argument of SetTagValue.
    EXPECT_TRUE(pageOf(document.Render(layout)).contains("[brak]"));

    EXPECT_EQ(errorOf([&] { document.AddTag("#Wiersze#", {}); }),
              "Tag #Wiersze# w obiekcie OT - PRZYJĘCIE jest zdublowany.");
    EXPECT_EQ(errorOf([&] { document.SetTagValue("#X#", {}); }), "Nie znaleziono taga #X# w obiekcie OT - PRZYJĘCIE");
}

TEST(LayoutsLock, IsOneUsersUntilHisProgramEnds)
{
    const QTemporaryDir folder;
    ForceFolders(folder.path() + "/BIN");
    session().databaseFolder = folder.path();
    programIni().open(session().binFile("program.ini"));
    // The lock is tried against a second process. That process takes it, reports back and then
    // waits, so it still holds the lock when it is killed.
    OtherProcess other([](const OtherProcess::Line &parent) {
        session().setUser({.number = 2, .name = "Łucja"});
        const LayoutsLock lock;
        parent.tell();
        parent.await();
    });
    // Until the other process has reported, the lock may not be taken yet and the next check could
    // pass or fail by chance.
    other.await();
    // The lock is released as soon as the lambda returns, so trying it leaves nothing held.
    const auto open = [] { const LayoutsLock lock; };
    EXPECT_EQ(errorOf(open), "Aktualnie okno MAKIETY DOKUMENTÓW jest używane przez użytkownika ŁUCJA");
    other.kill();
    EXPECT_EQ(errorOf(open), "");
    EXPECT_EQ(ProgIniReadString(u"Makiety", u"CurrentUser"), "");
    programIni().close();
    session().clear();
}
