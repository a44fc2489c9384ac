// Puts owners, firms and contractors of a file into a database, and back into a file.

#include "base/files.h"
#include "data/prefilled.h"
#include "engine/catalogue.h"
#include "import/bufferfile/bufferexport.h"
#include "import/bufferfile/bufferimport.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include <QFileInfo>
#include <gmock/gmock.h>

namespace {

/// A record with some of its fields, from 1.
QByteArray record(int count, const QMap<int, QString> &fields)
{
    QString line;
    for (int number = 1; number <= count; ++number)
        line += bufferField(fields.value(number));
    return line.toUtf8() + '\n';
}

QByteArray owner(QMap<int, QString> fields = {})
{
    return record(81, fields.isEmpty() ? QMap<int, QString>{{1, "Nowak"}, {2, "Ewa"}, {6, "5210001103"}} : fields);
}
QByteArray firm(const QString &name, QMap<int, QString> fields = {})
{
    fields.insert({{1, name}, {3, "634-000-21-07"}, {4, "123456781"}});
    return "*F\n" + record(96, fields);
}
QByteArray contractor(const QString &name, const QString &nip, QMap<int, QString> fields = {})
{
    fields.insert({{1, name}, {2, nip}});
    return record(44, fields);
}

BufferFile parse(const QByteArray &text)
{
    return BufferFile::parse(encodeWin1250(QString::fromUtf8(text)), CodePage::Win1250);
}

/// A database with the firm "Stara" at work, its contractor and its owner.
class BufferFiles : public testing::Test {
protected:
    BufferFiles()
    {
        fillDictionaries();
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","NIP","Regon","Katalog","RodzajPodatnika","Ksiegowosc")
                           VALUES(1,'Stara','6340002107','123456781','DANE.1',0,0))");
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(next_key('bin','WALUTY'),0))");
        database().exec(R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię") VALUES(7,'Dawny','Jan'))");
        database().exec(
            R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Nip","Nip1") VALUES(5,'Nowak','7790003107','7790003107'))");
    }

    BufferImport::Added take(const QByteArray &text, BufferImport order = {})
    {
        const BufferImport::Added added = order.run(parse(text));
        openFirm(database().root() + "/DANE.1");
        return added;
    }
    BufferImport::Added replace(const QByteArray &text) { return take(text, {.replaceAll = true}); }
    QString refusal(const QByteArray &text, BufferImport order = {})
    {
        try {
            take(text, order);
        } catch (const Error &error) {
            openFirm(database().root() + "/DANE.1");
            return error.message;
        }
        return {};
    }
    /// What a SELECT answers, rows apart by "; ".
    static QString rows(const QString &sql)
    {
        QStringList rows;
        for (const QVariantList &row : database().select(sql)) {
            QStringList values;
            for (const QVariant &value : row)
                values << value.toString();
            rows << values.join(' ');
        }
        return rows.join("; ");
    }
    QString contractorsOf(int firm)
    {
        return rows("SELECT \"Skrot\" FROM " + database().schema(database().root() + "/DANE." + QString::number(firm))
                    + ".\"KONTRAH\" ORDER BY \"@I\"");
    }
    QString exported(BufferExport order = {})
    {
        const QString file = db.folder() + "/plik.buf";
        order.run(file);
        return decodeWin1250(readFile(file));
    }

    OpenDatabase db;
    ScriptedMessages user;
};

} // namespace

