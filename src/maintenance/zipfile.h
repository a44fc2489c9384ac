#pragma once

#include "base/errors.h"
#include "import/unpackedsize.h"
#include <QDateTime>
#include <QIODevice>
#include <exception>
#include <functional>
#include <memory>

struct archive;
struct archive_entry;

// ZIP files, as archives and safety copies are. What can't be written or read is thrown, whatever the reason.

/// Writes one, piece by piece, into `sink`, which may throw. With a password the contents are encrypted by AES-256;
/// names, sizes and times stay readable.
class ZipWriter {
public:
    using Sink = std::function<void(QByteArrayView bytes)>;
    enum Packing { Store, Fast, Usual };

    explicit ZipWriter(Sink sink, Packing packing = Usual, const QString &password = {});
    ~ZipWriter();
    ZipWriter(const ZipWriter &) = delete;
    ZipWriter &operator=(const ZipWriter &) = delete;

    void add(const QString &name, QIODevice &contents, const QDateTime &changed); ///< open and at its beginning
    void add(const QString &name, const QByteArray &contents, const QDateTime &changed);
    void finish(); ///< without it the file is none

    std::function<void(qint64 bytes)> onPacked = [](qint64) {}; ///< of the contents, each time some more are done

private:
    void check(int result);

    Sink m_sink;
    std::exception_ptr m_failure; ///< of the sink: it can't be thrown through the library
    std::unique_ptr<archive, int (*)(archive *)> m_zip;
};

/// Reads one from its beginning to its end. Contents that changed since they were packed are noticed.
class ZipReader {
public:
    explicit ZipReader(const QString &file, const QString &password = {});

    bool next(); ///< false at the end
    QString name() const;
    void read(const std::function<void(QByteArrayView bytes)> &take); ///< the whole contents
    QByteArray contents(qint64 most); ///< throws when there are more
    /// One of the program's own. Throws when the disk has no room for it, or the user doesn't want that much.
    void extractTo(const QString &file);
    void copyTo(const QString &file); ///< the same for what lies there as it is, and can't be larger than the archive

private:
    [[noreturn]] void fail() const;
    void write(const QString &file);

    QString m_file;
    std::unique_ptr<archive, int (*)(archive *)> m_zip;
    archive_entry *m_entry = nullptr;
    UnpackedSize m_extracted;
};

/// Reads everything and answers the names: what comes back is what was packed.
QStringList checkZip(const QString &file, const QString &password = {});
