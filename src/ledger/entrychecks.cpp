// The life of an entry: what a new one starts with, and what speaks against editing, storing or deleting one. Every
// question is asked here; what follows from an entry is written with it, in settling.cpp.

#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "core/workdates.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "ledger/closeddeclarations.h"
#include "ledger/dtmksiega.h"
#include "ledger/entryrules.h"
#include "ledger/ordinals.h"
#include "ledger/storedchecks.h"
#include <QScopedValueRollback>
#include <map>

using enum EntryKind;

void TdtmKsiega::bindEntryLife()
{
    tblKsiega.on.newRecord += [this] { newEntry(); };
    tblKsiega.on.beforeEdit += [this] { checkEdit(); };
    tblKsiega.on.afterInsert += tblKsiega.on.afterEdit += [this] {
        m_lastColumn = {};
        tblKsiega.KeptDetails = nullptr;
        rememberDetails();
        const QDate due = tblKsiega["Termin"].oldValue().toDate();
        m_dueOfInstalments = due;
        m_term = due.isValid() ? int(tblKsiega["Data wystawienia"].asDate().daysTo(due)) : -1;
        m_entered = tblKsiega["Data wpisu"].oldValue().toDate();
        m_ratesOf = ratesWanted();
        if (!CondWarningEnabled(otherEraMessage)) // a "no" that isn't asked any more would refuse every position
            ReenableCondWarning(otherEraMessage);
    };
    tblKsiega.on.afterEdit += [this] {
        CheckPaymentLinks();
        if (!tblKsiega["@IDW_VatRR"].isNull()) // what the internal document holds may no longer fit
            tblKsiega["@IDW_VatRR"].clear();
    };
    tblKsiega.on.beforePost += [this] { checkPost(); };
    tblKsiega.on.afterPost += [this] {
        m_lastPosted = tblKsiega["Data wpisu"].asDate();
        refreshDetails();
        if (std::exchange(m_renumbered, false))
            tblKsiega.refresh(); // other entries moved on
        m_internalInvoices.ShowWarning();
        PaymentsEditMode = false;
        for (QzTable *view : {&tblKsiegaL, &tblZaliczkaKsg})
            if (view->active() && !view->isEditing())
                view->refresh();
    };
    tblKsiega.on.afterCancel += [this] {
        PaymentsEditMode = false;
        refreshDetails();
    };
    tblKsiega.on.afterPost += tblKsiega.on.afterCancel += [this] { m_agreedDeclarations.clear(); };
    tblKsiega.on.beforeDelete += [this] { checkDelete(); };
    tblKsiega.on.afterDelete += [this] {
        if (tblKsiega.isEmpty()) // the last highlighted one
            m_agreedDeclarations.clear();
        if (std::exchange(m_renumbered, false))
            tblKsiega.refresh();
    };
}

// --- A new entry

/// The day of the entry before, as long as it is one of the period that the user works on.
QDate TdtmKsiega::DefaultEntryDate() const
{
    const QDate begin = WorkingPeriodBegin(), end = WorkingPeriodEnd();
    if (m_lastPosted.isValid() && m_lastPosted >= begin && m_lastPosted <= end)
        return m_lastPosted;
    return DateInWorkingPeriod();
}

void TdtmKsiega::newEntry()
{
    m_agreedDeclarations.clear();
    const QScopedValueRollback completing(m_completing, true);
    tblKsiega["Data wpisu"] = DefaultEntryDate();
    if (tblKsiega.FillFromBuffer) {
        beginCopy();
    } else {
        for (const char *column : {"Data wystawienia", "Termin"})
            tblKsiega[column] = tblKsiega["Data wpisu"];
        tblKsiega["Sposob rozlicz. vat"] = 4;
        for (const char *column : {"Korekta", "Zaliczka", "Tylko rejestr VAT", "Paragon_fiskalny", "ImpUsl28b",
                                   "WewExpUsl", "NabywcaPodatnikiem", "SprzedazST", "Sprzedaz_okresowa"})
            tblKsiega[column] = false;
        for (const char *column : {"NBP", "VatInPLN"})
            tblKsiega[column] = true;
        tblKsiega["@IWaluta"] = DM().ZlotyId();
    }
    for (const char *column : {"@IZalKoncowa", "@IDowod"})
        tblKsiega[column] = 0;
    for (const char *column : {"KorektaVat", "FWew"})
        tblKsiega[column] = false;
    RefreshEntryRates();
}

