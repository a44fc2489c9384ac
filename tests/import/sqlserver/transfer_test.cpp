#include "core/datamodule.h"
#include "data/prefilled.h"
#include "engine/firmfolder.h"
#include "import/sqlserver/transfer.h"
#include "import/sqlserver/vatspans.h"
#include "import/sqlserver/vendortables.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QFileInfo>
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace {

/// An entity with a partner, two contractors, an asset, equipment, a vehicle and an event.
class Entity : public testing::Test {
protected:
    Entity()
    {
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","RodzajPodatnika","Ksiegowosc")
                           VALUES(1,'Stara','DANE.1',0,0))");
        database().exec(R"(INSERT INTO bin."FORMA"("@I","Forma") VALUES(1,'Gotówka'),(2,'Przelew'),(3,'Karta'))");
        for (const char *sql : {
                 "INSERT INTO pd__Podmiot VALUES(1,3,'123456789',1)",
                 "INSERT INTO adr__Ewid VALUES(1,0,0,'Świt sp. j.','Świt',NULL,'Łąkowa','3A','7','85-001','Bydgoszcz',"
                 "'Bydgoszcz','bydgoski',2,1,'5210004001','52 333','52 444')",
                 "INSERT INTO sl_Wojewodztwo VALUES(2,'kujawsko-pomorskie')",
                 "INSERT INTO sl_Panstwo VALUES(1,'Polska'),(2,'Niemcy'),(3,'Atlantyda')",
                 "INSERT INTO sl_GrupaKh VALUES(5,'Stali')",
                 "INSERT INTO kh__Kontrahent "
                 "VALUES(5,'ŻÓŁĆ',0,0,'Łucja','www','e@mail',NULL,NULL,0,20,40,40,5,5000,1,1)",
                 "INSERT INTO sl_Rabat VALUES(1,7.5)",
                 "INSERT INTO adr__Ewid VALUES(10,5,1,'Hurtownia','H','Długa "
                 "1',NULL,NULL,NULL,'85-002','Bydgoszcz',NULL,"
                 "NULL,2,1,'554-000-41-16','52 111','52 222')",
                 "INSERT INTO adr__Ewid VALUES(11,5,2,'Księgowość','Księgowość','skr. 5',NULL,NULL,NULL,'85-003',"
                 "'Bydgoszcz',NULL,NULL,2,1,NULL,NULL,NULL)",
                 "INSERT INTO rb__RachBankowy VALUES(5,1,'94 1090 1522 0000 0000 5225 5177','Bank'),(5,0,'00','Inny')",
                 "INSERT INTO kh__Kontrahent "
                 "VALUES(6,'Muller',2,1,NULL,NULL,NULL,NULL,NULL,1,10,10,30,NULL,NULL,1,NULL)",
                 "INSERT INTO adr__Ewid VALUES(20,6,1,'Muller GmbH','M','Weg "
                 "1',NULL,NULL,NULL,'10115','Berlin',NULL,NULL,"
                 "NULL,2,'DE136695976',NULL,NULL)",
                 "INSERT INTO pd_Wspolnik VALUES(1,'Żak','Anna','Ewa','1970-02-03','Żnin','7790004302','70020312345',"
                 "'polskie',60)",
                 "INSERT INTO adr__Ewid VALUES(901,1,6,'Żak','Żak',NULL,'Źródlana','5','2','88-400','Żnin','Żnin',"
                 "'żniński',2,1,NULL,'52 555','52 666')",
                 "INSERT INTO pd_WspolnikPodatek VALUES(2005,1,0,0),(2008,1,1,1)",
                 "INSERT INTO vat_MetodaRozl VALUES(2012,1,1),(2014,NULL,0)",
                 "INSERT INTO st_SrodekTrwaly VALUES(1,'ST/1','Piła',0,'do drewna','2 kW',NULL)",
                 "INSERT INTO st_Operacja VALUES(1,1,'2010-05-06',12000.5),(1,2,'2011-01-01',1),(1,1,'2012-01-01',9)",
                 "INSERT INTO st_Wyposazenie VALUES(1,'W/1','Krzesło','2011-02-03',NULL,NULL,250),"
                 "(2,'W/2','Stół','2011-02-03','2013-04-05','złamany',400)",
                 "INSERT INTO poj_Pojazd VALUES(1,'CB 1234A','Żuk','firma',1)",
                 "INSERT INTO sl_Opis VALUES('Zakup śrub'),('ZAKUP ŚRUB')",
             })
            other.exec(sql);
    }
    static QString rows(const QString &sql)
    {
        QStringList rows;
        for (const QVariantList &row : database().select(sql)) {
            QStringList values;
            for (const QVariant &value : row)
                values << value.toString();
            rows << values.join('|');
        }
        return rows.join("; ");
    }
    QString run()
    {
        Transfer transfer(other.database());
        transfer.run();
        return transfer.summary();
    }

    OpenDatabase db;
    ScriptedMessages user;
    VendorTables other;
};

} // namespace

