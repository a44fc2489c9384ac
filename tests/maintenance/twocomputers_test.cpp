// A firm's books go to and fro between two computers, and each side works on whatever it has. Whoever takes the other's
// books hears what he loses, and gets them whole.

#include "assets/srdm.h"
#include "base/clock.h"
#include "base/files.h"
#include "cash/booking.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/settings.h"
#include "engine/catalogue.h"
#include "engine/files/repair.h"
#include "maintenance/archiving.h"
#include "maintenance/restoring.h"
#include "maintenance/standingarchive.h"
#include "support/agreeing_user.h"
#include "support/bookkeeper.h"
#include "support/booksfixture.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "transfers/przdm.h"
#include "vat/vatdeclarations.h"
#include <QRegularExpression>
#include <QScopeGuard>

namespace {

constexpr int year = 2014;

using Rows = QMap<QString, QMap<int, QString>>; ///< of tables, by their keys

/// What restoring calls the rows that it names before they are replaced.
const std::array<std::pair<const char *, const char *>, 3> called{
    {{"KSIEGA", "dokument"}, {"KP", "pozycja raportu"}, {"NPRZELEW", "przelew"}}};

/// Gives his documents short numbers, which come twice.
struct Typist : Bookkeeper {
    using Bookkeeper::Bookkeeper;
    void storing(QzTable &entries) override
    {
        if (entries.isEditing() && entries["Nr dowodu"].isNull())
            entries["Nr dowodu"] = "1/" + entries["Data wpisu"].asDate().toString("MM"); // as others number theirs
    }
};

/// Agrees to everything but, now and then, to lose his own work.
struct WhoRestores : AgreeingUser {
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        if (!restores)
            return Answer::Yes;
        asked += question;
        return agrees ? Answer::Yes : Answer::No;
    }
    void warning(const QString &text, const QString &) override { told += text; }
    bool restores = false, agrees = true;
    QString asked, told;
};

struct TwoComputers : testing::TestWithParam<int> {
    TwoComputers()
    {
        session().tempFolder = disk.filePath("temp");
        ForceFolders(session().tempFolder);
        wait();
        for (const QString &root : roots)
            makeDatabase(root);
        sitAt(0);
        programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar");
        makeBookkeepersFirm();
        database().exec(R"(INSERT INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
        database().exec(R"(UPDATE firm."KONTRAH" SET "@F7DataCzas"=?1)", {now});
        database().exec(R"(INSERT INTO bin."RKST"("@I","@I_GRUPY","@I_PODGRUPY","@RODZAJ","Rodzaj","Stawka%")
                           VALUES(741,7,4,1,'Samochody osobowe',20))");
        storeUncounted(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","Domyślny","@IWaluta")
                          VALUES(9,1,'BANK','35777788882223000000111122',1,1))");
        dataModule<TdtmPlatnosc>().tblForma.EnsureOpen();
        storeUncounted(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","@IWaluta","Uklad","Pierwszy","Wroku",
                           "Wmiesiacu","UkladKP","PierwszyKP","WrokuKP","WmiesiacuKP")
                           VALUES(1,'KASA',7,1,'RK/#',1,2014,1,'KP #',1,2014,1))");
        auto &reports = dataModule<TdtmKasa>().tblKasa;
        reports.EnsureOpen();
        reports.append();
        reports["@IKasa"] = 1;
        reports["Od"] = QDate(year, 3, 1).startOfDay();
        reports["Do"] = QDateTime(QDate(year, 3, 31), QTime(23, 59));
        reports.post();
        DataModules::closeAllTables();
        Archiving{file, {{}, firm}}.run();
        common = kept();
        sitAt(1);
        take({{{}, 0}, {firm, 1}});
    }
    ~TwoComputers() override { Clock::set({}); }

    int below(int end) { return end < 2 ? 0 : int(random() % unsigned(end)); }
    void wait() { Clock::set(now = now.addSecs(60 * (1 + below(90)))); }

    void sitAt(int computer)
    {
        closeDatabase();
        openDatabase(roots[computer]);
        database().setDurable(false);
        session().databaseFolder = roots[computer];
        work();
    }
    static void work()
    {
        const QString folder = database().root() + "/DANE.1";
        openFirm(folder);
        session().setFirm({1, "FIRMA", folder});
        workInMarch();
    }

