#include "data/vatmodes.h"

#include "base/errors.h"
#include "base/mapped.h"
#include "engine/dataset.h"
#include <algorithm>
#include <array>

using enum VatMode::By;
using Date = VatMode::DateOf;

// clang-format off
static constexpr std::array<VatMode, 17> modes{{
    { 0, "data otrzymania/sprzedaży",                        "ZNIPT",  OneDate,  Date::ReceiptOrSale},
    { 5, "termin płatności",                                 "ZNIPT",  OneDate,  Date::Due},
    { 2, "data zapłaty",                                     "ZNIPT",  Payments, Date::None,            0, 1},
    { 6, "inna data",                                        "ZNIPT",  OneDate,  Date::Settlement},
    { 8, "data wystawienia",                                 "SDEUFM", OneDate,  Date::Issued},
    {10, "data zapł., nie później niż termin płatności",     "SDEUM",  Payments, Date::Due},
    {11, "data zapł., nie później niż 30 dni od d.sprz.",    "SDEUM",  Payments, Date::ReceiptOrSale,  30},
    {14, "data zapł., nie później niż ...",                  "SDEUM",  Payments, Date::Settlement},
    {12, "data zapł., nie później niż 90 dni",               "SDEUM",  Payments, Date::SaleOrIssue,     90},
    {16, "inna data",                                        "SDEUFM", OneDate,  Date::Settlement},
    { 4, "data zapł., nie później niż 30 dni od d.otrz.",    "IP",     Payments, Date::ReceiptOrSale,  30, 1},
    {15, "termin płatności",                                 "S",      OneDate,  Date::Due},
    { 3, "data zapłaty (faktura RR)",                        "Z",      Payments, Date::None,            0, 1},
    { 9, "data zapłaty",                                     "SDEUM",  Payments, Date::None},
    {13, "data zapł., nie później niż 180 dni",              "SDEUM",  Payments, Date::SaleOrIssue,    180},
    { 7, "data sprzedaży (dost.tow. lub wykon.usł.)",        "SDEUFM", OneDate,  Date::ReceiptOrSale},
    { 1, "data wystawienia",                                 "ZNIPT",  OneDate,  Date::Issued},
}};
// clang-format on

std::span<const VatMode> vatModes()
{
    return modes;
}

const VatMode &vatMode(int code)
{
    if (code < 0 || code >= int(modes.size()))
        throw Error(ErrorKind::InvalidValue, QString("Nieznany sposób rozliczenia VAT: %1").arg(code));
    return modes[std::size_t(code)];
}

int SrvToListOrder(int code)
{
    return vatMode(code).listPosition;
}

int SrvFromListOrder(int position)
{
    const auto mode = std::ranges::find(modes, position, &VatMode::listPosition);
    if (mode == modes.end())
        throw Error(ErrorKind::InvalidValue, QString("Nieznany sposób rozliczenia VAT: %1").arg(position));
    return int(mode - modes.begin());
}

QStringList SrvNames()
{
    return mapped(modes, [](const VatMode &mode) { return QString::fromUtf8(mode.name); });
}

QStringList SrvGroupedNames()
{
    QStringList names;
    for (int position = 0; position < int(modes.size()); ++position) {
        const VatMode &mode = vatMode(SrvFromListOrder(position));
        names << (mode.isPurchaseMode() ? "(zak.) " : "(sprz.) ") + QString::fromUtf8(mode.name);
    }
    return names;
}

Choices groupedVatModes()
{
    Choices choices;
    for (const QString &name : SrvGroupedNames())
        choices.append({SrvFromListOrder(int(choices.size())), name});
    return choices;
}

void bindVatMode(Dataset &dictionary)
{
    dictionary["Kiedy vat"].codedValues = SrvNames();
    dictionary["Kiedy vat"].onChange += [&dictionary](const Field &mode) {
        dictionary["KiedyVatAll"].setValue(mode.isNull() ? QVariant() : SrvToListOrder(mode.asInteger()));
    };
    dictionary["KiedyVatAll"].codedValues = SrvGroupedNames();
    dictionary["KiedyVatAll"].onGetText = [&dictionary, choices = groupedVatModes()](const Field &, bool) {
        const Field &mode = dictionary["Kiedy vat"];
        const auto shown = std::ranges::find(choices, mode.asInteger(), &Choice::code);
        return mode.isNull() || shown == choices.end() ? QString() : shown->name;
    };
}

bool isVatModeOffered(int code, EntryKind kind, VatModeFirm firm)
{
    if (!firm.vatPayer || kind == EntryKind::None || (code == farmerInvoiceMode && firm.fullAccounting))
        return false;
    return QString::fromLatin1(vatMode(code).kinds).contains(letterOf(kind));
}

QDate vatDate(const VatMode &mode, const EntryDates &dates)
{
    QDate date;
    switch (mode.date) {
    case Date::None:
        return {};
    case Date::ReceiptOrSale:
        date = dates.receiptOrSale;
        break;
    case Date::Due:
        date = dates.due;
        break;
    case Date::Issued:
        date = dates.issued;
        break;
    case Date::SaleOrIssue: // the days run from the sale, whose invoice may be issued weeks later
        date = dates.receiptOrSale.isValid() && dates.receiptOrSale < dates.issued ? dates.receiptOrSale : dates.issued;
        break;
    case Date::Settlement:
        date = dates.settlement;
        break;
    }
    return date.isValid() ? date.addDays(mode.days) : date;
}

QString otherDateModes()
{
    QStringList codes;
    for (int code = 0; code < int(vatModes().size()); ++code)
        if (isOtherDate(vatMode(code)))
            codes << QString::number(code);
    return codes.join(',');
}
