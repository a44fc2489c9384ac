#include "base/files.h"
#include "base/folders.h"
#include "core/settings.h"
#include "currencies/currencylist.h"
#include "maintenance/restoring.h"
#include "support/oldfiles.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

const QByteArray day = "06-05-2008 12:00:00";

/// An office whose firm STARA comes from another one's old packs. Both have their contractors in common dictionaries,
/// and their keys mean other people and currencies.
class OldPacksOfAnotherOffice : public testing::Test {
protected:
    OldPacksOfAnotherOffice()
    {
        session().tempFolder = disk.filePath("temp");
        ForceFolders(session().tempFolder);
        session().databaseFolder = database().root();
        programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar");
        storeUncounted(R"(INSERT INTO bin.FIRM("@I",Nazwa,Katalog,"KontrGlobal") VALUES(1,'NASZA','DANE.1',1))");
        storeUncounted(R"(INSERT INTO bin.USERS("@I",Nazwa) VALUES(1,'ADMIN'),(2,'EWA'),(3,'JAN'))");
        storeUncounted(R"(INSERT INTO bin.KONTRAH("@I",Skrot) VALUES(1,'NASZ KLIENT'))");
        storeUncounted(QString(R"(INSERT INTO bin.WALUTY("@I",NAZWA_NUM) VALUES(1,0),(2,%1),(3,%2))")
                           .arg(currencyPlace("HUF"))
                           .arg(currencyPlace("EUR")));
        books.setFirm(1);
        write("Bin", generalData());
        write("Dane3", pack("STARA", {ledger(), positions(), payments(), vat(), contractors()}));
    }

    using Table = std::pair<QByteArray, QByteArray>;
    Table table(const QByteArray &name, const OldFile &contents) const
    {
        const QString file = disk.filePath(name);
        contents.write(file);
        return {name, readFile(file)};
    }
    Table ledger() const
    {
        return table("KSIEGA.DB",
                     {{{"@I", 'I'},
                       {"@F7", 'I'},
                       {"Rodzaj", 'S'},
                       {"Nr dowodu", 'A', 20},
                       {"@IKontrah", 'I'},
                       {"@IWaluta", 'I'},
                       {"Kurs", '$'},
                       {"@PB", '$'}},
                      {{7, 2, 1, "FV 7", 1, 2, 4.0, 400.0}}});
    }
    Table positions() const
    {
        return table("KSIEGPOZ.DB",
                     {{{"@I", '+'}, {"@IKsiega", 'I'}, {"Netto", '$'}, {"Brutto", '$'}}, {{1, 7, 400.0, 400.0}}});
    }
    Table payments() const
    {
        return table("PLATNOSC.DB", {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}}, {{1, 7, 400.0}}});
    }
    Table vat() const { return table("KSIEGVAT.DB", {{{"@I", '+'}}, {}}); }
    Table contractors() const { return table("KONTRAH.DB", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {}}); }
    QByteArray generalData(const QString &firm = "STARA", const QByteArray &started = day) const
    {
        std::vector<Table> tables{
            table("USERS.DB", {{{"@I", 'I'}, {"Nazwa", 'A', 20}}, {{1, "ADMIN"}, {2, "JAN"}}}),
            table("FIRM.DB",
                  {{{"@I", 'I'}, {"Nazwa", 'A', 50}, {"KontrGlobal", 'L'}}, {{1, "ICH", true}, {3, firm, true}}}),
            table("KONTRAH.DB", {{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{1, "ICH KLIENT"}, {2, "NIE JEJ"}}}),
            table("WALUTY.DB", {{{"@I", 'I'}, {"NAZWA_NUM", 'S'}}, {{1, 0}, {2, currencyPlace("EUR")}}})};
        return oldPack("Dane ogólne (2)", tables, started);
    }
    static QByteArray pack(const QString &firm, const std::vector<Table> &tables) { return oldPack(firm, tables, day); }
    void write(const char *name, const QByteArray &bytes) const
    {
        replaceFile(disk.filePath(QString(name) + ".rpk"), bytes);
    }

    /// "" when it was done, else what the user is told.
    std::string restore(int firm)
    {
        try {
            const auto noVolume = [](const QString &) -> QString { throw AbortError(); };
            const ChosenArchive chosen = ChosenArchive::read(disk.filePath("Dane3.rpk"), noVolume);
            chosen.check({{3, "STARA"}}, {});
            Restoring{chosen, {}, {{{3, "STARA"}, firm}}}.run();
            return {};
        } catch (const Error &error) {
            return error.what();
        }
    }
    /// "document contractor currency user amount" of each entry.
    static std::string entries(int firm)
    {
        const QString schema = database().schema(database().root() + "/DANE." + QString::number(firm));
        const QString library =
            database().value(R"(SELECT "KontrGlobal" FROM bin.FIRM WHERE "@I"=?1)", {firm}).toBool() ? "bin" : schema;
        QStringList lines;
        for (const QVariantList &row :
             database().select(QString(R"(SELECT k."Nr dowodu",o.Skrot,w.NAZWA_NUM,u.Nazwa,k."@PBWal" FROM %1.KSIEGA k
                                          LEFT JOIN %2.KONTRAH o ON o."@I"=k."@IKontrah"
                                          LEFT JOIN bin.WALUTY w ON w."@I"=k."@IWaluta"
                                          LEFT JOIN bin.USERS u ON u."@I"=k."@F7")")
                                   .arg(schema, library)))
            lines << QString("%1 %2 %3 %4 %5")
                         .arg(row[0].toString(), row[1].toString(), currencyCode(row[2].toInt()), row[3].toString(),
                              row[4].toString());
        return lines.join('\n').toStdString();
    }

    QTemporaryDir disk;
    OwnSettings settings;
    OpenDatabase books;
    ScriptedMessages user;
};

} // namespace

