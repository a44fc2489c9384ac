#include "engine/knownanswers.h"

#include "engine/database_p.h"

static constexpr size_t answersKept = 32;
static constexpr size_t sizeAtMost = 2'000; ///< more is read by lists, which keep it themselves

void KnownAnswers::readsTable(const QString &schema, const QString &table)
{
    if (schema == QLatin1String("main") && table == QLatin1String("json_each"))
        return; // the list in its parameter
    if (schema == QLatin1String("main") || schema == QLatin1String("temp") || table.startsWith(QLatin1String("sqlite_"))
        || table.startsWith(QLatin1String("lidvar_")))
        m_foreseeable = false;
    else if (const std::pair read(schema, table); std::ranges::find(m_tables, read) == m_tables.end())
        m_tables.push_back(read);
}

void KnownAnswers::readsColumn(const QString &schema, const QString &table, const QString &column)
{
    readsTable(schema, table);
    if (column == QLatin1String("@UC"))
        readsTable(schema, Database::Private::usesOf(table));
}

void KnownAnswers::callsFunction(const QString &name)
{
    static const QStringList unforeseeable{"next_key",          "random",        "randomblob", "changes",
                                           "last_insert_rowid", "total_changes", "date",       "time",
                                           "datetime",          "julianday",     "strftime",   "unixepoch"};
    if (unforeseeable.contains(name.toLower()))
        m_foreseeable = false;
}

/// A key is the same one, however long its type is.
static bool sameValues(const QVariantList &one, const QVariantList &other)
{
    const auto isWhole = [](const QVariant &value) {
        return value.typeId() == QMetaType::Int || value.typeId() == QMetaType::LongLong;
    };
    return std::ranges::equal(one, other, [&](const QVariant &a, const QVariant &b) {
        return (a.metaType() == b.metaType() || (isWhole(a) && isWhole(b))) && a == b;
    });
}

const KnownAnswers::Answer *KnownAnswers::find(Database &database, const QVariantList &values, Extent extent, bool ours)
{
    if (!m_foreseeable || m_tables.empty())
        return nullptr;
    m_wanted = ours ? &m_ours : &m_all;
    Kept &kept = *m_wanted;
    const qint64 change = ours ? ownChange(database) : database.d().changeOf(m_tables);
    if (change != kept.change)
        kept = {change, {}, 0};
    const auto known = std::ranges::find_if(kept.answers, [&](const Answer &answer) {
        return answer.extent == extent && sameValues(answer.values, values);
    });
    return known == kept.answers.end() ? nullptr : &*known;
}

void KnownAnswers::keep(Answer answer, size_t size)
{
    if (!m_foreseeable || m_tables.empty() || size > sizeAtMost)
        return;
    Kept &kept = *m_wanted;
    if (kept.answers.size() < answersKept) {
        kept.answers.push_back(std::move(answer));
        return;
    }
    kept.answers[kept.oldest] = std::move(answer);
    kept.oldest = (kept.oldest + 1) % answersKept;
}

qint64 KnownAnswers::ownChange(Database &database) const
{
    qint64 sum = 0; // each of them only grows
    for (const auto &[schema, table] : m_tables)
        sum += database.d().bySchema(schema).opening + database.d().bySchema(schema).ownWrites.value(table);
    return sum;
}
