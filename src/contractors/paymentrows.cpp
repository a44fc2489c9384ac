// Payments as rows of PLATNOSC, and back.

#include "contractors/dtmplatnosc.h"
#include "contractors/summary.h"
#include "data/codes.h"
#include "data/dm.h"

namespace {

Currency money(const QVariant &value) ///< of a file or a field
{
    return value.canConvert<Currency>() ? value.value<Currency>() : Currency::fromDouble(value.toDouble());
}
QVariant money(Currency amount)
{
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}
QVariant key(qint64 id)
{
    return id == 0 ? QVariant() : id;
}
QVariant text(const QString &value)
{
    return value.isEmpty() ? QVariant() : value;
}
QDate date(const QVariant &value)
{
    return value.toDate();
}

struct Column {
    const char *name;
    QVariant (*read)(const Payment &);
    void (*write)(Payment &, const QVariant &);
};

const Column columns[]{
    {"Rodzaj", [](const Payment &p) -> QVariant { return p.side; },
     [](Payment &p, const QVariant &v) { p.side = v.toInt(); }},
    {"@IWalutaToPay", [](const Payment &p) { return key(p.currency); },
     [](Payment &p, const QVariant &v) { p.currency = v.toInt(); }},
    {"ToPay", [](const Payment &p) { return money(p.toPay.pln); },
     [](Payment &p, const QVariant &v) { p.toPay.pln = money(v); }},
    {"ToPayWaluta", [](const Payment &p) { return money(p.toPay.foreign); },
     [](Payment &p, const QVariant &v) { p.toPay.foreign = money(v); }},
    {"ToPayKurs", [](const Payment &p) { return money(p.rate.rate); },
     [](Payment &p, const QVariant &v) { p.rate.rate = money(v); }},
    {"Termin", [](const Payment &p) -> QVariant { return p.due; },
     [](Payment &p, const QVariant &v) { p.due = date(v); }},
    {"Paid", [](const Payment &p) { return money(p.paid.amount.pln); },
     [](Payment &p, const QVariant &v) { p.paid.amount.pln = money(v); }},
    {"PaidWaluta", [](const Payment &p) { return money(p.paid.amount.foreign); },
     [](Payment &p, const QVariant &v) { p.paid.amount.foreign = money(v); }},
    {"Kurs", [](const Payment &p) { return money(p.paid.rate.rate); },
     [](Payment &p, const QVariant &v) { p.paid.rate.rate = money(v); }},
    {"Data", [](const Payment &p) -> QVariant { return p.paid.date; },
     [](Payment &p, const QVariant &v) { p.paid.date = date(v); }},
    {"@IForma", [](const Payment &p) { return key(p.paid.form); },
     [](Payment &p, const QVariant &v) { p.paid.form = v.toInt(); }},
    {"KP", [](const Payment &p) { return text(p.paid.number); },
     [](Payment &p, const QVariant &v) { p.paid.number = v.toString(); }},
    {"@Paid", [](const Payment &p) { return money(p.before.amount.pln); },
     [](Payment &p, const QVariant &v) { p.before.amount.pln = money(v); }},
    {"@PaidWaluta", [](const Payment &p) { return money(p.before.amount.foreign); },
     [](Payment &p, const QVariant &v) { p.before.amount.foreign = money(v); }},
    {"@Kurs", [](const Payment &p) { return money(p.before.rate.rate); },
     [](Payment &p, const QVariant &v) { p.before.rate.rate = money(v); }},
    {"@Data", [](const Payment &p) -> QVariant { return p.before.date; },
     [](Payment &p, const QVariant &v) { p.before.date = date(v); }},
    {"@@IForma", [](const Payment &p) { return key(p.before.form); },
     [](Payment &p, const QVariant &v) { p.before.form = v.toInt(); }},
    {"@KP", [](const Payment &p) { return text(p.before.number); },
     [](Payment &p, const QVariant &v) { p.before.number = v.toString(); }},
    {"@IKP", [](const Payment &p) { return key(p.cashItem); },
     [](Payment &p, const QVariant &v) { p.cashItem = v.toLongLong(); }},
    {"@IKomp", [](const Payment &p) { return key(p.compensation); },
     [](Payment &p, const QVariant &v) { p.compensation = v.toLongLong(); }},
    {"RoznicaKurs", [](const Payment &p) { return money(p.exchangeDifference); },
     [](Payment &p, const QVariant &v) { p.exchangeDifference = money(v); }},
};

using ColumnValues = QList<std::pair<QString, QVariant>>;

void writeColumns(const QString &table, qint64 id, const ColumnValues &row)
{
    QStringList changes;
    QVariantList values{id};
    for (const auto &[column, value] : row) {
        values << value;
        changes << quotedName(column) + "=?" + QString::number(values.size());
    }
    if (!changes.isEmpty())
        database().exec("UPDATE firm." + quotedName(table) + " SET " + changes.join(',') + R"( WHERE "@I"=?1)", values);
}

/// A row as it stands in the file; null columns of an empty payment don't differ from its zeros.
void updateRow(const Payment &before, const Payment &now)
{
    ColumnValues changes;
    for (const Column &column : columns)
        if (const QVariant value = column.read(now); value != column.read(before))
            changes.emplaceBack(column.name, value);
    writeColumns("PLATNOSC", now.id, changes);
}

void insertRow(const PayingDocument &document, const Payment &payment)
{
    const QVariant owner = key(document.id);
    QStringList names{quotedName("@I"), quotedName(document.column), quotedName("@IKontrah"), quotedName("Nr_faktury"),
                      quotedName("DataW")};
    QVariantList values{database().nextKey(database().firmFolder(), "PLATNOSC"), owner, key(document.contractor),
                        document.number, document.issued};
    for (const Column &column : columns) {
        names << quotedName(column.name);
        values << column.read(payment);
    }
    QStringList places;
    for (int place = 1; place <= values.size(); ++place)
        places << "?" + QString::number(place);
    database().exec(R"(INSERT INTO firm."PLATNOSC" ()" + names.join(',') + ") VALUES (" + places.join(',') + ")",
                    values);
}

} // namespace

