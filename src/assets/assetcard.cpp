/*
 * Keeps the card of an asset consistent from typing to storing. bind() hangs the rules on the
 * events of tblST: changed fields fill the tax columns, the reckoned values and the inventory
 * number. Before a post, check() refuses or asks, and notes in m_planAnew and m_setBefore what
 * must follow. After the write, stored() acts on these notes: it accepts the asset with a first
 * operation or plans its AssetBook anew, then moves the parts of its set. m_accepted carries the
 * news of an acceptance on to afterPost.
 */
#include "assets/assetcard.h"

#include "assets/writeoffquestions.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/relations.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"
#include "engine/condition.h"

// Values of "Komplet". The SQL texts below repeat 1 and 2 as literals, so a change here must be
// made there too.
enum SetMembership { Alone = 0, MainPart = 1, Part = 2 };
// Values of "Rodzaj".
enum AssetKind { FixedAsset = 0, Intangible = 1, LowValue = 2 };

/// Columns that are typed for the balance track, and hold for taxes too while there is one track.
static const QStringList twins{"Metoda", "Odpisy", "Stawka %", "Wspolczynnik", "Wartosc poczatkowa"};

// Asks the database and not the card, so an asset with a typed but not yet stored date has none.
static bool hasOperations(const QzTable &assets)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."OPERACST" WHERE "@I_ST"=?1 LIMIT 1)", {assets["@I"].asInteger()})
                .isNull();
}

// A write-off in one track is enough, even when the other has none.
static bool isWrittenOff(const QzTable &assets)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."AMORTST"
                          WHERE "@I_ST"=?1 AND ("Amortyzacja" IS NOT NULL OR "Amortyzacja P" IS NOT NULL) LIMIT 1)",
                       {assets["@I"].asInteger()})
                .isNull();
}

// Null when no kind is chosen or its row has no rate; takeRateOfKind() then leaves the typed rates
// as they are.
static QVariant rateOfKind(const QzTable &assets)
{
    return database().value(R"(SELECT "Stawka%" FROM bin."RKST" WHERE "@I"=?1)", {assets["@I_KST"].asInteger()});
}

static bool isChanged(const QzTable &row, const QString &column)
{
    return row[column].value() != row[column].oldValue();
}

