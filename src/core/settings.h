#pragma once

#include "base/inistore.h"

/// The logged-on user's files: kind 1 user<n>.ini with his settings and window layouts, kind 2 user<n>_2.ini, and
/// userQ<n>.ini with the layouts of the query windows.
IniStore &userIni(int kind);
IniStore &queryIni();
IniStore &programIni(); ///< BIN/program.ini of the open database, shared by all computers
QString programFile(); ///< "Lidvar.ini" of whoever uses this computer, for what is not a program's user's
/// That file. Only here may stand which programs and libraries are run, where declarations and books are sent and where
/// files are saved: who writes the shared settings would choose them for everybody else.
IniStore &computerIni();
/// What somebody chose last at this computer, for the next time. Where that can't be written, he is told and goes on.
void rememberHere(QStringView section, QStringView key, const QString &value);
void rememberOfUser(const std::function<void(IniFile &)> &change); ///< the same in his file of kind 1

// Settings of the logged-on user. While the file of that kind is not open, a write does nothing and a read gives an
// empty text, 0 or false; a date gives its default.
QString IniReadString(QStringView section, QStringView key, int kind, const QString &byDefault);
int IniReadInteger(QStringView section, QStringView key, int kind, int byDefault);
bool IniReadBool(QStringView section, QStringView key, int kind, bool byDefault);
double IniReadFloat(QStringView section, QStringView key, int kind, double byDefault);
QDate IniReadDate(QStringView section, QStringView key, int kind, QDate byDefault);
QString IniReadMultiline(QStringView section, QStringView key, int kind, const QString &byDefault);
void IniWriteString(QStringView section, QStringView key, int kind, const QString &value);
void IniWriteInteger(QStringView section, QStringView key, int kind, int value);
void IniWriteBool(QStringView section, QStringView key, int kind, bool value);
void IniWriteFloat(QStringView section, QStringView key, int kind, double value);
void IniWriteDate(QStringView section, QStringView key, int kind, QDate value);
void IniWriteMultiline(QStringView section, QStringView key, int kind, const QString &value);
void IniDeleteKey(QStringView section, QStringView key); ///< kind 1

// Settings of the installation, in program.ini. Failed writes of texts, numbers with a fraction and dates are ignored;
// other failures are thrown.
QString ProgIniReadString(QStringView section, QStringView key, const QString &byDefault = {});
int ProgIniReadInteger(QStringView section, QStringView key, int byDefault = 0);
bool ProgIniReadBool(QStringView section, QStringView key, bool byDefault = false);
double ProgIniReadFloat(QStringView section, QStringView key, double byDefault = 0);
QDate ProgIniReadDate(QStringView section, QStringView key, QDate byDefault = {});
void ProgIniWriteString(QStringView section, QStringView key, const QString &value);
void ProgIniWriteInteger(QStringView section, QStringView key, int value);
void ProgIniWriteBool(QStringView section, QStringView key, bool value);
void ProgIniWriteFloat(QStringView section, QStringView key, double value);
void ProgIniWriteDate(QStringView section, QStringView key, QDate value);
void ProgIniDeleteKey(QStringView section, QStringView key);
void ProgIniEraseSection(QStringView section);

/// A setting of the installation, or of the user where its section in program.ini says "UserCanChange=1".
bool ReadSettingBool(QStringView section, QStringView key, bool byDefault);
int ReadSettingInteger(QStringView section, QStringView key, int byDefault);
