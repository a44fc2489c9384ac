#include "import/bufferfile/known.h"

#include "base/mapped.h"
#include "engine/catalogue.h"

KnownRows::KnownRows(Database &database, const QString &folder, const QString &table, const QStringList &columns)
{
    QStringList names{R"("@I")"};
    for (const QString &column : columns) {
        names << quotedName(column);
        m_widths << Catalogue::instance().find(table)->column(column)->size;
    }
    for (const QVariantList &row : database.select("SELECT " + names.join(u',') + " FROM " + database.schema(folder)
                                                   + '.' + quotedName(table) + " ORDER BY \"@I\""))
        add(mapped(row.mid(1), &QVariant::toString), row[0].toInt());
}

QString KnownRows::identity(const QStringList &values) const
{
    QStringList texts;
    for (qsizetype i = 0; i < m_widths.size(); ++i)
        texts << values.value(i).left(m_widths[i]);
    return texts.join(u'\n');
}

int KnownRows::find(const QStringList &values) const
{
    return m_keys.value(identity(values));
}

void KnownRows::add(const QStringList &values, int key)
{
    if (const QString name = identity(values); !m_keys.contains(name))
        m_keys.insert(name, key);
}
