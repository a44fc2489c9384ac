#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "data/firstrows.h"
#include "engine/files/repair.h"
#include "engine/lookups.h"
#include "engine/restructure.h"
#include "firms/libraries.h"
#include "firms/lostfirms.h"
#include "import/installations.h"
#include "import/konwert7f.h"
#include "import/lostrows.h"
#include "import/olddetails.h"
#include "import/oldfirms.h"
#include "import/oldledger.h"
#include "import/oldsums.h"
#include "import/oldtable.h"
#include "import/oldusers.h"
#include "users/lostaccess.h"
#include <QFileInfo>
#include <bit>

// What the converter does with tables that were files of their own.

namespace {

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

/// Letters alone: numbers at the end of names tell versions of a column.
bool differInOneBit(const QString &one, const QString &other)
{
    int differences = 0;
    for (qsizetype i = 0; i < one.size() && one.size() == other.size(); ++i) {
        const uint bits = one[i].unicode() ^ other[i].unicode();
        if (bits != 0 && (one[i].isDigit() || !std::has_single_bit(bits)))
            return false;
        differences += bits != 0;
    }
    return one.size() == other.size() && differences == 1;
}

/// Of a file that has another table's name: one has all its columns, and its own few of them. Small tables are alike.
QString strangersName(const TableDef &declared, const QList<ColumnDef> &columns)
{
    constexpr int fewest = 5;
    const auto has = [](const TableDef &table, const QList<ColumnDef> &wanted) {
        return std::ranges::count_if(wanted, [&](const ColumnDef &one) { return table.column(one.name) != nullptr; });
    };
    if (columns.size() < fewest || 2 * has(declared, columns) >= columns.size())
        return {};
    for (const TableDef &table : Catalogue::instance().tables())
        if (has(table, columns) == columns.size())
            return table.name;
    return {};
}

/// Groups of fixed assets are numbered by the digit with which their symbols begin, so land has 0. Rows can't be taken
/// over with that: until they are, it has this one.
constexpr int landForNow = 10;

/// Where a header is damaged, the same table of another firm tells how it is built, or the empty one from which new
/// ones were made.
std::unique_ptr<OldTable> openOldTable(const QString &file)
{
    std::unique_ptr<OldTable> best;
    std::optional<Error> fault;
    const auto open = [&](const QString &like) {
        try {
            auto table = std::make_unique<OldTable>(file, like);
            const int rows = table->readableRows();
            const int before = best ? best->readableRows() : 0;
            if (!best || (rows > before && (before == 0 || rows == best->rowCount())) // more could be deleted ones
                || (rows == before && !best->areColumnsSure() && table->areColumnsSure()))
                best = std::move(table);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::Corrupt)
                throw;
            if (!fault)
                fault = error;
        }
    };
    open({});
    if (best && best->areColumnsSure() && best->readableRows() >= best->rowCount())
        return best;
    const QFileInfo table(file);
    const QString root = QFileInfo(table.path()).path();
    const bool isInstallation = table.dir().dirName().compare("BIN", Qt::CaseInsensitive) == 0;
    for (const QString &folder : isInstallation ? QStringList{"DB/BIN"} : firmFolderNames(root) + QStringList{"DB"})
        if (const QString twin = findPath(root + '/' + folder + '/' + table.fileName());
            twin != file && QFileInfo(twin).isFile())
            open(twin);
    if (!best)
        throw *fault;
    return best;
}

bool hasBooks(Database &draft, const QString &folder)
{
    return std::ranges::any_of(tablesOfFolder(folder), [&](const QString &table) {
        return hasRows(draft, draft.schema(folder) + '.' + quotedName(table));
    });
}

} // namespace