/// A copy is of the same kind and about the same, but its dates are new.
void TdtmKsiega::beginCopy()
{
    const EntryFields copied = entryFields();
    writeEntryFields(copied, completeEntry(copied, TypedField::Entered, surroundingsOf(copied, TypedField::Entered)));
}

// --- Editing

static void checkPaymentsOpen(QDate entered)
{
    if (const QDate closed = PaymentsCloseDate(); closed.isValid() && entered <= closed)
        throw Error("Nie możesz poprawić tej pozycji.\rPłatności do wpisów sporządzonych do daty " + formatDate(closed)
                    + " (włącznie) są zamknięte.");
}

void TdtmKsiega::checkEdit()
{
    const QDate date = tblKsiega["Data wpisu"].asDate();
    if (PaymentsEditMode)
        checkPaymentsOpen(date);
    else
        CheckClosedRow(RowOperation::Edit, tblKsiega);
    askAboutBadDebts(tblKsiega["@I"].asInteger());
    checkVatWindow(date);
    m_agreedDeclarations.clear();
    askAboutDeclarations();
    askAboutFarmersVat(tblKsiega["Sposob rozlicz. vat"].asInteger(), tblKsiega["@IDW_VatRR"].asInteger());
}

static QString questionAboutClosed(const ClosedDeclaration &declaration, QDate date)
{
    return "Deklaracja " + declaration.first + " obejmująca datę " + formatDate(date)
        + " jest już zamknięta. Kontynuować?";
}

static bool isVatSettledByPayments(int entry)
{
    const QVariant mode =
        database().value(R"(SELECT "Sposob rozlicz. vat" FROM firm."KSIEGA" WHERE "@I"=?1 AND "IsVat"<>0)", {entry});
    return !mode.isNull() && vatMode(mode.toInt()).by == VatMode::By::Payments;
}

void TdtmKsiega::CheckPaymentsEdit(const QList<int> &entries, const QList<QDate> &paidOn)
{
    if (!tblKsiega.isEditing())
        m_agreedDeclarations.clear();
    for (const int entry : entries)
        if (!isTyped(entry))
            checkPaymentsOf(entry);
    for (const QDate day : paidOn) {
        const auto closed = day.isValid() ? ClosedVatDeclaration(day, false) : std::nullopt;
        if (!closed || m_agreedDeclarations.contains(*closed) || std::ranges::none_of(entries, isVatSettledByPayments))
            continue;
        GoOnOnlyIfConfirmed(questionAboutClosed(*closed, day));
        m_agreedDeclarations.insert(*closed);
    }
}

void TdtmKsiega::checkPaymentsOf(int entry)
{
    for (const auto &[kind, entered, vatMode, farmersDocument] : rowsOf<EntryKind, QDate, int, int>(
             R"(SELECT "Rodzaj","Data wpisu","Sposob rozlicz. vat","@IDW_VatRR" FROM firm."KSIEGA" WHERE "@I"=?1)",
             {entry})) {
        checkPaymentsOpen(entered);
        askAboutBadDebts(entry);
        askAboutDeclarations(entry, kind, entered);
        askAboutFarmersVat(vatMode, farmersDocument);
    }
}

void TdtmKsiega::checkVatWindow(QDate date) const
{
    const bool payer = VatStatusAt(date).vatPayer;
    if (!VatWindowActive || !tblKsiega.Window || payer == *VatWindowActive)
        return;
    throw Error("W dniu wpisu (" + formatDate(date) + ") firma " + (payer ? "JEST" : "NIE JEST")
                + " płatnikiem VAT, a okno KSIĘGA PRZYCHODÓW I ROZCHODÓW "
                + (payer ? "nie zawiera informacji dotyczących VAT" : "zawiera informacje dotyczące VAT")
                + ". Zamknij okno, wybierz odpowiedni okres i otwórz je ponownie.");
}

/// Declarations that were closed with the entry as it is. Whoever goes on is asked once in an edit, however many rows
/// and payments a declaration holds.
void TdtmKsiega::askAboutDeclarations()
{
    askAboutDeclarations(tblKsiega["@I"].asInteger(), Kind(), tblKsiega["Data wpisu"].asDate());
}

