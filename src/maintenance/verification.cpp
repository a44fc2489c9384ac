#include "maintenance/verification.h"

#include "base/clock.h"
#include "base/files.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/relations.h"
#include "core/soleuse.h"
#include "core/typedrows.h"
#include "data/firstrows.h"
#include "engine/catalogue.h"
#include "engine/firmfolder.h"
#include "engine/foldertables.h"
#include "firms/lostfirms.h"
#include "maintenance/compress.h"
#include "users/lostaccess.h"
#include "users/users.h"
#include <QDir>
#include <QScopeGuard>

namespace {

const QString title = "Weryfikacja struktury plików i indeksów";
const QString notCopied = ";.exe;.ex_;.chm;.dll;.bmp;.ico;.sqx;.png;._xe;.gif;.htm;.pdf;.zip;.lock;.seats;";

/// The files in TEMP and in the folders there. What fails is left.
void ClearTempFolder(const QString &root)
{
    const auto clear = [&](const QString &folder) {
        const HeldFolder held(root, folder);
        for (const QString &file : QDir(held.entry({})).entryList(QDir::Files | QDir::Hidden | QDir::System))
            held.remove(file);
        return QDir(held.entry({})).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    };
    try {
        const QString temp = QDir(root).relativeFilePath(findPath(root + "/TEMP"));
        for (const QString &folder : clear(temp))
            clear(temp + '/' + folder);
    } catch (const Error &) {
    }
}

/// The copy of a damaged folder has its time in its name: it neither replaces the last sound one nor is replaced by the
/// next. Answers the name.
QString makeSafetyCopy(const QString &folder, bool sound)
{
    const HeldFolder held = HeldFolder::around(folder + "/lidvar.db"); // nobody puts a link in its way
    const QString name = isInstallationFolder(folder) ? "VBIN" : "VDANE", last = name + ".ZIP";
    const auto dated = [&](QDateTime time) {
        const auto file = [&] { return name + time.toString("-yyyy-MM-dd-HHmmss") + ".ZIP"; };
        while (pathExists(held.entry(file())))
            time = time.addSecs(1);
        return file();
    };
    const QString copy = dated(Clock::now());
    CompressFolderSqx(held, copy, notCopied);
    if (!sound)
        return folder + '/' + copy;
    // Books grow. A folder that shrank may have been lost and made anew, and then its last copy is all that is left.
    const QFileInfo before(held.entry(last));
    if (before.size() > QFileInfo(held.entry(copy)).size() * 21 / 20)
        RenameFileReplacing(before.filePath(), held.entry(dated(before.lastModified())));
    RenameFileReplacing(held.entry(copy), before.filePath());
    return folder + '/' + last;
}

/// For a message box, which a hundred names would push off the screen.
QString shortList(const QStringList &tables)
{
    constexpr int most = 12;
    const QString more = QString(" i innych (razem %1)").arg(tables.size());
    return tables.mid(0, most).join(", ") + (tables.size() > most ? more : QString());
}

QString withLabel(const QString &table)
{
    const TableDef *definition = Catalogue::instance().find(table);
    return definition && !definition->label.isEmpty() ? table + " (" + definition->label + ')' : table;
}

void warnOfMissing(const QString &file)
{
    ShowCondWarning(CondMessage::MissingTableFile,
                    "Brak lub zerowy rozmiar pliku " + file
                        + ".\r\n\r\nZostanie utworzony PUSTY plik o prawidłowej strukturze.",
                    CondKind::Warning, CondScope::Computer); // nobody is logged on meanwhile
}

void askToGiveUp(const QString &folder, const QStringList &tables)
{
    const QString question = "Uszkodzone dane w katalogu " + folder
        + ".\r\nPozycje, które da się odczytać, zostaną zachowane.\r\n\r\nNaprawić strukturę " + shortList(tables)
        + " (co oznacza utratę ewentualnych danych zawartych w tym pliku) i kontynuować weryfikację?";
    if (!confirmed(question))
        throw AbortError();
}

} // namespace

Verification::Verification(const QString &root, int firm) : m_root(root), m_firm(firm)
{
}

