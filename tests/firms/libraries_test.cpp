#include "base/codepages.h"
#include "core/exceptions.h"
#include "core/program.h"
#include "engine/database_p.h"
#include "firms/dtmfirms.h"
#include "firms/konwertkontr.h"
#include "support/open_database.h"
#include "support/process.h"
#include "support/refusing_table.h"
#include "support/scripted_messages.h"
#include <csignal>
#include <gmock/gmock.h>
#include <sqlite3.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

constexpr Libraries own{false, false, false};
constexpr Libraries shared{true, true, true};
constexpr Libraries sharedContractors{true, true, false};
constexpr Libraries sharedContracts{false, false, true};

/// The column that tells the rows of each dictionary apart.
const QMap<QString, QString> nameColumns{{"KONTRAH", "Skrot"},     {"KONTRADR", "Dane"}, {"KONTAB", "BankKonto"},
                                         {"ZDARZEN", "Zdarzenie"}, {"GRKONTR", "Nazwa"}, {"KNTRKTKS", "Kontrakt"}};

/// The columns of documents that name a row of a dictionary.
QList<Relation> documentReferences()
{
    QList<Relation> found;
    for (const auto &[table, column, master, counted, when] : Catalogue::instance().references())
        if (nameColumns.contains(master) && !nameColumns.contains(table))
            found.append({table, column, master});
    return found;
}

void run(const QString &statements)
{
    for (const QString &statement : statements.split(';'))
        storeUncounted(statement);
}

/// Rows as "a b, c d".
QString rows(const QString &sql)
{
    QStringList lines;
    for (const QVariantList &row : database().select(sql)) {
        QStringList values;
        for (const QVariant &value : row)
            values << (value.isNull() ? "-" : value.toString());
        lines << values.join(' ');
    }
    return lines.join(", ");
}

QString placed(const QString &table, int firm = 1)
{
    const QString folder =
        database().root() + (liesInInstallation(table, firm) ? "/BIN" : "/DANE." + QString::number(firm));
    return database().schema(folder) + '.' + table;
}

Libraries stored()
{
    return {liesInInstallation("KONTRAH", 1), liesInInstallation("ZDARZEN", 1), liesInInstallation("KNTRKTKS", 1)};
}

void recount()
{
    RebuildUseCounters([](int) {}, [](const QString &, const QString &) {}, true);
}

/// What the documents of a firm show of its dictionaries, and the contractors of their own.
QString shown(int firm = 1)
{
    QStringList lines;
    for (const auto &[table, column, master] : documentReferences())
        lines << table + '.' + column + ": "
                + rows(QString(
                           R"(SELECT m."%1" FROM %2 d LEFT JOIN %3 m ON m."@I"=d."%4" WHERE d."%4">0 ORDER BY d."@I")")
                           .arg(nameColumns[master], placed(table, firm), placed(master, firm), column));
    lines << rows(QString(R"(SELECT k.Skrot,g.Nazwa,z.Zdarzenie,zz.Zdarzenie,
                (SELECT Dane FROM %5 WHERE "@IKontr"=k."@I" ORDER BY "@I" DESC LIMIT 1),
                (SELECT group_concat(BankKonto) FROM %6 WHERE "@IKontr"=k."@I" AND Domyslny)
            FROM %1 d JOIN %2 k ON k."@I"=d."@IKontrah" LEFT JOIN %3 g ON g."@I"=k."@IGrupa"
            LEFT JOIN %4 z ON z."@I"=k."@IZdarzenie" LEFT JOIN %4 zz ON zz."@I"=k."@IZdarzenieZ" ORDER BY d."@I")")
                      .arg(placed("KSIEGA", firm), placed("KONTRAH", firm), placed("GRKONTR", firm),
                           placed("ZDARZEN", firm), placed("KONTRADR", firm), placed("KONTAB", firm)));
    return lines.join('\n');
}