void AssetCards::bind()
{
    // Status, set, date and number are set for all new cards. With FillFromBuffer the rest is left
    // as it was filled in. "Komplet" is reset before number(), which numbers with regard to that
    // column.
    tblST.on.newRecord += [this] {
        for (const char *column : {"Status", "Komplet"})
            tblST[column] = 0;
        tblST["Data przyjecia"] = WorkingDate();
        number();
        if (tblST.FillFromBuffer)
            return;
        for (const char *column : {"Rodzaj", "Odpisy", "Odpisy P"})
            tblST[column] = 0;
        tblST["Oddzielna amortyzacja"] = false;
        tblST["Metoda"] = int(DepreciationMethod::StraightLine);
        tblST["Wspolczynnik"] = 1.0;
    };
    tblST["Nazwa"].onChange += [this](const Field &name) {
        if (tblST["Skrot"].isNull())
            tblST["Skrot"] = MemoFieldLine(name, 1);
    };
    // Both tracks listen to the same five columns, the tax track under the names with its suffix,
    // and a change reckons that track alone.
    for (const Track track : tracks)
        for (const char *column :
             {"Metoda", "Stawka %", "Wspolczynnik", "Wartosc zaktualizowana", "Dotychczasowy odpis"})
            tblST[column + PVariantSuffix(track)].onChange += [this, track](const Field &field) {
                // The filter keeps "Wartosc zaktualizowana" and "Dotychczasowy odpis" out of the
                // copying, though they share this handler.
                if (track == BalanceTrack && twins.contains(field.name()))
                    typed(field);
                reckon(track);
            };
    // reckon() reads none of these four, so copying them for the tax track is enough.
    for (const char *column : {"Odpisy", "Wartosc poczatkowa", "Wsp amortyzacji %", "Odpis miesieczny"})
        tblST[column].onChange += [this](const Field &field) { typed(field); };
    tblST["Oddzielna amortyzacja"].onChange += [this](const Field &separate) {
        // Turning this off overwrites the tax columns, and mirrorTracks() saves them first.
        // Turning it on again brings the saved values back, so a mistaken click loses nothing
        // while the card is being edited.
        if (!separate.asBoolean())
            return mirrorTracks();
        for (const auto &[column, value] : std::exchange(m_taxTrack, {})) // it was typed already
            tblST[column].setValue(value);
    };
    tblST["Rodzaj"].onChange += [this](const Field &kind) {
        if (kind.asInteger() == Intangible)
            tblST["@I_KST"].clear();
        // Once something is written off the method stays, as refuseMethodChange() would otherwise
        // refuse to store the card.
        if (kind.asInteger() == LowValue && !isWrittenOff(tblST))
            tblST["Metoda"] = int(DepreciationMethod::OneOff);
        nameInventoryNumber();
    };
    // Remembers the rate of the kind as editing begins, by which takeRateOfKind() tells a rate
    // typed by hand from one that came with the kind. Tax values saved for the card edited before
    // must not get into this one.
    tblST.on.afterInsert += tblST.on.afterEdit += [this] {
        m_rateOfKind = rateOfKind(tblST);
        m_taxTrack.clear();
    };
    // After the first operation another kind no longer touches the rates; the inventory number
    // follows it still.
    tblST["@I_KST"].onChange += [this](const Field &) {
        if (!hasOperations(tblST))
            takeRateOfKind();
        nameInventoryNumber();
    };
    for (const char *column : {"Nr kolejny", "@I_Grupy"})
        tblST[column].onChange += [this](const Field &) { nameInventoryNumber(); };
    tblST["Nr ewidencyjny"].onChange += [this](const Field &number) { warnOfSameNumber(number); };
    // Validation refuses a wrong choice by throwing; taking over the group is left to the change.
    tblST["Komplet"].onValidate += [this](const Field &set) { checkSet(set); };
    tblST["Komplet"].onChange += [this](const Field &) { takeGroupOfSet(); };

    tblST.on.beforePost += [this] { check(); };
    tblST.inside.afterWrite += [this] { stored(); };
    tblST.on.calcFields += [this] {
        const auto [balance, tax] = m_writeOffs.CurrentPeriodWriteOffs(tblST["@I"].asInteger());
        tblST["AktualnyOdpis"] = balance;
        tblST["AktualnyOdpis P"] = tax;
    };
    tblST.on.afterPost += [this] {
        tblST.RefreshKeepPosition();
        for (QzTable *detail : {&tblOperacST, &tblDokST})
            detail->showWritten();
        m_writeOffs.showChangedPlan();
        m_numbers.ShowWarning();
        // The exchange clears the flag, so the warning comes after the post that accepted the
        // asset and not again after later ones.
        if (std::exchange(m_accepted, false))
            m_writeOffs.WarnPlanNotCreated();
    };
    tblST.on.beforeDelete += [this] { checkDelete(); };
}

// --- What is typed

void AssetCards::typed(const Field &field)
{
    // With one track "Stawka %" goes to "Stawka % P" as well; with separate tracks the tax column
    // keeps its own value.
    if (!tblST["Oddzielna amortyzacja"].asBoolean())
        tblST[field.name() + PVariantSuffix(TaxTrack)] = field;
}

