/*
 * Turns the texts that describe the tables into definitions to be found by name. Each text is read
 * line by line into tables, columns, indexes, lookups and references, while the rules for rows go
 * into a hash beside the catalogue. Places and keys are set once the texts are read; then shared
 * values and lookups are resolved, since they may name tables that come later. `instance` makes
 * the catalogue at its first call, and `rowRulesOf` calls it first so that the hash is filled.
 */
#include "engine/catalogue.h"

#include "base/errors.h"
#include "engine/lookups.h"
#include "engine/rowrules.h"
#include <QDir>
#include <QFile>
#include <QRegularExpression>

namespace {

constexpr std::pair<const char *, FieldType> words[] = {
    {"text", FieldType::Text},          {"smallint", FieldType::Smallint}, {"integer", FieldType::Integer},
    {"word", FieldType::Word},          {"autoinc", FieldType::Autoinc},   {"boolean", FieldType::Boolean},
    {"float", FieldType::Float},        {"currency", FieldType::Currency}, {"date", FieldType::Date},
    {"time", FieldType::Time},          {"datetime", FieldType::DateTime}, {"memo", FieldType::Memo},
    {"rich", FieldType::FormattedMemo}, {"graphic", FieldType::Graphic},   {"blob", FieldType::Blob},
    {"bytes", FieldType::Bytes},        {"rate", FieldType::Currency},
};

QStringList splitTrimmed(const QString &text, QChar separator)
{
    // Empty parts stay, so that in "KSIEGA | firm | | note" the note is still the fourth.
    QStringList parts = text.split(separator);
    for (QString &part : parts)
        part = part.trimmed();
    return parts;
}

/// By table. The catalogue fills it while it reads its texts.
QHash<QString, RowRules> &rowRules()
{
    static QHash<QString, RowRules> rules;
    return rules;
}

Error unknownWord(const QString &word)
{
    return Error(ErrorKind::InvalidValue, QStringLiteral("Nieznane słowo w opisie tabel: ") + word);
}

FieldType typeOf(const QString &word)
{
    for (const auto &[name, type] : words)
        if (word == QLatin1String(name))
            return type;
    throw unknownWord(word);
}

Folder folderOf(const QString &word)
{
    return word == QLatin1String("installation") ? Folder::Installation
        : word == QLatin1String("firm")          ? Folder::Firm
        : word == QLatin1String("either")        ? Folder::Either
                                                 : throw unknownWord(word);
}

/// An error in what `read` reads tells the place.
auto told(const QString &place, const auto &read)
{
    try {
        return read();
    } catch (const Error &error) {
        // The kind stays the same, and the place follows on a line of its own.
        throw Error(error.kind, error.message + QStringLiteral("\r\n") + place);
    }
}

/// "text 40 !"
void readType(const QString &text, ColumnDef &column)
{
    QStringList parts = text.split(u' ', Qt::SkipEmptyParts);
    // The "!" is taken out first, so the type is the first word left and the size the second.
    // Without a size `toInt` gives 0.
    column.required = parts.removeAll(QStringLiteral("!")) > 0;
    column.type = typeOf(parts.value(0));
    column.isRate = parts.value(0) == QLatin1String("rate");
    column.size = parts.value(1).toInt();
}

} // namespace

QString foldedName(const QString &name)
{
    return PolishUpperCase(name.trimmed());
}

QString tableNameOf(const QString &file)
{
    const QString name = foldedName(file);
    return name.endsWith(QLatin1String(".DB")) ? name.chopped(3) : name;
}

QString quotedName(const QString &name)
{
    const QString inside = name.contains(u'"') ? QString(name).replace(u'"', QLatin1String("\"\"")) : name;
    return u'"' + inside + u'"';
}

const ColumnDef *TableDef::column(const QString &name) const
{
    const auto place = m_places.constFind(foldedName(name));
    return place == m_places.constEnd() ? nullptr : &columns[*place];
}

const IndexDef *TableDef::index(const QString &name) const
{
    return findNamed(indexes, name.trimmed());
}

// Q_INIT_RESOURCE can't be used inside a namespace, so this function has to stand outside the
// unnamed one.
static QStringList ownTexts()
{
    Q_INIT_RESOURCE(tables);
    const QDir folder(QStringLiteral(":/tables"));
    QStringList texts;
    for (const QString &name : folder.entryList()) {
        QFile file(folder.filePath(name));
        if (!file.open(QIODevice::ReadOnly))
            throw Error(ErrorKind::FileError, QStringLiteral("Brak opisu tabel: ") + name);
        texts.append(QString::fromUtf8(file.readAll()));
    }
    return texts;
}

const Catalogue &Catalogue::instance()
{
    static const Catalogue catalogue(ownTexts());
    return catalogue;
}

