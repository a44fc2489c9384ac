// The firms' own bank accounts, with the settings of their transfers and of their bank reports.

#include "banks/banks.h"
#include "base/accounts.h"
#include "base/files.h"
#include "base/text.h"
#include "core/addressfields.h"
#include "core/messages.h"
#include "core/repair.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"

namespace {

/// A banking system and the code by which it is stored, as the character 48 + code.
struct BankSystem {
    const char *name;
    int code;
};
using BankSystems = std::vector<BankSystem>;

const BankSystems exportSystems{
    {"BGŻ", 9},        {"Bank Spółdzielczy", 10}, {"BNP Paribas Bank", 15}, {"BZWBK24", 18},
    {"Citibank", 17},  {"DB-Direct", 0},          {"defCOM", 11},           {"e-Integrum", 14},
    {"GBPZ", 1},       {"Getin Bank", 16},        {"Goniec", 12},           {"Heuthes-Baset", 2},
    {"KB24", 19},      {"Minibank24", 3},         {"Multicash/Eliksir", 4}, {"Netbank", 5},
    {"Przelew KB", 6}, {"Sezam BPH", 13},         {"VideoTEL", 7},          {"Zorba PKO BP", 8},
};
const BankSystems importSystems{
    {"BZWBK", 5}, {"Multibank (MT940)", 3}, {"PBSBank", 4}, {"ProfiPIEK", 2}, {"Raiffeisen", 1}, {"VideoTEL", 0},
};

QString storedCode(const BankSystem &system)
{
    return QChar('0' + system.code);
}

QStringList namesOf(const BankSystems &systems)
{
    return mapped(systems, [](const BankSystem &system) { return QString(system.name); });
}

QString nameOf(const BankSystems &systems, const QString &code)
{
    const auto found = std::ranges::find(systems, code, storedCode);
    return found == systems.end() ? QString() : QString(found->name);
}

void showByName(Field &field, const BankSystems &systems)
{
    field.onGetText = [&systems](const Field &stored, bool) { return nameOf(systems, stored.asString()); };
    field.onSetText = [&systems](Field &stored, const QString &name) {
        if (name.isEmpty())
            stored.clear();
        else if (const qsizetype place = namesOf(systems).indexOf(name); place >= 0)
            stored = storedCode(systems[size_t(place)]);
    };
}

/// Counts those that a filter hides, too.
int accountsOfFirm(const QVariant &firm)
{
    return database().value(R"(SELECT count(*) FROM bin."BANKACC" WHERE "@IFirma"=?1)", {firm}).toInt();
}

/// The firm's other accounts whose reports have this pattern.
QStringList accountsNumberedLike(const QzTable &account)
{
    return listOf<QString>(
        R"(SELECT "Nazwa" FROM bin."BANKACC" WHERE "@IFirma"=?1 AND "Uklad"=?2 AND "@I"<>?3 ORDER BY "@I")",
        {account["@IFirma"].value(), account["Uklad"].value(), account["@I"].asInteger()});
}

void startAccount(QzTable &account)
{
    account["Domyślny"] = accountsOfFirm(account["@IFirma"].value()) == 0;
    if (account.FillFromBuffer)
        return;
    setAccountDefaults(account);
    const QString pattern = account["Uklad"].asString();
    for (int number = 2; !accountsNumberedLike(account).isEmpty(); ++number)
        account["Uklad"] = pattern + '/' + QString::number(number);
}

/// What follows from the other values.
void completeAccount(QzTable &account)
{
    if (account["Domyślny"].asBoolean())
        account["Aktywny"] = true;
    if (account["@System"].isNull())
        account["@System"] = "0";
    if (account["Makieta"].isNull())
        account["Makieta"] = "Standard [0751.mkl]";
    account["DivideIntoUsers"] = account["Uklad"].asString().contains("$U");
}

} // namespace

