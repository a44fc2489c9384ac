#pragma once

#include "base/choice.h"
#include "data/codes.h"
#include <QDate>
#include <QStringList>
#include <span>

class Dataset;

/// The 17 ways in which the VAT of an entry finds its date ("Sposob rozlicz. vat"). One table says what each is called,
/// who may choose it and how it is reckoned.
struct VatMode {
    enum class By {
        OneDate, ///< all VAT on one date
        Payments, ///< each part when it is paid, `date` + `days` at the latest
    };
    enum class DateOf { None, ReceiptOrSale, Due, Issued, SaleOrIssue, Settlement }; ///< a date of the entry

    int listPosition; ///< in the list that shows purchase modes first
    const char *name; ///< not unique: a purchase mode and a sales mode may share it
    const char *kinds; ///< letters of the kinds of entry that may have it
    By by;
    DateOf date;
    int days = 0;
    int side = 0; ///< of the payments that count as paying: 1 is what the firm pays

    bool isPurchaseMode() const { return listPosition < 7; }
};

/// By code, 0 to 16.
std::span<const VatMode> vatModes();
const VatMode &vatMode(int code); ///< throws for a code that does not exist
inline bool isOtherDate(const VatMode &mode) ///< "inna data": the user types it
{
    return mode.by == VatMode::By::OneDate && mode.date == VatMode::DateOf::Settlement;
}
QString otherDateModes(); ///< these, for IN () in SQL: without the date VAT is in no declaration
inline bool isWhenPaid(const VatMode &mode) ///< VAT of what isn't paid is in no declaration
{
    return mode.by == VatMode::By::Payments && mode.date == VatMode::DateOf::None;
}
inline constexpr int farmerInvoiceMode = 12;
inline const QDate firstDeclaredImports(2008, 12, 1); ///< since then their VAT may be settled in the declaration

int SrvToListOrder(int code);
int SrvFromListOrder(int position);
QStringList SrvNames(); ///< by code
QStringList SrvGroupedNames(); ///< by list position, "(zak.) termin płatności": these are unique
Choices groupedVatModes(); ///< the codes with these names, in the order of the list
/// Contractors and economic events have their usual mode by its code, "Kiedy vat". "KiedyVatAll", its list position,
/// follows, and shows that mode also where it was left behind.
void bindVatMode(Dataset &dictionary);

struct VatModeFirm {
    bool vatPayer = true;
    bool fullAccounting = false;
};

/// Whether entries of that kind may have the mode.
bool isVatModeOffered(int code, EntryKind kind, VatModeFirm firm);

struct EntryDates {
    QDate receiptOrSale;
    QDate due;
    QDate issued;
    QDate settlement; ///< "Termin rozlicz. vat", typed in the modes "inna data" and "nie później niż ..."
    QDate sold = {}; ///< of purchases known since 2014
};

/// The date of a one-date mode, or the latest date of a mode by payments. Null when the mode has none or the entry
/// lacks it.
QDate vatDate(const VatMode &mode, const EntryDates &dates);