/// One that was typed stays unless its user agrees.
void AssetCards::takeRateOfKind()
{
    const QVariant rate = rateOfKind(tblST);
    if (rate.isNull())
        return;
    // The new rate is remembered before the question, so it counts as the rate of the kind even if
    // the user keeps his own. Example: with 20 remembered and 20 in the field, a kind with 10
    // replaces it silently; with 25 in the field the user is asked.
    const QVariant before = std::exchange(m_rateOfKind, rate);
    const auto percent = [](const QVariant &of) { return QString::number(of.toDouble()).replace('.', ',') + '%'; };
    // Asks once at most, about the first track whose rate is neither empty, nor the former rate of
    // the kind, nor the new one.
    for (const Track track : tracks)
        if (const QVariant now = tblST["Stawka %" + PVariantSuffix(track)].value();
            !now.isNull() && now != before && now != rate) {
            // An import can't be asked, so it keeps the typed rate. A refusal leaves both tracks
            // alone, also one whose rate wasn't typed by hand.
            if (m_modes.ImportMode
                || !agrees("Wpisano stawkę " + percent(now) + ", a dla tego rodzaju KŚT jest to " + percent(rate)
                               + ". Zmienić wpisaną stawkę?",
                           false))
                return;
            break;
        }
    for (const Track track : tracks)
        tblST["Stawka %" + PVariantSuffix(track)].setValue(rate);
}

// Makes the tax track a copy of the balance track. The former tax values go to m_taxTrack, from
// which the handler of "Oddzielna amortyzacja" restores them.
void AssetCards::mirrorTracks()
{
    m_taxTrack.clear();
    for (const QString &column : twins) {
        Field &ofTax = tblST[column + PVariantSuffix(TaxTrack)];
        // Must come before the assignment, which overwrites the value being saved.
        m_taxTrack.emplaceBack(ofTax.name(), ofTax.value());
        ofTax = tblST[column];
    }
}

// Derives the shown values of one track from its value and what is written off so far. With 12000
// and 3000 the share is 25 percent and the book value 9000. An asset with a liquidation date has a
// book value of 0, whatever is left to write off.
void AssetCards::reckon(Track track)
{
    const auto field = [&](const char *column) -> Field & { return tblST[column + PVariantSuffix(track)]; };
    const Currency value = field("Wartosc zaktualizowana").asCurrency();
    const Currency written = field("Dotychczasowy odpis").asCurrency();
    const auto monthly = MonthlyWriteOff(DepreciationMethod(field("Metoda").asInteger()), value,
                                         field("Stawka %").asFloat(), field("Wspolczynnik").asFloat());
    // Leaves the three fields alone while there is neither a value nor a write-off. If just the
    // value is 0 they are reckoned, and the share is empty, as percentOf() has none for a whole of
    // 0.
    if (value.isZero() && written.isZero())
        return; // not accepted yet
    // Where MonthlyWriteOff() gives no amount the field is emptied, not set to 0.
    field("Odpis miesieczny").setValue(monthly ? QVariant::fromValue(*monthly) : QVariant());
    field("Wsp amortyzacji %").setValue(percentOf(written, value));
    field("Wartosc ksiegowa") = tblST["Data likwidacji"].isNull() ? value - written : Currency();
}

void AssetCards::nameInventoryNumber()
{
    // With the setting off, the number stays as the user typed it.
    if (!GetFirmBoolean("@STAutoNrEwid"))
        return;
    const QString group =
        database()
            .value(R"(SELECT "Symbol" FROM firm."GRUPY" WHERE "@I"=?1)", {tblST["@I_Grupy"].asInteger()})
            .toString();
    // Intangibles have no KŚT number, since choosing that kind clears "@I_KST"; "W" stands in its
    // place.
    const QString number =
        BuildInventoryNumber(tblST["Rodzaj"].asInteger() == Intangible ? "W" : tblST["Numer KST"].asString(), group,
                             tblST["Nr kolejny"].asInteger());
    setFieldIfChanged(tblST["Nr ewidencyjny"], number);
}

void AssetCards::warnOfSameNumber(const Field &number) const
{
    // A warning and no refusal: equal numbers can be stored. Copies are passed over, and the query
    // leaves out the asset itself.
    if (number.isNull() || tblST.copiedId() != 0)
        return;
    QString others;
    for (const auto &[name] : rowsOf<QString>(
             R"(SELECT "Skrot" FROM firm."ST" WHERE "Nr ewidencyjny"=?1 AND "@I"<>?2 ORDER BY "Skrot","@I")",
             {number.asString(), tblST["@I"].asInteger()}))
        others += name + "\r\n";
    if (!others.isEmpty())
        WarningMsg("Wpisany numer ewidencyjny (" + number.asString() + ") mają już środki:\r\n\r\n" + others);
}

