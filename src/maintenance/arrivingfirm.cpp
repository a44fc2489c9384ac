#include "maintenance/arrivingfirm.h"

#include "base/mapped.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/opendatabase.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/fileconnection.h"
#include "engine/files/foreignfolder.h"
#include "entries/vatperiods.h"
#include "maintenance/sameaccounts.h"

namespace {

const QString users = "USERS";

QString listed(const QStringList &columns)
{
    return mapped(columns, quotedName).join(',');
}

QStringList columnsOf(const TableDef &table)
{
    return mapped(table.columns, &ColumnDef::name);
}

} // namespace

QVariant &ArrivingFirms::Row::operator[](const QString &column)
{
    return values[std::ranges::find(table->columns, column, &ColumnDef::name) - table->columns.begin()];
}

/// One firm, while its books are adapted.
class ArrivingFirms::Arrival {
public:
    Arrival(ArrivingFirms &all, const QString &card, int number)
        : m_all(all), m_card(card), m_number(number),
          m_isNew(database().value(R"(SELECT 1 FROM bin."FIRM" WHERE "@I"=?1)", {number}).isNull())
    {
        const QVariantList firm = m_card.select(R"(SELECT "@I","Nazwa" FROM bin."FIRM")").value(0);
        m_archived = firm.value(0).toInt();
        m_name = firm.value(1).toString();
        m_shared = Libraries::of(m_card, m_archived);
        m_keys["FIRM"] = {{m_archived, number}};
    }

    int archivedNumber() const { return m_archived; }
    bool isNew() const { return m_isNew; }
    std::vector<VatPeriod> vatPeriods() { return vatPeriodsOf(m_card, m_archived); }

    /// A firm that got another name here meanwhile would be taxed twice beside itself.
    void askAboutSameNip()
    {
        const QString nip =
            StripSeparators(m_card.select(R"(SELECT "NIP" FROM bin."FIRM")").value(0).value(0).toString());
        if (!m_isNew || nip.isEmpty())
            return;
        QStringList same;
        for (const auto &[name, number] :
             ::rowsOf<QString, QString>(R"(SELECT "Nazwa","NIP" FROM bin."FIRM" WHERE "NIP"<>'' ORDER BY "@I")"))
            if (StripSeparators(number) == nip)
                same << PolishUpperCase(name);
        if (!same.isEmpty())
            goOnOnlyIfConfirmed(
                "Firma " + PolishUpperCase(m_name) + " z archiwum ma ten sam NIP co " + same.join(", ")
                + " w tej bazie danych. Dochody dodanej liczyłyby się drugi raz. Aby odtworzyć jej dane "
                  "w tamtej, nadaj jej najpierw na karcie skróconą nazwę "
                + PolishUpperCase(m_name) + ".\r\n\r\nDodać drugą firmę mimo to?");
    }

    void settleGeneralData()
    {
        for (const auto &[id, name] : ::rowsOf<int, QString>(m_card, R"(SELECT "@I","Nazwa" FROM bin."USERS")"))
            m_keys[users][id] = database().value(R"(SELECT "@I" FROM bin."USERS" WHERE "Nazwa"=?1)", {name}).toInt();
        for (auto card = cardTables().crbegin(); card != cardTables().crend(); ++card)
            if (card->goes == CardTable::WhenNamed && !findDictionary(card->table))
                settle(*card);
        for (const CardTable &card : cardTables())
            if (card.goes == CardTable::WasSent)
                settleSent(card);
            else if (m_isNew && card.goes != CardTable::WhenNamed)
                settle(card);
        if (!m_isNew)
            settleAccounts();
    }

    /// A firm that comes back goes on with the accounts that it has here: a second one would begin without their
    /// balance.
    void settleAccounts()
    {
        const CardTable &card = *std::ranges::find(cardTables(), QString("BANKACC"), &CardTable::table);
        QList<Row> arriving = rowsOf(card.table), missing;
        for (Row &account : arriving)
            adapt(account);
        const std::vector<OwnAccount> here =
            ownAccounts(rowsIn(database(), card.table, QString(R"("@IFirma"=%1)").arg(m_number)));
        const QHash<int, int> same = sameAccounts(ownAccounts(arriving), here);
        for (Row &account : arriving) {
            if (same.contains(account["@I"].toInt()))
                continue;
            if (std::ranges::any_of(here, [&](const OwnAccount &other) {
                    return other.isDefault && other.currency == account["@IWaluta"].toInt();
                }))
                account["Domyślny"] = 0; // each currency has one
            missing << account;
        }
        m_keys[card.table] = same;
        add(card, missing);
    }

