#pragma once

#include "import/faultlist.h"
#include "maintenance/archiveinfo.h"

// Archives of earlier programs. Bin.rpk has the general data, Dane3.rpk the books of firm 3; those that lie in one
// folder are parts of one archive, and `file` is any of them.

/// Throws what the user is to be told of a file that is none.
ArchiveInfo readOldPacks(const QString &file);

/// Asks about parts of different days. Books name contractors, currencies and users of their own general data, so it
/// throws when these don't lie beside them.
void checkOldPacks(const QString &file, QList<ArchiveInfo::Part> parts);

/// Throws for a password that can't be the part's. Only its length can be compared.
void checkOldPassword(const QString &file, const ArchiveInfo::Part &part, const QString &password);

/// Unpacks a part into `folder`. What is wrong with it as a whole is told in `faults`.
void unpackOldPack(const QString &file, const ArchiveInfo::Part &part, const QString &folder, FaultList &faults);

/// Makes of unpacked books what they are in one of our own archives, tables of today and the firm's card: so they can
/// go into a database with other general data. Theirs and they lie in `folder`, called as their parts.
void convertOldBooks(const QString &folder, const QList<ArchiveInfo::Part> &firms, FaultList &faults);
