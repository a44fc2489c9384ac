#pragma once

#include <QByteArray>
#include <QString>

class IniFile;

// Data for whoever services the program. What people typed is replaced by random letters and digits of the same length;
// amounts, dates and what refers to what stay, so that a fault can still be found. Files are copies of a folder's
// tables.

/// Equal texts get equal codes. Passwords go altogether.
void codeTexts(const QString &file);
/// Gives every row that `own`, a copy of the user's tables, still has its texts back.
void decodeTexts(const QString &file, const QString &own);

/// Settings with numbers, dates and switches only, and without servers, accounts and passwords.
QByteArray codedSettings(const QByteArray &ini);
/// The same with what coding took out of the user's `own`.
QByteArray decodedSettings(const QByteArray &ini, const IniFile &own);
