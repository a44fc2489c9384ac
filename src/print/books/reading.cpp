/*
 * Reads the entries of a book and adds their amounts up in the layout that this book prints.
 * readBook goes one of three ways: summaries get sums by day, the books without VAT get numbered
 * entries matched with their positions, and VAT registers get rows that are gathered into entries.
 * For the registers a Select collects conditions first from the book and then from the options,
 * and one loop sorts each row into the sums of its entry. Rows are read by column number, so the
 * SELECT lists and the enums of Column have to change together.
 */
#include "print/books/reading.h"
#include "base/errors.h"
#include "core/datamodule.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/settings.h"
#include "engine/readtogether.h"
#include "engine/typedcolumns.h"
#include "entries/cars.h"
#include "entries/columnsums.h"
#include "entries/goodsshares.h"
#include "print/books/sums.h"
#include <QHash>

namespace {

/// A SELECT that is put together of conditions with their values.
struct Select {
    QString from;
    QStringList where;
    QVariantList values;

    // A condition and its values have to come together, because the question marks are filled in
    // the order of the values. One that contains OR needs its own brackets, as sql() joins the
    // conditions with AND.
    void add(const QString &condition, const QVariantList &with = {})
    {
        where << condition;
        values += with;
    }
    QString sql(const QString &columns, const QString &order) const
    {
        return "SELECT " + columns + from + " WHERE " + where.join(" AND ") + " ORDER BY " + order;
    }
};

QString tableName(const char *table)
{
    return QzTable(table).sqlName();
}

// What every book shows of an entry. A contractor whose full name nobody has typed yet goes by the short one.
const QString entryColumns = R"(k."@I", k."Rodzaj", k."Nr dowodu", z."Zdarzenie", k."Zdarzenie2",
    coalesce(nullif(a."Dane",''), nullif(o."Dane",''), o."Skrot"), )";
// … and the VAT registers beside it.
const QString registerColumns = entryColumns + R"(o."Skrot", o."Nip", k."Data wystawienia", k."Data otrzymania",
    k."Data otrzym./sprzed.", k."Data sprzedazy", k."Paragon_fiskalny", )";
const QString registerRows = R"( FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega")";

/// Where these stand in a row, then what the books without VAT add, and what the registers add up.
struct Column {
    // The six common columns are 0 to 5, and both kinds of books go on from 6: column 7 is the Lp
    // in one and the Nip in the other.
    enum { Id, Kind, Document, Event, OwnText, Contractor, Others };
    enum { EntryDay = Others, Lp, Remarks };
    enum { ShortName = Others, Nip, Issued, Received, ReceivedOrSold, Sold, Receipt, VatDay };
    enum { VatKind = VatDay + 1, Rate, Purpose, Net, Vat, Gross, Debt, Branch, Eu, EuService, GoodsImport, Service28b };
};

QString entryJoins()
{
    // Left joins, so that an entry without contractor, address or event is still listed, with
    // these texts empty.
    return QString(R"( LEFT JOIN %1 o ON o."@I"=k."@IKontrah" LEFT JOIN %2 a ON a."@I"=k."@IKontrAdr"
                       LEFT JOIN %3 z ON z."@I"=k."@IZdarzenie1")")
        .arg(tableName("KONTRAH"), tableName("KONTRADR"), tableName("ZDARZEN"));
}

BookEntry entryAt(const Statement &row)
{
    BookEntry entry;
    entry.id = int(row.integer(Column::Id));
    // Keeps the lower seven bits as the kind: 131 is read as 3.
    entry.kind = EntryKind(row.integer(Column::Kind) & 127);
    entry.document = textAt(row, Column::Document);
    entry.event = textAt(row, Column::Event);
    entry.ownText = textAt(row, Column::OwnText);
    entry.contractor = textAt(row, Column::Contractor);
    return entry;
}

BookEntry registerEntryAt(const Statement &row, bool shortForm)
{
    BookEntry entry = entryAt(row);
    // The short form drops both descriptions of the event and puts the short name in place of the
    // full one.
    if (shortForm) {
        entry.event = entry.ownText = QString();
        entry.contractor = textAt(row, Column::ShortName);
    }
    entry.nip = textAt(row, Column::Nip);
    entry.issued = dateAt(row, Column::Issued);
    entry.received = dateAt(row, Column::Received);
    entry.receivedOrSold = dateAt(row, Column::ReceivedOrSold);
    entry.sold = dateAt(row, Column::Sold);
    entry.receipt = row.integer(Column::Receipt);
    return entry;
}

