#include "import/faultlist.h"

#include <QVariant>

void FaultList::add(const QString &table, const QString &fault)
{
    m_faults[table] << fault;
}

QString FaultList::text(qsizetype most) const
{
    QStringList lines;
    for (const auto &[table, faults] : m_faults.asKeyValueRange()) {
        for (const QString &fault : faults.first(std::min(most, faults.size())))
            lines << table + ": " + fault;
        if (faults.size() > most)
            lines << QString("%1: i inne (razem %2)").arg(table).arg(faults.size());
    }
    return lines.join("\r\n");
}

QString rowInWords(const QStringList &columns, const QVariantList &values)
{
    constexpr int most = 4;
    QStringList words;
    for (qsizetype i = 0; i < columns.size() && words.size() < most; ++i) {
        const QVariant &value = values.value(i);
        const int type = value.typeId();
        const bool tells = columns[i] == "@I"
            || (!columns[i].contains(u'@') && columns[i] != "Haslo"
                && (type == QMetaType::QString || type == QMetaType::QDate));
        if (const QString text = value.toString().simplified().left(40); tells && !text.isEmpty())
            words << columns[i] + ' ' + text;
    }
    return words.isEmpty() ? "pusta pozycja" : words.join(", ");
}
