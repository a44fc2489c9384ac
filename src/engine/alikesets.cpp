#include "engine/alikesets.h"

#include <QDataStream>
#include <QIODevice>
#include <algorithm>

AlikeSets::AlikeSets(const QByteArray &types)
    : m_types(types), m_said(std::ranges::find_if(types, [](char type) { return QByteArrayView("kca").contains(type); })
                             - types.begin())
{
    for (const char type : QByteArrayView(types).sliced(m_said))
        m_width += type == 'c' ? 2 : 1;
}

AlikeSets::AlikeSets(const QByteArray &types, const std::vector<QByteArray> &parts) : AlikeSets(types)
{
    for (const QByteArray &bytes : parts) {
        QHash<QByteArray, qsizetype> places;
        QList<qint64> numbers;
        QDataStream stream(bytes);
        stream >> places >> numbers; // nothing where no row was
        for (const auto &[said, place] : places.asKeyValueRange())
            add(said, numbers.constData() + place * m_width);
    }
}

QByteArray AlikeSets::toBytes() const
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << m_places << m_numbers;
    return bytes;
}

void AlikeSets::add(const QByteArray &said, const qint64 *numbers)
{
    const auto known = m_places.constFind(said);
    if (known == m_places.constEnd()) {
        m_places.insert(QByteArray(said.constData(), said.size()), m_places.size());
        for (qsizetype i = 0; i < m_width; ++i)
            m_numbers.append(numbers[i]);
        return;
    }
    qint64 *sums = m_numbers.data() + *known * m_width;
    for (const char type : QByteArrayView(m_types).sliced(m_said)) {
        if (type == 'k') {
            *sums = std::min(*sums, *numbers);
        } else if (type == 'c') {
            const qint64 last = *++numbers;
            *sums += numbers[-1] - (sums[1] == last);
            *++sums = last;
        } else {
            *sums += *numbers;
        }
        ++sums;
        ++numbers;
    }
}

std::vector<qint64> AlikeSets::numbers() const
{
    std::vector<qint64> numbers;
    for (const auto &[said, place] : m_places.asKeyValueRange()) {
        if (!m_types.startsWith('v')) {
            const auto *first = reinterpret_cast<const qint64 *>(said.constData());
            numbers.insert(numbers.end(), first, first + m_said);
        }
        const qint64 *sum = m_numbers.constData() + place * m_width;
        for (const char type : QByteArrayView(m_types).sliced(m_said)) {
            numbers.push_back(*sum);
            sum += type == 'c' ? 2 : 1;
        }
    }
    return numbers;
}