/// The main part of the set with the number of the current asset; 0 for none.
int AssetCards::mainOfSet() const
{
    // Leaves out the asset itself, so that a main part doesn't find itself when it is checked
    // again.
    QString condition = R"("Nr kolejny"=?1 AND "Komplet"=1 AND "@I"<>?2)";
    QVariantList values{tblST["Nr kolejny"].asInteger(), tblST["@I"].asInteger()};
    // With this setting numbers run within a group, and the same number in another group is
    // another set. An asset without a group has NULL in the table and 0 on the card, hence the
    // coalesce.
    if (GetFirmBoolean("@STNrInGrupa")) {
        condition += R"( AND coalesce("@I_Grupy",0)=?3)";
        values << tblST["@I_Grupy"].asInteger();
    }
    // min() over no rows still answers one row, with NULL, which toInt() turns into 0.
    return database().value(R"(SELECT min("@I") FROM firm."ST" WHERE )" + condition, values).toInt();
}

/// A part belongs to the group of its main part, whatever was chosen.
void AssetCards::takeGroupOfSet()
{
    if (tblST["Komplet"].asInteger() != Part)
        return;
    if (const int main = mainOfSet(); main != 0)
        tblST["@I_Grupy"].setValue(database().value(R"(SELECT "@I_Grupy" FROM firm."ST" WHERE "@I"=?1)", {main}));
}

void AssetCards::checkSet(const Field &set) const
{
    if (tblST.copiedId() != 0)
        return;
    const QString number = tblST["Nr kolejny"].asString();
    // A set has one main part; a second with the same number is refused.
    if (set.asInteger() == MainPart && mainOfSet() != 0)
        throw Error("Główny element kompletu o numerze kolejnym " + number + " już istnieje.");
    if (set.asInteger() != Part)
        return;
    // Comes before the search, so that a missing number gets its own message and not that of a
    // main part not found.
    if (tblST["Nr kolejny"].asInteger() == 0)
        throw Error("Najpierw wpisz w polu NR KOLEJNY numer kolejny głównego elementu kompletu.");
    if (mainOfSet() == 0)
        throw Error("Nie znaleziono głównego elementu kompletu o numerze kolejnym " + number + ".");
}

// --- Before it is stored

/// Names of columns in both tracks, as they concern this asset.
static QStringList inTracks(const QzTable &assets, const QStringList &columns)
{
    QStringList names;
    // The balance columns always concern the asset, the tax columns while the tracks are separate
    // as the card stands now.
    for (const Track track : tracks)
        if (track == BalanceTrack || assets["Oddzielna amortyzacja"].asBoolean())
            for (const QString &column : columns)
                names << column + PVariantSuffix(track);
    return names;
}

