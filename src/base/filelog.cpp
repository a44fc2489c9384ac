/*
 * Empties or creates the log on construction, then encodes and flushes each line at once, so that
 * it doesn't wait in the program's buffer.
 */
#include "base/filelog.h"

#include "base/codepages.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/systemreason.h"
#include <QFileInfo>

TFileLog::TFileLog(const QString &path) : m_path(findPath(path)), m_file(m_path)
{
    const QFileInfo folder(QFileInfo(m_file).path());
    if (!folder.isDir())
        throw Error(ErrorKind::FileError, "Brak katalogu z danymi: " + folder.filePath());
    openOwnFile(m_file, QIODevice::WriteOnly | QIODevice::Truncate);
}

void TFileLog::WriteLine(const QString &text)
{
    // write() may only fill the buffer; a full disk can show up first in flush(), so both results
    // count.
    if (m_file.write(encodeWin1250(text) + "\r\n") < 0 || !m_file.flush())
        throw Error(ErrorKind::FileError,
                    "Błąd zapisu zbioru: " + m_path + " (" + systemReason(m_file.errorString()) + ")");
}
