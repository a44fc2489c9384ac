/*
 * Turns one document of an import text into the entry that will be booked. `entryOf` builds an
 * `Entering` for it and runs `enter()`, which settles the kind, then the dates, then the VAT
 * settlement, then the positions; that order must stay, because each step reads fields of `entry`
 * that the earlier ones filled. A document can end in three ways: as an entry, as nothing when its
 * date lets it be passed over, or as an `ImportFault` with the line of the tag at fault.
 * `otherBooksQuestion` looks at a finished entry and compares its columns with the kind of books
 * the firm keeps.
 */
#include "incoming/entryofdocument.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/session.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "entries/vatperiods.h"
#include "ledger/dtmksiega.h"

using enum EntryKind;

ImportingFirm ImportingFirm::current()
{
    // An empty column stays "no usual rate" and isn't turned into the rate with code 0.
    const auto rate = [](const char *column) -> std::optional<VatRate> {
        const QVariant code = DM().CurrentFirmValue(column);
        return code.isNull() ? std::nullopt : std::optional(vatRateOf(code.toInt()));
    };
    return {booksOfFirm(),
            WorkingPeriodBegin(),
            WorkingPeriodEnd(),
            GeneralCloseDate(),
            rate("VS"),
            rate("VZ"),
            vatPeriodsOf(session().firm().number)};
}

bool isSaleOf(const ImportDocument &document)
{
    // The first row speaks for the whole document, even if later rows have codes of the other
    // side.
    return document.rows.empty() ? !isPurchase(document.kind) : isCodeOfSale(document.rows.front().column);
}

namespace {

/// One document while it becomes an entry: each step uses those before it.
class Entering {
public:
    Entering(const TextDocument &found, const ImportChoices &choices, const ImportingFirm &firm)
        : m_found(found), m_document(found.document), m_choices(choices), m_firm(firm), m_sale(isSaleOf(m_document))
    {
    }

    /// False when the document is passed over.
    bool enter()
    {
        // The VAT mode, the columns and the rates all ask for `entry.kind`, so it has to be final
        // before them.
        chooseKind();
        // Positions need the dates as well: the day of entry tells whether the firm pays VAT, the
        // day of issue picks the default column, and the days of issue and sale go into the usual
        // rate.
        if (!readDates())
            return false;
        readVatSettlement();
        for (const ImportDocument::Row &row : m_document.rows)
            addPosition(row);
        entry.number = m_document.number.left(40);
        entry.due = m_document.due;
        entry.internalInvoice = m_choices.internalInvoices
            && (entry.kind == EuAcquisition || entry.kind == ServiceImport || entry.kind == BuyerIsTaxpayer
                || entry.kind == GoodsImport); // whose VAT is settled in the declaration
        // With `eventsByName` and no second line the description stays unset. A second line is
        // kept in either case, below the event.
        if (!m_choices.eventsByName || !m_document.eventSecondLine.isEmpty())
            entry.description = m_document.eventSecondLine.isEmpty()
                ? m_document.event
                : m_document.event + "\r\n" + m_document.eventSecondLine;
        const auto keep = [this](const char *column, const QVariant &value) {
            entry.others.emplaceBack(column, value);
        };
        if (!m_document.due.isValid()) // no day of payment was agreed
            keep("Termin", QVariant());
        keep("Paragon_fiskalny", m_document.fiscalReceipt);
        keep("NabywcaPodatnikiem", m_document.buyerIsTaxpayer);
        keep("Sprzedaz_okresowa", m_choices.inSalesSummary && isSale(entry.kind));
        if (const auto &origin = m_document.origin) {
            keep("@IFakt", origin->invoice);
            keep("@IFKor", origin->corrected);
            keep("@IPz", origin->receipt);
            keep("@IPKor", origin->correctedReceipt);
        }
        return true;
    }

    EntryToBook entry;

private:
    // Since it doesn't return, callers such as `isInPeriod` and `vatModeOf` may end with it in
    // place of a result.
    [[noreturn]] void refuse(const char *tag, const QString &text) const
    {
        throw ImportFault{m_found.lineOf(tag), text};
    }