void TdtmKsiega::askAboutDeclarations(int entry, EntryKind kind, QDate entered)
{
    const auto ask = [this](const ClosedDeclaration &declaration, QDate date) {
        if (m_agreedDeclarations.contains(declaration))
            return;
        GoOnOnlyIfConfirmed(questionAboutClosed(declaration, date));
        m_agreedDeclarations.insert(declaration);
    };
    for (const auto &[settled] : rowsOf<QDate>(R"(SELECT DISTINCT "Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1
                                                  AND "Data Vat" IS NOT NULL ORDER BY 1)",
                                               {entry}))
        if (const auto closed = ClosedVatDeclaration(settled, kind == Taxi))
            ask(*closed, settled);
    for (const QString &name : ClosedIncomeDeclarations(entered))
        ask({name, QDate(entered.year(), entered.month(), 1)}, entered);
}

void TdtmKsiega::askAboutBadDebts(int entry) const
{
    const PitDebtDocuments documents = PitDebtDocumentsOfEntry(entry);
    if (!documents.list.isEmpty())
        GoOnOnlyIfConfirmed(
            "Ten wpis jest już ujęty na dowodach wewnętrznych \"Złe długi - korekta kosztów\":" + documents.list
            + "\r\rModyfikacja lub usunięcie takiego wpisu może spowodować, że wymienione dowody wewnętrzne przestaną "
              "zawierać prawidłowe kwoty. Kontynuować?");
}

void TdtmKsiega::askAboutFarmersVat(int vatMode, int internalDocument) const
{
    if (vatMode != farmerInvoiceMode)
        return;
    const QVariant number =
        database().value(R"(SELECT "Nr dowodu" FROM firm."DOWWEW" WHERE "@I"=?1)", {internalDocument});
    if (!number.isNull())
        GoOnOnlyIfConfirmed(
            "Do tego dokumentu został już wystawiony dowód wewnętrzny nr " + number.toString()
            + " zawierający kwotę VAT (RR). \rModyfikacja może spowodować, że dowód wewnętrzny będzie zawierał "
              "nieprawidłowe kwoty. \rCzy na pewno chcesz kontynuować?");
}

PitDebtDocuments TdtmKsiega::PitDebtDocumentsOfEntry(int entry) const
{
    PitDebtDocuments documents;
    const auto entries = rowsOf<EntryKind, int, QString, QDate>(
        R"(SELECT "Rodzaj","@KorektaDoI","Nr dowodu","Data wpisu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
    if (entries.empty())
        return documents;
    const auto &[kind, corrects, number, entered] = entries.front();
    if (!isPurchase(kind))
        return documents;
    documents.number = number;
    documents.entered = entered;
    for (const auto &[document, day, from, to, id] : rowsOf<QString, QDate, QDate, QDate, int>(
             R"(SELECT DISTINCT "d"."Nr dowodu","d"."Data","d"."DataOd","d"."DataDo","d"."@I"
                              FROM firm."DWPOZ" AS "p" JOIN firm."DOWWEW" AS "d" ON "d"."@I"="p"."@IDW"
                              WHERE "p"."@IKsiegaPitDebt" IN (?1,?2) ORDER BY "d"."Data")",
             {entry, corrects > 0 ? corrects : entry})) {
        documents.list += "\r- nr " + document + " z " + formatDate(day) + " za okres od " + formatDate(from) + " do "
            + formatDate(to);
        documents.last = day;
    }
    return documents;
}

// --- Storing

/// All that is said before an entry is stored, in this order. Each of them knows when it matters, and ends the storing
/// by throwing.
void TdtmKsiega::checkPost()
{
    const int entry = tblKsiega["@I"].asInteger();
    checkStocktaking();
    checkRateKnown();
    checkVatWindow(tblKsiega["Data wpisu"].asDate());
    askAboutDeclarations();
    CheckPurposes(entry);
    CheckBadDebtMonths(entry);
    checkPeriodOpen();
    completeDates();
    askForVatDate();
    askAboutFarDates();
    askAboutMissing();
    askAboutRest();
    askAboutSameDocument();
    askForInternalInvoice();
    warnOfFarmersDocuments();
    completeStored();
}

void TdtmKsiega::checkStocktaking() const
{
    if (Kind() == Stocktaking)
        CheckOnlyStocktaking(tblKsiega["Data wpisu"].asDate(), tblKsiega["@I"].asInteger());
}

