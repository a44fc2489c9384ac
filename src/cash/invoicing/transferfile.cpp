#include "cash/invoicing/transferfile.h"

#include "base/errors.h"
#include "base/text.h"
#include "cash/statements/filelines.h"
#include <span>

namespace {

enum class Kind {
    Text,
    Lines, ///< a text with line breaks
    Integer,
    Key, ///< of a row there; what is no number counts as none
    Amount,
    Rate, ///< four decimals
    Day,
    Moment, ///< a day with its time
    Flag,
    Mark, ///< "X"
    Choice, ///< one of `choices`, by its number
};

struct TransferField {
    const char *name;
    Kind kind = Kind::Text;
    QStringList choices = {};
};
using TransferFields = std::vector<TransferField>;

const TransferFields reportFields{
    {"Rodzaj", Kind::Choice, {"Kasa", "Bank"}},
    {"Kasa"},
    {"Rachunek"},
    {"Konto"}, // of a cash desk: its long name
    {"Uklad"},
    {"Pierwszy", Kind::Integer},
    {"Wroku", Kind::Integer},
    {"Wmiesiacu", Kind::Integer},
    {"Forma"},
    {"Waluta"},
    {"UkladKP"},
    {"PierwszyKP", Kind::Integer},
    {"WrokuKP", Kind::Integer},
    {"WmiesiacuKP", Kind::Integer},
    {"UkladKW"},
    {"PierwszyKW", Kind::Integer},
    {"WrokuKW", Kind::Integer},
    {"WmiesiacuKW", Kind::Integer},
    {"@Nr", Kind::Integer},
    {"@Uklad"},
    {"@AutoUklad", Kind::Flag},
    {"Od", Kind::Moment},
    {"Do", Kind::Moment},
    {"Sporzadzil"},
    {"Sprawdzil"},
    {"Uwagi", Kind::Lines},
    {"Notatki", Kind::Lines},
    {"Obrot_WN", Kind::Amount},
    {"Obrot_MA", Kind::Amount},
    {"Saldo", Kind::Amount},
    {"Stan", Kind::Amount},
    {"Ile_kp", Kind::Integer},
    {"Ile_kw", Kind::Integer},
    {"Ile_inny", Kind::Integer},
    {"KpOd"},
    {"KpDo"},
    {"KwOd"},
    {"KwDo"},
    {"Closed", Kind::Mark},
    {"Obrot_WN_wal", Kind::Amount},
    {"Obrot_MA_wal", Kind::Amount},
    {"SaldoWaluta", Kind::Amount},
    {"StanWaluta", Kind::Amount},
    {"Prefix"},
    {"Swift"},
    {"DivideIntoUsers", Kind::Flag},
    {"F7Faktury", Kind::Integer},
    {"UserSymbol"},
};

const TransferFields itemFields{
    {"Rodzaj", Kind::Choice, {"KP", "KW", "Inny"}},
    {"RodzajKonta", Kind::Choice, {"Odbiorcy", "Dostawcy", "Określ w pozycjach"}},
    {"@Nr", Kind::Integer},
    {"@Uklad"},
    {"@AutoUklad", Kind::Flag},
    {"@NrInny"},
    {"Data", Kind::Moment},
    {"Skrot"},
    {"Nip"},
    {"Dane", Kind::Lines},
    {"Osoba"},
    {"Opis1"},
    {"Opis2", Kind::Lines},
    {"Obrot_WN", Kind::Amount},
    {"Obrot_MA", Kind::Amount},
    {"Liczba_pozycji", Kind::Integer},
    {"Uwagi", Kind::Lines},
    {"Notatki", Kind::Lines},
    {"@Prg", Kind::Flag},
    {"Obrot_WN_waluta", Kind::Amount},
    {"Obrot_MA_waluta", Kind::Amount},
    {"Kurs", Kind::Rate},
    {"WalutaKontrahenta"},
    {"Odbiorca", Kind::Flag},
    {"Dostawca", Kind::Flag},
    {"Inny", Kind::Flag},
    {"KontoOdbiorcy"},
    {"KontoDostawcy"},
    {"WalutaR"},
    {"Kraj"},
};

/// Also of what stays open.
const TransferFields paymentFields{
    {"Rodzaj", Kind::Choice, {"Wn (+)", "Ma (-)"}},
    {"ToPay", Kind::Amount},
    {"Termin", Kind::Day},
    {"Paid", Kind::Amount},
    {"Data", Kind::Day},
    {"Forma"},
    {"KP"},
    {"Nr_faktury"},
    {"Konto"},
    {"Kompensata", Kind::Flag},
    {"@IFakt", Kind::Integer},
    {"@IPz", Kind::Integer},
    {"DataW", Kind::Day},
    {""},
    {"@IDoc1", Kind::Integer},
    {"@PaidWaluta", Kind::Amount},
    {"@Data", Kind::Day},
    {"@Forma"},
    {"@KP"},
    {"Kurs", Kind::Rate},
    {"@Kurs", Kind::Rate},
    {"ToPayWaluta", Kind::Amount},
    {"PaidWaluta", Kind::Amount},
    {"RoznicaKurs", Kind::Amount},
    {"WalutaToPay"},
    {"ToPayKurs", Kind::Rate},
    {"PaidWalutaKP", Kind::Amount},
    {"@ImportI", Kind::Key},
    {"@ImportIKomp", Kind::Key},
};

const QDate noDay(1899, 12, 30);

QVariant valueIn(const FileLine &line, const TransferField &field, const QString &text)
{
    if (text.trimmed().isEmpty() && field.kind != Kind::Flag)
        return {};
    switch (field.kind) {
    case Kind::Text:
        return text;
    case Kind::Lines:
        return DecodeLineBreaks(text);
    case Kind::Flag:
        return TakNieToBool(text);
    case Kind::Mark:
        return text == u"X" ? 1 : 0;
    case Kind::Choice:
        if (const qsizetype number = field.choices.indexOf(text); number >= 0)
            return int(number);
        return {};
    case Kind::Integer: {
        bool whole = false;
        const int number = text.toInt(&whole);
        if (!whole)
            refuseLine(line.number, "Niepoprawna liczba " + text);
        return number;
    }
    case Kind::Key:
        return text.toInt();
    case Kind::Amount:
    case Kind::Rate: {
        const auto amount = Currency::fromText(text);
        if (!amount)
            refuseLine(line.number, "Niepoprawna kwota " + text);
        return QVariant::fromValue(*amount);
    }
    case Kind::Day:
    case Kind::Moment: {
        const QDateTime moment = dateIn(line, text, "dd-MM-yyyy", 0);
        return moment.date() == noDay ? QVariant() : moment;
    }
    }
    return {};
}

QString textOf(const TransferField &field, const RowValue &value)
{
    if (field.kind == Kind::Day && value.isNull())
        return noDay.toString("dd-MM-yyyy");
    if (value.isNull() && field.kind != Kind::Flag)
        return {};
    switch (field.kind) {
    case Kind::Text:
    case Kind::Lines:
        return EncodeLineBreaks(value.asString()).replace(u';', u',');
    case Kind::Flag:
        return BoolToTakNie(value.asBoolean());
    case Kind::Mark:
        return value.asInteger() == 1 ? "X" : "";
    case Kind::Choice:
        return field.choices.value(value.asInteger());
    case Kind::Integer:
    case Kind::Key:
        return QString::number(value.asInteger());
    case Kind::Amount:
        return value.asCurrency().toString();
    case Kind::Rate:
        return value.asCurrency().isZero() ? "0" : value.asCurrency().toString(4);
    case Kind::Day:
        return value.asDate().toString("dd-MM-yyyy");
    case Kind::Moment:
        return value.value().toDateTime().toString("dd-MM-yyyy HH:mm");
    }
    return {};
}

Row rowIn(const FileLine &line, const TransferFields &fields)
{
    const QStringList texts = closedFields(line, u';', int(fields.size()) + 1);
    Row row;
    for (size_t i = 0; i < fields.size(); ++i)
        if (*fields[i].name)
            row.set(fields[i].name, valueIn(line, fields[i], texts[qsizetype(i) + 1]));
    return row;
}

QString lineOf(const QString &marker, const TransferFields &fields, const Row &row)
{
    QString line = marker + ';';
    for (const TransferField &field : fields)
        line += (*field.name ? textOf(field, row[field.name]) : QString()) + ';';
    return line + "\r\n";
}

/// Puts one line where it belongs. What it must follow has to be there.
void take(const FileLine &line, std::vector<TransferReport> &reports)
{
    const QString marker = line.text.section(u';', 0, 0);
    const auto lastItem = [&]() -> std::vector<TransferItem> & { return reports.back().items; };
    if (marker == u"*KB")
        reports.push_back({rowIn(line, reportFields), {}, line.number});
    else if (marker == u"KP" && !reports.empty())
        reports.back().items.push_back({rowIn(line, itemFields), {}, line.number});
    else if (marker == u"KPPoz" && !reports.empty() && !lastItem().empty())
        lastItem().back().payments.push_back({rowIn(line, paymentFields), {}, line.number});
    else if (marker == u"Platnosc" && !reports.empty() && !lastItem().empty() && !lastItem().back().payments.empty())
        lastItem().back().payments.back().open.push_back(rowIn(line, paymentFields));
    else
        refuseLine(line.number, "Błędny format pliku.\rNiepoprawna linia: " + line.text.left(100));
}

/// A file that was cut between two lines lacks items, or what they settle: its own sums tell.
bool isWhole(const TransferReport &report)
{
    Currency received, paid;
    for (const auto &[item, payments, line] : report.items) {
        received += item["Obrot_WN"].asCurrency();
        paid += item["Obrot_MA"].asCurrency();
        if (int(payments.size()) < item["Liczba_pozycji"].asInteger())
            return false;
    }
    return received == report.row["Obrot_WN"].asCurrency() && paid == report.row["Obrot_MA"].asCurrency();
}

} // namespace

