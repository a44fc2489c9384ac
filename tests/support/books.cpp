/*
 * Fills a database with invented books that the same size and seed draw alike. The installation
 * comes first, with its users, forms of payment and firms; then each firm gets contractors and,
 * year by year, documents with positions, VAT rows, payments and cash items. Rows writes them all,
 * and hands out keys early where details must name a row that is written later. One random
 * generator runs through all firms, so an additional draw anywhere changes everything after it.
 * The use counters are set at the end of each firm, when all its rows are there.
 */
#include "support/books.h"

#include "base/accounts.h"
#include "base/currency.h"
#include "engine/database_p.h"
#include <QDateTime>
#include <map>
#include <random>

namespace {

/// Rows of one table, written with one statement. Keys are taken in blocks.
class Rows {
public:
    // Columns come in one string, parted by semicolons, without the key: "A;B" becomes
    // ("@I","A","B") with three question marks.
    Rows(Database &database, const QString &folder, const QString &table, const QString &columns)
        : m_database(database), m_folder(folder), m_table(table),
          m_insert(database,
                   QStringLiteral("INSERT INTO %1.\"%2\"(\"@I\",\"%3\") VALUES(?%4)")
                       .arg(database.schema(folder), table, QString(columns).replace(u';', QLatin1String("\",\"")),
                            QStringLiteral(",?").repeated(columns.count(u';') + 1)))
    {
    }
    int nextKey()
    {
        // A block serves 16 calls: if it starts at 33, this call answers 33 and leaves 15, up to
        // 48. Keys left over when the object goes are not used here, so numbers may have gaps.
        if (m_left-- == 0) {
            m_key = m_database.nextKey(m_folder, m_table, block);
            m_left = block - 1;
        }
        return m_key++;
    }
    void add(int key, const QVariantList &values)
    {
        // Parameters count from 1 and the key takes the first, so values[0] goes to 2. The values
        // must match the constructor's columns in number and order.
        m_insert.bind(1, qint64(key));
        for (int i = 0; i < values.size(); ++i)
            m_insert.bind(i + 2, values[i]);
        m_database.d().run(m_insert);
        m_insert.reset();
    }
    int add(const QVariantList &values)
    {
        const int key = nextKey();
        add(key, values);
        return key;
    }

private:
    static constexpr int block = 16;
    Database &m_database;
    QString m_folder;
    QString m_table;
    Statement m_insert;
    int m_key = 0;
    int m_left = 0;
};

const QStringList towns{"Łódź",   "Kraków",   "Gdańsk", "Wrocław", "Poznań",
                        "Żywiec", "Świdnica", "Ełk",    "Radom",   "Nowy Sącz"};
const QStringList surnames{"Żak",     "Nowak",     "Wójcik",    "Ćwikła", "Śliwa",
                           "Łukasik", "Zieliński", "Dąbrowska", "Król",   "Jeż"};
const QStringList trades{"Hurtownia", "Sklep", "Piekarnia", "Transport", "Usługi", "Biuro", "Warsztat", "Apteka"};
const QStringList events{"sprzedaż towarów", "zakup towarów", "paliwo", "telefon", "czynsz", "materiały biurowe"};
struct VatRate {
    int code;
    int percent;
    // Lets the rate be a key of std::map: ordered by code, then by percent.
    auto operator<=>(const VatRate &) const = default;
};
// The first rate stands twice so that half of the draws hit it.
constexpr VatRate vatRates[] = {{10, 23}, {10, 23}, {9, 8}, {4, 5}};

struct Amounts {
    Currency net;
    Currency vat;
    void operator+=(const Amounts &other) { net += other.net, vat += other.vat; }
};

QVariant amount(Currency value)
{
    // A zero sum is stored as null, not as 0.
    return value.isZero() ? QVariant() : QVariant::fromValue(value);
}

/// One firm's books, year after year.
class FirmBooks {
public:
    FirmBooks(Database &database, const QString &folder, const BooksSize &size, std::mt19937 &random)
        : m_size(size), m_random(random),
          m_contractorRows(database, folder, "KONTRAH",
                           "Skrot;Nip;Nip1;Nazwa 1;Dane;PlatnikVat;Odbiorca;Dostawca;@IForma;Termin"),
          m_addresses(database, folder, "KONTRADR", "@IKontr;DataOd;Dane"),
          m_entries(
              database, folder, "KSIEGA",
              "Rodzaj;Typ;Data wpisu;Data wystawienia;Data otrzym./sprzed.;@Miesiac;Nr dowodu;@IKontrah;@IKontrahVat;"
              "Zdarzenie2;Lp;Przychod;Rozchod;Dochod;Sprzedaz Netto;Sprzedaz Vat;Sprzedaz Brutto;Zakup Netto;Zakup Vat;"
              "Zakup Brutto;Kwota brutto;PozSumaNetto;VatSumaNetto;VatToPay;Do "
              "zaplaty;KasaBank;IsVat;@IWaluta;Kurs;KursV;"
              "NBP;VatInPLN;@PB;@RB;@PBWal;@RBWal;@F7;@F7DataCzas"),
          m_positions(database, folder, "KSIEGPOZ",
                      "Kolumna;Netto;Vat;Brutto;Vat%;Cel;@NettoBrutto;@IKsiega;Data wpisu;R"),
          m_vatRows(database, folder, "KSIEGVAT", "@IKsiega;Rodzaj;Netto;Vat;Brutto;Vat%;Cel;Data Vat"),
          m_payments(
              database, folder, "PLATNOSC",
              "@IDoc;@IKontrah;Rodzaj;ToPay;Termin;@IForma;Paid;Data;DataW;Nr_faktury;@IKP;KP;@IWaluta;@IWalutaToPay"),
          m_reports(database, folder, "KASA",
                    "Rodzaj;@IKasa;Od;Do;Obrot_WN;Obrot_MA;Saldo;Stan;Ile_kp;Ile_kw;@Nr;@IWaluta"),
          m_items(database, folder, "KP", "@IKB;Rodzaj;Data;@IKontrah;Kwota;Obrot_WN;Obrot_MA;@Nr;Liczba_pozycji;Kurs")
    {
        // Needed for one row only; the key is kept because every cash report names it.
        Rows desks(database, folder, "DOCTYPE", "Nazwa;Rodzaj;Uklad;Pierwszy;Wroku;Wmiesiacu");
        m_desk = desks.add({"Kasa główna", 7, "#/RR", 1, size.year, 1});
    }

