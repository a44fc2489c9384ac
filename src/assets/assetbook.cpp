#include "assets/assetbook.h"

#include "assets/writeofftext.h"
#include "base/clock.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/relations.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"
#include "engine/statement.h"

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

/// What a row has in each track: these, then `sumColumns`, then `shareColumns`.
static constexpr std::array typedColumns{"Plan", "Amortyzacja", "Stawka %", "Wspolczynnik"};
static constexpr std::array shareColumns{"Wspolczynnik am. %", "Wartosc ksiegowa"};

/// The columns of a row after its asset and its month, in the order in which rows are read and written.
static const QStringList &monthColumns()
{
    static const QStringList columns = [] {
        QStringList names{"@I_NR_DOWODU", "Nr dowodu"};
        for (const Track track : tracks) {
            for (const char *column : typedColumns)
                names << nameIn(track, column);
            for (const auto &[column, sum] : sumColumns)
                names << nameIn(track, column);
            for (const char *column : shareColumns)
                names << nameIn(track, column);
        }
        return names;
    }();
    return columns;
}

static PlanMonth readMonth(const Statement &row, TRokMiesiac of, int column)
{
    const auto amount = [&] {
        const QVariant value = row.value(column++, FieldType::Currency);
        return value.isNull() ? std::nullopt : std::optional(value.value<Currency>());
    };
    PlanMonth month{.month = of, .plan = amount(), .writtenOff = amount()};
    const QVariant rate = row.value(column++);
    month.typed = month.plan && rate.isNull();
    month.rate = rate.toDouble();
    month.factor = row.value(column++).toDouble();
    for (const auto &[name, sum] : sumColumns)
        month.*sum = amount().value_or(Currency());
    return month;
}

static std::vector<BookMonth> readMonths(int asset)
{
    static const QString columns = monthColumns().join(R"(",")");
    Statement row(database(),
                  R"(SELECT "@I","Rok","Miesiac",")" + columns
                      + R"(" FROM firm."AMORTST" WHERE "@I_ST"=?1 ORDER BY "Rok","Miesiac","@I")");
    row.bind(1, qint64(asset));
    const int ofTrack = int(typedColumns.size() + std::size(sumColumns) + shareColumns.size());
    std::vector<BookMonth> months;
    while (row.step()) {
        const TRokMiesiac month{int(row.integer(1)), int(row.integer(2))};
        months.push_back({int(row.integer(0)),
                          row.value(3).isNull() ? std::nullopt : std::optional(int(row.integer(3))),
                          row.value(4).toString(),
                          {readMonth(row, month, 5), readMonth(row, month, 5 + ofTrack)}});
    }
    return months;
}

/// The values of `monthColumns`.
static QVariantList writtenMonth(const BookMonth &month)
{
    QVariantList values{month.document ? QVariant(*month.document) : QVariant(), month.documentNumber};
    for (const PlanMonth &planned : month.tracks) {
        values << money(planned.plan) << money(planned.writtenOff) << (planned.typed ? QVariant() : planned.rate)
               << planned.factor;
        for (const auto &[column, sum] : sumColumns)
            values << QVariant::fromValue(planned.*sum);
        const QVariant share = percentOf(planned.depreciation, planned.value);
        values << (share.isNull() ? QVariant(0) : share)
               << money(planned.value.isZero() ? Currency() : planned.value - planned.depreciation);
    }
    return values;
}

static int insertMonth(int asset, const BookMonth &month)
{
    const QStringList &columns = monthColumns();
    const QVariantList written = writtenMonth(month);
    ColumnValues values{{"@I_ST", asset}, {"Rok", month.month().rok}, {"Miesiac", month.month().miesiac}};
    for (qsizetype i = 0; i < columns.size(); ++i)
        values.emplaceBack(columns[i], written[i]);
    return insertRow("AMORTST", values);
}

