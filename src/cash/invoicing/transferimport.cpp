/*
 * Brings the reports of a transfer file into the tables of the firm. The file is read and shown to
 * the user, then refused if a document that it pays is being typed; after that the reports are
 * stored one by one, each in a transaction of its own. For each report the cash desk or bank
 * account, the user's consent and the contractors are settled first. Then come the report, its
 * items, what stays open of their documents, the compensations and last the closing. The later
 * steps compare with or link what the earlier ones stored, so their order matters.
 */
#include "cash/invoicing/transferimport.h"

#include "banks/banks.h"
#include "base/clock.h"
#include "base/files.h"
#include "base/formats.h"
#include "base/plurals.h"
#include "cash/statements/currencycodes.h"
#include "cash/statements/paymentwriter.h"
#include "core/condmessages.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/numbering.h"
#include "core/session.h"
#include "currencies/currencies.h"
#include "engine/othercomputers.h"
#include "payments/dtmplatnosc.h"
#include <map>

namespace {

// Stands in "@F7" of desks and accounts made here, and of reports that aren't divided into users.
// Divided reports have the user's number plus 500 there.
constexpr int ReadFromTransfer = 254; ///< "@F7"

QString momentText(const RowValue &moment)
{
    return formatDateTime(moment.value().toDateTime());
}

/// The row with that text, in any case; 0 for none.
int findText(const QString &table, const QString &column, const QString &text)
{
    QzTable rows(table);
    rows.SetSilentFlags(true);
    rows.open();
    return rows.locateKnown(column, {text}, LocateOption::CaseInsensitive) ? rows["@I"].asInteger() : 0;
}

// Gives the key of a description and adds the text if it is new; 0 for a blank one.
int descriptionOf(const QString &text)
{
    QzTable descriptions("KPOPIS");
    descriptions.SetSilentFlags(true);
    descriptions.open();
    // Cut before the search, not only before storing: otherwise a long text would never match its
    // stored, shorter form and would be added again each time.
    const QString cut = text.trimmed().left(descriptions["Opis"].size());
    if (cut.isEmpty())
        return 0;
    if (!descriptions.locateKnown("Opis", {cut})) {
        descriptions.append();
        descriptions["Opis"] = cut;
        descriptions.post();
    }
    return descriptions["@I"].asInteger();
}

/// Which of a document's numbers are one series: those of a year, or of a month where the pattern names it.
QString sameSeries(const QString &column, const QString &pattern)
{
    // Compares the start of ISO dates, so ?1 has to be one: of 2024-03-15 it takes "2024-03" where
    // numbers count by month, else "2024".
    return QString("substr(%1,1,%2)=substr(?1,1,%2)").arg(column).arg(countsByMonth(pattern) ? 7 : 4);
}

} // namespace

// Reports that are in stay in when a later one throws, as each commits by itself. `imported` and
// `skipped` tell how far it came.
void TransferImport::run(const QString &file)
{
    // Each run starts with this question switched on again, so a choice made for an earlier file
    // doesn't carry over.
    ReenableCondWarning(CondMessage::PaidDocumentMissing);
    if (!pathExists(file))
        throw Error("Nie znaleziono pliku o podanej nazwie");
    const TransferFile content = readTransferFile(readFile(findPath(file)));
    // Tests the headers, not the reports that were kept: a file whose only report is damaged goes
    // on and ends with the error about the damage.
    if (content.announced == 0) {
        InfoMsg("Wybrany plik nie zawiera żadnych dokumentów.");
        throw AbortError();
    }
    askToRead(content);
    refuseTypedNow(content);
    for (const TransferReport &report : content.reports) {
        if (!isOfOtherPeriod(report.row)) {
            importReport(report);
            ++imported;
        } else if (skipOthers) {
            ++skipped;
        } else {
            throw Error("Nieprawidłowy okres raportu: " + momentText(report.row["Od"]) + " - "
                        + momentText(report.row["Do"]));
        }
    }
    // Thrown last, so that the whole reports before the damage are read first.
    if (!content.damage.isEmpty())
        throw Error(content.damage);
}

