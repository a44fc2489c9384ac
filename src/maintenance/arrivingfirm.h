#pragma once

#include "entries/vatstatus.h"
#include "firms/libraries.h"
#include "maintenance/firmcard.h"
#include <QHash>
#include <QVariant>

struct TableDef;

/// Firms' books from an archive, on their way into the open database, where other keys can mean the same rows: what
/// books name there is found by what it is, and made where it is missing.
///
/// Contractors, events and contracts that a firm shared stay shared when each that its books name is there under its
/// key. Otherwise they become the firm's own, as in every database that it is new in, and its card says so.
class ArrivingFirms {
public:
    struct Place {
        int number;
        int archivedNumber;
        bool isNew;
        QString card;
        std::vector<VatPeriod> vatPeriods; ///< where they come from
    };

    /// Adapts tables that still lie outside of the database. `card`: the folder of `writeFirmCard`. `number`: of the
    /// firm whose place they take, or a free one for a new firm.
    void add(const QString &card, int number, const QString &books);
    /// Writes what the installation is to get, in the transaction in which the books take their place.
    void store() const;

    const QList<Place> &places() const { return m_places; }
    const QStringList &withOwnLibraries() const { return m_withOwnLibraries; } ///< names of firms that shared theirs

private:
    struct Row {
        const TableDef *table;
        QVariantList values; ///< as the table's columns

        QVariant &operator[](const QString &column);
        const QVariant &operator[](const QString &column) const { return const_cast<Row &>(*this)[column]; }
    };
    class Arrival;

    QList<Place> m_places;
    QHash<QString, int> m_made; ///< the keys of missing rows, by what they are
    QList<Row> m_missing;
    QList<std::pair<int, Libraries>> m_libraries; ///< of firms whose card says otherwise
    QStringList m_withOwnLibraries;
};
