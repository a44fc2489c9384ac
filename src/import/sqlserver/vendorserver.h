#pragma once

#include <QStringList>
#include <QVariant>
#include <functional>

/// A row of another program's database; columns are found in any case.
class VendorRow {
public:
    void insert(const QString &column, const QVariant &value) { m_values.insert(column.toLower(), value); }
    QVariant value(const char *column) const; ///< throws when the SELECT has no such column
    QString text(const char *column) const { return value(column).toString(); }
    int number(const char *column) const { return value(column).toInt(); }
    bool isEmpty(const char *column) const { return text(column).trimmed().isEmpty(); }

private:
    QVariantHash m_values;
};

/// Answers the rows of a SELECT. Throws what the database says; `ErrorKind::TableMissing` where it has no such table.
using VendorDatabase = std::function<QList<VendorRow>(const QString &sql)>;

/// How to reach databases on a Microsoft SQL Server.
struct VendorServer {
    QString server; ///< "HOST\INSTANCE", "HOST" or "HOST,1500"
    QString user;
    QString password;

    VendorDatabase open(const QString &name) const; ///< "": none in particular

    /// For the driver. No value can become another part of it: throws for one that the driver can't take.
    QString connectionText(const QString &name) const;
};

enum class VendorProgram { Rachmistrz, Rewizor }; ///< with ledgers; with full accounting

/// The databases in which that program keeps an entity. `open` connects to one; what is wrong with a single one is told
/// and leaves it out.
QStringList entitiesOf(VendorProgram program, const std::function<VendorDatabase(const QString &name)> &open);
/// How the entity is called; "" with a message when there is none.
QString entityName(const VendorDatabase &database);
