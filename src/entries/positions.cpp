#include "entries/positions.h"

#include "base/formats.h"
#include "data/vatrates.h"

using From = Position::From;

static Currency vatOfNet(Currency net, VatRate rate)
{
    return net.share(percentOf(rate), 100, 2);
}

static Currency vatOfGross(Currency gross, VatRate rate)
{
    return gross.share(percentOf(rate), 100 + percentOf(rate), 2);
}

PositionAmounts completeAmounts(Typed which, Currency amount, VatRate rate)
{
    amount = amount.rounded();
    if (which == Typed::Gross) {
        const Currency vat = vatOfGross(amount, rate);
        return {amount - vat, vat, amount};
    }
    const Currency vat = vatOfNet(amount, rate);
    return {amount, vat, amount + vat};
}

static void deriveDeduction(Position &p)
{
    p.vatNotDeducted = purposeColumns.has(p.column) && !isDeducted(p.purpose) ? p.vat : 0;
}

static void convertToForeign(Currency &foreign, Currency pln, const ExchangeRate &exchange)
{
    if (exchange.isKnown())
        foreign = exchange.fromPln(pln);
}

/// The VAT in the currency: what the document in it says. One that was typed in zł counts as it was typed.
static Currency foreignVat(const Position &p, Currency reckoned, Currency reckonedForeign, const ExchangeRate &exchange)
{
    const bool typed = p.vat != reckoned && percentOf(p.rate) != 0 && exchange.isKnown();
    return typed ? exchange.fromPln(p.vat) : reckonedForeign;
}

static bool hasNoAmount(const Position &p)
{
    return p.net.isZero() && p.vat.isZero() && p.gross.isZero() && p.netForeign.isZero() && p.grossForeign.isZero();
}

/// Everything that follows from the first amount typed and from the last one.
static void derive(Position &p, Typed last, const ExchangeRate &exchange)
{
    if (p.from == From::Nothing)
        return;
    if (p.from == From::Vat && percentOf(p.rate) != 0 && !p.vat.isZero()) { // alone it tells of what it is
        p.gross = p.vat.share(100 + percentOf(p.rate), percentOf(p.rate), 2);
        convertToForeign(p.grossForeign, p.gross, exchange);
        last = Typed::Vat;
    }
    if (p.from == From::Net) {
        const Currency reckoned = vatOfNet(p.net, p.rate);
        if (last == Typed::Net || last == Typed::NetForeign || last == Typed::Rate)
            p.vat = reckoned;
        if (last != Typed::Gross && last != Typed::GrossForeign) {
            p.gross = p.net + p.vat;
            p.grossForeign = p.netForeign + foreignVat(p, reckoned, vatOfNet(p.netForeign, p.rate), exchange);
        }
    } else {
        const Currency reckoned = vatOfGross(p.gross, p.rate);
        if (last == Typed::Gross || last == Typed::GrossForeign || last == Typed::Rate)
            p.vat = reckoned;
        if (last != Typed::Net && last != Typed::NetForeign) {
            p.net = p.gross - p.vat;
            p.netForeign = p.grossForeign - foreignVat(p, reckoned, vatOfGross(p.grossForeign, p.rate), exchange);
        }
    }
    deriveDeduction(p);
    if (hasNoAmount(p))
        p.from = From::Nothing;
}

Position changeAmount(Position p, Typed which, Currency amount, const ExchangeRate &exchange)
{
    amount = amount.rounded();
    const bool isEmpty = hasNoAmount(p);
    switch (which) {
    case Typed::Net:
        p.net = amount;
        convertToForeign(p.netForeign, amount, exchange);
        break;
    case Typed::Gross:
        p.gross = amount;
        convertToForeign(p.grossForeign, amount, exchange);
        break;
    case Typed::NetForeign:
        p.netForeign = amount;
        p.net = exchange.isKnown() ? exchange.toPln(amount) : p.net;
        break;
    case Typed::GrossForeign:
        p.grossForeign = amount;
        p.gross = exchange.isKnown() ? exchange.toPln(amount) : p.gross;
        break;
    case Typed::Vat:
        p.vat = amount;
        break;
    case Typed::Rate:
        return p;
    }
    const bool isNet = which == Typed::Net || which == Typed::NetForeign;
    // A VAT that was typed alone before stands: a gross of the same amount has no net.
    const bool keepsVat = p.from == From::Vat && !p.vat.isZero() && (isNet || !amount.isZero());
    if (p.from == From::Nothing || p.from == From::Vat || (isEmpty && which != Typed::Vat))
        p.from = which == Typed::Vat ? From::Vat : isNet ? From::Net : From::Gross;
    derive(p, keepsVat ? Typed::Vat : which, exchange);
    if (isEmpty && isNet && amount.isZero())
        p.from = From::Net; // there is none: the VAT is all
    return p;
}

Position changeRate(Position p, VatRate rate, const ExchangeRate &exchange)
{
    p.rate = rate;
    if (isUntaxed(rate))
        p.purpose = Purpose::Bo;
    derive(p, Typed::Rate, exchange);
    return p;
}

Position changePurpose(Position p, Purpose purpose)
{
    p.purpose = purpose;
    deriveDeduction(p);
    return p;
}

