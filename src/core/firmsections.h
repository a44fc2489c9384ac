#pragma once

#include <QString>

// Sections "Firma_<n>" of program.ini belong to the firms, "Zestaw" to the installation's sets of statements.

enum class FirmSections { All, OfCurrentFirm };
void EraseFirmSections(FirmSections which);

/// Takes over the firms' sections and "Zestaw" of another program.ini, as when data are restored: afterwards there are
/// exactly those that `path` has.
void CopyFirmSections(const QString &path);
