#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <vector>

/// Rows that say the same in some columns, gathered in one pass. A letter for each column tells what is made of it.
/// First come those by which rows differ:
///
///   n d t  a number, a date, the beginning of a text: as `numbersIn` answers them
///   v      any value, which isn't answered
///
/// then what each set of rows has:
///
///   k      the least number
///   c      how many different numbers; equal ones come together
///   a      the sum of ten-thousandths
class AlikeSets {
public:
    explicit AlikeSets(const QByteArray &types);
    AlikeSets(const QByteArray &types, const std::vector<QByteArray> &parts); ///< as SQL's `alike` answers them
    QByteArray toBytes() const;

    qsizetype saidColumns() const { return m_said; }
    /// The numbers of a row: two for "c", 1 and the number. What is said may be lent.
    void add(const QByteArray &said, const qint64 *numbers);
    std::vector<qint64> numbers() const; ///< of all sets, in any order

private:
    QByteArray m_types;
    qsizetype m_said; ///< so many of them
    qsizetype m_width = 0; ///< numbers of a set
    QHash<QByteArray, qsizetype> m_places; ///< of the sets, by what is said
    QList<qint64> m_numbers;
};