void AssetCards::check()
{
    const bool separate = tblST["Oddzielna amortyzacja"].asBoolean();
    const auto has = [&](const QString &column) { return !tblST[column].isNull(); };
    const auto isNumber = [&](const QString &column) { return tblST[column].asFloat() != 0; };
    // Turning the separation off drops the tax columns from this list, but the switch is in it
    // itself, so that change is noticed too.
    const QStringList decisive = inTracks(tblST, twins) + QStringList{"Data przyjecia", "Oddzielna amortyzacja"};
    const bool bookkeeping = tblST.state() == DatasetState::Insert
        || std::ranges::any_of(decisive, [this](const QString &column) { return isChanged(tblST, column); });
    // A new card, or a change of what decides the depreciation, may not fall into a closed period;
    // a changed name or place passes.
    if (has("Data przyjecia") && bookkeeping) // notes and places may change later, too
        CheckClosedPeriod(RowOperation::Post, false, tblST["Data przyjecia"].asDate());

    refuseWithout(tblST, {{"Nazwa", has("Nazwa")}, {"Skrót", has("Skrot")}});
    // Once it is accepted, the card only shows what it is worth.
    const bool toBeAccepted = tblST.state() == DatasetState::Insert && has("Data przyjecia");
    if (tblST.state() == DatasetState::Insert && separate && !has("Wartosc poczatkowa P"))
        tblST["Wartosc poczatkowa P"] = tblST["Wartosc poczatkowa"]; // else taxes would know none
    const bool valued = has("Wartosc poczatkowa") || (separate && has("Wartosc poczatkowa P"));
    // The group comes first, because number() may number within it.
    takeGroupOfSet();
    number();
    // Questions are for a user at the screen, so an import goes without them. The date is asked
    // for once there is a value, and the value when a new card with a date is not a part of a set.
    if (!m_modes.ImportMode)
        askWithout(tblST,
                   {{"KŚT", tblST["Rodzaj"].asInteger() == Intangible || tblST["@I_KST"].asInteger() != 0, "@KST"},
                    {"Nr ewidencyjny", has("Nr ewidencyjny")},
                    {"Data przyjęcia", !valued || has("Data przyjecia")},
                    {"Wartość początkowa", valued || !toBeAccepted || tblST["Komplet"].asInteger() == Part},
                    {"Stawka %", isNumber("Stawka %")},
                    {"Współczynnik", isNumber("Wspolczynnik")},
                    {"Stawka % P", !separate || isNumber("Stawka % P")},
                    {"Współczynnik P", !separate || isNumber("Wspolczynnik P")}});
    refuseStatusChange();
    refuseMethodChange();
    askAboutMethods();

    // Noted for stored(), which plans the book anew if one of these changed.
    m_planAnew = tblST.state() == DatasetState::Edit
        && std::ranges::any_of(inTracks(tblST, {"Metoda", "Odpisy"}),
                               [this](const QString &column) { return isChanged(tblST, column); });
    // The parts still carry the former number and group, by which moveSet() finds them. For other
    // cards the key stays empty and moves nothing.
    m_setBefore = {};
    if (tblST.state() == DatasetState::Edit && tblST["Komplet"].asInteger() == MainPart)
        m_setBefore = {tblST["Nr kolejny"].oldValue().toInt(), tblST["@I_Grupy"].oldValue().toInt()};
}

/// Acceptance, sale and liquidation are operations. Only whether an asset is in use can be typed.
void AssetCards::refuseStatusChange() const
{
    if (tblST.state() != DatasetState::Edit || !isChanged(tblST, "Status"))
        return;
    // The range of statuses between which the user may choose; the others come from operations.
    const auto isKept = [](int status) { return status >= 1 && status <= 3; };
    const int before = tblST["Status"].oldValue().toInt(), now = tblST["Status"].asInteger();
    const bool hasBook = hasOperations(tblST);
    // True for a card that gets its date with this post: stored() will accept it, so it may
    // already be given a status of use.
    const bool acceptedNow = !hasBook && !tblST["Data przyjecia"].isNull();
    // Examples: 1 to 3 passes; 0 to 2 passes if the asset is being accepted now; 2 to 0 passes
    // while there are no operations; 2 to 5 is refused.
    if ((isKept(now) && (isKept(before) || acceptedNow)) || (now == 0 && !hasBook))
        return;
    throw Error("Ten status wynika z operacji: przyjęcia, sprzedaży, likwidacji albo przekazania środka trwałego. "
                "Po przyjęciu można wybrać \"Użytkowany\" albo \"Nieużytkowany\".");
}

void AssetCards::number()
{
    // With "@STNrInGrupa" the numbers run within "@I_Grupy", else through all assets.
    m_numbers.NumberSimple(tblST, "Nr kolejny", GetFirmBoolean("@STNrInGrupa") ? "@I_Grupy" : "", "Komplet",
                           !GetFirmBoolean("@STWYPSkipGaps"));
}

