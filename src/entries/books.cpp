#include "entries/books.h"

#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "engine/catalogue.h"
#include "engine/readtogether.h"
#include "entries/columns.h"
#include "entries/vatperiods.h"

using enum EntryKind;

static bool isAmong(const char *letters, EntryKind kind)
{
    return QLatin1String(letters).contains(letterOf(kind));
}

// --- Kinds of entry

QString entryKindName(EntryKind kind)
{
    return Catalogue::instance().find("KSIEGA")->column("Rodzaj")->values.value(int(kind));
}

QString purposeName(Purpose purpose)
{
    return Catalogue::instance().find("KSIEGPOZ")->column("Cel")->values.value(int(purpose));
}

QString entryKindLongName(EntryKind kind)
{
    return kind == None ? "-" : kind == Taxi ? "X - Sprzedaż usług taxi" : entryKindName(kind);
}

static bool isKindOffered(const Books &books, EntryKind kind)
{
    const bool foreignOn = books.vatPayer
        ? books.foreignTrade
        : books.vatPayerAtEnd && books.foreignEntries; // a former VAT payer still sees the entries of that time
    if ((kind == OpeningBalance || kind == ResultTransfer) && books.kind != Books::FullAccounting)
        return false;
    if (kind == Taxi && !books.taxi)
        return false;
    if (books.vatPayerAtEnd && books.onlyVat12() && isAmong("SDEUMNITPF", kind))
        return false;
    if (books.isRental() || (!books.vatPayerAtEnd && books.kind == Books::LumpSum))
        return isAmong("SXZW", kind);
    if (!books.vatPayerAtEnd)
        return !foreignKinds.has(kind) && kind != BuyerIsTaxpayer && kind != InternalInvoice;
    if (books.kind == Books::LumpSum && (kind == Payroll || kind == Stocktaking))
        return false;
    return foreignOn || !foreignKinds.has(kind);
}

Choices offeredKinds(const Books &books)
{
    Choices kinds;
    for (const EntryKind kind : {Sale, Taxi, EuSupply, GoodsExport, ServiceExport, TravellerSale, Purchase,
                                 EuAcquisition, ServiceImport, GoodsImport, BuyerIsTaxpayer, InternalInvoice, Payroll,
                                 InternalDocument, Stocktaking, OpeningBalance, ResultTransfer})
        if (isKindOffered(books, kind))
            kinds << Choice{int(kind), entryKindName(kind)};
    return kinds;
}

// --- Ledger columns

namespace {

enum class For { Ledger, LumpSum, Rental, RentalAtLumpSum, VatPayer };

/// Which kinds of entry a column is offered for, in which books.
struct ColumnRule {
    LedgerColumns columns;
    For books;
    const char *kinds;
};

constexpr ColumnRule columnRules[]{
    {{0, 1}, For::LumpSum, "SDEWMXAY"},
    {{2, 3, 4, 22}, For::LumpSum, "SUWMXAY"},
    {{5}, For::LumpSum, "SWMXAY"},
    {{6, 7}, For::Ledger, "SDEUWMXAY"},
    {{salesRegisterColumn}, For::VatPayer, "SDEUFMX"},
    {{9, 10, advertisingColumn}, For::Ledger, "ZNIPWTAY"},
    {{12}, For::Ledger, "LWAY"},
    {{otherCostsColumn}, For::Ledger, "ZNIPFWTAY"},
    {{purchaseRegisterColumn, fixedAssetColumn}, For::VatPayer, "ZNIPT"},
    {{fixedAssetColumn}, For::Ledger, "ZNIPT"}, // whoever pays VAT or not
    {{fixedAssetColumn}, For::LumpSum, "ZNIPT"},
    {{15}, For::LumpSum, "ZNIPWTAY"},
    {{lumpSumPurchasesColumn}, For::LumpSum, "ZNIPFWTAY"},
    {{stocktakingColumn}, For::Ledger, "WR"},
    {{19}, For::Rental, "SW"},
    {{rentalCostsColumn}, For::Rental, "ZW"},
    {{21}, For::RentalAtLumpSum, "SW"},
    {{remarkColumn}, For::LumpSum, "W"},
};
constexpr int columnCount = 24;

bool isFor(const Books &books, For which)
{
    switch (which) {
    case For::Ledger:
        return books.isLedger();
    case For::LumpSum:
        return books.kind == Books::LumpSum;
    case For::Rental:
        return books.isRental();
    case For::RentalAtLumpSum:
        return books.kind == Books::RentalAtLumpSum;
    case For::VatPayer:
        return books.vatPayer;
    }
    return false;
}

/// Advertising has a column of its own until 2006.
bool existsIn(const Books &books, int column)
{
    return column != advertisingColumn || books.year < 2007;
}

Choice columnChoice(const Books &books, int column)
{
    return {column, LedgerColumnName(column, QDate(books.year, 1, 1))};
}

bool isColumnOffered(const Books &books, int column, EntryKind kind)
{
    const bool taxiPurchase = books.taxi && books.vatPayer && kind == Purchase
        && (column == purchaseRegisterColumn || column == fixedAssetColumn);
    return existsIn(books, column) && !taxiPurchase && std::ranges::any_of(columnRules, [&](const ColumnRule &rule) {
               return rule.columns.has(column) && isFor(books, rule.books) && isAmong(rule.kinds, kind);
           });
}

} // namespace