void Verification::run(const VerifyScope &scope)
{
    if (isServerPlace(m_root)) {
        const auto closed = qScopeGuard(closeDatabase);
        return runOnServer(scope);
    }
    const QString installation = m_root + "/BIN";
    const bool general = scope.files && scope.general;
    QStringList firms = scope.files && scope.firms != VerifyScope::Firms::None ? firmFoldersIn(m_root) : QStringList();
    if (scope.firms == VerifyScope::Firms::Current)
        firms.removeIf([this](const QString &folder) { return QFileInfo(folder).suffix() != QString::number(m_firm); });
    ReenableCondWarning(CondMessage::MissingTableFile, CondScope::Computer);
    qsizetype tables = general ? tablesOfFolder(installation).size() : 0;
    for (const QString &folder : firms)
        tables += tablesOfFolder(folder).size();
    begin(int(tables));

    { // the database can only be opened once this file is sound
        const SoleUse alone(m_root);
        ClearTempFolder(m_root);
        if (general)
            secure(installation);
        checkTablesFile(installation);
    }
    const auto closed = qScopeGuard(closeDatabase);
    openDatabase(m_root);
    const SoleUse alone;
    if (general)
        verifyTables(installation);
    for (const QString &folder : firms) {
        step({}, title);
        secure(folder);
        verifyTables(folder);
    }
    if (scope.useCounters)
        RebuildUseCounters(begin, step, true);
}

/// Afterwards the folder has its safety copy and a sound file. Nothing is written into a damaged one before: that could
/// overwrite what can still be saved.
void Verification::secure(const QString &folder)
{
    const bool sound = isFolderSound(folder);
    const QString copy = makeSafetyCopy(folder, sound);
    if (!sound)
        repair(folder, copy);
}

void Verification::repair(const QString &folder, const QString &copy)
{
    const Rescue rescue(folder);
    const QString name = QFileInfo(folder).fileName();
    QStringList damaged;
    QStringList details;
    for (const auto &[table, saved] : rescue.damaged) {
        damaged << table;
        details << QString("%1: %2 - ocalone pozycje: %3").arg(name, withLabel(table)).arg(saved);
    }
    for (const QString &table : rescue.missing)
        details << QString("%1: %2 - brak tabeli, utworzono pustą").arg(name, withLabel(table));

    if (!damaged.isEmpty())
        askToGiveUp(folder, damaged);
    for (const QString &file : rescue.fileMissing ? QStringList("lidvar.db") : rescue.missing)
        warnOfMissing(name + '/' + file);

    const QStringList lost = damaged + rescue.missing;
    const bool general = isInstallationFolder(folder);
    QStringList lines{rescue.fileMissing
                          ? name + ": brak pliku z danymi, wszystkie tabele są puste."
                          : name + ": brak części lub wszystkich pozycji w tabelach " + shortList(lost) + '.'};
    if (general && !lost.isEmpty())
        lines += restoreGeneralRows(rescue, lost);
    if (!rescue.fileMissing)
        lines << "Dane sprzed naprawy: " + copy;

    rescue.replace();
    if (!lost.isEmpty())
        m_losses << lines.join("\r\n");
    m_details += details;
    m_usersChanged |= lost.contains("USERS") || lost.contains("RIGHTS") || lost.contains("TBRIGHTS");
}

QStringList Verification::restoreGeneralRows(const Rescue &rescue, const QStringList &lost) const
{
    Database saved(rescue.root());
    addFirstRows(saved, lost);
    const QStringList notes = restoreAccess(saved, lost);
    return lost.contains("FIRM") ? notes + restoreFirms(saved, firmFoldersIn(m_root)) : notes;
}

void Verification::verifyTables(const QString &folder)
{
    const auto orTell = [](const QString &file, const std::function<void()> &work) {
        try {
            work();
        } catch (const Error &error) {
            throw Error("Błąd weryfikacji danych\r\nPlik: " + file + "\r\nBłąd: " + reasonOf(error)
                        + "\r\n\r\nZamknij program i spróbuj ponownie.");
        }
    };
    orTell(folder, [&] { addMissingTables(database(), folder); }); // the engine's own
    for (const QString &table : tablesOfFolder(folder)) {
        step(folder + '/' + table, title);
        orTell(folder + '/' + table, [&] { verifyTable(database(), folder, table); });
    }
    orTell(folder, [&] { packFolder(database(), folder); });
}

QString Verification::losses() const
{
    if (m_losses.isEmpty())
        return {};
    constexpr int most = 4;
    return "Nie wszystkie dane udało się odczytać.\r\n\r\n" + m_losses.mid(0, most).join("\r\n\r\n")
        + (m_losses.size() > most ? "\r\n\r\nPozostałe katalogi są wymienione w szczegółach." : "")
        + "\r\n\r\nBrakujące dane należy wpisać ponownie lub odtworzyć z archiwum.";
}

bool mayVerify(const User &user)
{
    const QString supervises = R"(SELECT g."NAD" FROM bin."USERS" u JOIN bin."RIGHTS" g ON g."@I"=u."@IRights"
                                  WHERE u."@I"=?1)";
    return user.administrator || database().value(supervises, {user.number}).toBool();
}

bool canAnybodyVerify()
{
    return std::ranges::any_of(rowsOf<int>(R"(SELECT "@I" FROM bin."USERS")"),
                               [](const auto &user) { return mayVerify(userNumbered(std::get<0>(user))); });
}