/// The use counters that mean something to firm 1 or to the library.
QMap<QString, int> counters()
{
    QMap<QString, int> all;
    for (const QString name : {"KONTRAH", "KONTRADR", "ZDARZEN", "GRKONTR", "KNTRKTKS", "WALUTY"})
        for (const QString &table : {placed(name), "bin." + name})
            for (const QVariantList &row : database().select(R"(SELECT "@I","@UC" FROM )" + table))
                all[table + ' ' + row[0].toString()] = row[1].toInt();
    return all;
}

void expectRightCounters()
{
    const auto kept = counters();
    recount();
    EXPECT_EQ(kept, counters());
}

/// Firm 1 has its own dictionaries. Firm 2 works with the library, where the same keys mean other rows.
struct Office : OpenDatabase {
    Office()
    {
        run(R"(INSERT INTO bin.FIRM("@I",Nazwa,Katalog,RodzajPodatnika,Ksiegowosc,"Pierwsza strona","Pierwszy wpis",
                                    "W roku",KontrGlobal,ZdarzGlobal,KontraktGlobal)
                   VALUES(1,'A','DANE.1',0,0,1,1,2026,0,0,0),(2,'B','DANE.2',0,0,1,1,2026,1,1,1);
               INSERT INTO bin.WALUTY("@I") VALUES(1);
               INSERT INTO bin.KONTRAH("@I",Skrot,Nip,Dane,BankKonto1,"@IGrupa","@IZdarzenie","@IKontrakt","@IWaluta")
                   VALUES(1,'OBCY','9','Obca 9',NULL,1,1,1,1),(2,'MŁYN','1','Polna 1','11',2,2,NULL,1);
               INSERT INTO bin.KONTRADR("@I","@IKontr",DataOd,Dane)
                   VALUES(1,1,'2020-01-01','Obca 9'),(2,2,'2020-01-01','Polna 1');
               INSERT INTO bin.KONTAB("@I","@IKontr",BankKonto,BankKonto1,Domyslny) VALUES(1,2,'1 1','11',1);
               INSERT INTO bin.GRKONTR("@I",Nazwa) VALUES(1,'Obcy'),(2,'Dostawcy');
               INSERT INTO bin.ZDARZEN("@I",Zdarzenie) VALUES(1,'Obce'),(2,'Mąka');
               INSERT INTO bin.KNTRKTKS("@I",Kontrakt) VALUES(1,'Obcy'),(2,'Most');
               INSERT INTO firm.KONTRAH("@I",Skrot,Nip,Dane,BankKonto1,"@IGrupa","@IZdarzenie","@IZdarzenieZ",
                                        "@IKontrakt","@IWaluta")
                   VALUES(1,'MŁYN','1','Polna 1','11',1,1,NULL,NULL,1),(2,'HUTA','2','Nowa 3','22',2,3,2,2,1),
                         (3,'ZBĘDNY','3',NULL,NULL,NULL,NULL,NULL,NULL,1);
               INSERT INTO firm.KONTRADR("@I","@IKontr",DataOd,DataDo,Dane)
                   VALUES(1,2,'2019-01-01','2021-01-01','Stara 2'),(2,1,'2018-01-01','2020-01-01','Łąkowa 5'),
                         (3,2,'2021-01-01',NULL,'Nowa 3'),(4,1,'2020-01-01',NULL,'Polna 1'),(5,3,NULL,NULL,'Pusta');
               INSERT INTO firm.KONTAB("@I","@IKontr",BankKonto,BankKonto1,Domyslny)
                   VALUES(1,2,'2 2','22',1),(2,1,'1 1','11',1),(3,1,'3 3','33',0);
               INSERT INTO firm.GRKONTR("@I",Nazwa) VALUES(1,'Dostawcy'),(2,'Odbiorcy');
               INSERT INTO firm.ZDARZEN("@I",Zdarzenie,"@IKontrakt") VALUES(1,'Mąka',NULL),(2,'Stal',3),(3,'Złom',NULL);
               INSERT INTO firm.KNTRKTKS("@I",Kontrakt) VALUES(1,'Most'),(2,'Tunel'),(3,'Droga'))");
        for (const auto &[table, column, master] : documentReferences())
            run(QString(R"(INSERT INTO firm.%1("%2") VALUES(1),(2))").arg(table, column));
        run(R"(UPDATE firm.NPRZELEW SET "@Kontrahent"=1)");
        setFirm(2);
        run(R"(INSERT INTO firm.KSIEGA("@IKontrah","@IKontrAdr","@IZdarzenie1") VALUES(1,1,1),(2,2,2);
               INSERT INTO firm.KSIEGPOZ("@IKontrakt") VALUES(1),(2))");
        setFirm(1);
        recount();
    }
    void reopen()
    {
        openDatabase(folder());
        database().setDurable(false);
        setFirm(1);
    }
};

