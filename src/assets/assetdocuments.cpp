// Purchase and sale documents of an asset, and their assignment to the operations whose value they make.

#include "assets/srdm.h"

#include "base/formats.h"
#include "base/polish.h"
#include "core/closedperiod.h"
#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"

using enum OperationKind;

/// Which documents an operation takes; none for kinds that have no value of their own.
static std::optional<AssetDocument> documentsOf(OperationKind kind)
{
    if (kind == Acceptance || kind == Improvement || kind == Correction)
        return AssetDocument::Purchase;
    return kind == Sale ? std::optional(AssetDocument::Sale) : std::nullopt;
}

/// What is sold has one price, in both tracks.
static QStringList valueColumns(OperationKind kind, bool separate)
{
    const QString column = kind == Sale ? "WartoscSprz" : "Wartosc";
    return kind == Sale || !separate ? QStringList{column, column + PVariantSuffix(TaxTrack)} : QStringList{column};
}

static OperationKind kindOf(int operation)
{
    return OperationKind(
        database().value(R"(SELECT "Rodzaj" FROM firm."OPERACST" WHERE "@I"=?1)", {operation}).toInt());
}

/// None for 0: an operation without documents keeps its value.
static QVariant sumOfDocuments(int operation)
{
    const QVariant sum = database().value(R"(SELECT sum(round("d"."Kwota",2)) FROM firm."OPERDOK" AS "o"
                                             JOIN firm."DOKST" AS "d" ON "d"."@I"="o"."@IDoc" WHERE "o"."@IOper"=?1)",
                                          {operation});
    const Currency amount = Currency::fromDouble(sum.toDouble());
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}

/// Each document names the operation that has it.
static void markAssigned(int asset)
{
    database().exec(R"(UPDATE firm."DOKST" SET "@I_OPERACJI"=
                           (SELECT min("o"."@IOper") FROM firm."OPERDOK" AS "o" WHERE "o"."@IDoc"="DOKST"."@I")
                       WHERE "@I_ST"=?1)",
                    {asset});
}

static Row acceptanceOf(int asset)
{
    return StoredRows("OPERACST", R"("@I_ST"=?1 AND "Rodzaj"=0)", {asset}).value(0);
}

/// Documents that wait for an operation of that kind. What was bought before the acceptance is no improvement.
static QList<int> freeDocuments(int asset, OperationKind kind)
{
    const QDate accepted = kind == Improvement || kind == Correction ? acceptanceOf(asset)["Data"].asDate() : QDate();
    QList<int> documents;
    for (const auto &[document] : rowsOf<int>(
             R"(SELECT "@I" FROM firm."DOKST" AS "d" WHERE "@I_ST"=?1 AND "Rodzaj"=?2 AND "Data">?3
                AND NOT EXISTS(SELECT 1 FROM firm."OPERDOK" AS "o" WHERE "o"."@IDoc"="d"."@I") ORDER BY "Data","@I")",
             {asset, int(*documentsOf(kind)), accepted.isValid() ? accepted : QDate(1900, 1, 1)}))
        documents << document;
    return documents;
}

static void assign(const QList<int> &documents, int operation)
{
    for (const int document : documents)
        InsertRow("OPERDOK", {{"@IOper", operation}, {"@IDoc", document}});
}

/// An asset is accepted as soon as its card is stored, and its purchase documents are typed after that. They belong to
/// the acceptance when together with those it has they make its value; else an improvement would take them.
static void assignToAcceptance(int asset)
{
    const Row acceptance = acceptanceOf(asset);
    const int operation = acceptance["@I"].asInteger();
    if (operation == 0)
        return;
    const QList<int> documents = freeDocuments(asset, Acceptance);
    auto sum = sumOfDocuments(operation).value<Currency>();
    for (const int document : documents)
        sum += StoredRows("DOKST", R"("@I"=?1)", {document}).value(0)["Kwota"].asCurrency();
    if (sum.isZero() || sum != acceptance["Wartosc"].asCurrency())
        return;
    assign(documents, operation);
    markAssigned(asset);
}

