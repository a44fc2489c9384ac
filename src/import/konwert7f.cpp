#include "import/konwert7f.h"

#include "base/files.h"
#include "core/condmessages.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/sharedfiles.h"
#include "engine/catalogue.h"
#include "engine/files/repair.h"
#include "engine/firmfolder.h"
#include "engine/restructure.h"
#include "import/fieldrules.h"
#include "import/installations.h"
#include "import/lostrows.h"
#include "import/oldtable.h"
#include "users/rights.h"
#include <QFileInfo>

namespace {

QString sqlName(Database &database, const QString &folder, const QString &table)
{
    return database.schema(folder) + '.' + quotedName(table);
}

/// Other rows name a row by its key, so it must come over as it is.
void checkKeys(Database &draft, const QString &folder, const QString &table)
{
    const QString key = Catalogue::instance().find(table)->key;
    if (!hasColumn(draft, folder, table, key))
        return;
    const QVariantList found =
        draft
            .select(QString("SELECT sum(typeof(%1) NOT IN ('integer','null')),"
                            " count(*)-count(DISTINCT iif(%1 BETWEEN 1 AND %3,%1,NULL)) FROM %2")
                        .arg(quotedName(key), sqlName(draft, folder, table), QString::number(INT_MAX)))
            .first();
    if (found[0].toInt() > 0)
        throw Error("W tabeli z danymi pole @I nie jest autoinc, ale jest takowe w nowo tworzonej tabeli (" + table
                    + ")");
    if (found[1].toInt() > 0)
        throw Error("Niezgodność identyfikatorów (" + table + ")");
}

/// Before there were groups everybody might do everything.
void makeAllAdministrators(Database &draft)
{
    const int group = administratorsGroup(draft, draft.nextKey(draft.installationFolder(), "RIGHTS"));
    const UsesCountedByHand later(draft); // all is counted anew when the draft takes its place
    draft.exec(R"(UPDATE bin."USERS" SET "@IRights"=?1)", {group});
}

/// The program opens whatever folder a firm's row names, and lets in only who is in USERS. Old rows name a path that
/// was on another computer.
void checkInstallation(Database &draft, bool isOld)
{
    if (draft.value(R"(SELECT 1 FROM bin."USERS" LIMIT 1)").isNull())
        throw Error("W danych źródłowych nie ma żadnego użytkownika.");
    Transaction together(draft, draft.installationFolder());
    for (const QVariantList &firm : draft.select(R"(SELECT "@I","Katalog" FROM bin."FIRM")")) {
        const QString named = firm[1].toString();
        draft.exec(R"(UPDATE bin."FIRM" SET "Katalog"=?2 WHERE "@I"=?1)",
                   {firm[0],
                    !isOld && isFirmFolderName(named) ? named.toUpper() : "DANE." + QString::number(firm[0].toInt())});
    }
    together.commit();
}

} // namespace

/// The first five fields that tell the user which row is meant.
static QString summaryOf(const Table &row)
{
    QStringList lines;
    for (const auto &field : row.fields())
        if (const QString name = field->name();
            lines.size() < 5 && (name == "@I" || !name.contains(u'@')) && name != "Haslo")
            lines << "\r\n" + name + ": " + field->asString();
    return lines.join(QString());
}

void TKonwert7F::tellRefused(const QString &table, const Table &row, const Error &error)
{
    const QString where = " w trakcie konwersji pliku " + table + " w rekordzie:" + summaryOf(row);
    if (error.kind != ErrorKind::KeyViolation)
        throw Error("Wystąpił błąd " + translateError(error).text + where);
    ShowCondWarning(CondMessage::DuplicateInConversion,
                    "Wystąpił błąd \"Taka pozycja już istnieje\"" + where + "\r\n\r\nRekord ten zostanie pominięty.");
}

TKonwert7F::TKonwert7F(const QString &draft, const QStringList &plainCopies)
    : m_draft(draft), m_plainCopies(plainCopies)
{
}