    // --- What a user does there
    void change()
    {
        static constexpr std::array kinds{"document", "contractor", "asset",       "equipment",
                                          "cash",     "transfer",   "declaration", "document"};
        const int kind = below(kinds.size());
        did += QString(" ") + kinds[kind];
        try {
            changeOne(kind);
        } catch (const Error &refused) {
            did += " (" + refused.message.section('\r', 0, 0) + ')';
        }
        DataModules::forEachTable([](QzTable &table) {
            if (table.isEditing())
                table.cancel();
        });
    }
    void changeOne(int kind)
    {
        auto &assets = dataModule<TSrDM>();
        switch (kind) {
        case 1:
            return changeRow(dataModule<TKDM>().KontrT, "Skrot");
        case 2:
            for (QzTable *table : assets.tables())
                table->EnsureOpen();
            if (below(3) == 0 && !assets.tblST.isEmpty())
                return assets.writeOffMonth(assets.tblST, {year, 2 + below(5)}, WriteOffDocuments::Joint);
            return changeRow(assets.tblST, "Nazwa", {{"@I_KST", 741}, {"Wartosc poczatkowa", 12000}});
        case 3:
            return changeRow(assets.tblWYP, "Nazwa", {{"Wartosc przyjecia", 900}});
        case 4: {
            const int report = database().value(R"(SELECT min("@I") FROM firm."KASA")").toInt();
            bookCashItems({{.report = report, .contractor = 7, .payments = {{.amount = 10 + below(90)}}}});
            return;
        }
        case 5:
            return changeRow(dataModule<TPrzDM>().NPrzelewT, "Nazwa odbiorcy 1", {{"Kwota", 10 + below(90)}});
        case 6: {
            auto &vat = dataModule<VatDeclarations>();
            vat.tblVat7.EnsureOpen();
            vat.openVat7Year(year);
            vat.tblVat7.setRecNo(1 + below(vat.tblVat7.recordCount()));
            vat.tblVat7.edit();
            vat.tblVat7["Closed"] = !vat.tblVat7["Closed"].asBoolean();
            return vat.tblVat7.post();
        }
        default:
            return Typist(random()).work();
        }
    }
    /// A new one, or one that is there is called otherwise or deleted.
    void changeRow(QzTable &table, const char *name, std::initializer_list<std::pair<const char *, QVariant>> more = {})
    {
        table.EnsureOpen();
        table.BeforePostConfirmation = table.BeforeDeleteConfirmation = false;
        table.refresh();
        const bool isNew = table.isEmpty() || below(2) == 0;
        if (!isNew) {
            table.setRecNo(1 + below(table.recordCount()));
            if (below(3) == 0)
                return table.remove();
        }
        isNew ? table.append() : table.edit();
        table[name] = QString("NAZWA %1").arg(below(9));
        if (isNew)
            for (const auto &[field, value] : more)
                table[field].setValue(value);
        table.post();
    }

    // --- What is there
    /// What users would miss: neither marks nor what the program reckons when a window opens.
    static Rows kept()
    {
        static const QStringList passing{"@P", "@PS", "@UC", "@F6", "@F7", "@F6DataCzas", "@F7DataCzas", "@InUse"};
        Rows all;
        for (const QString &name : tablesOfFolder("DANE.1")) {
            if (name.startsWith("ARCH"))
                continue;
            const TableDef &table = *Catalogue::instance().find(name);
            QStringList columns{table.key.isEmpty() ? "0" : quotedName(table.key)};
            for (const ColumnDef &column : table.columns)
                if (!passing.contains(column.name) && column.name != table.key && column.name != "Lp")
                    columns << quotedName(column.name);
            for (const QVariantList &row :
                 database().select("SELECT " + columns.join(',') + " FROM firm." + quotedName(name)
                                   + (name.startsWith("VAT") && columns.contains(R"("Closed")")
                                          ? R"( WHERE "Closed"=1 OR "@F6DataCzas" IS NOT NULL)"
                                          : ""))) {
                QStringList values;
                for (const QVariant &value : row.mid(1))
                    values << value.toString();
                all[name][row[0].toInt()] += values.join('|');
            }
        }
        return all;
    }
    static std::string difference(const Rows &one, const Rows &other)
    {
        for (const QString &name : one.keys() + other.keys())
            for (const int key : one[name].keys() + other[name].keys())
                if (one[name].value(key) != other[name].value(key))
                    return (name + ": " + one[name].value(key) + "\n not " + other[name].value(key)).toStdString();
        return {};
    }
    /// Whether all that was typed here since both had the same was named.
    void expectNamed(const Rows &here) const
    {
        for (const auto &[table, name] : called) {
            const QList<int> known = common[table].keys();
            const auto typed = std::ranges::count_if(here[table].keys(), [&](int key) { return !known.contains(key); });
            EXPECT_GE(user.asked.count(QString("- FIRMA: %1 ").arg(name)), typed)
                << name << '\n'
                << user.asked.toStdString() << did.toStdString();
        }
    }

