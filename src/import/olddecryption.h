#pragma once

#include <QByteArray>

/// Tables of the old kind could be protected with a password. What deciphers them stands in their own header.
class OldDecryption {
public:
    explicit OldDecryption(quint32 key = 0) : m_key(key) { }

    /// `number`: of the block, from 1. Its size is a multiple of 256.
    void decipherRows(QByteArray &block, int number) const;
    void decipherMemos(QByteArray &blocks) const;

private:
    quint32 m_key; ///< 0: nothing is enciphered
};