Catalogue::Catalogue(const QStringList &texts)
{
    for (const QString &text : texts)
        read(text);
    for (int i = 0; i < m_tables.size(); ++i) {
        TableDef &table = m_tables[i];
        // The number must not fall when something goes. A table with three columns counts 4; with
        // one of them marked "gone" it counts 3 here and 2 in `read`, together 5. Calculated
        // fields aren't counted.
        m_version += 1 + int(table.columns.size());
        m_places.insert(table.name, i);
        for (int place = 0; place < table.columns.size(); ++place) {
            const ColumnDef &column = table.columns[place];
            // Aliases lead to the same place as the name. Of two equal folded names the later one
            // wins.
            table.m_places.insert(foldedName(column.name), place);
            for (const QString &alias : column.aliases)
                table.m_places.insert(foldedName(alias), place);
        }
        // `column` looks into the places filled just above. A table without columns gets an empty
        // key.
        table.key = table.column(QStringLiteral("@I")) ? QStringLiteral("@I") : table.columns.value(0).name;
    }
    shareValues();
    resolveLookups();
}

void Catalogue::read(const QString &text)
{
    bool isTableGone = false;
    for (const QString &line : text.split(u'\n', Qt::SkipEmptyParts)) {
        if (line.startsWith(u'#'))
            continue;
        const QStringList parts = splitTrimmed(line, u'|');
        const bool isOfTable = line.startsWith(u' '), isGone = parts.value(1) == QLatin1String("gone");
        // Changes only at a line at the margin, so the indented lines below a table that is gone
        // are skipped with it. Each of them counts 2 as well, so taking them out would lower the
        // version.
        if (!isOfTable)
            isTableGone = isGone;
        if (isGone || isTableGone) {
            m_version += 2; // one for its coming
            continue;
        }
        if (isOfTable) {
            // An indented line goes to the table read last, so the first line that isn't a remark
            // has to begin a table.
            told(m_tables.last().name + u':' + line, [&] { readTableLine(line.trimmed(), m_tables.last()); });
            continue;
        }
        TableDef table;
        table.name = parts.value(0);
        table.folder = told(line, [&] { return folderOf(parts.value(1)); });
        table.label = parts.value(2);
        m_tables.append(table);
    }
}

void Catalogue::readTableLine(const QString &line, TableDef &table)
{
    if (line.startsWith(QLatin1String("= "))) {
        // Goes to the last stored column, so this line has to follow its column directly. After a
        // "calc" line it would still reach the stored column before that.
        table.columns.last().values = splitTrimmed(line.mid(2), u';');
        return;
    }
    const QStringList parts = splitTrimmed(line, u'|');
    const QString &first = parts.first();
    if (first.startsWith(QLatin1String("index "))) {
        IndexDef index;
        index.name = first.mid(6).trimmed();
        index.fields = splitTrimmed(parts.value(1), u';');
        // All that follows "where " is the condition, so such an index can't have "unique" or the
        // other words. The condition can't hold a "|" either, because the line is already split
        // there.
        if (const QString options = parts.value(2); options.startsWith(QLatin1String("where "))) {
            rowRules()[table.name].indexed[index.name] = options.mid(6);
            table.indexes.append(index);
            return;
        }
        QStringList options = parts.value(2).split(u' ', Qt::SkipEmptyParts);
        index.unique = options.removeAll(QStringLiteral("unique")) > 0;
        index.caseInsensitive = options.removeAll(QStringLiteral("nocase")) > 0;
        index.descending = options.removeAll(QStringLiteral("descending")) > 0;
        // The known words are taken out above; whatever is left isn't one.
        if (!options.isEmpty())
            throw unknownWord(options.first());
        table.indexes.append(index);
    } else if (first.startsWith(QLatin1String("lookup "))) {
        LookupDef lookup;
        lookup.name = first.mid(7).trimmed();
        // "@IBank.Nazwa" is split at its first point: the key is "@IBank" and the result "Nazwa".
        lookup.key = parts.value(1).section(u'.', 0, 0);
        lookup.result = parts.value(1).section(u'.', 1);
        lookup.label = parts.value(2);
        table.lookups.append(lookup);
    } else if (first.startsWith(QLatin1String("own "))) {
        // Several "own" lines add up, while a later "guarded", "detail" or "closed" line replaces
        // the earlier one.
        rowRules()[table.name].own += splitTrimmed(first.mid(4), u';');
    } else if (first.startsWith(QLatin1String("guarded "))) {
        rowRules()[table.name].guarded = first.mid(8).trimmed();
    } else if (first.startsWith(QLatin1String("detail "))) {
        rowRules()[table.name].detail = first.mid(7).trimmed();
    } else if (first.startsWith(QLatin1String("closed "))) {
        rowRules()[table.name].closed = splitTrimmed(first.mid(7), u';');
    } else {
        ColumnDef column;
        const bool calculated = first.startsWith(QLatin1String("calc "));
        // "Nr = Numer" gives the name "Nr" and the alias "Numer". A calculated field keeps its
        // text whole and has no aliases.
        const QStringList names = calculated ? QStringList{first.mid(5).trimmed()} : first.split(QLatin1String(" = "));
        column.name = names.first().trimmed();
        column.aliases = names.mid(1);
        readType(parts.value(1), column);
        column.label = parts.value(2);
        readReference(parts.value(3), table, column);
        (calculated ? table.calculated : table.columns).append(column);
    }
}

