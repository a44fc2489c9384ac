#include "firms/currentfirm.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/firmfolder.h"
#include "engine/server/serverupkeep.h"
#include "firms/dtmfirms.h"
#include "firms/firmfiles.h"
#include "users/rights.h"
#include <QScopedValueRollback>

static QList<Firm> firmsOfGroup()
{
    DM().UserT.EnsureOpen(); // ADMIN has his group from then on
    if (!hasGroup())
        return {};
    QzTable table("FIRM");
    CheckRightsTable(table);
    if (!groupAllows("GO_FI") && isClosedWithModule(table.RightsName()))
        table.RightsFilter.clear(); // the window is closed to the group, not its work
    table.setIndexName("Nazwa firmy");
    table.open();
    table.applyFilterParts(QzTable::RightsPart);
    QList<Firm> firms;
    for (int row = 0; row < table.recordCount(); ++row) {
        const RowPeek peek(table, row);
        firms.append({table["@I"].asInteger(), table["Nazwa"].asString(),
                      session().databaseFolder + '/' + table["Katalog"].asString()});
    }
    return firms;
}

QList<Firm> firmsToChoose()
{
    QList<Firm> firms = firmsOfGroup();
    firms.removeIf([closed = firmsClosedToUser(database())](const Firm &firm) { return closed.contains(firm.number); });
    return firms;
}

bool areFirmsStillClosed()
{
    return firmsToChoose().isEmpty() && !firmsOfGroup().isEmpty();
}

int firmOfUser()
{
    const int last = IniReadInteger(u"PMainF", u"FirmaIde", 1, 0);
    const QList<Firm> firms = firmsToChoose();
    for (const Firm &firm : firms)
        if (firm.number == last || firms.size() == 1)
            return firm.number;
    // Who has no window to choose in starts somewhere, and changes the firm in the main window.
    return firms.isEmpty() || groupAllows("GO_FI") ? 0 : firms.first().number;
}

void StampLastArchive()
{
    const QDateTime now = Clock::now();
    database().exec(R"(UPDATE bin."FIRM" SET "LastArchiveDate"=?2,"LastArchiveTime"=?3 WHERE "@I"=?1)",
                    {session().firm().number, now.date(), now.time()});
}

void SetCurrentFirm(int number)
{
    const auto firm = rowOf<QString, QString, QDate, QDate>(
        R"(SELECT "Nazwa", "Katalog", "CloseDate", "CloseDateP" FROM bin."FIRM" WHERE "@I"=?1)", {number});
    if (!firm)
        throw Error("Nieokreślona firma");
    const auto &[name, folderName, generalClose, paymentsClose] = *firm;
    const QString folder = session().databaseFolder + "/" + folderName;
    if (!isDatabaseOnServer() && pathExists(folder)) // else its tables would seem to be damaged
        CheckFolderWritable(folder + '/');
    if (!hasTables(database(), folder))
        WarningMsg("Brak danych firmy " + PolishUpperCase(name) + "! Zostaną utworzone dane domyślne.");
    openFirm(folder);

    WorkDates dates = session().dates();
    dates.generalClose = generalClose;
    dates.paymentsClose = paymentsClose;
    session().setDates(dates);
    session().setFirm({number, name, folder});
    DM().locateCurrentFirm();
    DataModules::firmChanged();
}

/// What the card of the first firm shows until the user fills it in. The first text goes into other names as well.
static const std::pair<const char *, const char *> sampleTexts[]{
    {"Nazwa", "Nazwa Twojej Firmy"},
    {"Nazwa 1", "Pełna nazwa i adres"},
    {"Nazwa 2", "Twojej Firmy"},
    {"NazwaPelna", "Pełna nazwa Twojej Firmy: nazwa, adres, telefon ..."},
    {"NIP", "Twój NIP"},
    {"Regon", "Twój REGON"},
    {"Miejscowosc", "Twoja Miejscowość"},
};

bool isSampleText(const Field &field)
{
    return std::ranges::any_of(sampleTexts, [text = field.asString()](const auto &one) { return text == one.second; });
}

bool isUnusedFirstFirm(int number, const QString &name)
{
    if (name != sampleTexts[0].second)
        return false;
    const QString folder = folderOfFirm(number);
    return std::ranges::none_of(std::array{"KSIEGA", "KP", "KONTRAH", "DOWWEW", "NPRZELEW", "ST", "WYP", "SAM"},
                                [&](const char *table) {
                                    return database().tableExists(folder, table)
                                        && hasRows(database().schema(folder) + '.' + quotedName(table));
                                });
}

int CreateFirstFirm()
{
    dataModule<TdtmFirms>(); // its rules
    QzTable &firms = DM().FirmT;
    firms.EnsureOpen();
    const QScopedValueRollback unasked(firms.BeforePostConfirmation, false);
    try {
        firms.insert();
        for (const auto &[field, text] : sampleTexts)
            firms[field] = text;
        firms.post();
    } catch (...) {
        if (firms.isEditing())
            firms.cancel();
        throw;
    }
    return firms.lastPosted();
}
