/*
 * Decides whether a typed entry may be stored, and fills in the fields that follow from the
 * others. beforePost goes through the checks in a fixed order: refusals and missing dates first,
 * then questions to the user, then the derived fields, and for a new entry the queries that
 * storing will need. A check stops the storing by throwing, so those after it don't run. Questions
 * with a plain yes or no stand in a table that ask walks through. askAboutSameDocument leaves a
 * count in m_ofSameNumber, which refuseTypedMeanwhile compares later, so beforePost has to come
 * before it.
 */
#include "ledger/postchecks.h"

#include "base/formats.h"
#include "base/polish.h"
#include "checks/closedperiods.h"
#include "checks/duplicates.h"
#include "checks/storedchecks.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "engine/askahead.h"
#include "entries/storedrows.h"
#include "entries/vatperiods.h"
#include "ledger/entrynumbers.h"
#include "payments/dtmplatnosc.h"

using enum EntryKind;

// --- The questions that a plain yes or no answers

namespace {

// ask tests kinds and fields before it calls text, so a text function needs no test of the entry's
// kind. It returns its question instead of showing it.
struct Question {
    EntryKinds kinds; ///< of the documents that it is about
    QStringList fields; ///< a stored one is asked about when one of these has changed; none: each time
    QString (*text)(const CurrentEntry &); ///< "" when all is well
};

/// A slip in the year takes an entry's VAT out of every declaration.
QString farDates(const CurrentEntry &entry)
{
    // On a correction ask comes here when one of the four dates has changed, and the list then
    // names only the changed ones. A far date that was accepted earlier isn't brought up again.
    const QDate entered = entry.tblKsiega["Data wpisu"].asDate();
    QString far;
    for (const auto &[column, name] : {std::pair{"Data wystawienia", "data wystawienia"},
                                       {"Data sprzedazy", "data sprzedaży"},
                                       {"Data otrzym./sprzed.", "data otrzymania/sprzedaży"},
                                       {"Termin rozlicz. vat", "data rozliczenia VAT"}})
        if (const QDate date = entry.tblKsiega[column].asDate();
            isFarFrom(entered, date) && (!entry.isCorrected() || entry.differs(column)))
            far += QString("\r- ") + name + ": " + formatDate(date);
    return far.isEmpty() ? far
                         : "Data wpisu to " + formatDate(entered) + ", a daleko od niej leży:" + far
            + "\r\rCzy rok i miesiąc są prawidłowe?";
}

/// What was sold or delivered before the firm pays VAT may be invoiced afterwards.
QString undeclaredVat(const CurrentEntry &entry)
{
    const QzTable &tblKsiega = entry.tblKsiega;
    const QDate day = tblKsiega["Sposob rozlicz. vat"].isNull() ? QDate() : vatDay(vatEntryOf(tblKsiega));
    if (!tblKsiega["IsVat"].asBoolean() || tblKsiega["KorektaVat"].asBoolean() || !day.isValid() || PaysVatIn(day))
        return {};
    // A sum without GROUP BY gives one row even when nothing matches, so the result can be
    // dereferenced without a test.
    const auto [vat] = *rowOf<Currency>(R"(SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)", {entry.id()});
    return vat.isZero() ? QString()
                        : "VAT z tego dokumentu (" + formatMoney(vat) + ") przypada na " + formatDate(day)
            + ". Firma nie jest wtedy płatnikiem VAT i nie składa za ten okres deklaracji.\r\rZatwierdzić mimo to?";
}

/// Nobody but a taxpayer can owe the VAT of what he buys.
QString privateBuyer(const CurrentEntry &entry)
{
    // Null means that the contractor's card says nothing about VAT, and then nothing is asked. The
    // question needs a card that denies it and has no NIP either.
    const QVariant paysVat = entry.ofContractor("PlatnikVat");
    if (!entry.tblKsiega["NabywcaPodatnikiem"].asBoolean() || entry.tblKsiega["@IKontrah"].asInteger() == 0
        || paysVat.isNull() || paysVat.toBool() || !entry.ofContractor("Nip").toString().isEmpty())
        return {};
    return "Według wpisu VAT rozlicza nabywca (\"Nabywca podat.\"), ale "
        + PolishUpperCase(entry.ofContractor("Skrot").toString())
        + " nie ma w swojej karcie NIP ani \"Płatnik VAT\".\r\rZatwierdzić mimo to?";
}

/// It is revenue only with the till's takings, or with a summary.
QString missingRevenue(const CurrentEntry &entry)
{
    const auto isTicked = [&entry](const char *column) { return entry.tblKsiega[column].asBoolean(); };
    const Currency net = entry.tblKsiega["Sprzedaz Netto"].asCurrency();
    if (!isTicked("Tylko rejestr VAT") || net <= 0 || isTicked("Paragon_fiskalny") || isTicked("Sprzedaz_okresowa")
        || isTicked("Zaliczka") || DM().IsFullAccounting())
        return {};
    return "Ta sprzedaż jest tylko w rejestrze VAT i nie ma zaznaczonego \"Paragon fisk.\" ani "
           "\"Zest.sprzedaży\", więc "
        + formatMoney(net) + " nie będzie z niej w przychodach.\r\rZatwierdzić?";
}

QString otherTotal(const CurrentEntry &entry)
{
    const Field &whole = entry.tblKsiega["Kwota brutto"];
    const Currency rest = entry.tblKsiega["Pozostalo"].asCurrency();
    if (whole.isNull() || rest.isZero())
        return {};
    // The sum of the positions is derived, not read: a total of 123.00 with 23.00 remaining means
    // positions of 100.00, and with -7.00 remaining, 130.00.
    return QString("Suma ") + (entry.IsVatLedger() && !entry.IsCurrencyVatInPln() ? "brutto " : "")
        + "wpisanych pozycji (" + formatAmount(whole.asCurrency() - rest) + ") nie zgadza się z zadaną kwotą ogółem ("
        + formatAmount(whole.asCurrency()) + "). Kontynuować?";
}

// They are asked in this order. A field on which a text depends has to be listed here, or a
// correction of it passes unasked; undeclaredVat has the VAT mode as well, because the day of the
// VAT follows from it.
const QList<Question> questions{
    {EntryKinds::all(),
     {"Data wystawienia", "Data sprzedazy", "Data otrzym./sprzed.", "Termin rozlicz. vat"},
     farDates},
    {{Sale, Purchase},
     {"Data wystawienia", "Data sprzedazy", "Data otrzym./sprzed.", "Termin rozlicz. vat", "Sposob rozlicz. vat"},
     undeclaredVat},
    {{Sale}, {"NabywcaPodatnikiem", "@IKontrah"}, privateBuyer},
    {saleKinds, {"Tylko rejestr VAT"}, missingRevenue},
    {EntryKinds::all(), {}, otherTotal},
};

void ask(const CurrentEntry &entry)
{
    if (entry.modes.ImportMode)
        return;
    for (const Question &question : questions) {
        // A new entry is asked about everything that concerns its kind; a corrected one only where
        // a listed field differs, or where none is listed.
        const bool isDue = !entry.isCorrected() || question.fields.isEmpty()
            || std::ranges::any_of(question.fields, [&entry](const QString &field) { return entry.differs(field); });
        // The text is made only when the question is due and the kind fits, which spares the
        // others their queries.
        if (const QString text = isDue && question.kinds.has(entry.Kind()) ? question.text(entry) : QString();
            !text.isEmpty())
            GoOnOnlyIfConfirmed(text);
    }
}

} // namespace

