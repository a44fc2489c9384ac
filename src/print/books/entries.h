#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include <QDate>
#include <QString>
#include <array>

/// The amounts that a printed book adds up, by the index that its columns name; see sums.h.
class BookSums {
public:
    static constexpr int count = 14;

    Currency &operator[](int index) { return m_amounts.at(size_t(index)); }
    const Currency &operator[](int index) const { return m_amounts.at(size_t(index)); }
    Currency of(std::initializer_list<int> indexes) const; ///< what these add up to
    bool isZero() const { return *this == BookSums(); }

    BookSums &operator+=(const BookSums &other);
    friend BookSums operator+(BookSums a, const BookSums &b) { return a += b; }
    bool operator==(const BookSums &) const = default;

private:
    std::array<Currency, count> m_amounts;
};

/// A ledger entry, or the part of one that a VAT register holds on one day, as it is printed.
struct BookEntry {
    int id = 0; ///< "@I" in KSIEGA
    QDate date; ///< its place in the book: the entry's own, or the day on which the VAT is settled
    int lp = 0;
    EntryKind kind = EntryKind::None;
    QString document;
    QString contractor;
    QString nip;
    QString event; ///< the economic event, and behind it the entry's own text
    QString ownText;
    QString remarks;
    QDate issued, received, receivedOrSold, sold;
    bool receipt = false; ///< an invoice for a sale that a fiscal receipt has told already: it is summed apart
    bool badDebt = false; ///< a correction for an unpaid document
    int lines = 1; ///< of paper that it takes
    BookSums sums;
};