/// All columns by one statement: a write-off changes the sums of every later month.
static void updateMonth(const BookMonth &month)
{
    static const QString sql = [] {
        QStringList changes;
        for (const QString &column : monthColumns())
            changes << quotedName(column) + QString("=?%1").arg(changes.size() + 2);
        return "UPDATE firm.\"AMORTST\" SET " + changes.join(',') + R"( WHERE "@I"=?1)";
    }();
    database().exec(sql, QVariantList{month.id} + writtenMonth(month));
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

void BookMonth::leaveDocument()
{
    if (isBooked())
        document = -*document;
    documentNumber.clear();
}

/// Old books can have a month twice: the same once more, or a further write-off.
static void mergeDoubled(BookMonth &month, const BookMonth &again)
{
    if (!month.isBooked()) {
        month.document = again.document;
        month.documentNumber = again.documentNumber;
    }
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
    m_card = storedRows("ST", R"("@I"=?1)", {asset}).value(0);
    takeOperations(storedRows("OPERACST", R"("@I_ST"=?1 ORDER BY "Data","@I")", {asset}));
    m_stored = readMonths(asset);
    for (const BookMonth &row : m_stored)
        if (m_months.empty() || m_months.back().month() != row.month())
            m_months.push_back(row);
        else
            mergeDoubled(m_months.back(), row);
    m_typed = TypedPlans::fromText(m_card["@Wpisane"].asString());
    for (const BookMonth &row : m_months) // earlier versions noted them in the plan alone
        for (const Track track : tracks)
            if (const PlanMonth &month = row.tracks[track]; month.typed)
                m_typed.tracks[track].try_emplace(month.month, *month.plan);
    for (BookMonth &row : m_months) // a write-off that the user cleared in the list leaves its document behind
        if (!row.isWrittenOff(BothTracks))
            row.leaveDocument();
}

void AssetBook::takeOperations(const QList<Row> &rows)
{
    m_operationRows = rows;
    for (const Track track : tracks) {
        m_operations[track].clear();
        for (const Row &row : rows)
            m_operations[track] << operationOf(row, isSeparate() ? track : BalanceTrack);
    }
}

QString AssetBook::shoutedName() const
{
    return PolishUpperCase(m_card["Skrot"].asString());
}

bool AssetBook::isSeparate() const
{
    return m_card["Oddzielna amortyzacja"].asBoolean();
}

bool AssetBook::hasEqualTracks() const
{
    return std::ranges::all_of(
        m_months, [](const BookMonth &month) { return month.tracks[BalanceTrack] == month.tracks[TaxTrack]; });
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

Currency AssetBook::writtenOffBeyond(QList<Row> rows, Track track) const
{
    std::ranges::sort(rows, {}, [](const Row &row) { return std::pair(row["Data"].asDate(), row["@I"].asInteger()); });
    Currency written;
    TRokMiesiac last;
    for (const BookMonth &month : m_months)
        if (const auto done = month.tracks[track].writtenOff) {
            written += *done;
            last = month.month();
        }
    QList<AssetOperation> operations;
    for (const Row &row : std::as_const(rows))
        operations << operationOf(row, isSeparate() ? track : BalanceTrack);
    return written.isZero() ? Currency() : std::max(Currency(), written - leastToWriteOff(operations, last));
}

void AssetBook::refuseBelowWrittenOff(const QList<Row> &rows) const
{
    for (const Track track : tracks)
        if (const Currency missing = writtenOffBeyond(rows, track); !missing.isZero())
            throw Error("Wartość środka nie może być mniejsza od kwoty, która została już odpisana (brakuje "
                        + formatAmount(missing) + ").");
}

std::vector<BookMonth> AssetBook::bookedFrom(TRokMiesiac month) const
{
    std::vector<BookMonth> booked;
    for (const BookMonth &row : m_months)
        if (row.month() >= month && row.isBooked())
            booked.push_back(row);
    return booked;
}

std::set<int> AssetBook::documents() const
{
    std::set<int> documents;
    for (const auto &[month, document] : m_typed.documents)
        documents.insert(std::abs(document));
    for (const BookMonth &row : m_months)
        documents.insert(std::abs(row.document.value_or(0)));
    return documents;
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
        if (!row.isWrittenOff(widened(mask)))
            continue;
        any = true;
        for (const Track track : tracks)
            if (widened(mask) & maskOf(track))
                row.tracks[track].writtenOff = {};
        row.leaveDocument(); // it booked both tracks at once
    }
    dropZeros();
    return any;
}

/// Months of 0 are written off on the way to the first amount. Without one they would go on closing the time up to
/// them.
void AssetBook::dropZeros()
{
    for (const Track track : tracks) {
        const auto amount = [track](const BookMonth &row) { return row.tracks[track].writtenOff.value_or(Currency()); };
        if (std::ranges::all_of(m_months, &Currency::isZero, amount))
            for (BookMonth &row : m_months)
                row.tracks[track].writtenOff = {};
    }
}

void AssetBook::takeTyped(TRokMiesiac month, TrackMask mask)
{
    const int place = find(month);
    for (const Track track : tracks) {
        if (!(widened(mask) & maskOf(track)))
            continue;
        m_typed.tracks[track].erase(month);
        if (const PlanMonth *row = place < 0 ? nullptr : &m_months[place].tracks[track]; row && row->typed)
            m_typed.tracks[track][month] = *row->plan;
    }
}

/// What the plan of a track may not change: write-offs, and what the user typed.
QList<PlanMonth> AssetBook::decided(Track track) const
{
    std::map<TRokMiesiac, PlanMonth> months;
    for (const BookMonth &row : m_months)
        months[row.month()] = row.tracks[track];
    for (const auto &[month, amount] : m_typed.tracks[track])
        if (PlanMonth &row = months[month]; !row.writtenOff)
            row = {.month = month, .plan = amount, .typed = true, .rate = row.rate, .factor = row.factor};
    QList<PlanMonth> decided;
    for (const auto &[month, row] : months)
        decided << row;
    return decided;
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
            return depreciationPlan(terms(track), m_operations[track], decided(track), until);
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
        } else if (const auto left = m_typed.documents.extract(row.month())) {
            row.document = hasRows(R"(firm."DOWWEW" WHERE "@I"=?1)", {-left.mapped()}) ? left.mapped() : 0;
        }
        months.push_back(row);
    }
    std::swap(m_months, months);
    for (const BookMonth &row : months)
        if (row.document && find(row.month()) < 0)
            m_typed.documents[row.month()] = *row.document;
}