    void settleLibraries(const QString &books)
    {
        const Libraries present = m_isNew ? m_shared : Libraries::of(database(), m_number);
        QList<Row> lost;
        if (m_isNew || present != m_shared || !findInLibrary(lost)) {
            takeFromLibrary(books);
            m_shared = {};
            lost.clear(); // it has them for itself now
        }
        m_all.m_missing << lost;
        if (m_shared == present)
            return;
        m_all.m_libraries.append({m_number, m_shared});
        m_all.m_withOwnLibraries << PolishUpperCase(m_name);
    }

    /// References to general data get the keys that these have here.
    void remap(const QString &books) const
    {
        FileConnection file(books);
        file.setTemporary();
        file.exec("BEGIN");
        for (const auto &[master, keys] : m_keys.asKeyValueRange()) {
            if (std::ranges::all_of(keys.keys(), [&keys = keys](int key) { return keys[key] == key; }))
                continue;
            file.exec("CREATE TEMP TABLE keys(was INTEGER PRIMARY KEY,becomes)");
            for (const auto &[was, becomes] : keys.asKeyValueRange())
                file.exec(QString("INSERT INTO temp.keys VALUES(%1,nullif(%2,0))").arg(was).arg(becomes));
            for (const Reference &use : referencesTo(master))
                if (hasColumn(file, use.table, use.column))
                    file.exec(
                        QString("UPDATE main.%1 SET %2=(SELECT becomes FROM temp.keys WHERE was=%2) WHERE %2>0 AND %3")
                            .arg(quotedName(use.table), quotedName(use.column), use.when));
            file.exec("DROP TABLE temp.keys");
        }
        file.exec("COMMIT");
    }

private:
    using Keys = QHash<int, int>; ///< here, by those in the archive

    static QList<Reference> referencesTo(const QString &master)
    {
        QList<Reference> uses = Catalogue::instance().referencesTo(master);
        if (master == users)
            for (const TableDef &table : Catalogue::instance().tables())
                for (const ColumnDef &column : table.columns)
                    if (column.name == "@F6" || column.name == "@F7")
                        uses.append({table.name, column.name, users});
        return uses;
    }
    static bool hasColumn(FileConnection &file, const QString &table, const QString &column)
    {
        for (const QStringList &present : file.texts("SELECT name FROM pragma_table_info(?1)", table))
            if (foldedName(present.first()) == foldedName(column))
                return true;
        return false;
    }

    QList<Row> rowsOf(const QString &table, const QString &which = "1=1") { return rowsIn(m_card, table, which); }
    static QList<Row> rowsIn(Database &general, const QString &table, const QString &which)
    {
        const TableDef *definition = Catalogue::instance().find(table);
        QList<Row> rows;
        for (const QVariantList &values :
             general.select(QString(R"(SELECT %1 FROM bin.%2 WHERE %3 ORDER BY "@I")")
                                .arg(listed(columnsOf(*definition)), quotedName(definition->name), which)))
            rows.append({definition, values});
        return rows;
    }
    static std::vector<OwnAccount> ownAccounts(const QList<Row> &rows)
    {
        std::vector<OwnAccount> accounts;
        for (const Row &row : rows)
            accounts.push_back({.key = row["@I"].toInt(),
                                .name = row["Nazwa"].toString(),
                                .number = row["Konto"].toString(),
                                .currency = row["@IWaluta"].toInt(),
                                .made = row["@F7DataCzas"].toDateTime(),
                                .isDefault = row["Domyślny"].toBool()});
        return accounts;
    }

    /// The owners of a firm that comes back, whose names and numbers can have changed on either side.
    Keys presentOwners()
    {
        const CardTable &owners = cardTables().first();
        Keys keys;
        for (const Row &row : rowsOf(owners.table)) {
            const int key = row["@I"].toInt();
            keys[key] = sameRow(row, owners.identity);
            const auto present = database().select(
                "SELECT " + listed(QStringList{"@I"} + owners.identity) + R"( FROM bin."OWNERS" WHERE "@I"=?1)", {key});
            if (keys[key] == 0 && !present.isEmpty() && isSame(row, owners.identity, present.first()))
                keys[key] = key;
        }
        return keys;
    }

    /// A firm that comes back brings what was sent in the meantime.
    void settleSent(const CardTable &card)
    {
        const Keys owners = m_isNew ? m_keys["OWNERS"] : (m_keys["OWNERS"] = presentOwners());
        QList<Row> missing;
        for (const bool ofFirm : {true, false})
            for (Row row : rowsOf(card.table, (ofFirm ? "" : "NOT ") + sentForFirm)) {
                const int whose = row["@IOwner"].toInt();
                row["@IOwner"] = ofFirm ? m_number : owners.value(whose);
                adapt(row);
                if (row["@IOwner"].toInt() > 0 && sameRow(row, card.identity) == 0)
                    missing << row;
            }
        add(card, missing);
    }

