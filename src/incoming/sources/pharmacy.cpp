// Kamsoft (Apteka): the sales and purchase register of a pharmacy, a dBase table with one record for each document.

#include "base/errors.h"
#include "engine/dataset.h"
#include "incoming/sources/sources.h"

namespace {

constexpr std::pair<char16_t, const char *> columns[]{{u'S', "7"}, {u'Z', "10"}, {u'K', "14"}}; // by the second letter
constexpr std::pair<const char *, const char *> forms[]{
    {"G", "Gotówka"}, {"P", "Przelew"}, {"C", "Czek"}, {"O", "Pł. opóźniona"}};
constexpr std::pair<const char *, const char *> events[]{{"T", "Towary"}, {"U", "Usługi"}, {"S", "Szkolenia"}};

struct RateFields {
    const char *rate, *net, *vat;
};
constexpr RateFields rateFields[]{
    {"23", "P51", "P61"}, {"8", "P52", "P62"}, {"5", "P53", "P63"}, {"0", "P54", nullptr}, {"zw", "P55", nullptr}};

/// At most 30 characters, cut between words where that leaves enough.
QString shortNameOf(const QString &name)
{
    if (name.size() <= 30)
        return name;
    for (qsizetype end = 29; end >= 14; --end)
        if (name[end] == u' ')
            return name.left(end);
    for (qsizetype end = 29; end >= 6; --end)
        if (QStringView(u" -/,;.").contains(name[end]))
            return name.left(end);
    return name.left(30);
}

/// One record while it becomes a document.
class Record {
public:
    Record(const Dataset &records, int number) : m_records(records), m_number(number), m_type(text("TypD")) { }

    bool isPassedOver() const
    {
        const QChar third = letter(2);
        return letter(0) == u'A' || third == u'M' || third == u'W'
            || std::ranges::all_of(rateFields, [this](const RateFields &at) { return amount(at.net).isZero(); });
    }
    QString type() const { return m_type; }
    QString column() const ///< "" for a type that isn't known
    {
        if (isTakings())
            return "7";
        for (const auto &[letter, column] : columns)
            if (letter == this->letter(1))
                return column;
        return {};
    }

    ImportDocument document(Conversion &conversion, const std::function<bool(const QString &)> &hasForm) const
    {
        const bool purchase = letter(1) == u'K' || letter(1) == u'Z';
        ImportDocument d;
        d.kind = purchase ? EntryKind::Purchase : EntryKind::Sale;
        d.date = date(purchase ? "DTA3" : "DTA2");
        d.other = date(purchase ? "DTA2" : "DTA3");
        if (!m_records["DTA1"].isNull())
            d.vatDate = date("DTA1");
        d.due = date(letter(0) != u'K' && !m_records["DTA4"].isNull() ? "DTA4" : "DTA3");
        d.number = text("NDOK");
        d.contractor = isTakings()
            ? ImportDocument::Contractor{.shortName = "Sprzedaż dzienna (paragony)",
                                         .name = {"SPRZEDAŻ DZIENNA - PARAGONY"}}
            : ImportDocument::Contractor{.shortName = shortNameOf(text("NZWK")), .name = {text("NZWK"), text("ADRK")}};
        d.contractor.nip = text("NIPK");
        d.sum = "0.00";
        d.event = eventOf(conversion);
        for (const RateFields &at : rateFields) {
            const Currency net = amount(at.net), vat = at.vat ? amount(at.vat) : Currency();
            if (!net.isZero())
                d.rows.push_back({.column = column(), .net = net, .rate = at.rate, .vat = vat, .gross = net + vat});
        }
        d.payments = {{.toPay = amount("P36"), .due = d.due, .form = formOf(hasForm)}};
        return d;
    }

private:
    QString text(const char *field) const { return m_records[field].asString().trimmed(); }
    QChar letter(int at) const { return at < m_type.size() ? m_type[at] : QChar(); }
    bool isTakings() const { return m_type == u"SBK" || m_type == u"KRF" || m_type == u"KBK"; }
    Currency amount(const char *field) const { return m_records[field].asCurrency(); }
    QDate date(const char *field) const
    {
        const QDate day = m_records[field].asDate();
        if (!day.isValid())
            stopConversion(m_number, QString("Nieprawidłowa data w polu ") + field);
        return day;
    }
    QString eventOf(Conversion &conversion) const
    {
        const QString code = text("TypK");
        for (const auto &[known, event] : events)
            if (code == QLatin1String(known))
                return event;
        conversion.warnings << "Nieznany typ: \"" + code + "\" w polu TYPK-Klasyfikacja dokumentów";
        return code;
    }
    QString formOf(const std::function<bool(const QString &)> &hasForm) const
    {
        const QString code = text("FPLT");
        const auto form =
            std::ranges::find_if(forms, [&](const auto &known) { return code == QLatin1String(known.first); });
        if (form == std::end(forms))
            stopConversion(m_number, "Nieznany typ płatności: " + code);
        if (!hasForm(form->second))
            stopConversion(m_number, QString("W bibliotece form płatności brak formy: ") + form->second);
        return form->second;
    }

    const Dataset &m_records;
    int m_number;
    QString m_type;
};

} // namespace

Conversion convertPharmacy(Dataset &records, const std::function<bool(const QString &name)> &hasForm)
{
    for (const char *field : {"TypD", "DTA1", "DTA2", "DTA3", "DTA4", "NDOK", "NZWK", "ADRK", "NIPK", "TypK",
                              "FPLT", "P36",  "P51",  "P52",  "P53",  "P54",  "P55",  "P61",  "P62",  "P63"})
        if (!records.findField(field))
            throw Error(QString("W pliku brak pola ") + field);
    Conversion conversion;
    int number = 0;
    for (records.first(); !records.eof(); records.next()) {
        const Record record(records, ++number);
        if (record.isPassedOver())
            continue;
        if (record.column().isEmpty())
            conversion.warnings << "Nieznany typ dokumentu: (S)przedaż/(Z)akup/(K)oszty - " + record.type();
        else
            conversion.documents.push_back(record.document(conversion, hasForm));
    }
    return conversion;
}
