#include "maintenance/firmcard.h"

#include "base/files.h"
#include "base/folders.h"
#include "core/opendatabase.h"
#include "core/sharedfiles.h"
#include "engine/catalogue.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "engine/files/foreignfolder.h"
#include "firms/libraries.h"

const QString firmCardFile = "karta.db";
const QString firmSettingsFile = "karta.ini";
const QString sentForFirm = R"("TYP" IN (7,8))";

const QList<CardTable> &cardTables()
{
    using enum CardTable::Goes;
    static const QString ofFirm = R"("@IFirma"=%1)";
    static const QString ofShares = R"( FROM %2."PRZYCH" WHERE "@IFirma"=%1))";
    static const QString ofOwner = R"("@IOwner" IN (SELECT "@IOwner")" + ofShares;
    static const QString sent = "CASE WHEN " + sentForFirm + R"( THEN "@IOwner"=%1 ELSE )" + ofOwner + " END";
    static const QString ofContractor = R"("@IKontr" IN (SELECT "@I" FROM main."KONTRAH"))";
    static const QList<CardTable> tables{
        {"OWNERS", WithOwner, R"("@I" IN (SELECT "@IOwner")" + ofShares, {"Nazwisko", "Imię", "PESEL", "NIP"}},
        {"OWNERTYPE", WithOwner, ofOwner},
        {"PITTYPE", WithOwner, ofOwner},
        {"PIT28TYPE", WithOwner, ofOwner},
        {"ZUSOWNER", WithOwner, ofOwner},
        {"PIT28", WithOwner, ofOwner},
        {"PIT5", WithOwner, ofOwner},
        {"FIRM", WithFirm, R"("@I"=%1)"},
        {"ADRMPD", WithFirm, ofFirm},
        {"BANKACC", WithFirm, ofFirm},
        {"VATTYPE", WithFirm, ofFirm},
        {"PRZYCH", WithFirm, ofFirm},
        {"UDZIAL", WithFirm, R"("@IPrzych" IN (SELECT "@I")" + ofShares},
        {"POZPIT28", WithOwner, ofFirm},
        {"POZPIT5", WithOwner, ofFirm},
        {"POZPIT5A", WithOwner, ofFirm},
        {"EDEKHIST", WasSent, sent, {"REF_ID", "Data_wyslania"}},
        {"KONTRAH", WhenNamed, {}, {"Skrot", "Nip", "@F7DataCzas"}},
        {"KONTRADR", WhenNamed, ofContractor, {"@IKontr"}},
        {"KONTAB", WhenNamed, ofContractor, {"@IKontr"}},
        {"GRKONTR", WhenNamed},
        {"ZDARZEN", WhenNamed, {}, {"Zdarzenie", "@F7DataCzas"}},
        {"KNTRKTKS", WhenNamed, {}, {"Kontrakt", "@F7DataCzas"}},
        {"WALPOZ", WhenNamed, {}, {"@I_WALUTY", "DATA", "Tabela", "KURS"}},
        {"WALUTY", WhenNamed, {}, {"NAZWA_NUM"}},
        {"FORMA", WhenNamed, {}, {"Forma"}},
        {"RKST", WhenNamed, {}, {"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"}},
        {"URZSKARB", WhenNamed, {}, {"Nazwa"}},
        {"BANK", WhenNamed, {}, {"Nr banku"}},
        {"KRAJ", WhenNamed, {}, {"Nazwa"}},
    };
    return tables;
}

namespace {

/// A new or reduced file of general data, as "main", with the firm's tables beside it.
class Card {
public:
    /// `general`: the file in which all rows can be read, if that isn't `file` itself.
    Card(const QString &file, const QString &books, int firm, const QString &general = {})
        : m_firm(firm), m_general(general.isEmpty() ? "main" : "general"), m_file(file)
    {
        m_file.setTemporary();
        attach(books, "books");
        if (!general.isEmpty())
            attach(general, m_general);
        for (const QStringList &row : m_file.texts("SELECT name FROM books.sqlite_schema WHERE type='table'"))
            m_ofBooks << row.first();
        const QStringList shared =
            m_file
                .texts(QString(R"(SELECT "KontrGlobal","ZdarzGlobal","KontraktGlobal" FROM %1."FIRM" WHERE "@I"=?1)")
                           .arg(m_general),
                       QString::number(firm))
                .value(0);
        m_shared = {shared.value(0) == "1", shared.value(1) == "1", shared.value(2) == "1"};
    }
    void exec(const QString &sql) { m_file.exec(sql); }

