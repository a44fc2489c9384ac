#include "core/keptrows.h"

#include "base/errors.h"
#include "base/mapped.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/values.h"
#include <QDataStream>
#include <QIODevice>
#include <QSet>

namespace {

constexpr quint32 plainTypes[]{QMetaType::UnknownType, QMetaType::Bool,   QMetaType::Int,
                               QMetaType::LongLong,    QMetaType::Double, QMetaType::QString,
                               QMetaType::QByteArray,  QMetaType::QDate,  QMetaType::QDateTime};

void require(bool condition)
{
    if (!condition)
        throw Error(ErrorKind::InvalidValue, "Nie można odczytać danych sprzed poprawiania");
}

/// A list may hold lists, and these more, until there is no room for them.
QVariant readPlainValue(QDataStream &stream)
{
    quint32 type = 0;
    QDataStream(stream.device()->peek(sizeof type)) >> type;
    require(std::ranges::find(plainTypes, type) != std::end(plainTypes));
    QVariant value;
    stream >> value;
    return value;
}

QStringList columnsOf(const ColumnValues &row)
{
    return mapped(row, &std::pair<QString, QVariant>::first);
}

constexpr quint32 mostRows = 1000; ///< no document has so many, and what follows compares each with each

} // namespace

QByteArray readKeptBytes(const QString &place, int id)
{
    require(!hasRows(place + " AND length(before)>10000000", {id}));
    return listOf<QByteArray>("SELECT before FROM " + place, {id}).value(0);
}

QList<ColumnValues> readKeptRows(QDataStream &stream, const QString &table, const QStringList &columns)
{
    const TableDef &definition = *Catalogue::instance().find(table);
    QList<ColumnValues> rows;
    QSet<int> keys;
    quint32 count = 0;
    stream >> count;
    require(count <= mostRows);
    for (; count > 0; --count) {
        ColumnValues row;
        quint32 values = 0;
        for (stream >> values; values > 0; --values) {
            QString name;
            stream >> name;
            require(columns.contains(name));
            const ColumnDef &column = *definition.column(name);
            row.emplaceBack(name, convertedValue(readPlainValue(stream), column.type, column.size, name));
        }
        const QStringList names = columnsOf(row);
        require(!row.isEmpty() && QSet(names.begin(), names.end()).size() == names.size()
                && (rows.isEmpty() || names == columnsOf(rows[0])));
        if (columns[0] == definition.key) {
            const int key = row[0].second.toInt();
            require(names[0] == definition.key && !keys.contains(key));
            keys << key;
        }
        rows << row;
    }
    require(stream.status() == QDataStream::Ok);
    return rows;
}
