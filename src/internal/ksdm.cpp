/*
 * Keeps internal documents and their positions consistent while they are typed, copied, booked and
 * deleted. The constructor hangs handlers on the two tables and on the ledger's events, and the
 * work happens in those handlers. A typed date leads to a free number, which is checked again in
 * the transaction that writes the row and then passed on to linked rows. A changed position sends
 * the total back to its document, which must be in editing for that. Handlers share m_proposed,
 * m_isCopy and m_deleted, each set in one event and read in a later one.
 */
#include "internal/ksdm.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/closedperiod.h"
#include "core/countedrows.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/repair.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "core/workdates.h"
#include "data/dm.h"
#include "engine/catalogue.h"
#include "engine/othercomputers.h"
#include "entries/books.h"
#include "entries/columns.h"
#include "internal/links.h"
#include "ledger/dtmksiega.h"

std::vector<InternalPosition> positionsOfDocument(int document)
{
    std::vector<InternalPosition> positions;
    // The types in the template list, the selected columns and the names in the binding go
    // together by place alone, so a column added to one must be added at the same place in the
    // others.
    for (const auto &[column, amount, description, contract, corrected] : rowsOf<int, Currency, QString, int, int>(
             R"(SELECT "@IKolumna","Kwota","Opis","@IKontrakt","@IKsiegaPitDebt" FROM firm."DWPOZ" WHERE "@IDW"=?1
                ORDER BY "@I")",
             {document}))
        positions.push_back({column, amount, description, contract, corrected});
    return positions;
}

// Numbers are unique within a calendar year: for 31-03-2014 the taken ones are those dated from
// 01-01-2014 to 31-12-2014. The document's own row is left out, otherwise its present number would
// count as taken. Callers compare the result with what they proposed: the same number back means
// that it was free.
int numDowWew(QDate date, int proposed, int document)
{
    const QList<int> taken =
        listOf<int>(R"(SELECT "Nr kolejny" FROM firm."DOWWEW" WHERE "Data" BETWEEN ?1 AND ?2 AND "@I"<>?3)",
                    {QDate(date.year(), 1, 1), QDate(date.year(), 12, 31), document});
    return freeNumber(taken, proposed);
}

/// Entries of earlier versions and of other programs lie in the ledger without their month.
static void FillLedgerMonthColumn()
{
    const QString without = R"( FROM firm."KSIEGA" WHERE "@Miesiac" IS NULL AND "Data wpisu" IS NOT NULL)";
    // One matching row is looked for first, so a ledger that has its months gets neither the
    // update nor the refresh below.
    if (database().value("SELECT 1" + without + " LIMIT 1").isNull())
        return;
    // Dates are stored as text with the year first, so two characters from the sixth are the
    // month: "2014-03-31" gives "03", and the cast makes it 3. Entries without a date stay without
    // a month.
    database().exec(R"(UPDATE firm."KSIEGA" SET "@Miesiac"=CAST(substr("Data wpisu",6,2) AS INTEGER)
                       WHERE "@Miesiac" IS NULL AND "Data wpisu" IS NOT NULL)");
    dataModule<TdtmKsiega>().numbers.showWritten();
}

/// Documents show the numbers of their entries.
static void takeNumbers(QDate from, QDate to)
{
    if (database().value(R"(SELECT 1 FROM firm."DOWWEW" LIMIT 1)").isNull())
        return;
    // Copies the ledger's "Lp" into the documents booked as entries of these days, both ends
    // included. A document that isn't booked matches no entry and keeps what it has.
    database().execLater(R"(UPDATE firm."DOWWEW" SET "Lp"="k"."Lp" FROM firm."KSIEGA" AS "k"
                            WHERE "k"."@I"="DOWWEW"."@I_KSIEGI" AND "k"."Data wpisu" BETWEEN ?1 AND ?2)",
                         {from, to});
}