/// As they are, in the place of the declared ones.
void TKonwert7F::takeOldTables(Database &draft, const QString &source, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    const UsesCountedByHand later(draft);
    m_damaged.clear();
    m_renumbered.clear();
    m_columns.clear();
    const QMap<QString, QString> files = oldTablesIn(source);
    m_files = files.keys();
    for (const QFileInfo &file : filesMatching(source + "/*.db")) {
        const QString table = PolishUpperCase(file.completeBaseName());
        if (files.contains(table) && files[table] != file.filePath())
            faults.add(name + '/' + table,
                       QString("są dwa zbiory, %1 i %2. Przeniesiono nowszy, %2")
                           .arg(file.fileName(), QFileInfo(files[table]).fileName()));
    }
    QList<DoubtfulRows> doubtful;
    for (const char *table : {"USERS", "RIGHTS"})
        if (name == "BIN" && !files.contains(table))
            m_damaged << table;
    for (const auto &[table, file] : files.asKeyValueRange()) {
        const TableDef *declared = Catalogue::instance().find(table);
        if (!m_plainCopies.contains(table, Qt::CaseInsensitive)
            && !(declared && tablesOfFolder(folder).contains(declared->name)))
            continue;
        if (onTable)
            onTable(file);
        try {
            if (DoubtfulRows rows = takeOldTable(draft, folder, declared ? declared->name : table, file);
                !rows.rows.isEmpty())
                doubtful << std::move(rows);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::Corrupt)
                throw;
            m_damaged << table;
            faults.add(name + '/' + table, "nie można go odczytać, tabela będzie pusta. " + error.message);
        }
    }
    passNamedKeys(draft, folder);
    for (const DoubtfulRows &rows : doubtful)
        numberDoubtfulRows(draft, folder, rows);
    if (name == "BIN") {
        m_users = completeOldUsers(draft, faults);
        if (!sourceFolders.isEmpty())
            placeOldFirms(draft, sourceFolders, m_renumbered.value("FIRM").keys(), faults);
    }
    renumberUsers(draft, folder, m_users);
}

/// Answers rows without a key, or with that of another one.
TKonwert7F::DoubtfulRows TKonwert7F::takeOldTable(Database &draft, const QString &folder, const QString &table,
                                                  const QString &file)
{
    const auto opened = openOldTable(file);
    OldTable &old = *opened;
    const TableDef *declared = Catalogue::instance().find(table);
    const QString place = QFileInfo(folder).fileName() + '/' + table;
    TableDef made;
    made.name = table;
    made.columns = old.columns();
    if (declared) {
        if (const QString kind = strangersName(*declared, made.columns); !kind.isEmpty())
            throw Error(ErrorKind::Corrupt, file + " to tabela " + kind);
        restoreColumnNames(place, *declared, made.columns);
    }
    DoubtfulRows doubtful{.table = table};
    for (const ColumnDef &column : made.columns) {
        doubtful.columns << column.name;
        if (samePolishText(column.name, declared ? declared->key : "@I"))
            doubtful.key = made.key = column.name;
    }
    m_columns[table] = doubtful.columns;
    replaceTable(draft, folder, made, old.lastKey() <= greatestOldKey ? old.lastKey() : 0);
    doubtful.insert =
        QString("INSERT INTO %1.%2 VALUES(?%3)")
            .arg(draft.schema(folder), quotedName(table), QString(",?").repeated(made.columns.size() - 1));
    const qsizetype key = doubtful.columns.indexOf(made.key);
    QSet<int> keys;
    Transaction together(draft, folder);
    const QStringList found = old.read([&](const QVariantList &row) {
        const bool isLand = table == "GKST" && key >= 0 && !row[key].isNull() && row[key].toInt() == 0;
        const int number = isLand ? landForNow : key < 0 ? 0 : row[key].toInt();
        if (key >= 0 && (number <= 0 || number > greatestOldKey || keys.contains(number))) {
            doubtful.rows << row;
            return;
        }
        keys.insert(number);
        QVariantList taken = row;
        if (isLand)
            taken[key] = landForNow;
        draft.exec(doubtful.insert, taken);
    });
    together.commit();
    for (const QString &fault : found)
        faults.add(place, fault);
    if (!found.isEmpty())
        m_damaged << table;
    return doubtful;
}

/// They get new keys, which no other table names.
void TKonwert7F::numberDoubtfulRows(Database &draft, const QString &folder, const DoubtfulRows &doubtful)
{
    const QString place = QFileInfo(folder).fileName() + '/' + doubtful.table;
    QStringList same{"1=1"};
    for (const QString &name : doubtful.columns)
        if (name != doubtful.key)
            same << QString("o.%1 IS t.%1").arg(quotedName(name));
    const QString deleteTwin =
        QString("DELETE FROM %1.%2 AS t WHERE t.%3=?1 AND EXISTS(SELECT 1 FROM %1.%2 o WHERE o.%3=?2 AND %4)")
            .arg(draft.schema(folder), quotedName(doubtful.table), quotedName(doubtful.key), same.join(" AND "));
    const qsizetype key = doubtful.columns.indexOf(doubtful.key);
    int free = draft.nextKey(folder, doubtful.table, int(doubtful.rows.size()));
    Transaction together(draft, folder);
    for (QVariantList row : doubtful.rows) {
        const QString was = rowInWords(doubtful.columns, row);
        const int before = row[key].toInt();
        row[key] = free;
        draft.exec(doubtful.insert, row);
        if (draft.exec(deleteTwin, {free, before}) > 0) {
            faults.add(place, "ta sama pozycja jest dwa razy, przeniesiono ją raz: " + was);
        } else {
            m_renumbered[doubtful.table].insert(free, before);
            faults.add(place, QString("powtórzony lub brakujący numer, nowy: %1. Pozycja: %2").arg(free).arg(was));
        }
        ++free;
    }
    together.commit();
}

