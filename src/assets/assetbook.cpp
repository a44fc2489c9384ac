#include "assets/assetbook.h"

#include "base/polish.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/relations.h"
#include "core/tablehelpers.h"

static QString nameIn(Track track, const QString &column)
{
    return column + PVariantSuffix(track);
}

static QVariant money(std::optional<Currency> amount)
{
    return amount ? QVariant::fromValue(*amount) : QVariant();
}

static std::optional<double> given(const RowValue &number)
{
    return number.isNull() ? std::nullopt : std::optional(number.value().toDouble());
}

QVariant percentOf(Currency part, Currency whole)
{
    return whole.isZero() ? QVariant() : QVariant::fromValue(part.share(Currency(100), whole, 2));
}

AssetOperation operationOf(const Row &row, Track track)
{
    const auto value = [&](const char *column) { return row[nameIn(track, column)]; };
    return {.kind = OperationKind(row["Rodzaj"].asInteger()),
            .date = row["Data"].asDate(),
            .value = value("Wartosc").asCurrency(),
            .depreciation = value("Amortyzacja").asCurrency(),
            .notDepreciated = value("Kwota nieamortyzowana").asCurrency(),
            .fromJanuary = value("Nie zmn amort rocznej").asBoolean(),
            .rate = given(value("Stawka %")),
            .factor = given(value("Wspolczynnik"))};
}

int statusAfter(const QList<AssetOperation> &operations, int status)
{
    enum { Prepared, Accepted, InUse, NotInUse, Liquidated };
    if (operations.isEmpty())
        return Prepared;
    for (const AssetOperation &operation : operations)
        if (isDisposal(operation.kind))
            return Liquidated + int(operation.kind) - int(OperationKind::Liquidation);
    return status == Prepared ? Accepted : status > NotInUse ? InUse : status;
}

// --- Months as rows

static constexpr std::pair<const char *, Currency PlanMonth::*> sumColumns[]{
    {"Wartosc BO", &PlanMonth::valueBefore},
    {"Zwiekszenie war.", &PlanMonth::valueAdded},
    {"Zmniejszenie war.", &PlanMonth::valueTaken},
    {"Wartosc BZ", &PlanMonth::value},
    {"Kwota BO", &PlanMonth::before},
    {"Zwiekszenie am.", &PlanMonth::added},
    {"Zmniejszenie am.", &PlanMonth::taken},
    {"Amortyzacja roczna", &PlanMonth::ofYear},
    {"Kwota BZ", &PlanMonth::depreciation},
    {"Plan. wartosc ksiegowa", &PlanMonth::plannedBookValue},
};

static PlanMonth readMonth(const Row &row, Track track)
{
    const auto value = [&](const char *column) { return row[nameIn(track, column)]; };
    const auto amount = [&](const char *column) {
        return value(column).isNull() ? std::nullopt : std::optional(value(column).asCurrency());
    };
    PlanMonth month{.month = {row["Rok"].asInteger(), row["Miesiac"].asInteger()},
                    .plan = amount("Plan"),
                    .writtenOff = amount("Amortyzacja"),
                    .rate = value("Stawka %").value().toDouble(),
                    .factor = value("Wspolczynnik").value().toDouble()};
    month.typed = month.plan && value("Stawka %").isNull();
    for (const auto &[column, sum] : sumColumns)
        month.*sum = value(column).asCurrency();
    return month;
}

static ColumnValues writtenMonth(const PlanMonth &month, Track track)
{
    ColumnValues values{{nameIn(track, "Plan"), money(month.plan)},
                        {nameIn(track, "Amortyzacja"), money(month.writtenOff)},
                        {nameIn(track, "Stawka %"), month.typed ? QVariant() : month.rate},
                        {nameIn(track, "Wspolczynnik"), month.factor}};
    for (const auto &[column, sum] : sumColumns)
        values.emplaceBack(nameIn(track, column), QVariant::fromValue(month.*sum));
    const QVariant share = percentOf(month.depreciation, month.value);
    values.emplaceBack(nameIn(track, "Wspolczynnik am. %"), share.isNull() ? QVariant(0) : share);
    values.emplaceBack(nameIn(track, "Wartosc ksiegowa"),
                       money(month.value.isZero() ? Currency() : month.value - month.depreciation));
    return values;
}

static ColumnValues writtenMonth(const BookMonth &month)
{
    ColumnValues values{{"Rok", month.month().rok},
                        {"Miesiac", month.month().miesiac},
                        {"@I_NR_DOWODU", month.document == 0 ? QVariant() : month.document},
                        {"Nr dowodu", month.documentNumber}};
    for (const Track track : tracks)
        values += writtenMonth(month.tracks[track], track);
    return values;
}

