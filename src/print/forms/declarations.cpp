#include "print/forms/declarations.h"

#include "base/errors.h"
#include "core/session.h"
#include "print/forms/vat7.h"
#include <algorithm>
#include <limits>

namespace {

std::vector<PitbPageWriter *> pitbPages(const TPITB &)
{
    return {WritePITB_11Page1, WritePITB_11Page2};
}

template <class Print> Print blank(int code);
template <> TVAT7 blank(int code)
{
    return {.PrintCode = code};
}
template <> TPIT36 blank(int)
{
    return {.blankYear = WorkingDate().year()};
}
template <> TPITB blank(int)
{
    return {};
}

template <class Print, auto pagesOf> void write(Printout &printout, const DeclarationData &data, int document)
{
    const Print *filled = std::get_if<Print>(&data);
    const Print print = filled ? *filled : blank<Print>(printout.kind);
    for (auto *page : pagesOf(print))
        page(printout, document, print);
}

constexpr int always = 0, now = std::numeric_limits<int>::max();

struct DeclarationForm {
    int code; ///< of the printout
    int from, to; ///< years that it is for
    void (*write)(Printout &printout, const DeclarationData &data, int document);
};

constexpr DeclarationForm forms[] = {
    {PrintKind::Vat7, always, now, write<TVAT7, vatPages>},     {PrintKind::Vat7K, always, now, write<TVAT7, vatPages>},
    {PrintKind::Vat7D, always, now, write<TVAT7, vatPages>},    {PrintKind::Vat12, always, now, write<TVAT7, vatPages>},
    {PrintKind::Pit36L, 2013, now, write<TPIT36, pit36lPages>}, {PrintKind::PitB, always, now, write<TPITB, pitbPages>},
};

/// Declarations whose forms are not there yet.
constexpr int awaited[] = {221, 222, 223, 224, 225, 226, 227, 238, 239, 240, 242, 243, 244,
                           247, 248, 254, 255, 267, 271, 272, 273, 274, 276, 277, 278, 281};

int yearOf(const DeclarationData &data)
{
    return std::visit(
        [](const auto &print) {
            if constexpr (requires { print.row; })
                if (print.row)
                    return (*print.row)["Rok"].asInteger();
            return WorkingDate().year();
        },
        data);
}

} // namespace

void PrintDeclaration(Printout &printout, const DeclarationData &data, int document)
{
    const int year = yearOf(data);
    bool known = std::ranges::find(awaited, printout.kind) != std::end(awaited);
    for (const DeclarationForm &form : forms) {
        if (form.code != printout.kind)
            continue;
        if (year >= form.from && year <= form.to)
            return form.write(printout, data, std::max(document, 1));
        known = true;
    }
    if (known)
        throw Error(QString("%1: formularza za rok %2 jeszcze nie ma.").arg(printout.name()).arg(year));
}
