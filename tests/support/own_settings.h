#pragma once

#include <QTemporaryDir>

/// Tests leave the settings of whoever runs them alone: an empty folder takes the place of ~/.config.
class OwnSettings {
public:
    OwnSettings() { qputenv("XDG_CONFIG_HOME", m_folder.path().toUtf8()); }

private:
    QTemporaryDir m_folder;
};
