#include "assets/operations.h"

#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/tablehelpers.h"
#include "core/typedrows.h"

using enum OperationKind;

static constexpr std::array documentCodes{"OT", "MT", "OS", "WT", "WT", "WT", "LT", "LT", "PT"};

QString operationDocumentNumber(OperationKind kind, int number)
{
    return number == 0 ? QString() : QString("%1/%2").arg(documentCodes.at(std::size_t(kind))).arg(number);
}

static OperationKind kindOf(const QzTable &operations)
{
    return OperationKind(operations["Rodzaj"].asInteger());
}

/// "LIKWIDACJA"
static QString shoutedKind(const QzTable &operations)
{
    return PolishUpperCase(operations["Rodzaj"].displayText());
}

void AssetOperations::bind()
{
    tblOperacST.setIndexName("@I_ST");
    tblOperacST.on.beforeInsert += tblOperacST.on.beforeEdit += [this] {
        if (!tblST.isEditing())
            return;
        const int asset = tblST["@I"].asInteger();
        tblST.finishEdit(); // its sums follow from what is stored here
        if (tblST.lastPosted() == asset)
            stayOn(tblST, asset);
    };
    tblOperacST.on.newRecord += [this] { begin(); };
    tblOperacST.on.afterInsert += [this] { m_documents.assignToNew(); };
    tblOperacST["Rodzaj"].onChange += [this](const Field &) { kindChosen(); };
    tblOperacST["Numer kolejny"].onChange += [this](const Field &number) {
        tblOperacST["Numer dokumentu"] = operationDocumentNumber(kindOf(tblOperacST), number.asInteger());
    };
    for (const char *column :
         {"Wartosc", "Amortyzacja", "Kwota nieamortyzowana", "Nie zmn amort rocznej", "Stawka %", "Wspolczynnik"})
        tblOperacST[column].onChange += [this](const Field &field) {
            if (!tblST["Oddzielna amortyzacja"].asBoolean())
                tblOperacST[field.name() + PVariantSuffix(TaxTrack)] = field;
        };
    tblOperacST["WartoscSprz"].onChange += [this](const Field &price) {
        if (kindOf(tblOperacST) == Sale)
            tblOperacST["WartoscSprz P"] = price;
    };
    tblOperacST.on.calcFields += [this] {
        for (const Track track : tracks) {
            const QString suffix = PVariantSuffix(track);
            const Currency value = tblOperacST["Wartosc" + suffix].asCurrency();
            if (value.sign() > 0)
                tblOperacST["Wskaznik %" + suffix].setValue(
                    percentOf(tblOperacST["Amortyzacja" + suffix].asCurrency(), value));
        }
        tblOperacST["Operacja"] = tblOperacST["Numer dokumentu"];
        tblOperacST["Wartość operacji"] = tblOperacST[isDisposal(kindOf(tblOperacST)) ? "WartoscSprz" : "Wartosc"];
    };
    tblOperacST.on.beforeEdit += [this] {
        m_writeOffs.checkOperationLock(RowOperation::Edit, kindOf(tblOperacST), tblOperacST["Data"].asDate());
    };
    tblOperacST.on.beforePost += [this] { check(); };
    tblOperacST.on.beforeDelete += [this] { checkDelete(); };
    tblOperacST.inside.beforeWrite += [this] { // once more, after all questions
        if (tblOperacST.Silent())
            return;
        checkOrder();
        m_writeOffs.checkOperationLock(RowOperation::Post, kindOf(tblOperacST), tblOperacST["Data"].asDate());
    };
    tblOperacST.inside.changed += [this] { AssetBook(tblOperacST.ownerId()).store(); };
    tblOperacST.on.afterPost += tblOperacST.on.afterDelete += [this] {
        tblDokST.refresh();
        tblST.RefreshKeepPosition();
        m_writeOffs.showChangedPlan();
        tblST.NotifyWindow(AssetMessage::StatusChanged);
    };
    tblOperacST.on.afterPost += [this] {
        if (changesValue(kindOf(tblOperacST)))
            m_writeOffs.WarnPlanNotCreated();
    };
}

// --- A new one

static QVariant ofAsset(const QzTable &assets, const char *sql)
{
    return database().value(sql, {assets["@I"].asInteger()});
}