void TSrDM::bindDocuments()
{
    tblDokST.on.newRecord += [this] {
        tblDokST["Rodzaj"] = int(AssetDocument::Purchase);
        tblDokST["Data"] = WorkingDate();
        if (!tblDokST.isEmpty() && tblDokST.recordCount() > 0)
            return;
        if (!tblST["Data przyjecia"].isNull())
            tblDokST["Data"] = tblST["Data przyjecia"];
        if (!tblST["Wartosc poczatkowa"].isNull())
            tblDokST["Kwota"] = tblST["Wartosc poczatkowa"];
    };
    for (const auto &[step, action] : {std::pair{&tblDokST.on.beforePost, RowOperation::Post},
                                       std::pair{&tblDokST.on.beforeEdit, RowOperation::Edit},
                                       std::pair{&tblDokST.on.beforeDelete, RowOperation::Delete}})
        *step += [this, action = action] { CheckClosedRow(action, tblDokST, true); };
    tblDokST.on.beforePost +=
        [this] { m_valueFollows = mayFollow(RowOperation::Edit, tblDokST["Kwota"].asCurrency()); };
    tblDokST.on.beforeDelete += [this] { m_valueFollows = mayFollow(RowOperation::Delete, {}); };
    tblDokST.inside.afterWrite += [this] {
        if (m_valueFollows)
            followDocument(tblDokST["@I_OPERACJI"].asInteger());
        assignToAcceptance(tblDokST["@I_ST"].asInteger());
    };
    tblDokST.inside.beforeDelete += [this] {
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IDoc"=?1)", {tblDokST["@I"].asInteger()});
        if (m_valueFollows)
            followDocument(tblDokST["@I_OPERACJI"].asInteger());
    };
    tblDokST.on.afterPost += tblDokST.on.afterDelete += [this] {
        for (QzTable *table : {&tblDokLKP, &tblOperacST, &tblOperDok})
            table->ShowWritten();
        tblDokST.RefreshKeepPosition();
        tblST.RefreshKeepPosition();
        showChangedPlan();
    };

    tblOperDok.on.beforeInsert += tblOperDok.on.beforeEdit += tblOperDok.on.beforeDelete += [this] {
        if (!tblOperacST.isEditing())
            EditWithRetry(tblOperacST);
    };
    tblOperDok.on.beforePost += [this] {
        const int other = database()
                              .value(R"(SELECT min("@IOper") FROM firm."OPERDOK" WHERE "@IDoc"=?1 AND "@I"<>?2)",
                                     {tblOperDok["@IDoc"].asInteger(), tblOperDok["@I"].asInteger()})
                              .toInt();
        if (other != 0)
            throw Error(other == tblOperDok["@IOper"].asInteger()
                            ? "Ten dokument jest już przypisany do tej operacji"
                            : "Ten dokument jest już przypisany do innej operacji");
    };
    tblOperDok.inside.changed += [this] {
        markAssigned(tblST["@I"].asInteger());
        const int operation = tblOperDok.OwnerId();
        const OperationKind kind = tblOperacST.isEditing() && tblOperacST["@I"].asInteger() == operation
            ? OperationKind(tblOperacST["Rodzaj"].asInteger())
            : kindOf(operation);
        if (documentsOf(kind))
            for (const QString &column : valueColumns(kind, tblST["Oddzielna amortyzacja"].asBoolean()))
                tblOperDok.SetInOwner(column, sumOfDocuments(operation));
    };
    tblOperDok.on.afterPost += tblOperDok.on.afterDelete += [this] { tblDokST.refresh(); };

    tblOperacST.inside.changed += [this] { markAssigned(tblOperacST.OwnerId()); };
    tblOperacST.on.afterEdit += [this] {
        m_before = {};
        for (const auto &[document] :
             rowsOf<int>(R"(SELECT "@IDoc" FROM firm."OPERDOK" WHERE "@IOper"=?1)", {tblOperacST["@I"].asInteger()}))
            m_before.documents << document;
        for (const char *column : {"Wartosc", "WartoscSprz", "Wartosc P", "WartoscSprz P"})
            m_before.values.emplaceBack(column, tblOperacST[column].value());
    };
    tblOperacST.on.beforeCancel += [this] {
        m_before.operation = tblOperacST.state() == DatasetState::Edit && tblOperacST.DetailsChanged()
            ? tblOperacST["@I"].asInteger()
            : 0;
    };
    tblOperacST.on.afterCancel += [this] {
        restoreAssigned();
        tblDokST.refresh();
    };
}

