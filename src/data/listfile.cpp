#include "data/listfile.h"

#include "base/codepages.h"
#include "base/files.h"
#include "core/exceptions.h"
#include "engine/values.h"
#include <QDate>
#include <QStringDecoder>

int ListFile::place(const QString &column) const
{
    const auto found =
        std::ranges::find(columns, foldedName(column), [](const ColumnDef *c) { return foldedName(c->name); });
    return found == columns.end() ? -1 : int(found - columns.begin());
}

static QStringList linesOf(const QString &file)
{
    const QByteArray bytes = readFile(file);
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    QString text = utf8(bytes);
    if (utf8.hasError())
        text = decodeWin1250(bytes);
    return text.remove(u'\r').split(u'\n');
}

static QString unquoted(const QString &cell)
{
    const QString text = cell.trimmed();
    return text.size() > 1 && text.startsWith(u'"') && text.endsWith(u'"')
        ? text.mid(1, text.size() - 2).replace("\"\"", "\"")
        : text;
}

static QVariant valueOf(const QString &text, const ColumnDef &column)
{
    if (column.type == FieldType::Date)
        if (const QDate day = QDate::fromString(text, Qt::ISODate); day.isValid())
            return day;
    return convertedValue(text, column.type, column.size, column.name);
}

ListFile readListFile(const QString &file, const TableDef &table)
{
    ListFile list;
    const QStringList lines = linesOf(file);
    int at = 0;
    try {
        for (const QString &name : lines.first().split(u';')) {
            list.columns << table.column(unquoted(name));
            if (!list.columns.last())
                throw Error("nieznana kolumna " + name);
        }
        for (at = 1; at < lines.size(); ++at) {
            if (lines[at].trimmed().isEmpty())
                continue;
            const QStringList cells = lines[at].split(u';');
            if (cells.size() != list.columns.size())
                throw Error("inna liczba kolumn niż w pierwszym wierszu");
            QVariantList row;
            for (int i = 0; i < cells.size(); ++i)
                row << valueOf(unquoted(cells[i]), *list.columns[i]);
            list.rows << row;
        }
    } catch (const Error &error) {
        throw Error("wiersz " + QString::number(at + 1) + ": " + translateError(error).text);
    }
    if (list.rows.isEmpty())
        throw Error("brak pozycji");
    return list;
}
