#include "import/konwert7f.h"

#include "base/files.h"
#include "base/polish.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "data/databasefolder.h"
#include "data/firstrows.h"
#include "engine/catalogue.h"
#include "engine/firmfolder.h"
#include "engine/repair.h"
#include "engine/restructure.h"
#include "import/fieldrules.h"
#include "import/installations.h"
#include "import/oldledger.h"
#include "import/oldtable.h"
#include <QFileInfo>

namespace {

constexpr int duplicateWarning = 16;

QString sqlName(Database &database, const QString &folder, const QString &table)
{
    return database.schema(folder) + '.' + quotedName(table);
}

bool hasColumn(Database &database, const QString &folder, const QString &table, const QString &column)
{
    return database
        .value("SELECT 1 FROM pragma_table_info(?1,?2) WHERE name=?3 COLLATE NOCASE",
               {table, database.schema(folder), column})
        .toBool();
}

/// Other rows name a row by its key, so it must come over as it is.
void checkKeys(Database &draft, const QString &folder, const QString &table)
{
    const QString key = Catalogue::instance().find(table)->key;
    if (!hasColumn(draft, folder, table, key))
        return;
    const QVariantList found =
        draft
            .select(QString("SELECT sum(typeof(%1) NOT IN ('integer','null')),"
                            " count(*)-count(DISTINCT iif(%1 BETWEEN 1 AND %3,%1,NULL)) FROM %2")
                        .arg(quotedName(key), sqlName(draft, folder, table), QString::number(INT_MAX)))
            .first();
    if (found[0].toInt() > 0)
        throw Error("W tabeli z danymi pole @I nie jest autoinc, ale jest takowe w nowo tworzonej tabeli (" + table
                    + ")");
    if (found[1].toInt() > 0)
        throw Error("Niezgodność identyfikatorów (" + table + ")");
}

/// The first five fields that tell the user which row is meant.
QString summaryOf(const Table &row)
{
    QStringList lines;
    for (const auto &field : row.fields())
        if (const QString name = field->name();
            lines.size() < 5 && (name == "@I" || !name.contains(u'@')) && name != "Haslo")
            lines << "\r\n" + name + ": " + field->asString();
    return lines.join(QString());
}

QString rowInWords(const Table &row)
{
    QStringList names;
    QVariantList values;
    for (const auto &field : row.fields()) {
        names << field->name();
        values << field->value();
    }
    return ::rowInWords(names, values);
}

void tellRefused(const QString &table, const Table &row, const Error &error)
{
    const QString where = " w trakcie konwersji pliku " + table + " w rekordzie:" + summaryOf(row);
    if (error.kind != ErrorKind::KeyViolation)
        throw Error("Wystąpił błąd " + translateError(error).text + where);
    ShowCondWarning(duplicateWarning,
                    "Wystąpił błąd \"Taka pozycja już istnieje\"" + where + "\r\n\r\nRekord ten zostanie pominięty.");
}

/// Before there were groups everybody might do everything.
void makeAllAdministrators(Database &draft)
{
    const int group = administratorsGroup(draft, draft.nextKey(draft.installationFolder(), "RIGHTS"));
    const UsesCountedByHand later(draft); // all is counted anew when the draft takes its place
    draft.exec(R"(UPDATE bin."USERS" SET "@IRights"=?1)", {group});
}

/// The program opens whatever folder a firm's row names, and lets in only who is in USERS.
void checkInstallation(Database &draft)
{
    if (draft.value(R"(SELECT 1 FROM bin."USERS" LIMIT 1)").isNull())
        throw Error("W danych źródłowych nie ma żadnego użytkownika.");
    Transaction together(draft, draft.installationFolder());
    for (const QVariantList &firm : draft.select(R"(SELECT "@I","Katalog" FROM bin."FIRM")")) {
        const QString named = firm[1].toString();
        draft.exec(R"(UPDATE bin."FIRM" SET "Katalog"=?2 WHERE "@I"=?1)",
                   {firm[0], isFirmFolderName(named) ? named.toUpper() : "DANE." + QString::number(firm[0].toInt())});
    }
    together.commit();
}

} // namespace

TKonwert7F::TKonwert7F(const QString &draft, const QStringList &plainCopies)
    : m_draft(draft), m_plainCopies(plainCopies)
{
}