TEST_F(BufferFiles, PutTheirFieldsIntoTheColumns)
{
    struct Case {
        char kind;
        int field;
        QString text;
        QString column;
        QString stored;
    };
    const QString office = R"((SELECT "Nazwa" FROM bin."URZSKARB" WHERE "@I"="@IUrządSkarbowy"))";
    const QString country = R"((SELECT "Nazwa" FROM bin."KRAJ" WHERE "@I"="Z @IKraj"))";
    const QList<Case> cases{
        {'W', 5, "02-03-1970", "Data urodzenia", "1970-03-02"},
        {'W', 16, "łódzkie", "Województwo", "4"},
        {'W', 16, "<błędna wartość>", "Województwo", ""},
        {'W', 18, "3A", "Nr domu_7", "3A"},
        {'W', 25, "US BOLESŁAWIEC", office, "Bolesławiec"},
        {'W', 34, "2.9", "Ilosc_skladek", "2"},
        {'W', 34, "", "Ilosc_skladek", "1"},
        {'W', 36, "1234.5", "Podstawa E-R", "1234.5"},
        {'W', 40, "mężczyzna", "Plec", "1"},
        {'W', 40, "1", "Plec", ""},
        {'W', 48, "Polska", country, "Polska"},
        {'W', 61, "x", "@ZOps", "0"},
        {'W', 76, "", "Ilosc_skladek_zdrow", "1"},
        {'W', 81, "18-11-2007", "DataStartZus", "2007-11-18"},
        {'F', 2, "a@$%b", "NazwaPelna", "a\r\nb"},
        {'F', 5, "tak", "EnableVat", "0"},
        {'F', 9, "spółka cywilna", "RodzajPodatnika", "1"},
        {'F', 9, "osoba prawna", "RodzajPodatnika", "2"},
        {'F', 41, "", "Pierwszy wpis", "1"},
        {'F', 46, "true", "RzisType", "1"},
        {'F', 54, "fundacje (kod 48)", "SzFormaPrawna", "25"},
        {'F', 78, "Tak", "MetodaKasowaNew", "1"},
        {'F', 82, "22", "CZ", "6"},
        {'F', 82, "", "CZ", "1"}, // as a new firm has it
        {'F', 96, "Tak", "@STWYPSkipGaps", "1"},
    };
    QByteArray owners = "*W\n", firms;
    for (int i = 0; i < cases.size(); ++i) {
        const auto &[kind, field, text, column, stored] = cases[i];
        if (kind == 'W')
            owners += owner({{1, QString::number(i)}, {field, text}});
        else
            firms += firm(QString::number(i), {{field, text}});
    }
    replace(owners + firms);
    for (int i = 0; i < cases.size(); ++i) {
        const auto &[kind, field, text, column, stored] = cases[i];
        EXPECT_EQ(rows(QString("SELECT %1 FROM bin.%2='%3'")
                           .arg(column.startsWith('(') ? column : quotedName(column),
                                kind == 'W' ? "\"OWNERS\" WHERE \"Nazwisko\"" : "\"FIRM\" WHERE \"Nazwa\"")
                           .arg(i)),
                  stored)
            << kind << field << ' ' << text;
    }
}

TEST_F(BufferFiles, BringContractorsWithWhatTheyName)
{
    const auto added = replace(firm("Ja") + "*K\n"
                               + contractor("Żak", "779-000-31-07",
                                            {{3, "true"},
                                             {6, "Żak@$%85-001 Bydgoszcz"},
                                             {7, "Polska"},
                                             {11, "14"},
                                             {12, "Weksel "},
                                             {13, "stali"},
                                             {14, "Zakup śrub"},
                                             {15, "10 - towary handl."},
                                             {16, "8"},
                                             {28, "STD"},
                                             {25, "12 3456"},
                                             {43, "4"}})
                               + contractor("Muller", "136-695-976",
                                            {{7, "Niemcy"}, {12, "Weksel"}, {14, "ZAKUP ŚRUB"}, {28, "XYZ"}, {44, "4"}})
                               + contractor("Huber", "U12345678", {{7, "AT"}, {15, "10 - towary handl."}, {16, "8"}}));
    EXPECT_EQ(added.contractors, 3);
    EXPECT_EQ((QList{added.forms, added.groups, added.events, added.currencies}), (QList{1, 1, 1, 1}));
    EXPECT_EQ(rows(R"(SELECT "Skrot","Nip","Nip1","Dostawca","Kraj","Wojewodztwo","Termin" FROM firm."KONTRAH")"),
              "Żak 779-000-31-07 7790003107 1 0 1 14; Muller DE 136695976 DE136695976 0 17  ; "
              "Huber AT U12345678 ATU12345678 0 1  ");
    EXPECT_EQ(rows(R"(SELECT f."Forma",z."Zdarzenie",k."@IKolumna",k."Vat%",w."NAZWA_NUM",k."Kiedy vat"
                      FROM firm."KONTRAH" k LEFT JOIN bin."FORMA" f ON f."@I"=k."@IForma"
                      LEFT JOIN firm."ZDARZEN" z ON z."@I"=k."@IZdarzenie"
                      LEFT JOIN bin."WALUTY" w ON w."@I"=k."@IWaluta" ORDER BY k."@I")"),
              "Weksel Zakup śrub 9 9 118 ; Weksel Zakup śrub   0 4;      ");
    EXPECT_EQ(rows(R"(SELECT "@UC" FROM firm."ZDARZEN")"), "2");
    EXPECT_EQ(rows(R"(SELECT "@IKontr","Dane" FROM firm."KONTRADR" WHERE "@IKontr"=1)"), "1 Żak\r\n85-001 Bydgoszcz");
    EXPECT_EQ(rows(R"(SELECT "@IKontr","BankKonto1","Domyslny" FROM firm."KONTAB")"), "1 123456 1");
}