void convert(const Libraries &wanted, bool update = false)
{
    TKonwertKontr(wanted).Convert(update);
}

QString logText()
{
    QFile file(TKonwertKontr::logFile());
    file.open(QIODevice::ReadOnly);
    return decodeWin1250(file.readAll());
}

/// While it lives, one of the coming commits fails, or the process dies before it.
class FaultAtCommit {
public:
    FaultAtCommit(int number, bool deadly) : m_left(number), m_deadly(deadly)
    {
        sqlite3_commit_hook(database().d().connection.handle(), strike, this);
    }
    ~FaultAtCommit() { sqlite3_commit_hook(database().d().connection.handle(), nullptr, nullptr); }
    bool struck() const { return m_left < 0; }

private:
    static int strike(void *fault)
    {
        auto &self = *static_cast<FaultAtCommit *>(fault);
        const auto writes = [](const char *file) {
            return sqlite3_txn_state(database().d().connection.handle(), file) == SQLITE_TXN_WRITE;
        };
        if (!(writes("bin") || writes("firm")) || self.m_left-- != 0)
            return 0;
        if (self.m_deadly)
            std::raise(SIGKILL);
        return 1;
    }
    int m_left;
    bool m_deadly;
};

class LibraryConversion : public testing::Test {
protected:
    Office office;
    ScriptedMessages user;
};

} // namespace

TEST_F(LibraryConversion, KeepsEveryReferenceOnEveryWay)
{
    ASSERT_GE(documentReferences().size(), 31);
    const QString ours = shown();
    const QString theirs = shown(2);
    int step = 0;
    for (const Libraries &wanted : {shared, own, sharedContracts, shared, sharedContractors, own, sharedContractors,
                                    shared, sharedContracts, own}) {
        SCOPED_TRACE(++step);
        convert(wanted);
        EXPECT_EQ(stored(), wanted);
        EXPECT_EQ(shown(), ours);
        EXPECT_EQ(shown(2), theirs);
        expectRightCounters();
        for (const Dictionary &kind : dictionaries())
            EXPECT_EQ(rows("SELECT count(*) FROM firm." + kind.table) == "0", wanted.*kind.shared) << kind.table;
    }
    EXPECT_EQ(rows("SELECT Skrot FROM bin.KONTRAH ORDER BY 1"), "HUTA, MŁYN, OBCY") << "who is used, and once";
    EXPECT_EQ(rows("SELECT Skrot FROM firm.KONTRAH ORDER BY 1"), "HUTA, MŁYN");
    EXPECT_EQ(rows("SELECT Dane FROM bin.KONTRADR ORDER BY \"@I\""),
              "Obca 9, Polna 1, Stara 2, Łąkowa 5, Nowa 3, Polna 1");
    EXPECT_EQ(rows("SELECT BankKonto1 FROM bin.KONTAB ORDER BY \"@I\""), "11, 22, 33");
    EXPECT_EQ(user.take(), "");
}