    void chooseKind()
    {
        const EntryKind ofFile = m_document.kind;
        // A document without a kind needs both choices to be made, whichever side it is on itself.
        if (ofFile == None && (m_choices.sales == None || m_choices.purchases == None))
            refuse(m_found.lines.contains("RW") ? "RW" : "A",
                   "Nie można automatycznie określić rodzaju dokumentu ze względu na brak odpowiedniej informacji w "
                   "pliku importowym. Ustaw konkretne rodzaje dokumentów sprzedaży/zakupu i spróbuj ponownie.");
        // This tests the kind in the file, so choosing another kind doesn't let such a document
        // in.
        if (ofFile == InternalDocument && m_firm.books.kind != Books::FullAccounting)
            refuse("RW",
                   "W obecnej wersji programu dokumenty RW można importować tylko w firmach prowadzących pełną "
                   "księgowość.");
        // A choice wins even over a kind that the file states. `setReceiptOrSale` later needs to
        // know that this happened.
        const EntryKind chosen = m_sale ? m_choices.sales : m_choices.purchases;
        entry.kind = chosen == None ? ofFile : chosen;
        m_kindIsChosen = chosen != None;
    }

    /// False for another period, where such documents are passed over.
    bool isInPeriod(const char *tag, const QString &name, QDate day) const
    {
        const bool isInside = DateInPeriod(day, m_firm.periodBegin, m_firm.periodEnd);
        // The closing day itself is closed: with books closed on 31 January, a document of that
        // day is out and one of 1 February is in. A null date closes nothing.
        const bool isClosed = m_firm.closed.isValid() && day <= m_firm.closed;
        if (day.isValid() && isInside && !isClosed)
            return true;
        // Comes before the refusals, so with this choice an invalid date, too, passes the document
        // over without a message.
        if (m_choices.skipOtherPeriods)
            return false;
        if (!day.isValid())
            refuse(tag, "Nieprawidłowa " + name.toLower());
        refuse(tag,
               name + ' ' + day.toString(u"dd-MM-yy")
                   + (isInside ? " należy do zamkniętego okresu" : " nie należy do wybranego okresu"));
    }

    bool readDates()
    {
        const ImportDocument &d = m_document;
        if (d.entered && !isInPeriod("wD", "Data wpisu", *d.entered))
            return false;
        // `date` and `other` change their meaning with the document. Dated as a purchase, `other`
        // is the day of issue; otherwise `date` is the day of issue and `other` that of sale. A
        // sale issued on 31 January and made on 2 February is thus entered on 2 February with
        // `enteredWhenSold`, else on 31 January.
        const bool likeSale = !d.isDatedAsPurchase() && m_choices.enteredWhenSold;
        // The period check below would look at `other` alone, and a bad day of issue would slip
        // into the entry.
        if (likeSale && !d.date.isValid())
            refuse("D", "Nieprawidłowa data");
        const QDate day = likeSale ? d.other : d.date;
        // A day of entry given in the file has already been checked and decides alone; the
        // document's own day may then lie outside the period.
        if (!d.entered && !isInPeriod(likeSale ? "T" : "D", "Data", day))
            return false;
        entry.entered = d.entered.value_or(day);
        if (d.isDatedAsPurchase())
            datePurchase();
        else
            dateSale();
        return true;
    }

    void datePurchase()
    {
        entry.issued = m_document.other;
        entry.received = entry.entered;
        // For entries before 2014 the day of supply is left out, and the day of receipt counts
        // alone below.
        if (entry.entered.year() >= 2014)
            entry.sold = m_document.supplied;
        // The later of the two days counts: received on 5 March and supplied on 8 March gives 8
        // March. A missing day of supply is an invalid QDate, which compares as earlier than a
        // valid one.
        setReceiptOrSale(std::max(entry.received, entry.sold));
    }

    /// Purchases, too, whose kind the file doesn't tell.
    void dateSale()
    {
        entry.issued = m_document.date;
        entry.sold = m_document.other;
        if (!m_sale)
            entry.received = entry.sold;
        setReceiptOrSale(entry.sold);
    }

