#include "banks/libraryupdate.h"

#include "banks/banks.h"
#include "banks/libraryfiles.h"
#include "core/condmessages.h"
#include "core/progress.h"
#include "core/typedrows.h"
#include <QSet>

namespace {

constexpr int stepsBeforeRows = 6;
constexpr int stepsOfRows = 14;

using Keys = QSet<int>;

/// What an update does to a dictionary.
struct Update {
    struct Change {
        int key; ///< 0: a new row
        std::function<void(QzTable &row)> fill;
    };
    QList<Change> changes;
    Keys gone;
};

/// Offers to wait for those who are typing in one of the rows; inside the transaction nothing can be asked.
void waitForRows(QzTable &rows, const Update &update)
{
    for (const Update::Change &change : update.changes)
        if (change.key != 0 && database().isRowHeld(rows.databaseName(), rows.tableName(), change.key)
            && rows.Locate("@I", {change.key})) {
            EditWithRetry(rows);
            rows.cancel();
        }
}

void apply(const Update &update, QzTable &shown, const QString &message)
{
    QzTable rows(shown.tableName()); // all of them, whatever the window shows
    rows.SetSilent(true);
    rows.open();
    waitForRows(rows, update);
    progressSetPosition(stepsBeforeRows - 1);
    ProgressStep(message);

    Transaction transaction(database(), rows.databaseName());
    for (const int key : update.gone)
        if (rows.Locate("@I", {key}) && rows["@UC"].asInteger() <= 0) // somebody may have begun to use it
            rows.remove();
    for (qsizetype done = 0; const Update::Change &change : update.changes) {
        if (change.key != 0 && rows.Locate("@I", {change.key}))
            rows.edit();
        else
            rows.append();
        change.fill(rows);
        PostWithFieldCheck(rows);
        if (++done % std::max<qsizetype>(update.changes.size() / stepsOfRows, 1) == 0)
            progressSetPosition(stepsBeforeRows + int(done * stepsOfRows / update.changes.size()));
    }
    transaction.commit();
    if (shown.active())
        shown.RefreshKeepPosition();
}

// --- Banks

Update bankUpdate(const QList<LibraryBank> &library)
{
    const Keys used = keysInUse("BANK");
    Update update;
    QHash<QString, std::pair<int, QString>> known; // key and name, by number
    for (const auto &[id, number, name] :
         rowsOf<int, QString, QString>(R"(SELECT "@I","Nr banku","Nazwa" FROM bin."BANK")")) {
        known[number] = {id, name};
        update.gone << id;
    }
    update.gone -= used;
    for (const LibraryBank &bank : library) {
        const auto [key, name] = known.value(bank.number);
        update.gone.remove(key);
        if (name == bank.name)
            continue;
        if (key == 0 || !used.contains(key)
            || userAgrees(CondMessage::SameBankNumber,
                          "Bank \"" + bank.name + "\" o numerze " + bank.number + " jest używany pod nazwą \"" + name
                              + "\", użyć nowej nazwy?"))
            update.changes.append({key, [bank](QzTable &row) {
                                       row["Nr banku"] = bank.number;
                                       row["Nazwa"] = bank.name;
                                   }});
    }
    return update;
}

// --- Tax offices

void fillOffice(QzTable &row, const LibraryOffice &office)
{
    row["Nazwa"] = office.name;
    row["Kod"] = office.code;
    for (const auto &[column, value] : office.others)
        row[column] = value;
    row["@IBank"].setValue(bankOfTaxOffice(row, {}));
    if (row["Domyślny"].isNull()) // 0 is somebody's choice: CIT
        row["Domyślny"] = 1; // VAT
}

constexpr const char *accountColumns[]{"CIT", "VAT", "PIT", "INNE"};

struct KnownOffice {
    int key = 0;
    QString code;
    QString name;
    QStringList accounts;
};

/// The accounts that an update would change, old and new; "" when none.
QString accountChanges(const KnownOffice &known, const LibraryOffice &office)
{
    QString changes;
    for (qsizetype i = 0; i < known.accounts.size(); ++i)
        for (const auto &[column, value] : office.others)
            if (qstrcmp(column, accountColumns[i]) == 0 && value != known.accounts[i])
                changes += QString("\r\n\r\nRachunek %1\r\nobecny: %2\r\nnowy: %3")
                               .arg(column, known.accounts[i].isEmpty() ? "brak" : known.accounts[i],
                                    value.isEmpty() ? "brak" : value);
    return changes;
}

/// Taxes are paid into these accounts: a change of one is never agreed to beforehand or unseen.
bool agreesToOffice(CondMessage message, const QString &question, const QString &accounts)
{
    return accounts.isEmpty() ? userAgrees(message, question) : confirmed(question + accounts);
}

/// Takes the first office with this code or name out of the list, so that no other line means it.
KnownOffice takeOffice(QList<KnownOffice> &known, QString KnownOffice::*by, const QString &text)
{
    const auto found = text.isEmpty() ? known.end() : std::ranges::find(known, text, by);
    return found == known.end() ? KnownOffice() : known.takeAt(found - known.begin());
}

Update officeUpdate(const QList<LibraryOffice> &library)
{
    const Keys used = keysInUse("URZSKARB");
    QList<KnownOffice> known;
    for (const auto &[id, code, name, cit, vat, pit, others] :
         rowsOf<int, QString, QString, QString, QString, QString, QString>(
             R"(SELECT "@I","Kod","Nazwa","CIT","VAT","PIT","INNE" FROM bin."URZSKARB" ORDER BY "@I")")) {
        known.append({id, code, name, {cit, vat, pit, others}});
    }
    std::ranges::stable_partition(known, [&](const KnownOffice &office) { return used.contains(office.key); });

    QList<KnownOffice> byCode; // all of these first: an office may have the name that another one had
    for (const LibraryOffice &office : library)
        byCode << takeOffice(known, &KnownOffice::code, office.code);

    Update update;
    for (qsizetype i = 0; i < library.size(); ++i) {
        const LibraryOffice &office = library[i];
        const bool sameCode = byCode[i].key != 0;
        const KnownOffice found = sameCode ? byCode[i] : takeOffice(known, &KnownOffice::name, office.name);
        const QString which =
            sameCode ? '"' + found.name + "\" o kodzie \"" + office.code + '"' : "o nazwie \"" + office.name + '"';
        if (found.key == 0 || !used.contains(found.key)
            || agreesToOffice(sameCode ? CondMessage::SameBankNumber : CondMessage::SameOfficeName,
                              "Urząd skarbowy " + which + " jest używany, aktualizować dane?",
                              accountChanges(found, office)))
            update.changes.append({found.key, [office](QzTable &row) { fillOffice(row, office); }});
    }
    for (const KnownOffice &office : known)
        update.gone << office.key;
    update.gone -= used;
    return update;
}

// --- Kinds of fixed assets

Update kindUpdate(const QList<LibraryKind> &library)
{
    QHash<QString, std::pair<int, LibraryKind>> known; // by symbol
    Keys typed;
    for (const auto &[id, group, subgroup, kind, name, rate, changedBy, addedBy] :
         rowsOf<int, QString, QString, QString, QString, double, int, int>(
             R"(SELECT "@I","@I_GRUPY","@I_PODGRUPY","@RODZAJ","Rodzaj","Stawka%","@F6","@F7" FROM bin."RKST")")) {
        const QString symbol = group + subgroup + kind;
        known[symbol] = {id, {symbol, name, rate}};
        if (changedBy != 0 || addedBy != 0)
            typed << id;
    }
    const auto differs = [&](const LibraryKind &kind) { return known.value(kind.symbol).second != kind; };
    const auto isTyped = [&](const LibraryKind &kind) { return typed.contains(known.value(kind.symbol).first); };
    const auto asked =
        std::ranges::count_if(library, [&](const LibraryKind &kind) { return isTyped(kind) && differs(kind); });
    const bool replaces = asked == 0
        || confirmed("Liczba pozycji wpisanych lub zmienionych ręcznie, które na pobranej liście mają inną nazwę lub "
                     "stawkę: "
                     + QString::number(asked) + ".\rZastąpić je danymi z listy?");
    Update update;
    for (const LibraryKind &kind : library) {
        const int key = known.value(kind.symbol).first;
        if (differs(kind) && (replaces || !isTyped(kind)))
            update.changes.append({key, [kind](QzTable &row) {
                                       for (int i = 0; const char *digit : {"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"})
                                           row[digit] = kind.symbol[i++].digitValue();
                                       row["Rodzaj"] = kind.name;
                                       row["Stawka%"] = kind.rate;
                                       row["KST"] = (kind.symbol + " - " + kind.name).left(row["KST"].size());
                                       for (const char *stamp : {"@F6", "@F6DataCzas", "@F7", "@F7DataCzas"})
                                           row[stamp].clear(); // nobody typed it
                                   }});
    }
    return update;
}

/// `what` the library holds, as the texts name it: "banków".
template <class Library>
bool updateLibrary(QzTable &table, const QString &what, const std::function<Library()> &fetch,
                   Update (*updateOf)(const Library &))
{
    if (!userAgrees("Czy chcesz zaktualizować bibliotekę " + what + "?"))
        return false;
    Progress progress(1, stepsBeforeRows + stepsOfRows, "Import biblioteki " + what,
                      "Łączenie z internetem - proszę czekać...", Progress::NoBreak);
    const Library library = fetch();
    progress.step();
    progress.step("Wyszukiwanie nieużywanych " + what + " - proszę czekać...");
    ReenableCondWarning(CondMessage::SameBankNumber);
    apply(updateOf(library), table, "Aktualizowanie biblioteki " + what);
    return true;
}

} // namespace

void updateBankLibrary(const LibrarySource &source)
{
    const auto fetch = [&] { return readBankLibrary(source("banki.csv")); };
    if (updateLibrary<QList<LibraryBank>>(DM().BankT, "banków", fetch, bankUpdate))
        InfoMsg("Poprawnie odczytano bibliotekę banków.");
}

void updateTaxOfficeLibrary(const LibrarySource &source)
{
    const auto fetch = [&] { return readTaxOfficeLibrary(source("uskarb.csv")); };
    if (updateLibrary<QList<LibraryOffice>>(DM().UrzSkarbT, "urzędów skarbowych", fetch, officeUpdate))
        InfoMsg("Import biblioteki urzędów skarbowych zakończony");
}

void updateKindLibrary(QzTable &kinds, const LibrarySource &source)
{
    const auto fetch = [&] { return readKindLibrary(source("kst.csv")); };
    if (updateLibrary<QList<LibraryKind>>(kinds, "KŚT", fetch, kindUpdate))
        InfoMsg("Poprawnie odczytano bibliotekę KŚT.");
}