// --- Storing

void AssetBook::store()
{
    plan();
    Transaction together(database(), folderOf("AMORTST"));
    std::vector<int> kept;
    bool isChanged = false;
    for (BookMonth &row : m_months) {
        const auto stored = std::ranges::find(m_stored, row.id, &BookMonth::id);
        if (row.id == 0 || stored == m_stored.end()) {
            row.id = insertMonth(asset, row);
        } else if (*stored != row) {
            updateMonth(row);
            isChanged = true;
        }
        kept.push_back(row.id);
    }
    for (const BookMonth &row : m_stored)
        if (std::ranges::find(kept, row.id) == kept.end())
            database().exec(R"(DELETE FROM firm."AMORTST" WHERE "@I"=?1)", {row.id});
    storeCard();
    if (isChanged && m_disposalsFollow) // an older archive has its write-offs as they were
        updateRow("ST", asset, {{"@F6", CurrentUserNumber()}, {"@F6DataCzas", Clock::now()}});
    if (m_disposalsFollow)
        followInDocuments();
    together.commit();
    m_stored = m_months;
}

void AssetBook::renew()
{
    m_disposalsFollow = false;
    store();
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
    return values
        + ColumnValues{{"Data przyjecia", accepted}, {"Data likwidacji", disposed}, {"@Wpisane", m_typed.toText()}};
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
    const Row stored = storedRows("ST", R"("@I"=?1)", {asset}).value(0);
    const UsesCountedByHand counted(database());
    updateChanged("ST", stored, values);
    uses.apply(database(), folderOf("ST"));
    m_card = storedRows("ST", R"("@I"=?1)", {asset}).value(0);
    if (m_disposalsFollow)
        followWriteOffs(stored);
}

/// The document of a liquidation or transfer tells what was left of the asset. The last write-off may come after it;
/// what the user typed there stays.
void AssetBook::followWriteOffs(const Row &before) const
{
    const auto left = [](const Row &card, Track track) {
        return card[nameIn(track, "Wartosc zaktualizowana")].asCurrency()
            - card[nameIn(track, "Dotychczasowy odpis")].asCurrency();
    };
    for (const Row &row : m_operationRows)
        if (const auto kind = OperationKind(row["Rodzaj"].asInteger()); isDisposal(kind) && kind != OperationKind::Sale)
            for (const Track track : tracks)
                if (const QString column = nameIn(track, "WartoscSprz");
                    row[column].asCurrency() == left(before, track))
                    updateChanged("OPERACST", row, {{column, QVariant::fromValue(left(m_card, track))}});
}

/// What a write-off's document says of the asset's value is as true as the write-off, but for what was typed there.
void AssetBook::followInDocuments() const
{
    const auto amounts = [](const BookMonth &month) {
        return std::pair(month.tracks[BalanceTrack].writtenOff, month.tracks[TaxTrack].writtenOff);
    };
    for (const BookMonth &before : m_stored) {
        const int place = find(before.month());
        if (!before.isBooked() || place < 0 || m_months[std::size_t(place)] == before
            || amounts(m_months[std::size_t(place)]) != amounts(before))
            continue;
        database().exec(R"(UPDATE firm."DOWWEW" SET "Tresc"=?1 WHERE "@I"=?2 AND "Tresc"=?3)",
                        {WriteOffDescription(*this, m_months[std::size_t(place)]), *before.document,
                         WriteOffDescription(*this, before)});
    }
}
