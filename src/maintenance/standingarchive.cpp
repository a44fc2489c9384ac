#include "maintenance/standingarchive.h"

#include "base/errors.h"
#include "base/polish.h"
#include "core/typedrows.h"
#include "maintenance/archivesigns.h"
#include "maintenance/zipfile.h"

/// The general data, or the firm: it can have another number here.
static QStringList foldersOf(const ArchiveInfo::Part &part)
{
    if (part.firm == 0)
        return {database().installationFolder()};
    QStringList folders;
    for (const auto &[number, name] : rowsOf<int, QString>(R"(SELECT "@I","Nazwa" FROM bin."FIRM")"))
        if (number == part.firm || samePolishText(name, part.name))
            folders << database().root() + '/' + ArchiveInfo::Part{number, {}}.folder();
    return folders;
}

static bool isKnown(const ArchiveInfo::Part &part, const QString &sign)
{
    return std::ranges::any_of(foldersOf(part), [&](const QString &folder) { return knowsSign(folder, sign); });
}

ArchiveInfo infoOfArchive(const QString &file)
{
    constexpr qint64 longestInfo = 1 << 20;
    try {
        ZipReader zip(file);
        if (zip.next() && zip.name() == ArchiveInfo::fileName)
            return ArchiveInfo::read(zip.contents(longestInfo));
    } catch (const Error &) {
    }
    return {};
}

StandingArchive StandingArchive::read(const QString &file)
{
    const ArchiveInfo info = infoOfArchive(file);
    if (info.parts.isEmpty())
        return {};
    QStringList parts;
    bool isOfOthers = false;
    for (qsizetype i = 0; i < info.parts.size(); ++i) {
        const ArchiveInfo::Part &part = info.parts[i];
        parts << (part.firm == 0 ? "dane ogólne" : PolishUpperCase(part.name));
        const QString sign = info.signs.value(i);
        isOfOthers = isOfOthers || (!info.coded && !sign.isEmpty() && !isKnown(part, sign));
    }
    return {"z " + info.date + ' ' + info.time + ": " + parts.join(", "), isOfOthers};
}