    void makeContractors();
    void makeYear(int year);

private:
    // Gives 0 to below - 1; below must be greater than zero.
    int number(int below) { return int(m_random() % unsigned(below)); }
    const QString &one(const QStringList &list) { return list[number(int(list.size()))]; }

    void beginReport(QDate first);
    void endReport(QDate first);
    void makeDocument(int ordinal, QDate day);
    Amounts makePositions(int entry, bool sale, QDate day);
    QVariantList payInCash(int contractor, bool sale, Currency gross, QDate day);

    BooksSize m_size;
    // Shared with the other firms: a copy would give them all the same draws.
    std::mt19937 &m_random;
    Rows m_contractorRows, m_addresses, m_entries, m_positions, m_vatRows, m_payments, m_reports, m_items;
    std::vector<int> m_contractors;
    int m_desk = 0;

    // The month's cash report
    int m_month = 1;
    int m_report = 0;
    int m_received = 0;
    int m_spent = 0;
    Currency m_in, m_out, m_balance;
};

void FirmBooks::makeContractors()
{
    for (int i = 1; i <= m_size.contractors; ++i) {
        const QString name = one(surnames) + u' ' + one(trades) + u' ' + QString::number(i);
        const QString data = name + "\r\n" + one(towns) + ", ul. Polna " + QString::number(number(90) + 1);
        const QString nip = makeNip(i);
        const QString dashed = nip.left(3) + u'-' + nip.mid(3, 3) + u'-' + nip.mid(6, 2) + u'-' + nip.mid(8);
        // The remainder of three mixes the roles: contractor 1 is only a recipient, 2 is both, 3
        // is only a supplier.
        m_contractors.push_back(
            m_contractorRows.add({name, dashed, nip, name, data, true, i % 3 != 0, i % 3 != 1, 2, 14}));
        m_addresses.add({m_contractors.back(), QDate(m_size.year - m_size.years, 1, 1).startOfDay(), data});
    }
}

void FirmBooks::makeYear(int year)
{
    const QDate first(year, 1, 1);
    beginReport(first);
    for (int ordinal = 0; ordinal < m_size.documents; ++ordinal) {
        // Spreads the documents evenly and in order of date: number 50 of 100 falls 182 days after
        // 1 January. The ordinal stays below the count, so the day never leaves the year. The
        // product is 64 bits wide, so many documents don't overflow it.
        const QDate day = first.addDays(qint64(ordinal) * first.daysInYear() / m_size.documents);
        // A month that gets no document is passed over and has no report.
        if (day.month() != m_month) {
            endReport(first.addMonths(m_month - 1));
            beginReport(QDate(year, day.month(), 1));
        }
        makeDocument(ordinal + 1, day);
    }
    // The loop closes a month only when the next one begins, so the last one is closed here.
    // Without this its cash items would name a report that was never written.
    endReport(first.addMonths(m_month - 1));
}

void FirmBooks::beginReport(QDate first)
{
    m_month = first.month();
    // Cash items name the report while the month runs, but its sums are known only at the end. So
    // the key is taken now and endReport() writes the row. The balance is not cleared here, as it
    // goes on through months and years.
    m_report = m_reports.nextKey();
    m_received = m_spent = 0;
    m_in = m_out = {};
}

void FirmBooks::endReport(QDate first)
{
    // With 100 in and 30 out the first month ends at 70; with 10 in and 20 out the next one has
    // -10 of its own and ends at 60.
    m_balance += m_in - m_out;
    m_reports.add(m_report,
                  {0, m_desk, first.startOfDay(), QDateTime(first.addMonths(1).addDays(-1), QTime(23, 59, 59)),
                   QVariant::fromValue(m_in), QVariant::fromValue(m_out), QVariant::fromValue(m_in - m_out),
                   QVariant::fromValue(m_balance), m_received, m_spent, m_month, 1});
}

Amounts FirmBooks::makePositions(int entry, bool sale, QDate day)
{
    const QVariant purpose = sale ? QVariant() : QVariant(1);
    Amounts total;
    std::map<VatRate, Amounts> byRate;
    // The draw is 0 to 2 and the loop includes zero, so there are one to three positions.
    for (int i = number(3); i >= 0; --i) {
        const VatRate rate = vatRates[number(4)];
        // From 5.00 to 2504.99.
        const Currency net = Currency::fromGrosze(500 + number(250'000));
        const Amounts one{net, net.share(rate.percent, 100).rounded()};
        m_positions.add({sale ? 6 : 9, amount(one.net), amount(one.vat), amount(one.net + one.vat), rate.code, purpose,
                         "N", entry, day, 0});
        // Adds up VAT that is already rounded per position, so the VAT rows and the document's
        // total agree to the grosz. Positions of 100.00 and 50.00 at 23 percent make one row of
        // 150.00 and 34.50.
        byRate[rate] += one;
        total += one;
    }
    for (const auto &[rate, sums] : byRate)
        m_vatRows.add({entry, sale ? 1 : 0, amount(sums.net), amount(sums.vat), amount(sums.net + sums.vat), rate.code,
                       purpose, day});
    return total;
}

/// Answers the item's key and number.
QVariantList FirmBooks::payInCash(int contractor, bool sale, Currency gross, QDate day)
{
    (sale ? m_in : m_out) += gross;
    // Receipts and payments are numbered apart, and beginReport() starts both again each month.
    // The third receipt of a month in 2014 is "KP 3/14".
    const int ordinal = sale ? ++m_received : ++m_spent;
    const int item = m_items.add({m_report, sale ? 0 : 1, day.startOfDay(), contractor, amount(gross),
                                  amount(sale ? gross : 0), amount(sale ? 0 : gross), ordinal, 1, 1});
    return {item, QStringLiteral("%1 %2/%3").arg(sale ? "KP" : "KW").arg(ordinal).arg(day.year() % 100)};
}

void FirmBooks::makeDocument(int ordinal, QDate day)
{
    const bool sale = number(10) < 6;
    const int way = number(10); // three of ten are paid in cash, five by transfer, two not yet
    const bool cash = way < 3;
    const bool paid = way < 8;
    const int contractor = m_contractors.empty() ? 0 : m_contractors[size_t(number(int(m_contractors.size())))];
    const QString text =
        QStringLiteral("%1 %2/%3/%4").arg(sale ? "FV" : "FZ").arg(ordinal).arg(day.month()).arg(day.year());

    // Positions, VAT rows and the payment name the entry, and the entry needs the sums of its
    // positions. So the key comes first and the row last.
    const int entry = m_entries.nextKey();
    const Amounts sums = makePositions(entry, sale, day);
    const QVariant net = amount(sums.net);
    const QVariant vat = amount(sums.vat);
    const QVariant gross = amount(sums.net + sums.vat);
    // Without cash there are still two null values, because the payment below reads item[0] and
    // item[1].
    const QVariantList item = cash ? payInCash(contractor, sale, sums.net + sums.vat, day) : QVariantList{{}, {}};
    // Cash is paid on the day itself, a transfer ten days later, and what is not paid has neither
    // sum nor date. All are due after 14 days.
    m_payments.add({entry, contractor, sale ? 0 : 1, gross, day.addDays(14), cash ? 1 : 2, paid ? gross : QVariant(),
                    paid ? QVariant(day.addDays(cash ? 0 : 10)) : QVariant(), day, text, item[0], item[1], 1, 1});

    const QVariant none;
    // These lists are joined in the order of the columns given to m_entries: 11 here, then 9, 12,
    // 4 and 2. A column added there needs its value at the same place here.
    const QVariantList head{sale ? 1 : 5, sale ? 0 : 1, day,        day,         day,    day.month(),
                            text,         contractor,   contractor, one(events), ordinal};
    // A sale's net is income and profit; a purchase's net is cost and, with a minus, profit.
    const QVariantList sides = sale ? QVariantList{net, none, net, net, vat, gross, none, none, none}
                                    : QVariantList{none, net, amount(-sums.net), none, none, none, net, vat, gross};
    const QVariantList rest{gross, net, net,  vat, paid ? none : gross, cash ? QVariant("X") : none, true, 1,
                            1,     1,   true, true};
    const QVariantList settled = sale ? QVariantList{gross, none, gross, none} : QVariantList{none, gross, none, gross};
    const QVariantList stamp{1, QDateTime(day, QTime(12, 0))};
    m_entries.add(entry, head + sides + rest + settled + stamp);
}

void makeInstallation(Database &database, const BooksSize &size)
{
    const QString folder = database.installationFolder();
    Transaction together(database, folder);
    Rows(database, folder, "USERS", "Nazwa;Imie;Nazwisko;Symbol").add({"ADMIN", "Anna", "Żak", "1"});
    Rows(database, folder, "WALUTY", "NAZWA_NUM").add({0});
    Rows(database, folder, "KRAJ", "Nazwa;Kod").add({"Polska", "PL"});
    Rows forms(database, folder, "FORMA", "Forma");
    // The order matters: documents name form 1 for cash and 2 for a transfer, and contractors have
    // 2.
    for (const char *form : {"Gotówka", "Przelew", "Kompensata", "Karta"})
        forms.add({QString::fromUtf8(form)});
    Rows firms(database, folder, "FIRM", "Nazwa;Nazwa 1;NIP;Miejscowosc;Ulica;Katalog;Ksiegowosc;EnableVat;@IKraj");
    Rows vat(database, folder, "VATTYPE", "@IFirma;Od;EnableVat;Vat7Typ");
    for (int firm = 1; firm <= size.firms; ++firm) {
        const QString name =
            trades[firm % trades.size()] + u' ' + surnames[firm % surnames.size()] + u' ' + QString::number(firm);
        // The key is given, not taken from a block, because it must be the number in the folder's
        // name, which makeBooks() builds again.
        firms.add(firm,
                  {name, name, makeNip(9000 + firm), towns[firm % towns.size()], "Główna",
                   "DANE." + QString::number(firm), 0, true, 1});
        // Starts before the first books: for two years up to 2014 they begin in 2013, and this in
        // 2010.
        vat.add({firm, QDate(size.year - size.years - 2, 1, 1), true, 0});
    }
    together.commit();
}

/// What the program counts as uses of a contractor: his documents, payments and cash items.
void countUses(Database &database)
{
    // An entry names its contractor in two columns and the payment once more, so a document counts
    // three times, or four when a cash item belongs to it. Contractors without documents are not
    // touched.
    database.exec(
        "UPDATE firm.\"KONTRAH\" SET \"@UC\"=uses.n FROM (SELECT k, count(*) n FROM ("
        "SELECT \"@IKontrah\" k FROM firm.\"KSIEGA\" UNION ALL SELECT \"@IKontrahVat\" FROM firm.\"KSIEGA\""
        " UNION ALL SELECT \"@IKontrah\" FROM firm.\"PLATNOSC\" UNION ALL SELECT \"@IKontrah\" FROM firm.\"KP\")"
        " AS named GROUP BY k) uses WHERE uses.k=\"@I\"");
}

} // namespace

QString makeNip(int number)
{
    // By the weights of a NIP, 521000001 sums to 54, which leaves 10 when divided by 11, so no
    // digit fits and 521010001 is tried next. The steps keep the last four digits, so numbers that
    // differ in these don't meet.
    for (;; number += 10'000) // some have no check digit
        for (int digit = 0; digit < 10; ++digit)
            if (const QString nip = QString::number(521'000'000 + number) + QString::number(digit); isValidNip(nip))
                return nip;
}

void makeBooks(Database &database, const BooksSize &size)
{
    const UsesCountedByHand uses(database);
    makeInstallation(database, size);
    // The recursive query gives its first number before it looks at the limit, so without this
    // condition zero would still add a firm. With 3 firms and 2 empty ones the keys are 4 and 5;
    // they get a record but no books.
    if (size.emptyFirms > 0)
        database.exec(R"(WITH RECURSIVE numbers(n) AS (SELECT ?1 UNION ALL SELECT n+1 FROM numbers WHERE n<?2)
                         INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna","Katalog","EnableVat","Vat7")
                         SELECT n,'FIRMA '||n,'Firma handlowa numer '||n,'DANE.'||n,1,1 FROM numbers)",
                      {size.firms + 1, size.firms + size.emptyFirms});
    std::mt19937 random(size.seed);
    // Counts down so that firm 1 is the one whose folder remains set at the end.
    for (int firm = size.firms; firm >= 1; --firm) {
        const QString folder = database.root() + QStringLiteral("/DANE.") + QString::number(firm);
        database.setFirmFolder(folder);
        Transaction together(database, folder);
        FirmBooks books(database, folder, size, random);
        books.makeContractors();
        // Years must go forward, since the cash balance of one is carried into the next.
        for (int year = size.year - size.years + 1; year <= size.year; ++year)
            books.makeYear(year);
        countUses(database);
        together.commit();
    }
}
