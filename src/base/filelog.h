#pragma once

#include <QFile>
#include <QString>

/// A text file in Windows-1250 that is written line by line, empty at the start. Throws when its folder is missing or a
/// line can't be written.
class TFileLog {
public:
    explicit TFileLog(const QString &path);
    void WriteLine(const QString &text);
    void CloseLog() { m_file.close(); }

private:
    QString m_path;
    QFile m_file;
};
