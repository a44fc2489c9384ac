/*
 * Words the outcome of an import for the user: a summary for a finished or an interrupted run, and
 * lists to be offered with a question and a file name. Each list has its own builder, which may
 * return one without lines; listsToOffer calls them all and drops those, so an empty list of lines
 * is the sign that there is nothing to ask.
 */
#include "incoming/importresults.h"

#include "base/plurals.h"
#include "base/polish.h"
#include "core/firstlines.h"

int ImportResults::count(DocumentOutcome::What what) const
{
    return int(std::ranges::count(outcomes, what, &DocumentOutcome::what));
}

// --- The summary

QString successText(const ImportResults &r)
{
    QString text = QString("OK. Import zakończony pomyślnie.\rZaimportowano %1, pominięto %2 %3 (w tym %4 z powodu "
                           "błędów).")
                       .arg(r.count(DocumentOutcome::Imported))
                       .arg(r.skipped())
                       .arg(PluralDokument(r.skipped()))
                       .arg(r.count(DocumentOutcome::Refused));
    if (r.internalInvoices > 0)
        text += QString("\rWystawiono %1 %2.").arg(r.internalInvoices).arg(PluralFakturaWewnetrzna(r.internalInvoices));
    return text;
}

QString failureText(const ImportResults &r, const QString &reason)
{
    // What is done is the imported plus the skipped; refused ones are shown as a part of the
    // skipped and not added again. Of 10 documents with 6 imported and 3 skipped, 9 are done and 1
    // is left.
    const int imported = r.count(DocumentOutcome::Imported), done = imported + r.skipped(), left = r.documents - done;
    return QString("Błąd. Import przerwany.\rPrzetworzono %1 %2 (zaimportowano %3, pominięto %4 (w tym %5 z powodu "
                   "błędów).\rPozostało do przetworzenia: %6 %7.\r\r")
               .arg(done)
               .arg(PluralDokument(done))
               .arg(imported)
               .arg(r.skipped())
               .arg(r.count(DocumentOutcome::Refused))
               .arg(left)
               .arg(PluralDokument(left))
        + reason;
}

// --- Lists

static QString shown(QDate date)
{
    return date.toString(u"dd-MM-yy");
}

static ResultList advancesAndFinals(const ImportResults &r)
{
    // With two advances and one final invoice this becomes "zaliczkowe (2) i końcowe (1)". With
    // neither it stays empty and the question has a gap, but then there are no lines either and
    // the list is dropped.
    QString parts;
    if (!r.advances.empty())
        parts = QString("zaliczkowe (%1)").arg(r.advances.size());
    if (!r.finals.empty())
        parts += (parts.isEmpty() ? "" : " i") + QString(" końcowe (%1)").arg(r.finals.size());
    ResultList list{"Wśród zaimportowanych dokumentów występują faktury " + parts
                        + ". Należy w nich odpowiednio poprawić sposób księgowania. Pokazać listę tych faktur?",
                    "ZaliczkiIKoncowe.txt",
                    {}};
    // Both prefixes are 11 characters wide, so that the invoice numbers start in the same column
    // of the text file; a changed prefix needs the same padding.
    for (const auto &[prefix, invoices] : {std::pair{"zaliczkowa ", &r.advances}, {"końcowa    ", &r.finals}})
        for (const ImportResults::Noted &invoice : *invoices)
            list.lines << prefix + invoice.number + " z " + shown(invoice.date) + ' ' + invoice.contractor;
    return list;
}

static ResultList emptyDocuments(const ImportResults &r)
{
    ResultList list{"Wśród zaimportowanych dokumentów występują dokumenty o wartości 0. Pokazać listę tych dokumentów?",
                    "ZeroweImp.txt",
                    {}};
    for (const ImportResults::Noted &document : r.empty)
        list.lines << document.number + " z dn." + shown(document.date) + ", kontrahent: " + document.contractor;
    return list;
}

// Gives one line for each document, so the counts that the questions take from the same vectors
// agree with the length of their lists.
static QStringList namesOf(const std::vector<ImportResults::Noted> &documents)
{
    QStringList names;
    for (const ImportResults::Noted &document : documents)
        names << document.number + " z " + shown(document.date) + ' ' + document.contractor;
    return names;
}

