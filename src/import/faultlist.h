#pragma once

#include <QMap>
#include <QStringList>

/// What is wrong with data that come from elsewhere. Their user judges it before his own are replaced.
class FaultList {
public:
    /// `table` is a table, a file or a firm. Of one that has very many only the first are told.
    void add(const QString &table, const QString &fault);

    bool isEmpty() const { return m_faults.isEmpty(); }
    QString text() const; ///< a line each

private:
    struct Faults {
        QStringList first;
        int all = 0;
    };
    QMap<QString, Faults> m_faults;
};

/// Enough of a row to find it: "@I 17, Nr dowodu FV 3, Data wpisu 2008-05-06". Amounts and secrets aren't told.
QString rowInWords(const QStringList &columns, const QVariantList &values);