TKsDM::TKsDM() : DataModule("KsDM")
{
    tblDowWew.ownDetails(tblDWPoz, "@IDW");
    // These are the three fields that RecalcDwTotal sets in the document; a further one set there
    // belongs in this list too.
    tblDowWew.giveBackDetails({"Kwota", "Kolumna", "JestOpisWPozycjach"});
    bindDocuments();
    bindPositions();
    auto &ledger = dataModule<TdtmKsiega>();
    ledger.entryEvents.deleted += [this](int entry) { entryGoes(entry); };
    ledger.entryEvents.renumbered += takeNumbers;
}

void TKsDM::showWritten()
{
    for (QzTable *table : {&tblDowWew, &tblDWPoz})
        table->showWritten();
}

// --- Documents

void TKsDM::bindDocuments()
{
    tblDowWew.on.beforeOpen += repair(tblDowWew, FillLedgerMonthColumn);
    // Positions are opened after their document and closed before it, so they aren't left open
    // without an owner.
    tblDowWew.on.afterOpen += [this] { tblDWPoz.EnsureOpen(); };
    tblDowWew.on.beforeClose += [this] { tblDWPoz.close(); };
    tblDowWew.on.newRecord += [this] { newDocument(); };
    tblDowWew.on.afterInsert += [this] { copyPositions(); };
    // With no proposal remembered, a number that the stored document already has counts as its
    // user's choice: should it turn out to be taken, takeNumber refuses it instead of quietly
    // changing it.
    tblDowWew.on.beforeEdit += [this] {
        checkClosedRow(RowOperation::Edit, tblDowWew);
        m_proposed = 0;
    };
    tblDowWew.KeptDetails = [] { return QString("pozycje"); };
    // The window comes first because it may put another date in the field. What follows then works
    // on the corrected one, and dateTyped reads it from the table again.
    tblDowWew["Data"].onChange += [this](const Field &date) {
        tblDowWew.NotifyWindow(DocumentDateTyped); // which may correct it
        noteClosedPeriod(date);
        dateTyped();
    };
    tblDowWew["Nr kolejny"].onChange += [this](const Field &number) {
        const QDate date = tblDowWew["Data"].asDate();
        if (!date.isValid())
            return;
        // An emptied number asks for a free one, starting from 1. A typed one changes just the
        // text in "Nr dowodu" and leaves m_proposed alone, which is how takeNumber recognises it
        // later.
        if (number.isNull())
            giveNumber(numDowWew(date, 1, tblDowWew["@I"].asInteger()));
        else
            tblDowWew["Nr dowodu"] = NrDowoduDW(number.asInteger(), date);
    };
    tblDowWew.on.beforePost += [this] { checkPost(); };
    tblDowWew.inside.beforeWrite += [this] { takeNumber(); };
    // Runs after takeNumber, which may have replaced the number, so linked rows get the one that
    // was really stored.
    tblDowWew.inside.afterWrite +=
        [this] { renumberLinks(kind(), tblDowWew["@I"].asInteger(), tblDowWew["Nr dowodu"].asString()); };
    tblDowWew.on.beforeDelete += [this] { checkDelete(); };
    tblDowWew.inside.beforeDelete += [this] {
        // checkDelete looked at the row as it was loaded. This asks the database again within the
        // deletion, since the document may have been booked on another computer in between.
        if (hasRows(R"(firm."DOWWEW" WHERE "@I"=?1 AND "@I_KSIEGI">0)", {tblDowWew["@I"].value()}))
            throw Error("Inny użytkownik zaksięgował tymczasem ten dowód."); // its entry would stay
        // Kept for afterDelete: by then the row is gone and kind() would read whichever row is
        // current.
        m_deleted = kind();
        releaseLinks(m_deleted, tblDowWew["@I"].asInteger());
    };
    tblDowWew.on.afterDelete += [this] { showLinks(m_deleted); };
    tblDowWew["Zdarzenie"].lookup = {.from = "DOWWEW", .key = "@I", .result = "Zdarzenie1; Zdarzenie2"}; // for searches
    // Joins both parts with a space; trimming removes it again when one of them is empty. The
    // result is cut to 255 characters.
    tblDowWew.on.calcFields += [this] {
        tblDowWew["Zdarzenie"] =
            (tblDowWew["Zdarzenie1"].asString() + ' ' + MemoFieldText(tblDowWew["Zdarzenie2"], " "))
                .trimmed()
                .left(255);
    };
}