// Without `agree` the user gets a plain question with the count. With it he sees a plan with a
// remark for each report, and the damage before he decides.
void TransferImport::askToRead(const TransferFile &file) const
{
    const QString question =
        QString("Wybrany plik zawiera %1 %2. Kontynuować?").arg(file.announced).arg(PluralRaport(file.announced));
    if (!agree) {
        if (!userAgrees(question))
            throw AbortError();
        return;
    }
    QList<PlannedReport> plan;
    for (const TransferReport &report : file.reports) {
        // This is only a preview, so a missing desk or account is reported here and not made. The
        // first remark that fits wins: a report of another period isn't looked up by its number.
        const Owner owner = knownOwner(report.row);
        const QString remark = isOfOtherPeriod(report.row) ? "z innego lub zamkniętego okresu"
            : owner.id == 0                                ? (owner.ofBank ? "nowy rachunek" : "nowa kasa")
            : isTaken(report.row, owner)                   ? "już istnieje"
                                                           : "";
        plan << PlannedReport{report.row, int(report.items.size()), remark};
    }
    if (!agree(plan, question + (file.damage.isEmpty() ? QString() : "\r\r" + file.damage)))
        throw AbortError();
}

/// A report comes in whole, and the next time it would stop the file that has it. So nothing is read while somebody
/// types a document that one of them pays.
void TransferImport::refuseTypedNow(const TransferFile &file) const
{
    // Keyed by entry, so a document paid in several places is named once. Reports of another
    // period don't count, as they won't be read.
    QMap<int, QString> paid; ///< numbers of entries
    for (const TransferReport &report : file.reports)
        for (const TransferItem &item : report.items)
            for (const TransferPayment &payment : item.payments)
                if (const ImportedInvoice invoice = invoiceOf(payment.settled); !isOfOtherPeriod(report.row))
                    paid.insert(invoice.id, invoice.number);
    // Payments without an entry in the ledger share key 0, and nobody can be typing that.
    paid.remove(0);
    const QHash<int, QString> typists = typistsOf(database(), database().firmFolder(), "KSIEGA", paid.keys());
    QStringList typed;
    for (const auto &[entry, number] : paid.asKeyValueRange())
        if (typists.contains(entry))
            typed << number + ": " + typists[entry];
    if (!typed.isEmpty())
        throw Error("Raporty zawierają zapłaty dokumentów, które są właśnie wpisywane lub poprawiane:\r\n"
                    + firstLines(typed) + "\r\n\r\nGdy zostaną zapisane, odczytaj ten plik jeszcze raz.");
}

bool TransferImport::isOfOtherPeriod(const Row &report) const
{
    // The closed period is tested by the first day alone: with a close date of 31 March, a report
    // from 31 March to 2 April is refused.
    const QDate from = report["Od"].asDate(), to = report["Do"].asDate(), closed = GeneralCloseDate();
    if (closed.isValid() && from <= closed)
        return true;
    // Only a report wholly outside the working period is of another one. For March, a report from
    // 28 February to 2 March still passes.
    return WorkingPeriodKind() != Everything && (to < WorkingPeriodBegin() || from > WorkingPeriodEnd());
}

// --- Cash desks and bank accounts

static bool isOfBank(const Row &report)
{
    // A blank or unknown kind counts as a bank account.
    return report["Rodzaj"].isNull() || report["Rodzaj"].asInteger() == 1;
}

