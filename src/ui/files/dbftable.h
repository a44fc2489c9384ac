#pragma once

#include "engine/dataset.h"
#include "ui/files/dbfmemos.h"
#include "ui/files/dbfvalues.h"

/// A file of dBase III or IV, Clipper or FoxPro as an open dataset, without its deleted records. A file that is none of
/// these, or is cut or corrupt, throws when it is opened. A value that can't be read is null in its field, so that it
/// can be typed over.
///
/// Texts, numbers, dates and truths can be changed; each post or delete replaces the file whole. A file with indexes
/// can't be changed: they would no longer fit.
class DbfTable : public Dataset {
public:
    DbfTable(const QString &file, CodePage page);

    /// The code page that the file names; most name none. Only for Mazovia, which nobody can choose, it overrules
    /// `page`.
    std::optional<CodePage> markedPage() const;
    /// The value of a field in a row, from 0, as `dbfValue` reads it: an amount is exact here, whereas its field makes
    /// a floating-point number of it. Throws for one that can't be read, and names its record.
    QVariant exactValue(int row, const Field &field) const;

    int recordCount() const override { return int(m_records.size()); }
    bool canModify() const override;

protected:
    void openRows() override;
    void closeRows() override { }
    bool refreshRows() override { return false; }
    QVariant rowValue(int row, const Field &field) const override;
    Bookmark rowBookmark(int row) const override;
    int rowOf(const Bookmark &mark) const override;
    int find(const QString &fields, const QVariantList &values, LocateOptions options) override;
    void writeRow() override;
    int placeWritten() override;
    void deleteRow(int row) override;
    void dropDeleted(int row) override;

private:
    struct Column : DbfColumn {
        int offset = 0; ///< in the record
        int shortBit = -1; ///< Visual FoxPro: the bit of the record's flags that says that the text is shorter …
        int nullBit = -1; ///< … and the one that says that the value is null
    };

    void readHead();
    void readColumns();
    void placeColumns();
    void addFields();
    void findRecords();
    [[noreturn]] void damaged() const;
    qsizetype startOf(int record) const { return m_headSize + qsizetype(record) * m_recordSize; }
    bool isFlagged(int record, int bit) const;
    void store(const QByteArray &bytes);

    QString m_file;
    QByteArray m_bytes;
    CodePage m_page;
    mutable DbfMemos m_memos;
    int m_headSize = 0;
    int m_recordSize = 0;
    int m_stored = 0; ///< records, with the deleted ones
    QList<Column> m_columns;
    Column m_flags; ///< the hidden column with those bits
    QList<int> m_records; ///< the number of each row's record, from 0
};
