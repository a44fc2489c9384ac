#pragma once

#include <QString>

/// An archive that lies where another one is to be written, or that is to go because of its age.
struct StandingArchive {
    QString contents; ///< "z 10-05-2024 08:00:00: BUK"; "" when it can't be read
    /// It was made of books that never came here: on another computer, or before older ones took their place. Nobody
    /// can say so of archives of earlier versions, nor of those in volumes.
    bool isOfOthers = false;

    static StandingArchive read(const QString &file);
};