void AssetCards::refuseMethodChange() const
{
    // Until the first write-off in either track, method and frequency may be changed freely.
    if (tblST.state() != DatasetState::Edit || !isWrittenOff(tblST))
        return;
    QStringList changed;
    for (const auto &[column, name] :
         {std::pair{"Metoda", "metody amortyzacji"}, std::pair{"Odpisy", "częstości odpisów"}})
        if (std::ranges::any_of(inTracks(tblST, {column}), [this](const QString &c) { return isChanged(tblST, c); }))
            changed << name;
    // Separating the tracks is always allowed. Joining them is refused when they differ, as the
    // write-offs of one would be lost.
    if (isChanged(tblST, "Oddzielna amortyzacja") && !tblST["Oddzielna amortyzacja"].asBoolean()
        && !AssetBook(tblST["@I"].asInteger()).hasEqualTracks())
        changed << "oddzielnej amortyzacji";
    if (!changed.isEmpty())
        throw Error("Nie można zmienić " + changed.join(" i ") + ", ponieważ dokonano już odpisów.");
}

void AssetCards::askAboutMethods() const
{
    using enum DepreciationMethod;
    const bool separate = tblST["Oddzielna amortyzacja"].asBoolean();
    QStringList of30, declining;
    for (const Track track : tracks) {
        const Field &method = tblST["Metoda" + PVariantSuffix(track)];
        // With one track the tax columns repeat the balance ones and would name the same method
        // twice.
        if (track == TaxTrack && !separate)
            continue;
        const QString name = method.displayText()
            + (separate ? (track == BalanceTrack ? QString(" (Bilansowa)") : QString(" (Podatkowa)")) : QString());
        const auto chosen = DepreciationMethod(method.asInteger());
        if (chosen == StraightLine30 || chosen == Declining30)
            of30 << name;
        // A new card starts with a coefficient of 1.0, which is refused here, so whoever chooses a
        // declining method must raise it.
        if ((chosen == Declining || chosen == Declining30)
            && !(tblST["Wspolczynnik" + PVariantSuffix(track)].asFloat() > 1))
            declining << name;
    }
    // Null without a kind, and then the question about groups is left out.
    const QVariant group =
        database().value(R"(SELECT "@I_GRUPY" FROM bin."RKST" WHERE "@I"=?1)", {tblST["@I_KST"].asInteger()});
    // Groups 3 and 6 pass, 2 and 7 are asked about. A no stops the post through AbortError.
    if (!of30.isEmpty() && !m_modes.ImportMode && !group.isNull() && (group.toInt() < 3 || group.toInt() > 6)
        && !userAgrees((of30.size() == 1 ? "Metodę " : "Metody ") + of30.join(" i ")
                       + " można stosować tylko dla środków należących do grupy 3-6 KŚT. Kontynuować?"))
        throw AbortError();
    // This holds for imports too, unlike the question above.
    if (!declining.isEmpty())
        throw Error((declining.size() == 1 ? "Dla metody " : "Dla metod ") + declining.join(" i ")
                    + " współczynnik powinien być większy od 1.");
}

// --- Stored together with it

void AssetCards::stored()
{
    const int asset = tblST["@I"].asInteger();
    // The lack of operations decides, not whether the card is new: a card stored without a date is
    // accepted when an edit adds one.
    if (!hasOperations(tblST)) {
        if (!tblST["Data przyjecia"].isNull())
            accept();
    } else if (m_planAnew || isChanged(tblST, "Oddzielna amortyzacja"))
        AssetBook(asset).store();
    m_planAnew = false;
    moveSet();
}

