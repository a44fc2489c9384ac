// Payments as rows of PLATNOSC, and back.

#include "contractors/dtmplatnosc.h"
#include "contractors/summary.h"
#include "data/codes.h"
#include "engine/statement.h"

namespace {

Currency money(const QVariant &value)
{
    return Currency::fromDouble(value.toDouble());
}
QVariant money(Currency amount)
{
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}
QVariant key(qint64 id)
{
    return id == 0 ? QVariant() : id;
}
QDate date(const QVariant &value)
{
    return QDate::fromString(value.toString(), Qt::ISODate);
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
    {"@IKP", [](const Payment &p) { return key(p.cashItem); },
     [](Payment &p, const QVariant &v) { p.cashItem = v.toLongLong(); }},
    {"@IKomp", [](const Payment &p) { return key(p.compensation); },
     [](Payment &p, const QVariant &v) { p.compensation = v.toLongLong(); }},
    {"RoznicaKurs", [](const Payment &p) { return money(p.exchangeDifference); },
     [](Payment &p, const QVariant &v) { p.exchangeDifference = money(v); }},
};

/// A row as it stands in the file; null columns of an empty payment don't differ from its zeros.
void updateRow(const Payment &before, const Payment &now)
{
    QStringList changes;
    QVariantList values{now.id};
    for (const Column &column : columns)
        if (const QVariant value = column.read(now); value != column.read(before)) {
            values << value;
            changes << quotedName(column.name) + "=?" + QString::number(values.size());
        }
    if (!changes.isEmpty())
        database().exec(R"(UPDATE firm."PLATNOSC" SET )" + changes.join(',') + R"( WHERE "@I"=?1)", values);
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
            payment.rate.unit = payment.paid.rate.unit = payment.before.rate.unit = document.unit;
        payments.push_back(payment);
    }
    return payments;
}

void TdtmPlatnosc::ChangePayments(const PayingDocument &document,
                                  const std::function<Settlement(const Payments &)> &change)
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
    Transaction::afterCommit(database(), [this] {
        if (tblPlatnosc.active() && !tblPlatnosc.isEditing())
            tblPlatnosc.refresh();
    });
    together.commit();
}

/// What the entry asks for by its own totals. The VAT of a sale or purchase in a foreign currency is asked for in zł.
static std::optional<PaidDocument> paidEntry(int entry, int zloty)
{
    const auto rows = database().select(R"(SELECT ifnull("@PB",0)-ifnull("@RB",0),ifnull("@PBWal",0)-ifnull("@RBWal",0),
                                                  "Data wystawienia","Rodzaj",ifnull("@IWaluta",?2),"IsVat"
                                           FROM firm."KSIEGA" WHERE "@I"=?1)",
                                        {entry, zloty});
    if (rows.isEmpty())
        return {};
    const QVariantList &row = rows[0];
    const auto kind = EntryKind(row[3].toInt());
    const bool vatInZloty =
        (kind == EntryKind::Sale || kind == EntryKind::Purchase) && row[4].toInt() != zloty && row[5].toBool();
    return PaidDocument{.amount = {money(row[0]).rounded(), money(row[1]).rounded()},
                        .issued = date(row[2]),
                        .vatCurrency = vatInZloty ? zloty : 0};
}

void TdtmPlatnosc::WritePaymentSummary(int entry)
{
    const int zloty = database().value(R"(SELECT min("@I") FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)").toInt();
    const auto document = paidEntry(entry, zloty);
    if (!document) // it is still being typed
        return;
    const PaymentSummary summary =
        summarizePayments(*document, PaymentsOf({.id = entry}), InterestRulesOf(InterestKind::Statutory));
    using enum PaymentSummary::CashMark;
    const QString mark = summary.kasaBank == Fully ? "X" : summary.kasaBank == Partly ? "x" : "";
    database().exec(R"(UPDATE firm."KSIEGA" SET "Do zaplaty"=?2,"DoZaplatyWaluta"=?3,"RoznicaKurs"=?4,"Odsetki"=?5,
                              "DniZwloki"=?6,"KasaBank"=?7,"Terminowy"=?8 WHERE "@I"=?1)",
                    {entry, money(summary.doZaplaty.pln), money(summary.doZaplaty.foreign), money(summary.roznicaKurs),
                     money(summary.odsetki), key(summary.dniZwloki), mark, int(summary.terminowy)});
}
