#pragma once

#include <QTemporaryDir>

/// Tests leave the settings of whoever runs them alone: an empty folder takes the place of ~/.config. It is the time of
/// Poland for them.
class OwnSettings {
public:
    OwnSettings()
    {
        qputenv("XDG_CONFIG_HOME", m_folder.path().toUtf8());
        qputenv("TZ", "Europe/Warsaw");
    }

private:
    QTemporaryDir m_folder;
};