    void settle(const CardTable &card)
    {
        Keys &keys = m_keys[card.table];
        QList<Row> missing;
        for (Row row : rowsOf(card.table)) {
            const int was = row["@I"].toInt();
            adapt(row);
            if (card.goes == CardTable::WithOwner && card.table != "OWNERS" && !belongsToNewOwner(row))
                continue;
            int key = sameRow(row, card.identity);
            if (key == 0 && card.table == "OWNERS")
                key = samePerson(row);
            if (key != 0)
                keys[was] = key;
            else
                missing << row;
        }
        add(card, missing);
    }

    void add(const CardTable &card, QList<Row> missing)
    {
        if (missing.isEmpty())
            return;
        Keys &keys = m_keys[card.table];
        int next = card.table == "FIRM"
            ? m_number
            : database().nextKey(database().installationFolder(), card.table, int(missing.size()));
        for (Row &row : missing) {
            keys[row["@I"].toInt()] = next;
            m_new[card.table] << next;
            if (const QString told = identityOf(row, card.identity); !told.isEmpty())
                m_all.m_made[told] = next;
            row["@I"] = next++;
        }
        if (card.table == "FIRM")
            prepareCard(missing.first());
        m_all.m_missing << missing;
    }

    void prepareCard(Row &firm) const
    {
        firm["Katalog"] = "DANE." + QString::number(m_number);
        for (const char *column : {"@InUse", "KontrGlobal", "ZdarzGlobal", "KontraktGlobal"})
            firm[column] = 0;
    }

    /// References to what doesn't go along are cleared, and so are the highlights of users.
    void adapt(Row &row) const
    {
        for (const ColumnDef &column : row.table->columns) {
            QVariant &value = row[column.name];
            if (const auto keys = m_keys.find(column.refersTo); keys != m_keys.end() && value.toInt() > 0)
                value = keys->value(value.toInt()) > 0 ? QVariant(keys->value(value.toInt())) : QVariant();
            if (column.name == "@P" || column.name == "@PS")
                value = QVariant();
        }
    }

    /// An owner who is known here has his own months and contributions. The first row that one names is its master.
    bool belongsToNewOwner(const Row &row) const
    {
        for (const ColumnDef &column : row.table->columns)
            if (!column.refersTo.isEmpty() && column.refersTo != users)
                return m_new[column.refersTo].contains(row[column.name].toInt());
        return false;
    }

    /// "" for a row that nothing tells from others.
    static QString identityOf(const Row &row, const QStringList &identity)
    {
        QStringList parts;
        for (const QString &column : identity)
            parts << row[column].toString();
        return parts.join(QString()).isEmpty() ? QString() : row.table->name + '\n' + parts.join('\n');
    }

    /// Its key here, or 0. A row under the same key is the first choice, and the only one for a row without a name.
    int sameRow(const Row &row, const QStringList &identity) const
    {
        if (identity.isEmpty())
            return 0;
        const QString told = identityOf(row, identity);
        if (const auto made = m_all.m_made.find(told); made != m_all.m_made.end())
            return *made;
        QVariantList values{row["@I"]};
        QString same = told.isEmpty() ? R"("@I"=?1)" : "1=1";
        for (const QString &column : identity) {
            values << row[column];
            same += QString(" AND %1 IS ?%2").arg(quotedName(column)).arg(values.size());
        }
        return database()
            .value(QString(R"(SELECT "@I" FROM bin.%1 WHERE %2 ORDER BY CASE WHEN "@I"=?1 THEN 0 ELSE 1 END,"@I")")
                       .arg(quotedName(row.table->name), same),
                   values)
            .toInt();
    }

    /// An owner who is known here under another name or with fewer numbers; 0 for none. A second one would be taxed
    /// apart from the first. Partners can have one NIP, that of their firm: it tells neither.
    int samePerson(const Row &owner)
    {
        const auto withNumber = [&](const char *number, QList<Row> owners) {
            const QString wanted = StripSeparators(owner[number].toString());
            owners.removeIf([&](const Row &other) {
                return wanted.isEmpty() || StripSeparators(other[number].toString()) != wanted;
            });
            return owners;
        };
        const QList<Row> present = rowsIn(database(), "OWNERS", "1=1");
        if (const QList<Row> same = withNumber("PESEL", present); !same.isEmpty())
            return same.first()["@I"].toInt();
        const QList<Row> same = withNumber("NIP", present);
        const bool isHis = same.size() == 1 && withNumber("NIP", rowsOf("OWNERS")).size() == 1
            && (owner["PESEL"].toString().isEmpty() || same.first()["PESEL"].toString().isEmpty());
        return isHis ? same.first()["@I"].toInt() : 0;
    }