/// A new operation takes the documents that wait for one of its kind.
void TSrDM::assignDocuments()
{
    tblOperDok.EnsureOpen();
    if (tblOperacST.CopiedId() != 0)
        return;
    const SilentMeanwhile quiet(tblOperDok);
    while (!tblOperDok.isEmpty())
        tblOperDok.remove();
    const auto kind = OperationKind(tblOperacST["Rodzaj"].asInteger());
    if (!documentsOf(kind))
        return;
    for (const int document : freeDocuments(tblST["@I"].asInteger(), kind)) {
        tblOperDok.append();
        tblOperDok["@IDoc"] = document;
        tblOperDok.post();
    }
}

/// The same for an operation that is stored already.
void TSrDM::assignFreeDocuments(int asset, int operation)
{
    const OperationKind kind = kindOf(operation);
    if (!documentsOf(kind))
        return;
    assign(freeDocuments(asset, kind), operation);
    markAssigned(asset);
    followDocument(operation);
}

/// The value of an operation is the sum of its documents.
void TSrDM::followDocument(int operation) const
{
    if (operation == 0)
        return;
    const Row row = StoredRows("OPERACST", R"("@I"=?1)", {operation}).value(0);
    const auto kind = OperationKind(row["Rodzaj"].asInteger());
    const QVariant sum = sumOfDocuments(operation);
    if (row["@I"].isNull() || !documentsOf(kind) || sum.isNull())
        return;
    const int asset = row["@I_ST"].asInteger();
    ColumnValues values;
    for (const QString &column : valueColumns(kind, AssetBook(asset).isSeparate()))
        values.emplaceBack(column, sum);
    UpdateChanged("OPERACST", row, values);
    AssetBook(asset).store();
}

/// Whether the value of its operation follows the document, whose amount becomes `amount`. The value of an acceptance
/// was typed on the card, and its invoices may still be incomplete: the user decides. An operation that can't be
/// changed any more keeps the amounts of its documents.
bool TSrDM::mayFollow(RowOperation action, Currency amount) const
{
    const int operation = tblDokST["@I_OPERACJI"].asInteger();
    const auto before = tblDokST["Kwota"].oldValue().value<Currency>();
    const Row row = StoredRows("OPERACST", R"("@I"=?1)", {operation}).value(0);
    const Currency sum = sumOfDocuments(operation).value<Currency>() - before + amount;
    if (row["@I"].isNull() || amount == before || sum.isZero())
        return false;
    const auto kind = OperationKind(row["Rodzaj"].asInteger());
    const QDate date = row["Data"].asDate();
    if (kind == Acceptance) {
        const Currency value = row["Wartosc"].asCurrency();
        if (sum == value
            || !confirmed("Dokumenty przyjęcia " + row["Numer dokumentu"].asString() + " dają razem "
                          + formatAmount(sum) + ", a wartość środka " + PolishUpperCase(tblST["Skrot"].asString())
                          + " wynosi " + formatAmount(value) + ". Zmienić wartość środka?"))
            return false;
    }
    if (kind == Sale) // its price changes no write-off
        CheckClosedPeriod(action, false, date);
    else
        CheckWriteOffLock(action, date);
    return true;
}

/// A correction of an operation is given up: its documents are those that it had before, whatever others it had
/// meanwhile.
void TSrDM::restoreAssigned()
{
    const AssignedBefore before = std::exchange(m_before, {});
    const int asset = tblST["@I"].asInteger();
    Transaction together(database(), tblOperDok.databaseName());
    if (before.operation != 0) {
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IOper"=?1)", {before.operation});
        assign(before.documents, before.operation);
        UpdateRow("OPERACST", before.operation, before.values);
    }
    markAssigned(asset);
    together.commit();
    tblOperDok.refresh();
    tblOperacST.refresh();
}