/// The numbered entries of these days, without amounts.
std::vector<BookEntry> readNumbered(QDate from, QDate to)
{
    // Entries without a number stay out. readPositions relies on this order by day and id when it
    // looks for the entry of a position.
    Statement rows(database(),
                   "SELECT " + entryColumns + R"(k."Data wpisu", k."Lp", k."Uwagi" FROM firm."KSIEGA" k)" + entryJoins()
                       + R"( WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND k."Lp" IS NOT NULL
                          ORDER BY k."Data wpisu", k."@I")");
    rows.bindAll({from, to});
    std::vector<BookEntry> entries;
    while (rows.step()) {
        BookEntry &entry = entries.emplace_back(entryAt(rows));
        entry.date = dateAt(rows, Column::EntryDay);
        entry.lp = int(rows.integer(Column::Lp));
        entry.remarks = textAt(rows, Column::Remarks);
    }
    return entries;
}

std::vector<BookEntry> readPositions(Book book, QDate from, QDate to)
{
    const ReadTogether together(database()); // entries and their amounts
    std::vector<BookEntry> entries = readNumbered(from, to);
    const auto addPosition = book == Book::Ledger ? addToLedger : addToRevenue;
    // Has to choose and order like readNumbered, or the two lists can't be walked side by side.
    Statement positions(database(), R"(
        SELECT k."@I", p."Kolumna", p."Netto" FROM firm."KSIEGA" k JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=k."@I"
        WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND k."Lp" IS NOT NULL AND p."Kolumna" IS NOT NULL
        ORDER BY k."Data wpisu", k."@I")");
    positions.bindAll({from, to});
    // The entry isn't moved on after a match, since its next position may follow. With entries 3,
    // 7, 9 and positions of 3, 3, 9, both of the first go to 3, and 7 is passed over with empty
    // sums.
    for (auto entry = entries.begin(); positions.step();) {
        while (entry != entries.end() && entry->id != positions.integer(0)) // they come in the same order
            ++entry;
        // A position whose entry isn't ahead in the list means that the two readings don't fit
        // together; going on would leave amounts out of the book.
        if (entry == entries.end())
            throw Error("Nie można odczytać pozycji księgi. Sprawdź bazę danych.");
        addPosition(entry->sums, int(positions.integer(1)), amountAt(positions, 2));
    }
    return entries;
}

/// A summary needs nothing of the entries of its year but their sums, one for each day. It also counts what has no
/// number.
std::vector<BookEntry> readDays(Book book, QDate from, QDate to)
{
    const auto addPosition = book == Book::LedgerSummary ? addToLedger : addToRevenue;
    std::vector<BookEntry> days;
    // Asks for the year of the first day alone, so both days have to lie in one year.
    for (const auto &[place, net] : daySumsOf(database().firmFolder(), from.year())) {
        const auto &[day, column] = place;
        if (day < from || day > to)
            continue;
        // Columns of the same day follow each other and share one entry, which has a date and sums
        // but no id or texts.
        if (days.empty() || days.back().date != day)
            days.push_back({.date = day});
        addPosition(days.back().sums, column, net);
    }
    return days;
}

// --- VAT registers

/// Of a row's amounts what is goods for resale, or the rest. A row without positions is listed whole in both.
PrintedVatRow partOf(PrintedVatRow row, const GoodsShares::Net &net, bool goods)
{
    // Without positions there is nothing to divide by.
    if (net.all.isZero())
        return row;
    // Net, VAT and gross are split in the same proportion. If goods are 30 of 100, a VAT of 23.00
    // gives 6.90 for goods and 16.10 for the rest. The rest is found by subtraction, so a rounded
    // grosz isn't lost or counted twice.
    for (Currency *amount : {&row.net, &row.vat, &row.gross}) {
        const Currency ofGoods = amount->share(net.goods, net.all, 2);
        *amount = goods ? ofGoods : *amount - ofGoods; // the two parts add up to the row
    }
    return row;
}

/// Those of the register of what is bought and sold abroad.
constexpr EntryKinds kindsAbroad{EntryKind::EuSupply,      EntryKind::GoodsExport,   EntryKind::ServiceExport,
                                 EntryKind::EuAcquisition, EntryKind::ServiceImport, EntryKind::BuyerIsTaxpayer,
                                 EntryKind::GoodsImport};

