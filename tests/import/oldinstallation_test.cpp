#include "base/files.h"
#include "core/settings.h"
#include "import/conversion.h"
#include "import/oldpack.h"
#include "oldfiles.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

/// An installation of the time when each table was a file, with the firm STARA, converted into an empty database.
class OldInstallation : public testing::Test {
protected:
    OldInstallation()
    {
        ProgIniWriteString(u"Ogólne", u"Nazwa programu", "Lidvar");
        ProgIniWriteString(u"Ogólne", u"Wersja", "3.08");
        for (const char *name : {"/BIN", "/DANE.1"})
            QDir().mkpath(old + name);
        replaceFile(old + "/BIN/program.ini", "[Og\xF3lne]\r\nNazwa programu=Lidvar\r\nWersja=2.05\r\n");
        OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 20}, {"Haslo", 'A', 20}}, {{1, "ADMIN", "#$%"}}}.write(old
                                                                                                    + "/BIN/Users.db");
        OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}, {"EnableVat", 'L'}},
                {{1, "STARA", "C:\\HV\\DANE.1", true}}}
            .write(old + "/BIN/FIRM.DB");
    }

    void write(const QString &table, const OldFile &file) const { file.write(old + "/DANE.1/" + table + ".DB"); }
    std::string convert()
    {
        try {
            Conversion conversion{ConverterParameters::ofSession("WINDOWS"), old};
            conversion.run();
            return user.take().toStdString();
        } catch (const Error &error) {
            return error.what();
        }
    }
    /// "a:b c:d", of the converted firm as %1.
    std::string rows(QString sql) const
    {
        QStringList lines;
        for (const QVariantList &row :
             database().select(sql.replace("%1", database().schema(present.folder() + "/DANE.1")))) {
            QStringList values;
            for (const QVariant &value : row)
                values << value.toString();
            lines << values.join(':');
        }
        return lines.join(' ').toStdString();
    }

    QTemporaryDir disk;
    const QString old = disk.filePath("HV");
    OwnSettings settings;
    OpenDatabase present;
    ScriptedMessages user;
};

} // namespace

TEST_F(OldInstallation, ComesOverWithItsRules)
{
    write("KONTRAH",
          {{{"@I", 'I'}, {"Skrot", 'A', 20}, {"Nip", 'A', 20}, {"BankKonto", 'A', 60}},
           {{7, "Żółw", "PL 526-10-40-828", "10-2030 x"}}});
    write("KSIEGA",
          {{{"@I", 'I'}, {"Rodzaj", 'S'}, {"Data wpisu", 'D'}, {"@IKontrah", 'I'}},
           {{3, 1, QDate(2008, 5, 6), 7}, {4, 14, QDate(2008, 5, 7), 7}, {5, 9, QDate(2008, 5, 7), 0}}});
    write("PLATNOSC",
          {{{"@I", '+'}, {"@IDoc", 'I'}, {"ToPay", '$'}, {"Paid", '$'}, {"Data", 'D'}},
           {{1, 3, 100.0, 40.0, QDate(2008, 5, 8)}, {2, 4, -150.0, -50.0, {}}}});
    EXPECT_EQ(convert(), "");
    EXPECT_EQ(rows(R"(SELECT "@I","Skrot","NIP1","BankKonto1","@UC" FROM %1.KONTRAH)"), "7:Żółw:5261040828:102030:2");
    EXPECT_EQ(rows(R"(SELECT "@I","Typ","Kurs","NBP" FROM %1.KSIEGA)"), "3:0:1:1 4:1:1:1 5:2:1:1");
    EXPECT_EQ(rows(R"(SELECT "Rodzaj","ToPay","Paid","@Paid" FROM %1.PLATNOSC)"), "0:100:40:40 1:150:50:50");
    EXPECT_EQ(rows(R"(SELECT "Nazwa","Katalog","Vat7","KasaWlaczona" FROM bin.FIRM)"), "STARA:DANE.1:1:1");
    EXPECT_EQ(rows(R"(SELECT "Nazwa",coalesce("Haslo",''),"@PassChange" FROM bin.USERS)"), "ADMIN::1");
}

TEST_F(OldInstallation, ThatIsDamagedChangesNothing)
{
    write("KSIEGA", {{{"@I", 'I'}}, {{1}}});
    QFile(old + "/DANE.1/KSIEGA.DB").resize(2048 + 3);
    EXPECT_THAT(convert(), HasSubstr("Uszkodzony zbiór"));
    EXPECT_FALSE(pathExists(present.folder() + "/KONWERSJA.robocza"));
}

TEST(OldPacks, AreReadByTheirHeader)
{
    const QTemporaryDir folder;
    const auto line = [](const char *label, const QByteArray &value) {
        return QByteArray(label).rightJustified(11) + ": " + value.leftJustified(50, '\0') + "\r\n";
    };
    const QByteArray header = line("Program", "LIDVAR").replace(0, 1, "\xFF") + line("Wersja", "2.05 (1)")
        + line("Firma", "Dane og\xF3lne (1)") + line("Uzytkownik", "JAN") + line("Start", "06-05-2008 12:00:00")
        + line("Koniec", "") + line("Opis", "przed") + line("+", " zmian\xB9") + line("Rozmiar", "9")
        + QByteArray(39, '-').leftJustified(62, '\0') + "\r\n";
    const auto entry = [](const QByteArray &name, const QByteArray &size, const QByteArray &block) {
        return char(name.size()) + name.leftJustified(12, 'x') + size + block;
    };
    const QString file = folder.filePath("Bin.rpk");
    const QByteArray sound = entry("A.DB", {"\x06\0\0\0", 4}, {"\x06\0\x06\0z\x98w\0\x04y", 10});
    replaceFile(file, header + sound + "checksum");
    OldPack pack(file);
    EXPECT_EQ(pack.version + '|' + pack.user + '|' + pack.description, "2.05 (1)|JAN|przed zmianą");
    EXPECT_TRUE(pack.isGeneral());
    pack.unpackInto(folder.filePath("a"));
    EXPECT_EQ(readFile(folder.filePath("a/A.DB")), "zwwwwy");

    for (const QByteArray &bad : {sound.chopped(3), entry("../A.DB", {"\x01\0\0\0", 4}, {"\1\0\1\0z", 5}),
                                  entry("A.DB", {"\x02\0\0\0", 4}, {"\6\0\6\0zzzzzz", 10}),
                                  entry("A.DB", {"\x02\0\0\0", 4}, {"\0\0\0\0", 4})}) {
        replaceFile(file, header + bad + QByteArray(20, '\0'));
        EXPECT_THROW(OldPack(file).unpackInto(folder.filePath("b")), Error);
    }
    replaceFile(file, "anything else");
    EXPECT_THROW(OldPack{file}, Error);
}