void TKsDM::newDocument()
{
    // Remembered here for copyPositions, which runs in the later afterInsert event, when the
    // document can take positions.
    m_isCopy = tblDowWew.FillFromBuffer;
    tblDowWew["Rodzaj"] = int(InternalKind::Ordinary);
    tblDowWew["Data"] = nearestOpenDay(WorkingDate());
}

void TKsDM::copyDocument()
{
    tblDowWew.storeBuffer();
    m_copied = {session().firm().number, positionsOfDocument(tblDowWew["@I"].asInteger())};
}

/// A copy is about the same amounts, where the firm's books have their columns. Contracts are each firm's own.
void TKsDM::copyPositions()
{
    // Reading the flag also clears it, so one copy fills one document and the next insert starts
    // without positions.
    if (!std::exchange(m_isCopy, false))
        return;
    const bool ofThisFirm = m_copied.firm == session().firm().number;
    const Choices columns = columnsOfBooks(booksOfFirm(), true);
    for (const InternalPosition &position : m_copied.positions) {
        if (!isOffered(columns, position.column))
            continue;
        tblDWPoz.append();
        // Appending has already run newPosition, which may have put in the column and contract of
        // the document's event. The copied values replace them, and for another firm the contract
        // is passed as 0.
        setFieldIfChanged(tblDWPoz["@IKolumna"], position.column);
        tblDWPoz["Kwota"] = position.amount;
        tblDWPoz["Opis"] = position.description;
        setFieldOrNull(tblDWPoz["@IKontrakt"], ofThisFirm ? position.contract : 0);
        tblDWPoz.post();
    }
}

/// Its document can be booked again.
void TKsDM::entryGoes(int entry)
{
    // Both fields are cleared together, as isBooked reads the first and the second is the number
    // of an entry that goes. The tables are refreshed after the commit and just when some document
    // was changed, so they don't show a state that may still be rolled back.
    if (database().exec(R"(UPDATE firm."DOWWEW" SET "@I_KSIEGI"=NULL,"Lp"=NULL WHERE "@I_KSIEGI"=?1)", {entry}) > 0)
        Transaction::afterCommit(database(), [this] { showWritten(); });
}

void TKsDM::giveNumber(int number)
{
    // Set together with the field so that takeNumber can tell a number given by the program, which
    // it may replace, from a typed one.
    m_proposed = number;
    tblDowWew["Nr kolejny"] = number;
    tblDowWew["Nr dowodu"] = NrDowoduDW(number, tblDowWew["Data"].asDate());
}

/// The number stays in another year, unless a document of that year has it.
void TKsDM::dateTyped()
{
    const QDate date = tblDowWew["Data"].asDate();
    if (!date.isValid())
        return;
    const int number = tblDowWew["Nr kolejny"].asInteger();
    // An empty number reads as 0 and is raised to 1 for the search. With number 5 and a date moved
    // to another year, 5 stays if that year has no 5; otherwise the free one is given.
    const int free = numDowWew(date, std::max(number, 1), tblDowWew["@I"].asInteger());
    if (free != number)
        giveNumber(free);
    // Needed even when the number stays, because the text is made from the date as well.
    tblDowWew["Nr dowodu"] = NrDowoduDW(free, date);
}

void TKsDM::checkPost()
{
    refuseWithout(tblDowWew, {{"Data", !tblDowWew["Data"].isNull()}}); // no month would show it
    // Bad debts may lack a text, and kinds other than Ordinary may have a zero amount, without a
    // question.
    askWithout(tblDowWew,
               {{"Treść", !tblDowWew["Tresc"].isNull() || kind() == InternalKind::BadDebts},
                {"Kwota", !tblDowWew["Kwota"].asCurrency().isZero() || kind() != InternalKind::Ordinary}});
    // Checked when editing began as well, but that was for the old date; the one to be stored may
    // lie in another month.
    checkClosedRow(RowOperation::Post, tblDowWew);
    if (tblDowWew.state() == DatasetState::Edit)
        tellOfLostRow("jest");
}