// --- All that is said before an entry is stored

PostChecks::PostChecks(CurrentEntry &entry, const EntryDetails &details, AgreedDeclarations &agreed,
                       InternalInvoices &invoices)
    : m_entry(entry), m_details(details), m_agreed(agreed), m_invoices(invoices), tblKsiega(entry.tblKsiega)
{
}

/// In this order. Each check knows when it matters, and ends the storing by throwing.
void PostChecks::beforePost()
{
    const int entry = m_entry.id();
    checkStocktaking();
    checkRateKnown();
    CheckVatWindow(m_entry);
    m_agreed.askAgain();
    m_agreed.askAboutEntry(entry, m_entry.Kind(), tblKsiega["Data wpisu"].asDate(),
                           m_entry.modes.PaymentsEditMode ? GeneralCloseDate() : QDate());
    CheckPurposes(entry);
    if (tblKsiega["KorektaVat"].asBoolean()) // else the next declaration makes them anew
        CheckBadDebtMonths(entry);
    checkPeriodOpen();
    // Has to precede the questions: askAboutFarRates looks up the rate for "Data wystawienia", and
    // askAboutMissing would report that date as missing although it can be filled in.
    completeDates();
    checkVatDate();
    askAboutFarRates();
    askAboutMissing();
    ask(m_entry);
    askAboutDroppedPayments();
    askAboutSameDocument();
    m_invoices.askForInvoice();
    // Reads "Termin" for the VAT rows, so it must run before completeStored, which may clear that
    // field.
    warnOfFarmersDocuments();
    // Waits until the questions are answered, so that somebody who goes back to the entry still
    // finds the due date as typed.
    completeStored();
    if (tblKsiega.state() == DatasetState::Insert)
        askAheadForStoring();
}

