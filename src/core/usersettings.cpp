#include "core/usersettings.h"

#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/sessionlog.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include <QHash>
#include <QRegularExpression>
#include <array>

static QString useMarkOf(const QString &tempFolder)
{
    return tempFolder + "/lidvar.use"; // locked while its session lasts
}

static bool isInUse(const QString &tempFolder)
{
    try {
        return FileLock::isHeld(useMarkOf(tempFolder));
    } catch (const Error &) { // another user's
        return true;
    }
}

/// A copy that crashed left its temporary folder behind; the user's next session removes it. One that still runs, here
/// or in another database, keeps its own.
static void takeOverTempFolder()
{
    static std::optional<FileLock> use;
    const QString left = IniReadString(u"LastTempDir", u"Name", 1, {});
    if (left != session().tempFolder && !isInUse(left))
        RemoveTempFolder(left);
    if (session().tempFolder.isEmpty() || !pathExists(session().tempFolder)) {
        session().tempFolder = CreateTempFolder();
        use = FileLock::tryLock(useMarkOf(session().tempFolder));
    }
    IniWriteString(u"LastTempDir", u"Name", 1, session().tempFolder);
}

void readSoundSettings()
{
    const auto on = [](const char *kind) { return IniReadBool(u"Dźwięki", QString(kind), 1, false); };
    sounds() = {on("Error"), on("Warning"), on("Information"), on("Confirmation")};
}

/// The section always holds the four keys, for users who edit the file.
static void writeMklFontTags()
{
    userIni(1).update([tags = mklFontTags()](IniFile &ini) {
        ini.write(u"MKL", u"AON", tags.boldOn);
        ini.write(u"MKL", u"AOF", tags.boldOff);
        ini.write(u"MKL", u"SON", tags.smallOn);
        ini.write(u"MKL", u"SOF", tags.smallOff);
    });
}

MklFontTags mklFontTags()
{
    const IniFile &ini = userIni(1).read();
    const MklFontTags usual;
    return {ini.readString(u"MKL", u"AON", usual.boldOn), ini.readString(u"MKL", u"AOF", usual.boldOff),
            ini.readString(u"MKL", u"SON", usual.smallOn), ini.readString(u"MKL", u"SOF", usual.smallOff)};
}

/// Settings of earlier versions call what they keep of a window's columns by longer names: "CWidth3" for "CW3".
static void shortenLayoutKeys(IniStore &store)
{
    static const QHash<QString, QString> shorter{{"fname", "FN"},      {"tcaption", "TC"}, {"cwidth", "CW"},
                                                 {"calignment", "CA"}, {"ccolor", "CC"},   {"cfname", "CFN"},
                                                 {"cfsize", "CFS"},    {"cfstyle", "CFT"}, {"cfcolor", "CFC"},
                                                 {"cbstyle", "CBS"},   {"creadonly", "CR"}};
    static const QRegularExpression numbered("^([a-z]+)([0-9]+)$", QRegularExpression::CaseInsensitiveOption);
    QList<std::array<QString, 3>> found; // section, key, its present name
    const IniFile &ini = store.read();
    for (const QString &section : ini.sections())
        if (ini.value(section, u"CCount"))
            for (const QString &key : ini.keys(section))
                if (const auto parts = numbered.match(key); shorter.contains(parts.captured(1).toLower()))
                    found.append({section, key, shorter[parts.captured(1).toLower()] + parts.captured(2)});
    if (found.isEmpty())
        return;
    store.update([&](IniFile &file) {
        for (const auto &[section, key, now] : found) {
            if (!file.value(section, now))
                file.write(section, now, file.readString(section, key));
            file.deleteKey(section, key);
        }
    });
}

void releaseUserSettings()
{
    try {
        IniWriteString(u"LastTempDir", u"Name", 1, {});
    } catch (const Error &) { // on a full disk too he must get out, and in again
    }
    CloseSessionLog();
    CloseDiagLog();
    userIni(1).close();
    userIni(2).close();
    queryIni().close();
}

void ApplyUserSettings(const User &user)
{
    releaseUserSettings();
    const QString number = QString::number(user.number);
    userIni(1) = sharedIni("user" + number + ".ini");
    userIni(2) = sharedIni("user" + number + "_2.ini");
    queryIni() = sharedIni("userQ" + number + ".ini");
    shortenLayoutKeys(userIni(1));
    if (!isDatabaseOnServer()) // there they came from a folder, and everybody may write them
        for (const char *screen :
             {"800x600", "800B600", "1024x768", "1024B768"}) { // the layouts that new users start with
            IniStore usual = sharedIni(QString(screen) + ".ini");
            shortenLayoutKeys(usual);
        }
    takeOverTempFolder();
    readSoundSettings();
    writeMklFontTags();
    session().setUser(user);
    OpenSessionLog();
    OpenDiagLog();
}
