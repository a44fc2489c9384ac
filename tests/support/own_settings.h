#pragma once

#include <QDir>
#include <QTemporaryDir>

/// Tests leave the settings and documents of whoever runs them alone: an empty folder takes the place of ~/.config, and
/// what they leave in Documents and among temporary files goes with it. It is the time of Poland for them.
class OwnSettings {
public:
    OwnSettings()
    {
        qputenv("XDG_CONFIG_HOME", m_folder.path().toUtf8());
        QDir().mkdir(m_folder.filePath("tmp"));
        for (const QString &open : {m_folder.path(), m_folder.filePath("tmp")}) // some tests ask as another user
            QFile::setPermissions(open, QFile::Permissions(0x7777));
        qputenv("HOME", m_folder.filePath("tmp").toUtf8());
        qputenv("TMPDIR", m_folder.filePath("tmp").toUtf8());
        qputenv("TZ", "Europe/Warsaw");
    }

private:
    QTemporaryDir m_folder;
};