void TKonwert7F::Konwertuj_katalog(const ForeignFolder &source, const QString &name, bool sameVersion)
{
    const QString folder = m_draft + '/' + name;
    try {
        if (const QFileInfo from(source.path()); !from.isDir() || !from.isReadable() || !from.isExecutable())
            throw Error("Nie można odczytać katalogu " + source.path());
        m_old = !source.hasTables() && !oldTablesIn(source.path()).isEmpty();
        const bool convert = !source.hasTables() || source.copyTablesInto(folder, !sameVersion);
        if (!ForeignFolder(m_draft + "/BIN").hasTables()) // a firm of an archive comes without
            Database::create(m_draft);
        Database draft(m_draft);
        draft.setDurable(false); // it is flushed as a whole
        prepareFirmFolder(draft, folder);
        if (m_old)
            takeOldTables(draft, source.path(), name);
        if (convert)
            convertTables(draft, source.path(), name);
        draft.exec("DELETE FROM " + draft.schema(folder) + ".lidvar_uses"); // due raises: all is counted anew
        m_withGeneralData |= name == "BIN";
        if (name == "BIN")
            checkInstallation(draft);
        if (m_old)
            completeOldFolder(draft, name);
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        throw Error("Błąd konwersji danych:\r\n\r\n" + reasonOf(error));
    }
}

void TKonwert7F::completeOldFolder(Database &draft, const QString &name)
{
    if (name != "BIN")
        return CompleteOldLedger(draft, m_draft + '/' + name, m_withGeneralData ? draft : database());
    const bool hasCurrencies = !draft.value(R"(SELECT 1 FROM bin."WALUTY" LIMIT 1)").isNull();
    AddFirstRows(draft,
                 hasCurrencies ? QStringList{"KRAJ", "FORMA"} // else it is older than they are
                               : QStringList{"KRAJ", "FORMA", "WALUTY", "WALPOZ"});
    // What the passwords were can't be told: everybody sets a new one.
    draft.exec(R"(UPDATE bin."USERS" SET "Haslo"=NULL,"@PassChange"=1)");
    m_withoutPasswords = true;
}

/// As they are, in the place of the declared ones.
void TKonwert7F::takeOldTables(Database &draft, const QString &source, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    const UsesCountedByHand later(draft);
    for (const auto &[table, file] : oldTablesIn(source).asKeyValueRange()) {
        const TableDef *declared = Catalogue::instance().find(table);
        if (!m_plainCopies.contains(table, Qt::CaseInsensitive)
            && !(declared && tablesOfFolder(folder).contains(declared->name)))
            continue;
        if (onTable)
            onTable(file);
        try {
            takeOldTable(draft, folder, declared ? declared->name : table, file);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::Corrupt)
                throw;
            faults.add(name + '/' + table, "nie można go odczytać, tabela będzie pusta. " + error.message);
        }
    }
}

/// A row without a key, or with that of another one, gets a new key.
void TKonwert7F::takeOldTable(Database &draft, const QString &folder, const QString &table, const QString &file)
{
    OldTable old(file);
    const TableDef *declared = Catalogue::instance().find(table);
    TableDef made;
    made.name = table;
    made.columns = old.columns();
    QStringList names;
    for (const ColumnDef &column : made.columns) {
        names << column.name;
        if (samePolishText(column.name, declared ? declared->key : "@I"))
            made.key = column.name;
    }
    replaceTable(draft, folder, made, old.lastKey());
    const QString insert = QString("INSERT INTO %1 VALUES(?%2)")
                               .arg(sqlName(draft, folder, made.name), QString(",?").repeated(names.size() - 1));
    const QString place = QFileInfo(folder).fileName() + '/' + table;
    const qsizetype key = names.indexOf(made.key);
    QList<QVariantList> doubtful;
    QSet<int> keys;
    int lastKey = old.lastKey();
    Transaction together(draft, folder);
    const QStringList found = old.read([&](const QVariantList &row) {
        const int number = key < 0 ? 0 : row[key].toInt();
        if (key >= 0 && (number <= 0 || keys.contains(number))) {
            doubtful << row;
            return;
        }
        keys.insert(number);
        lastKey = std::max(lastKey, number);
        draft.exec(insert, row);
    });
    for (const QString &fault : found)
        faults.add(place, fault);
    int free = lastKey < INT_MAX - doubtful.size() ? lastKey : 0; // a damaged key can be the last of all
    for (QVariantList &row : doubtful) {
        const QString was = rowInWords(names, row);
        while (keys.contains(++free)) { }
        row[key] = free;
        draft.exec(insert, row);
        faults.add(place, QString("powtórzony lub brakujący numer, nowy: %1. Pozycja: %2").arg(free).arg(was));
    }
    together.commit();
}

void TKonwert7F::convertTables(Database &draft, const QString &source, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    const QStringList declared = tablesOfFolder(folder);
    const bool beforeGroups = name == "BIN" && !hasColumn(draft, folder, "USERS", "@IRights");
    QStringList kept = declared + m_plainCopies;
    kept.removeAll("QUERY"); // only what the dialog of conditions showed last
    dropTablesBut(draft, folder, kept);
    for (const QString &table : declared) {
        if (onTable)
            onTable(source + '/' + table);
        if (draft.tableExists(folder, table) && !adoptTable(draft, folder, table)) {
            Kopiuj_dane(draft, folder, table);
            m_converted[name] << table;
        }
    }
    addMissingTables(draft, folder);
    if (beforeGroups)
        makeAllAdministrators(draft);
}