/// An asset with a date is accepted on it; what was bought for it before is what it costs.
void AssetCards::accept()
{
    m_accepted = true;
    const int asset = tblST["@I"].asInteger();
    QzTable operations("OPERACST");
    operations.SetSilentFlags(true);
    operations.open();
    operations.append();
    operations["@I_ST"] = asset;
    operations["Rodzaj"] = int(OperationKind::Acceptance);
    operations["Data"] = tblST["Data przyjecia"];
    operations["Numer kolejny"] = 1;
    operations["Numer dokumentu"] = "OT/1";
    operations["@I_Lokalizacji"] = tblST["@I_Lokalizacji"];
    operations["@I_Osoby"] = tblST["@I_Osoby"];
    // Both tracks are written even when they aren't separate; the tax columns then hold the copies
    // made by typed().
    for (const Track track : tracks) {
        const QString suffix = PVariantSuffix(track);
        operations["Wartosc" + suffix] = tblST["Wartosc poczatkowa" + suffix];
        for (const char *column : {"Stawka %", "Wspolczynnik"})
            operations[column + suffix] = tblST[column + suffix];
    }
    operations.post();
    // The operation must be posted by now, as its id is handed on here and AssetBook reads the
    // stored operations when it is made.
    m_documents.assignFree(asset, operations["@I"].asInteger());
    AssetBook(asset).store();
}

/// The parts of a set keep the number and the group of its main part.
void AssetCards::moveSet() const
{
    const SetKey now{tblST["Nr kolejny"].asInteger(), tblST["@I_Grupy"].asInteger()};
    // A number of 0 means that no main part was edited, or that it had no number to find parts by.
    if (m_setBefore.number == 0 || now == m_setBefore)
        return;
    const QVariantList before{m_setBefore.number, m_setBefore.group};
    const QString parts = R"( FROM firm."ST" WHERE "Komplet"=2 AND "Nr kolejny"=?1 AND coalesce("@I_Grupy",0)=?2)";
    // Must be counted before the UPDATE, after which no part is left under the former key.
    const int count = database().value("SELECT count(*)" + parts, before).toInt();
    UseCountChanges uses;
    // The use counts of the groups move with the parts: three parts going from one group to
    // another give -3 and +3.
    uses.add(folderOf("ST"), "GRUPY", m_setBefore.group, -count);
    uses.add(folderOf("ST"), "GRUPY", now.group, count);
    // Has to live until the UPDATE has run, as the counts of these rows are applied by hand below.
    const UsesCountedByHand counted(database());
    // No group is stored as NULL and not as 0, which the coalesce in the conditions reads back as
    // 0.
    database().exec(R"(UPDATE firm."ST" SET "Nr kolejny"=?3,"@I_Grupy"=?4
                       WHERE "Komplet"=2 AND "Nr kolejny"=?1 AND coalesce("@I_Grupy",0)=?2)",
                    before + QVariantList{now.number, now.group > 0 ? QVariant(now.group) : QVariant()});
    uses.apply(database(), folderOf("ST"));
}

void AssetCards::checkDelete() const
{
    // Without their main part the parts would be left with a number and group that lead to none.
    if (tblST["Komplet"].asInteger() == MainPart
        && !database()
                .value(R"(SELECT 1 FROM firm."ST"
                          WHERE "Komplet"=2 AND "Nr kolejny"=?1 AND coalesce("@I_Grupy",0)=?2 LIMIT 1)",
                       {tblST["Nr kolejny"].asInteger(), tblST["@I_Grupy"].asInteger()})
                .isNull())
        throw Error("Najpierw usuń elementy składowe tego kompletu.");
    if (!tblST["Data przyjecia"].isNull())
        m_writeOffs.CheckWriteOffLock(RowOperation::Delete, tblST["Data przyjecia"].asDate());
    // The book also names documents that are gone, so those still in DOWWEW are counted. Of five
    // with two gone, the question speaks of three; with none left it isn't asked.
    const std::set<int> made = AssetBook(tblST["@I"].asInteger()).documents();
    const auto [among, keys] = keyCondition(R"("@I")", {made.begin(), made.end()});
    const int documents = database().value(R"(SELECT count(*) FROM firm."DOWWEW" WHERE )" + among, keys).toInt();
    if (documents > 0)
        goOnOnlyIfConfirmed("Dla środka " + tblST["Skrot"].asString() + " utworzono " + QString::number(documents)
                            + " dowodów wewnętrznych z odpisami. Na pewno usunąć?");
}
