// What is typed into a position: its amounts follow from the first one typed (positions.h), and the totals, instalments
// and VAT rows of its entry are stored with it (settling.cpp).

#include "base/formats.h"
#include "contractors/kdm.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/settings.h"
#include "data/dm.h"
#include "data/parameters.h"
#include "data/vatmodes.h"
#include "data/vatrates.h"
#include "ledger/columns.h"
#include "ledger/dtmksiega.h"
#include "ledger/storedrows.h"
#include <QScopedValueRollback>

// A position passes through newPosition, the rules for typed fields, checkPosition before the
// write, storeSettled for its entry, and positionStored after it. The handlers that precede an
// insert, edit or delete start with CheckBookedPayments and finish by putting the entry itself
// into edit, because its totals change along with its positions.
void TdtmKsiega::bindPositions()
{
    tblKsgPoz.SetOutTableName("KSIĘGA - POZYCJE");
    tblKsgPoz.on.newRecord += [this] { newPosition(); };
    tblKsgPoz.on.beforeInsert += [this] {
        CheckBookedPayments();
        if (tblKsgPoz.master() && tblKsiega.isEmpty())
            throw AbortError(); // there is no entry for it
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.beforeEdit += [this] {
        CheckBookedPayments();
        tblKsiega.NotifyWindow(LedgerMessage::PositionEdit);
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.beforeDelete += [this] {
        CheckBookedPayments();
        if (tblKsgPoz.BeforeDeleteConfirmation)
            GoOnOnlyIfConfirmed("Na pewno usunąć?");
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.beforePost += [this] { checkPosition(); };
    tblKsgPoz.inside.changed += [this] { storeSettled(tblKsgPoz.OwnerId()); };
    tblKsgPoz.on.afterPost += [this] { positionStored(); };
    tblKsgPoz.on.afterDelete += [this] {
        refreshDetails();
        SetPositionsChanged();
    };

    static constexpr std::pair<const char *, Typed> amounts[]{
        {"Netto", Typed::Net},
        {"Vat", Typed::Vat},
        {"Brutto", Typed::Gross},
        {"NettoWaluta", Typed::NetForeign},
        {"BruttoWaluta", Typed::GrossForeign},
    };
    for (const auto &[column, which] : amounts)
        tblKsgPoz[column].onChange += [this, which = which](const Field &amount) { amountTyped(which, amount); };
    // Serves the rules that need only the typed code and the exchange rate. The rule is a plain
    // function pointer, so a lambda given here can't capture anything; it is copied into the
    // handler, which runs after this method has returned.
    const auto onTyped = [this](const char *column,
                                Position (*rule)(const Position &, int code, const ExchangeRate &)) {
        tblKsgPoz[column].onChange += [this, rule](const Field &code) {
            positionTyped([&](const Position &p) { return rule(p, code.asInteger(), rateOfEntry()); });
        };
    };
    onTyped("Vat%",
            [](const Position &p, int code, const ExchangeRate &rate) { return changeRate(p, vatRateOf(code), rate); });
    onTyped("Cel", [](const Position &p, int code, const ExchangeRate &) { return changePurpose(p, Purpose(code)); });
    tblKsgPoz["Kolumna"].onChange += [this](const Field &column) { columnTyped(column); };
    tblKsgPoz["Kolumna"].onGetText = [this](const Field &column, bool) {
        const auto name = tblKsgPoz.master() ? +[](int code) { return LedgerColumnName(code); } : &LedgerColumnCode;
        return column.isNull() ? QString() : name(column.asInteger());
    };
    tblKsgPoz["Cel"].onGetText = [this](const Field &purpose, bool) { // a sale has none, whatever its positions keep
        const bool shown = tblKsgPoz.master() || isPurchase(EntryKind(tblKsgPoz["Rodzaj"].asInteger()));
        return purpose.isNull() || !shown ? QString() : PurposeName(Purpose(purpose.asInteger()));
    };
}

// --- Amounts

void TdtmKsiega::positionTyped(const std::function<Position(const Position &)> &rule)
{
    // writePosition assigns fields whose onChange leads back here. The flag makes those inner
    // calls return at once; without it one typed amount would set off the rules of the others, and
    // they its own.
    if (m_completingPosition || tblKsgPoz.Silent())
        return;
    // The former value comes back on leaving, also by an exception. Otherwise a rule that throws
    // would leave the completing of positions switched off.
    const QScopedValueRollback completing(m_completingPosition, true);
    writePosition(tblKsgPoz, rule(positionOf(tblKsgPoz)));
}

void TdtmKsiega::amountTyped(Typed which, const Field &amount)
{
    if (m_completingPosition || tblKsgPoz.Silent())
        return;
    // Asked before the rule runs: amount is a live field of the row, and writePosition may have
    // changed it by the time the stocktaking is looked at.
    const bool isZero = !amount.isNull() && amount.asCurrency().isZero();
    positionTyped([&](const Position &p) { return changeAmount(p, which, amount.asCurrency(), rateOfEntry()); });
    if (isZero && Kind() == EntryKind::Stocktaking) { // an empty store is worth 0.00, which isn't a missing amount
        const QScopedValueRollback completing(m_completingPosition, true);
        tblKsgPoz[amount.name()] = Currency();
    }
    if (!ImportMode)
        FieldNote(amount, amountWarning(positionOf(tblKsgPoz), which));
}

// A column that isn't in force on the day of issue is first replaced by the default, then the
// position is completed and a rate proposed, and the error is thrown last. The message thus meets
// a row that already agrees with its new column. Emptying the column starts none of this.
void TdtmKsiega::columnTyped(const Field &column)
{
    if (m_completingPosition || tblKsgPoz.Silent() || column.isNull())
        return;
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    const Books books = BooksOfFirm();
    const bool inForce = isColumnInForce(books, column.asInteger(), issued);
    if (!inForce)
        tblKsgPoz["Kolumna"] = defaultColumn(books, Kind(), issued); // calls no rule inside itself
    positionTyped([&](const Position &p) { return changeColumn(p, column.asInteger()); });
    proposeRate();
    if (!inForce)
        throw Error("Stawka 20% nie jest dostępna w tym roku podatkowym!");
}

// --- A new position

namespace {

// A 0 counts as set, so callers for whom 0 means "nothing chosen" pass the value through
// numberAbove0 first. From null, 13 and 7 comes 13; when all are null, so is the result.
QVariant firstSet(std::initializer_list<QVariant> values)
{
    const auto *set = std::ranges::find_if_not(values, &QVariant::isNull);
    return set == values.end() ? QVariant() : *set;
}

std::optional<VatRate> rateFrom(const QVariant &code)
{
    return code.isNull() ? std::nullopt : std::optional(vatRateOf(code.toInt()));
}

QVariant numberAbove0(const QVariant &value)
{
    return value.toInt() > 0 ? value : QVariant();
}

} // namespace

/// A column of the entry's economic event or contractor.
QVariant TdtmKsiega::ofEvent(const char *column) const
{
    return database().value(QString(R"(SELECT "%1" FROM %2 WHERE "@I"=?1)").arg(column, tblZdarzenie.SqlName()),
                            {tblKsiega["@IZdarzenie1"].value()});
}

QVariant TdtmKsiega::ofContractor(const char *column) const
{
    return database().value(
        QString(R"(SELECT "%1" FROM %2 WHERE "@I"=?1)").arg(column, dataModule<TKDM>().KontrT.SqlName()),
        {tblKsiega["@IKontrah"].value()});
}

/// Where the next position is booked; -1 leaves it to the user, because this kind of entry can't have the usual column.
int TdtmKsiega::proposedColumn() const
{
    // An advance goes to the register column alone if this kind offers it. Otherwise the event's
    // column goes before the contractor's, and that before the last one used. A column not in
    // force on the day of issue gives way to the default, while one in force but not offered for
    // this kind gives -1.
    const Books books = BooksOfFirm();
    const int registerAlone = isSale(Kind()) ? salesRegisterColumn : purchaseRegisterColumn;
    if (tblKsiega["Zaliczka"].asBoolean() && isOffered(offeredColumns(books, Kind()), registerAlone))
        return registerAlone; // revenue or cost comes with the final invoice
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    const auto chosen = [&](const QVariant &column) { // only the lump sum has a column 0
        return books.kind == Books::LumpSum ? column : numberAbove0(column);
    };
    // With 0 on the event and 13 on the contractor this gives 13, but under the lump sum it gives
    // 0. The last column, kept by positionStored, is taken as it is.
    const QVariant usual = firstSet({chosen(ofEvent("@IKolumna")), chosen(ofContractor("@IKolumna")), m_lastColumn});
    if (usual.isNull() || !isColumnInForce(books, usual.toInt(), issued))
        return defaultColumn(books, Kind(), issued);
    return isOffered(offeredColumns(books, Kind()), usual.toInt()) ? usual.toInt() : -1;
}

void TdtmKsiega::newPosition()
{
    const EntryKind kind = Kind();
    // The flag stays set throughout, so none of the assignments below starts columnTyped or the
    // other rules. That is why proposeRate is called by hand once the column is set.
    const QScopedValueRollback completing(m_completingPosition, true);
    // 0 means that the position takes part in the settlements, as in keepSettled and addCostOfVat.
    tblKsgPoz["R"] = 0;
    tblKsgPoz["Cel"] = isPurchase(kind) ? DM().CurrentFirmValue("CZ").toInt() : int(Purpose::So);
    tblKsgPoz["UE"] = kind == EntryKind::EuSupply || kind == EntryKind::EuAcquisition ? 0 : 1;
    tblKsgPoz["@IKontrakt"].setValue(
        firstSet({numberAbove0(ofEvent("@IKontrakt")), numberAbove0(ofContractor("@IKontrakt"))}));
    if (!IsVatLedger())
        useRate(VatRate::Np);
    if (const int column = proposedColumn(); column >= 0) {
        tblKsgPoz["Kolumna"] = column;
        proposeRate();
    }
}

// Gathers what the choice depends on and leaves the decision to defaultVatRate. Without a proposal
// the rate stays as it is. A proposal may call for the question about the farmers' rate, and a
// refusal there turns it into 8 %.
void TdtmKsiega::proposeRate()
{
    const auto firm = [](const char *column) { return rateFrom(DM().CurrentFirmValue(column)); };
    // What is paid in advance has the rate of what will be sold.
    const bool isSaleOnAccount = isSale(Kind()) && tblKsiega["Zaliczka"].asBoolean();
    const auto proposed =
        defaultVatRate({.kind = Kind(),
                        .column = isSaleOnAccount ? otherRevenueColumn : tblKsgPoz["Kolumna"].asInteger(),
                        .issued = tblKsiega["Data wystawienia"].asDate(),
                        .sale = tblKsiega["Data otrzym./sprzed."].asDate(),
                        .buyerIsTaxpayer = tblKsiega["NabywcaPodatnikiem"].asBoolean(),
                        .vatLedger = IsVatLedger(),
                        .taxiWithoutVat7 = BooksOfFirm().onlyVat12(),
                        .ofEvent = rateFrom(ofEvent("Vat%")),
                        .ofContractor = rateFrom(ofContractor("Vat%")),
                        .ofFirmSales = firm("VS"),
                        .ofFirmOthers = firm("VZ")});
    if (!proposed)
        return;
    const VatRate rate = proposed->askToKeep && !keepsFarmersRate() ? VatRate::R8 : proposed->rate;
    // A rate that already stands isn't set again, which spares working out the amounts anew. Null
    // is tested by itself, as an empty field read as a number could pass for a rate's code.
    if (const Field &now = tblKsgPoz["Vat%"]; now.isNull() || now.asInteger() != int(rate))
        useRate(rate);
}

void TdtmKsiega::useRate(VatRate rate)
{
    const QScopedValueRollback completing(m_completingPosition, true);
    // The row is read before the new rate is written to it, so changeRate starts from the position
    // as it was. Called from newPosition, the rollback returns the flag to true, not to false.
    writePosition(tblKsgPoz, changeRate(positionOf(tblKsgPoz), rate, rateOfEntry()));
    tblKsgPoz["Vat%"] = int(rate);
}

static bool isFromFarmer(const QzTable &entry)
{
    return entry["Sposob rozlicz. vat"].asInteger() == farmerInvoiceMode;
}

/// 7 % after 2010 is only for flat-rate farmers. Who switches the question off by mistake would never see it again.
bool TdtmKsiega::keepsFarmersRate() const
{
    if (isFromFarmer(tblKsiega))
        return true;
    // Remembered before the dialog, because a question that was on before it and is off afterwards
    // was switched off just now. Such a lasting Yes is confirmed once more. Refusing that turns
    // the question on again, though this time the rate is still kept.
    const bool asked = CondWarningEnabled(571);
    const bool keep =
        ShowCondWarning(571,
                        "Wybrano stawkę VAT 7% obowiązujacą do końca 2010 roku. Obecnie stawka 7% dotyczy "
                        "wyłącznie rolników ryczałtowych. Pozostawić tę stawkę?",
                        CondKind::Question)
        == Answer::Yes;
    if (keep && asked && !CondWarningEnabled(571)
        && !confirmed("Czy na pewno chcesz, aby system zawsze pozostawiał stawkę VAT 7% bez ostrzeżenia?"))
        ReenableCondWarning(571);
    return keep;
}

// --- Checks

static const QString ofPosition = "POZYCJI wpisu";

// Refusals and questions come first and stop the write by throwing; the fields set at the end
// belong to a position that has passed them. m_newPosition and m_costOfVat carry to positionStored
// what can't be read from the row after the write.
void TdtmKsiega::checkPosition()
{
    using enum EntryKind;
    const Position p = positionOf(tblKsgPoz);
    RefuseWithout(ofPosition, {{"Kolumna", p.column >= 0}});
    if (p.rate == VatRate::Np && (p.column == salesRegisterColumn || p.column == purchaseRegisterColumn))
        checkUntaxedInRegister();
    if (!DM().IsFullAccounting() && p.column != otherCostsColumn && p.rate == VatRate::R4 && Kind() != Taxi)
        GoOnOnlyIfConfirmed("Wybrano stawkę vat 4% dotyczącą wyłącznie usług taxi. Kontynuować?");
    askAboutMissingInPosition();
    checkRateEra(p.rate);
    // Net 100.00 and VAT 23.00 against a gross of 122.99 differ by 0.01 and bring the question;
    // against 123.01 the difference is -0.01 and is shown with its sign.
    const Currency difference = p.net + p.vat - p.gross;
    if (!ImportMode && IsVatLedger() && hasVatRows(Kind()) && !difference.isZero())
        GoOnOnlyIfConfirmed("Suma kwot NETTO i VAT różni się od kwoty BRUTTO o " + formatAmount(difference)
                            + " zł. Kontynuować?");
    keepSettled(p.rate);
    // checkAdvertisingLimit sums positions by their own date, so the entry's date has to be in the
    // row before it is written.
    tblKsgPoz["Data wpisu"] = tblKsiega["Data wpisu"];
    m_newPosition = tblKsgPoz.state() == DatasetState::Insert;
    m_costOfVat = m_newPosition ? Currency() : costOfVatBefore(p.purpose);
}

/// What stands among the costs for the VAT of the position as it was. Without deduction that is what the user booked,
/// and only asked for when the program is about to do it.
Currency TdtmKsiega::costOfVatBefore(Purpose now) const
{
    const Purpose before = Purpose(tblKsgPoz["Cel"].oldValue().toInt());
    const Currency vat = RowValue(tblKsgPoz["Vat"].oldValue()).asCurrency();
    const bool isDeductedNow = isDeducted(now);
    // Unless the purpose was Bo, the answer is simply what vatAsCost gives for the old VAT. The
    // same holds for Bo when the new purpose neither deducts the VAT nor makes it a cost. The
    // other cases need a look at the stored positions.
    if (before != Purpose::Bo || (!isDeductedNow && vatAsCost(now, vat, BooksOfFirm()).isZero()))
        return vatAsCost(before, vat, BooksOfFirm());
    const std::vector<StoredPosition> stored = PositionsOf(tblKsiega["@I"].asInteger());
    std::vector<Position> positions;
    for (const StoredPosition &one : stored)
        positions.push_back(one.position);
    const auto same = std::ranges::find(stored, tblKsgPoz["@I"].asInteger(), &StoredPosition::id);
    // vatBookedBeside is read by the row's index in stored, so positions must keep the same order
    // and length. A row that isn't found counts as not booked.
    const bool isBooked = same != stored.end() && vatBookedBeside(positions)[std::size_t(same - stored.begin())];
    // Say 23.00 of VAT is booked beside. If the VAT is still not deducted, 23.00 is returned and
    // positionStored adds no second cost. If it is deducted now, a Yes returns 23.00, which lets
    // correctCostOfVat remove that position, and a No returns zero, which leaves it alone.
    return isBooked
            && (!isDeductedNow
                || confirmed("VAT tej pozycji będzie odliczany, a wśród kosztów jest jeszcze pozycja na jego kwotę ("
                             + formatAmount(vat) + " zł).\r\rUsunąć ją?"))
        ? vat
        : Currency();
}

/// What stands only in a VAT register has VAT, unless it is sold abroad or the buyer pays it.
void TdtmKsiega::checkUntaxedInRegister() const
{
    if (Kind() == EntryKind::ServiceExport)
        GoOnOnlyIfConfirmed("Wybrano stawkę vat 'NP' dla wpisu do rejestru VAT. Kontynuować?");
    else if (!isSale(Kind()))
        throw Error("Przy wpisach do rejestru VAT nie można wybrać stawki vat 'NP'");
    else if (!tblKsiega["NabywcaPodatnikiem"].asBoolean())
        throw Error("Przy wpisach do rejestru VAT stawka vat 'NP' może zostać wpisana tylko na dokumentach z "
                    "zaznaczoną opcją 'Nabywca podat.'");
}

/// Where VAT has instalments of its own, in zł, every position is to be paid.
void TdtmKsiega::keepSettled(VatRate rate)
{
    const bool vatInPln = IsSaleOrPurchase() && isForeign() && tblKsiega["VatInPLN"].asBoolean()
        && (tblKsiega["IsVat"].asBoolean() || (IsVatLedger() && rate != VatRate::Np));
    if (!vatInPln || tblKsgPoz["R"].asInteger() == 0)
        return;
    WarningMsg("W dokumentach krajowych w walucie nie można wykluczać poszczególnych pozycji z rozrachunków/płatności. "
               "W polu \"R\" zostanie przywrócona wartość TAK.");
    tblKsgPoz["R"] = 0;
}

void TdtmKsiega::askAboutMissingInPosition() const
{
    const auto has = [this](const char *column) { return !tblKsgPoz[column].isNull(); };
    static constexpr LedgerColumns withPurpose{9, 10, 11, 12, 13, 14};
    const bool withVat = IsVatLedger() && hasVatRows(Kind());
    const bool netAndGross = withVat && rateOfEntry().isKnown(); // else they follow when the rate is typed
    // Each pair tells whether the field is in order, so a condition that doesn't apply must come
    // out true. Without VAT rows the gross is asked for as the plain amount, and the foreign one
    // only in a VAT ledger for an entry in foreign currency.
    AskWithout(ofPosition,
               {{"Kwota", withVat || has("Brutto")},
                {"Kwota walutowa", withVat || !IsVatLedger() || !isForeign() || has("BruttoWaluta")},
                {"Netto", !netAndGross || has("Netto")},
                {"Brutto", !netAndGross || has("Brutto")},
                {"Vat%", !IsVatLedger() || has("Vat%")},
                {"Cel", !withPurpose.has(tblKsgPoz["Kolumna"].asInteger()) || has("Cel")}});
}

/// Asks about a rate that was not yet, or no longer, in force on the day of the document.
void TdtmKsiega::checkRateEra(VatRate rate) const
{
    if (!ReadSettingBool(u"Ksiega", u"CHeckVatRates", true) || !CondWarningEnabled(otherEraMessage))
        return;
    const QDate day = RateDay();
    if (rate == VatRate::R7 && (isFromFarmer(tblKsiega) || !CondWarningEnabled(571)))
        return;
    // The text is chosen by the day, not by the rate. On a day with the rates of 2011 a rate out
    // of force is called old, such as 7 % on an invoice of 2012; on an earlier day it is called
    // new.
    if (!isRateInForce(rate, day)) {
        const QString text = hasRatesOf2011(day)
            ? "Wybrano STARĄ stawkę VAT obowiązujacą do końca 2010 roku. Kontynuować?"
            : "Wybrano NOWĄ stawkę VAT obowiązujacą od początku 2011 roku. Kontynuować?";
        if (ShowCondWarning(otherEraMessage, text, CondKind::Question) != Answer::Yes)
            throw AbortError();
    }
}

// --- After a position was stored

void TdtmKsiega::positionStored()
{
    const Position p = positionOf(tblKsgPoz);
    // The flag is taken and cleared at once, and p is a copy, because addCostOfVat posts another
    // position. That runs checkPosition and this method again, and they overwrite the members used
    // here.
    const bool isNew = std::exchange(m_newPosition, false);
    const bool staysCost = p.purpose == Purpose::Bo && !m_costOfVat.isZero(); // still nobody deducts it
    const Currency cost = staysCost ? p.vat : vatAsCost(p.purpose, p.vat, BooksOfFirm());
    m_lastColumn = p.column;
    // A new position with 23.00 of VAT as a cost begins one, so another position is added. A later
    // change to 46.00 finds 23.00 in m_costOfVat and is a correction, and so is a drop to zero.
    // Equal amounts touch nothing.
    const bool begins = !cost.isZero() && (isNew || m_costOfVat.isZero());
    if (!begins && cost != m_costOfVat)
        correctCostOfVat(p, cost);
    refreshDetails();
    SetPositionsChanged();
    if (p.column == advertisingColumn)
        checkAdvertisingLimit();
    if (begins)
        addCostOfVat(p);
}

/// Where the position with the VAT is still as it was added, it follows, and goes when the VAT is no cost any more.
void TdtmKsiega::correctCostOfVat(const Position &position, Currency cost)
{
    const int entry = tblKsiega["@I"].asInteger();
    // Rebuilds the position that addCostOfVat made for the old amount, to recognise it by. If its
    // amount, rate or column was changed since, nothing matches and it stays as it is. For a fixed
    // asset the cost may also stand in that same column.
    const Position before = positionOfVat(m_costOfVat, Kind(), BooksOfFirm(), rateOfEntry());
    std::vector<StoredPosition> positions = PositionsOf(entry);
    const auto added = std::ranges::find_if(positions, [&](const StoredPosition &stored) {
        const Position &p = stored.position;
        const bool isPlace = p.column == before.column || (p.column == position.column && p.column == fixedAssetColumn);
        return p.rate == VatRate::Np && isPlace && p.gross == before.gross;
    });
    if (m_costOfVat.isZero() || added == positions.end())
        return;
    if (cost.isZero()) {
        // The removal goes through tblKsgPoz, so the handlers of bindPositions work as for other
        // deletions. Only their question is suppressed, and the rollback restores it even when
        // remove throws.
        const PositionKept here(tblKsgPoz);
        const QScopedValueRollback unasked(tblKsgPoz.BeforeDeleteConfirmation, false);
        if (tblKsgPoz.Locate("@I", {added->id}))
            tblKsgPoz.remove();
        return;
    }
    added->position = changeAmount(added->position, Typed::Gross, cost, rateOfEntry());
    // tblKsgPoz doesn't post this change, so storeSettled is called by hand. If either step
    // throws, commit isn't reached, and the totals can't part from the amounts.
    Transaction together(database(), database().firmFolder());
    UpdatePositionAmounts({*added});
    storeSettled(entry);
    together.commit();
}

void TdtmKsiega::addCostOfVat(const Position &position)
{
    // append runs newPosition, whose proposals are then overwritten. The flag below is needed for
    // that, or setting the column would make columnTyped propose a rate of its own.
    tblKsgPoz.append();
    {
        const QScopedValueRollback completing(m_completingPosition, true);
        const Position cost = positionOfVat(position.vat, Kind(), BooksOfFirm(), rateOfEntry());
        tblKsgPoz["Kolumna"] = cost.column;
        tblKsgPoz["Vat%"] = int(cost.rate);
        tblKsgPoz["Cel"] = int(cost.purpose);
        tblKsgPoz["R"] = int(!cost.settled);
        writePosition(tblKsgPoz, cost);
    }
    tblKsgPoz.post();
    // The nested positionStored has kept the column of the cost. The next proposal should follow
    // the user's own position instead.
    m_lastColumn = position.column;
}

void TdtmKsiega::checkAdvertisingLimit() const
{
    // Runs after the write, so the new position is already in the sums. They cover the calendar
    // year of the entry's date with both its ends, and are 0 when nothing matches. With a limit of
    // 250.00, spending 300.00 warns of a surplus of 50.00, and exactly 250.00 is let through.
    const QDate date = tblKsiega["Data wpisu"].asDate();
    const auto sum = [date](LedgerColumns columns) {
        return RowValue(database().value(QString(R"(SELECT coalesce(sum("Netto"),0) FROM firm."KSIEGPOZ"
                                                    WHERE "Data wpisu" BETWEEN ?1 AND ?2 AND "Kolumna" IN %1)")
                                             .arg(columns.sql()),
                                         {QDate(date.year(), 1, 1), QDate(date.year(), 12, 31)}))
            .asCurrency();
    };
    const Currency revenue = sum({goodsSoldColumn, otherRevenueColumn}), spent = sum({advertisingColumn});
    const Currency percent = dataModule<TdtmParam>().ParamAtDate("prog_reklamy", date);
    const Currency limit = advertisingLimit(revenue, percent);
    if (spent > limit)
        WarningMsg("Przekroczony limit reprezentacji i reklamy w roku " + QString::number(date.year())
                   + ":\r- przychód: " + formatAmount(revenue) + "\r- limit(" + formatAmount(percent)
                   + "%): " + formatAmount(limit) + "\r- reprezentacja i reklama: " + formatAmount(spent)
                   + "\r\rNadwyżka ponad limit: " + formatAmount(spent - limit));
}