TEST_F(Entity, BecomesAFirm)
{
    Transfer transfer(other.database());
    transfer.takeAsFirm("SWIT", true);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(transfer.summary(),
              "\r\nLiczba przeniesionych wspólników: 1.\r\nLiczba przeniesionych udziałów: 1."
              "\r\nLiczba przeniesionych informacji o typach deklaracji PIT: 2."
              "\r\nLiczba przeniesionych kontrahentów: 2."
              "\r\nLiczba przeniesionych środków trwałych: 1."
              "\r\nLiczba przeniesionego wyposażenia: 2."
              "\r\nLiczba przeniesionych zdarzeń gospodarczych: 1."
              "\r\nLiczba przeniesionych pojazdów: 1.");
    EXPECT_EQ(session().firm().name, "SWIT");
    EXPECT_EQ(rows(R"(SELECT "NazwaPelna","NIP","Regon","RodzajPodatnika","Ksiegowosc","Vat7K" FROM bin."FIRM"
                      WHERE "Nazwa"='SWIT')"),
              "Świt sp. j.|5210004001|123456789|1|0|0");
    EXPECT_EQ(rows(R"(SELECT "Od","Do","Vat7Typ" FROM bin."VATTYPE" WHERE "@IFirma"=2 ORDER BY "@I")"),
              "2000-01-01|2012-03-31|1; 2012-04-01||0");
    EXPECT_EQ(
        rows(R"(SELECT "Skrot","Nip","Kraj","Odbiorca","Dostawca","UE","Staly","Rabat","BankKonto","Dane"
                      FROM firm."KONTRAH" ORDER BY "@I")"),
        "ŻÓŁĆ|554-000-41-16|0|1|1|0|1|7.5|94 1090 1522 0000 0000 5225 5177|Hurtownia\r\nDługa 1 85-002 Bydgoszcz; "
        "Muller|DE 136695976|17|1|0|1|0|||Muller GmbH\r\nWeg 1 10115 Berlin");
    EXPECT_EQ(rows(R"(SELECT "Dane do korespondencji","@IForma",(SELECT "Nazwa" FROM firm."GRKONTR")
                      FROM firm."KONTRAH" WHERE "Skrot"='ŻÓŁĆ')"),
              "Księgowość\r\nskr. 5 85-003 Bydgoszcz|3|Stali");
    EXPECT_EQ(rows(R"(SELECT o."Nazwisko",o."Data urodzenia",o."PIT5L",o."PIT5K",u."Udzial" FROM bin."OWNERS" o
                      JOIN bin."PRZYCH" p ON p."@IOwner"=o."@I" JOIN bin."UDZIAL" u ON u."@IPrzych"=p."@I"
                      WHERE p."@IFirma"=2)"),
              "Żak|1970-02-03|1|1|60");
    EXPECT_EQ(rows(R"(SELECT "Od","Do","Pit5L" FROM bin."PITTYPE" ORDER BY "@I")"),
              "2005-01-01|2007-12-31|0; 2008-01-01||1");
    EXPECT_EQ(rows(R"(SELECT "Nr ewidencyjny","Nazwa","Data przyjecia","Wartosc poczatkowa","Wartosc poczatkowa P"
                      FROM firm."ST")"),
              "ST/1|Piła|2010-05-06|12000.5|12000.5");
    EXPECT_EQ(rows(R"(SELECT "Nr ewidencyjny","Data likwidacji","Przyczyny" FROM firm."WYP" ORDER BY "@I")"),
              "W/1||; W/2|2013-04-05|złamany");
    EXPECT_EQ(rows(R"(SELECT "Nr rej","Marka","Pojemnosc" FROM firm."SAM")"), "CB 1234A|Żuk|0");
}

