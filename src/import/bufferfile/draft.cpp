#include "import/bufferfile/draft.h"

#include "base/files.h"
#include "base/inifile.h"
#include "core/exceptions.h"
#include "core/firmsections.h"
#include "core/opendatabase.h"
#include "core/settings.h"
#include "engine/catalogue.h"
#include "engine/copies.h"
#include "engine/files/foreignfolder.h"
#include "engine/firmfolder.h"
#include "firms/firmfiles.h"
#include "ledger/oldpayments.h"

/// Rows of BIN that tell of firms and owners.
static const QStringList ofFirms{"FIRM",   "ADRMPD",    "BANKACC",  "VATTYPE",   "OWNERS",   "PRZYCH",
                                 "UDZIAL", "OWNERTYPE", "PITTYPE",  "PIT28TYPE", "ZUSOWNER", "PIT5",
                                 "PIT28",  "POZPIT5",   "POZPIT5A", "POZPIT28"};

static QString nameOf(int firm)
{
    return "DANE." + QString::number(firm);
}

DatabaseDraft::DatabaseDraft()
{
    copyTablesTo(database(), database().installationFolder(), tableFilesOf(m_replacement.draft() + "/BIN").first());
    m_database = std::make_unique<Database>(m_replacement.draft());
    m_database->setDurable(false); // it is flushed as a whole
    m_uses = std::make_unique<UsesCountedByHand>(*m_database);
}

QString DatabaseDraft::firmFolder(int firm) const
{
    return m_replacement.draft() + '/' + nameOf(firm);
}

void DatabaseDraft::takeFirm(int firm)
{
    if (m_made.contains(firm) || !m_taken.insert(firm).second)
        return;
    prepareFirmFolder(database(), folderOfFirm(firm)); // one that nobody has worked in yet
    copyTablesTo(database(), folderOfFirm(firm), tableFilesOf(firmFolder(firm)).first());
    m_database->exec("DELETE FROM " + m_database->schema(firmFolder(firm)) + ".lidvar_uses"); // due raises
}

void DatabaseDraft::makeFirm(int firm)
{
    copyModelFirm(firmFolder(firm));
    prepareFirmFolder(*m_database, firmFolder(firm));
    m_replacement.add(nameOf(firm));
    m_made.insert(firm);
}

bool DatabaseDraft::isFree(int firm) const
{
    return m_removed.contains(firm) || !firmFolderExists(database(), folderOfFirm(firm));
}

void DatabaseDraft::removeFirms()
{
    IniFile settings = programIni().read();
    EraseFirmSections(settings);
    for (const QString &folder : firmFolders()) {
        const int number = firmOfFolder(folder);
        m_removed.insert(number);
        m_replacement.remove(nameOf(number));
        forgetOldPayments(settings, number);
    }
    replaceFile(m_replacement.draft() + "/BIN/program.ini", settings.contents());
    m_replacement.add("BIN/program.ini");
    for (const QString &table : ofFirms)
        m_database->exec("DELETE FROM bin." + quotedName(table));
}

void DatabaseDraft::putInPlace()
{
    m_uses.reset();
    m_database.reset();
    for (const int firm : m_taken)
        for (const QString &file : tableFilesOf(nameOf(firm)))
            pathExists(m_replacement.draft() + '/' + file) ? m_replacement.add(file) : m_replacement.remove(file);
    m_replacement.addInstallationTables(m_removed.empty() ? QStringList() : QStringList{"firm"});
    m_replacement.putInPlace();
    showErrors(settleReplacement);
}