TEST_F(OldPacksOfAnotherOffice, BringTheirOwnContractorsAndCurrencies)
{
    EXPECT_EQ(restore(Restoring::newFirm), "") << user.take();
    EXPECT_EQ(entries(2), "FV 7 ICH KLIENT EUR JAN 100");
    EXPECT_EQ(database().value("SELECT group_concat(Nazwa) FROM bin.FIRM"), "NASZA,STARA");
    EXPECT_EQ(database().value("SELECT group_concat(Skrot) FROM bin.KONTRAH"), "NASZ KLIENT");
    EXPECT_EQ(programIni().read().value(u"Firma_2", u"CheckKsiega_1_20_3"), "0") << "its VAT has yet to be settled";

    books.setFirm(2);
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Nr dowodu"='FV 8')");
    EXPECT_EQ(restore(2), "") << "into the firm's own place";
    EXPECT_EQ(entries(2), "FV 7 ICH KLIENT EUR JAN 100");
}

/// Without them the firm's documents would name whoever has these numbers here.
TEST_F(OldPacksOfAnotherOffice, AreRefusedWithoutTheirGeneralData)
{
    const struct {
        const char *told;
        QByteArray general;
    } cases[]{{"Obok Dane3.rpk nie ma danych ogólnych (Bin.rpk)", {}},
              {"Obok Dane3.rpk jest uszkodzone archiwum danych ogólnych (Bin.rpk)", "damaged"},
              {"Obok Dane3.rpk są dane jednej firmy zamiast danych ogólnych (Bin.rpk)", pack("STARA", {ledger()})},
              {"Dane ogólne w Bin.rpk nie znają firmy STARA", generalData("INNA")}};
    for (const auto &[told, general] : cases) {
        QFile::remove(disk.filePath("Bin.rpk"));
        if (!general.isEmpty())
            write("Bin", general);
        EXPECT_THAT(restore(Restoring::newFirm), HasSubstr(told));
        EXPECT_EQ(database().value("SELECT group_concat(Nazwa) FROM bin.FIRM"), "NASZA");
    }
    write("Bin", generalData("STARA", "07-05-2008 12:00:00"));
    user.answer(Answer::No);
    restore(Restoring::newFirm);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("jest różna od daty archiwizacji danych firmy"));
}

/// One whose table was lost before it was packed is sound as a file.
TEST_F(OldPacksOfAnotherOffice, NameTheTablesThatTheyLack)
{
    write("Dane3", pack("STARA", {positions(), payments(), vat(), contractors()}));
    user.answer(Answer::No);
    restore(Restoring::newFirm);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("DANE.3/KSIEGA: brak zbioru"));
}