void TdtmKsiega::checkRateKnown() const
{
    if (isForeign() && std::min(tblKsiega["Kurs"].asCurrency(), tblKsiega["KursV"].asCurrency()) <= 0)
        throw Error("Nieokreślony kurs waluty. Wpisz kurs, po którym ten dokument jest przeliczany na złote.");
}

/// An edit for the payments alone may store what it found in a closed period, but moves nothing into one.
void TdtmKsiega::checkPeriodOpen() const
{
    const Field &date = tblKsiega["Data wpisu"];
    if (!PaymentsEditMode || date.asDate() != date.oldValue().toDate())
        CheckClosedRow(RowOperation::Post, tblKsiega);
}

/// What follows from the rest of the entry.
void TdtmKsiega::completeStored()
{
    const QDate date = tblKsiega["Data wpisu"].asDate(), before = tblKsiega["Data wpisu"].oldValue().toDate();
    const QScopedValueRollback completing(m_completing, true);
    if (!hasDueDate(factsOf(tblKsiega)) && Kind() != InternalDocument)
        tblKsiega["Termin"].clear();
    tblKsiega["@Miesiac"] = date.month();
    tblKsiega["Typ"] = isSale(Kind()) ? 0 : isPurchase(Kind()) ? 1 : 2;
    tblKsiega["@Zdarzenie2"] = MemoFieldText(tblKsiega["Zdarzenie2"], " ").left(100);
    if (!keepsInternalInvoice(date.year() == before.year() && date.month() == before.month()))
        numberInternalInvoice(tblKsiega);
}

void TdtmKsiega::completeDates()
{
    const QScopedValueRollback completing(m_completing, true);
    const Field &entered = tblKsiega["Data wpisu"];
    if (entered.isNull())
        return;
    const auto complete = [this](const char *column, const Field &from) {
        if (tblKsiega[column].isNull())
            tblKsiega[column] = from;
    };
    complete("Data wystawienia", entered);
    complete("Data otrzym./sprzed.", entered);
    if (isPurchase(Kind()))
        complete("Data otrzymania", entered);
    if (entered.asDate().year() >= 2014)
        complete("Data sprzedazy", tblKsiega["Data wystawienia"]);
}

/// "Inna data" without a date belongs to no declaration: a copied entry comes to this by itself.
void TdtmKsiega::askForVatDate() const
{
    const Field &mode = tblKsiega["Sposob rozlicz. vat"];
    if (ImportMode || !tblKsiega["IsVat"].asBoolean() || tblKsiega["KorektaVat"].asBoolean() || mode.isNull()
        || !tblKsiega["Termin rozlicz. vat"].isNull())
        return;
    if (isOtherDate(vatMode(mode.asInteger())))
        throw Error("Wybrano sposób rozliczenia VAT \"inna data\", ale nie podano tej daty. Wpisz ją na zakładce "
                    "Rozliczenie VAT.");
}

/// A slip in the year takes an entry's VAT out of every declaration.
void TdtmKsiega::askAboutFarDates() const
{
    if (ImportMode)
        return;
    const QDate entered = tblKsiega["Data wpisu"].asDate();
    QString far;
    for (const auto &[column, name] : {std::pair{"Data wystawienia", "data wystawienia"},
                                       {"Data sprzedazy", "data sprzedaży"},
                                       {"Data otrzym./sprzed.", "data otrzymania/sprzedaży"},
                                       {"Termin rozlicz. vat", "data rozliczenia VAT"}})
        if (const Field &date = tblKsiega[column]; isFarFrom(entered, date.asDate())
            && (tblKsiega.state() == DatasetState::Insert || date.value() != date.oldValue()))
            far += QString("\r- ") + name + ": " + formatDate(date.asDate());
    if (!far.isEmpty())
        GoOnOnlyIfConfirmed("Data wpisu to " + formatDate(entered) + ", a daleko od niej leży:" + far
                            + "\r\rCzy rok i miesiąc są prawidłowe?");
}