Choices offeredColumns(const Books &books, EntryKind kind)
{
    Choices columns;
    for (int column = 0; column < columnCount; ++column)
        if (isColumnOffered(books, column, kind))
            columns << columnChoice(books, column);
    return columns;
}

LedgerColumns columnsOf(Books::Kind books)
{
    switch (books) {
    case Books::LumpSum:
        return {0, 1, 2, 3, 4, 5, 8, 14, 15, 16, 18, 22, 23};
    case Books::Rental:
    case Books::RentalAtLumpSum:
        return {19, 20, 21};
    default:
        return {6, 7, 8, 9, 10, 11, 12, 13, 14, 17, 18};
    }
}

Choices columnsOfBooks(const Books &books, bool internalDocuments)
{
    const LedgerColumns own = columnsOf(books.kind);
    Choices columns;
    for (int column = 0; column < columnCount; ++column)
        if (own.has(column) && existsIn(books, column) && !(internalDocuments && registerOnlyColumns.has(column)))
            columns << columnChoice(books, column);
    return columns;
}

bool isColumnInForce(const Books &books, int column, QDate issued)
{
    return column != 21 || !books.isRental() || !issued.isValid() || issued.year() < 2012;
}

int defaultColumn(const Books &books, EntryKind kind, QDate issued)
{
    const Choices columns = offeredColumns(books, kind);
    if (columns.isEmpty())
        return -1;
    if (books.kind == Books::FullAccounting && isOffered(columns, registerColumnOf(kind)))
        return registerColumnOf(kind); // its accounts are kept elsewhere
    if (!books.isRental())
        return columns.first().code;
    const auto last = std::find_if(columns.rbegin(), columns.rend(),
                                   [&](const Choice &column) { return isColumnInForce(books, column.code, issued); });
    return last == columns.rend() ? -1 : last->code;
}

// --- VAT

Choices offeredRates(const Books &books, EntryKind kind, bool buyerIsTaxpayer)
{
    struct Rule {
        VatRate rate;
        const char *kinds;
        const char *ofTaxi; ///< of one that files only VAT-12
    };
    static constexpr Rule rules[]{
        {VatRate::Np, "SUZNIFT", "SUZFT"},
        {VatRate::Zw, "SZNIPFT", ""},
        {VatRate::R0, "SDEUZNIPFMT", ""},
        {VatRate::R3, "SZNIPFTX", "X"},
        {VatRate::R4, "ZX", "X"},
        {VatRate::R5, "SZNIPFT", ""},
        {VatRate::R6, "Z", ""},
        {VatRate::R7, "SUZNIPFT", ""},
        {VatRate::R8, "SUZNIPFT", ""},
        {VatRate::R22, "SEUZNIPFT", ""},
        {VatRate::R23, "SEUZNIPFT", ""},
    };
    Choices rates;
    for (const auto &[rate, kinds, ofTaxi] : rules)
        if (isAmong(books.onlyVat12() ? ofTaxi : kinds, kind)
            && (rate == VatRate::Np || kind != Sale || !buyerIsTaxpayer))
            rates << Choice{int(rate), vatRateTexts[std::size_t(rate)]};
    return rates;
}

Choices offeredPurposes(EntryKind kind)
{
    static constexpr const char *kinds[]{"ZNIPFT", "ZNIPT", "ZNIPT", "Z", "ZN"};
    Choices purposes;
    for (int code = 0; code < int(std::size(kinds)); ++code)
        if (isAmong(kinds[code], kind))
            purposes << Choice{code, purposeName(Purpose(code))};
    return purposes;
}

Choices offeredEuMarks(EntryKind kind)
{
    return kind == EuAcquisition ? Choices{{0, "X"}, {1, "-"}} : Choices();
}

Choices offeredVatRowKinds(EntryKind kind)
{
    return isSale(kind)    ? Choices{{1, "sprzedaż"}}
        : isPurchase(kind) ? Choices{{0, "zakup"}, {2, "zakup śr.trw."}}
                           : Choices{{0, "zakup"}, {1, "sprzedaż"}, {2, "zakup śr.trw."}};
}

