#pragma once

#include <QByteArray>
#include <functional>

/// Makes readable what a table protects that was given a password. The key stands in its header, so nobody needs to
/// know the password: earlier versions put one on every table themselves.
class OldTableKey {
public:
    static constexpr int pieceSize = 256; ///< whole pieces are needed, counted from the start of a block or memo file

    OldTableKey() = default;
    explicit OldTableKey(quint32 key); ///< 0: nothing is protected
    static OldTableKey ofHeader(QByteArrayView header); ///< its first 96 bytes are enough
    /// Where the header's key is damaged: the first one with which `begin`, a block's first piece, begins as `fits`
    /// wants it. Nothing is protected when there is none.
    static OldTableKey found(QByteArrayView begin, int block, int size,
                             const std::function<bool(QByteArrayView readable)> &fits);

    QByteArray block(QByteArrayView bytes, int number) const; ///< numbered by its place in the file, from 1
    bool isSet() const { return m_set; }
    QByteArray memos(QByteArrayView bytes) const; ///< pieces of the memo file

private:
    QByteArray piece(QByteArrayView bytes, int first, int second, int size = pieceSize) const;

    bool m_set = false;
    int m_low = 0;
    int m_high = 0;
};
