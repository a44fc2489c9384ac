#include "ledger/postchecks.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include "contractors/dtmplatnosc.h"
#include "core/closedperiod.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "engine/askahead.h"
#include "ledger/editchecks.h"
#include "ledger/entryrules.h"
#include "ledger/ordinals.h"
#include "ledger/pitdebts.h"
#include "ledger/samedocument.h"
#include "ledger/storedchecks.h"
#include "ledger/storedrows.h"
#include "ledger/vatperiods.h"

using enum EntryKind;

PostChecks::PostChecks(CurrentEntry &entry, const EntryDetails &details, AgreedDeclarations &agreed,
                       InternalInvoices &invoices)
    : m_entry(entry), m_details(details), m_agreed(agreed), m_invoices(invoices), tblKsiega(entry.tblKsiega)
{
    tblKsiega.on.beforePost += [this] { beforePost(); };
    tblKsiega.inside.beforeWrite += [this] { refuseTypedMeanwhile(); };
    tblKsiega.on.afterInsert += [this] { m_vatBefore.reset(); };
    tblKsiega.on.afterEdit += [this] {
        m_vatBefore = tblKsiega["KorektaVat"].asBoolean() ? std::optional(typedVat()) : std::nullopt;
        m_vatDayBefore = vatDay();
    };
    tblKsiega["KorektaVat"].onChange += [this](const Field &) { m_vatDayBefore = vatDay(); };
}

/// Others wait while an entry is stored: what that has to know is asked at once.
void PostChecks::askAheadForStoring() const
{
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

/// All that is said before an entry is stored, in this order. Each of them knows when it matters, and ends the storing
/// by throwing.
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
    completeDates();
    askForVatDate();
    askAboutFarDates();
    askAboutFarRates();
    askAboutUndeclaredVat();
    askAboutPrivateBuyer();
    askAboutLateRevenue();
    askAboutMissingRevenue();
    askAboutMissing();
    askAboutRest();
    askAboutTypedVat();
    askAboutTypedVatDays();
    askAboutDroppedPayments();
    askAboutSameDocument();
    askAboutCustomsVat();
    askAboutAdvanceInUnion();
    askAboutCorrectionsOfOthers();
    m_invoices.askForInvoice();
    warnOfFarmersDocuments();
    askAboutServiceForUnion();
    completeStored();
    if (tblKsiega.state() == DatasetState::Insert)
        askAheadForStoring();
}

void PostChecks::checkStocktaking() const
{
    if (m_entry.Kind() == Stocktaking)
        CheckOnlyStocktaking(tblKsiega["Data wpisu"].asDate(), m_entry.id());
}

void PostChecks::checkRateKnown() const
{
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
    complete("Data wystawienia", entered);
    complete("Data otrzym./sprzed.", entered);
    if (isPurchase(m_entry.Kind()))
        complete("Data otrzymania", entered);
    if (entered.asDate().year() >= 2014)
        complete("Data sprzedazy", tblKsiega["Data wystawienia"]);
}

/// "Inna data" without a date belongs to no declaration: a copied entry comes to this by itself.
void PostChecks::askForVatDate() const
{
    const Field &mode = tblKsiega["Sposob rozlicz. vat"];
    if (m_entry.modes.ImportMode || !tblKsiega["IsVat"].asBoolean() || tblKsiega["KorektaVat"].asBoolean()
        || mode.isNull() || !tblKsiega["Termin rozlicz. vat"].isNull())
        return;
    if (isOtherDate(vatMode(mode.asInteger())))
        throw Error("Wybrano sposób rozliczenia VAT \"inna data\", ale nie podano tej daty. Wpisz ją na zakładce "
                    "Rozliczenie VAT.");
}

/// Gross, in the registers without bad debts.
PostChecks::TypedVat PostChecks::typedVat() const
{
    const auto [positions, registers] = *rowOf<Currency, Currency>(
        R"(SELECT (SELECT sum("Brutto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1),
                  (SELECT sum(coalesce("Netto",0)+coalesce("Vat",0)) FROM firm."KSIEGVAT"
                   WHERE "@IKsiega"=?1 AND coalesce("Debt",0)=0))",
        {m_entry.id()});
    return {positions, registers};
}

/// Rows of the registers that were typed don't follow the positions.
void PostChecks::askAboutTypedVat() const
{
    if (m_entry.modes.ImportMode || !m_vatBefore || !tblKsiega["KorektaVat"].asBoolean())
        return;
    const TypedVat now = typedVat();
    const Currency more = now.positions - m_vatBefore->positions;
    if (!more.isZero() && now.registers - m_vatBefore->registers != more)
        GoOnOnlyIfConfirmed("Kwota pozycji zmieniła się o " + formatMoney(more)
                            + ", a na zakładce \"Rozliczenie VAT\" są nadal kwoty wpisane wcześniej (\"Korekta VAT\"). "
                              "Popraw je tam, bo z nich jest liczona deklaracja VAT.\r\rZatwierdzić mimo to?");
}