void TKonwert7F::Konwertuj_katalog(const ForeignFolder &source, const QString &name, bool sameVersion)
{
    const QString folder = m_draft + '/' + name;
    try {
        if (const QFileInfo from(source.path()); !from.isDir() || !from.isReadable() || !from.isExecutable())
            throw Error("Nie można odczytać katalogu " + source.path());
        m_old = !source.hasTables() && !oldTablesIn(source.path()).isEmpty();
        const bool convert = !source.hasTables() || source.copyTablesInto(folder, !sameVersion);
        if (!ForeignFolder(m_draft + "/BIN").hasTables()) // a firm of an archive comes without
            Database::create(m_draft);
        Database draft(m_draft);
        draft.setDurable(false); // it is flushed as a whole
        prepareFirmFolder(draft, folder);
        if (m_old)
            takeOldTables(draft, source.path(), name);
        if (convert)
            convertTables(draft, source.path(), name);
        draft.exec("DELETE FROM " + draft.schema(folder) + ".lidvar_uses"); // due raises: all is counted anew
        m_withGeneralData |= name == "BIN";
        if (name == "BIN")
            checkInstallation(draft, m_old);
        if (m_old)
            completeOldFolder(draft, name);
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        throw Error("Błąd konwersji danych:\r\n\r\n" + reasonOf(error));
    }
}

void TKonwert7F::convertTables(Database &draft, const QString &source, const QString &name)
{
    const QString folder = m_draft + '/' + name;
    const QStringList declared = tablesOfFolder(folder);
    const bool beforeGroups = name == "BIN" && !hasColumn(draft, folder, "USERS", "@IRights")
        && (!draft.tableExists(folder, "RIGHTS") || draft.value(R"(SELECT 1 FROM bin."RIGHTS" LIMIT 1)").isNull());
    QStringList kept = declared + m_plainCopies;
    kept.removeAll("QUERY"); // only what the dialog of conditions showed last
    dropTablesBut(draft, folder, kept);
    for (const QString &table : declared) {
        if (onTable)
            onTable(source + '/' + table);
        if (draft.tableExists(folder, table) && !adoptTable(draft, folder, table)) {
            Kopiuj_dane(draft, folder, table);
            m_converted[name] << table;
        }
    }
    const QStringList missing = addMissingTables(draft, folder);
    if (!m_old) // else `tellLostRows` does
        tellMissingDetails(draft, folder, missing, faults);
    if (beforeGroups)
        makeAllAdministrators(draft);
}

void TKonwert7F::Kopiuj_dane(Database &draft, const QString &folder, const QString &table)
{
    checkKeys(draft, folder, table);
    ReenableCondWarning(CondMessage::DuplicateInConversion);
    FieldRules rules = m_old ? oldFieldRules() : FieldRules();
    rules.fill = [this, fill = rules.fill](Table &row, const Table &old, Field &field) {
        if (fill && fill(row, old, field))
            return true;
        const bool isMissing = field.required && field.isNull();
        if (isMissing)
            fillRequired(field);
        return isMissing;
    };
    rules.refused = [&](const Table &old, const Error &error) { tellRefused(table, old, error); };
    if (m_old)
        forgive(rules, QFileInfo(folder).fileName() + '/' + table, table);

    const int rows = draft.value("SELECT count(*) FROM " + sqlName(draft, folder, table)).toInt();
    std::optional<Progress> progress;
    if (rows > 10'001)
        progress.emplace(5, rows, "Konwersja tabeli " + table, table, Progress::NoBreak);
    rebuildTable(draft, folder, table, rules, [&](int) {
        if (progress)
            progress->step();
    });
}

void TKonwert7F::giveAdminPassword(const QString &hash)
{
    Database draft(m_draft);
    draft.exec(R"(UPDATE bin."USERS" SET "Haslo"=?1,"PasswordEncrypted"=1,"@PassChange"=0 WHERE "@I"=1)", {hash});
    m_adminHasOne = true;
}

void TKonwert7F::Sprawdz_i_uzupelnij()
{
    for (const auto &[name, tables] : m_converted.asKeyValueRange()) {
        const QString folder = database().root() + '/' + name;
        for (const MissingRows::Link &link : MissingRows::links(folder))
            if (tables.contains(link.detail) || tables.contains(link.master))
                m_missing.add(folder, link);
    }
    if (m_withoutPasswords && !isDatabaseOnServer())
        WarningMsg(m_adminHasOne
                       ? "Hasła użytkowników nie zostały przeniesione. Każdy użytkownik oprócz ADMIN loguje się teraz "
                         "bez hasła i ustawia nowe."
                       : "Hasła użytkowników nie zostały przeniesione. Każdy użytkownik loguje się teraz bez hasła i "
                         "ustawia nowe.\r\n\r\nZrób to od razu dla użytkownika ADMIN.");
}
