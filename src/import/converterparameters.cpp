#include "import/converterparameters.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/session.h"
#include "database/databasefolder.h"
#include <QFileInfo>
#include <QProcess>

ConverterParameters ConverterParameters::ofSession(const QString &environment)
{
    return {session().databaseFolder, session().firm().folder, ProgramVersion, ProgramName, environment};
}

QString ConverterParameters::fault() const
{
    if (databaseFolder.isEmpty())
        return "KONWERTER musi być wywołany\r\nz menu Zbiory-Narzędzia-Konwerter głównego programu";
    if (version.left(3) != ProgramVersion.left(3))
        return "Niewłaściwa wersja konwertera (" + ProgramVersion + ")";
    if (program.isEmpty())
        return "Błędne wywołanie - nieokreślona nazwa programu";
    if (environment != "DOS" && environment != "WINDOWS")
        return "Błędne wywołanie - nieokreślone środowisko żródłowych danych";
    return {};
}

QString ConverterParameters::caption() const
{
    if (archive == Archive::Bin)
        return "Konwerter (BIN)";
    const QString folder = withSlashes(firmFolder);
    return isArchive() && folder.contains(u'/') ? "Konwerter (" + folder.section(u'/', -1) + ")" : "Konwerter";
}

QStringList ConverterParameters::arguments() const
{
    const bool fullAccounts = archiveSource == "Ksiega_FK"; // no folder: the name stands for a switch
    QStringList all{"/M:" + databaseFolder, "/D:" + firmFolder,  "/V:" + version,
                    "/P:" + program,        "/S:" + environment, "/N:" + plainCopies.join(u';')};
    if (isArchive())
        all << (archive == Archive::Bin ? "/AM:BIN" : "/AM:DANE") << "/AA:" + (fullAccounts ? "" : archiveSource)
            << "/AT:" + archiveTarget;
    if (fullAccounts)
        all << "/FK:";
    return all;
}

void startOutsideConverter(const ConverterParameters &parameters)
{
    constexpr int accessDenied = 5;
    constexpr int notAProgram = 11;
    const QFileInfo file(findPath(parameters.databaseFolder + "/BIN/KONWERT.EXE"));
    if (!file.isFile())
        throw Error("Brak zbioru " + file.filePath());
    if (!QProcess::startDetached(file.filePath(), parameters.arguments()))
        ErrorMsg("Błąd wykonania \"" + file.filePath()
                 + "\". Kod: " + QString::number(file.isExecutable() ? notAProgram : accessDenied));
}
