#pragma once

#include <QString>
#include <functional>
#include <span>

// An archive may lie in several files, for disks that it doesn't fit on: "kopia.spx", then "kopia.001", "kopia.002" …
// All but the last have the size that the user chose.

struct VolumeSize {
    const char *name;
    qint64 bytes; ///< 0: one file, whatever its size
};
std::span<const VolumeSize> volumeSizes();

/// Lays a finished archive into its place. `askFolder` answers another folder for the next volume, which needs that
/// room; it throws to give up. Answers where the first one lies.
QString writeVolumes(const QString &archive, const QString &file, qint64 volumeSize,
                     const std::function<QString(const QString &folder, qint64 needed)> &askFolder);

/// Gathers an archive that lies in volumes into one file in `folder`; answers `file` itself when it is whole. Throws
/// for one that was cut off. `askFolder` answers where the volume with this name is, when it isn't beside the others.
QString gatherVolumes(const QString &file, const QString &folder,
                      const std::function<QString(const QString &name)> &askFolder);