/// The month of a vehicle that the document books may be gone: then nobody else has its number.
void TKsDM::tellOfLostRow(const char *time) const
{
    if (kind() == InternalKind::VehicleCosts && !isLinked(kind(), tblDowWew["@I"].asInteger()))
        InfoMsg(QString("DW powiązany ") + time + " z nieistniejącym wpisem w KosztPrzeb.");
}

/// Documents of later months close the ones before: a month that loses its own can't be booked again.
static void askAboutLaterMonths(int document)
{
    QStringList later;
    int month = 0;
    // Pairs the document's month with later months of the same vehicle and year that have
    // documents. If it is for March, and April and June have theirs, the list gets those two and
    // `month` stays 3. Months of the next year don't count.
    for (const auto &[own, other] : rowsOf<int, int>(
             R"(SELECT "k"."Miesiac","l"."Miesiac" FROM firm."KOSPRZEB" AS "k" JOIN firm."KOSPRZEB" AS "l"
                  ON "l"."@ISamochodu"="k"."@ISamochodu" AND "l"."Rok"="k"."Rok" AND "l"."Miesiac">"k"."Miesiac"
                WHERE "k"."@IDowodu"=?1 AND "l"."@IDowodu">0 ORDER BY "l"."Miesiac")",
             {document})) {
        month = own;
        later << MonthName(other).toLower();
    }
    if (!later.isEmpty())
        goOnOnlyIfConfirmed("Koszty przejazdów mają już dowody za późniejsze miesiące (" + later.join(", ")
                            + "). Dopóki ich nie usuniesz, kosztów za " + MonthName(month).toLower()
                            + " nie będzie można zaksięgować ponownie i przepadną. Usunąć ten dowód mimo to?");
}

/// In the transaction that stores the document: another computer may have taken its number since it was shown.
void TKsDM::takeNumber()
{
    const QDate date = tblDowWew["Data"].asDate();
    const int number = tblDowWew["Nr kolejny"].asInteger();
    if (!date.isValid())
        return;
    const int free = numDowWew(date, number, tblDowWew["@I"].asInteger());
    if (free == number)
        return;
    // Suppose 7 was taken meanwhile. If the program had proposed 7, the document gets the free
    // number instead; if its user typed 7, storing stops, because a number chosen on purpose isn't
    // changed behind his back.
    if (number != m_proposed)
        throw Error(QString("Numer %1 już istnieje.").arg(number));
    giveNumber(free);
}

void TKsDM::checkDelete()
{
    // Refusals come before questions, so nobody is asked to confirm a deletion that can't take
    // place.
    checkClosedRow(RowOperation::Delete, tblDowWew);
    if (isBooked())
        throw Error("Nie można usunąć zaksięgowanego dowodu.\r\rNajpierw usuń wpis z okna "
                    + LedgerTitle(booksOfFirm().kind) + '.');
    if (kind() == InternalKind::VehicleCosts)
        askAboutLaterMonths(tblDowWew["@I"].asInteger());
    if (kind() == InternalKind::FarmPurchases)
        goOnOnlyIfConfirmed("Usunięcie dowodu nie spowoduje przywrócenia oryginalnych dat rozliczenia VAT we wpisach "
                            "objętych tym dowodem. Należy je poprawić samodzielnie. Kontynuować?");
    tellOfLostRow("był");
}

// --- Positions

