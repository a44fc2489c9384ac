#include "ledger/typedpositions.h"

#include "checks/payments.h"
#include "core/condmessages.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/readtogether.h"
#include "entries/columns.h"
#include "entries/storedrows.h"
#include "ledger/messages.h"
#include <QScopedValueRollback>

TypedPositions::TypedPositions(CurrentEntry &entry, EntryDetails &details, EntryRates &rates, QzTable &positions)
    : tblKsgPoz(positions), m_entry(entry), m_details(details), m_rates(rates), tblKsiega(entry.tblKsiega)
{
    tblKsiega.on.afterOpen += [this] { m_purposes.clear(); };
    tblKsgPoz.setOutTableName("KSIĘGA - POZYCJE");
    tblKsiega["NabywcaPodatnikiem"].onValidate += [this](const Field &) { // it decides which rate they may have
        if (tblKsiega.followsTyping() && (tblKsgPoz.recordCount() > 0 || tblKsgPoz.modified()))
            throw AbortError();
    };
    tblKsgPoz.on.newRecord += [this] { newPosition(); };
    tblKsgPoz.on.beforeInsert += [this] {
        CheckBookedPayments(tblKsiega);
        if (tblKsgPoz.master() && tblKsiega.isEmpty())
            throw AbortError(); // there is no entry for it
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.beforeEdit += [this] {
        CheckBookedPayments(tblKsiega);
        tblKsiega.NotifyWindow(LedgerMessage::PositionEdit);
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.afterEdit += [this] { m_column = tblKsgPoz["Kolumna"].value(); };
    tblKsgPoz.on.beforeDelete += [this] {
        CheckBookedPayments(tblKsiega);
        if (tblKsgPoz.BeforeDeleteConfirmation)
            goOnOnlyIfConfirmed("Na pewno usunąć?");
        EditWithRetry(tblKsiega);
    };
    tblKsgPoz.on.afterPost += [this] { m_lastColumn = tblKsgPoz["Kolumna"].value(); };

    static constexpr std::pair<const char *, Typed> amounts[]{
        {"Netto", Typed::Net},
        {"Vat", Typed::Vat},
        {"Brutto", Typed::Gross},
        {"NettoWaluta", Typed::NetForeign},
        {"BruttoWaluta", Typed::GrossForeign},
    };
    for (const auto &[column, which] : amounts)
        tblKsgPoz[column].onChange += [this, which = which](const Field &amount) { amountTyped(which, amount); };
    const auto onTyped = [this](const char *column,
                                Position (*rule)(const Position &, int code, const ExchangeRate &)) {
        tblKsgPoz[column].onChange += [this, rule](const Field &code) {
            positionTyped([&](const Position &p) { return rule(p, code.asInteger(), m_entry.exchange()); });
        };
    };
    tblKsgPoz.on.afterEdit += [this] { m_rate = vatRateOf(tblKsgPoz["Vat%"].asInteger()); };
    tblKsgPoz["Vat%"].onChange += [this](const Field &rate) { rateTyped(vatRateOf(rate.asInteger())); };
    onTyped("Cel", [](const Position &p, int code, const ExchangeRate &) { return changePurpose(p, Purpose(code)); });
    tblKsgPoz["Kolumna"].onChange += [this](const Field &column) { columnTyped(column); };
    tblKsgPoz["Kolumna"].onGetText = [this](const Field &column, bool) {
        const auto name = tblKsgPoz.master() ? +[](int code) { return LedgerColumnName(code); } : &ledgerColumnCode;
        return column.isNull() ? QString() : name(column.asInteger());
    };
    tblKsgPoz["Cel"].onGetText = [this](const Field &purpose, bool) { // a sale has none, whatever its positions keep
        const bool shown = tblKsgPoz.master() || isPurchase(EntryKind(tblKsgPoz["Rodzaj"].asInteger()));
        return purpose.isNull() || !shown ? QString() : purposeName(Purpose(purpose.asInteger()));
    };
    for (const auto &[field, shown] : {std::pair{"Kolumna", "Kolumna"}, {"Cel", "Cel; Rodzaj"}}) // for sums
        tblKsgPoz[field].lookup = {.from = "KSIEGPOZ", .key = "@I", .result = shown};
}

void TypedPositions::beginEdit()
{
    m_lastColumn = {};
    if (!m_entry.isEdited())
        return;
    m_lastColumn = database().value(R"(SELECT "Kolumna" FROM firm."KSIEGPOZ"
                                       WHERE "@IKsiega"=?1 AND coalesce("@IVatOf",0)=0
                                       ORDER BY "@I" DESC LIMIT 1)",
                                    {m_entry.id()}); // what the program added tells nothing of the next one
}

// --- Amounts

void TypedPositions::positionTyped(const std::function<Position(const Position &)> &rule)
{
    if (!tblKsgPoz.followsTyping())
        return;
    const auto completing = tblKsgPoz.completing();
    writePosition(tblKsgPoz, rule(positionOf(tblKsgPoz)));
}

void TypedPositions::amountTyped(Typed which, const Field &amount)
{
    if (!tblKsgPoz.followsTyping())
        return;
    const bool isZero = !amount.isNull() && amount.asCurrency().isZero();
    const Currency typed = amount.asCurrency();
    const bool isWhole =
        which != Typed::Vat && !m_entry.isVatLedger(); // though the position may have been typed with VAT
    if (isWhole && tblKsgPoz["Vat%"].asInteger() != int(VatRate::Np))
        useRate(VatRate::Np);
    positionTyped([&](Position p) {
        if (isWhole)
            p.from = Position::From::Nothing;
        return changeAmount(p, which, typed, m_entry.exchange());
    });
    if (isZero
        && m_entry.kind() == EntryKind::Stocktaking) { // an empty store is worth 0.00, which isn't a missing amount
        const auto completing = tblKsgPoz.completing();
        tblKsgPoz[amount.name()] = Currency();
    }
    if (!m_entry.modes.ImportMode)
        showFieldNote(amount, amountWarning(positionOf(tblKsgPoz), which));
}

/// Without VAT a position has no purpose. With the VAT it has the one from before again, or where nobody knows it the
/// usual one: else the VAT of a purchase would be neither deducted nor a cost.
void TypedPositions::rateTyped(VatRate rate)
{
    const VatRate before = std::exchange(m_rate, rate);
    positionTyped([&](const Position &p) {
        if (!isUntaxed(before))
            m_purposes[p.id] = p.purpose;
        const Position now = changeRate(p, rate, m_entry.exchange());
        const bool hasVatAgain = isUntaxed(before) && !isUntaxed(rate) && now.purpose == Purpose::Bo;
        return hasVatAgain ? changePurpose(now, m_purposes.value(p.id, usualPurpose())) : now;
    });
}

void TypedPositions::columnTyped(const Field &column)
{
    if (!tblKsgPoz.followsTyping() || column.isNull())
        return;
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    const Books books = booksOfFirm();
    const bool inForce = isColumnInForce(books, column.asInteger(), issued);
    if (!inForce)
        tblKsgPoz["Kolumna"] = defaultColumn(books, m_entry.kind(), issued); // calls no rule inside itself
    positionTyped([&](const Position &p) { return changeColumn(p, column.asInteger()); });
    if (!hasChosenRate())
        proposeRate();
    m_column = tblKsgPoz["Kolumna"].value();
    if (!inForce)
        throw Error("Stawka 20% nie jest dostępna w tym roku podatkowym!");
}

// --- A new position

namespace {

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

/// Nearly all internal documents are costs, as wages and write-offs are. Others have been typed before.
static QVariant columnOfInternalDocuments(const Books &books)
{
    const auto last = rowOf<int>(R"(SELECT p."Kolumna" FROM firm."KSIEGA" AS k JOIN firm."KSIEGPOZ" AS p
                                      ON p."@IKsiega"=k."@I"
                                    WHERE k."Rodzaj"=?1 AND NOT EXISTS(SELECT 1 FROM firm."DOWWEW" AS d
                                                                       WHERE d."@I_KSIEGI"=k."@I")
                                    ORDER BY k."@I" DESC,p."@I" DESC LIMIT 1)",
                                 {int(EntryKind::InternalDocument)});
    return last ? std::get<0>(*last) : otherCostsColumnOf(books.kind);
}

/// Where the next position is booked; -1 leaves it to the user, because this kind of entry can't have the usual column.
int TypedPositions::proposedColumn() const
{
    const Books books = booksOfFirm();
    if (tblKsiega["SprzedazST"].asBoolean() && books.kind == Books::Ledger)
        return otherRevenueColumn; // not the goods that this contractor usually buys
    const QDate issued = tblKsiega["Data wystawienia"].asDate();
    const auto chosen = [&](const QVariant &column) { // only the lump sum has a column 0
        return books.kind == Books::LumpSum ? column : numberAbove0(column);
    };
    QVariant usual =
        firstSet({chosen(m_entry.ofEvent("@IKolumna")), chosen(m_entry.ofContractor("@IKolumna")), m_lastColumn});
    if (usual.isNull() && m_entry.kind() == EntryKind::InternalDocument && books.isLedger())
        usual = columnOfInternalDocuments(books);
    if (usual.isNull() || !isColumnInForce(books, usual.toInt(), issued))
        return defaultColumn(books, m_entry.kind(), issued);
    return isOffered(offeredColumns(books, m_entry.kind()), usual.toInt()) ? usual.toInt() : -1;
}

void TypedPositions::newPosition()
{
    const auto completing = tblKsgPoz.completing();
    m_column = {};
    m_purposes.remove(0);
    if (const int column = proposeUsual(); column >= 0) {
        tblKsgPoz["Kolumna"] = column;
        m_column = column;
        proposeRate();
    }
}

Purpose TypedPositions::usualPurpose() const
{
    return isPurchase(m_entry.kind()) ? Purpose(DM().CurrentFirmValue("CZ").toInt()) : Purpose::So;
}

/// All but the rate, about which the user may be asked. Answers the column.
int TypedPositions::proposeUsual()
{
    const ReadTogether together(database());
    const EntryKind kind = m_entry.kind();
    tblKsgPoz["R"] = 0;
    tblKsgPoz["Cel"] = int(usualPurpose());
    tblKsgPoz["UE"] = kind == EntryKind::EuSupply || kind == EntryKind::EuAcquisition ? 0 : 1;
    tblKsgPoz["@IKontrakt"].setValue(
        firstSet({numberAbove0(m_entry.ofEvent("@IKontrakt")), numberAbove0(m_entry.ofContractor("@IKontrakt"))}));
    if (!m_entry.isVatLedger())
        useRate(VatRate::Np);
    return proposedColumn();
}

std::optional<DefaultRate> TypedPositions::usualRate(int column) const
{
    const ReadTogether together(database());
    const auto firm = [](const char *column) { return rateFrom(DM().CurrentFirmValue(column)); };
    const bool isRevenueElsewhere = // of a company
        isSale(m_entry.kind()) && DM().IsFullAccounting() && column == salesRegisterColumn;
    return defaultVatRate({.kind = m_entry.kind(),
                           .column = isRevenueElsewhere ? otherRevenueColumn : column,
                           .issued = tblKsiega["Data wystawienia"].asDate(),
                           .sale = tblKsiega["Data otrzym./sprzed."].asDate(),
                           .buyerIsTaxpayer = tblKsiega["NabywcaPodatnikiem"].asBoolean(),
                           .vatLedger = m_entry.isVatLedger(),
                           .taxiWithoutVat7 = booksOfFirm().onlyVat12(),
                           .ofEvent = rateFrom(m_entry.ofEvent("Vat%")),
                           .ofContractor = rateFrom(m_entry.ofContractor("Vat%")),
                           .ofFirmSales = firm("VS"),
                           .ofFirmOthers = firm("VZ")});
}

/// Whether the rate isn't the one that the column had before would have given: then it stays in the new column, too.
bool TypedPositions::hasChosenRate() const
{
    const Field &rate = tblKsgPoz["Vat%"];
    if (m_column.isNull() || rate.isNull())
        return false;
    const auto usual = usualRate(m_column.toInt());
    return usual && rate.asInteger() != int(usual->rate) && !(usual->askToKeep && rate.asInteger() == int(VatRate::R8));
}

void TypedPositions::proposeRate()
{
    const auto proposed = usualRate(tblKsgPoz["Kolumna"].asInteger());
    if (!proposed)
        return;
    const VatRate rate = proposed->askToKeep && !keepsFarmersRate() ? VatRate::R8 : proposed->rate;
    if (const Field &now = tblKsgPoz["Vat%"]; now.isNull() || now.asInteger() != int(rate))
        useRate(rate);
}

void TypedPositions::useRate(VatRate rate)
{
    const auto completing = tblKsgPoz.completing();
    writePosition(tblKsgPoz, changeRate(positionOf(tblKsgPoz), rate, m_entry.exchange()));
    tblKsgPoz["Vat%"] = int(rate);
}

/// 7 % after 2010 is only for flat-rate farmers. Who switches the question off by mistake would never see it again.
bool TypedPositions::keepsFarmersRate() const
{
    if (m_entry.isFromFarmer())
        return true;
    const bool asked = CondWarningEnabled(CondMessage::FarmersRate);
    const bool keep = userAgrees(CondMessage::FarmersRate,
                                 "Wybrano stawkę VAT 7% obowiązujacą do końca 2010 roku. Obecnie stawka 7% dotyczy "
                                 "wyłącznie rolników ryczałtowych. Pozostawić tę stawkę?");
    if (keep && asked && !CondWarningEnabled(CondMessage::FarmersRate)
        && !confirmed("Czy na pewno chcesz, aby system zawsze pozostawiał stawkę VAT 7% bez ostrzeżenia?"))
        ReenableCondWarning(CondMessage::FarmersRate);
    return keep;
}

// --- Positions that an entry gets together

void TypedPositions::addPositions(const std::vector<Position> &positions, int contract)
{
    const auto keyOrNull = [](int key) { return key > 0 ? QVariant(key) : QVariant(); };
    for (const Position &wanted : positions) {
        tblKsgPoz.append();
        {
            const auto completing = tblKsgPoz.completing();
            tblKsgPoz["Kolumna"] = wanted.column;
            tblKsgPoz["Vat%"] = int(wanted.rate);
            tblKsgPoz["Cel"] = int(wanted.purpose);
            tblKsgPoz["@IRejestr"].setValue(keyOrNull(wanted.branch));
            tblKsgPoz["@IKontrakt"].setValue(keyOrNull(contract));
            Position position = positionOf(tblKsgPoz);
            if (wanted.from == Position::From::Net) {
                position = changeAmount(position, Typed::Net, wanted.net, m_entry.exchange());
                position = changeAmount(position, Typed::Vat, wanted.vat, m_entry.exchange());
            } else {
                position = changeAmount(position, Typed::Gross, wanted.gross, m_entry.exchange());
            }
            writePosition(tblKsgPoz, position);
        }
        tblKsgPoz.post();
    }
}

void TypedPositions::addCar(const CarDocument &car, int branch, int contract)
{
    if (tblKsgPoz.state() == DatasetState::Insert)
        tblKsgPoz.cancel();
    std::vector<Position> positions = carPositions(car);
    for (Position &position : positions)
        position.branch = branch;
    addPositions(positions, contract);
    if (!car.purchase || positions.empty() || positions.back().purpose != Purpose::Bl || positions.back().vat.isZero())
        return;
    EditWithRetry(tblKsgPoz); // the VAT that isn't deducted: of a car that was bought it is part of its value
    const auto completing = tblKsgPoz.completing();
    tblKsgPoz["Kolumna"] = fixedAssetColumn;
    tblKsgPoz.post();
}

QList<ColumnValues> TypedPositions::copyPositions() const
{
    static const QStringList own{"@P", "@PS", "@F6", "@F7", "@F6DataCzas", "@F7DataCzas", "@IKsiega", "Data wpisu"};
    QzTable source("KSIEGPOZ");
    source.setSqlLayer("entry", R"("@IKsiega"=?)", {m_entry.id()});
    source.open();
    QList<ColumnValues> copied;
    for (source.first(); !source.eof(); source.next()) {
        copied.emplaceBack();
        for (const auto &field : source.fields())
            if (field->kind() == Field::Kind::Data && !own.contains(field->name()))
                copied.last().emplaceBack(field->name(), field->value());
    }
    return copied;
}

void TypedPositions::pastePositions(const QList<ColumnValues> &copied)
{
    {
        const SilentMeanwhile quiet(tblKsgPoz);
        QHash<int, int> keys; ///< of the copies
        for (const ColumnValues &position : copied) {
            tblKsgPoz.append();
            for (const auto &[column, value] : position)
                if (column == "@I")
                    keys.insert(value.toInt(), tblKsgPoz["@I"].asInteger());
                else
                    tblKsgPoz[column].setValue(value);
            tblKsgPoz["Data wpisu"] = tblKsiega["Data wpisu"];
            tblKsgPoz.post();
        }
        for (const auto &[source, copy] : keys.asKeyValueRange())
            database().exec(R"(UPDATE firm."KSIEGPOZ" SET "@IVatOf"=?3 WHERE "@IKsiega"=?1 AND "@IVatOf"=?2)",
                            {m_entry.id(), source, copy});
    }
    if (m_entry.isForeign()) {
        const ExchangeRate now = m_entry.exchange(); // that of the new entry's day
        const auto isConverted = [&](const StoredPosition &stored) { return isAtRate(stored.position, now); };
        if (!std::ranges::all_of(positionsOf(m_entry.id()), isConverted))
            m_rates.recalcCopied();
    }
    m_details.follow();
}

void TypedPositions::addVatOf(int id, const Position &position)
{
    const QScopedValueRollback asBefore(m_lastColumn);
    tblKsgPoz.append();
    {
        const auto completing = tblKsgPoz.completing();
        tblKsgPoz["Kolumna"] = position.column;
        tblKsgPoz["Vat%"] = int(position.rate);
        tblKsgPoz["Cel"] = int(position.purpose);
        tblKsgPoz["R"] = int(!position.settled);
        tblKsgPoz["@IVatOf"] = id;
        writePosition(tblKsgPoz, position);
    }
    tblKsgPoz.post();
}