TEST_F(Entity, JoinsWhatTheFirmHas)
{
    // An unrelated contractor and vehicle with the other program's numbers, and one that is the same.
    database().exec(
        R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Nip1") VALUES(5,'Obcy','111'),(9,'Inaczej','DE136695976'))");
    database().exec(R"(INSERT INTO firm."SAM"("@I","Nr rej","Skrot nazwy","Data Od") VALUES(1,'X','X','2020-01-01'))");
    run();
    user.take();
    const QString contractors = R"(SELECT "Skrot","Dane do korespondencji" FROM firm."KONTRAH" ORDER BY "@I")";
    const QString once = rows(contractors);
    EXPECT_EQ(once, "Obcy|; Inaczej|; ŻÓŁĆ|Księgowość\r\nskr. 5 85-003 Bydgoszcz");
    EXPECT_EQ(rows(R"(SELECT "Nr rej" FROM firm."SAM" ORDER BY "@I")"), "X; CB 1234A");

    EXPECT_FALSE(run().contains(QRegularExpression("[1-9]"))) << "nothing comes twice";
    EXPECT_EQ(rows(contractors), once);
    EXPECT_EQ(rows(R"(SELECT count(*) FROM bin."UDZIAL")"), "1");
}

TEST_F(Entity, BringsWholeKindsOnly)
{
    other.exec("INSERT INTO kh__Kontrahent VALUES(7,'',0,0,NULL,NULL,NULL,NULL,NULL,0,0,0,0,NULL,NULL,1,NULL)");
    EXPECT_THROW(run(), Error); // a contractor needs a short name
    EXPECT_EQ(rows(R"(SELECT count(*) FROM firm."KONTRAH")"), "0");
    DataModules::closeAllTables(); // which stores what is still being typed
    EXPECT_EQ(rows(R"(SELECT count(*) FROM firm."KONTRAH")"), "0");
}

/// So that it can be tried again.
TEST_F(Entity, LeavesNoFirmWhenItFails)
{
    const auto everything = [] {
        return rows(R"(SELECT "@I","Nazwa" FROM bin."FIRM")") + " + " + rows(R"(SELECT count(*) FROM bin."OWNERS")")
            + rows(R"(SELECT count(*) FROM bin."PRZYCH")") + rows(R"(SELECT count(*) FROM bin."VATTYPE")");
    };
    const std::string before = everything().toStdString();
    for (const auto &[table, column] :
         {std::pair{"vat_MetodaRozl", "mv_Metoda"}, {"poj_Pojazd", "poj_Marka"}, {"pd_Wspolnik", "pw_Udzial"}}) {
        const QString rename = QString("ALTER TABLE %1 RENAME COLUMN ").arg(table);
        other.exec(rename + column + " TO missing");
        Transfer transfer(other.database());
        EXPECT_THROW(transfer.takeAsFirm("SWIT", true), Error) << table;
        EXPECT_EQ(everything().toStdString(), before) << table;
        EXPECT_EQ(session().firm().number, 1) << table;
        EXPECT_FALSE(firmFolderExists(database(), database().root() + "/DANE.2")) << table;
        other.exec(rename + "missing TO " + column);
    }
    EXPECT_THROW(Transfer(other.database()).takeAsFirm("Stara", true), Error) << "there is one already";
    DataModules::closeAllTables();
}