/// One turned bit in a column's name would lose all its values: the name that is missing for it takes its place.
void TKonwert7F::restoreColumnNames(const QString &place, const TableDef &declared, QList<ColumnDef> &columns)
{
    for (ColumnDef &column : columns) {
        if (const ColumnDef *known = declared.column(column.name)) {
            column.name = known->name; // SQL tells Polish capitals from small letters
            continue;
        }
        for (const ColumnDef &wanted : declared.columns)
            if (differInOneBit(column.name, wanted.name) && !findNamed(columns, wanted.name)) {
                faults.add(place, "uszkodzona nazwa pola " + column.name + ", odczytano jako " + wanted.name);
                column.name = wanted.name;
                break;
            }
    }
}

/// Tables that no other one belongs to, and that each folder has had ever since: what others hold tells whether this
/// one had rows.
void TKonwert7F::tellMissingFiles(Database &draft, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    const auto isGone = [&](const char *table, const QString &others) {
        return !m_files.contains(table) && hasRows(draft, draft.schema(folder) + '.' + others);
    };
    const auto tell = [&](const char *table, const char *what) { faults.add(name + '/' + table, what); };
    if (name == "BIN") {
        if (isGone("RIGHTS", R"("USERS" WHERE "@IRights" NOT IN (SELECT "@I" FROM bin."RIGHTS"))"))
            tell("RIGHTS", "brak zbioru. Grupy użytkowników i ich prawa trzeba nadać na nowo");
        if (isGone("PIT5", "\"OWNERS\""))
            tell("PIT5", "brak zbioru. Miesiące właścicieli (PIT-5) nie zostaną przeniesione");
        if (m_columns["FIRM"].contains("Vat7D") && isGone("VATTYPE", "\"FIRM\"")) // it is the older one
            tell("VATTYPE", "brak zbioru. Okresy VAT firm trzeba sprawdzić: będą takie jak stan z ich kart");
        return;
    }
    if (!m_files.contains("KSIEGA") && !isGone("KSIEGA", "\"KSIEGPOZ\"") && hasBooks(draft, folder))
        tell("KSIEGA", "brak zbioru. Jeśli firma prowadziła księgę, jej katalog jest niepełny");
    if (isGone("VAT7", "\"KSIEGVAT\""))
        tell("VAT7", "brak zbioru. Deklaracje VAT-7 nie zostaną przeniesione");
    if (!Libraries::of(m_withGeneralData ? draft : database(), firmOfFolder(folder)).contractors
        && isGone("KONTRAH", R"("KSIEGA" WHERE "@IKontrah">0)"))
        tell("KONTRAH", "brak zbioru, choć dokumenty mają kontrahentów. Trzeba ich wpisać na nowo");
}

void TKonwert7F::completeOldFolder(Database &draft, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    for (const auto &[table, numbers] : m_renumbered.asKeyValueRange())
        if (Catalogue::instance().find(table))
            shareOldDetails(draft, folder, table, numbers, faults);
    if (name != "BIN")
        restoreOldKeys(draft, folder, m_renumbered.value("KSIEGA"), faults);
    tellLostRows(draft, folder, m_files, faults);
    tellMissingFiles(draft, name);
    passNamedKeys(draft, folder);
    if (name != "BIN") {
        tellWrongSums(draft, folder, faults);
        return completeOldLedger(draft, folder, m_withGeneralData ? draft : database(),
                                 m_columns["KSIEGA"].contains("DoZaplatyWaluta"));
    }
    draft.exec(R"(UPDATE bin."GKST" SET "@I"=0 WHERE "@I"=?1)", {landForNow});
    const bool hasCurrencies = !draft.value(R"(SELECT 1 FROM bin."WALUTY" LIMIT 1)").isNull();
    addFirstRows(draft,
                 hasCurrencies ? QStringList{"KRAJ", "FORMA"} // else it is older than they are
                               : QStringList{"KRAJ", "FORMA", "WALUTY", "WALPOZ"});
    completeOldGeneralData(draft);
    m_lostUsers = m_damaged.contains("USERS");
    for (const QString &note : restoreAccess(draft, m_damaged))
        faults.add("BIN/USERS", note);
    // What the passwords were can't be told: everybody sets a new one.
    draft.exec(R"(UPDATE bin."USERS" SET "Haslo"=NULL,"@PassChange"=1)");
    m_withoutPasswords = true;
}