static int nextNumber(const QzTable &assets)
{
    return ofAsset(assets, R"(SELECT coalesce(max("Numer kolejny"),0)+1 FROM firm."OPERACST" WHERE "@I_ST"=?1)")
        .toInt();
}

/// A copy, which may come from another asset, has only what its user typed there.
void AssetOperations::begin()
{
    const bool isCopy = tblOperacST.FillFromBuffer;
    const OperationKind kind = kindOf(tblOperacST);
    tblOperacST["Data"] = WorkingDate();
    tblOperacST["Numer kolejny"] = nextNumber(tblST);
    for (const Track track : tracks) {
        const QString suffix = PVariantSuffix(track);
        for (const char *column : {"Stawka %", "Wspolczynnik"})
            if (!isCopy || kind != Correction)
                tblOperacST[column + suffix] = tblST[column + suffix];
        if (isCopy && (kind == Liquidation || kind == Transfer))
            tblOperacST["WartoscSprz" + suffix] = tblST["Wartosc ksiegowa" + suffix];
    }
    if (isCopy)
        return;
    tblOperacST["@I_Lokalizacji"] = tblST["@I_Lokalizacji"];
    tblOperacST["@I_Osoby"] = tblST["@I_Osoby"];
    const bool isAccepted =
        !ofAsset(tblST, R"(SELECT 1 FROM firm."OPERACST" WHERE "@I_ST"=?1 AND "Rodzaj"=0)").isNull();
    tblOperacST["Rodzaj"] = int(isAccepted ? Improvement : Acceptance);
}

/// What the kind asks for; a new operation also gets the documents that wait for one.
void AssetOperations::kindChosen()
{
    const OperationKind kind = kindOf(tblOperacST);
    tblOperacST["Numer dokumentu"] = operationDocumentNumber(kind, tblOperacST["Numer kolejny"].asInteger());
    if (tblOperacST.state() != DatasetState::Insert || tblOperacST.copiedId() != 0)
        return;
    tblOperacST["Typ"].setValue(kind == Improvement ? QVariant(4) : QVariant());
    const AssetBook book(tblST["@I"].asInteger());
    for (const Track track : tracks) {
        const QString suffix = PVariantSuffix(track);
        const auto take = [&](const char *column, const char *ofCard, bool wanted) {
            tblOperacST[column + suffix].setValue(wanted ? tblST[ofCard + suffix].value() : QVariant());
        };
        take("Wartosc", "Wartosc poczatkowa", kind == Acceptance);
        take("WartoscSprz", "Wartosc ksiegowa", kind == Liquidation || kind == Transfer);
        tblOperacST["Nie zmn amort rocznej" + suffix] =
            kind == Improvement && book.declinesIn(tblOperacST["Data"].asDate().year(), track);
    }
    if (tblOperacST["@I_ST"].asInteger() != 0 && tblOperDok.active())
        m_documents.assignToNew();
}

// --- Before it is stored

void AssetOperations::check()
{
    const OperationKind kind = kindOf(tblOperacST);
    const QDate date = tblOperacST["Data"].asDate();
    refuseWithout(tblOperacST, {{"Data", date.isValid()}});
    if (tblOperacST["Numer kolejny"].isNull())
        tblOperacST["Numer kolejny"] = nextNumber(tblST);
    checkOrder();
    m_writeOffs.checkOperationLock(RowOperation::Post, kind, date);
    if (changesValue(kind))
        refuseBelowWrittenOff(RowOperation::Post);
    const bool written = !tblST["Ostatni odpis"].isNull() || !tblST["Ostatni odpis P"].isNull();
    if (changesValue(kind) && written && changesBooks())
        goOnOnlyIfConfirmed("Dokonano już odpisów amortyzacyjnych! Kontynuować?");
    if (kind == Sale)
        askWithout(tblOperacST,
                   {{"Wartość sprzedaży", !tblOperacST["WartoscSprz"].asCurrency().isZero(), "WartoscSprz"}});
    if (isDisposal(kind))
        checkDisposalMonth();
}

