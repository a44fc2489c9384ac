#pragma once

#include <QHash>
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
    QString name{};
    FieldType type = FieldType::Text;
    int size = 0; ///< characters of a text, 0: any number
    QString label{}; ///< title for the user, "" for the name; "@" at its start hides the column
    bool required = false;
    QStringList values{}; ///< texts of a coded smallint, by value; empty when it is not coded
    QStringList aliases{}; ///< other names that stored filters and queries use
    QString refersTo{}; ///< the table whose rows it names by their key
    bool isCounted = false; ///< these rows count the uses that this column makes of them
    bool isRate = false; ///< told by "rate" for "currency": no money, so more than two decimals may be typed
};

/// `column` of `table` names rows of `master` by their key.
struct Reference {
    QString table{};
    QString column{};
    QString master{};
    bool counted = false; ///< "@UC" of the master's row tells how many do; one that is in use can't be deleted
    QString when = QStringLiteral("1"); ///< SQL: in which rows the column means this master
};

struct IndexDef {
    QString name{}; ///< as the user sees it: "wg Nazwy"; "" is the primary order, "Kolejność wprowadzania"
    QStringList fields{};
    bool unique = false;
    bool descending = false;
    bool caseInsensitive = false;
};

/// A field that shows a column of another table: `result` of the row of `from` whose `fromKey` is this row's `key`.
/// `key` and `result` may be lookups themselves.
struct LookupDef {
    QString name{};
    QString from{};
    QString key{};
    QString fromKey{};
    QString result{};
    QString label{};
};

/// Where a table lives. `Either`: the firm's settings choose (contractors shared by all firms).
enum class Folder { Installation, Firm, Either };

struct TableDef {
    QString name; ///< in capitals, without the ".DB" that users' queries add: KSIEGA
    Folder folder = Folder::Firm;
    QString label; ///< title of its window
    QString key; ///< "@I" for most
    QList<ColumnDef> columns;
    QList<IndexDef> indexes;
    QList<LookupDef> lookups;
    QList<ColumnDef> calculated; ///< fields that the table's owner computes

    const ColumnDef *column(const QString &name) const; ///< in any case, Polish letters included
    const IndexDef *index(const QString &name) const;

private:
    friend class Catalogue;
    QHash<QString, int> m_places; ///< of the columns, by folded name
};

/// The one declaration of every table: creates and upgrades the files and feeds fields, grids, messages and filters.
///
/// It is read from the texts in engine/tables/. A line at the margin begins a table; what is indented belongs to it:
///
///     KSIEGA | firm | title of its window | note
///       Nr dowodu | text 40 ! | title | note      a column; "!": required
///       Typ | smallint                            the next line holds the texts of a coded number,
///         = Sprzedaż; Zakup; Inny                 "= as KSIEGPOZ.Vat%" takes them from another column
///       @IBank | integer | title | => BANK: note  names a row of BANK, which counts its uses; "->": uncounted
///       index wg Nazwy | Nazwa; @I | unique nocase descending
///       lookup Bank | @IBank.Nazwa | title        the name of that row
///       calc Dni | integer | title | note
///
/// The first column named "@I" is the key; in a table without one the first column is. "@F6" and "@F7" name users. What
/// new rows start with is told in the notes and done by the tables' owners. What is no longer kept stays with one word:
/// "KSIEGA | gone", or "Nr dowodu | gone". Books that hold more than is declared here are taken for a newer program's.
class Catalogue {
public:
    static const Catalogue &instance(); ///< of all texts in that folder
    explicit Catalogue(const QStringList &texts); ///< throws for an unknown word, with its place

    /// Finds "KSIEGA", "ksiega" and "Ksiega.db". Null when there is no such table.
    const TableDef *find(const QString &table) const;
    const QList<TableDef> &tables() const { return m_tables; }
    const QList<Reference> &references() const { return m_references; }
    QList<Reference> referencesTo(const QString &master) const;
    int schemaVersion() const { return m_version; } ///< how many tables and columns were declared until now

private:
    void read(const QString &text);
    void readTableLine(const QString &line, TableDef &table);
    void readReference(const QString &note, const TableDef &table, ColumnDef &column);
    void shareValues();
    void resolveLookups();

    QList<TableDef> m_tables;
    QList<Reference> m_references;
    QHash<QString, int> m_places;
    int m_version = 0;
};

/// A name as it is compared: without regard to case, Polish letters included.
QString foldedName(const QString &name);
/// "Ksiega.db" and "ksiega" as KSIEGA.
QString tableNameOf(const QString &file);
/// A table or column as SQL names it: "Nr dowodu" with its quotes.
QString quotedName(const QString &name);