/// Where the reports of the account lie, and those of its firm: it need not be the current one. "" where it has none.
static QString reportsOf(int firm)
{
    const QString folder = database().root() + '/'
        + database().value(R"(SELECT "Katalog" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toString();
    return database().tableExists(folder, "KASA") ? database().schema(folder) + R"(."KASA")" : QString();
}

void setAccountDefaults(Table &account)
{
    for (const char *field : {"Aktywny", "@CommonPrintOps"})
        account[field] = true;
    for (const char *field : {"@ZbiorczeWyplaty", "@WypłatyBezAdresów", "PozwolNaLuki", "KontoMoznaZmieniac"})
        account[field] = false;
    for (const char *field : {"@ZbiorczeWyplatyPowyzej", "Wmiesiacu", "Pierwszy"})
        account[field] = 1;
    for (const char *field : {"@Wydruk", "@System"})
        account[field] = "0";
    account["Wroku"] = WorkingDate().year();
    account["Uklad"] = "#/RR";
    account["@IWaluta"] = DM().zlotyId();
    account["NIP2Status"] = 0;
    account["Makieta"] = "Standard [0751.mkl]";
}

QStringList BankSystemNames()
{
    return namesOf(exportSystems);
}

QString bankSystemOfCode(const QString &code)
{
    return nameOf(exportSystems, code);
}

QStringList ImportSystemNames()
{
    return namesOf(importSystems);
}

QString importSystemOf(int account)
{
    return nameOf(importSystems,
                  database().value(R"(SELECT "@SystemImp" FROM bin."BANKACC" WHERE "@I"=?1)", {account}).toString());
}

void TdtmBanks::bindAccounts()
{
    QzTable &accounts = DM().BankAccT;
    QzTable &firm = DM().FirmT;
    accounts.on.afterOpen += repair(accounts, [this] { ensureMainAccount(); });
    accounts.on.beforeInsert += [&firm] {
        if (firm.state() == DatasetState::Insert) // only then is its number its own
            PostWithFieldCheck(firm);
        if (!firm.active() || firm.isEmpty())
            throw Error("Nieokreślona firma");
    };
    accounts.on.newRecord += [&accounts] { startAccount(accounts); };
    accounts.on.beforePost += [this] { checkAccount(); };
    accounts.inside.afterWrite += [this] { KeepOneDefaultBankAccount(); };
    accounts.on.afterPost += [this, &accounts] {
        PropagateDivideIntoUsers();
        accounts.RefreshKeepPosition(); // the mark of another one may be gone
    };
    bindAccountFields();
}

void TdtmBanks::bindAccountFields()
{
    QzTable &account = DM().BankAccT;
    bindAccountToBank(account);
    showByName(account["@System"], exportSystems);
    showByName(account["@SystemImp"], importSystems);
    account["@ZbiorczeWyplatyPowyzej"].onValidate += [](const Field &threshold) {
        if (threshold.asInteger() < 0)
            throw Error("Niedozwolona wartość");
    };
    account.on.calcFields += [&account] {
        const QString number = account["Konto"].asString();
        const QString prefix = DM().FirmT["Transakcje zagraniczne"].asBoolean() ? account["Prefix"].asString() : "";
        account["Lk"] = NrbCheckDigits(number, AccountText::Whole);
        account["@Konto"] = prefix + (!prefix.isEmpty() && number.contains(u' ') ? " " : "") + number;
    };
}

/// A firm that is worked in has an account, and its only account is the default one.
void TdtmBanks::ensureMainAccount()
{
    QzTable &accounts = DM().BankAccT;
    const QzTable &firms = DM().FirmT;
    if (!firms.active() || firms.isEmpty() || firms.state() == DatasetState::Insert)
        return;
    const QVariant firm = firms["@I"].value();
    if (const int count = accountsOfFirm(firm); count > 1 || (count == 1 && accounts["Domyślny"].asBoolean()))
        return;

    QzTable main("BANKACC");
    main.open();
    Transaction transaction(database(), database().installationFolder()); // two computers may come at once
    if (const int count = accountsOfFirm(firm); count == 0) {
        main.append();
        main["@IFirma"].setValue(firm);
        main["Nazwa"] = "Główny";
        startAccount(main);
        completeAccount(main);
        main.post();
    } else if (count == 1) {
        database().exec(R"(UPDATE bin."BANKACC" SET "Domyślny"=1 WHERE "@IFirma"=?1)", {firm});
    }
    transaction.commit();
    accounts.refresh();
}

void TdtmBanks::checkAccount()
{
    QzTable &account = DM().BankAccT;
    if (DM().FirmT["KasaWlaczona"].asBoolean())
        checkNumbering();
    if (accountsOfFirm(account["@IFirma"].value()) == 0)
        account["Domyślny"] = true;
    else
        CheckBankAccountField(account, "Konto", "Lk");
    completeAccount(account);
}

void TdtmBanks::checkNumbering()
{
    const QzTable &account = DM().BankAccT;
    refuseWithout(account,
                  {{"W roku", account["Wroku"].asInteger() != 0, "Wroku"},
                   {"W miesiącu", account["Wmiesiacu"].asInteger() != 0, "Wmiesiacu"},
                   {"Pierwszy", account["Pierwszy"].asInteger() != 0},
                   {"Układ", !account["Uklad"].isNull(), "Uklad"}});

    if (const QStringList others = accountsNumberedLike(account); !others.isEmpty())
        WarningMsg("Zadany układ numeru raportu bankowego istnieje już w rachunkach: \r - " + others.join("\r - "));
}

void TdtmBanks::KeepOneDefaultBankAccount()
{
    const QzTable &account = DM().BankAccT;
    if (account["Domyślny"].asBoolean())
        database().exec(R"(UPDATE bin."BANKACC" SET "Domyślny"=0
                           WHERE "@IFirma"=?1 AND "@IWaluta" IS NOT DISTINCT FROM ?2 AND "@I"<>?3 AND "Domyślny"<>0)",
                        {account["@IFirma"].value(), account["@IWaluta"].value(), account["@I"].value()});
}