    void setReceiptOrSale(QDate day)
    {
        if (!day.isValid()) // follows from the day of entry: the VAT of some documents is settled then
            return;
        // Expects `entry.issued` and `entry.received` to be set by the caller. With a chosen
        // purchase kind, goods dated 3 May on an invoice of 5 May count as received on 5 May,
        // while `entry.sold` remains 3 May.
        if (!m_sale && m_kindIsChosen && day < entry.issued)
            day = entry.received = entry.issued;
        entry.others << ColumnValues{{"Data otrzym./sprzed.", day}, {"Data sprzedazy", entry.sold}};
    }

    void readVatSettlement()
    {
        const ImportDocument &d = m_document;
        if (!d.vatMode.isEmpty() && d.vatMode != u"brak")
            entry.vatMode = vatModeOf(d.vatMode);
        // A missing or invalid VAT date counts as the document's date, so it doesn't bring in a
        // mode by itself.
        const QDate day = d.vatDate && d.vatDate->isValid() ? *d.vatDate : d.date;
        if (!entry.vatMode && day != d.date)
            entry.vatMode = m_sale ? 9 : 3; // another date
        if (entry.vatMode
            && (day != d.date || isOtherDate(vatMode(*entry.vatMode)))) // without it no declaration has it
            entry.others.emplaceBack("Termin rozlicz. vat", day);
    }

    /// Several have one name: the first that the entry may have.
    int vatModeOf(const QString &name) const
    {
        const auto names = SrvNames();
        for (int mode = 0; mode < names.size(); ++mode)
            if (names[mode] == name && isVatModeOffered(mode, entry.kind, {}))
                return mode;
        // No mode of that name is offered for this kind, so the first one with the name is taken.
        // The position in the list is the number of the mode. Only a name that isn't in the list
        // is refused.
        if (const auto mode = names.indexOf(name); mode >= 0)
            return int(mode);
        refuse("SRV", "Brak sposobu rozliczenia VAT " + name + '.');
    }

    /// The till's takings have its money, unless the document says something else.
    bool isPaidWithReceipt() const
    {
        // A due date equal to the document's date, or none at all, still counts as paid at the
        // till; one day later doesn't.
        return m_document.fiscalReceipt && m_document.cash != false && m_document.payments.empty()
            && !(m_document.due > m_document.date);
    }

    int ledgerColumn(const ImportDocument::Row &row) const
    {
        if (entry.kind == InternalDocument)
            return remarkColumn;
        const bool revenue = isCodeOfSale(row.column);
        // Such revenue goes to the sales register alone and skips both the lookup of the column
        // and the check of sides below.
        if (revenue
            && (m_choices.onlyVatRegister
                || (entry.kind == InternalInvoice && row.column.size() == 1
                    && (row.column == u"7" || row.column == u"8"))))
            return salesRegisterColumn;
        // A code that `columnOf` doesn't know falls back to the default for the books and the
        // kind; the refusal follows when that gives a negative column.
        const int column = columnOf(row.column).value_or(defaultColumn(m_firm.books, entry.kind, entry.issued));
        if (column < 0)
            refuse("X", "Nieznana kolumna: " + row.column);
        // The final kind is compared here, so a kind chosen by the user can make rows unfit that
        // suited the one in the file.
        if ((isSale(entry.kind) && expenseSide.has(column)) || (isPurchase(entry.kind) && revenueSide.has(column)))
            refuse("X", "Kolumna " + row.column + " nie pasuje do rodzaju dokumentu " + entryKindName(entry.kind));
        return column;
    }

    VatRate rateOf(const ImportDocument::Row &row, int column) const
    {
        // The index of the text is cast to `VatRate`, so `vatRateTexts` must keep the order of
        // that enum.
        const auto known = std::ranges::find(vatRateTexts, row.rate.toStdString());
        if (known != vatRateTexts.end())
            return VatRate(known - vatRateTexts.begin());
        const auto usual = defaultVatRate({.kind = entry.kind,
                                           .column = column,
                                           .issued = entry.issued,
                                           .sale = entry.sold,
                                           .buyerIsTaxpayer = m_document.buyerIsTaxpayer,
                                           .ofFirmSales = m_firm.usualSales,
                                           .ofFirmOthers = m_firm.usualOthers});
        return usual ? usual->rate : VatRate::Np;
    }