void TKonwert7F::completeOldInstallation(const QStringList &folders)
{
    if (!m_withoutPasswords) // its tables were no files
        return;
    Database draft(m_draft);
    draft.setDurable(false);
    const UsesCountedByHand later(draft);
    QStringList inUse;
    for (const QString &name : folders)
        if (const QString folder = m_draft + '/' + name; firmOfFolder(folder) > 0 && hasBooks(draft, folder))
            inUse << folder;
    for (const QString &note : restoreFirms(draft, inUse))
        faults.add("BIN/FIRM", "katalogi bez firmy. " + note);
    for (const QString &folder : inUse)
        tellMissingRows(draft, folder, faults);
    if (m_lostUsers)
        restoreOldUsers(draft, inUse + QStringList{draft.installationFolder()}, faults);
}

void TKonwert7F::fillRequired(Field &field)
{
    const bool isText = field.type() == FieldType::Text || field.type() == FieldType::Memo;
    if (field.type() == FieldType::Date)
        field = QDate(1900, 1, 1); // in nobody's month
    else
        field.setValue(isText ? QVariant(m_missing.nextFiller()) : QVariant(0));
}

/// What a row must have and hasn't.
void TKonwert7F::fillRequired(const QString &place, const Table &old, Field &field)
{
    if (const Field *before = old.findField(field.name()); before && field.type() == FieldType::Text)
        field = m_missing.nextFiller(old.database(), old.databaseName(), old.tableName(), before->name());
    else
        fillRequired(field);
    faults.add(
        place,
        QString("puste pole %1, teraz \"%2\". Pozycja: %3").arg(field.name(), field.asString(), rowInWords(old)));
}

/// Of two rows of one name both come: firms, groups, descriptions. A bank's number can't be another one, so the second
/// bank has none.
void TKonwert7F::makeUnique(const QString &place, Field &field, bool anyCase, QSet<QString> &taken)
{
    const auto asCompared = [&] { return anyCase ? PolishUpperCase(field.asString()) : field.asString(); };
    const QString before = field.asString();
    const bool isNumber = field.name().startsWith("Nr ");
    for (int n = 2; !field.isNull() && taken.contains(asCompared()); ++n) {
        const QString number = " (" + QString::number(n) + ')';
        if (isNumber)
            field.clear();
        else
            field =
                before.left(before.size() + number.size() > field.size() ? field.size() - number.size() : before.size())
                + number;
    }
    taken.insert(asCompared());
    if (field.asString() != before)
        faults.add(place, QString("powtórzone pole %1: %2, teraz \"%3\"").arg(field.name(), before, field.asString()));
}

/// Doubtful rows and values are noted and stop nothing.
void TKonwert7F::forgive(FieldRules &rules, const QString &place, const QString &table)
{
    QString unique; ///< a text that only one row may have
    bool anyCase = false;
    for (const IndexDef &index : Catalogue::instance().find(table)->indexes)
        if (index.unique && index.fields.size() == 1
            && Catalogue::instance().find(table)->column(index.fields.first())->type == FieldType::Text) {
            unique = index.fields.first();
            anyCase = index.caseInsensitive;
        }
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
        if (const QString text = oldField.asString(); field.type() == FieldType::Text && field.size() > 0
            && text.size() > field.size() && !row.findField(field.name() + "_7")) // a wider column has all of it
            faults.add(place, QString("za długie pole %1, skrócone: %2").arg(field.name(), text));
        if (field.required && field.isNull())
            fillRequired(place, old, field);
        if (field.name() == unique)
            makeUnique(place, field, anyCase, taken);
    };
    rules.refused = [=, this](const Table &old, const Error &error) {
        if (error.kind != ErrorKind::KeyViolation && error.kind != ErrorKind::FieldRequired)
            tellRefused(table, old, error);
        faults.add(place, "pozycja zostanie pominięta (" + reasonOf(error) + "): " + rowInWords(old));
    };
}