void TdtmBanks::PropagateDivideIntoUsers()
{
    const int account = DM().BankAccT.lastPosted();
    const auto [firm, divided] =
        rowOf<int, bool>(R"(SELECT "@IFirma","DivideIntoUsers" FROM bin."BANKACC" WHERE "@I"=?1)", {account}).value();
    if (const QString reports = reportsOf(firm); !reports.isEmpty())
        database().exec("UPDATE " + reports + R"( SET "DivideIntoUsers"=?2
                            WHERE "@IBankAcc"=?1 AND coalesce("DivideIntoUsers",0)<>?2)",
                        {account, divided});
}

// --- Questions of other modules

bool IsOwnBankAccount(const QString &number)
{
    DM().locateCurrentFirm();
    QzTable &accounts = DM().BankAccT;
    accounts.EnsureOpen();
    const QString digits = DigitsOnly(number);
    for (const auto &[id, own] : rowsOf<int, QString>(
             R"(SELECT "@I","Konto" FROM bin."BANKACC" WHERE "@IFirma"=?1 ORDER BY "@I")", {session().firm().number}))
        if (!digits.isEmpty() && DigitsOnly(own) == digits)
            return accounts.Locate("@I", {id});
    return false;
}

bool FindOwnBankAccount(const Dataset &transfer)
{
    return IsOwnBankAccount(transfer["Zlk"].asString() + transfer["Nr rachunku zleceniodawcy"].asString());
}

QString BankAccPrintSection()
{
    return "Przelewy do rachunku " + DM().BankAccT["@I"].asString();
}

bool HasBankAccountMarker()
{
    return pathExists(session().databaseFolder + "/kontaban.flag");
}
