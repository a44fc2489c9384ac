#pragma once

#include <QString>
#include <functional>

/// Writes the open database, or its current firm, into a buffer file: whole, or none at all.
struct BufferExport {
    bool onlyCurrentFirm = false; ///< without owners and shares

    // Whoever throws `AbortError` in one of these breaks the work off.
    std::function<void(const QString &name)> onFirm;
    std::function<void(const QString &caption, int records)> onStep;
    std::function<void(int line)> onLine;

    void run(const QString &file) const;
};