QDate PostChecks::vatDay() const
{
    const Field &mode = tblKsiega["Sposob rozlicz. vat"];
    return mode.isNull() ? QDate() : ::vatDay(vatEntryOf(tblKsiega));
}

/// Nor do typed rows follow the entry into another month.
void PostChecks::askAboutTypedVatDays() const
{
    const QDate day = vatDay(), before = m_vatDayBefore;
    if (m_entry.modes.ImportMode || !tblKsiega["KorektaVat"].asBoolean() || !day.isValid() || !before.isValid()
        || StartOfMonthDate(day) == StartOfMonthDate(before))
        return;
    const QVariant left = database().value(R"(SELECT min("Data Vat") FROM firm."KSIEGVAT"
                                              WHERE "@IKsiega"=?1 AND coalesce("Debt",0)=0
                                                AND "Data Vat" BETWEEN ?2 AND ?3)",
                                           {m_entry.id(), StartOfMonthDate(before), EndOfMonthDate(before)});
    if (!left.isNull())
        GoOnOnlyIfConfirmed("Po zmianie dat VAT tego dokumentu przypada na " + formatDate(day)
                            + ", a na zakładce \"Rozliczenie VAT\" jest nadal data wpisana wcześniej ("
                            + formatDate(left.toDate())
                            + ", \"Korekta VAT\"). Popraw ją tam, bo według niej VAT trafia do deklaracji.\r\r"
                              "Zatwierdzić mimo to?");
}

