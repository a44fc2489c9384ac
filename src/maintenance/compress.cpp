#include "maintenance/compress.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "core/progress.h"
#include "engine/copies.h"
#include <memory>
#include <zip.h>

namespace {

/// An archive in memory.
class Zip {
public:
    explicit Zip(const QString &name)
        : m_name(name), m_memory(zip_source_buffer_create(nullptr, 0, 0, nullptr), zip_source_free)
    {
        m_zip.reset(m_memory ? zip_open_from_source(m_memory.get(), ZIP_TRUNCATE, nullptr) : nullptr);
        check(m_zip != nullptr);
        zip_source_keep(m_memory.get()); // beyond the end of the archive, which takes it over
    }

    void add(const QFileInfo &file, const QByteArray &contents)
    {
        const QByteArray &kept = m_contents.emplace_back(contents); // read when the archive is finished
        zip_source_t *source = zip_source_buffer(m_zip.get(), kept.constData(), zip_uint64_t(kept.size()), 0);
        const zip_int64_t index =
            zip_file_add(m_zip.get(), file.fileName().toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
        if (index < 0)
            zip_source_free(source);
        check(index >= 0);
        constexpr int fastest = 1;
        zip_set_file_compression(m_zip.get(), zip_uint64_t(index), ZIP_CM_DEFLATE, fastest);
        zip_file_set_mtime(m_zip.get(), zip_uint64_t(index), file.lastModified().toSecsSinceEpoch(), 0);
        m_size += kept.size();
    }

    QByteArray finish()
    {
        constexpr int megabytesAtOnce = 16; // less is packed before a dialog could be read
        int megabytes = int(m_size >> 20);
        const Progress progress(megabytesAtOnce, megabytes, "Kompresja archiwum", m_name, Progress::NoBreak);
        const auto tell = [](zip_t *, double done, void *all) {
            ProgressSetPosition(int(done * *static_cast<int *>(all)));
        };
        zip_register_progress_callback_with_state(m_zip.get(), 0.01, tell, nullptr, &megabytes);
        check(zip_close(m_zip.get()) == 0);
        std::ignore = m_zip.release();

        zip_stat_t about;
        check(zip_source_stat(m_memory.get(), &about) == 0 && zip_source_open(m_memory.get()) == 0);
        QByteArray bytes(qsizetype(about.size), '\0');
        check(zip_source_read(m_memory.get(), bytes.data(), about.size) == bytes.size());
        return bytes;
    }

private:
    void check(bool done) const
    {
        if (!done)
            throw Error(ErrorKind::FileError,
                        "Błąd archiwizacji: " + m_name
                            + (m_zip ? QString(" (%1)").arg(zip_strerror(m_zip.get())) : ""));
    }

    QString m_name;
    QByteArrayList m_contents;
    qint64 m_size = 0;
    std::unique_ptr<zip_source_t, void (*)(zip_source_t *)> m_memory;
    std::unique_ptr<zip_t, void (*)(zip_t *)> m_zip{nullptr, zip_discard};
};

} // namespace

void CompressFolderSqx(const QString &folder, const QString &archive, const QString &skipped)
{
    QFileInfoList files = filesMatching(folder + "/*.*");
    files.removeIf([&](const QFileInfo &file) {
        return skipped.contains(";." + file.suffix() + ';', Qt::CaseInsensitive) || SamePath(file.filePath(), archive);
    });
    if (files.isEmpty())
        return;
    Zip zip(QFileInfo(archive).fileName());
    for (const QFileInfo &file : files)
        if (QFileInfo::exists(file.filePath())) // the journal of a crash is gone once the tables were read
            zip.add(file, readFileOfFolder(file.filePath()));
    replaceFile(archive, zip.finish());
}
