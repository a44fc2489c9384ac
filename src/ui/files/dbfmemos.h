#pragma once

#include <QByteArray>
#include <QString>

/// The memos of a dBase file. They stand beside it, in blocks of a .DBT file (dBase III and IV) or of an .FPT file
/// (FoxPro), which is read when the first one is asked for.
class DbfMemos {
public:
    DbfMemos(const QString &table, bool foxPro);

    /// The memo whose place these bytes of a record tell. Throws when the file is missing, cut or corrupt.
    QByteArray text(QByteArrayView place);

private:
    QByteArray foxProText(qint64 block) const;
    QByteArray dBaseText(qint64 block) const;
    QByteArrayView bytesAt(qint64 at, qint64 count) const;
    [[noreturn]] void damaged() const;

    bool m_foxPro;
    QString m_file;
    QByteArray m_bytes;
};
