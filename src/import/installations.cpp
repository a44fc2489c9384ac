#include "import/installations.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/inifile.h"
#include "base/polish.h"
#include "core/settings.h"
#include "engine/files/foreignfolder.h"
#include "engine/foldertables.h"
#include "import/oldtable.h"
#include <QDir>
#include <QRegularExpression>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sys/stat.h>
#include <sys/sysmacros.h>

namespace fs = std::filesystem;

static QFileInfo settingsOf(const QString &installation)
{
    return QFileInfo(findPath(installation + "/BIN/program.ini"));
}

/// Of the file with the tables, or of the newest that was one.
static QDateTime lastChange(const QString &folder)
{
    QDateTime last = QFileInfo(findPath(tableFilesOf(folder).first())).lastModified();
    if (!last.isValid())
        for (const QString &file : oldTablesIn(folder))
            last = std::max(last, QFileInfo(file).lastModified());
    return last;
}

Installation Installation::in(const QString &folder)
{
    if (isServerPlace(folder)) // the open one
        return {folder, ProgIniReadString(u"Ogólne", u"Nazwa programu"), ProgIniReadString(u"Ogólne", u"Wersja"), {}};
    const QFileInfo settings = settingsOf(folder);
    const IniFile ini = settings.isFile() && settings.isReadable() ? IniFile::load(settings.filePath()) : IniFile();
    return {folder, ini.readString(u"Ogólne", u"Nazwa programu"), ini.readString(u"Ogólne", u"Wersja"),
            lastChange(folder + "/BIN")};
}

bool Installation::isValid() const
{
    if (isServerPlace(folder))
        return true;
    return !folder.isEmpty() && hasTables(folder + "/BIN")
        && (settingsOf(folder).isFile() || oldTablesIn(folder + "/BIN").contains("FIRM"));
}

bool hasTables(const QString &folder)
{
    return ForeignFolder(folder).hasTables() || !oldTablesIn(folder).isEmpty();
}

void checkSourceFolder(const QString &folder)
{
    if (folder.isEmpty() || !hasTables(folder + "/BIN"))
        throw Error("Błąd. Wybrany katalog nie zawiera danych źródłowych");
    if (!Installation{folder}.isValid())
        throw Error("Błąd. Wybrany katalog ma nieprawidłową strukturę");
}

bool isFirmFolderName(const QString &name)
{
    static const QRegularExpression firm(R"(\ADANE\.(0*[1-9][0-9]*)?\z)", QRegularExpression::CaseInsensitiveOption);
    return firm.match(name).hasMatch();
}

QStringList firmFolderNames(const QString &installation)
{
    // "System": also a link that leads nowhere, so that a firm on a missing disk isn't passed over in silence.
    QStringList names = QDir(findPath(installation)).entryList(QDir::Dirs | QDir::System);
    names.removeIf([](const QString &name) { return !isFirmFolderName(name); });
    return names;
}

QString previousVersionFolder(const QString &folder, const QString &version)
{
    if (!folder.right(4).startsWith(u'.') || folder.size() < 4 || !folder.endsWith(u'x', Qt::CaseInsensitive))
        return folder;
    const int major = version.left(1).toInt();
    const int minor = version.mid(2, 1).toInt();
    const int before = version.startsWith("2.0") ? 12 : version.startsWith("3.0") ? 20 : major * 10 + minor - 1;
    return folder.chopped(3) + QString::number(before) + u'x';
}

// --- The search

/// The disk of a folder; none for anything else, a link included. Mounts nothing and waits for no server.
static std::optional<dev_t> diskOf(const fs::path &folder)
{
    struct statx found;
    const int cautious = AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT | AT_STATX_DONT_SYNC;
    if (::statx(AT_FDCWD, folder.c_str(), cautious, STATX_TYPE, &found) != 0 || !S_ISDIR(found.stx_mode))
        return {};
    return makedev(found.stx_dev_major, found.stx_dev_minor);
}

static QString textOf(const fs::path &path)
{
    return QFile::decodeName(path.c_str());
}

static void offer(const InstallationSearch &search, const QString &folder)
{
    if (!Installation{folder}.isValid() || SamePath(folder, search.except))
        return;
    const auto generation = [](const QString &version) { return version.left(1) + version.mid(2, 1); };
    const Installation one = Installation::in(folder);
    if (!one.version.isEmpty() && generation(one.version) <= generation(search.version)
        && PolishUpperCase(one.program).contains(PolishUpperCase(search.program)))
        search.found(one);
}

/// `top` and everything below it but `done`, depth first.
static bool walk(const InstallationSearch &search, const fs::path &top, const fs::path &done)
{
    const auto disk = diskOf(top);
    for (std::vector<fs::path> waiting{top}; !waiting.empty();) {
        const fs::path folder = std::move(waiting.back());
        waiting.pop_back();
        if (!search.entering(textOf(folder)))
            return false;
        bool hasBin = false;
        std::error_code unreadable;
        for (fs::directory_iterator entry(folder, unreadable); entry != end(entry); entry.increment(unreadable)) {
            hasBin |= qstricmp(entry->path().filename().c_str(), "BIN") == 0;
            if (entry->path() != done && diskOf(entry->path()) == disk)
                waiting.push_back(entry->path());
        }
        if (hasBin)
            offer(search, textOf(folder));
    }
    return true;
}

bool InstallationSearch::run(const QString &start) const
{
    QFileInfo existing(QDir().absoluteFilePath(findPath(start)));
    while (!existing.isDir())
        existing = QFileInfo(existing.path());
    fs::path folder = QFile::encodeName(existing.canonicalFilePath()).toStdString();
    fs::path done;
    for (const auto disk = diskOf(folder); disk && folder != done && diskOf(folder) == disk;
         done = std::exchange(folder, folder.parent_path()))
        if (!walk(*this, folder, done))
            return false;
    return true;
}
