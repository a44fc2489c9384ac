#include "maintenance/coding.h"

#include "base/inifile.h"
#include "engine/catalogue.h"
#include "engine/files/fileconnection.h"
#include <QHash>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QSet>

namespace {

/// Of these tables only some columns are coded; the others are public, or nothing works without them.
const QHash<QString, QStringList> &codedColumns()
{
    static const QHash<QString, QStringList> columns{
        {"FIRM", {"Imię os. reprez.", "Nazwisko os. reprez.", "Imię os. (PIT)", "Nazwisko os. (PIT)"}},
        {"BANKACC", {"Konto"}},
        {"NPRZELEW", {"Nazwa odbiorcy 1", "Nazwa odbiorcy 2", "Tytułem 1", "Tytułem 2"}},
        {"USERS", {}},
        {"URZSKARB", {}},
        {"BANK", {}},
        {"PREBANK", {}},
        {"PREUS", {}},
        {"GMN", {}},
        {"MSC", {}},
        {"POW", {}},
        {"WOJ", {}},
        {"KOD", {}},
        {"KRAJ", {}},
    };
    return columns;
}

class Codes {
public:
    QString of(const QString &text)
    {
        QString &code = m_codes[text];
        for (int tries = 0; code.isEmpty() && !text.isEmpty(); ++tries) {
            constexpr int patience = 50; // short texts run out of codes, and names must stay different
            const QString next = randomLike(text) + QString(tries / patience, u'z');
            if (!m_used.contains(next)) {
                m_used.insert(next);
                code = next;
            }
        }
        return code;
    }

private:
    /// Lines, words and the dashes in numbers stay to be seen.
    static QString randomLike(QString text)
    {
        static const QString kept = "\r\n \"'()[]{}-";
        for (QChar &character : text)
            if (character.isDigit())
                character = QChar(u'0' + QRandomGenerator::global()->bounded(10));
            else if (!kept.contains(character))
                character = QChar(u'a' + QRandomGenerator::global()->bounded(25));
        return text;
    }

    QHash<QString, QString> m_codes;
    QSet<QString> m_used;
};

/// The texts of a table that are coded, quoted.
QStringList textsOf(const TableDef &table)
{
    const auto listed = codedColumns().find(table.name);
    QStringList columns;
    for (const ColumnDef &column : table.columns)
        if (listed != codedColumns().end() ? listed->contains(column.name)
                                           : column.type == FieldType::Text || column.type == FieldType::Memo)
            columns << quotedName(column.name);
    return columns;
}

/// Calls `change` for every table that is there and has texts to code.
void forEachTable(FileConnection &file, const std::function<void(const TableDef &, const QStringList &texts)> &change)
{
    for (const QStringList &row : file.texts("SELECT name FROM sqlite_schema WHERE type='table'"))
        if (const TableDef *table = Catalogue::instance().find(row.first()); table && !textsOf(*table).isEmpty())
            change(*table, textsOf(*table));
}

} // namespace

void codeTexts(const QString &file)
{
    Codes codes;
    FileConnection copy(file);
    copy.addFunction("coded", [&codes](const QString &text) { return codes.of(text); });
    copy.setTemporary();
    copy.exec("BEGIN");
    copy.dropIndexes(); // while texts change, names that must differ may be the same for a moment
    for (const QStringList &row : copy.texts("SELECT name FROM sqlite_schema WHERE type='table'"
                                             " AND name NOT GLOB 'sqlite_*' AND name NOT GLOB 'lidvar_*'"))
        if (!Catalogue::instance().find(row.first())) // somebody's own: nothing tells what stands there
            copy.exec("DROP TABLE " + quotedName(row.first()));
    if (!copy.texts("SELECT 1 FROM sqlite_schema WHERE name='lidvar_halftyped'").isEmpty())
        copy.exec("DELETE FROM lidvar_halftyped WHERE length(before)>0"); // what stood there before a correction
    forEachTable(copy, [&](const TableDef &table, const QStringList &texts) {
        QStringList changes;
        for (const QString &column : texts)
            changes << column + "=coded(" + column + ')';
        copy.exec("UPDATE " + quotedName(table.name) + " SET " + changes.join(','));
    });
    if (!copy.texts("SELECT 1 FROM sqlite_schema WHERE name='USERS'").isEmpty())
        copy.exec(R"(UPDATE USERS SET "Haslo"=NULL)");
    copy.exec("COMMIT");
    copy.exec("VACUUM"); // else the texts would still stand in the file
}

void decodeTexts(const QString &file, const QString &own)
{
    FileConnection copy(file);
    copy.setTemporary();
    copy.exec("ATTACH '" + QString(own).replace("'", "''") + "' AS own");
    const QStringList present =
        copy.texts("SELECT group_concat(name) FROM own.sqlite_schema").first().first().split(',');
    copy.exec("BEGIN");
    copy.dropIndexes();
    const auto takeBack = [&](const QString &name, const QString &key, const QString &columns) {
        if (present.contains(name))
            copy.exec(QString("UPDATE %1 SET (%3)=(SELECT %3 FROM own.%1 o WHERE o.%2=%1.%2)"
                              " WHERE %2 IN (SELECT %2 FROM own.%1)")
                          .arg(quotedName(name), quotedName(key), columns));
    };
    forEachTable(copy, [&](const TableDef &table, const QStringList &texts) {
        if (!table.key.isEmpty())
            takeBack(table.name, table.key, texts.join(','));
    });
    if (!copy.texts("SELECT 1 FROM main.sqlite_schema WHERE name='USERS'").isEmpty())
        takeBack("USERS", "@I", R"("Haslo")");
    copy.exec("COMMIT");
}

/// A switch, a count, a date: any other text may name somebody, and so may a longer number.
static bool namesNobody(const QString &section, const QString &key, const QString &value)
{
    static const QRegularExpression secret("has[lł]o|password|account|konto|user|mail|host|[0-9]{9}",
                                           QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression plain(
        QRegularExpression::anchoredPattern(R"((-?\d{1,6}([.,]\d{1,6})?|\d\d-\d\d-\d{4}( \d\d:\d\d:\d\d)?)?)"));
    if (section == "Ogólne" && (key == "Nazwa programu" || key == "Wersja"))
        return true;
    return !secret.match(key).hasMatch() && plain.match(value).hasMatch();
}

QByteArray codedSettings(const QByteArray &ini)
{
    IniFile settings(ini);
    for (const QString &section : settings.sections()) {
        if (section.contains("Proxy", Qt::CaseInsensitive) || section == "Serwis" || section.contains("SQL"))
            settings.eraseSection(section);
        for (const QString &key : settings.keys(section))
            if (!namesNobody(section, key, settings.readString(section, key)))
                settings.deleteKey(section, key);
    }
    return settings.contents();
}

QByteArray decodedSettings(const QByteArray &ini, const IniFile &own)
{
    IniFile settings(ini);
    for (const QString &section : own.sections())
        for (const QString &key : own.keys(section))
            if (const QString value = own.readString(section, key);
                !namesNobody(section, key, value) && !settings.value(section, key))
                settings.write(section, key, value);
    return settings.contents();
}