static ResultList documentsWithOtherVat(const ImportResults &r)
{
    return {QString("W zaimportowanych dokumentach (%1) kwota VAT różni się od wyliczonej na podstawie stawki. "
                    "Pokazać listę tych dokumentów?")
                .arg(r.otherVat.size()),
            "InnyVat.txt", namesOf(r.otherVat)};
}

static ResultList invoicesToReceipts(const ImportResults &r)
{
    return {QString("Faktury do paragonów (%1) są w przychodach, a ich VAT nie jest liczony, bo powinien być "
                    "w utargu kasy fiskalnej.\r\rJeżeli utarg obejmuje tę sprzedaż, zmień w nich kolumnę na "
                    "\"S - tylko rej.VAT\", inaczej ich przychód jest policzony dwa razy. Jeżeli nie obejmuje, "
                    "usuń w nich znak \"Paragon fisk.\". Pokazać listę tych faktur?")
                .arg(r.toReceipts.size()),
            "DoParagonow.txt", namesOf(r.toReceipts)};
}

static ResultList otherNames(const ImportResults &r)
{
    ResultList list{"Na importowanych dokumentach znajdują się kontrahenci ze skrótem niezgodnym ze skrótem wpisanym w "
                    "kartotece. Pokazać listę tych kontrahentów?",
                    "NiezgSkrot.txt",
                    {}};
    // The binding goes by position and all three are texts, so a changed order of fields would
    // still compile and swap the names. The sentence gives the known name before the one in the
    // file.
    for (const auto &[account, inFile, known] : r.otherNames)
        list.lines << "Kontrahent o koncie rozrachunkowym: " + account + " ma w kartotece skrót: " + known
                + " a w importowanym pliku skrót: " + inFile;
    return list;
}

static ResultList missingDocuments(const ImportResults &r)
{
    // The lines are filled before the question is set, because the question quotes the first of
    // them.
    ResultList list{{}, "BrakWKs.txt", namesOf(r.missing)};
    list.question = "Tych dokumentów nie ma w księdze, ale nie zostały zaimportowane, bo należą do innego lub "
                    "zamkniętego okresu:\r"
        + firstLines(list.lines)
        + "\r\rŻeby je zaimportować, wybierz ich okres (F12) i powtórz import. Pokazać listę tych dokumentów?";
    return list;
}

/// Lines are counted as in the file that is left: without the documents that came in.
static ResultList errors(const ImportResults &r)
{
    const int count = r.count(DocumentOutcome::Refused);
    ResultList list{
        QString("W trakcie przetwarzania dokumentów wystąpiły błędy (%1). Pokazać listę błędów?").arg(count),
        "ImpErr.txt",
        {}};
    // Returns before the heading is added: with the heading alone the list would no longer be
    // empty, and an import without errors would offer it.
    if (count == 0)
        return list;
    list.lines << "Błędy w pliku " + r.file + ':';
    int number = 0, gone = 0;
    for (const DocumentOutcome &outcome : r.outcomes) {
        if (outcome.what == DocumentOutcome::Imported)
            gone += outcome.lastLine - outcome.firstLine + 1;
        // Each refused document adds three lines: its running number, where and whose it is, and
        // the reason. The number counts refusals only, not places in the file.
        if (outcome.what == DocumentOutcome::Refused)
            list.lines << QString::number(++number) + '.'
                       << QString("Linia: %1, kontrahent: ").arg(outcome.line - gone)
                    + PolishUpperCase(outcome.contractor) + ", nr dow.: " + outcome.number
                       << outcome.reason;
    }
    return list;
}

std::vector<ResultList> listsToOffer(const ImportResults &results)
{
    // The order here is the order of the result, and erasing the empty ones keeps it.
    std::vector<ResultList> lists{advancesAndFinals(results),  emptyDocuments(results), documentsWithOtherVat(results),
                                  invoicesToReceipts(results), otherNames(results),     errors(results),
                                  missingDocuments(results)};
    std::erase_if(lists, [](const ResultList &list) { return list.lines.isEmpty(); });
    return lists;
}