/// "=> BANK: note", or "-> KONTRAH if @Kontrahent else URZSKARB: note"
void Catalogue::readReference(const QString &note, const TableDef &table, ColumnDef &column)
{
    static const QRegularExpression form(QStringLiteral("^([-=])> (\\w+)(?: if (\\S+) else (\\w+))?"));
    // This needs no note and adds nothing to the references, so `referencesTo` doesn't find these
    // columns by it. A note of their own still replaces it.
    if (column.name == QLatin1String("@F6") || column.name == QLatin1String("@F7"))
        column.refersTo = QStringLiteral("USERS");
    const QRegularExpressionMatch told = form.match(note);
    if (!told.hasMatch())
        return;
    column.refersTo = told.captured(2);
    column.isCounted = told.captured(1) == QLatin1String("=");
    Reference reference{table.name, column.name, column.refersTo, column.isCounted};
    if (const QString other = told.captured(4); !other.isEmpty()) {
        const QString condition = quotedName(told.captured(3));
        // "-> KONTRAH if @Kontrahent else URZSKARB" makes two references: to URZSKARB where
        // "@Kontrahent" is 0 or null, and to KONTRAH where it is another number. So a row never
        // counts for both. The column itself keeps only KONTRAH in `refersTo`.
        m_references.append(
            {table.name, column.name, other, column.isCounted, QStringLiteral("coalesce(%1,0)=0").arg(condition)});
        reference.when = condition + QLatin1String("<>0");
    }
    m_references.append(reference);
}

/// A lookup shows a row that one of the columns names, or that an earlier lookup does.
void Catalogue::resolveLookups()
{
    for (TableDef &table : m_tables) {
        for (LookupDef &lookup : table.lookups) {
            const ColumnDef *key = table.column(lookup.key);
            // For "@IBank.Nazwa" the key is the column "@IBank", which refers to BANK, so `from`
            // is BANK. When the key is a lookup, the column that it shows is taken instead, and
            // that has to refer to a table. A lookup has its `from` only after its own turn, so
            // one that is used as a key must be declared before. What can't be resolved keeps an
            // empty `from`.
            for (const LookupDef &earlier : std::as_const(table.lookups))
                if (const TableDef *from = earlier.name == lookup.key ? find(earlier.from) : nullptr)
                    key = from->column(earlier.result);
            if (const TableDef *from = key ? find(key->refersTo) : nullptr) {
                lookup.from = from->name;
                lookup.fromKey = from->key;
            }
        }
    }
}

QList<Reference> Catalogue::referencesTo(const QString &master) const
{
    QList<Reference> found;
    for (const Reference &reference : m_references)
        if (reference.master == master)
            found.append(reference);
    return found;
}

/// Fills in the texts that a column takes from another one.
void Catalogue::shareValues()
{
    for (TableDef &table : m_tables) {
        for (ColumnDef &column : table.columns) {
            // A column with the single text "as KSIEGPOZ.Vat%" gets the texts of that column as
            // they stand at this moment. A source that takes its own from elsewhere has to come
            // earlier. An unknown source leaves the column uncoded.
            if (column.values.size() != 1 || !column.values.first().startsWith(QLatin1String("as ")))
                continue;
            const QString source = column.values.first().mid(3);
            const TableDef *from = find(source.section(u'.', 0, 0));
            const ColumnDef *shared = from ? from->column(source.section(u'.', 1)) : nullptr;
            column.values = shared ? shared->values : QStringList();
        }
    }
}

const RowRules &rowRulesOf(const QString &table)
{
    // Static, because a reference to it is returned for tables without rules.
    static const RowRules none;
    Catalogue::instance();
    const auto rules = std::as_const(rowRules()).find(tableNameOf(table));
    return rules == rowRules().cend() ? none : *rules;
}

const TableDef *Catalogue::find(const QString &table) const
{
    const auto place = m_places.constFind(tableNameOf(table));
    return place == m_places.constEnd() ? nullptr : &m_tables[*place];
}