TEST_F(LibraryConversion, MovesWhatAnySingleReferenceUses)
{
    for (const auto &[table, column, master] : documentReferences()) {
        const int key = database().nextKey(database().firmFolder(), master);
        run(QString(R"(INSERT INTO firm.%1("@I","%2") VALUES(%3,'%4%5'); INSERT INTO firm.%4("%5") VALUES(%3))")
                .arg(master, nameColumns[master], QString::number(key), table, column));
    }
    run(R"(UPDATE firm.NPRZELEW SET "@Kontrahent"=1; INSERT INTO firm.KP("@IKontrAdr") VALUES(5))");
    const QString before = shown();
    for (const Libraries &wanted : {shared, own}) {
        convert(wanted);
        EXPECT_EQ(shown(), before);
        EXPECT_EQ(rows("SELECT k.Skrot FROM " + placed("KONTRADR") + " a JOIN " + placed("KONTRAH")
                       + R"( k ON k."@I"=a."@IKontr" WHERE a.Dane='Pusta')"),
                  "ZBĘDNY")
            << "goes with his address";
    }
}

TEST_F(LibraryConversion, KnowsWhatIsNoContractor)
{
    run(R"(INSERT INTO firm.NPRZELEW("@I","@IOdbiorca","@Kontrahent") VALUES(101,1,0),(102,3,0),(103,4,1),(104,0,1))");
    convert(shared);
    EXPECT_EQ(rows(R"(SELECT "@IOdbiorca" FROM firm.NPRZELEW WHERE "@I">100 ORDER BY "@I")"), "1, 3, -, 0")
        << "two tax offices, one who was deleted, nobody";
    EXPECT_EQ(rows("SELECT Skrot FROM bin.KONTRAH ORDER BY 1"), "HUTA, MŁYN, OBCY");
}

TEST_F(LibraryConversion, KeepsDefaultContractsOnlyWhereTheyMeanSomething)
{
    const auto defaults = [] { // a shared row names a shared contract
        const QString contracts = stored().contractors ? "bin.KNTRKTKS" : placed("KNTRKTKS");
        return rows(QString(R"(SELECT d."@IKontrakt" IS NOT NULL,t.Kontrakt FROM (
                SELECT 1 AS place,"@IKontrakt" FROM %1 WHERE Skrot='HUTA'
                UNION ALL SELECT 2,"@IKontrakt" FROM %2 WHERE Zdarzenie='Stal') d
                LEFT JOIN %3 t ON t."@I"=d."@IKontrakt" ORDER BY place)")
                        .arg(placed("KONTRAH"), placed("ZDARZEN"), contracts));
    };
    for (const Libraries &wanted : {sharedContracts, shared, own, shared, sharedContracts, own}) {
        convert(wanted);
        EXPECT_EQ(defaults(), "1 Tunel, 1 Droga");
    }
    convert(sharedContractors, true);
    EXPECT_EQ(defaults(), "1 Tunel, 1 Droga") << "the library's own, for the other firms";
    convert(own);
    EXPECT_EQ(defaults(), "0 -, 0 -");
    run(R"(UPDATE firm.KONTRAH SET Skrot='NOWY',"@IKontrakt"=2 WHERE Skrot='HUTA')");
    convert(sharedContractors);
    EXPECT_EQ(rows(R"(SELECT "@IKontrakt" FROM bin.KONTRAH WHERE Skrot='NOWY')"), "-");
}

TEST_F(LibraryConversion, ASharedContractorShowsAndCountsTheSharedContract)
{
    convert(sharedContractors);
    QzTable contractors("KONTRAH");
    contractors.open();
    EXPECT_EQ(contractors["Kontrakt"].asString(), "Obcy") << "not the firm's own of that key";
    contractors.storeBuffer();
    contractors.FillFromBuffer = true;
    contractors.append();
    contractors.post();
    expectRightCounters();
}