bool BookMonth::isWrittenOff(TrackMask mask) const
{
    return std::ranges::any_of(::tracks, [&](Track track) { return mask & maskOf(track) && tracks[track].writtenOff; });
}

bool BookMonth::isMissing(Track track) const
{
    const PlanMonth &planned = tracks[track];
    return planned.plan && !planned.plan->isZero() && !planned.writtenOff;
}

/// Old books can have a month twice: the same once more, or a further write-off.
static void mergeDoubled(BookMonth &month, const BookMonth &again)
{
    for (const Track track : tracks) {
        PlanMonth &first = month.tracks[track];
        const PlanMonth &second = again.tracks[track];
        if (second.writtenOff && (first.writtenOff != second.writtenOff || first.plan != second.plan))
            first.writtenOff = first.writtenOff.value_or(Currency()) + *second.writtenOff;
    }
}

// --- The book

AssetBook::AssetBook(int ofAsset) : asset(ofAsset)
{
    m_card = StoredRows("ST", R"("@I"=?1)", {asset}).value(0);
    m_operationRows = StoredRows("OPERACST", R"("@I_ST"=?1 ORDER BY "Data","@I")", {asset});
    for (const Row &row : m_operationRows)
        for (const Track track : tracks)
            m_operations[track] << operationOf(row, isSeparate() ? track : BalanceTrack);
    for (const Row &row : StoredRows("AMORTST", R"("@I_ST"=?1 ORDER BY "Rok","Miesiac","@I")", {asset}))
        m_stored.push_back({row["@I"].asInteger(),
                            row["@I_NR_DOWODU"].asInteger(),
                            row["Nr dowodu"].asString(),
                            {readMonth(row, BalanceTrack), readMonth(row, TaxTrack)}});
    for (const BookMonth &row : m_stored)
        if (m_months.empty() || m_months.back().month() != row.month())
            m_months.push_back(row);
        else
            mergeDoubled(m_months.back(), row);
}

QString AssetBook::shoutedName() const
{
    return PolishUpperCase(m_card["Skrot"].asString());
}

bool AssetBook::isSeparate() const
{
    return m_card["Oddzielna amortyzacja"].asBoolean();
}

int AssetBook::find(TRokMiesiac month) const
{
    const auto found = std::ranges::find(m_months, month, &BookMonth::month);
    return found == m_months.end() ? -1 : int(found - m_months.begin());
}

TrackMask AssetBook::widened(TrackMask mask) const
{
    return mask == NoTrack || isSeparate() ? mask : BothTracks;
}

bool AssetBook::lacksEarlier(TRokMiesiac month, TrackMask mask) const
{
    return std::ranges::any_of(m_months, [&](const BookMonth &earlier) {
        return earlier.month() < month
            && ((mask & InBalance && earlier.isMissing(BalanceTrack)) || (mask & InTax && earlier.isMissing(TaxTrack)));
    });
}

bool AssetBook::hasLater(TRokMiesiac month, TrackMask mask) const
{
    return std::ranges::any_of(
        m_months, [&](const BookMonth &later) { return later.month() > month && later.isWrittenOff(mask); });
}

std::vector<BookMonth> AssetBook::bookedFrom(TRokMiesiac month) const
{
    std::vector<BookMonth> booked;
    for (const BookMonth &row : m_months)
        if (row.month() >= month && row.document != 0)
            booked.push_back(row);
    return booked;
}

std::optional<TRokMiesiac> AssetBook::writeOff(TRokMiesiac month, TrackMask mask)
{
    std::optional<TRokMiesiac> first;
    for (BookMonth &row : m_months)
        for (const Track track : tracks) {
            PlanMonth &planned = row.tracks[track];
            if (row.month() > month || !(widened(mask) & maskOf(track)) || planned.writtenOff || !planned.plan)
                continue;
            planned.writtenOff = planned.plan;
            first = first.value_or(row.month());
        }
    return first;
}

bool AssetBook::undoFrom(TRokMiesiac month, TrackMask mask)
{
    bool any = false;
    for (BookMonth &row : m_months) {
        if (row.month() < month)
            continue;
        any = any || row.isWrittenOff(widened(mask));
        for (const Track track : tracks)
            if (widened(mask) & maskOf(track))
                row.tracks[track].writtenOff = {};
        if (!row.isWrittenOff(BothTracks)) {
            row.document = 0;
            row.documentNumber.clear();
        }
    }
    return any;
}