    void addPosition(const ImportDocument::Row &row)
    {
        const PositionToBook p = position(row);
        entry.positions.push_back(p);
        // An internal invoice with net 100 and VAT 23 in the sales register gives two positions:
        // the row itself and 23 in the column of other costs.
        if (entry.kind == InternalInvoice && p.column == salesRegisterColumn && !row.vat.isZero()) // it is a cost
            entry.positions.push_back({.column = otherCostsColumnOf(m_firm.books.kind), .amount = row.vat});
    }

    PositionToBook position(const ImportDocument::Row &row) const
    {
        PositionToBook p{.column = ledgerColumn(row), .amount = row.net, .typed = Typed::Net};
        p.netForeign = row.netForeign;
        p.grossForeign = row.grossForeign;
        // Unsettled are just the register rows of a receipt paid at the till.
        p.settled = p.column != salesRegisterColumn || !isPaidWithReceipt();
        if (entry.kind == InternalDocument)
            return p;
        // Here net 100 and VAT 23 become a single amount of 123 without rate or VAT. The status is
        // that of the day of entry, as a firm can change it over time.
        if (entry.kind == Purchase && !vatStatusAt(m_firm.vatPeriods, entry.entered).vatPayer) {
            p.amount = row.gross; // the supplier's VAT is a cost like the rest
            p.netForeign = row.grossForeign;
            return p;
        }
        // A zero gross isn't compared, and the sum is used below. Net 100.00 and VAT 23.00 with
        // gross 123.01 are refused.
        if (!row.gross.isZero() && row.net + row.vat != row.gross) // the books and the buyer would have two sums
            refuse("X",
                   "Netto " + formatAmount(row.net) + " i VAT " + formatAmount(row.vat) + " nie dają brutto "
                       + formatAmount(row.gross));
        p.rate = rateOf(row, p.column);
        p.vat = row.vat;
        p.gross = row.net + row.vat;
        if (!m_sale && row.purpose)
            p.purpose = *row.purpose;
        return p;
    }

    // These refer to the caller's objects, so an `Entering` mustn't outlive them. `m_sale` is
    // computed from `m_document` and has to be declared after it, since members are initialized in
    // the order of declaration.
    const TextDocument &m_found;
    const ImportDocument &m_document;
    const ImportChoices &m_choices;
    const ImportingFirm &m_firm;
    const bool m_sale;
    bool m_kindIsChosen = false;
};

} // namespace

std::optional<EntryToBook> entryOf(const TextDocument &found, const ImportChoices &choices, const ImportingFirm &firm)
{
    Entering document(found, choices, firm);
    return document.enter() ? std::optional(document.entry) : std::nullopt;
}

QString otherBooksQuestion(const EntryToBook &entry, Books::Kind books)
{
    // Indexed by `Books::Kind`, so the names must follow the order of that enum.
    static constexpr const char *names[]{"księga przychodów i rozchodów", "ewidencja przychodów - ryczałt",
                                         "najem lub dzierżawa", "najem lub dzierżawa - ryczałt",
                                         "pełna księgowość (FK)"};
    // Columns in neither set fit all books and raise no question. Column 1 in books of kind
    // `Ledger` asks about the lump sum, column 6 in `LumpSum` about the ledger; the first position
    // that doesn't fit decides.
    constexpr LedgerColumns ofLumpSum{0, 1, 2, 15}, ofLedger{6, 7, 9, 10, 13};
    for (const PositionToBook &position : entry.positions) {
        const bool lumpSum = ofLumpSum.has(position.column) && books != Books::LumpSum;
        const bool ledger = ofLedger.has(position.column) && books != Books::Ledger && books != Books::FullAccounting;
        if (lumpSum || ledger)
            return QString(
                       "Importowane dokumenty dotyczą %1, a rodzaj rozliczeń w aktualnej firmie to %2. Kontynuować?")
                .arg(lumpSum ? "EWIDENCJI SPRZEDAŻY (RYCZAŁT)" : "KSIĘGI PRZYCHODÓW I ROZCHODÓW",
                     PolishUpperCase(QString(names[books])));
    }
    return {};
}
