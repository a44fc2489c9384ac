#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <vector>

/// Another value after every write to the tables of a folder, whoever makes it: what was read after it was taken holds
/// for as long as it stays. It costs no opening of the folder. "" where it can't be told, as on a server, or just after
/// a write: then what was read isn't to be kept.
QByteArray folderState(const QString &folder);

/// What SELECTs of one text answer in each of many folders. Several threads read them without locks, in a fraction of
/// the time that it takes to open their tables, which the SELECTs name without a schema. Nothing of a folder that has
/// to be opened: somebody writes there or has done so just now, an older program made it, or it lies on a server.
std::vector<QStringList> textsInFolders(const QStringList &folders, const QStringList &selects);