TEST(LibraryConversionOfDifferentData, ChangesTheLibraryOnlyWhenAsked)
{
    const QString line = "        " + QString(72, '-') + "\r\n";
    for (const auto &[update, contractor] :
         {std::pair{false, "MŁYN Polna 1 Polna 1 1 1 7"}, {true, "Młyn Inna 8 Inna 8 3 3 7"}}) {
        const Office office;
        run(R"(UPDATE firm.KONTRAH SET Skrot='Młyn',Dane='Inna 8',BankKonto1='33',"@F7"=2 WHERE "@I"=1;
               UPDATE bin.KONTRAH SET "@F7"=7;
               UPDATE firm.KONTAB SET Domyslny=1-Domyslny WHERE "@IKontr"=1;
               INSERT INTO firm.KONTRADR("@I","@IKontr",DataOd,Dane) VALUES(6,1,'2024-01-01','Inna 8'))");
        TKonwertKontr engine(shared);
        engine.Convert(update);
        EXPECT_EQ(rows(R"(SELECT Skrot,k.Dane,a.Dane,b.BankKonto,k."@F7" FROM bin.KONTRAH k
                          JOIN bin.KONTRADR a ON a."@IKontr"=k."@I" AND DataDo IS NULL
                              AND a."@I"=(SELECT max("@I") FROM bin.KONTRADR WHERE "@IKontr"=2)
                          JOIN bin.KONTAB b ON b."@IKontr"=k."@I" AND Domyslny)"),
                  contractor);
        EXPECT_EQ(rows(R"(SELECT count(*) FROM bin.KONTRADR WHERE "@IKontr"=2 AND DataDo IS NULL)"), "1");
        EXPECT_EQ(engine.differences(), 1);
        EXPECT_THAT(
            logText().toStdString(),
            HasSubstr(("=== " + database().root() + "/BIN/KONTRAH ===\r\n" + QString(80, '=') + "\r\n"
                       + "[\"@I\"]\r\n        1\r\n" + line + "        2\r\n" + "[\"Skrot\"]\r\n        Młyn\r\n" + line
                       + "        MŁYN\r\n" + "[\"Nip\"]\r\n        1\r\n\r\n" + "[\"Dane\"]\r\n        Inna 8\r\n"
                       + line + "        Polna 1\r\n")
                          .toStdString()));
        expectRightCounters();
    }
}

TEST_F(LibraryConversion, JoinsTwinsAndPartsNamesakes)
{
    run(R"(INSERT INTO firm.KONTRAH("@I",Skrot,Nip,Dane) VALUES(4,'Huta','2','Boczna 4'),(5,'OBCY','5',NULL);
           INSERT INTO firm.KONTRADR("@I","@IKontr",Dane) VALUES(6,4,'Boczna 4');
           INSERT INTO firm.KP("@I","@IKontrah") VALUES(101,2),(102,4),(103,5))");
    convert(shared);
    EXPECT_EQ(
        rows(
            R"(SELECT k."@I"-(SELECT min("@IKontrah") FROM firm.KP WHERE "@I">100),Skrot,(SELECT Dane FROM bin.KONTRADR WHERE "@IKontr"=k."@I" ORDER BY "@I" DESC LIMIT 1)
                      FROM firm.KP d JOIN bin.KONTRAH k ON k."@I"=d."@IKontrah" WHERE d."@I">100 ORDER BY d."@I")"),
        "0 HUTA Nowa 3, 0 HUTA Nowa 3, 3 OBCY (2) -");
    EXPECT_EQ(rows("SELECT Skrot FROM bin.KONTRAH ORDER BY 1"), "HUTA, MŁYN, OBCY, OBCY (2)");
    EXPECT_THAT(logText().toStdString(), testing::AllOf(HasSubstr("Boczna 4"), HasSubstr("skrót \"OBCY (2)\"")));
    expectRightCounters();
}

