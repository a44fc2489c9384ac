#pragma once

#include <QByteArray>
#include <QString>

/// Another value after every write to the tables of a folder, whoever makes it: what was read after it was taken holds
/// for as long as it stays. It costs no opening of the folder. "" where it can't be told, as on a server, or just after
/// a write: then what was read isn't to be kept.
QByteArray folderState(const QString &folder);
