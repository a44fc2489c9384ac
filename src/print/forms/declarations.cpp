/*
 * Prints a declaration by looking up the printout's kind in two tables: one of forms that make
 * their own set of documents, one of forms given as a list of page writers. Showing a declaration
 * first warns of an outdated pattern, then has the pages written, names the documents that were
 * added and hands the finished printout over. An empty declaration takes the same path, but gets
 * neither the warning nor the names.
 */
#include "print/forms/declarations.h"

#include "core/condmessages.h"
#include "core/progress.h"
#include "print/forms/pit/lumpsumdue.h"
#include "print/forms/pit/pit28.h"
#include "print/forms/pit/pit36l.h"
#include "print/forms/pit/pit5.h"
#include "print/forms/pit/pitb.h"
#include "print/forms/pit/taxdue.h"
#include "print/forms/vat/requests.h"
#include "print/forms/vat/vat7.h"
#include "print/forms/vat/vatue.h"
#include <algorithm>
#include <array>

namespace {

// For forms whose pages don't depend on the declaration. The writers are template arguments, so
// each use is a plain function whose address fits the `pages` column below.
template <FormPageWriter *...writers> std::vector<FormPageWriter *> always(const Declaration &)
{
    return {writers...};
}

constexpr struct {
    int code; ///< of the printout
    const char *form;
    std::vector<FormPageWriter *> (*pages)(const Declaration &declaration);
    const char *countedBy = nullptr; ///< the column that says how many of such attachments there are
} forms[] = {
    {PrintKind::Vat7, "VAT-7", vatPages},
    {PrintKind::Vat7K, "VAT-7K", vatPages},
    {PrintKind::Vat7D, "VAT-7D", vatPages},
    {PrintKind::Vat12, "VAT-12", vatPages},
    {PrintKind::Pit5, "PIT-5", pit5Pages},
    {PrintKind::Pit5L, "PIT-5L", pit5LPages},
    {PrintKind::Pit5A, "PIT-5/A", always<WritePIT5A_7Page1, WritePIT5A_7Page2>, "Il_p5a"},
    {PrintKind::Pit5X, "PIT-5/X", pit5xPages},
    {PrintKind::Pit36L, "PIT-36L", pit36lPages},
    {PrintKind::PitB, "PIT/B", always<WritePITB_11Page1, WritePITB_11Page2>},
    {PrintKind::Pit28, "PIT-28", pit28Pages},
    {PrintKind::LumpSumDue, "PIT-28", always<WriteRyczaltTaxDuePage>},
    {PrintKind::TaxDue, "PIT-5", always<WritePIT5TaxDuePage>},
    {PrintKind::TaxComparison, "PIT-5", always<writePIT5ComparisonPage>},
    {PrintKind::NadZP, "NAD-ZP", always<WriteNADZP_2Page>},
    {PrintKind::VatZZ, "VAT-ZZ", always<WriteVATZZ_5Page>},
    {PrintKind::VatZT, "VAT-ZT", always<WriteVATZT_5Page>},
    {PrintKind::OrdZu, "ORD-ZU", always<WriteORDZUPage>},
};

/// Forms of several documents, as many as their rows need.
constexpr struct {
    // These functions get no document number, so the one asked of PrintDeclaration has no effect
    // on them.
    int code;
    void (*print)(Printout &printout, const Declaration &declaration);
} sets[] = {
    {PrintKind::VatUE, PrintVatUe},   {PrintKind::VatUEA, PrintVatUe},  {PrintKind::VatUEB, PrintVatUe},
    {PrintKind::VatUEC, PrintVatUe},  {PrintKind::VatUEK, PrintVatUe},  {PrintKind::VatZD, printVatZd},
    {PrintKind::Pit28A, printPit28A}, {PrintKind::Pit28B, printPit28B},
};

/// "VAT-7 2026-11 ABC": so that files of many firms and months lie beside each other.
QString nameOf(const QString &form, const Declaration &declaration)
{
    // Months count from 0, so 10 becomes "-11" and 0 becomes "-01"; a declaration without a month,
    // such as a yearly one, has the year alone.
    const QString month = declaration.row["Miesiac"].isNull()
        ? QString()
        : QString("-%1").arg(declaration.month() + 1, 2, 10, QChar(u'0'));
    const Taxpayer &payer = declaration.taxpayer;
    return form + ' ' + QString::number(declaration.year()) + month + ' '
        + (payer.shortName.isEmpty() ? payer.displayName() : payer.shortName);
}

void writePages(Printout &printout, const Declaration &declaration, int document)
{
    // The sets are asked first; a kind found in neither table writes nothing.
    for (const auto &set : sets)
        if (set.code == printout.kind)
            return set.print(printout, declaration);
    for (const auto &known : forms) {
        if (known.code != printout.kind)
            continue;
        // A copy, because the caller's declaration is const and the form's name may have to be
        // filled in for the writers.
        Declaration print = declaration;
        if (print.form.isEmpty())
            print.form = known.form;
        if (known.countedBy) {
            // With data the column decides, and 0 there prints no attachment at all; a blank form
            // has no count and is printed once.
            const int count = print.WithData() ? print.row[known.countedBy].asInteger() : 1;
            Progress progress(2, count, "Przygotowanie dokumentów", "Przygotowanie");
            for (int i = 0; i < count; ++i) {
                // When the user stops the work, attachments written so far stay in the printout.
                if (!progress.step())
                    return;
                // Each attachment becomes a document of its own, so `document` isn't used on this
                // path.
                const int attachment = printout.addDocument();
                for (FormPageWriter *page : known.pages(print))
                    page(printout, attachment, print);
            }
            return;
        }
        for (FormPageWriter *page : known.pages(print))
            page(printout, std::max(document, 1), print);
        return;
    }
}

/// An office takes only the pattern that is in force.
void tellOfOldPattern(int kind, const Declaration &declaration)
{
    constexpr int newestPatterns = 2014;
    constexpr std::array filed{PrintKind::Vat7,   PrintKind::Vat7K,  PrintKind::Vat7D,  PrintKind::Vat12,
                               PrintKind::VatUE,  PrintKind::VatUEA, PrintKind::VatUEB, PrintKind::VatUEC,
                               PrintKind::VatUEK, PrintKind::Pit36L, PrintKind::PitB,   PrintKind::Pit28,
                               PrintKind::Pit28A, PrintKind::Pit28B};
    // The year of the patterns itself gives no warning: 2014 is silent, 2015 is the first to be
    // told of. Kinds missing from the list above never warn.
    if (declaration.WithData() && declaration.year() > newestPatterns && std::ranges::count(filed, kind) > 0)
        ShowCondWarning(CondMessage::OldFormPattern,
                        QString("Najnowsze wzory formularzy w programie pochodzą z %1 r. Za %2 r. urząd może wymagać "
                                "nowszego wzoru albo pliku JPK: sprawdź to, zanim złożysz wydruk.")
                            .arg(newestPatterns)
                            .arg(declaration.year()));
}

} // namespace

void PrintDeclaration(Printout &printout, const Declaration &declaration, int document)
{
    // The printout may already hold documents of other declarations; only those added from here on
    // are named, the earlier ones keep their names and addresses.
    const size_t before = printout.documents().size();
    writePages(printout, declaration, document);
    if (!declaration.WithData())
        return;
    const QString code = printout.name().section(u' ', 0, 0); // "VAT-7 deklaracja …"
    // A first word without small letters is a form's symbol and is enough: "VAT-7 deklaracja"
    // gives "VAT-7". Otherwise the first word alone would say too little, and the whole name is
    // used.
    const QString form = code == code.toUpper() ? code : printout.name();
    for (size_t added = before; added < printout.documents().size(); ++added) {
        // The list is walked by position, while document() takes a number, hence the step through
        // `number`.
        PrintoutDocument &written = printout.document(printout.documents()[added].number);
        written.name = nameOf(form, declaration);
        written.mailAddress = declaration.taxpayer.mail;
    }
}

void showDeclaration(int kind, const Declaration &declaration)
{
    tellOfOldPattern(kind, declaration);
    Printout printout(kind);
    printout.frame.header = false;
    PrintDeclaration(printout, declaration);
    ShowPrintout(std::move(printout));
}
