#include "import/bufferfile/names.h"

#include "base/clock.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/session.h"
#include "currencies/currencylist.h"
#include "engine/table.h"

namespace {

/// "US Bolesławiec" and "BOLESŁAWIEC" are one office.
QString NormalizeTaxOfficeName(const QString &name)
{
    QString plain = PolishUpperCase(name);
    plain.remove(u' ').remove(u'-');
    return plain.startsWith("US") ? plain.mid(2) : plain;
}

/// What the list of currencies hasn't counts as its first one.
QString currencyMeant(const QString &code)
{
    return currencyCode(currencyPlace(code)) == code ? code : currencyCode(0);
}

/// Its rows hold the place of their code in the list of currencies.
const QString currencies = "WALUTY";

} // namespace

void stampNewRow(Table &row)
{
    if (Field *author = row.findField("@F7"))
        *author = CurrentUserNumber();
    if (Field *moment = row.findField("@F7DataCzas"))
        *moment = Clock::now();
}

DictionaryRows::DictionaryRows(Database &database, const QString &folder, const Dictionary &dictionary)
    : m_database(database), m_folder(folder), m_dictionary(dictionary),
      m_width(Catalogue::instance().find(dictionary.table)->column(dictionary.columns.first())->size)
{
    for (const QVariantList &row : database.select(
             QString("SELECT \"@I\",%1 FROM %2.%3 ORDER BY \"@I\"")
                 .arg(quotedName(dictionary.columns.first()), database.schema(folder), quotedName(dictionary.table)))) {
        const QString name = dictionary.table == currencies ? currencyCode(row[1].toInt()) : row[1].toString();
        m_names.insert(row[0].toInt(), name);
        if (!m_keys.contains(compared(name))) // of two alike the first one is meant
            m_keys.insert(compared(name), row[0].toInt());
    }
}

QString DictionaryRows::compared(const QString &name) const
{
    const QString stored = m_width > 0 ? name.left(m_width) : name;
    return m_dictionary.compared ? m_dictionary.compared(stored) : stored;
}

QString DictionaryRows::name(const QVariant &key) const
{
    return m_names.value(key.toInt());
}

QVariant DictionaryRows::key(const QString &name) const
{
    const auto found = m_keys.find(compared(name));
    return name.isEmpty() || found == m_keys.end() ? QVariant() : QVariant(*found);
}

QVariant DictionaryRows::keyOrNew(const QString &text)
{
    const QString name = TrimRightChar(text, u' ');
    if (const QVariant known = key(name); !known.isNull() || name.isEmpty() || !m_dictionary.mayGrow)
        return known;
    Table rows(m_database, m_dictionary.table);
    rows.setDatabaseName(m_folder);
    rows.open();
    rows.append();
    for (const QString &column : m_dictionary.columns)
        rows[column].setValue(m_dictionary.table == currencies ? QVariant(currencyPlace(compared(name)))
                                                               : QVariant(name));
    stampNewRow(rows);
    rows.post();
    ++m_added;
    const int made = rows["@I"].asInteger();
    m_names.insert(made, name);
    m_keys.insert(compared(name), made);
    return made;
}

void BufferNames::add(Database &database, const QString &folder, const DictionaryRows::Dictionary &dictionary)
{
    m_dictionaries.try_emplace(dictionary.table, database, folder, dictionary);
}

BufferNames::BufferNames(Database &database)
{
    const QString general = database.installationFolder();
    add(database, general, {.table = "KRAJ", .columns = {"Nazwa"}, .mayGrow = false});
    add(database, general,
        {.table = "URZSKARB", .columns = {"Nazwa"}, .compared = NormalizeTaxOfficeName, .mayGrow = false});
    add(database, general, {.table = "FORMA", .columns = {"Forma", "FormaZaplacono"}});
    add(database, general, {.table = currencies, .columns = {"NAZWA_NUM"}, .compared = currencyMeant});
}

BufferNames::BufferNames(Database &database, const QString &groupsFolder, const QString &eventsFolder)
    : BufferNames(database)
{
    add(database, groupsFolder, {.table = "GRKONTR", .columns = {"Nazwa"}});
    add(database, eventsFolder, {.table = "ZDARZEN", .columns = {"Zdarzenie"}, .compared = [](const QString &name) {
                                     return PolishUpperCase(name);
                                 }});
    for (const QVariantList &event : database.select("SELECT \"@I\",\"@IKolumna\" FROM " + database.schema(eventsFolder)
                                                     + ".\"ZDARZEN\" WHERE \"@IKolumna\" IS NOT NULL"))
        m_columns.insert(event[0].toInt(), event[1].toInt());
}

DictionaryRows *BufferNames::find(const QString &table)
{
    const auto found = m_dictionaries.find(table);
    return found == m_dictionaries.end() ? nullptr : &found->second;
}

QVariant BufferNames::columnOfEvent(const QVariant &event) const
{
    const auto found = m_columns.find(event.toInt());
    return found == m_columns.end() ? QVariant() : QVariant(*found);
}
