#pragma once

#include "maintenance/archiveinfo.h"

/// Without parts where it can't be read.
ArchiveInfo infoOfArchive(const QString &file);

/// An archive that lies where another one is to be written.
struct StandingArchive {
    QString contents; ///< "z 10-05-2024 08:00:00: BUK"; "" when it can't be read
    /// It was made of books that never came here: on another computer, or before older ones took their place. Nobody
    /// can say so of archives of earlier versions, nor of those in volumes.
    bool isOfOthers = false;

    static StandingArchive read(const QString &file);
};