// Looks the desk or account up and neither asks nor writes. If there is none, `id` stays 0 but
// `ofBank` is set, which callers need for their messages.
TransferImport::Owner TransferImport::knownOwner(const Row &report)
{
    const bool ofBank = isOfBank(report);
    QzTable owners(ofBank ? "BANKACC" : "DOCTYPE");
    owners.SetSilentFlags(true);
    owners.open();
    // Cut to the width of the column, as a longer name could not be stored whole and would not be
    // found again.
    const QString name = report[ofBank ? "Rachunek" : "Kasa"].asString().left(owners["Nazwa"].size());
    if (!(ofBank ? owners.locateKnown("@IFirma;Nazwa", {session().firm().number, name})
                 : owners.locateKnown("Rodzaj;Nazwa", {7, name})))
        return {.ofBank = ofBank};
    // Filled by position, so the order must follow the fields of Owner. A bank account has no
    // patterns for receipts and payouts.
    return {owners["@I"].asInteger(),
            ofBank,
            owners["DivideIntoUsers"].asBoolean(),
            owners["Uklad"].asString(),
            ofBank ? QString() : owners["UkladKP"].asString(),
            ofBank ? QString() : owners["UkladKW"].asString(),
            owners["@IWaluta"].asInteger()};
}

// Like knownOwner, but offers to make a missing one. The division into users has to agree on both
// sides, since it decides whose numbers are compared and what "@F7" of the report holds.
TransferImport::Owner TransferImport::findOwner(const Row &report)
{
    const Owner owner = knownOwner(report);
    const QString name = report[owner.ofBank ? "Rachunek" : "Kasa"].asString();
    if (owner.id == 0)
        return makeOwner(report, name);
    if (owner.divided != report["DivideIntoUsers"].asBoolean())
        throw Error((owner.ofBank ? "Rachunek " : "Raport ") + name + " ma "
                    + (owner.divided ? "włączony" : "wyłączony")
                    + " podział na użytkowników, a w importowanych danych jest on "
                    + (owner.divided ? "wyłączony" : "włączony"));
    return owner;
}

TransferImport::Owner TransferImport::makeOwner(const Row &report, const QString &name)
{
    const bool ofBank = isOfBank(report);
    const QString missing =
        (ofBank ? "Nie znaleziono rachunku bankowego: " : "Nie znaleziono definicji raportu kasowego: ") + name;
    // A refusal stops the import with an error, as the report would have nothing to belong to.
    if (!userAgrees(missing + (ofBank ? ". Utworzyć taki rachunek?" : ". Utworzyć taką definicję?")))
        throw Error(missing);
    QzTable owners(ofBank ? "BANKACC" : "DOCTYPE");
    owners.SetSilentFlags(true);
    owners.open();
    // Has to be asked before append(), because the search moves the table to another row. The
    // first account of the firm becomes the default one.
    const bool isFirst = ofBank && !owners.locateKnown("@IFirma", {session().firm().number});
    owners.append();
    const auto copy = [&](std::initializer_list<const char *> columns) {
        for (const char *column : columns)
            owners[column].setValue(report[column].value());
    };
    owners["Nazwa"] = name;
    owners["@F7"] = ReadFromTransfer;
    owners["@IWaluta"] = currencyOfCode(report["Waluta"].asString());
    copy({"Uklad", "Pierwszy", "Wroku", "Wmiesiacu", "DivideIntoUsers"});
    if (ofBank) {
        owners["@IFirma"] = session().firm().number;
        copy({"Konto", "Prefix", "Swift"});
        owners["@IBank"].setValue(bankOfAccount(report["Konto"].asString()));
        owners["Aktywny"] = true;
        owners["Domyślny"] = isFirst;
        for (const char *code : {"@Wydruk", "@System", "@SystemImp"})
            owners[code] = "0";
        owners["@CommonPrintOps"] = true;
        owners["@ZbiorczeWyplaty"] = false;
        owners["PozwolNaLuki"] = false;
    } else {
        owners["Rodzaj"] = 7;
        owners["NazwaLong"].setValue(report["Konto"].value());
        copy({"Waluta", "UkladKP", "PierwszyKP", "WrokuKP", "WmiesiacuKP", "UkladKW", "PierwszyKW", "WrokuKW",
              "WmiesiacuKW"});
        // A form of payment that isn't known here is left unset; it is not added.
        if (const int form = findText("FORMA", "Forma", report["Forma"].asString()); form > 0)
            owners["@IForma"] = form;
    }
    try {
        PostWithFieldCheck(owners);
    } catch (const Error &error) {
        // Drops the row that could not be posted before the error goes on with the name in front.
        owners.cancel();
        throw Error(
            (ofBank ? "Nie można utworzyć rachunku bankowego " : "Nie można utworzyć definicji raportu kasowego ")
            + name + '\r' + error.message);
    }
    // Read back from the table, so the caller gets the values as they were stored.
    return knownOwner(report);
}