// Picks the rows by the kind of the VAT row (v) and the kind of the entry (k), which are different
// codes under the same column name.
void addRowsOfBook(Select &select, Book book, const RegisterOptions &options)
{
    const QString foreign = kindsAbroad.sql();
    // An empty field counts as 0. Without this, comparing it with 0 would give NULL, and the row
    // would drop out.
    const QString byBuyer = R"(coalesce(k."NabywcaPodatnikiem",0))";
    if (isSalesRegister(book)) {
        select.add(R"(v."Rodzaj"=1)");
        select.add(byBuyer + "=0");
        // Outside the foreign register the kinds abroad are shut out, but kind 3 comes in where
        // its rate code isn't 2, and kind 4 where it isn't 0.
        select.add(book == Book::ForeignSalesVat ? R"(k."Rodzaj" IN )" + foreign
                                                 : R"((k."Rodzaj" NOT IN )" + foreign
                           + R"( OR (k."Rodzaj"=3 AND v."Vat%"<>2) OR (k."Rodzaj"=4 AND v."Vat%"<>0)))");
        // Entries of kind 15 belong to the taxi register alone; the other sales registers leave
        // them out.
        select.add(book == Book::TaxiVat ? R"(k."Rodzaj"=15)" : R"(k."Rodzaj"<>15)");
        // The conditions further down ask for other kinds of VAT rows and would leave a sales
        // register empty.
        return;
    }
    if (book == Book::OtherSales) {
        // Sales taxed at the buyer, which the sales registers refuse above, are taken here
        // whatever the kind of their VAT row.
        select.add(R"((v."Rodzaj" IN (0,2) OR )" + byBuyer + "<>0)");
        // Kinds 5, 9 and 14 stay out, except those of 14 that are marked in ImpTow.
        select.add(R"((k."Rodzaj" NOT IN (5,9,14) OR (k."Rodzaj"=14 AND coalesce(k."ImpTow",0)<>0)))");
        return;
    }
    select.add(R"(v."Rodzaj" IN (0,2))");
    // The registers by rate leave out rows whose rate code is 0.
    if (isByRate(book))
        select.add(R"(v."Vat%"<>0)");
    // Kind 2 is the fixed assets, kind 0 the other purchases. The choice has no effect on other
    // books.
    if (book == Book::PurchaseVat && options.purchases != RegisterOptions::AllPurchases)
        select.add(options.purchases == RegisterOptions::OnlyFixedAssets ? R"(v."Rodzaj"=2)" : R"(v."Rodzaj"=0)");
}

void addRowsOfOptions(Select &select, QDate from, QDate to, const RegisterOptions &options)
{
    if (options.laterPeriods) {
        // Entered in the period, but with a VAT day after its end: for June, entries of June whose
        // VAT falls in July or later. The end is therefore given twice.
        select.add(R"(k."Data wpisu" BETWEEN ? AND ? AND v."Data Vat">?)", {from, to, to});
    } else {
        // Here the VAT day decides, and an entry made in an earlier month is taken too.
        select.add(R"(v."Data Vat" BETWEEN ? AND ?)", {from, to});
        // The first seven characters of a date are year and month, so 2024-06-03 and 2024-06-28
        // count as the same month.
        const QString sameMonth = R"(substr(v."Data Vat",1,7)=substr(k."Data wpisu",1,7))";
        const QString later = R"(substr(v."Data Vat",1,7)>substr(k."Data wpisu",1,7))";
        if (options.entryDates != RegisterOptions::AllDates)
            select.add(options.entryDates == RegisterOptions::SameMonth ? sameMonth : later);
    }
    // A negative branch stands for all of them; 0 is a choice like the others.
    if (options.branch >= 0)
        select.add(R"(v."@IRejestr"=?)", {options.branch});
    if (options.badDebtsOnly)
        select.add(R"(v."Debt"=1)");
}

/// Steps through the rows and gives each to `add` with its entry: rows that follow each other with the same key and day
/// are one.
template <class Add> std::vector<BookEntry> readEntries(Statement &rows, bool shortForm, bool oneDay, Add add)
{
    std::vector<BookEntry> entries;
    while (rows.step()) {
        const int id = int(rows.integer(Column::Id));
        const QDate date = dateAt(rows, Column::VatDay);
        // With oneDay, VAT on 5 and on 9 June makes two entries of one document. Without it the
        // later row joins the first if no other entry stands between them, and the date remains
        // that of the first row.
        if (entries.empty() || entries.back().id != id || (oneDay && entries.back().date != date)) {
            entries.push_back(registerEntryAt(rows, shortForm));
            entries.back().date = date;
        }
        // Called while the statement still stands on the row, from which the function takes the
        // amounts.
        add(entries.back());
    }
    return entries;
}