void TdtmKsiega::askAboutMissing() const
{
    if (!tblKsiega.BeforePostConfirmation)
        return;
    const EntryKind kind = Kind();
    const auto lacks = [this](const char *column) { return tblKsiega[column].isNull(); };
    const bool hasContractor = tblKsiega["@IKontrah"].asInteger() != 0;
    const bool forSummary = kind == Sale && tblKsiega["Sprzedaz_okresowa"].asBoolean();
    if (!hasContractor && (forSummary || kind == EuSupply || kind == EuAcquisition))
        throw Error("Nieokreślony kontrahent");
    const bool isDocument = kind != OpeningBalance && kind != ResultTransfer;
    const bool ofSomebody = isPurchase(kind) || kind == InternalInvoice // wages, write-offs and receipts are nobody's
        || (isSale(kind) && !tblKsiega["Paragon_fiskalny"].asBoolean());
    const bool hasAmounts = !lacks("Przychod") || !lacks("Rozchod") || kind == ResultTransfer || kind == Stocktaking
        || tblKsiega["Tylko rejestr VAT"].asBoolean();
    AskWithout(tblKsiega,
               {{"Uwagi", kind != InternalDocument || !hasContractor || lacks("@U") || !lacks("Uwagi")},
                {"Kontrahent", !ofSomebody || hasContractor},
                {"Nr dowodu", !isDocument || !lacks("Nr dowodu")},
                {"Data wpisu", !lacks("Data wpisu")},
                {"Data wystawienia", !isDocument || !lacks("Data wystawienia")},
                {"Opis zdarzenia gospodarczego", !tblKsiega["Zdarzenie"].asString().trimmed().isEmpty()},
                {"Przychód", hasAmounts},
                {"Rozchód", hasAmounts},
                {"Nieokreślone pozycje wpisu.", HasPositions()}});
}

void TdtmKsiega::askAboutRest() const
{
    if (ImportMode || DM().IsFullAccounting() || tblKsiega["Kwota brutto"].isNull()
        || tblKsiega["Pozostalo"].asCurrency().isZero())
        return;
    const Currency whole = tblKsiega["Kwota brutto"].asCurrency();
    GoOnOnlyIfConfirmed(QString("Suma ") + (IsVatLedger() && !IsCurrencyVatInPln() ? "brutto " : "")
                        + "wpisanych pozycji (" + formatAmount(whole - tblKsiega["Pozostalo"].asCurrency())
                        + ") nie zgadza się z zadaną kwotą ogółem (" + formatAmount(whole) + "). Kontynuować?");
}

/// A document that seems to stand in the books already: the same number of the same contractor, or of another own sale.
/// Answers the entries that have it, and whether the number is the same to the letter.
TdtmKsiega::SameDocument TdtmKsiega::sameDocument() const
{
    const QString number = tblKsiega["Nr dowodu"].asString(), contractor = tblKsiega["Kontrahent"].asString();
    const bool ownNumber = isSale(Kind());
    if (number.isEmpty() || (contractor.isEmpty() && !ownNumber))
        return {};
    const QDate date = tblKsiega["Data wpisu"].asDate();
    const bool onlyThisYear = IniReadBool(u"Ksiega", u"KontrolaNrDowodu", 1, true);
    QString same, similar, ofOthers;
    for (const auto &[other, entered, ordinal, buyer] : rowsOf<QString, QDate, int, int>(
             QString(R"(SELECT "Nr dowodu","Data wpisu",%2,"@IKontrah" FROM firm."KSIEGA" AS "k" WHERE "@I"<>?2
                        AND ("@IKontrah"=?1%1) AND "Data wpisu" BETWEEN ?3 AND ?4
                        AND "Nr dowodu" NOT IN ('Paragony','Sprzedaż dzienna') ORDER BY "Data wpisu","@I")")
                 .arg(ownNumber ? QString(R"( OR ("Typ"=0 AND "Nr dowodu"=?5))") : QString(), numberSql("k")),
             QVariantList{tblKsiega["@IKontrah"].asInteger(), tblKsiega["@I"].value(),
                          onlyThisYear ? QDate(date.year(), 1, 1) : QDate(1900, 1, 1),
                          onlyThisYear ? QDate(date.year(), 12, 31) : QDate(2100, 1, 1)}
                 + (ownNumber ? QVariantList{number} : QVariantList()))) {
        const QString where = "Data wpisu: " + formatDate(entered) + ", Lp: " + QString::number(ordinal) + "\r";
        if (other == number)
            (buyer == tblKsiega["@IKontrah"].asInteger() ? same : ofOthers) += "- " + where;
        else if (!contractor.isEmpty() && LettersAndDigitsOnly(other) == LettersAndDigitsOnly(number))
            similar += "- Nr dowodu: \"" + other + "\", " + where;
    }
    const QString who = PolishUpperCase(contractor);
    if (!same.isEmpty())
        return {"Ten sam nr dowodu (" + PolishUpperCase(number) + (who.isEmpty() ? ")" : ") i kontrahent (" + who + ")")
                    + " figuruje już w następujących wpisach:\r" + same,
                true};
    if (!ofOthers.isEmpty())
        return {"Ten sam nr dowodu (" + PolishUpperCase(number) + ") figuruje już w następujących wpisach sprzedaży:\r"
                    + ofOthers,
                true};
    if (!similar.isEmpty())
        return {"Nr dowodu podobny do wpisanego (\"" + PolishUpperCase(number) + "\") oraz ten sam kontrahent (" + who
                    + ") figuruje już w następujących wpisach:\r" + similar,
                false};
    return {};
}