Position changeColumn(Position p, int column)
{
    p.column = column;
    deriveDeduction(p);
    return p;
}

/// Typed in zł while there was no rate: a VAT, or the other one of net and gross, stands as well.
static Position withForeignAmounts(const Position &p, const ExchangeRate &exchange)
{
    const bool fromNet = p.from == From::Net;
    Position now = changeAmount(p, fromNet ? Typed::Net : Typed::Gross, fromNet ? p.net : p.gross, exchange);
    if (now.vat != p.vat)
        now = changeAmount(now, Typed::Vat, p.vat, exchange);
    const Currency other = fromNet ? p.gross : p.net;
    return other == (fromNet ? now.gross : now.net)
        ? now
        : changeAmount(now, fromNet ? Typed::Gross : Typed::Net, other, exchange);
}

Position changeExchange(Position p, const ExchangeRate &exchange)
{
    if (p.from == From::Nothing || !exchange.isKnown())
        return p;
    if (p.from == From::Vat)
        p.from = From::Gross;
    const bool fromNet = p.from == From::Net;
    const Currency foreign = fromNet ? p.netForeign : p.grossForeign;
    if (foreign.isZero())
        return withForeignAmounts(p, exchange);
    Position now = changeAmount(p, fromNet ? Typed::NetForeign : Typed::GrossForeign, foreign, exchange);
    const Currency other = fromNet ? p.grossForeign : p.netForeign;
    if (other != (fromNet ? now.grossForeign : now.netForeign)
        && !other.isZero()) { // a VAT, or the other one, was typed
        if (p.gross == p.net + p.vat)
            now = changeAmount(now, Typed::Vat, exchange.toPln(p.grossForeign - p.netForeign), exchange);
        else
            (fromNet ? now.gross : now.net) = exchange.toPln(other);
    }
    now.netForeign = p.netForeign;
    now.grossForeign = p.grossForeign;
    return now;
}

bool isAtRate(const Position &p, const ExchangeRate &exchange)
{
    const bool fromNet = p.from == From::Net;
    const Currency pln = fromNet ? p.net : p.gross, foreign = fromNet ? p.netForeign : p.grossForeign;
    return exchange.isKnown() && (exchange.toPln(foreign) == pln || exchange.fromPln(pln) == foreign);
}

QString amountWarning(const Position &p, Typed which)
{
    struct Doubt {
        Currency typed, expected;
        const char *text;
    };
    const auto doubt = [&]() -> Doubt {
        const bool fromNet = p.from == From::Net;
        if (which == Typed::Vat && fromNet)
            return {p.vat, vatOfNet(p.net, p.rate),
                    "Wprowadzona kwota VAT (%1) różni się od kwoty vat wyliczonej na podstawie kwoty netto i stawki "
                    "vat (%2)."};
        if (which == Typed::Vat)
            return {p.vat, vatOfGross(p.gross, p.rate),
                    "Wprowadzona kwota VAT (%1) różni się od kwoty vat wyliczonej na podstawie kwoty brutto i stawki "
                    "vat (%2)."};
        if ((which == Typed::Gross || which == Typed::GrossForeign) && fromNet)
            return {p.gross, p.net + p.vat, "Wprowadzona kwota BRUTTO (%1) różni się od sumy kwot NETTO i VAT (%2)."};
        if ((which == Typed::Net || which == Typed::NetForeign) && !fromNet)
            return {p.net, p.gross - p.vat,
                    "Wprowadzona kwota NETTO (%1) różni się od różnicy kwot BRUTTO i VAT (%2)."};
        return {};
    }();
    return doubt.typed == doubt.expected
        ? QString()
        : QString(doubt.text).arg(formatAmount(doubt.typed), formatAmount(doubt.expected));
}

std::optional<DefaultRate> defaultVatRate(const RateDefaults &d)
{
    using enum EntryKind;
    if (d.taxiWithoutVat7)
        return DefaultRate{d.kind == Taxi ? taxiRate(d.sale) : VatRate::Np};
    if (!d.vatLedger)
        return {};
    switch (d.kind) {
    case EuSupply:
    case GoodsExport:
    case TravellerSale:
        return DefaultRate{VatRate::R0};
    case ServiceExport:
    case Payroll:
    case InternalDocument:
    case Stocktaking:
    case OpeningBalance:
    case ResultTransfer:
        return DefaultRate{VatRate::Np};
    case Taxi:
        return DefaultRate{taxiRate(d.sale)};
    default:
        break;
    }
    if (d.kind == Sale && d.buyerIsTaxpayer)
        return DefaultRate{VatRate::Np};
    const auto ofFirm = d.column == goodsSoldColumn || d.column == otherRevenueColumn ? d.ofFirmSales : d.ofFirmOthers;
    const auto rate = d.ofEvent ? d.ofEvent : d.ofContractor ? d.ofContractor : ofFirm;
    if (!rate)
        return {};
    const QDate day = vatRateDay(d.kind, d.sale, d.issued);
    if (*rate == VatRate::R7 && hasRatesOf2011(day))
        return DefaultRate{VatRate::R7, true};
    return DefaultRate{rateInForce(*rate, day)};
}

Currency advertisingLimit(Currency revenue, Currency percent)
{
    return revenue.share(percent, 100, 2);
}
