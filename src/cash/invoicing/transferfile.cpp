/*
 * Turns the bytes of a transfer file into nested reports, items and payments. One pass counts the
 * report headers; a second gives each line that is not blank to a function that types its fields
 * by the tables and hangs it on the last record above it. Reading ends at the first line that is
 * refused. After that the sums inside the reports decide how many of them are kept, and what went
 * wrong is returned as text beside them.
 */
#include "cash/invoicing/transferfile_p.h"

#include "base/errors.h"
#include "base/text.h"
#include "cash/statements/filelines.h"

namespace {

using namespace transferfile;

QVariant valueIn(const FileLine &line, const TransferField &field, const QString &text)
{
    // Blank is null for each kind but a flag, so the import can tell "not given" from 0. A blank
    // mark is null too.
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
        // Counted from 0, and compared with its case: "Bank" of a report gives 1. An unknown text
        // gives null, as a blank one does.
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

Row rowIn(const FileLine &line, const TransferFields &fields)
{
    // The marker is text 0, so field i of the table is text i + 1. A field without a name keeps
    // its place in the count but doesn't reach the row.
    const QStringList texts = closedFields(line, u';', int(fields.size()) + 1);
    Row row;
    for (size_t i = 0; i < fields.size(); ++i)
        if (*fields[i].name)
            row.set(fields[i].name, valueIn(line, fields[i], texts[qsizetype(i) + 1]));
    return row;
}

/// Puts one line where it belongs. What it must follow has to be there.
void take(const FileLine &line, std::vector<TransferReport> &reports)
{
    // Only "*KB" may come at any time. Each other marker needs its parent as the last record read,
    // or the line is refused.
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
    // An item that announces 3 payments and has 2 is cut; more than announced pass. The turnovers
    // of the items must add up to those of the report, each side by itself.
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
    // Counted before anything is parsed, so it includes reports that are dropped below.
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
            // A refused line without a star belongs to the last report, which then lacks something
            // and goes as well.
            file.damage = error.message;
            if (!line.text.startsWith(u'*') && !file.reports.empty()) // else the one before is whole
                file.reports.pop_back();
            break;
        }
    }
    // The first report that falls short goes with all that follow it. Its message replaces an
    // earlier one, as it stands nearer the start of the file.
    if (const auto cut = std::ranges::find_if_not(file.reports, isWhole); cut != file.reports.end()) {
        file.damage = cutFile(cut->line);
        file.reports.erase(cut, file.reports.end());
    }
    return file;
}
