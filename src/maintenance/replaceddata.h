#pragma once

#include <QList>
#include <QString>

// What restoring or a conversion replaces stays as an archive, beside the database or in the user's documents.

QString archiveOfReplaced(); ///< the name of the next one
bool isArchiveOfReplaced(const QString &file);

/// Makes it, of firms by their numbers; 0 are the general data. The last ten of each stay, and so does `inUse`, from
/// which data are restored. When it can't be made, the user decides whether he goes on without it.
void keepReplaced(const QString &file, const QList<int> &firms, const QString &inUse = {});
void keepReplaced(const QString &file); ///< of everything