Payments TdtmPlatnosc::PaymentsOf(const PayingDocument &document) const
{
    QStringList names{quotedName("@I")};
    for (const Column &column : columns)
        names << quotedName(column.name);
    Payments payments;
    for (const QVariantList &row : database().select("SELECT " + names.join(',') + R"( FROM firm."PLATNOSC" WHERE )"
                                                         + quotedName(document.column) + R"(=?1 ORDER BY "@I")",
                                                     {document.id})) {
        Payment payment{.id = row[0].toLongLong()};
        for (size_t at = 0; at < std::size(columns); ++at)
            columns[at].write(payment, row[qsizetype(at) + 1]);
        if (payment.currency == document.currency)
            payment.rate.unit = payment.paid.rate.unit = payment.before.rate.unit = document.rate.unit;
        payments.push_back(payment);
    }
    return payments;
}

void TdtmPlatnosc::ChangePayments(const PayingDocument &document, const PaymentChange &change)
{
    writePayments(document, change);
    Transaction::afterCommit(database(), [this] {
        if (tblPlatnosc.active() && !tblPlatnosc.isEditing())
            tblPlatnosc.refresh();
    });
}

void TdtmPlatnosc::writePayments(const PayingDocument &document, const PaymentChange &change)
{
    Transaction together(database(), database().firmFolder());
    const Payments before = PaymentsOf(document);
    const Settlement now = change(before);
    for (const Payment &payment : before) {
        const auto same = std::ranges::find(now.payments, payment.id, &Payment::id);
        if (same == now.payments.end())
            database().exec(R"(DELETE FROM firm."PLATNOSC" WHERE "@I"=?1)", {payment.id});
        else
            updateRow(payment, *same);
    }
    for (const Payment &payment : now.payments)
        if (payment.id == 0)
            insertRow(document, payment);
    if (now.advance)
        insertRow({.contractor = document.contractor, .number = document.number, .issued = document.issued},
                  *now.advance);
    if (document.column == "@IDoc" && document.id != 0)
        WritePaymentSummary(document.id);
    together.commit();
}