void AssetBook::setDocument(TRokMiesiac month, int document, const QString &number)
{
    BookMonth &row = m_months.at(find(month));
    row.document = document;
    row.documentNumber = number;
}

DepreciationTerms AssetBook::terms(Track track) const
{
    const auto value = [&](const char *column) { return m_card[nameIn(isSeparate() ? track : BalanceTrack, column)]; };
    return {.method = DepreciationMethod(value("Metoda").asInteger()),
            .periodicity = Periodicity(value("Odpisy").asInteger()),
            .rate = value("Stawka %").value().toDouble(),
            .factor = value("Wspolczynnik").value().toDouble(),
            .inMonthOfDisposal = GetFirmBoolean("OdpisWMiesiacuLikwidacji")};
}

/// As the card shows it: that of the first year where the write-offs decline.
static std::optional<Currency> monthlyAmount(const DepreciationTerms &terms, const AssetWorth &worth)
{
    return MonthlyWriteOff(terms.method, worth.value, worth.rate.value_or(terms.rate),
                           worth.factor.value_or(terms.factor));
}

bool AssetBook::canBePlanned() const
{
    return std::ranges::any_of(tracks, [this](Track track) {
        const DepreciationTerms terms = this->terms(track);
        const AssetWorth worth = worthAfter(m_operations[track]);
        return monthlyAmount(terms, worth).value_or(Currency()).sign() > 0;
    });
}

bool AssetBook::declinesIn(int year, Track track) const
{
    const DepreciationTerms terms = this->terms(track);
    if (terms.method != DepreciationMethod::Declining && terms.method != DepreciationMethod::Declining30)
        return false;
    const PlanMonth *before = nullptr; // the last month before that year
    for (const BookMonth &row : m_months)
        if (row.month().rok < year)
            before = &row.tracks[track];
    return !before || before->plannedBookValue.toDouble() * before->factor >= before->value.toDouble() - 1e-6;
}

void AssetBook::plan()
{
    const bool anyDone =
        std::ranges::any_of(m_months, [](const BookMonth &row) { return row.isWrittenOff(BothTracks); });
    const bool accepted = std::ranges::any_of(
        m_operations[BalanceTrack], [](const AssetOperation &one) { return one.kind == OperationKind::Acceptance; });
    if (anyDone && !accepted)
        return; // books that came over without it keep their write-offs as they are
    std::array<QList<PlanMonth>, 2> plans;
    if (anyDone || canBePlanned()) {
        const auto planTrack = [this](Track track, std::optional<TRokMiesiac> until) {
            QList<PlanMonth> decided;
            for (const BookMonth &row : m_months)
                decided << row.tracks[track];
            return depreciationPlan(terms(track), m_operations[track], decided, until);
        };
        plans[BalanceTrack] = planTrack(BalanceTrack, {});
        plans[TaxTrack] = isSeparate() ? planTrack(TaxTrack, {}) : plans[BalanceTrack];
        for (const Track track : tracks) // a month has one row for both
            if (const auto &other = plans[1 - track]; plans[track].size() < other.size())
                plans[track] = planTrack(track, other.last().month);
    }
    std::vector<BookMonth> months;
    for (qsizetype i = 0; i < plans[BalanceTrack].size(); ++i) {
        BookMonth row{.tracks = {plans[BalanceTrack][i], plans[TaxTrack][i]}};
        if (const int place = find(row.month()); place >= 0) {
            row.id = m_months[place].id;
            row.document = m_months[place].document;
            row.documentNumber = m_months[place].documentNumber;
        }
        months.push_back(row);
    }
    m_months = std::move(months);
}

// --- Storing

void AssetBook::store()
{
    plan();
    Transaction together(database(), folderOf("AMORTST"));
    std::vector<int> kept;
    for (BookMonth &row : m_months) {
        const auto stored = std::ranges::find(m_stored, row.id, &BookMonth::id);
        if (row.id == 0 || stored == m_stored.end())
            row.id = InsertRow("AMORTST", ColumnValues{{"@I_ST", asset}} + writtenMonth(row));
        else if (*stored != row) {
            const ColumnValues before = writtenMonth(*stored);
            ColumnValues now = writtenMonth(row);
            now.removeIf([&](const auto &value) { return before.contains(value); });
            UpdateRow("AMORTST", row.id, now);
        }
        kept.push_back(row.id);
    }
    for (const BookMonth &row : m_stored)
        if (std::ranges::find(kept, row.id) == kept.end())
            database().exec(R"(DELETE FROM firm."AMORTST" WHERE "@I"=?1)", {row.id});
    storeCard();
    together.commit();
    m_stored = m_months;
}

