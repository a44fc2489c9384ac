#include "maintenance/compress.h"

#include "base/files.h"
#include "base/folders.h"
#include "core/progress.h"
#include "engine/files/tablefiles.h"
#include "maintenance/zipfile.h"

/// The tables are read at one moment, and whole; what else lies there can be larger than memory.
static void addTo(ZipWriter &zip, const QFileInfo &file)
{
    if (file.fileName() == "lidvar.db")
        return zip.add(file.fileName(), readFileOfFolder(file.filePath()), file.lastModified());
    QFile contents(file.filePath());
    openOwnFile(contents, QIODevice::ReadOnly);
    zip.add(file.fileName(), contents, file.lastModified());
}

void CompressFolderSqx(const HeldFolder &folder, const QString &archive, const QString &skipped)
{
    QFileInfoList files = filesMatching(folder.entry("*.*"));
    files.removeIf([&](const QFileInfo &file) {
        return skipped.contains(";." + file.suffix() + ';', Qt::CaseInsensitive) || file.fileName() == archive
            || file.fileName().startsWith("lidvar.db-"); // what stands aside is counted in when the tables are read
    });
    if (files.isEmpty())
        return;
    constexpr int megabytesAtOnce = 16; // less is packed before a dialog could be read
    qint64 size = 0;
    for (const QFileInfo &file : files)
        size += file.size();
    const Progress progress(megabytesAtOnce, int(size >> 20), "Kompresja archiwum", archive, Progress::NoBreak);
    NewFile target(folder.entry(archive));
    ZipWriter zip([&](QByteArrayView bytes) { target.put(bytes); }, ZipWriter::Fast);
    zip.onPacked = [done = qint64(0)](qint64 bytes) mutable { progressSetPosition(int((done += bytes) >> 20)); };
    for (const QFileInfo &file : files)
        if (QFileInfo::exists(file.filePath())) // the journal of a crash is gone once the tables were read
            addTo(zip, file);
    zip.finish();
    target.takePlace();
}