    void take(const QList<Restoring::Choice> &choices)
    {
        DataModules::closeAllTables();
        const auto noVolume = [](const QString &) -> QString { throw AbortError(); };
        user.asked.clear();
        user.restores = true;
        const auto done = qScopeGuard([this] { user.restores = false; });
        Restoring{ChosenArchive::read(file, noVolume), {}, choices}.run();
        work();
    }

    std::mt19937 random{unsigned(GetParam())};
    QDateTime now{QDate(2024, 5, 10), QTime(8, 0)};
    QTemporaryDir disk;
    const QString file = disk.filePath("ksiegi.spx");
    const std::array<QString, 2> roots{disk.filePath("tu"), disk.filePath("tam")};
    const ArchiveInfo::Part firm{1, "FIRMA"};
    OwnSettings settings;
    OpenDatabase first; // what a test needs of the program; its books stay empty
    WhoRestores user;
    Rows common; ///< what both had last
    QString did;
};

} // namespace

TEST_P(TwoComputers, LoseNothingWithoutAWord)
{
    int at = 1;
    for (int exchange = 0; exchange < 8; ++exchange) {
        for (int changes = below(4); changes > 0; --changes) {
            wait();
            change();
        }
        if (below(2)) { // on both sides
            sitAt(at = 1 - at);
            did += " | there:";
            for (int changes = below(4); changes > 0; --changes) {
                wait();
                change();
            }
        }
        DataModules::closeAllTables();
        const Rows sent = kept();
        Archiving{file, {firm}}.run();
        wait();
        sitAt(at = 1 - at);
        const Rows before = kept();
        user.agrees = below(3) != 0;
        try {
            take({{firm, 1}});
            EXPECT_EQ(difference(kept(), sent), "") << did.toStdString();
            expectNamed(before);
            common = sent;
        } catch (const AbortError &) {
            EXPECT_FALSE(user.agrees);
            work();
            EXPECT_EQ(difference(kept(), before), "") << did.toStdString();
        }
        EXPECT_EQ(disagreements(), QStringList()) << did.toStdString();
        if (HasFailure())
            return;
        did += "\n";
    }
}

using OneExchange = TwoComputers;

/// A stick with the archive made at home is used in the office, too.
TEST_P(OneExchange, OverwritesNothingUnasked)
{
    const QString older = disk.filePath("ksiegi[2024-05-01].spx"), newest = disk.filePath("ksiegi[2024-05-02].spx");
    const auto archive = [this](const QString &name) {
        DataModules::closeAllTables();
        Archiving{name, {firm}}.run();
    };
    EXPECT_FALSE(StandingArchive::read(file).isOfOthers) << "it came here";
    archive(older);
    EXPECT_FALSE(StandingArchive::read(older).isOfOthers) << "it was made here";
    sitAt(0);
    archive(newest);
    EXPECT_TRUE(StandingArchive::read(older).isOfOthers);
    EXPECT_EQ(StandingArchive::read(older).contents, "z " + now.toString("dd-MM-yyyy HH:mm:ss") + ": FIRMA");
    QFile::remove(file);
    QFile::copy(older, file);
    take({{firm, 1}});
    EXPECT_FALSE(StandingArchive::read(older).isOfOthers);
    EXPECT_TRUE(StandingArchive::read(newest).isOfOthers) << "older books took the place of these";
}

/// Its VAT periods, for one. Documents that were typed under others are named.
TEST_P(OneExchange, KeepsTheCardThatIsHere)
{
    const auto payVat = [](const char *from, bool pays) {
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat")
                           VALUES(next_key('bin','VATTYPE'),1,?1,?2))",
                        {QDate::fromString(from, Qt::ISODate), pays});
    };
    sitAt(0);
    payVat("2014-03-01", true);
    sitAt(1);
    payVat("2014-01-01", false);
    database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Rodzaj","Data wpisu") VALUES(99,?1,'2014-03-05'))",
                    {int(EntryKind::Sale)});
    DataModules::closeAllTables();
    Archiving{file, {firm}}.run();
    sitAt(0);
    take({{firm, 1}});
    EXPECT_EQ(user.asked, "");
    EXPECT_EQ(database().value(R"(SELECT max("Od") FROM bin."VATTYPE")"), "2014-03-01");
    EXPECT_TRUE(user.told.contains("ma tutaj inne okresy VAT niż tam, gdzie wpisano jej dokumenty (1, od 05-03-2014 "
                                   "do 05-03-2014)"))
        << user.told;
}

INSTANTIATE_TEST_SUITE_P(One, OneExchange, testing::Values(1));
INSTANTIATE_TEST_SUITE_P(Any, TwoComputers, testing::Range(1, 9));