void TdtmPlatnosc::AlignInstalments(const PayingDocument &document, const DualAmount &toPay)
{
    const Payment added{
        .currency = document.currency, .rate = document.rate, .due = document.due, .paid = {.form = document.form}};
    ChangePayments(document, [&](const Payments &rows) -> Settlement {
        return {::AlignInstalments(rows, toPay, added), {}};
    });
}

void TdtmPlatnosc::SetAllDueDates(const PayingDocument &document, QDate due)
{
    ChangePayments(document, [due](Payments rows) -> Settlement {
        for (Payment &payment : rows)
            payment.due = due;
        return {rows, {}};
    });
}

// --- What a ledger entry shows of its payments

namespace {

const QStringList totalColumns{"@PB", "@RB", "@PBWal", "@RBWal", "Data wystawienia", "Rodzaj", "@IWaluta", "IsVat"};

/// What the entry asks for by its totals. The VAT of a sale or purchase in a foreign currency is asked for in zł.
PaidDocument paidEntry(const QVariantList &totals, int zloty)
{
    const auto difference = [&](int received, int paid) {
        return (money(totals[received]) - money(totals[paid])).rounded();
    };
    const auto kind = EntryKind(totals[5].toInt());
    const bool inZloty = totals[6].isNull() || totals[6].toInt() == zloty;
    const bool vatInZloty = (kind == EntryKind::Sale || kind == EntryKind::Purchase) && !inZloty && totals[7].toBool();
    return {.amount = {difference(0, 1), difference(2, 3)},
            .issued = date(totals[4]),
            .vatCurrency = vatInZloty ? zloty : 0};
}

ColumnValues summaryColumns(const PaymentSummary &summary)
{
    using enum PaymentSummary::CashMark;
    return {{"Do zaplaty", money(summary.doZaplaty.pln)},
            {"DoZaplatyWaluta", money(summary.doZaplaty.foreign)},
            {"RoznicaKurs", money(summary.roznicaKurs)},
            {"Odsetki", money(summary.odsetki)},
            {"DniZwloki", key(summary.dniZwloki)},
            {"KasaBank",
             summary.kasaBank == Fully        ? "X"
                 : summary.kasaBank == Partly ? "x"
                                              : QVariant()},
            {"Terminowy", int(summary.terminowy)}};
}

} // namespace

QzTable *TdtmPlatnosc::entryBeingTyped(int entry) const
{
    auto *entries = dynamic_cast<QzTable *>(tblPlatnosc.master());
    const bool typed = entries && entries->tableName() == "KSIEGA" && entries->isEditing();
    return typed && (*entries)["@I"].asInteger() == entry ? entries : nullptr;
}

void TdtmPlatnosc::WritePaymentSummary(int entry)
{
    QVariantList totals;
    if (const QzTable *typed = entryBeingTyped(entry)) {
        for (const QString &column : totalColumns)
            totals << (*typed)[column].value();
    } else {
        const auto rows = database().select(
            "SELECT \"" + totalColumns.join("\",\"") + R"(" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
        if (rows.isEmpty())
            return;
        totals = rows[0];
    }
    const auto summary = summaryColumns(summarizePayments(paidEntry(totals, DM().ZlotyId()), PaymentsOf({.id = entry}),
                                                          InterestRulesOf(InterestKind::Statutory)));
    writeColumns("KSIEGA", entry, summary);
    Transaction::afterCommit(database(), [=, this] {
        if (QzTable *typed = entryBeingTyped(entry))
            for (const auto &[column, value] : summary)
                (*typed)[column].setValue(value);
    });
}