// --- Numbers

/// Whether there is a report of that number.
bool TransferImport::isTaken(const Row &report, const Owner &owner)
{
    // Numbers are unique for a desk or account within one series. Where it is divided, each user
    // has his own series, and only then is ?4 in the query and bound.
    const QString ofUser = owner.divided ? R"( AND "DivideIntoUsers"=1 AND "@F7"=?4)" : "";
    QVariantList values{report["Od"].value().toDateTime().toString(Qt::ISODate), owner.id, report["@Nr"].asInteger()};
    // The same sum as storeReport writes into "@F7": user 7 is looked for as 507.
    if (owner.divided)
        values << report["F7Faktury"].asInteger() + 500;
    return !database()
                .value(QString(R"(SELECT "@I" FROM firm."KASA" WHERE "%1"=?2 AND "@Nr"=?3 AND )")
                               .arg(owner.ofBank ? "@IBankAcc" : "@IKasa")
                           + sameSeries("\"Od\"", owner.pattern) + ofUser + " LIMIT 1",
                       values)
                .isNull();
}

/// Whether a receipt or payout of that number was there before.
bool TransferImport::isTaken(const Row &report, const Row &item, const Owner &owner)
{
    // The desk is known only to the report, hence the join. Receipts (0) and payouts (1) have
    // patterns of their own, so one may count by month and the other by year. The caller asks only
    // for these two kinds, and only at cash desks.
    const int kind = item["Rodzaj"].asInteger();
    const QString ofUser = owner.divided ? R"( AND k."DivideIntoUsers"=1 AND k."@F7"=?5)" : "";
    QVariantList values{item["Data"].value().toDateTime().toString(Qt::ISODate), owner.id, kind,
                        item["@Nr"].asInteger()};
    if (owner.divided)
        values << report["F7Faktury"].asInteger() + 500;
    return !database()
                .value(R"(SELECT k."@I" FROM firm."KP" k JOIN firm."KASA" r ON r."@I"=k."@IKB"
                          WHERE r."@IKasa"=?2 AND k."Rodzaj"=?3 AND k."@Nr"=?4 AND )"
                           + sameSeries("k.\"Data\"", kind == 0 ? owner.receipts : owner.payouts) + ofUser + " LIMIT 1",
                       values)
                .isNull();
}

// --- A report

/// The user may go on without the documents of some payments.
void TransferImport::askAboutMissing(const TransferReport &report) const
{
    const QString number = documentNumber(report.row["@Uklad"].asString(), report.row["@Nr"].asInteger());
    for (const TransferItem &item : report.items)
        for (const TransferPayment &payment : item.payments) {
            const int invoice = payment.settled["@IFakt"].asInteger(), receipt = payment.settled["@IPz"].asInteger();
            // A payment that names neither an invoice nor a receipt has no document to miss.
            if ((invoice == 0 && receipt == 0) || m_ledger.entryOf(invoice, receipt).id > 0)
                continue;
            const QString text =
                QString(
                    "Nie znaleziono wpisu w księdze, którego dotyczy importowana płatność (@IFakt=%1, @IPz=%2). Przed "
                    "importem kasy/banku należy zaimportować faktury/PZ.\r\rKontynuować import?\r\rWybierz TAK, jeśli "
                    "wszystkie faktury/PZ zostały już wcześniej zaimportowane, a komunikat dotyczy zapłat za "
                    "faktury/pz wystawione przed rozpoczęciem pracy w programie Lidvar. W takim przypadku należy "
                    "kontynuować import, a po jego zakończeniu skojarzyć ręcznie odpowiednie płatności w "
                    "rozrachunkach\r\rWybierz NIE, jeśli nie zaimportowano wcześniej wszystkich faktur/pz. W takim "
                    "przypadku utworzony raport nr %3 będzie niekompletny. Należy go usunąć, zaimportować w oknie "
                    "\"Księga\" odpowiednie faktury/PZ, po czym ponownie wykonać import kasy.")
                    .arg(invoice)
                    .arg(receipt)
                    .arg(number);
            // A "no" ends the whole run before any row of this report is written.
            if (!userAgrees(CondMessage::PaidDocumentMissing, text))
                throw AbortError();
        }
}