void TKsDM::bindPositions()
{
    tblDWPoz.on.newRecord += [this] { newPosition(); };
    tblDWPoz.on.beforeInsert += tblDWPoz.on.beforeDelete += [this] { checkMayAddOrDelete(); };
    tblDWPoz.on.beforeInsert += [this] {
        if (kind() == InternalKind::BadDebts && !DM().IsFullAccounting())
            throw Error("Na dowodzie wewnętrznym \"Złe długi - korekta kosztów\" nie można dodawać nowych pozycji.");
    };
    tblDWPoz.on.beforeInsert += tblDWPoz.on.beforeEdit += tblDWPoz.on.beforeDelete += [this] {
        if (isBooked())
            throw AbortError();
    };
    tblDWPoz.on.beforeDelete += [this] { // afterwards the document's change can't be given up
        if (tblDWPoz.BeforeDeleteConfirmation)
            goOnOnlyIfConfirmed("Na pewno usunąć?");
    };
    // Added after the checks that can refuse the change, so a refused one needn't open the
    // document. It has to be in editing because the new total is written into its fields.
    tblDWPoz.on.beforeInsert += tblDWPoz.on.beforeEdit += tblDWPoz.on.beforeDelete += [this] {
        if (!tblDowWew.isEditing())
            EditWithRetry(tblDowWew);
    };
    // An empty column passes here, so it can be cleared while typing; beforePost refuses to store
    // it.
    tblDWPoz["@IKolumna"].onValidate += [this](const Field &column) {
        if (!column.isNull() && !mayHaveColumn(column.asInteger()))
            throw Error("Nie można wybrać kolumny dotyczącej rejestru vat.");
    };
    tblDWPoz["Kwota"].onChange += [](Field &amount) { setFieldIfChanged(amount, amount.asCurrency().rounded()); };
    tblDWPoz.on.beforePost += [this] {
        refuseWithout(
            "POZYCJI dowodu wewnętrznego",
            {{"Kwota", !tblDWPoz["Kwota"].asCurrency().isZero()}, {"Kolumna", !tblDWPoz["@IKolumna"].isNull()}});
    };
    tblDWPoz.inside.changed += [this] { RecalcDwTotal(); };
    // The name depends on the document's date as well as on the column, so it is worked out for
    // display and not stored with the position.
    tblDWPoz["@IKolumna"].onGetText = [this](const Field &column, bool) {
        return column.isNull() ? QString() : LedgerColumnName(column.asInteger(), tblDowWew["Data"].asDate());
    };
    tblDWPoz.on.calcFields += [this] { tblDWPoz["Kolumna"] = tblDWPoz["@IKolumna"].displayText(); };
}

void TKsDM::newPosition()
{
    const QzTable &events = dataModule<TdtmKsiega>().tblZdarzenie;
    // Column 0 is a real value here, so a missing one is read as -1 to tell them apart. Without an
    // event in the document no row is found and the position starts empty.
    for (const auto &[column, contract] : rowsOf<int, int>(R"(SELECT coalesce("@IKolumna",-1),"@IKontrakt" FROM )"
                                                               + events.sqlName() + R"( WHERE "@I"=?1)",
                                                           {tblDowWew["@IZdarzenie1"].value()})) {
        if (column >= 0 && mayHaveColumn(column))
            tblDWPoz["@IKolumna"] = column;
        setFieldOrNull(tblDWPoz["@IKontrakt"], contract);
    }
}

/// Only sales of the VAT register are summed up for the ledger.
bool TKsDM::mayHaveColumn(int column) const
{
    return kind() == InternalKind::SalesSummary || (column != salesRegisterColumn && column != purchaseRegisterColumn);
}

void TKsDM::checkMayAddOrDelete() const
{
    if (KindPositionsLocked && kind() != InternalKind::Ordinary)
        throw AbortError();
}

void TKsDM::RecalcDwTotal()
{
    // The sum is made from stored rows, not from the open table, so this has to run after the
    // position is written. The owner's key comes from the positions' table, which names the
    // document they belong to.
    const InternalTotal total = totalOf(positionsOfDocument(tblDWPoz.ownerId()), tblDowWew["Data"].asDate());
    tblDWPoz.setInOwner("Kwota", total.amount);
    tblDWPoz.setInOwner("Kolumna", total.column);
    tblDWPoz.setInOwner("JestOpisWPozycjach", total.described);
}