/// What the card shows of one track.
ColumnValues AssetBook::reckoned(Track track) const
{
    const DepreciationTerms terms = this->terms(track);
    const QList<AssetOperation> &operations = m_operations[track];
    const AssetWorth worth = worthAfter(operations);
    const auto number = [](double value) { return value == 0 ? QVariant() : value; };
    const auto sum = [&](Currency amount) { return operations.isEmpty() ? QVariant() : QVariant::fromValue(amount); };
    Currency planned, written = worth.depreciation;
    std::optional<TRokMiesiac> first, last, lastDone;
    for (const BookMonth &row : m_months) {
        const PlanMonth &month = row.tracks[track];
        if (month.plan && !month.plan->isZero()) {
            planned += *month.plan;
            first = first.value_or(month.month);
            last = month.month;
        }
        if (month.writtenOff) {
            written += *month.writtenOff;
            lastDone = month.month;
        }
    }
    const bool disposed = std::ranges::any_of(operations, isDisposal, &AssetOperation::kind);
    const Currency bookValue = disposed ? Currency() : worth.value - written;
    const auto endOf = [](const std::optional<TRokMiesiac> &month) {
        return month ? QVariant(month->LastDayDate()) : QVariant();
    };
    return {
        {nameIn(track, "Stawka %"), number(worth.rate.value_or(terms.rate))},
        {nameIn(track, "Wspolczynnik"), number(worth.factor.value_or(terms.factor))},
        {nameIn(track, "Wartosc zaktualizowana"), sum(worth.value)},
        {nameIn(track, "Odpis miesieczny"), money(monthlyAmount(terms, worth))},
        {nameIn(track, "Planowany odpis"), sum(planned)},
        {nameIn(track, "Dotychczasowy odpis"), sum(written)},
        {nameIn(track, "Wsp amortyzacji %"), percentOf(written, worth.value)},
        {nameIn(track, "Wartosc ksiegowa"), sum(bookValue)},
        {nameIn(track, "Czas eksploatacji"),
         first ? QVariant((last->rok - first->rok) * 12 + last->miesiac - first->miesiac + 1) : QVariant()},
        {nameIn(track, "Data zamortyzowania"), endOf(last)},
        {nameIn(track, "Ostatni odpis"), endOf(lastDone)},
        {nameIn(track, "Zamortyzowany"), !operations.isEmpty() && bookValue.isZero()},
    };
}

/// What the card repeats from its operations: when and at what value the asset came, where it is, and who has it.
ColumnValues AssetBook::fromOperations() const
{
    using enum OperationKind;
    ColumnValues values{{"Status", statusAfter(m_operations[BalanceTrack], m_card["Status"].asInteger())}};
    QVariant accepted, disposed;
    for (const Row &row : m_operationRows) {
        const auto kind = OperationKind(row["Rodzaj"].asInteger());
        if (kind == Acceptance) {
            accepted = row["Data"].value();
            for (const Track track : tracks)
                values.emplaceBack(nameIn(track, "Wartosc poczatkowa"),
                                   row[nameIn(isSeparate() ? track : BalanceTrack, "Wartosc")].value());
        }
        if (kind == Acceptance || kind == Move)
            values.emplaceBack("@I_Lokalizacji", row["@I_Lokalizacji"].value());
        if (kind == Acceptance || kind == NewPerson)
            values.emplaceBack("@I_Osoby", row["@I_Osoby"].value());
        if (isDisposal(kind))
            disposed = row["Data"].value();
    }
    return values + ColumnValues{{"Data przyjecia", accepted}, {"Data likwidacji", disposed}};
}

void AssetBook::storeCard()
{
    ColumnValues values = fromOperations();
    for (const Track track : tracks)
        values += reckoned(track);

    UseCountChanges uses;
    for (const auto &[column, table] : {std::pair{"@I_Lokalizacji", "LOKAL"}, std::pair{"@I_Osoby", "OSOBY"}})
        for (const auto &[name, value] : values)
            if (name == column && value.toInt() != m_card[column].asInteger()) {
                uses.add(folderOf("ST"), table, m_card[column].asInteger(), -1);
                uses.add(folderOf("ST"), table, value.toInt(), 1);
                m_card.set(column, value);
            }
    const UsesCountedByHand counted(database());
    UpdateChanged("ST", StoredRows("ST", R"("@I"=?1)", {asset}).value(0), values);
    uses.apply(database(), folderOf("ST"));
}