TransferFile readTransferFile(const QByteArray &bytes)
{
    TransferFile file;
    const std::vector<FileLine> lines = linesOf(bytes, CodePage::Win1250);
    for (const FileLine &line : lines)
        file.announced += line.text.startsWith("*KB");
    if (file.announced == 0)
        return file;
    for (const FileLine &line : lines) {
        if (line.text.trimmed().isEmpty())
            continue;
        try {
            take(line, file.reports);
        } catch (const Error &error) {
            file.damage = error.message;
            if (!line.text.startsWith(u'*') && !file.reports.empty()) // else the one before is whole
                file.reports.pop_back();
            break;
        }
    }
    if (const auto cut = std::ranges::find_if_not(file.reports, isWhole); cut != file.reports.end()) {
        file.damage = cutFile(cut->line);
        file.reports.erase(cut, file.reports.end());
    }
    return file;
}

QByteArray writeTransferFile(const std::vector<TransferReport> &reports)
{
    QString text;
    for (const TransferReport &report : reports) {
        text += lineOf("*KB", reportFields, report.row);
        for (const TransferItem &item : report.items) {
            text += lineOf("KP", itemFields, item.row);
            for (const TransferPayment &payment : item.payments) {
                text += lineOf("KPPoz", paymentFields, payment.settled);
                for (const Row &open : payment.open)
                    text += lineOf("Platnosc", paymentFields, open);
            }
        }
    }
    return encodeWin1250(text);
}
