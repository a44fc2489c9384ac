#pragma once

#include "import/bufferfile/bufferfile.h"
#include <functional>

/// Owners, firms, contractors and shares of a buffer file for the open database. They are put into a draft of it, which
/// takes its place at the end: all or nothing. What is there already, by names and tax numbers, stays as it is.
struct BufferImport {
    bool replaceAll = false; ///< the owners and firms of the database go, with all data of theirs
    bool onlyCurrentFirm = false; ///< the contractors of that firm's block, and nothing else
    bool owners = true; ///< with their shares
    bool contractors = true;

    // Whoever throws `AbortError` in one of these breaks the work off.
    std::function<void(const QString &name)> onFirm;
    std::function<void(const QString &caption, int records)> onStep;
    std::function<void(int line)> onRecord;

    struct Added {
        int contractors = 0, events = 0, forms = 0, groups = 0, currencies = 0;
        int firm = 0; ///< the last new one
    };
    /// The program must have the database alone and no table open. No firm is current afterwards, and the database is
    /// to be opened anew. Throws when the database stays as it was; asks before it begins.
    Added run(const BufferFile &file) const;
};
