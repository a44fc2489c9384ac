#pragma once

#include <QSet>
#include <QVariantList>
#include <functional>
#include <optional>
#include <vector>

/// Reads rows from the bytes of a database file without SQLite, which gives up a whole file for its head and a whole
/// table for the page at its top. The layout is that of SQLite's "Database File Format"; nothing in it is trusted.
/// Pages have no check sums: a value that changed without harm to what holds it is read as it stands.
class FilePages {
public:
    struct Row {
        qint64 key = 0;
        QVariantList values; ///< null, qint64, double, QString or QByteArray; the key's column is null
    };
    using Rows = QList<Row>;

    explicit FilePages(QByteArray bytes);

    int userVersion() const; ///< 0 when the head of the file is damaged

    /// Hands over the rows of the table whose top is that page, a page at a time. False when a part of it is damaged.
    bool readTable(qint64 top, const std::function<void(const Rows &)> &take);
    /// Offers the pages with rows that no table read so far has reached; those that are taken are not offered again.
    void readStrays(const std::function<bool(const Rows &)> &take);

private:
    struct Page {
        bool leaf = false;
        bool whole = true;
        Rows rows; ///< of a page above others only the keys: the greatest one under each but the last
        QList<qint64> below;
    };

    bool hasHead() const;
    QByteArrayView bytesOf(qint64 page) const; ///< empty when the file has no such page
    QSet<qint64> freePages() const;
    std::optional<Page> parse(qint64 number) const;
    qsizetype parseCell(QByteArrayView bytes, Page &page) const;
    bool readBranch(qint64 number, qint64 above, qint64 upTo, int depth, const std::function<void(const Rows &)> &take);

    QByteArray m_bytes;
    qsizetype m_pageSize = 0;
    std::vector<bool> m_reached; ///< by the number of the page, from 1
    QSet<qint64> m_free;
};