TEST(LibraryConversionOfTheFirstFirm, KeepsItsKeys)
{
    const OpenDatabase db;
    run(R"(INSERT INTO bin.FIRM("@I") VALUES(1); INSERT INTO firm.KONTRAH("@I",Skrot) VALUES(5,'A'),(9,'B');
           INSERT INTO firm.KP("@IKontrah") VALUES(9),(5))");
    convert(shared);
    EXPECT_EQ(rows(R"(SELECT "@I",Skrot FROM bin.KONTRAH ORDER BY 1)"), "5 A, 9 B");
    EXPECT_GT(database().nextKey(database().installationFolder(), "KONTRAH"), 9);
}

TEST_F(LibraryConversion, StopsAtALibraryWithoutEvents)
{
    const QString before = rows("SELECT * FROM firm.KONTRAH");
    run("DROP TABLE bin.GRKONTR; ALTER TABLE bin.ZDARZEN RENAME TO \"GONE\"");
    EXPECT_THAT([] { convert(shared); }, ThrowsMessage<Error>("Brak tabeli ZDARZEN - konwersji nie można wykonać!"));
    EXPECT_EQ(rows("SELECT * FROM firm.KONTRAH"), before);
    run("ALTER TABLE bin.GONE RENAME TO \"ZDARZEN\"");
    convert(shared);
    EXPECT_EQ(rows("SELECT Nazwa FROM bin.GRKONTR"), "Dostawcy, Odbiorcy");
}

TEST(LibraryConversionThatBreaks, LeavesTheFirmWholeAtEveryMoment)
{
    for (const auto &[from, to] : {std::pair{own, shared}, {shared, own}, {own, sharedContractors}})
        for (const bool killed : {false, true}) {
            QStringList outcomes;
            for (int commit = 0, struck = true; struck; ++commit) {
                SCOPED_TRACE(testing::Message() << "commit " << commit << (killed ? ", killed" : ""));
                Office office;
                ScriptedMessages user;
                if (from != own)
                    convert(from);
                const QString books = shown() + shown(2);
                const QString contractors = "SELECT Skrot FROM " + placed("KONTRAH") + " ORDER BY 1";
                const QString allContractors = rows(contractors);
                const QString library = rows("SELECT * FROM bin.KONTRAH") + rows("SELECT * FROM bin.KONTRADR");
                if (killed) {
                    closeDatabase();
                    struck = !OtherProcess([&, wanted = to](const OtherProcess::Line &) {
                                  office.reopen();
                                  const FaultAtCommit fault(commit, true);
                                  convert(wanted);
                              }).finished();
                    office.reopen();
                } else {
                    const FaultAtCommit fault(commit, false);
                    showErrors([wanted = to] { convert(wanted); });
                    struck = fault.struck();
                    EXPECT_EQ(user.take().startsWith("E "), struck);
                }
                ASSERT_LT(commit, 10);
                outcomes << (stored() == from ? "before" : stored() == to ? "after" : "between");
                EXPECT_EQ(shown() + shown(2), books);
                const auto kept = counters();
                recount();
                for (const auto &[row, uses] : counters().toStdMap()) // too high only protects a row for nothing
                    EXPECT_TRUE(kept[row] == uses || (kept[row] > uses && to == sharedContractors)) << row;
                if (stored() == from) {
                    EXPECT_EQ(rows(contractors), allContractors);
                    EXPECT_EQ(rows("SELECT * FROM bin.KONTRAH") + rows("SELECT * FROM bin.KONTRADR"), library);
                }
                convert(stored() == from ? to : from);
                EXPECT_EQ(shown() + shown(2), books) << "and the next conversion works";
                expectRightCounters();
            }
            outcomes.removeDuplicates();
            EXPECT_EQ(outcomes, QStringList({"before", "after"}));
        }
}

// --- On the firm's row

