#pragma once

#include "base/exchange.h"
#include "data/codes.h"
#include <QDate>
#include <optional>

/// Net, VAT and gross that belong together: net + VAT = gross, to the grosz.
struct PositionAmounts {
    Currency net, vat, gross;

    bool operator==(const PositionAmounts &) const = default;
};

/// What the user typed, the rest follows from it.
enum class Typed { Net, Vat, Gross, NetForeign, GrossForeign, Rate };

/// All three from the net or the gross amount. From the gross the VAT is rounded and the net is the rest.
PositionAmounts completeAmounts(Typed which, Currency amount, VatRate rate);

/// One position of a ledger entry: an amount in a ledger column.
struct Position {
    static constexpr int ofSeveral = -1;

    /// "@NettoBrutto": the first amount typed decides which way the others are reckoned, until all are cleared. A VAT
    /// that was typed first stands, and the next amount decides.
    enum class From { Nothing, Net, Gross, Vat };

    int id = 0;
    int column = -1;
    VatRate rate = VatRate::Np;
    Purpose purpose = Purpose::Bo;
    bool eu = false; ///< "UE"
    bool settled = true; ///< "R": it takes part in settlements and payments
    int branch = 0; ///< "@IRejestr"
    From from = From::Nothing;
    Currency net;
    Currency vat;
    Currency gross;
    Currency vatNotDeducted;
    Currency netForeign; ///< in the entry's currency
    Currency grossForeign;
    /// "@IVatOf": the position whose undeducted VAT this one has as a cost, or `ofSeveral`; 0: it is a cost of its own.
    /// Nothing: it came from elsewhere, and equal amounts tell.
    std::optional<int> vatOf;

    bool operator==(const Position &) const = default;
};

/// "np" and "zw": there is no VAT to deduct.
constexpr bool isUntaxed(VatRate rate)
{
    return rate == VatRate::Np || rate == VatRate::Zw;
}

/// The position after the user typed `amount`, rounded to the grosz. A VAT, or the other one of net and gross, stays as
/// typed even when it does not fit: see `amountWarning`. Without a known exchange rate the foreign amounts stay.
Position changeAmount(Position position, Typed which, Currency amount, const ExchangeRate &exchange);
Position changeRate(Position position, VatRate rate, const ExchangeRate &exchange);
Position changePurpose(Position position, Purpose purpose);
Position changeColumn(Position position, int column);
/// The position after its entry got another rate: the amounts in its currency stand.
Position changeExchange(Position position, const ExchangeRate &exchange);
/// Whether the amount typed is at that rate what it is in zł or in the currency, whichever was typed.
bool isAtRate(const Position &position, const ExchangeRate &exchange);

/// Warns of a typed amount that does not fit the others; "" when it does.
QString amountWarning(const Position &position, Typed which);

/// What the VAT rate of a new position depends on.
struct RateDefaults {
    EntryKind kind = EntryKind::None;
    int column = -1;
    QDate issued;
    QDate sale; ///< "Data otrzym./sprzed."
    bool buyerIsTaxpayer = false;
    bool vatLedger = true; ///< the entry is typed in the ledger of a VAT payer
    bool taxiWithoutVat7 = false; ///< the firm is a taxi that files only VAT-12
    std::optional<VatRate> ofEvent, ofContractor;
    std::optional<VatRate> ofFirmSales, ofFirmOthers; ///< "VS", "VZ"
};

struct DefaultRate {
    VatRate rate;
    /// 7 % after 2010 is only for flat-rate farmers: ask, and take `VatRate::R8` unless the user keeps it.
    bool askToKeep = false;

    bool operator==(const DefaultRate &) const = default;
};

/// The rate, as it is in force on the day that decides. Nothing: the position keeps what it has.
std::optional<DefaultRate> defaultVatRate(const RateDefaults &defaults);

/// 0.25 % of the revenue of a year may be spent on advertising when `percent` is 0.25.
Currency advertisingLimit(Currency revenue, Currency percent);
