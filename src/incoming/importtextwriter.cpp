#include "base/codepages.h"
#include "base/text.h"
#include "entries/books.h"
#include "incoming/importtext.h"

using Document = ImportDocument;

namespace {

class TextWriter {
public:
    explicit TextWriter(const ImportTextStyle &style) : m_style(style) { }

    void write(const Document &d)
    {
        line("A", {QString(57, u'*')});
        writeHead(d);
        writeContractor(d);
        line("O", {d.event});
        if (!d.eventSecondLine.isEmpty())
            line("", {d.eventSecondLine});
        for (const Document::Row &row : d.rows)
            writeRow(row);
        for (const Document::Payment &payment : d.payments)
            writePayment(payment);
        line("Y", {QString(57, u'-')});
    }

    QByteArray text;

private:
    /// A value can't end its line or its field.
    void line(const char *tag, const QStringList &values)
    {
        text += tag;
        for (const QString &value : values)
            text += '\t' + encode(EncodeLineBreaks(value).replace(u'\t', u' '), CodePage::Cp852);
        text += "\r\n";
    }
    void date(const Document &d, const char *tag, QDate day)
    {
        const auto wrong = d.wrongDates.find(tag);
        line(tag, {wrong == d.wrongDates.end() ? shown(day) : wrong->second});
    }
    static QString shown(QDate day) { return day.toString(u"dd-MM-yy"); }
    static QString shown(Currency amount) { return amount.toString(0); }

    void writeHead(const Document &d)
    {
        if (d.kind != EntryKind::None)
            line("RW", {d.kind == EntryKind::Sale ? QString(m_style.sale) : entryKindName(d.kind)});
        if (!d.currency.isEmpty()) {
            line("Waluta", {d.currency});
            for (const auto &[tag, rate] : {std::pair{"Kurs", &d.rate}, {"KursV", &d.vatRate}})
                if (!rate->rate.isZero())
                    line(tag, {rate->rate.toString(4), shown(rate->day), rate->table});
            line("VPLN", {d.vatInPln.value_or(true) ? "1" : "0"});
        }
        if (d.buyerIsTaxpayer)
            line("VNPD", {"1"});
        if (d.fiscalReceipt)
            line("PF", {"1"});
        if (d.entered)
            date(d, "wD", *d.entered);
        date(d, "D", d.date);
        if (d.vatDate || d.wrongDates.contains("V"))
            date(d, "V", d.vatDate.value_or(QDate()));
        date(d, "T", d.other);
        if (d.supplied.isValid())
            date(d, "T2", d.supplied);
        date(d, "E", d.due);
        line("N", {d.number});
        if (!d.contract.isEmpty())
            line("KK", {d.contract});
        if (d.cash)
            line("FORMAPLAT", {*d.cash ? "G" : "P"});
        if (d.origin)
            for (const auto &[tag, key] : {std::pair{"IFakt", d.origin->invoice},
                                           {"IFKor", d.origin->corrected},
                                           {"IPz", d.origin->receipt},
                                           {"IPKor", d.origin->correctedReceipt}})
                line(tag, {QString::number(key)});
        if (!d.vatMode.isEmpty())
            line("SRV", {d.vatMode});
    }

    void writeContractor(const Document &d)
    {
        const Document::Contractor &c = d.contractor;
        if (!c.account.isEmpty())
            line("B", {c.account});
        line("W", {d.number});
        line("R", {""});
        line("S", {"1"});
        if (c.account.isEmpty() || m_style.emptyAccountLine)
            line("B", {""});
        if (d.type != Document::Type::Ordinary)
            line("TZ", {d.type == Document::Type::Advance ? "Zaliczkowa" : "Końcowa"});
        line("K", {c.shortName});
        line("n", {d.numberInSource});
        line("d", {c.name.value(0)});
        line("", {c.name.value(1)});
        if (c.name.size() > 2)
            line("", {c.name[2]});
        if (c.remarks) {
            line("u", {c.remarks->value(0)});
            line("", {c.remarks->value(1)});
            line("", {c.remarks->value(2)});
        }
        line("p", {c.nip});
        if (c.country)
            line("kr", {QString::number(*c.country)});
        line("Z", {d.sum});
    }

    void writeRow(const Document::Row &row)
    {
        const QString purpose = !row.purpose ? "" : *row.purpose == Purpose::Bo ? "BO" : "SO";
        QStringList values{row.column, shown(row.net), row.rate, shown(row.vat), shown(row.gross), purpose};
        if (!row.account.isEmpty())
            values << ""
                   << "" << row.account;
        line("X", values);
        if (row.netForeign || row.grossForeign)
            line("WX", {"", shown(row.netForeign.value_or(0)), "", "", shown(row.grossForeign.value_or(0))});
    }

    void writePayment(const Document::Payment &p)
    {
        const auto key = [](int id) { return id > 0 ? QString::number(id) : QString(); };
        QStringList values{shown(p.toPay),
                           shown(p.due),
                           p.form,
                           shown(p.paid),
                           shown(p.paidOn),
                           p.cashDocument,
                           p.rate.isZero() ? "" : p.rate.toString(4),
                           p.currency,
                           key(p.origin),
                           key(p.setOffWith),
                           p.formOfPartner};
        while (values.size() > 5 && values.last().isEmpty())
            values.removeLast();
        line("PLA", values);
    }

    const ImportTextStyle &m_style;
};

} // namespace

QByteArray writeImportText(const std::vector<Document> &documents, const ImportTextStyle &style)
{
    TextWriter writer(style);
    for (const Document &document : documents)
        writer.write(document);
    return writer.text;
}