void TransferImport::importReport(const TransferReport &report)
{
    // A desk or account made here comes before the transaction, so it stays even if the report is
    // refused afterwards.
    const Owner owner = findOwner(report.row);
    const auto refuseTaken = [&] {
        if (isTaken(report.row, owner))
            throw Error(QString("Raport %1 o nr %2 już istnieje.")
                            .arg(owner.ofBank ? "bankowy" : "kasowy", report.row["@Nr"].asString()));
    };
    // Checked first so that nobody answers questions about a report that can't come in.
    refuseTaken();
    askAboutMissing(report);
    // Gathered over all items, so that the question about VAT covers the report as a whole.
    std::vector<ComingPayment> paid;
    for (const TransferItem &item : report.items)
        for (const TransferPayment &payment : item.payments)
            std::ranges::copy(
                comingPayments(paymentsOf(payment.settled, currencyOf(item.row, owner)), item.row["Data"].asDate()),
                std::back_inserter(paid));
    askAboutPaidVat(paid);
    // Has one entry for each item in the same order, because storeItems finds them by index.
    std::vector<Known> known; // several firms share these: they are written by themselves
    for (const TransferItem &item : report.items)
        known.push_back({contractorOfItem(item.row), currencyOf(item.row, owner)});

    // From here to the commit the report, its items, the open parts, the links and the closing
    // belong together.
    Transaction together(database(), database().firmFolder());
    refuseTaken(); // a colleague may have read the same file meanwhile
    const int id = storeReport(report.row, owner);
    storeItems(report, id, owner, known);
    linkCompensations(report);
    if (report.row["Closed"].asInteger() == 1) // only now: a closed one takes no items
        updateRow("KASA", id, {{"Closed", 1}});
    together.commit();
    if (highlight)
        highlightRows("KASA", {id});
}

/// What was set off there is set off here. The partner may stand in a report that was read before.
void TransferImport::linkCompensations(const TransferReport &report)
{
    // Only a payment with both keys, its own and its partner's, was set off there. The keys of
    // earlier reports are kept in m_payments, so a pair split between two reports can meet. This
    // must follow storeItems, which writes the keys to the payments.
    const auto note = [this](const Row &payment) {
        if (const int key = payment["@ImportI"].asInteger(); key > 0 && payment["@ImportIKomp"].asInteger() > 0)
            m_payments << key;
    };
    for (const TransferItem &item : report.items)
        for (const TransferPayment &payment : item.payments) {
            note(payment.settled);
            std::ranges::for_each(payment.open, note);
        }
    if (!m_payments.isEmpty()) // none would mean all that were ever read
        dataModule<TdtmPlatnosc>().LinkImportedCompensations(m_payments);
}

// Stores the head of the report and returns its key. The turnovers and balances of the file are
// not copied, and "Closed" is left to importReport.
int TransferImport::storeReport(const Row &report, const Owner &owner)
{
    QzTable reports("KASA");
    reports.SetSilentFlags(true);
    reports.open();
    reports.append();
    const int user = report["F7Faktury"].asInteger();
    // isTaken looks for this same value in divided reports, so both have to change together.
    reports["@F7"] = owner.divided ? user + 500 : ReadFromTransfer;
    reports["@F7DataCzas"] = Clock::now();
    reports["Rodzaj"] = int(owner.ofBank);
    // One of the two keys is set and the other is 0, which tells desks from accounts.
    reports["@IKasa"] = owner.ofBank ? 0 : owner.id;
    reports["@IBankAcc"] = owner.ofBank ? owner.id : 0;
    reports["@IWaluta"] = owner.currency;
    for (const char *column : {"@Nr", "@Uklad", "@AutoUklad", "Od", "Do", "Sporzadzil", "Sprawdzil", "Uwagi", "Notatki",
                               "DivideIntoUsers", "UserSymbol"})
        reports[column].setValue(report[column].value());
    reports["F7Faktury"] = owner.divided ? user : 0;
    reports.post();
    return reports["@I"].asInteger();
}

