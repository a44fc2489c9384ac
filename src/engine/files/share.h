#pragma once

#include "base/errors.h"
#include <QString>

/// The folder lies on a network, where computers don't see each other's locks and logs: they would destroy a database
/// there. The message tells the user why, and the way out.
class UnsafeFolder : public Error {
public:
    explicit UnsafeFolder(const QString &text) : Error(ErrorKind::FileError, text) { }
};

/// Why no database may be kept there, and the way out, for the user; "" for a disk of this computer. `mounts` as
/// /proc/self/mountinfo tells them, `folder` as the system spells it.
QString refusalOf(const QString &folder, const QString &mounts);

/// Throws `UnsafeFolder`, before anything is written there. Costs next to nothing.
void checkShare(const QString &folder);
