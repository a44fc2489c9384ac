#include "print/forms/declarations.h"

#include "base/errors.h"
#include "core/session.h"
#include "print/forms/pit36l.h"
#include "print/forms/pitb.h"
#include "print/forms/requests.h"
#include "print/forms/vat7.h"
#include "print/forms/vatue.h"
#include <algorithm>

namespace {

std::vector<FormPageWriter *> pitbPages(const Declaration &)
{
    return {WritePITB_11Page1, WritePITB_11Page2};
}

template <FormPageWriter *page> std::vector<FormPageWriter *> onePage(const Declaration &)
{
    return {page};
}

constexpr struct {
    int code; ///< of the printout
    const char *form;
    std::vector<FormPageWriter *> (*pages)(const Declaration &declaration);
} forms[] = {
    {PrintKind::Vat7, "VAT-7", vatPages},
    {PrintKind::Vat7K, "VAT-7K", vatPages},
    {PrintKind::Vat7D, "VAT-7D", vatPages},
    {PrintKind::Vat12, "VAT-12", vatPages},
    {PrintKind::Pit36L, "PIT-36L", pit36lPages},
    {PrintKind::PitB, "PIT/B", pitbPages},
    {PrintKind::NadZP, "NAD-ZP", onePage<WriteNADZP_2Page>},
    {PrintKind::VatZZ, "VAT-ZZ", onePage<WriteVATZZ_5Page>},
    {PrintKind::VatZT, "VAT-ZT", onePage<WriteVATZT_5Page>},
    {PrintKind::OrdZu, "ORD-ZU", onePage<WriteORDZUPage>},
};

/// Forms of several documents, as many as their rows need.
constexpr struct {
    int code;
    void (*print)(Printout &printout, const Declaration &declaration);
} sets[] = {
    {PrintKind::VatUE, PrintVatUe},  {PrintKind::VatUEA, PrintVatUe}, {PrintKind::VatUEB, PrintVatUe},
    {PrintKind::VatUEC, PrintVatUe}, {PrintKind::VatUEK, PrintVatUe}, {PrintKind::VatZD, PrintVatZd},
};

/// Declarations whose forms are not there yet.
constexpr int awaited[] = {221, 222, 223, 224, 225, 226, 227, 238, 239, 240, 242,
                           243, 244, 247, 248, 254, 255, 267, 271, 276, 277, 278};

} // namespace

void PrintDeclaration(Printout &printout, const Declaration &declaration, int document)
{
    for (const auto &set : sets)
        if (set.code == printout.kind)
            return set.print(printout, declaration);
    for (const auto &known : forms) {
        if (known.code != printout.kind)
            continue;
        Declaration print = declaration;
        if (print.form.isEmpty())
            print.form = known.form;
        for (FormPageWriter *page : known.pages(print))
            page(printout, std::max(document, 1), print);
        return;
    }
    if (std::ranges::find(awaited, printout.kind) != std::end(awaited))
        throw Error(QString("%1: formularza za rok %2 jeszcze nie ma.")
                        .arg(printout.name())
                        .arg(declaration.WithData() ? declaration.year() : WorkingDate().year()));
}

void ShowDeclaration(int kind, const Declaration &declaration, const PageSettings &settings)
{
    Printout printout(kind, settings);
    printout.frame.header = false;
    PrintDeclaration(printout, declaration);
    ShowPrintout(std::move(printout));
}