std::vector<BookEntry> readVatRows(Book book, QDate from, QDate to, const RegisterOptions &options)
{
    Select select{registerRows + entryJoins(), {}, {}};
    addRowsOfBook(select, book, options);
    addRowsOfOptions(select, from, to, options);

    // Even by day of issue the months of VAT come first, since pages are cut month by month. The
    // id of the entry comes before the VAT day there, so that rows of one entry stay together as
    // far as month and day of issue allow.
    const QString order = options.order == RegisterOptions::ByIssueDate && !isByRate(book)
        ? R"(substr(v."Data Vat",1,7), k."Data wystawienia", v."@IKsiega", v."Data Vat", v."@I")"
        : R"(v."Data Vat", v."@IKsiega", v."@I")";
    // The columns follow the enums from VatDay on; one put in between shifts those behind it.
    Statement rows(database(),
                   select.sql(registerColumns + R"(v."Data Vat", v."Rodzaj", v."Vat%", v."Cel", v."Netto", v."Vat",
                       v."Brutto", v."Debt", v."@IRejestr", )"
                                  + euGroupOf("v", "k") + R"(, k."WewExpUsl", k."ImpTow", k."ImpUsl28b")",
                              order));
    rows.bindAll(select.values);

    // For later periods ending on 30 June this is 1 July, and the last day is as far off as a date
    // of four-digit years goes.
    const QDate first = options.laterPeriods ? to.addDays(1) : from; // on which the VAT of the rows is settled
    const QDate last = options.laterPeriods ? QDate(9999, 12, 31) : to;
    const bool wholeCars = ProgIniReadBool(u"Ksiega", u"WholeNettoFromCar");
    // Ids that aren't in the hash give 0, so the loop can ask for each entry, also when the hash
    // was left empty.
    const QHash<int, int> besideCars =
        wholeCars && book == Book::PurchaseVat ? purposesBesideCars(first, last) : QHash<int, int>();
    // Read for the two registers that divide purchases into goods and the rest; it stays empty for
    // other books, and their rows remain whole.
    std::optional<GoodsShares> shares;
    if (book == Book::GoodsPurchaseRates || book == Book::OtherPurchaseRates)
        shares.emplace(first, last);

    // Rows of later periods are gathered across days, those of the period itself day by day.
    auto entries = readEntries(rows, options.shortForm, !options.laterPeriods, [&](BookEntry &entry) {
        const auto number = [&rows](int column) { return int(rows.integer(column)); };
        const auto amount = [&rows](int column) { return amountAt(rows, column); };
        entry.badDebt = number(Column::Debt) != 0;
        PrintedVatRow row{.entry = entry.kind,
                          .kind = number(Column::VatKind),
                          .rate = vatRateOf(number(Column::Rate)),
                          .purpose = number(Column::Purpose),
                          .net = amount(Column::Net),
                          .vat = amount(Column::Vat),
                          .gross = amount(Column::Gross),
                          .euService = number(Column::EuService) != 0,
                          .goodsImport = number(Column::GoodsImport) != 0,
                          .service28b = number(Column::Service28b) != 0,
                          .carPurpose = besideCars.value(entry.id)};
        // The share is looked up by entry, rate, purpose, branch and EU group together, as an
        // entry may have several VAT rows with different shares of goods.
        if (shares)
            row = partOf(row,
                         shares->of({entry.id, number(Column::Rate), number(Column::Purpose), number(Column::Branch),
                                     number(Column::Eu)}),
                         book == Book::GoodsPurchaseRates);
        // Each function fills the sums in the layout of its own registers, so the choice here has
        // to agree with the columns printed for the book.
        if (isSalesRegister(book))
            addToSales(entry.sums, row, book == Book::TaxiVat);
        else if (book == Book::PurchaseVat)
            addToPurchases(entry.sums, row, wholeCars);
        else if (isByRate(book))
            addToStructure(entry.sums, row);
        else
            addToTransactions(entry.sums, row, book == Book::OtherSales);
    });
    // Waits until the rows are added up: one row of an entry may be goods throughout and the next
    // not at all, and such an entry belongs in both registers.
    if (shares) // what belongs wholly to the other register
        std::erase_if(entries, [](const BookEntry &entry) { return entry.sums.isZero(); });
    return entries;
}

} // namespace

std::vector<BookEntry> readBook(Book book, QDate from, QDate to, const RegisterOptions &options)
{
    // Stands before the three ways of reading, so what it finishes is done by the time the first
    // query runs.
    DataModules::finishPutOff();
    if (book == Book::LedgerSummary || book == Book::RevenueSummary)
        return readDays(book, from, to);
    std::vector<BookEntry> entries =
        isVatRegister(book) ? readVatRows(book, from, to, options) : readPositions(book, from, to);
    // With the mark left on, the pager would keep these entries out of the sums of the page.
    if (!isSalesRegister(book)) // only there receipts are summed apart
        for (BookEntry &entry : entries)
            entry.receipt = false;
    return entries;
}