    /// SQL of the rows that go along, when of all tables that stand before it only such rows are left.
    QString rowsOf(const CardTable &card) const
    {
        if (!card.rows.isEmpty())
            return QString(card.rows).replace("%1", QString::number(m_firm)).replace("%2", m_general);
        QStringList uses{"SELECT 0"};
        if (isShared(card.table))
            for (const Reference &use : Catalogue::instance().referencesTo(card.table))
                if (const QString table = placeOf(use.table, card); !table.isEmpty())
                    uses << QString("SELECT %1 FROM %2 WHERE %3").arg(quotedName(use.column), table, use.when);
        return R"("@I" IN ()" + uses.join(" UNION ALL ") + ")";
    }

private:
    void attach(const QString &file, const QString &name)
    {
        m_file.exec("ATTACH '" + QString(file).replace("'", "''") + "' AS " + name);
    }
    /// As these general data say: the open database can have another firm of that number.
    bool isShared(const QString &table) const
    {
        const Dictionary *kind = findDictionary(table);
        return kind ? m_shared.*kind->shared : Catalogue::instance().find(table)->folder == Folder::Installation;
    }
    /// Where rows of a table name those of `named`; "" when they don't go along.
    QString placeOf(const QString &table, const CardTable &named) const
    {
        if (!isShared(table))
            return m_ofBooks.contains(table) ? "books." + quotedName(table) : QString();
        for (const CardTable &before : cardTables())
            if (before.table == table || &before == &named)
                return &before == &named ? QString() : "main." + quotedName(table);
        return {};
    }

    int m_firm;
    QString m_general;
    FileConnection m_file;
    QStringList m_ofBooks;
    Libraries m_shared;
};

QString columnsOf(const QString &table)
{
    QStringList columns;
    for (const ColumnDef &column : Catalogue::instance().find(table)->columns)
        columns << quotedName(column.name);
    return columns.join(',');
}

} // namespace

QString tablesAsFile(const QString &folder, const QString &copy)
{
    if (!isDatabaseOnServer())
        return tableFilesOf(folder).first();
    if (!pathExists(copy))
        copyTablesTo(database(), folder, copy);
    return copy;
}

void writeFirmCard(const QString &folder, const QString &books, const QString &general, int firm, bool forClient)
{
    Database::create(folder);
    Card card(tableFilesOf(folder + "/BIN").first(), books, firm, general);
    const auto take = [&](const QString &table, const QString &columns, const QString &rows) {
        card.exec(QString("INSERT INTO main.%1(%2) SELECT %2 FROM general.%1 WHERE %3")
                      .arg(quotedName(table), columns, rows));
    };
    card.exec("BEGIN");
    for (const CardTable &table : cardTables())
        take(table.table, columnsOf(table.table), card.rowsOf(table));
    if (!forClient)
        take("USERS", R"("@I","Nazwa")", "1"); // who entered what
    card.exec("COMMIT");
}

void addFirmCard(const QString &books, const QString &general, int firm, bool forClient)
{
    const QString part = QFileInfo(books).path();
    const QString card = part + "/KARTA";
    writeFirmCard(card, books, general, firm, forClient);
    RenameFileReplacing(tableFilesOf(card + "/BIN").first(), part + '/' + firmCardFile);
    DeleteFolderTree(card);
}

void keepOnlyFirm(const QString &file, const QString &books, int firm)
{
    Card copy(file, books, firm);
    copy.exec("BEGIN");
    for (const CardTable &table : cardTables())
        if (const TableDef *declared = Catalogue::instance().find(table.table);
            table.goes != CardTable::WhenNamed || declared->folder == Folder::Either)
            copy.exec(
                QString("DELETE FROM main.%1 WHERE (%2) IS NOT TRUE").arg(quotedName(table.table), copy.rowsOf(table)));
    copy.exec(R"(DELETE FROM main."USERS" WHERE "@I">1)");
    copy.exec(R"(UPDATE main."USERS" SET "Haslo"=NULL,"Imie"=NULL,"Nazwisko"=NULL,"Symbol"=NULL,"Miejscowosc"=NULL)");
    copy.exec(R"(DELETE FROM main."RIGHTS" WHERE "@I" NOT IN (SELECT coalesce("@IRights",0) FROM main."USERS"))");
    copy.exec(R"(UPDATE main."RIGHTS" SET "@UC"=1)");
    copy.exec(R"(DELETE FROM main."TBRIGHTS" WHERE "@I_WZOR" NOT IN (SELECT "@I" FROM main."RIGHTS"))");
    copy.exec(R"(DELETE FROM main."DEFPODSW")"); // their names stand in those of the sets
    copy.exec("COMMIT");
    copy.exec("VACUUM main"); // else their rows would still stand in the file
}