/// The acceptance comes first, and nothing after a disposal.
void AssetOperations::checkOrder() const
{
    const OperationKind kind = kindOf(tblOperacST);
    const QDate date = tblOperacST["Data"].asDate();
    const QString name = tblST["Skrot"].asString();
    bool accepted = kind == Acceptance;
    for (const auto &[other, day] : rowsOf<OperationKind, QDate>(
             R"(SELECT "Rodzaj","Data" FROM firm."OPERACST" WHERE "@I_ST"=?1 AND "@I"<>?2 ORDER BY "Data")",
             {tblST["@I"].asInteger(), tblOperacST["@I"].asInteger()})) {
        if (other == Acceptance && kind == Acceptance)
            throw Error("Środek " + name + " został już przyjęty " + formatDate(day) + ".");
        if (other == Acceptance && date < day)
            throw Error("Data operacji nie może być wcześniejsza od daty przyjęcia środka (" + formatDate(day) + ").");
        if (kind == Acceptance && date > day)
            throw Error("Data przyjęcia nie może być późniejsza od daty innej operacji (" + formatDate(day) + ").");
        if (isDisposal(other) && (isDisposal(kind) || date > day))
            throw Error("Środka " + name + " nie ma już w ewidencji od " + formatDate(day) + ".");
        if (isDisposal(kind) && date < day)
            throw Error("Data operacji " + shoutedKind(tblOperacST)
                        + " nie może być wcześniejsza od daty innej operacji (" + formatDate(day) + ").");
        accepted = accepted || other == Acceptance;
    }
    if (!accepted)
        throw Error("Najpierw wprowadź operację przyjęcia środka " + name + ".");
}

bool AssetOperations::changesBooks() const
{
    if (tblOperacST.state() == DatasetState::Insert)
        return true;
    for (const Track track : tracks)
        for (const char *column : {"Wartosc", "Amortyzacja", "Kwota nieamortyzowana", "Stawka %", "Wspolczynnik"})
            if (const Field &field = tblOperacST[column + PVariantSuffix(track)]; field.value() != field.oldValue())
                return true;
    return tblOperacST["Data"].value() != tblOperacST["Data"].oldValue();
}

void AssetOperations::refuseBelowWrittenOff(RowOperation action) const
{
    QList<Row> after = storedRows("OPERACST", R"("@I_ST"=?1 AND "@I"<>?2)",
                                  {tblOperacST["@I_ST"].asInteger(), tblOperacST["@I"].asInteger()});
    if (action != RowOperation::Delete)
        after << currentRow(tblOperacST);
    AssetBook(tblST["@I"].asInteger()).refuseBelowWrittenOff(after);
}

void AssetOperations::checkDisposalMonth() const
{
    if (!GetFirmBoolean("OdpisWMiesiacuLikwidacji"))
        return;
    const AssetBook book(tblST["@I"].asInteger());
    const TRokMiesiac month = TRokMiesiac::of(tblOperacST["Data"].asDate());
    const int place = book.find(month);
    if (place < 0)
        return;
    const BookMonth &row = book.months()[std::size_t(place)];
    QString missing;
    if (row.isMissing(BalanceTrack))
        missing = book.isSeparate() ? "  bilansowego " : " ";
    if (book.isSeparate() && row.isMissing(TaxTrack))
        missing += missing.isEmpty() ? " podatkowego " : " i podatkowego ";
    if (missing.isEmpty())
        return;
    if (!userAgrees("Dla środka " + book.shoutedName() + " nie dokonano odpisu" + missing + "za miesiąc "
                    + shoutedMonth(month) + ". Kontynuować operację " + shoutedKind(tblOperacST) + "?"))
        throw AbortError();
}

void AssetOperations::checkDelete() const
{
    if (kindOf(tblOperacST) == Acceptance && tblOperacST.recordCount() > 1)
        throw Error("Najpierw usuń późniejsze operacje tego środka.");
    QDate date = tblOperacST["Data"].asDate();
    for (const char *column : {"Ostatni odpis", "Ostatni odpis P"}) // no write-off outlives it, not even one of its day
        if (const QDate last = tblST[column].asDate(); kindOf(tblOperacST) == Acceptance && last.isValid())
            date = std::min(date, last.addDays(-1));
    m_writeOffs.checkOperationLock(RowOperation::Delete, kindOf(tblOperacST), date);
    if (changesValue(kindOf(tblOperacST)))
        refuseBelowWrittenOff(RowOperation::Delete);
}
