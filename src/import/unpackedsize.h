#pragma once

#include <QString>

/// How much an archive has unpacked. Books shrink to a tenth, and emptied tables to less; but 40 KB that become 3 GB
/// can also be there to fill the disk.
class UnpackedSize {
public:
    explicit UnpackedSize(const QString &archive);
    /// Asks the user, once, before it is unusually much; throws an `AbortError` when he gives up.
    void add(qint64 bytes);

private:
    QString m_archive;
    qint64 m_left; ///< that isn't worth a question
};