TEST_F(BufferFiles, AddNothingTwice)
{
    const QByteArray file = "*W\n" + owner() + owner({{2, "Jan"}}) + firm("Ja") + "*K\n" + contractor("Żak", "")
        + contractor("Muller", "136-695-976", {{7, "Niemcy"}}) + "*U\nNowak;Ewa;5210001103;;\n"
        + "P;Ja;634-000-21-07;123456781;01-01-2020;31-12-2022;60;\nP;Ja;634-000-21-07;123456781;01-01-2023;;33.3333;\n"
          ";Jan;\nP;Ja;634-000-21-07;123456781;01-01-2020;;40;\nNikt;\nP;Ja;634-000-21-07;123456781;01-01-2020;;1;\n";
    EXPECT_EQ(take(file).firm, 2);
    const QString once = exported();
    EXPECT_EQ(rows(R"(SELECT "@I","Nazwisko" FROM bin."OWNERS" ORDER BY "@I")"), "7 Dawny; 8 Nowak; 9 Nazwisko");
    EXPECT_EQ(rows(R"(SELECT p."@IOwner",p."@IFirma",u."Od",u."Do",u."Udzial" FROM bin."UDZIAL" u
                      JOIN bin."PRZYCH" p ON p."@I"=u."@IPrzych" ORDER BY u."@I")"),
              "8 2 2020-01-01 2022-12-31 60; 8 2 2023-01-01  33.3333; 9 2 2020-01-01  40");
    EXPECT_EQ(contractorsOf(1), "Nowak");
    const auto again = take(file);
    EXPECT_EQ(again.firm, 0);
    EXPECT_EQ(again.contractors, 0);
    EXPECT_EQ(exported(), once);
}

TEST_F(BufferFiles, ReadBackAsTheyWereWritten)
{
    replace("*W\n"
            + owner({{1, "Żak"},
                     {2, "Ewa"},
                     {10, "Prezydent \"Nowy\"; Łódź"},
                     {11, "Polska"},
                     {18, "3A"},
                     {34, "2"},
                     {37, "12.3456"},
                     {48, "Niemcy"},
                     {81, "01-11-2007"}})
            + firm("Ja", {{2, "Ja@$%\"i inni\""}, {9, "osoba fizyczna"}, {10, "najem lub dzierżawa"}, {76, "Tak"}})
            + "R;Złotowy;12 1020;;Tak;\n*K\n"
            + contractor("Żak", "7790003107", {{6, "a@$%b"}, {7, "Włochy"}, {14, "Czynsz"}, {16, "23"}, {28, "EUR"}})
            + firm("Druga", {{10, "księga przychodów i rozchodów"}}) + "*K\n" + contractor("Inny", "1")
            + "*U\nŻak;Ewa;;;\nP;Ja;634-000-21-07;123456781;01-01-2020;;50;\n");
    const QString first = exported();
    EXPECT_TRUE(first.startsWith("v3.08\r\n*W\r\nŻak;Ewa;"));
    EXPECT_EQ(first.count("*K\r\nŻak;7790003107;"), 1); // one library for those who share it
    EXPECT_EQ(first.count("*K\r\nInny;1;"), 1);
    replace(first.toUtf8().replace("\r\n", "\n"));
    EXPECT_EQ(exported(), first);

    session().setFirm({2, "Druga", database().root() + "/DANE.2"});
    const QString second = exported({.onlyCurrentFirm = true});
    EXPECT_TRUE(second.startsWith("v3.08\r\n*F\r\nDruga;"));
    EXPECT_TRUE(second.contains("*K\r\nInny;1;"));
    EXPECT_FALSE(second.contains("*U"));
}