/// What a row must have and hasn't.
void TKonwert7F::fillRequired(const QString &place, const Table &old, Field &field)
{
    const bool isText = field.type() == FieldType::Text || field.type() == FieldType::Memo;
    field.setValue(isText ? QVariant(m_missing.nextFiller()) : QVariant(0));
    faults.add(
        place,
        QString("puste pole %1, teraz \"%2\". Pozycja: %3").arg(field.name(), field.asString(), rowInWords(old)));
}

/// Of two firms or groups of one name both come.
void TKonwert7F::makeUnique(const QString &place, Field &name, QSet<QString> &taken)
{
    const QString before = name.asString();
    for (int n = 2; taken.contains(PolishUpperCase(name.asString())); ++n) {
        const QString number = " (" + QString::number(n) + ')';
        name = before.left(name.size() - number.size()) + number;
    }
    taken.insert(PolishUpperCase(name.asString()));
    if (name.asString() != before)
        faults.add(place, QString("powtórzona nazwa %1, teraz \"%2\"").arg(before, name.asString()));
}

/// Doubtful rows and values are noted and stop nothing.
void TKonwert7F::forgive(FieldRules &rules, const QString &place, const QString &table)
{
    const bool hasNames = table == "FIRM" || table == "RIGHTS";
    rules.convert = [=, this, taken = QSet<QString>(), convert = rules.convert](
                        Table &row, const Table &old, Field &field, const Field &oldField) mutable {
        try {
            convert(row, old, field, oldField);
        } catch (const AbortError &) {
            throw;
        } catch (const Error &error) {
            field.clear();
            faults.add(place, reasonOf(error).replace(u'\r', u' '));
        }
        if (field.required && field.isNull())
            fillRequired(place, old, field);
        if (hasNames && samePolishText(field.name(), u"Nazwa"))
            makeUnique(place, field, taken);
    };
    rules.refused = [=, this](const Table &old, const Error &error) {
        if (error.kind != ErrorKind::KeyViolation && error.kind != ErrorKind::FieldRequired)
            tellRefused(table, old, error);
        faults.add(place, "pozycja zostanie pominięta (" + reasonOf(error) + "): " + rowInWords(old));
    };
}

void TKonwert7F::Kopiuj_dane(Database &draft, const QString &folder, const QString &table)
{
    checkKeys(draft, folder, table);
    ReenableCondWarning(duplicateWarning);
    FieldRules rules = m_old ? oldFieldRules() : upgradeRules();
    rules.fill = [this, fill = rules.fill](Table &row, const Table &old, Field &field) {
        if (fill && fill(row, old, field))
            return true;
        const bool needsText = field.required && (field.type() == FieldType::Text || field.type() == FieldType::Memo);
        if (needsText)
            field = m_missing.nextFiller();
        return needsText;
    };
    rules.refused = [&](const Table &old, const Error &error) { tellRefused(table, old, error); };
    if (m_old)
        forgive(rules, QFileInfo(folder).fileName() + '/' + table, table);

    const int rows = draft.value("SELECT count(*) FROM " + sqlName(draft, folder, table)).toInt();
    std::optional<Progress> progress;
    if (rows > 10'001)
        progress.emplace(5, rows, "Konwersja tabeli " + table, table, Progress::NoBreak);
    rebuildTable(draft, folder, table, rules, [&](int) {
        if (progress)
            progress->step();
    });
}

void TKonwert7F::giveAdminPassword(const QString &hash)
{
    Database draft(m_draft);
    draft.exec(R"(UPDATE bin."USERS" SET "Haslo"=?1,"PasswordEncrypted"=1,"@PassChange"=0 WHERE "@I"=1)", {hash});
    m_adminHasOne = true;
}

void TKonwert7F::Sprawdz_i_uzupelnij()
{
    for (const auto &[name, tables] : m_converted.asKeyValueRange()) {
        const QString folder = database().root() + '/' + name;
        for (const MissingRows::Link &link : MissingRows::links(folder))
            if (tables.contains(link.detail) || tables.contains(link.master))
                m_missing.add(folder, link);
    }
    if (m_withoutPasswords)
        WarningMsg(m_adminHasOne
                       ? "Hasła użytkowników nie zostały przeniesione. Każdy użytkownik oprócz ADMIN loguje się teraz "
                         "bez hasła i ustawia nowe."
                       : "Hasła użytkowników nie zostały przeniesione. Każdy użytkownik loguje się teraz bez hasła i "
                         "ustawia nowe.\r\n\r\nZrób to od razu dla użytkownika ADMIN.");
}
