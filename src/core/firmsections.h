#pragma once

#include <QString>

class IniFile;

// Sections "Firma_<n>" of program.ini belong to the firms, "Zestaw" to the installation's sets of statements.

enum class FirmSections { All, OfCurrentFirm };
void EraseFirmSections(FirmSections which);
void EraseFirmSections(IniFile &ini, FirmSections which = FirmSections::All); ///< of one that isn't in use yet

/// Takes over the firms' sections and "Zestaw" of another program.ini, as when data are restored: afterwards there are
/// exactly those that `path` has.
void CopyFirmSections(const QString &path);
void CopyFirmSections(const IniFile &source, IniFile &target);