/// Others wait while an entry is stored: what that has to know is asked at once.
void PostChecks::askAheadForStoring() const
{
    // What the calls inside askAhead return is dropped; they are made for the sake of their
    // queries. The numbering is worked out beforehand, because placeInBooks takes it as an
    // argument.
    const Numbering numbering = Numbering::ofFirm();
    const int entry = m_entry.id();
    const QDate date = tblKsiega["Data wpisu"].asDate();
    askAhead(database(), [&] {
        entriesOfNumber(m_entry);
        PositionsOf(entry);
        dataModule<TdtmPlatnosc>().PaymentsOf({.id = entry});
        placeInBooks(numbering, date, entry);
    });
}

// Called twice, from beforePost and again from refuseTypedMeanwhile, as another stocktaking may
// have been stored while the user was answering.
void PostChecks::checkStocktaking() const
{
    if (m_entry.Kind() == Stocktaking)
        CheckOnlyStocktaking(tblKsiega["Data wpisu"].asDate(), m_entry.id());
}

void PostChecks::checkRateKnown() const
{
    // Both rates have to be above zero, and the smaller one tells: 4.25 and 0 give 0 and are
    // refused.
    if (m_entry.isForeign() && std::min(tblKsiega["Kurs"].asCurrency(), tblKsiega["KursV"].asCurrency()) <= 0)
        throw WrongField("Kurs",
                         "Nieokreślony kurs waluty. Wpisz kurs, po którym ten dokument jest przeliczany na złote.");
}

/// An edit for the payments alone may store what it found in a closed period, but moves nothing into one.
void PostChecks::checkPeriodOpen() const
{
    const Field &date = tblKsiega["Data wpisu"];
    if (!m_entry.modes.PaymentsEditMode || date.asDate() != date.oldValue().toDate())
        CheckClosedRow(RowOperation::Post, tblKsiega);
}

/// What follows from the rest of the entry.
void PostChecks::completeStored()
{
    const auto completing = m_entry.completing();
    if (!hasDueDate(factsOf(tblKsiega)) && m_entry.Kind() != InternalDocument)
        tblKsiega["Termin"].clear();
    // Month and type are worked out again at each post, so that a moved date or another kind
    // leaves no old value behind.
    tblKsiega["@Miesiac"] = tblKsiega["Data wpisu"].asDate().month();
    tblKsiega["Typ"] = isSale(m_entry.Kind()) ? 0 : isPurchase(m_entry.Kind()) ? 1 : 2;
    tblKsiega["@Zdarzenie2"] = MemoFieldText(tblKsiega["Zdarzenie2"], " ").left(100);
    m_invoices.completeNumber();
}

void PostChecks::completeDates()
{
    const auto completing = m_entry.completing();
    const Field &entered = tblKsiega["Data wpisu"];
    if (entered.isNull())
        return;
    const auto complete = [this](const char *column, const Field &from) {
        if (tblKsiega[column].isNull())
            tblKsiega[column] = from;
    };
    // Order matters: "Data sprzedazy" is taken from "Data wystawienia", which must be filled by
    // then. For an entry of 5 March 2024 issued on 28 February, an empty "Data sprzedazy" becomes
    // 28 February, while an empty "Data otrzym./sprzed." becomes 5 March. Dates already typed
    // stay.
    complete("Data wystawienia", entered);
    complete("Data otrzym./sprzed.", entered);
    if (isPurchase(m_entry.Kind()))
        complete("Data otrzymania", entered);
    if (entered.asDate().year() >= 2014)
        complete("Data sprzedazy", tblKsiega["Data wystawienia"]);
}