/// A slip in the year takes an entry's VAT out of every declaration.
void PostChecks::askAboutFarDates() const
{
    if (m_entry.modes.ImportMode)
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

void PostChecks::askAboutFarRates() const
{
    if (m_entry.modes.ImportMode || !m_entry.isForeign() || m_entry.IsOpeningBalance())
        return;
    const int currency = tblKsiega["@IWaluta"].asInteger();
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    TdtmWaluty::AskAboutFarRate(tblKsiega, "Kurs", currency, issued);
    if (tblKsiega["KursV"].asCurrency() != tblKsiega["Kurs"].asCurrency())
        TdtmWaluty::AskAboutFarRate(tblKsiega, "KursV", currency, issued);
}

/// What was sold or delivered before the firm pays VAT may be invoiced afterwards.
void PostChecks::askAboutUndeclaredVat() const
{
    const QDate day = vatDay();
    if (m_entry.modes.ImportMode || !m_entry.IsSaleOrPurchase() || !tblKsiega["IsVat"].asBoolean()
        || tblKsiega["KorektaVat"].asBoolean() || !day.isValid() || PaysVatIn(day)
        || (m_entry.isCorrected() && day == m_vatDayBefore))
        return;
    const auto [vat] =
        *rowOf<Currency>(R"(SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)", {m_entry.id()});
    if (!vat.isZero())
        GoOnOnlyIfConfirmed("VAT z tego dokumentu (" + formatMoney(vat) + ") przypada na " + formatDate(day)
                            + ". Firma nie jest wtedy płatnikiem VAT i nie składa za ten okres deklaracji.\r\r"
                              "Zatwierdzić mimo to?");
}

/// Nobody but a taxpayer can owe the VAT of what he buys.
void PostChecks::askAboutPrivateBuyer() const
{
    if (m_entry.modes.ImportMode || m_entry.Kind() != Sale || !tblKsiega["NabywcaPodatnikiem"].asBoolean()
        || tblKsiega["@IKontrah"].asInteger() == 0
        || (m_entry.isCorrected() && !m_entry.differs("NabywcaPodatnikiem") && !m_entry.differs("@IKontrah")))
        return;
    if (const QVariant paysVat = m_entry.ofContractor("PlatnikVat");
        paysVat.isNull() || paysVat.toBool() || !m_entry.ofContractor("Nip").toString().isEmpty())
        return;
    GoOnOnlyIfConfirmed("Według wpisu VAT rozlicza nabywca (\"Nabywca podat.\"), ale "
                        + PolishUpperCase(m_entry.ofContractor("Skrot").toString())
                        + " nie ma w swojej karcie NIP ani \"Płatnik VAT\". Od sprzedaży osobie prywatnej VAT płaci "
                          "sprzedawca: usuń wtedy pozycje, odznacz \"Nabywca podat.\" i wpisz je ze stawką VAT. Jeśli "
                          "kupiła firma, uzupełnij jej kartę.\r\rZatwierdzić mimo to?");
}

/// With a rate it would be among other sales in VAT-7, and among services in VAT-UE.
void PostChecks::askAboutServiceForUnion() const
{
    if (m_entry.modes.ImportMode || m_entry.Kind() != ServiceExport || !tblKsiega["WewExpUsl"].asBoolean()
        || std::ranges::none_of(PositionsOf(m_entry.id()), [](const StoredPosition &stored) {
               return stored.position.rate != VatRate::Np && !stored.position.net.isZero();
           }))
        return;
    GoOnOnlyIfConfirmed(
        "Usługę dla podatnika z Unii rozlicza nabywca, więc jej pozycje mają mieć stawkę \"np\". Z inną "
        "VAT-7 ma ją w złym miejscu i nie zgadza się z VAT-UE.\r\rZatwierdzić mimo to?");
}

/// Goods are revenue when they are delivered, unless they are invoiced before; rents when they are paid.
void PostChecks::askAboutLateRevenue() const
{
    const QDate entered = tblKsiega["Data wpisu"].asDate(), sold = tblKsiega["Data sprzedazy"].asDate(),
                issued = tblKsiega["Data wystawienia"].asDate();
    const QDate earned = issued.isValid() ? std::min(issued, sold) : sold;
    const auto differs = [this](const char *column) { return m_entry.differs(column); };
    const bool isTyped = !m_entry.isCorrected() || differs("Data wpisu") || differs("Data sprzedazy");
    if (m_entry.modes.ImportMode || !isTyped || !isSale(m_entry.Kind()) || tblKsiega["Przychod"].asCurrency() <= 0
        || tblKsiega["Zaliczka"].asBoolean() || tblKsiega["@KorektaDoI"].asInteger() > 0 || !earned.isValid()
        || isFarFrom(entered, earned) || StartOfMonthDate(earned) >= StartOfMonthDate(entered)
        || BooksOfFirm().isRental())
        return;
    const auto monthOf = [](QDate date) {
        return MonthName(date.month()).toLower() + ' ' + QString::number(date.year());
    };
    GoOnOnlyIfConfirmed("Ta sprzedaż jest przychodem z dnia " + formatDate(earned)
                        + " (dostawa, wykonanie usługi albo "
                          "wcześniejsza faktura), a z datą wpisu "
                        + formatDate(entered) + " będzie w podatku dochodowym za " + monthOf(entered)
                        + ". Żeby była w podatku za " + monthOf(earned)
                        + ", odpowiedz \"Nie\" i zmień datę wpisu.\r\rZatwierdzić z datą " + formatDate(entered) + "?");
}

/// It is revenue only with the till's takings, or with a summary.
void PostChecks::askAboutMissingRevenue() const
{
    const auto isTicked = [this](const char *column) { return tblKsiega[column].asBoolean(); };
    const Currency net = tblKsiega["Sprzedaz Netto"].asCurrency();
    if (m_entry.modes.ImportMode || !isSale(m_entry.Kind()) || !isTicked("Tylko rejestr VAT") || net <= 0
        || isTicked("Paragon_fiskalny") || isTicked("Sprzedaz_okresowa") || isTicked("Zaliczka")
        || DM().IsFullAccounting() || (m_entry.isCorrected() && !m_entry.differs("Tylko rejestr VAT")))
        return;
    GoOnOnlyIfConfirmed("Ta sprzedaż jest tylko w rejestrze VAT, więc " + formatMoney(net)
                        + " nie będzie z niej w przychodach. Tak ma być, gdy są już w innym wpisie: w utargu z kasy "
                          "fiskalnej (zaznacz wtedy \"Paragon fisk.\") albo w zestawieniu sprzedaży "
                          "(\"Zest.sprzedaży\"). W innym razie zmień kolumnę pozycji.\r\rZatwierdzić?");
}

void PostChecks::askAboutMissing() const
{
    const auto lacks = [this](const char *column) { return tblKsiega[column].isNull(); };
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

void PostChecks::askAboutRest() const
{
    if (m_entry.modes.ImportMode || tblKsiega["Kwota brutto"].isNull() || tblKsiega["Pozostalo"].asCurrency().isZero())
        return;
    const Currency whole = tblKsiega["Kwota brutto"].asCurrency();
    GoOnOnlyIfConfirmed(QString("Suma ") + (m_entry.IsVatLedger() && !m_entry.IsCurrencyVatInPln() ? "brutto " : "")
                        + "wpisanych pozycji (" + formatAmount(whole - tblKsiega["Pozostalo"].asCurrency())
                        + ") nie zgadza się z zadaną kwotą ogółem (" + formatAmount(whole) + "). Kontynuować?");
}

/// What was typed on the page of payments goes only when its user knows it.
void PostChecks::askAboutDroppedPayments() const
{
    if (m_entry.modes.ImportMode)
        return;
    QString dropped;
    for (const Payment &payment : m_details.droppedPayments()) {
        const bool isPaid = payment.isPaid();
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
    if (tblKsiega.state() != DatasetState::Insert || m_entry.modes.ImportMode || tblKsiega.Silent()
        || entriesOfNumber(m_entry) <= m_ofSameNumber)
        return;
    if (const SameDocument found = findSameDocument(m_entry); found.exactly)
        throw Error(found.text
                    + "\rZapisano go tymczasem na innym komputerze. Jeżeli to nie ten sam dokument, zapisz "
                      "go jeszcze raz.");
}

void PostChecks::askAboutSameDocument()
{
    m_ofSameNumber = entriesOfNumber(m_entry);
    const SameDocument found = findSameDocument(m_entry);
    if (found.text.isEmpty())
        return;
    if (m_entry.modes.ImportMode || !found.exactly
        || (m_entry.isCorrected() && !m_entry.differs("Nr dowodu") && !m_entry.differs("@IKontrah")))
        return WarningMsg(found.text);
    GoOnOnlyIfConfirmed(found.text + "\rCzy na pewno zapisać ten dokument jeszcze raz?");
}

/// Of the first one, which the next ones follow: what was paid at customs would be paid once more with the declaration.
void PostChecks::askAboutCustomsVat() const
{
    const Field &declared = tblKsiega["ImpTow"];
    if (m_entry.modes.ImportMode || !declared.asBoolean() || declared.oldValue().toBool()
        || hasRows(R"(firm."KSIEGA" WHERE "Rodzaj"=?1 AND "Data wpisu">=?2)", {int(GoodsImport), firstDeclaredImports}))
        return;
    const Answer answer =
        ConfirmMsg("Pole art.33a jest zaznaczone: VAT od tego importu będzie w deklaracji także podatkiem należnym. "
                   "Tak rozliczają go firmy, które nie płacą go w urzędzie celnym.\r\r"
                   "\"Tak\" - VAT rozlicza się w deklaracji.\r"
                   "\"Nie\" - zapłacono go w urzędzie celnym: pole zostanie odznaczone, a VAT tylko odliczony.",
                   Buttons::YesNoCancel, Answer::No);
    if (answer != Answer::Yes && answer != Answer::No)
        throw AbortError();
    tblKsiega["ImpTow"] = answer == Answer::Yes;
}

/// Since 2013 goods that move within the EU are declared whole when they are delivered, whoever paid before.
void PostChecks::askAboutAdvanceInUnion() const
{
    const EntryKind kind = m_entry.Kind();
    const bool isTyped = !m_entry.isCorrected() || m_entry.differs("Zaliczka") || m_entry.differs("Rodzaj");
    if (m_entry.modes.ImportMode || !tblKsiega["Zaliczka"].asBoolean() || !isTyped
        || (kind != EuSupply && kind != EuAcquisition) || tblKsiega["Data wpisu"].asDate() < QDate(2013, 1, 1))
        return;
    GoOnOnlyIfConfirmed(QString("Zaliczka na %1 nie należy do VAT-7 ani VAT-UE: cała kwota jest w deklaracjach za "
                                "miesiąc dostawy. Zamiast faktury zaliczkowej wpisz samą zapłatę (Kasa/Bank), a potem "
                                "fakturę na całą kwotę, i skojarz je w rozrachunkach.\r\rZatwierdzić mimo to?")
                            .arg(kind == EuSupply ? "dostawę towarów do Unii" : "zakup towarów z Unii"));
}

/// The contractor was put right, in the invoice or in its credit note alone.
void PostChecks::askAboutCorrectionsOfOthers() const
{
    const int corrected = tblKsiega["@KorektaDoI"].asInteger();
    if (m_entry.modes.ImportMode || (m_entry.isCorrected() ? !m_entry.differs("@IKontrah") : corrected == 0))
        return;
    QStringList others;
    for (const auto &[number, entered] : rowsOf<QString, QDate>(
             R"(SELECT "Nr dowodu","Data wpisu" FROM firm."KSIEGA"
                WHERE ("@KorektaDoI"=?1 OR "@I"=?2) AND "@IKontrah"<>?3 ORDER BY "Data wpisu","@I")",
             {m_entry.id(), corrected, tblKsiega["@IKontrah"].asInteger()}))
        others << "- " + number + ", " + formatDate(entered);
    if (!others.isEmpty())
        GoOnOnlyIfConfirmed("Faktura i jej korekta mają różnych kontrahentów. Innego niż ten dokument ma:\r"
                            + firstLines(others) + "\r\rZatwierdzić? Popraw potem kontrahenta także tam.");
}

/// The internal documents that already hold the VAT of farmers' invoices paid in these days.
void PostChecks::warnOfFarmersDocuments() const
{
    if (tblKsiega["Sposob rozlicz. vat"].asInteger() != farmerInvoiceMode || tblKsiega["@IDW_VatRR"].asInteger() > 0)
        return;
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