// --- Its items

/// The keys of a payment, and of the one that it was set off against, in the invoicing program.
static ColumnValues keysThere(const Row &payment)
{
    // Keys of 0 are left out, so a payment without them doesn't get these columns written.
    ColumnValues keys;
    for (const char *column : {"@ImportI", "@ImportIKomp"})
        if (const int key = payment[column].asInteger(); key > 0)
            keys.emplaceBack(column, key);
    return keys;
}

/// An instalment that no cash item of that program pays: it is open, or was paid or set off beside its reports.
static Payment instalmentFrom(const Row &row, Payment like)
{
    // `like` is a copy of an open instalment here: side, currency and rate come from it, and the
    // file gives the amounts, the due date and the form. An id of 0 marks a new row.
    like.id = 0;
    like.toPay.foreign = row["ToPayWaluta"].asCurrency();
    // Worked out from the foreign sum at the rate stored here; the PLN amount of the file isn't
    // used.
    like.toPay.pln = like.rate.toPln(like.toPay.foreign);
    if (!row["Termin"].isNull())
        like.due = row["Termin"].asDate();
    // A compensation has its own form, whatever the file names. An unknown form leaves the one of
    // `like`.
    if (const int form = row["Kompensata"].asBoolean() ? dataModule<TdtmPlatnosc>().CompensationFormId()
                                                       : findText("FORMA", "Forma", row["Forma"].asString());
        form > 0)
        like.paid.form = form;
    if (const Currency paid = row["PaidWaluta"].asCurrency(); !paid.isZero()) {
        const Currency rate = row["Kurs"].asCurrency();
        // Without a rate in the file the one stored here holds; the unit is that of the stored
        // rate in both cases. At 4.30 for 1 unit, 100 paid gives 430 PLN.
        like.paid.rate = {rate.isZero() ? like.rate.rate : rate, like.rate.unit};
        like.paid.amount = {like.paid.rate.toPln(paid), paid};
        like.paid.date = row["Data"].asDate();
        like.paid.number = row["KP"].asString();
        // Comes last, as it is worked out from the amounts and rates set above.
        like.exchangeDifference = exchangeDifferenceOf(like);
    }
    return like;
}