/// "Inna data" without a date belongs to no declaration: a copied entry comes to this by itself.
void PostChecks::checkVatDate() const
{
    const Field &mode = tblKsiega["Sposob rozlicz. vat"];
    if (m_entry.modes.ImportMode || !tblKsiega["IsVat"].asBoolean() || tblKsiega["KorektaVat"].asBoolean()
        || mode.isNull() || !tblKsiega["Termin rozlicz. vat"].isNull())
        return;
    if (isOtherDate(vatMode(mode.asInteger())))
        throw Error("Wybrano sposób rozliczenia VAT \"inna data\", ale nie podano tej daty. Wpisz ją na zakładce "
                    "Rozliczenie VAT.");
}

void PostChecks::askAboutFarRates() const
{
    if (m_entry.modes.ImportMode || !m_entry.isForeign() || m_entry.IsOpeningBalance())
        return;
    const int currency = tblKsiega["@IWaluta"].asInteger();
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    TdtmWaluty::AskAboutFarRate(tblKsiega, "Kurs", currency, issued);
    // Compared first, so that one and the same rate isn't asked about twice.
    if (tblKsiega["KursV"].asCurrency() != tblKsiega["Kurs"].asCurrency())
        TdtmWaluty::AskAboutFarRate(tblKsiega, "KursV", currency, issued);
}

void PostChecks::askAboutMissing() const
{
    const auto lacks = [this](const char *column) { return tblKsiega[column].isNull(); };
    // Stands before the test of BeforePostConfirmation, so a missing date is refused even when the
    // questions are switched off.
    RefuseWithout(tblKsiega, {{"Data wpisu", !lacks("Data wpisu")}}); // no month would show it
    if (!tblKsiega.BeforePostConfirmation)
        return;
    const EntryKind kind = m_entry.Kind();
    const bool hasContractor = tblKsiega["@IKontrah"].asInteger() != 0;
    const bool forSummary = kind == Sale && tblKsiega["Sprzedaz_okresowa"].asBoolean();
    if (!hasContractor && (forSummary || kind == EuSupply || kind == EuAcquisition))
        throw WrongField("Kontrahent", "Nieokreślony kontrahent");
    const bool isDocument = kind != OpeningBalance && kind != ResultTransfer;
    const bool ofSomebody = isPurchase(kind) || isSale(kind) || kind == InternalInvoice; // wages are nobody's
    const bool hasAmounts = !lacks("Przychod") || !lacks("Rozchod") || kind == ResultTransfer || kind == Stocktaking
        || tblKsiega["Tylko rejestr VAT"].asBoolean()
        || DM().IsFullAccounting(); // whose accounts are kept elsewhere: here are its VAT registers
    const RequiredValues values{
        {"Uwagi", kind != InternalDocument || !hasContractor || lacks("@U") || !lacks("Uwagi")},
        {"Kontrahent", !ofSomebody || hasContractor},
        {"Nr dowodu", !isDocument || !lacks("Nr dowodu")},
        {"Data wystawienia", !isDocument || !lacks("Data wystawienia")},
        {"Opis zdarzenia gospodarczego", !tblKsiega["Zdarzenie"].asString().trimmed().isEmpty(), "Zdarzenie1"},
        {"Przychód", hasAmounts},
        {"Rozchód", hasAmounts},
        {"Nieokreślone pozycje wpisu.", m_entry.HasPositions()}};
    // A sale without a contractor already has that one value missing. A count of exactly 1
    // therefore means that nothing else is; if the description is missing too, the count is 2 and
    // the usual question lists both.
    const bool isTakings =
        kind == Sale && !hasContractor && std::ranges::count(values, false, &RequiredValue::given) == 1;
    if (!isTakings)
        return AskWithout(tblKsiega, values);
    // A day's takings are nobody's: Enter goes on, and who sells nothing else needn't be asked.
    constexpr int number = 30;
    if (ShowCondWarning(number,
                        "Nieokreślone pola w oknie " + tblKsiega.OutTableName() + ":\r- Kontrahent\r\r\rKontynuować?",
                        CondKind::Question)
        == Answer::Yes)
        return;
    ReenableCondWarning(number); // a "Nie" for ever would let no such sale be stored
    AbortError goesBack;
    goesBack.field = "Kontrahent";
    throw goesBack;
}

