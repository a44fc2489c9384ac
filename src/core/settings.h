#pragma once

#include "base/inifile.h"

/// An INI file in use. Reads come from memory while the file on disk is the same; every write is on disk when it
/// returns, and values that other computers wrote meanwhile stay (see IniFile::update).
class IniStore {
public:
    explicit IniStore(QString path = {}) : m_path(std::move(path)) { }
    void open(const QString &path) { *this = IniStore(path); }
    void close() { *this = IniStore(); }
    bool isOpen() const { return !m_path.isEmpty(); }
    QString path() const { return m_path; }

    const IniFile &read() const; ///< empty while closed or when the file is missing
    /// Many changes in one write, as a window's layout. Does nothing while closed.
    void update(const std::function<void(IniFile &)> &change);
    template <class Value> void write(QStringView section, QStringView key, const Value &value)
    {
        update([&](IniFile &ini) { ini.write(section, key, value); });
    }

private:
    QString m_path;
    mutable IniFile m_contents;
    mutable QByteArray m_stamp; ///< of the file that `m_contents` was read from
};

/// The logged-on user's files: kind 1 user<n>.ini with his settings and window layouts, kind 2 user<n>_2.ini, and
/// userQ<n>.ini with the layouts of the query windows.
IniStore &userIni(int kind);
IniStore &queryIni();
IniStore &programIni(); ///< BIN/program.ini of the open database, shared by all computers
QString programFile(); ///< "Lidvar.ini" of this computer, for what is not a user's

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
