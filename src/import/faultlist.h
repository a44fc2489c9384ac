#pragma once

#include <QMap>
#include <QStringList>

/// What is wrong with data that come from elsewhere. Their user judges it before his own are replaced.
class FaultList {
public:
    void add(const QString &table, const QString &fault); ///< `table` is a table, a file or a firm

    bool isEmpty() const { return m_faults.isEmpty(); }
    /// A line each. Of a table that has more than `most` the others are only counted.
    QString text(qsizetype most = INT_MAX) const;

private:
    QMap<QString, QStringList> m_faults;
};

/// Enough of a row to find it: "@I 17, Nr dowodu FV 3, Data wpisu 2008-05-06". Amounts and secrets aren't told.
QString rowInWords(const QStringList &columns, const QVariantList &values);
