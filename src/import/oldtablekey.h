#pragma once

#include <QByteArray>

/// Makes readable what a table protects that was given a password. The key stands in its header, so nobody needs to
/// know the password: earlier versions put one on every table themselves.
class OldTableKey {
public:
    static constexpr int pieceSize = 256; ///< whole pieces are needed, counted from the start of a block or memo file

    OldTableKey() = default;
    explicit OldTableKey(quint32 key); ///< 0: nothing is protected

    QByteArray block(QByteArrayView bytes, int number) const; ///< numbered by its place in the file, from 1
    QByteArray memos(QByteArrayView bytes) const; ///< pieces of the memo file

private:
    QByteArray piece(QByteArrayView bytes, int first, int second) const;

    bool m_set = false;
    int m_low = 0;
    int m_high = 0;
};