    // --- What it shared

    static QString keyOf(const QString &table, int key) { return table + '#' + QString::number(key); }

    /// Whether all that the books name is in the library under its key, or was: `lost` are those that come back.
    bool findInLibrary(QList<Row> &lost)
    {
        for (const CardTable &card : cardTables()) {
            const Dictionary *kind = findDictionary(card.table);
            if (!kind || !(m_shared.*kind->shared))
                continue;
            QList<Row> gone;
            int last = 0;
            for (Row row : rowsOf(card.table)) {
                const int key = row["@I"].toInt();
                const QList<QVariantList> present =
                    database().select(QString(R"(SELECT %1 FROM bin.%2 WHERE "@I"=?1)")
                                          .arg(listed(QStringList{"@I"} + card.identity), quotedName(card.table)),
                                      {key});
                if (!present.isEmpty() && !isSame(row, card.identity, present.first()))
                    return false;
                if (!present.isEmpty() || m_all.m_made.contains(keyOf(card.table, key)))
                    continue;
                adapt(row);
                gone << row;
                last = std::max(last, key);
            }
            // A key that this database hasn't given yet would be given to somebody else.
            if (!gone.isEmpty() && database().nextKey(database().installationFolder(), card.table) < last)
                return false;
            lost << gone;
        }
        for (const Row &row : lost)
            m_all.m_made[keyOf(row.table->name, row["@I"].toInt())] = row["@I"].toInt();
        return true;
    }

    /// Names change, and so do tax numbers; not all at once, and never the moment when it was entered.
    static bool isSame(const Row &row, const QStringList &identity, const QVariantList &present)
    {
        for (qsizetype i = 0; i < identity.size(); ++i)
            if (!present[i + 1].isNull() && present[i + 1] == row[identity[i]])
                return true;
        return identity.isEmpty();
    }

    /// The firm's own tables get the rows that it shared. A default that lay in a library which it didn't use stays
    /// behind.
    void takeFromLibrary(const QString &books)
    {
        FileConnection file(books);
        file.setTemporary();
        file.exec("ATTACH '" + tableFilesOf(m_card.installationFolder()).first().replace("'", "''") + "' AS card");
        for (const Dictionary &kind : dictionaries()) {
            if (!(m_shared.*kind.shared))
                continue;
            QStringList columns;
            for (const ColumnDef &column : Catalogue::instance().find(kind.table)->columns)
                if (const Dictionary *named = findDictionary(column.refersTo);
                    (!named || m_shared.*named->shared) && hasColumn(file, kind.table, column.name))
                    columns << column.name;
            file.exec("DELETE FROM main." + quotedName(kind.table));
            file.exec(
                QString("INSERT INTO main.%1(%2) SELECT %2 FROM card.%1").arg(quotedName(kind.table), listed(columns)));
        }
    }

    ArrivingFirms &m_all;
    Database m_card;
    int m_number;
    bool m_isNew;
    int m_archived = 0;
    QString m_name;
    Libraries m_shared;
    QHash<QString, Keys> m_keys; ///< by table
    QHash<QString, QSet<int>> m_new; ///< the keys of rows that are made here, by table
};

void ArrivingFirms::add(const QString &card, int number, const QString &books)
{
    Arrival firm(*this, card, number);
    firm.askAboutSameNip();
    firm.settleGeneralData();
    firm.settleLibraries(books);
    firm.remap(books);
    m_places.append({number, firm.archivedNumber(), firm.isNew(), card, firm.vatPeriods()});
}

void ArrivingFirms::store() const
{
    const UsesCountedByHand later(database()); // all is counted anew when the books are in their place
    for (const Row &row : m_missing) {
        QStringList places;
        for (qsizetype i = 1; i <= row.values.size(); ++i)
            places << '?' + QString::number(i);
        database().exec(QString("INSERT INTO bin.%1(%2) VALUES(%3)")
                            .arg(quotedName(row.table->name), listed(columnsOf(*row.table)), places.join(',')),
                        row.values);
    }
    for (const auto &[firm, shared] : m_libraries)
        database().exec(R"(UPDATE bin."FIRM" SET "KontrGlobal"=?2,"ZdarzGlobal"=?3,"KontraktGlobal"=?4 WHERE "@I"=?1)",
                        {firm, int(shared.contractors), int(shared.events), int(shared.contracts)});
}