TEST_F(Entity, AssetsWithoutANumberGoByTheirName)
{
    other.exec("INSERT INTO st_SrodekTrwaly VALUES(2,'','Hala',0,'','',NULL),(3,NULL,'Dźwig',0,'','',NULL)");
    other.exec("INSERT INTO st_Operacja VALUES(2,1,'2010-05-06',1),(3,1,'2010-05-06',1)");
    other.exec("INSERT INTO st_Wyposazenie VALUES(3,NULL,'Lampa','2011-02-03',NULL,NULL,250)");
    run();
    EXPECT_EQ(rows(R"(SELECT "Skrot","Nr ewidencyjny" FROM firm."ST" ORDER BY "@I")"), "ST/1|ST/1; Hala|; Dźwig|");
    EXPECT_EQ(rows(R"(SELECT "Skrot" FROM firm."WYP" ORDER BY "@I")"), "W/1; W/2; Lampa");
}

/// Books of lump sums make PIT-28, rented property or not.
TEST_F(Entity, TaxPeriodsFollowTheKindOfBooks)
{
    for (const auto &[activity, accounting, table] :
         {std::tuple{0, 1, "PITTYPE"}, {0, 2, "PIT28TYPE"}, {1, 1, "PITTYPE"}, {1, 2, "PIT28TYPE"}}) {
        other.exec(
            QString("UPDATE pd__Podmiot SET pd_TypDzialalnosci=%1,pd_TypKsiegowosci=%2").arg(activity).arg(accounting));
        for (const char *periods : {"PITTYPE", "PIT28TYPE"})
            database().exec(QString(R"(DELETE FROM bin."%1")").arg(periods));
        Transfer(other.database()).takeAsFirm(QString("SWIT %1%2").arg(activity).arg(accounting), true);
        EXPECT_EQ(rows(QString(R"(SELECT count(*) FROM bin."%1")").arg(table)), "2") << activity << accounting;
    }
}

TEST(VendorServer, KeepsValuesInTheirPlace)
{
    const VendorServer server{"SERWER\\INSERTGT", "sa", "tajne;DRIVER=zly.so"};
    EXPECT_TRUE(server.connectionText("Baza").endsWith(
        ";SERVER={SERWER\\INSERTGT};UID={sa};PWD={tajne;DRIVER=zly.so};DATABASE={Baza};"));
    EXPECT_THROW((VendorServer{"s", "u", "a};DRIVER={zly.so"}.connectionText({})), Error);
}

TEST(VendorServer, ListsTheEntitiesOfOneProgram)
{
    ScriptedMessages user;
    const auto row = [](const char *column, const QVariant &value) {
        VendorRow made;
        made.insert(column, value);
        return made;
    };
    const auto open = [&](const QString &name) -> VendorDatabase {
        return [=](const QString &) -> QList<VendorRow> {
            if (name.isEmpty()) {
                QList<VendorRow> names;
                for (const char *one : {"A1", "B3", "Ckopia", "Model", "inny", "master", "pusty", "tempdb", "zly"})
                    names << row("name", one);
                return names;
            }
            if (name == "inny")
                throw Error(ErrorKind::TableMissing, "Nieprawidłowa nazwa obiektu");
            if (name == "zly")
                throw Error("Login failed");
            if (name == "pusty")
                return {};
            return {row("pd_TypKsiegowosci", name == "B3" ? 3 : 2)};
        };
    };
    EXPECT_EQ(entitiesOf(VendorProgram::Rachmistrz, open), (QStringList{"A1", "Model"}));
    EXPECT_EQ(user.take(),
              "E Brak podmiotu w bazie pusty programu INSERT\n"
              "E Nieudany odczyt podmiotu w bazie:zly (Login failed)\r\n");
    EXPECT_EQ(entitiesOf(VendorProgram::Rewizor, open), QStringList{"B3"});
    user.take();
}
