#include "assets/assetdocuments.h"

#include "assets/operationvalue.h"
#include "assets/writeoffquestions.h"
#include "core/closedperiod.h"
#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"

using enum OperationKind;

static Currency amountOfDocument(const QVariant &document)
{
    return storedRows("DOKST", R"("@I"=?1)", {document}).value(0)["Kwota"].asCurrency();
}

void AssetDocuments::bind()
{
    tblDokST.on.newRecord += [this] {
        tblDokST["Data"] = WorkingDate();
        if (tblDokST.FillFromBuffer)
            return;
        tblDokST["Rodzaj"] = int(AssetDocument::Purchase);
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
        *step += [this, action = action] { checkClosedRow(action, tblDokST, true); };
    // One after the other, because a typed operation would stay worth what its documents were.
    tblDokST.on.beforeEdit += tblDokST.on.beforeDelete += [this] { tblOperacST.finishEdit(); };
    tblOperacST.on.beforeInsert += tblOperacST.on.beforeEdit += [this] { tblDokST.finishEdit(); };
    tblDokST.on.beforePost += [this] { changes(RowOperation::Edit, tblDokST["Kwota"].asCurrency()); };
    tblDokST.on.beforeDelete += [this] { changes(RowOperation::Delete, {}); };
    tblDokST.inside.afterWrite += [this] {
        if (tblDokST.state() == DatasetState::Edit) {
            Row before;
            for (const char *column : {"@I", "Data", "Kwota"})
                before.set(column, tblDokST[column].oldValue());
            followInParts(before);
        }
        storeValue(tblDokST["@I_OPERACJI"].asInteger(), m_followingValue);
        assignWaiting(tblDokST["@I_ST"].asInteger());
    };
    tblDokST.inside.beforeDelete += [this] {
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IDoc"=?1)", {tblDokST["@I"].asInteger()});
        storeValue(tblDokST["@I_OPERACJI"].asInteger(), m_followingValue);
    };
    tblDokST.on.afterPost += tblDokST.on.afterDelete += [this] {
        for (QzTable *table : {&tblDokLKP, &tblOperacST, &tblOperDok, &tblCzesciST})
            table->showWritten();
        tblDokST.RefreshKeepPosition();
        tblST.RefreshKeepPosition();
        m_writeOffs.showChangedPlan();
    };

    tblOperDok.on.beforeInsert += tblOperDok.on.beforeEdit += tblOperDok.on.beforeDelete += [this] {
        if (!tblOperacST.isEditing())
            EditWithRetry(tblOperacST);
    };
    tblOperDok.on.beforePost += [this] {
        refuseWithout(tblOperDok, {{"Nr dowodu", tblOperDok["@IDoc"].asInteger() != 0}});
        const int other = database()
                              .value(R"(SELECT min("@IOper") FROM firm."OPERDOK" WHERE "@IDoc"=?1 AND "@I"<>?2)",
                                     {tblOperDok["@IDoc"].asInteger(), tblOperDok["@I"].asInteger()})
                              .toInt();
        if (other != 0)
            throw Error(other == tblOperDok["@IOper"].asInteger()
                            ? "Ten dokument jest już przypisany do tej operacji"
                            : "Ten dokument jest już przypisany do innej operacji");
        assignmentChanges(amountOfDocument(tblOperDok["@IDoc"].value())
                          - amountOfDocument(tblOperDok["@IDoc"].oldValue()));
    };
    tblOperDok.on.beforeDelete += [this] { assignmentChanges(-amountOfDocument(tblOperDok["@IDoc"].value())); };
    tblOperDok.inside.changed += [this] {
        markAssigned(tblST["@I"].asInteger());
        const int operation = tblOperDok.ownerId();
        const OperationKind kind = tblOperacST.isEditing() && tblOperacST["@I"].asInteger() == operation
            ? OperationKind(tblOperacST["Rodzaj"].asInteger())
            : OperationKind(storedOperation(operation)["Rodzaj"].asInteger());
        if (!std::exchange(m_typedValueStays, false) && documentsOf(kind))
            for (const QString &column : valueColumns(kind, tblST["Oddzielna amortyzacja"].asBoolean()))
                tblOperDok.setInOwner(column, sumOfDocuments(operation));
    };
    tblOperDok.on.afterPost += tblOperDok.on.afterDelete += [this] { tblDokST.refresh(); };

    tblOperacST.inside.changed += [this] { markAssigned(tblOperacST.ownerId()); };
    tblOperacST.giveBackDetails({"Wartosc", "WartoscSprz", "Wartosc P", "WartoscSprz P"}, [](int operation) {
        // A colleague may have deleted a document meanwhile, or given it to another operation.
        database().exec(R"(DELETE FROM firm."OPERDOK" WHERE "@IOper"=?1
                           AND (coalesce("@IDoc",0) NOT IN (SELECT "@I" FROM firm."DOKST")
                                OR "@IDoc" IN (SELECT "@IDoc" FROM firm."OPERDOK" WHERE "@IOper"<>?1)))",
                        {operation});
        markAssignedTo(operation);
        if (const int asset = storedOperation(operation)["@I_ST"].asInteger(); asset > 0)
            AssetBook(asset).store(); // others may have planned with what was half typed
    });
    tblOperacST.on.afterCancel += [this] { tblDokST.refresh(); };
}

/// The documents of the operation that is being typed make its value, unless its user typed another one: then he is
/// asked, and it stays when no document is left.
void AssetDocuments::assignmentChanges(Currency change)
{
    const auto kind = OperationKind(tblOperacST["Rodzaj"].asInteger());
    if (!documentsOf(kind))
        return;
    const AssetBook book(tblST["@I"].asInteger());
    const Currency value = tblOperacST[valueColumns(kind, book.isSeparate()).front()].asCurrency();
    const auto before = sumOfDocuments(tblOperDok["@IOper"].asInteger()).value<Currency>();
    const Currency now = before + change;
    m_typedValueStays = !value.isZero() && value != before && value != now
        && (now.isZero() || !agrees(valueQuestion(currentRow(tblOperacST), now, value, book.shoutedName()), false));
}

/// A new operation takes the documents that wait for one of its kind.
void AssetDocuments::assignToNew()
{
    tblOperDok.EnsureOpen();
    if (tblOperacST.copiedId() != 0)
        return;
    const SilentMeanwhile quiet(tblOperDok);
    m_typedValueStays = false; // it is proposed anew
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
void AssetDocuments::assignFree(int asset, int operation)
{
    const auto kind = OperationKind(storedOperation(operation)["Rodzaj"].asInteger());
    if (!documentsOf(kind))
        return;
    assign(freeDocuments(asset, kind), operation);
    markAssigned(asset);
    followDocuments(operation);
}

/// The amount of the document being stored becomes `amount`, and the value of its operation may follow. An operation
/// that can't be changed any more keeps the amounts of its documents.
void AssetDocuments::changes(RowOperation action, Currency amount)
{
    const Row operation = storedOperation(tblDokST["@I_OPERACJI"].asInteger());
    const Currency change = amount - tblDokST["Kwota"].oldValue().value<Currency>();
    m_followingValue = followingValue(operation, change);
    if (m_followingValue.isEmpty())
        return;
    const auto kind = OperationKind(operation["Rodzaj"].asInteger());
    const QDate date = operation["Data"].asDate();
    if (kind == Sale) // its price changes no write-off
        CheckClosedPeriod(action, false, date);
    else
        m_writeOffs.checkOperationLock(action, kind, date);
    checkAgainstWrittenOff(operation, m_followingValue);
}
