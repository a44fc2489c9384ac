// A firm goes whole or not at all: its rows in the installation in one transaction, its folder with them.

#include "base/files.h"
#include "base/polish.h"
#include "core/exceptions.h"
#include "core/program.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "engine/firmfolder.h"
#include "firms/dtmfirms.h"
#include "firms/firmfiles.h"
#include "firms/questions.h"
#include <QScopedValueRollback>

namespace {

/// How the folder is called until it is deleted; nobody takes it for a firm's.
QString deletedFolder(int firm)
{
    return folderOfFirm(firm) + ".usuwana";
}

/// A folder that was moved comes back unless what it was moved for is done.
class MovedFolder {
public:
    MovedFolder(const QString &from, const QString &to) : m_from(from), m_to(to)
    {
        removeFirmFolder(database(), m_to); // left when an earlier deletion was broken off
        m_moved = firmFolderExists(database(), m_from);
        if (m_moved)
            renameFirmFolder(database(), m_from, m_to);
    }
    ~MovedFolder()
    {
        if (m_moved)
            showErrors([this] {
                if (firmFolderExists(database(), m_to)) // a server takes it back with the transaction
                    renameFirmFolder(database(), m_to, m_from);
            });
    }
    MovedFolder(const MovedFolder &) = delete;
    MovedFolder &operator=(const MovedFolder &) = delete;

    void keepAway() { m_moved = false; }

private:
    QString m_from;
    QString m_to;
    bool m_moved = false;
};

/// What the firm's own rows use, in a table that holds those of all firms.
void addUsesOfDetails(const QString &table, int firm, UseCountChanges &uses)
{
    for (const Relation &relation : relationsOf(table))
        for (const auto &[key, count] : rowsOf<int, int>(
                 QString(R"(SELECT "%1",count(*) FROM bin."%2" WHERE "@IFirma"=?1 AND coalesce("%1",0)<>0 GROUP BY 1)")
                     .arg(relation.field, table),
                 {firm}))
            uses.add(database().installationFolder(), relation.master, key, count);
}

void refuseWithShareholders(int firm)
{
    if (hasRows(R"(bin."PRZYCH" WHERE "@IFirma"=?1)", {firm}))
        throw Error("Przed usunięciem firmy należy usunąć jej udziałowców.");
}

const QStringList details{"BANKACC", "ADRMPD", "VATTYPE"}; // owners and their income stay: they are persons

void removeMovedFolder(int firm)
{
    removeFirmFolder(database(), deletedFolder(firm));
}

} // namespace

void TdtmFirms::beforeDelete()
{
    const int number = DM().FirmT["@I"].asInteger();
    if (!m_isTakenBack)
        askToDelete();
    m_deletedFirm = number;
    m_uses = usesOfShared(number);
    for (const QString &table : details)
        addUsesOfDetails(table, number, m_uses);
    releaseFirmFolder(database(), folderOfFirm(number));
}

void TdtmFirms::takeBackFirm(int number)
{
    QzTable &firms = DM().FirmT;
    firms.EnsureOpen();
    const FilteredMeanwhile all(firms, {});
    const QScopedValueRollback unasked(m_isTakenBack, true);
    if (firms.Locate("@I", {number}))
        firms.remove();
}

void TdtmFirms::askToDelete()
{
    const QzTable &firm = DM().FirmT;
    const int number = firm["@I"].asInteger();
    const QString name = PolishUpperCase(firm["Nazwa"].asString());
    if (!IsAdministrator())
        throw Error("Tylko użytkownik z uprawnieniami ADMINISTRATORA może usunąć firmę");
    if (!firm["CloseDate"].isNull())
        throw Error("Nie można usunąć tej firmy. Najpierw usuń datę zamknięcia (" + firm["CloseDate"].asString()
                    + ").");
    refuseWithShareholders(number);

    const bool isCurrent = number == session().firm().number;
    if (isCurrent || database().value(R"(SELECT count(*) FROM bin."FIRM")").toInt() == 1) {
        confirm(QString("Nie możesz usunąć tej firmy") + (isCurrent ? ", gdyż jest ona aktualnie używana." : "")
                + "\r\n\r\nWyzerować zamiast tego wszystkie zbiory danych?");
        confirm("Zerujesz wszystkie zbiory danych firmy " + name
                + "\r\nBieżące dane zostaną stracone BEZPOWROTNIE!\r\nKontynuować?");
        emptyFirm();
        throw AbortError(); // the firm itself stays
    }
    confirm("Usuwasz firmę " + name + " i wszystkie jej dane.\r\nDane zostaną stracone BEZPOWROTNIE!\r\nUsunąć?");
    confirm("Dane firmy " + name + " zostaną USUNIĘTE BEZPOWROTNIE.\r\nNa pewno usunąć?");
}

/// Puts the files of a new firm in the place of its own.
void TdtmFirms::emptyFirm()
{
    const int number = DM().FirmT["@I"].asInteger();
    const QString folder = folderOfFirm(number);
    const bool isCurrent = number == session().firm().number;
    if (isCurrent && program().closeOtherWindows && !program().closeOtherWindows())
        throw AbortError();
    const UseCountChanges uses = usesOfShared(number);

    QList<QzTable *> closed;
    DataModules::forEachTable([&](QzTable &table) {
        if (table.active() && table.databaseName() == folder) {
            table.close();
            closed << &table;
        }
    });
    const auto reopen = [&] {
        if (isCurrent)
            openFirm(folder);
        for (QzTable *table : closed)
            table->EnsureOpen();
    };
    try {
        if (isCurrent)
            openFirm({});
        releaseFirmFolder(database(), folder);
        MovedFolder old(folder, deletedFolder(number));
        makeFirmFiles(number);
        old.keepAway();
    } catch (...) {
        reopen();
        throw;
    }
    reopen();
    UseCountChanges gone;
    gone.add(uses, -1);
    gone.applyAll(database());
    removeMovedFolder(number);
}

/// Inside the transaction in which the firm's row goes. When that is taken back, the folder returns as well.
void TdtmFirms::deleteWhatBelongs()
{
    if (!m_isTakenBack) // others may have entered some while the questions were open
        refuseWithShareholders(m_deletedFirm);
    const UsesCountedByHand counted(database()); // in `m_uses`
    for (const QString &table : details)
        database().exec(QString(R"(DELETE FROM bin."%1" WHERE "@IFirma"=?1)").arg(table), {m_deletedFirm});
    database().exec(R"(UPDATE bin."FIRM" SET "@BIFirma"=0 WHERE "@BIFirma"=?1)", {m_deletedFirm});
    UseCountChanges gone;
    gone.add(m_uses, -1);
    gone.apply(database(), database().installationFolder());
    auto folder = std::make_shared<MovedFolder>(folderOfFirm(m_deletedFirm), deletedFolder(m_deletedFirm));
    Transaction::afterCommit(database(), [folder] { folder->keepAway(); });
}

void TdtmFirms::removeFolder()
{
    ProgIniEraseSection("Firma_" + QString::number(m_deletedFirm));
    forgetSecrets("firm " + QString::number(m_deletedFirm));
    removeMovedFolder(m_deletedFirm);
}
