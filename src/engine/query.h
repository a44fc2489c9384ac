#pragma once

#include "engine/database.h"
#include "engine/dataset.h"
#include <optional>

struct Condition;

/// Rows of a SELECT, with all moves, locate and lookup, read-only. The SQL is a list of lines that windows read and
/// rewrite. Column types come through, also of sums and expressions; of two columns with one name the second is called
/// "Nazwa_1".
class Query : public Dataset {
public:
    enum class Dialect {
        Own, ///< SQLite's, written in the code: tables with their schema, `firm."KSIEGA"`
        User ///< the older one that users type, save and see: `SELECT A.'@I' FROM KSIEGA.DB A WHERE …`
    };

    explicit Query(Database &database, Dialect dialect = Dialect::Own);
    ~Query() override;

    /// A user wrote the SELECT: see engine/rowshere.h. So it is in the users' dialect.
    bool isUsers;
    QString databaseName; ///< the folder whose tables are meant where the user's SQL names none
    QStringList sql;
    /// A whole-number column that no two rows share, such as "@I". With it only the keys are read at once; the other
    /// values of a row are read when somebody asks for them, as they are then. A row that is gone by then has its key
    /// alone. For long lists, of which a window shows some rows.
    QString rowKey;
    /// By what the rows are sorted, in place of an ORDER BY in `sql`. Only with `rowKey`.
    struct Order {
        QString column;
        bool descending = false;
    };
    QList<Order> order;
    /// The keys of the rows whose calculated field has a value that `matches`. For an owner who can tell them sooner
    /// than row by row.
    std::function<std::vector<int>(const Field &field, const std::function<bool(Currency value)> &matches)> keysWhere;
    /// Values of `:Name`; they can never become part of the text.
    void setParameter(const QString &name, const QVariant &value);
    /// The places, from 0 and in order, of the rows that meet a condition over the columns of the SELECT, as they are
    /// now. Nothing where all values were read at once.
    std::optional<std::vector<int>> rowsWhere(const Condition &condition) const;
    std::vector<int> rowsWith(std::vector<int> keys) const; ///< their places

    bool canModify() const override { return false; }
    int recordCount() const override;

protected:
    void openRows() override;
    void closeRows() override;
    bool refreshRows() override;
    QVariant rowValue(int row, const Field &field) const override;
    Bookmark rowBookmark(int row) const override;
    int rowOf(const Bookmark &mark) const override;
    int find(const QString &fields, const QVariantList &values, LocateOptions options) override;

private:
    struct Private;
    std::unique_ptr<Private> m_q;
};

/// Turns one SELECT in the users' dialect into SQLite's. Values stay values: nothing typed as one can become a name.
/// Throws InvalidSql.
QString translateSql(Database &database, const QString &folder, const QString &sql);
