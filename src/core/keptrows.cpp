#include "core/keptrows.h"

#include "base/errors.h"
#include "base/mapped.h"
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

} // namespace

QList<ColumnValues> readKeptRows(QDataStream &stream, const QString &table, bool withKeys)
{
    const TableDef &definition = *Catalogue::instance().find(table);
    QList<ColumnValues> rows;
    QSet<int> keys;
    quint32 count = 0;
    for (stream >> count; count > 0; --count) {
        ColumnValues row;
        quint32 values = 0;
        for (stream >> values; values > 0; --values) {
            QString name;
            stream >> name;
            const ColumnDef *column = definition.column(name);
            require(column);
            row.emplaceBack(column->name, convertedValue(readPlainValue(stream), column->type, column->size, name));
        }
        const QStringList columns = columnsOf(row);
        require(!row.isEmpty() && QSet(columns.begin(), columns.end()).size() == columns.size()
                && (rows.isEmpty() || columns == columnsOf(rows[0])));
        if (withKeys) {
            const int key = row[0].second.toInt();
            require(columns[0] == definition.key && !keys.contains(key));
            keys << key;
        }
        rows << row;
    }
    require(stream.status() == QDataStream::Ok);
    return rows;
}
