#pragma once

#include <QList>
#include <QString>
#include <QStringList>

/// The type of a column. Money is `Currency` in C++ and a number in the file; dates and times are ISO text there.
enum class FieldType {
    Text,
    Smallint,
    Integer,
    Word,
    Autoinc,
    Boolean,
    Float,
    Currency,
    Date,
    Time,
    DateTime,
    Memo,
    FormattedMemo,
    Graphic,
    Blob,
    Bytes,
};

struct ColumnDef {
    QString name;
    FieldType type = FieldType::Text;
    int size = 0; ///< characters of a text, 0: any number
    QString label; ///< title for the user; "@" at its start hides the column
    bool required = false;
    QStringList values; ///< texts of a coded smallint, by value; empty when it is not coded
};

struct IndexDef {
    QString name; ///< as the user sees it: "wg Nazwy"; "" is the primary order, "Kolejność wprowadzania"
    QStringList fields;
    bool unique = false;
    bool descending = false;
    bool caseInsensitive = false;
};

/// A field that shows a column of another table: `result` of the row of `from` whose key is this row's `key`.
struct LookupDef {
    QString name;
    QString from;
    QString key;
    QString fromKey = QStringLiteral("@I");
    QString result;
};

/// Where a table lives. `Either`: the firm's settings choose (contractors shared by all firms).
enum class Folder { Installation, Firm, Either };

struct TableDef {
    QString name; ///< the old file's name in capitals, without ".DB": KSIEGA
    Folder folder = Folder::Firm;
    QString label; ///< title of its window
    QString key; ///< "@I" for most
    QList<ColumnDef> columns;
    QList<IndexDef> indexes;
    QList<LookupDef> lookups;

    const ColumnDef *column(const QString &name) const; ///< in any case, Polish letters included
};

/// The one declaration of every table: creates and upgrades the files and feeds fields, grids, messages and filters.
class Catalogue {
public:
    static const Catalogue &instance();

    /// Finds "KSIEGA", "ksiega" and "Ksiega.db". Null when there is no such table.
    const TableDef *find(const QString &table) const;
    const QList<TableDef> &tables() const { return m_tables; }
    int schemaVersion() const { return m_version; }

private:
    Catalogue();
    QList<TableDef> m_tables;
    int m_version = 1;
};