/// As soon as it is typed, without keeping the user from typing on.
void TdtmKsiega::noteSameDocument() const
{
    if (!ImportMode && !tblKsiega.Silent() && tblKsiega.state() == DatasetState::Insert)
        FieldNote(tblKsiega["Nr dowodu"], sameDocument().text.trimmed());
}

void TdtmKsiega::askAboutSameDocument() const
{
    const SameDocument found = sameDocument();
    const auto isAsBefore = [this](const char *column) {
        return tblKsiega[column].value() == tblKsiega[column].oldValue();
    };
    if (found.text.isEmpty())
        return;
    if (ImportMode || !found.exactly
        || (tblKsiega.state() == DatasetState::Edit && isAsBefore("Nr dowodu") && isAsBefore("@IKontrah")))
        return WarningMsg(found.text);
    GoOnOnlyIfConfirmed(found.text + "\rCzy na pewno zapisać ten dokument jeszcze raz?");
}

/// The internal documents that already hold the VAT of farmers' invoices paid in these days.
void TdtmKsiega::warnOfFarmersDocuments() const
{
    if (tblKsiega["Sposob rozlicz. vat"].asInteger() != farmerInvoiceMode || tblKsiega["@IDW_VatRR"].asInteger() > 0)
        return;
    const bool byDueDate = ProgIniReadInteger(u"OgólneCfg", u"KiedyVatRRkoszty") == 0;
    for (const auto &[from, to, number] : rowsOf<QDate, QDate, QString>(
             R"(SELECT DISTINCT "d"."DataOd","d"."DataDo","d"."Nr dowodu" FROM firm."DOWWEW" AS "d"
                JOIN firm."KSIEGVAT" AS "v" ON coalesce("v"."Data Vat",?2) BETWEEN "d"."DataOd" AND "d"."DataDo"
                WHERE "d"."Rodzaj"=5 AND "v"."@IKsiega"=?1 AND "v"."Cel"=0 ORDER BY "d"."DataOd")",
             {tblKsiega["@I"].value(), byDueDate ? tblKsiega["Termin"].value() : QVariant()}))
        WarningMsg("Za okres od " + formatDate(from) + " do " + formatDate(to)
                   + " został już wystawiony dowód wewnętrzny nr " + number
                   + " typu \"VAT-RR w koszty\".\rModyfikacja dokumentu nr " + tblKsiega["Nr dowodu"].asString()
                   + " może spowodować, że kwoty VAT na tym dokumencie nie będą spójne z kwotami na tym dowodzie "
                     "wewnętrznym.");
}

// --- Giving up and deleting

/// What an edit can't take back: a payment that was taken off the entry belongs to no document any more.
QString TdtmKsiega::keptDetails() const
{
    const bool vat = VatStatusAt(tblKsiega["Data wpisu"].asDate()).vatPayer;
    return QString(vat ? "pozycje, płatności lub sposób rozliczenia vat" : "pozycje lub płatności")
        + (DM().IsFullAccounting() ? " albo dekret" : "");
}

void TdtmKsiega::checkDelete()
{
    refuseWhenBooked(
        "Nie można usunąć wpisu, który zawiera płatności zaksięgowane w raporcie kasowym lub bankowym albo "
        "skompensowane z płatnościami do innego dokumentu.");
    CheckClosedRow(RowOperation::Delete, tblKsiega);
    CheckUnlinked(CurrentRow(tblKsiega));
    askAboutBadDebts(tblKsiega["@I"].asInteger());
    if (!tblKsiega.DeletingHighlighted())
        m_agreedDeclarations.clear();
    askAboutDeclarations();
}
