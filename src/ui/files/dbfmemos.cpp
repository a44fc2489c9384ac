#include "ui/files/dbfmemos.h"

#include "base/errors.h"
#include "base/files.h"
#include <QFileInfo>
#include <QtEndian>

static constexpr int headSize = 512; ///< and the size of every block in dBase III

DbfMemos::DbfMemos(const QString &table, bool foxPro) : m_foxPro(foxPro)
{
    const QFileInfo file(table);
    m_file = file.path() + '/' + file.completeBaseName() + (foxPro ? ".FPT" : ".DBT");
}

void DbfMemos::damaged() const
{
    throw Error("Plik " + m_file + " jest niekompletny lub uszkodzony.");
}

QByteArrayView DbfMemos::bytesAt(qint64 at, qint64 count) const
{
    if (count < 0 || at + count > m_bytes.size())
        damaged();
    return QByteArrayView(m_bytes).sliced(at, count);
}

QByteArray DbfMemos::text(QByteArrayView place)
{
    const QByteArray digits = place.toByteArray().replace('\0', ' ').trimmed();
    if (digits.isEmpty() && (place.size() != 4 || place == "    "))
        return {};
    bool isNumber = true;
    const qint64 block = place.size() == 4 ? qFromLittleEndian<quint32>(place.data()) : digits.toUInt(&isNumber);
    if (!isNumber)
        throw Error("Niedozwolona wartość.");
    if (block == 0)
        return {};
    if (m_bytes.isEmpty()) {
        if (!pathExists(m_file))
            throw Error("Brak pliku " + m_file + ", w którym są teksty tego pola.");
        m_bytes = readFile(m_file);
    }
    return m_foxPro ? foxProText(block) : dBaseText(block);
}

/// A block begins with its kind and its length.
QByteArray DbfMemos::foxProText(qint64 block) const
{
    const qint64 at = block * qFromBigEndian<quint16>(bytesAt(6, 2).data());
    if (at < headSize)
        damaged();
    return bytesAt(at + 8, qFromBigEndian<quint32>(bytesAt(at + 4, 4).data())).toByteArray();
}

/// In dBase IV a block begins with a mark and its length; in dBase III a sign ends the text. Both note where their
/// editor wrapped a line.
QByteArray DbfMemos::dBaseText(qint64 block) const
{
    constexpr QByteArrayView mark("\xff\xff\x08\x00", 4);
    constexpr QByteArrayView wrap("\x8d\n");
    const int size = qFromLittleEndian<quint16>(bytesAt(20, 2).data());
    qint64 at = block * (size > 0 ? size : headSize);
    if (at + 8 <= m_bytes.size() && bytesAt(at, 4) == mark) {
        const qint64 length = qFromLittleEndian<quint32>(bytesAt(at + 4, 4).data());
        return bytesAt(at + 8, length - 8).toByteArray().replace(wrap, "");
    }
    at = block * headSize;
    return bytesAt(at, m_bytes.indexOf('\x1a', at) - at).toByteArray().replace(wrap, "");
}
