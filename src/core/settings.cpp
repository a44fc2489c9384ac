#include "core/settings.h"

#include "base/errors.h"
#include "base/text.h"
#include "core/exceptions.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include <QFile>
#include <QStandardPaths>
#include <sys/stat.h>

IniStore &userIni(int kind)
{
    static IniStore first, second, none;
    none.close();
    return kind == 1 ? first : kind == 2 ? second : none;
}

IniStore &queryIni()
{
    static IniStore store;
    return store;
}

/// Of the folder in which the shared settings lie: another one when it was exchanged. 0: not on this computer.
static quint64 settingsFolder()
{
    struct stat info;
    const QByteArray folder = QFile::encodeName(session().databaseFolder + "/BIN");
    return ::lstat(folder.constData(), &info) == 0 && S_ISDIR(info.st_mode) ? info.st_ino : 0;
}

/// Settings are read by the thousand: where the file is, is looked up only for another folder.
IniStore &programIni()
{
    static IniStore store;
    static std::pair<QString, quint64> known;
    if (const std::pair now(session().databaseFolder, settingsFolder()); now.second == 0 || now != known) {
        if (const IniStore current = sharedIni("program.ini"); store.path() != current.path())
            store = current;
        known = now;
    }
    return store;
}

QString programFile()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Lidvar/Lidvar.ini";
}

IniStore &computerIni()
{
    static IniStore store;
    if (store.path() != programFile())
        store.open(programFile());
    return store;
}

QString IniReadString(QStringView section, QStringView key, int kind, const QString &byDefault)
{
    const IniStore &ini = userIni(kind);
    return ini.isOpen() ? ini.read().readString(section, key, byDefault) : QString();
}

int IniReadInteger(QStringView section, QStringView key, int kind, int byDefault)
{
    const IniStore &ini = userIni(kind);
    return ini.isOpen() ? ini.read().readInteger(section, key, byDefault) : 0;
}

bool IniReadBool(QStringView section, QStringView key, int kind, bool byDefault)
{
    return IniReadInteger(section, key, kind, byDefault) != 0;
}

double IniReadFloat(QStringView section, QStringView key, int kind, double byDefault)
{
    const IniStore &ini = userIni(kind);
    return ini.isOpen() ? ini.read().readFloat(section, key, byDefault) : 0;
}

QDate IniReadDate(QStringView section, QStringView key, int kind, QDate byDefault)
{
    return userIni(kind).read().readDate(section, key, byDefault);
}

QString IniReadMultiline(QStringView section, QStringView key, int kind, const QString &byDefault)
{
    return DecodeLineBreaks(IniReadString(section, key, kind, byDefault));
}

/// What stands there already isn't written again: each write of a file on a server is waited for, and a window that
/// closes has many settings.
template <class Value>
static void writeChanged(IniStore &store, QStringView section, QStringView key, const Value &value)
{
    IniFile known = store.read();
    known.write(section, key, value);
    if (known.isChanged())
        store.write(section, key, value);
}

void rememberHere(QStringView section, QStringView key, const QString &value)
{
    showErrors([&] { writeChanged(computerIni(), section, key, value); });
}

void rememberOfUser(const std::function<void(IniFile &)> &change)
{
    showErrors([&] { userIni(1).update(change); });
}

void IniWriteString(QStringView section, QStringView key, int kind, const QString &value)
{
    writeChanged(userIni(kind), section, key, value);
}

void IniWriteInteger(QStringView section, QStringView key, int kind, int value)
{
    writeChanged(userIni(kind), section, key, value);
}

void IniWriteBool(QStringView section, QStringView key, int kind, bool value)
{
    writeChanged(userIni(kind), section, key, value);
}

void IniWriteFloat(QStringView section, QStringView key, int kind, double value)
{
    writeChanged(userIni(kind), section, key, value);
}

void IniWriteDate(QStringView section, QStringView key, int kind, QDate value)
{
    writeChanged(userIni(kind), section, key, value);
}

void IniWriteMultiline(QStringView section, QStringView key, int kind, const QString &value)
{
    writeChanged(userIni(kind), section, key, EncodeLineBreaks(value));
}

void IniDeleteKey(QStringView section, QStringView key)
{
    userIni(1).update([&](IniFile &ini) { ini.deleteKey(section, key); });
}

QString ProgIniReadString(QStringView section, QStringView key, const QString &byDefault)
{
    return programIni().read().readString(section, key, byDefault);
}

int ProgIniReadInteger(QStringView section, QStringView key, int byDefault)
{
    return programIni().read().readInteger(section, key, byDefault);
}

bool ProgIniReadBool(QStringView section, QStringView key, bool byDefault)
{
    return programIni().read().readBool(section, key, byDefault);
}

double ProgIniReadFloat(QStringView section, QStringView key, double byDefault)
{
    return programIni().read().readFloat(section, key, byDefault);
}

QDate ProgIniReadDate(QStringView section, QStringView key, QDate byDefault)
{
    return programIni().read().readDate(section, key, byDefault);
}

/// Who may only read leaves the settings of all as they are.
static void update(const std::function<void(IniFile &)> &change)
{
    try {
        programIni().update(change);
    } catch (const Error &error) {
        if (error.kind != ErrorKind::NoRight)
            throw;
    }
}

template <class Value> static void write(QStringView section, QStringView key, const Value &value)
{
    update([&](IniFile &ini) { ini.write(section, key, value); });
}

template <class Value> static void writeIfPossible(QStringView section, QStringView key, const Value &value)
{
    try {
        write(section, key, value);
    } catch (const Error &) { // the folder may be read-only for this user; the value is then not remembered
    }
}

void ProgIniWriteString(QStringView section, QStringView key, const QString &value)
{
    writeIfPossible(section, key, value);
}

void ProgIniWriteFloat(QStringView section, QStringView key, double value)
{
    writeIfPossible(section, key, value);
}

void ProgIniWriteDate(QStringView section, QStringView key, QDate value)
{
    writeIfPossible(section, key, value);
}

void ProgIniWriteInteger(QStringView section, QStringView key, int value)
{
    write(section, key, value);
}

void ProgIniWriteBool(QStringView section, QStringView key, bool value)
{
    write(section, key, value);
}

void ProgIniDeleteKey(QStringView section, QStringView key)
{
    update([&](IniFile &ini) { ini.deleteKey(section, key); });
}

void ProgIniEraseSection(QStringView section)
{
    update([&](IniFile &ini) { ini.eraseSection(section); });
}

bool ReadSettingBool(QStringView section, QStringView key, bool byDefault)
{
    return ProgIniReadBool(section, u"UserCanChange") ? IniReadBool(section, key, 1, byDefault)
                                                      : ProgIniReadBool(section, key, byDefault);
}

int ReadSettingInteger(QStringView section, QStringView key, int byDefault)
{
    return ProgIniReadBool(section, u"UserCanChange") ? IniReadInteger(section, key, 1, byDefault)
                                                      : ProgIniReadInteger(section, key, byDefault);
}