/// What was typed on the page of payments goes only when its user knows it.
void PostChecks::askAboutDroppedPayments() const
{
    if (m_entry.modes.ImportMode)
        return;
    QString dropped;
    for (const Payment &payment : m_details.droppedPayments()) {
        const bool isPaid = payment.isPaid();
        // A payment made is shown with the amount and date paid, an instalment with what is to be
        // paid and when, each in the currency of the payment.
        const Currency amount = (isPaid ? payment.paid.amount : payment.toPay).foreign;
        dropped += QString(isPaid ? "\r- zapłata " : "\r- rata ") + formatAmount(amount) + ' '
            + dataModule<TdtmWaluty>().CodeOf(payment.currency) + (isPaid ? " z dnia " : " z terminem ")
            + formatDate(isPaid ? payment.paid.date : payment.due);
    }
    if (!dropped.isEmpty())
        GoOnOnlyIfConfirmed("Ten dokument wymaga teraz innych płatności niż te, które wpisano. Nie będzie już:"
                            + dropped + "\r\rKontynuować?");
}

/// Somebody else may have stored the same while the questions stood open.
void PostChecks::refuseTypedMeanwhile() const
{
    checkStocktaking();
    // The count is compared first, and the search for the same document runs only when it has
    // grown. If the user agreed to a duplicate when there was 1 of this number, and there still is
    // 1, the entry passes; a second one stored in between leads to the search.
    if (tblKsiega.state() != DatasetState::Insert || m_entry.modes.ImportMode || tblKsiega.Silent()
        || entriesOfNumber(m_entry) <= m_ofSameNumber)
        return;
    // Storing again does get through, as the message promises: askAboutSameDocument then counts
    // the other document too, and asks about it instead of refusing.
    if (const SameDocument found = findSameDocument(m_entry); found.exactly)
        throw Error(found.text
                    + "\rZapisano go tymczasem na innym komputerze. Jeżeli to nie ten sam dokument, zapisz "
                      "go jeszcze raz.");
}

void PostChecks::askAboutSameDocument()
{
    // Counted before the search. A document stored between the two steps then raises the later
    // count, whereas in the reverse order it could be missed by both.
    m_ofSameNumber = entriesOfNumber(m_entry);
    const SameDocument found = findSameDocument(m_entry);
    if (found.text.isEmpty())
        return;
    // Just a warning when nobody can answer, when the match isn't exact, or when a correction
    // touched neither the number nor the contractor.
    if (m_entry.modes.ImportMode || !found.exactly
        || (m_entry.isCorrected() && !m_entry.differs("Nr dowodu") && !m_entry.differs("@IKontrah")))
        return WarningMsg(found.text);
    GoOnOnlyIfConfirmed(found.text + "\rCzy na pewno zapisać ten dokument jeszcze raz?");
}

/// The internal documents that already hold the VAT of farmers' invoices paid in these days.
void PostChecks::warnOfFarmersDocuments() const
{
    if (tblKsiega["Sposob rozlicz. vat"].asInteger() != farmerInvoiceMode || tblKsiega["@IDW_VatRR"].asInteger() > 0)
        return;
    // With the setting at 0, a VAT row without a date counts by the due date: with "Termin" on 15
    // March it falls into a document for 1 to 31 March. Otherwise null is bound, BETWEEN isn't
    // true for such a row, and it brings no warning. DISTINCT keeps several VAT rows from
    // repeating the same document.
    const bool byDueDate = ProgIniReadInteger(u"OgólneCfg", u"KiedyVatRRkoszty") == 0;
    for (const auto &[from, to, number] : rowsOf<QDate, QDate, QString>(
             R"(SELECT DISTINCT "d"."DataOd","d"."DataDo","d"."Nr dowodu" FROM firm."DOWWEW" AS "d"
                JOIN firm."KSIEGVAT" AS "v" ON coalesce("v"."Data Vat",?2) BETWEEN "d"."DataOd" AND "d"."DataDo"
                WHERE "d"."Rodzaj"=5 AND "v"."@IKsiega"=?1 AND "v"."Cel"=0 ORDER BY "d"."DataOd")",
             {m_entry.id(), byDueDate ? tblKsiega["Termin"].value() : QVariant()}))
        WarningMsg("Za okres od " + formatDate(from) + " do " + formatDate(to)
                   + " został już wystawiony dowód wewnętrzny nr " + number
                   + " typu \"VAT-RR w koszty\".\rModyfikacja dokumentu nr " + tblKsiega["Nr dowodu"].asString()
                   + " może spowodować, że kwoty VAT na tym dokumencie nie będą spójne z kwotami na tym dowodzie "
                     "wewnętrznym.");
}