TEST_F(BufferFiles, ReplaceEverythingOrNothing)
{
    const QString kept = db.folder() + "/DANE.1/notatki.txt";
    replaceFile(kept, "ważne");
    const QString before = exported();
    const BufferImport all{.replaceAll = true};
    EXPECT_EQ(refusal("*W\n" + owner(), all),
              "W pliku nie ma danych żadnej firmy, więc istniejące dane nie zostaną skasowane.");
    EXPECT_EQ(refusal("*W\n" + owner() + firm("Ja") + firm("Ty", {{8, "31-02-2020"}}), all),
              "Źle wprowadzona data: '31-02-2020' (linia 6)");
    EXPECT_EQ(refusal(firm("Ja") + "*K\n" + contractor("Żak", "1", {{11, "czternaście"}}), all).right(10),
              " (linia 4)");
    BufferImport broken = all;
    broken.onRecord = [](int line) { line > 4 ? throw AbortError() : void(); };
    EXPECT_EQ(refusal(firm("Ja") + "*K\n" + contractor("Żak", "1") + contractor("Ćma", "2"), broken),
              "Operation aborted");
    EXPECT_EQ(exported(), before);
    EXPECT_EQ(readFile(kept), "ważne");

    replace("*W\n" + owner() + firm("Ja", {{10, "pełna księgowość (FK)"}}) + firm("Ty"));
    EXPECT_EQ(user.take(), "W Firma Ja jest firmą z pełną księgowością. Dane tej firmy zostaną pominięte");
    EXPECT_EQ(rows(R"(SELECT "@I","Nazwa","Katalog" FROM bin."FIRM")"), "2 Ty DANE.2");
    EXPECT_EQ(rows(R"(SELECT "@I" FROM bin."OWNERS")"), "8");
    EXPECT_FALSE(QFileInfo::exists(kept));
}

TEST_F(BufferFiles, GiveTheCurrentFirmItsContractors)
{
    const BufferImport current{.onlyCurrentFirm = true, .owners = false};
    const QByteArray others = firm("Inna") + "*K\n" + contractor("Obcy", "1");
    EXPECT_EQ(take(others + firm("Stara") + "*K\n" + contractor("Żak", "2"), current).contractors, 1);
    EXPECT_EQ(contractorsOf(1), "Nowak; Żak");

    user.answer(Answer::No);
    EXPECT_EQ(refusal(others, current), "Operation aborted");
    EXPECT_EQ(user.take(),
              "? W pliku znajdują się dane firmy Inna, czy chcesz dopisać je do aktualnej firmy, tzn. Stara?");
    user.answer(Answer::Yes);
    take("*K\n" + contractor("Obcy", "1"), current);
    EXPECT_EQ(contractorsOf(1), "Nowak; Żak; Obcy");
    EXPECT_EQ(rows(R"(SELECT count(*) FROM bin."FIRM")"), "1");
}

TEST_F(BufferFiles, FindContractorsAsTheFirmIdentifiesThem)
{
    const QByteArray file = firm("Stara") + "*K\n" + contractor("Nowak", "1") + contractor("Nowy", "7790003107")
        + contractor("Nowak", "7790003107") + contractor("", "3");
    for (const auto &[identify, found] : std::initializer_list<std::pair<int, const char *>>{
             {0, "Nowak; Nowak_1"}, {1, "Nowak; Nowak_1; Nowy"}, {3, "Nowak; Nowy"}, {4, "Nowak"}}) {
        storeUncounted(R"(DELETE FROM firm."KONTRAH" WHERE "@I">5)");
        database().exec(R"(UPDATE bin."FIRM" SET "ImportIdent"=?1)", {identify});
        take(file, {.onlyCurrentFirm = true, .owners = false});
        EXPECT_EQ(contractorsOf(1), found) << identify;
    }
    EXPECT_TRUE(user.take().contains("Nowak - Nowak_1"));

    // Branches of one taxpayer are two contractors, and nobody comes again under a further name.
    const QByteArray branches = firm("Stara") + "*K\n" + contractor("Nowak", "5") + contractor("Oddział A", "6")
        + contractor("Oddział B", "6") + contractor("Oddział B", "6");
    for (const int identify : {0, 1, 3}) {
        storeUncounted(R"(DELETE FROM firm."KONTRAH" WHERE "@I">5)");
        database().exec(R"(UPDATE bin."FIRM" SET "ImportIdent"=?1)", {identify});
        for (int time = 0; time < 2; ++time)
            take(branches, {.onlyCurrentFirm = true, .owners = false});
        EXPECT_EQ(contractorsOf(1),
                  identify == 3 ? "Nowak; Oddział A; Oddział B" : "Nowak; Nowak_1; Oddział A; Oddział B")
            << identify;
    }
    user.take();
}
