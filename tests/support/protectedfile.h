/*
 * Encrypts a table made by a test, and its memos, with nothing but the reading side of
 * OldTableKey. Each piece is read twice as a probe, which shows the order and the cover of its
 * bytes, and is then written so that reading it gives the plain bytes back. This needs a reading
 * that only moves bytes and XORs them with a cover that doesn't depend on them.
 */
#pragma once

#include "base/files.h"
#include "import/oldtablekey.h"
#include <QtEndian>
#include <functional>
#include <numeric>

/// Tells from two readable pieces where each byte goes and what covers it.
inline void protect(QByteArray &file, qsizetype place, const std::function<QByteArray(const QByteArray &)> &readable)
{
    // At most 256, since a probe names each place in one byte.
    constexpr int size = OldTableKey::pieceSize;
    QByteArray numbers(size, '\0');
    const QByteArray cover = readable(numbers);
    std::iota(numbers.begin(), numbers.end(), '\0');
    const QByteArray covered = readable(numbers);
    const QByteArray plain = file.mid(place, size).leftJustified(size, '\0');
    QByteArray piece(size, '\0');
    // Reading takes byte n to place i and XORs it with cover[i]. If covered[i] ^ cover[i] is 7,
    // plain byte i must therefore be stored at 7.
    for (int i = 0; i < size; ++i)
        piece[uchar(covered[i] ^ cover[i])] = char(plain[i] ^ cover[i]);
    // A short last piece was filled up with zeros, so here the file grows to a whole piece.
    file.replace(place, size, piece);
}

/// Puts a password on a table, and on its memos where it has a file of them.
inline void protectOldFile(const QString &path, quint32 key)
{
    const OldTableKey lock(key);
    constexpr int size = OldTableKey::pieceSize;
    QByteArray table = readFile(path);
    qToLittleEndian(key, table.data() + 0x25);
    const qsizetype header = qFromLittleEndian<quint16>(table.constData() + 2);
    const qsizetype blockSize = table[5] * 1024;
    for (qsizetype at = header; at < table.size(); at += size)
        protect(table, at, [&](const QByteArray &piece) {
            // The zeros put the piece at its own offset in the block, and sliced() drops them
            // again. Blocks count from 1 after the header, which itself stays plain.
            const qsizetype inBlock = (at - header) % blockSize;
            return lock.block(QByteArray(inBlock, '\0') + piece, int((at - header) / blockSize) + 1).sliced(inBlock);
        });
    replaceFile(path, table);
    // "KONTA.DB" has its memos in "KONTA.MB".
    const QString memoFile = path.chopped(2) + "MB";
    if (!QFile::exists(memoFile))
        return;
    QByteArray memos = readFile(memoFile);
    for (qsizetype at = 0; at < memos.size(); at += size)
        protect(memos, at, [&](const QByteArray &piece) { return lock.memos(piece); });
    replaceFile(memoFile, memos);
}
