#pragma once

#include <QString>
#include <QVariant>
#include <initializer_list>
#include <vector>

/// Writes tables as they were when each was a file of its own.
struct OldFile {
    struct Column {
        QString name;
        char type; ///< 'A'lpha, 'D'ate, 'S'hort, 'I'nteger, '$', 'N'umber, 'L'ogical, 'T'ime, '@' time stamp, '+',
                   ///< 'M'emo
        int size = 0; ///< of texts and memos
    };
    std::vector<Column> columns;
    std::vector<QVariantList> rows; ///< memos are bytes that fill their cell
    int codePage = 852;
    bool hasKeyFile = false; ///< of the first column, beside it: NAME.PX

    void write(const QString &path) const;
};

/// An archive of that time, "Bin.rpk" or "Dane1.rpk", with these files.
QByteArray oldPack(const QString &firm, const std::vector<std::pair<QByteArray, QByteArray>> &files,
                   const QByteArray &started = "06-05-2008 12:00:00");