/// What is open of a document becomes what the invoicing program has there, when both agree on the sum: its due dates,
/// and what was paid or set off without a cash item. `rest` has one side and currency.
static void takeRest(int document, int side, int currency, const std::vector<Row> &rest)
{
    // Changes nothing unless the sums match exactly, so a document that was altered on one side
    // keeps its instalments.
    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
    const Payments stored = payments.paymentsOf({.id = document});
    const auto isLeft = [&](const Payment &row) {
        // The home currency counts as 0, as in the key that the caller groups by.
        return row.isOpen() && row.side == side && (isForeignCurrency(row.currency) ? row.currency : 0) == currency;
    };
    // The first open instalment lends its values to all the parts.
    const auto pattern = std::ranges::find_if(stored, isLeft);
    if (pattern == stored.end())
        return;
    Currency here;
    for (const Payment &row : stored)
        if (isLeft(row))
            here += row.toPay.foreign;
    // What was paid there may have been known before.
    std::vector<Row> unpaid;
    std::ranges::copy_if(rest, std::back_inserter(unpaid),
                         [](const Row &r) { return r["PaidWaluta"].asCurrency().isZero(); });
    const auto asksFor = [](const std::vector<Row> &rows) {
        Currency sum;
        for (const Row &row : rows)
            sum += row["ToPayWaluta"].asCurrency();
        return sum;
    };
    // Say the file has 60 paid and 40 unpaid. If 100 is open here, both are taken; if 40 is open,
    // the 60 is known already and only the 40 is taken; with any other sum nothing is.
    const std::vector<Row> &taken = asksFor(rest) == here ? rest : unpaid;
    if (taken.empty() || asksFor(taken) != here)
        return;

    Payments parts;
    for (const Row &row : taken)
        parts.push_back(instalmentFrom(row, *pattern));
    // The first part takes over the existing row, so what refers to its id still holds. The rest
    // are added.
    parts.front().id = pattern->id;
    payments.ChangePayments(payments.documentOf(int(pattern->id)), [&](Payments rows) -> Settlement {
        // Only the open rows of this side and currency are replaced; paid ones and those of other
        // currencies stay as they are.
        std::erase_if(rows, isLeft);
        rows.insert(rows.end(), parts.begin(), parts.end());
        return {rows, {}};
    });
    QList<qint64> ids{pattern->id}; // the others are new, in their order
    // A row whose id wasn't there before the change is new. The loop below pairs ids with `taken`
    // by place, so it relies on the new rows coming back in the order they were given.
    for (const Payment &row : payments.paymentsOf({.id = document}))
        if (std::ranges::find(stored, row.id, &Payment::id) == stored.end())
            ids << row.id;
    for (size_t i = 0; i < taken.size(); ++i)
        if (const ColumnValues keys = keysThere(taken[i]); !keys.isEmpty())
            updateRow("PLATNOSC", int(ids[qsizetype(i)]), keys);
}

// Splits the open rows by side and currency, since sums can be compared only within one of each.
static void takeRest(int document, const std::vector<Row> &rest)
{
    // Rows without a currency code count in the currency of the entry.
    const int ofEntry = database().value(R"(SELECT "@IWaluta" FROM firm."KSIEGA" WHERE "@I"=?1)", {document}).toInt();
    std::map<std::pair<int, int>, std::vector<Row>> parts;
    for (const Row &row : rest) {
        const QString code = row["WalutaToPay"].asString();
        const int currency = code.isEmpty() ? ofEntry : dataModule<TdtmWaluty>().FindByCode(code);
        parts[{row["Rodzaj"].asInteger(), isForeignCurrency(currency) ? currency : 0}].push_back(row);
    }
    for (const auto &[key, rows] : parts)
        takeRest(document, key.first, key.second, rows);
}

ImportedInvoice TransferImport::invoiceOf(const Row &payment) const
{
    return m_ledger.entryOf(payment["@IFakt"].asInteger(), payment["@IPz"].asInteger());
}

// The currency named by the item goes before that of the desk or account. A negative number
// becomes 0.
int TransferImport::currencyOf(const Row &item, const Owner &owner)
{
    const QString code = item["WalutaR"].asString();
    return std::max(code.isEmpty() ? owner.currency : currencyOfCode(code), 0);
}

// One settled line may become several payments when its document has several instalments to pay.
std::vector<CashPayment> TransferImport::paymentsOf(const Row &settled, int currency) const
{
    const int side = settled["Rodzaj"].asInteger(), entry = entryOf(settled);
    const Currency foreign = settled["PaidWaluta"].asCurrency();
    // The amount in foreign currency goes first; only when it is zero is "Paid" used.
    const Currency amount = foreign.isZero() ? settled["Paid"].asCurrency() : foreign;
    const QString text = settled["Nr_faktury"].asString();
    // No entry in the ledger: the money is still recorded, with the document's number as text, and
    // can be matched by hand later.
    if (entry == 0)
        return {{.amount = amount, .side = side, .text = text}};
    return paymentsOfInvoice(entry, side, amount,
                             {isForeignCurrency(currency) ? currency : 0, settled["Termin"].asDate(), text,
                              settled["@ImportI"].asInteger()});
}