namespace {

class LibrarySwitches : public LibraryConversion {
protected:
    LibrarySwitches()
    {
        OpenDatabase::setUser(1, true);
        rules.ConvertLibraries = [this](const Libraries &wanted) { ++conversions, convert(wanted); };
        firms.BeforePostConfirmation = false;
        DM().locateCurrentFirm();
    }
    void choose(const Libraries &wanted, std::initializer_list<Answer> answers)
    {
        for (const Answer answer : answers)
            user.answer(answer);
        firms.edit();
        firms["KontrGlobal"] = wanted.contractors;
        firms["KontraktGlobal"] = wanted.contracts;
        firms.post();
    }

    TdtmFirms &rules = dataModule<TdtmFirms>();
    QzTable &firms = DM().FirmT;
    int conversions = 0;
};

constexpr Answer Yes = Answer::Yes;
constexpr Answer No = Answer::No;

} // namespace

TEST_F(LibrarySwitches, AskBeforeAnythingChanges)
{
    EXPECT_THROW(choose(shared, {No}), AbortError);
    EXPECT_THROW(choose(shared, {Yes, No}), AbortError);
    EXPECT_THROW(choose(shared, {Yes, Yes, No}), AbortError);
    EXPECT_THROW(choose(sharedContractors, {Yes, Yes, Yes, Yes}), AbortError);
    EXPECT_TRUE(user.take().endsWith("Rezygnujesz z konwersji?"));
    EXPECT_EQ(conversions, 0);

    choose(sharedContractors, {Yes, Yes, Yes, No});
    EXPECT_EQ(stored(), sharedContractors);
    EXPECT_EQ(Libraries::of(firms), sharedContractors);
    EXPECT_THAT([&] { choose(sharedContracts, {}); }, ThrowsMessage<Error>(HasSubstr("Nie można jednocześnie")));
    firms["Ksiegowosc"] = 4;
    EXPECT_THAT([&] { choose(shared, {}); }, ThrowsMessage<Error>(HasSubstr("Przy pełnej księgowości")));
    firms.cancel();
    firms.Locate("@I", {2});
    EXPECT_THAT([&] { choose(own, {}); }, ThrowsMessage<Error>(HasSubstr("dla bieżącej firmy")));
    firms.cancel();
    EXPECT_EQ(conversions, 1);
}

TEST_F(LibrarySwitches, AskAFirmWithoutContractorsOnce)
{
    for (const Dictionary &kind : dictionaries())
        storeUncounted("DELETE FROM firm." + quotedName(kind.table));
    choose(shared, {Yes});
    EXPECT_EQ(user.take(), "? Zmieniono ustawienia bibliotek globalnych. Kontynuować?");
    EXPECT_EQ(stored(), shared);
}

TEST_F(LibrarySwitches, WaitForThePost)
{
    firms.edit();
    firms["Nazwa"] = "B"; // as the other firm
    EXPECT_THAT([&] { choose(shared, {Yes, Yes, Yes}); }, ThrowsMessage<Error>(HasSubstr("Key violation")));
    EXPECT_EQ(Libraries::of(firms), shared) << "as typed";
    firms.cancel();
    choose(own, {});
    EXPECT_EQ(conversions, 0);
    EXPECT_EQ(stored(), own);
}

TEST_F(LibrarySwitches, StayWhenTheConversionDoesNotHappen)
{
    const auto expectStoredWithout = [this](const QString &street) {
        firms.edit();
        firms["Ulica"] = street;
        choose(shared, {Yes, Yes, Yes});
        EXPECT_EQ(rows(R"(SELECT Ulica FROM bin.FIRM WHERE "@I"=1)"), street);
        EXPECT_EQ(stored(), own);
        EXPECT_EQ(Libraries::of(firms), own);
    };
    program().closeOtherWindows = [] { return false; };
    expectStoredWithout("Otwarta");
    program().closeOtherWindows = {};

    const RefusingTable full(database(), "KNTRKTKS", "INSERT", database().installationFolder());
    expectStoredWithout("Błędna");
    EXPECT_TRUE(user.texts().last().startsWith("E ")) << user.texts().last();
    EXPECT_NE(logText().section("/KNTRKTKS ===", 1).trimmed(), "") << "its last line tells why";
}
