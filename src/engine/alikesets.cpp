/*
 * Gathers rows into sets by the bytes of what they say and keeps running numbers for each set. The
 * constructor splits the letters into those that tell sets apart and those that are reckoned;
 * `add` finds or makes the set and merges the numbers of a row into it. The numbers of the sets
 * stand in one flat list, `m_width` for each set, at the place that the hash holds. `toBytes`
 * writes what the constructor with parts reads back through `add`.
 */
#include "engine/alikesets.h"

#include <algorithm>
#include <cstring>

AlikeSets::AlikeSets(const QByteArray &types)
    : m_types(types), m_said(std::ranges::find_if(types, [](char type) { return QByteArrayView("kca").contains(type); })
                             - types.begin())
{
    // "nvkca" says two columns and has a width of 4: one number for "k", two for "c", one for "a".
    for (const char type : QByteArrayView(types).sliced(m_said))
        m_width += type == 'c' ? 2 : 1;
}

AlikeSets::AlikeSets(const QByteArray &types, const std::vector<QByteArray> &parts) : AlikeSets(types)
{
    QByteArray numbers(m_width * qsizetype(sizeof(qint64)), 0); // not all stand where numbers do
    for (const QByteArray &bytes : parts)
        for (const char *at = bytes.constData(), *end = at + bytes.size(); at < end;) {
            qsizetype size = 0;
            std::memcpy(&size, at, sizeof size);
            at += sizeof size;
            std::memcpy(numbers.data(), at + size, size_t(numbers.size()));
            add(QByteArray::fromRawData(at, size), reinterpret_cast<const qint64 *>(numbers.constData()));
            at += size + numbers.size();
        }
}

QByteArray AlikeSets::toBytes() const
{
    QByteArray bytes;
    const auto append = [&bytes](const auto *first, qsizetype count) {
        bytes.append(reinterpret_cast<const char *>(first), count * qsizetype(sizeof *first));
    };
    for (const auto &[said, place] : m_places.asKeyValueRange()) {
        const qsizetype size = said.size();
        append(&size, 1);
        append(said.constData(), size);
        append(m_numbers.constData() + place * m_width, m_width);
    }
    return bytes;
}

void AlikeSets::add(const QByteArray &said, const qint64 *numbers)
{
    const auto known = m_places.constFind(said);
    if (known == m_places.constEnd()) {
        // What is said may be lent, as the constructor with parts does, so the hash gets its own
        // copy. The new place is the count of sets before it, which is where the numbers appended
        // next begin.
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
            // With 2 numbers so far and 7 the last, a row with 7 adds 1 - 1, and one with 9 makes
            // it 3. The last number is compared before it is replaced.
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
