#pragma once

#include "base/errors.h"
#include <QByteArrayList>
#include <QString>

/// Several computers would destroy a database there. The message tells the user why, and the way out.
class UnsafeFolder : public Error {
public:
    explicit UnsafeFolder(const QString &text) : Error(ErrorKind::FileError, text) { }
};

/// Where a folder lies, and whether several computers can be trusted to keep one database there.
struct FolderShare {
    bool isNetwork = false;
    QString refusal; ///< why no database may be kept there, and the way out, for the user; "" where it may
};

/// `mounts` as /proc/self/mountinfo tells them, `folder` as the system spells it.
FolderShare shareOf(const QString &folder, const QString &mounts);

/// Throws `UnsafeFolder`, before anything is written there. Costs next to nothing for a folder on the computer's own
/// disk. Answers whether others reach it through a network.
bool checkShare(const QString &folder);

/// Throws `UnsafeFolder` when another computer of the same name uses the database over the network: a server tells
/// computers apart by their names, and gives two of one name the same locks. `marks` tell them apart better.
void checkComputerName(const QString &installationFolder, const QString &name, const QByteArrayList &marks);
/// One for each network card, so that a copy of this computer's disk is another computer, and this one with another
/// card isn't.
QByteArrayList marksOfComputer();