// Builds the values of one item and stores nothing itself. Contractor and currency come from
// `known`, settled before the transaction.
CashItemValues TransferImport::itemOf(const TransferItem &source, int report, const Known &known) const
{
    const Row &row = source.row;
    CashItemValues item{.report = report,
                        .kind = CashItemKind(row["Rodzaj"].isNull() ? 2 : row["Rodzaj"].asInteger()),
                        .date = row["Data"].value().toDateTime(),
                        .contractor = known.contractor.id,
                        .description = descriptionOf(row["Opis1"].asString()),
                        .text = row["Opis2"].asString(),
                        .number = row["@NrInny"].asString(),
                        .isNumbered = true,
                        .settlementCurrency = known.currency,
                        .rate = row["Kurs"].asCurrency()};
    for (const char *column : {"@Nr", "@Uklad", "@AutoUklad", "Osoba", "Uwagi", "Notatki", "@Prg", "RodzajKonta"})
        item.more << std::pair{QString(column), row[column].value()};
    if (known.contractor.address > 0)
        item.more << std::pair{QString("@IKontrAdr"), QVariant(known.contractor.address)};

    for (const TransferPayment &payment : source.payments) {
        const Row &settled = payment.settled;
        // Marks where the payments of this line begin. What the file says of the line goes to the
        // first of them only, so a key from the invoicing program isn't given to several payments.
        const size_t first = item.payments.size();
        std::ranges::copy(paymentsOf(settled, item.settlementCurrency), std::back_inserter(item.payments));
        // Nothing was added, so there is no payment to hold the values below.
        if (item.payments.size() == first)
            continue;
        item.payments[first].more = keysThere(settled);
        // Only a payment tied to an existing instalment has a due date to move.
        if (item.payments[first].payment != 0 && !settled["Termin"].isNull()) // it may have been put off there
            item.payments[first].more << std::pair{QString("Termin"), QVariant(settled["Termin"].asDate())};
        if (settled["Kompensata"].asBoolean())
            item.payments[first].more << std::pair{QString("Kompensata"), QVariant(true)}
                                      << std::pair{QString("@IForma"),
                                                   QVariant(dataModule<TdtmPlatnosc>().CompensationFormId())};
    }
    return item;
}

void TransferImport::storeItems(const TransferReport &report, int id, const Owner &owner,
                                const std::vector<Known> &known) const
{
    // Items carry the user's number plus 500 even in a report that isn't divided, unlike the
    // report itself.
    const QVariant user = report.row["F7Faktury"].asInteger() + 500;
    ItemsInTurn items;
    QSet<std::pair<int, int>> numbers; // of those that aren't stored yet
    for (size_t i = 0; i < report.items.size(); ++i) {
        const TransferItem &source = report.items[i];
        const int kind = source.row["Rodzaj"].isNull() ? 2 : source.row["Rodzaj"].asInteger();
        // Only KP and KW of a cash desk are checked for their numbers. One that exists is skipped
        // with a warning, and the rest of the report still comes in.
        if (!owner.ofBank && kind != 2) {
            const std::pair number(kind, source.row["@Nr"].asInteger());
            // Both tests are needed: the query sees only stored items, the set those of this
            // report that may still be waiting.
            if (numbers.contains(number) || isTaken(report.row, source.row, owner)) {
                WarningMsg(QString("%1 o nr %2 już istnieje.").arg(kind == 0 ? "KP" : "KW").arg(number.second));
                continue;
            }
            numbers << number;
        }
        QSet<int> documents;
        for (const TransferPayment &payment : source.payments)
            documents << entryOf(payment.settled);
        documents.remove(0);
        // The entries that the item pays go along with it. The function borrows variables of this
        // loop, so it has to run inside add(), before the next pass.
        items.add(documents, [&] {
            CashItemValues item = itemOf(source, id, known[i]);
            item.more << std::pair{QString("@F7"), user} << std::pair{QString("@F7DataCzas"), QVariant(Clock::now())};
            return item;
        });
    }
    // All items must be stored before the open parts are compared: a document may be paid by
    // several items, and what is open here matches the file only after the last of them.
    items.finish();
    for (const TransferItem &item : report.items)
        for (const TransferPayment &payment : item.payments)
            if (const int entry = entryOf(payment.settled); entry > 0)
                takeRest(entry, payment.open);
}
