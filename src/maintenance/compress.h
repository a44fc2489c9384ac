#pragma once

#include <QString>

class HeldFolder;

/// Packs the files of a folder, without its subfolders, into a ZIP archive there, which takes the place of an older one
/// only when it is whole and on the disk. `skipped` lists extensions in any case: ";.exe;.pdf;". The file of the tables
/// is taken as it is, damaged or not. Throws when a file can't be read or the archive can't be written. A folder with
/// nothing to pack gets none.
void CompressFolderSqx(const HeldFolder &folder, const QString &archive, const QString &skipped);