/// Whether the law of that year, and the firm's way to settle VAT, know a mode.
static bool isModeInForce(Books::Method method, int mode, EntryKind kind, int year)
{
    const bool cash = method == Books::Cash, accrual = method == Books::Accrual;
    switch (mode) {
    case 0:
        return !cash;
    case 1:
    case 5:
    case 6:
    case 7:
    case 11:
        return !cash && year < 2014;
    case 2:
        return cash || year > 2012;
    case 4:
        return !cash || kind == InternalInvoice;
    case 8:
        return !accrual && year < 2013;
    case 13:
        return cash ? year > 2012 : !accrual || year > 2013;
    case 14:
        return !accrual && year > 2012;
    case 15:
    case 16:
        return !cash && year > 2013;
    default:
        return true;
    }
}

Choices offeredVatModes(const Books &books, Books::Method method, EntryKind kind, int year)
{
    const VatModeFirm firm{books.vatPayer, books.kind == Books::FullAccounting};
    Choices modes;
    for (int position = 0; position < int(vatModes().size()); ++position)
        if (const int code = SrvFromListOrder(position);
            isVatModeOffered(code, kind, firm) && isModeInForce(method, code, kind, year))
            modes << Choice{code, vatMode(code).name};
    return modes;
}

int defaultVatMode(Books::Method method, EntryKind kind, int year, bool buyerPaysVat)
{
    const bool cash = method == Books::Cash;
    if (isSale(kind))
        return cash ? (year < 2013 ? 8 : buyerPaysVat ? 13 : 14) : year < 2014 ? 4 : 15;
    if (isPurchase(kind))
        return cash ? 2 : 0;
    return kind == InternalInvoice ? 4 : -1;
}

QString LedgerTitle(Books::Kind kind)
{
    static constexpr std::array titles{"KSIĘGA PRZYCHODÓW I ROZCHODÓW", "EWIDENCJA PRZYCHODÓW (RYCZAŁT)",
                                       "NAJEM I DZIERŻAWA", "NAJEM I DZIERŻAWA (RYCZAŁT)", "KSIĘGA HANDLOWA"};
    return std::size_t(kind) < titles.size() ? titles[std::size_t(kind)] : "";
}

Books booksOfFirm()
{
    const ReadTogether together(database()); // each value by itself would ask a server four times for locks
    const auto firm = [](const char *column) { return DM().CurrentFirmValue(column); };
    const auto isOn = [&](const char *column, bool byDefault) {
        const QVariant value = firm(column);
        return value.isNull() ? byDefault : value.toBool();
    };
    Books books;
    books.kind = Books::Kind(firm("Ksiegowosc").toInt());
    books.method = Books::Method(firm("MetodaKasowaNew").toInt());
    books.methodsBefore = vatMethodsBefore(firm("@MethodsBefore").toString());
    books.vatPayer = isOn("EnableVat", true);
    books.vatPayerAtEnd = VatStatusAt(WorkingPeriodEnd()).vatPayer;
    books.taxi = isOn("Taxi", false);
    books.vat7 = isOn("Vat7", true);
    books.foreignTrade = DM().ForeignTradeOn();
    books.foreignEntries = !books.vatPayer && books.vatPayerAtEnd
        && !database()
                .value(R"(SELECT 1 FROM firm."KSIEGA" WHERE "Rodzaj" IN )" + foreignKinds.sql()
                           + R"( AND "Data wystawienia" BETWEEN ?1 AND ?2 LIMIT 1)",
                       {WorkingPeriodBegin(), WorkingPeriodEnd()})
                .isNull();
    books.year = WorkingPeriodBegin().year();
    return books;
}

std::vector<Books::MethodBefore> vatMethodsBefore(const QString &kept)
{
    std::vector<Books::MethodBefore> methods;
    for (const QString &one : kept.split(';', Qt::SkipEmptyParts))
        methods.push_back(
            {QDate::fromString(one.section(' ', 0, 0), Qt::ISODate), Books::Method(one.section(' ', 1).toInt())});
    return methods;
}

QString textOf(const std::vector<Books::MethodBefore> &vatMethods)
{
    QStringList texts;
    for (const auto &[until, method] : vatMethods)
        texts << until.toString(Qt::ISODate) + ' ' + QString::number(method);
    return texts.join(';');
}

std::optional<Books::Method> methodOfPurchase(int purchase)
{
    const auto found = rowOf<int>(R"(SELECT "Sposob rozlicz. vat" FROM firm."KSIEGA" WHERE "@I"=?1
                                     AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT"))",
                                  {purchase});
    if (!found)
        return {};
    const VatMode &mode = vatMode(std::get<0>(*found));
    const bool waits = mode.by == VatMode::By::Payments && mode.date != VatMode::DateOf::Settlement;
    return waits ? Books::Cash : Books::Accrual;
}
