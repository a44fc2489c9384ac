#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>

/// Rows that say the same in some columns, gathered in one pass: for each such set the least key, how many rows there
/// are, and sums in ten-thousandths.
class AlikeSets {
public:
    static constexpr qsizetype key = 0, count = 1, firstSum = 2; ///< places among the numbers of a set

    explicit AlikeSets(qsizetype sums) : m_width(firstSum + sums) { }
    explicit AlikeSets(const QByteArray &bytes); ///< as `toBytes` answered them
    QByteArray toBytes() const;

    void add(const QByteArray &said, const qint64 *numbers); ///< of one row or of many; what is said may be lent
    void add(const AlikeSets &others);

    qsizetype size() const { return m_places.size(); }
    const qint64 *at(qsizetype place) const { return m_numbers.constData() + place * m_width; }

private:
    qsizetype m_width;
    QHash<QByteArray, qsizetype> m_places; ///< by what is said
    QList<qint64> m_numbers;
};
