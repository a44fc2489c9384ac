#include "engine/alikesets.h"

#include <QDataStream>
#include <QIODevice>
#include <algorithm>

AlikeSets::AlikeSets(const QByteArray &bytes)
{
    QDataStream(bytes) >> m_width >> m_places >> m_numbers;
}

QByteArray AlikeSets::toBytes() const
{
    QByteArray bytes;
    QDataStream(&bytes, QIODevice::WriteOnly) << m_width << m_places << m_numbers;
    return bytes;
}

void AlikeSets::add(const QByteArray &said, const qint64 *numbers)
{
    const auto known = m_places.constFind(said);
    if (known == m_places.constEnd()) {
        m_places.insert(QByteArray(said.constData(), said.size()), size());
        for (qsizetype i = 0; i < m_width; ++i)
            m_numbers.append(numbers[i]);
        return;
    }
    qint64 *sums = m_numbers.data() + *known * m_width;
    sums[key] = std::min(sums[key], numbers[key]);
    for (qsizetype i = count; i < m_width; ++i)
        sums[i] += numbers[i];
}

void AlikeSets::add(const AlikeSets &others)
{
    for (const auto &[said, place] : others.m_places.asKeyValueRange())
        add(said, others.at(place));
}
