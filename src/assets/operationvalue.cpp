/*
 * Keeps the value of an asset's operation in step with the documents joined to it in OPERDOK.
 * Documents that wait are found and joined first; then DOKST is marked with the operation that has
 * them, because that mark is a copy which joining does not refresh. When documents change, their
 * sum gives the new value, the user may be asked about it, and the resulting columns can be tested
 * against the write-offs before they are stored. The functions share no state but the database, so
 * each sees what was written before it was called.
 */
#include "assets/operationvalue.h"

#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/typedrows.h"

using enum OperationKind;

std::optional<AssetDocument> documentsOf(OperationKind kind)
{
    if (kind == Acceptance || kind == Improvement || kind == Correction)
        return AssetDocument::Purchase;
    return kind == Sale ? std::optional(AssetDocument::Sale) : std::nullopt;
}

// The first column is the one without the suffix, and callers rely on that when they take front().
// An improvement in a separate book gives only "Wartosc", so that the value for taxes can be
// decided apart; in a common book it gives both columns, and a sale gives both in either case.
QStringList valueColumns(OperationKind kind, bool separate)
{
    const QString column = kind == Sale ? "WartoscSprz" : "Wartosc";
    return kind == Sale || !separate ? QStringList{column, column + PVariantSuffix(TaxTrack)} : QStringList{column};
}

QVariant sumOfDocuments(int operation)
{
    // Each amount is rounded to two places before it is added, so the sum agrees with the amounts
    // as printed.
    const QVariant sum = database().value(R"(SELECT sum(round("d"."Kwota",2)) FROM firm."OPERDOK" AS "o"
                                             JOIN firm."DOKST" AS "d" ON "d"."@I"="o"."@IDoc" WHERE "o"."@IOper"=?1)",
                                          {operation});
    // No documents and documents that cancel out, such as 100 and -100, both end as an empty
    // value; callers that calculate turn it back into a zero amount.
    const Currency amount = Currency::fromDouble(sum.toDouble());
    return amount.isZero() ? QVariant() : QVariant::fromValue(amount);
}

// The condition goes into the statement as text and may use its one key as ?1. A document without
// a row in OPERDOK gets null, since min over no rows is null; one with several gets the lowest
// operation.
static void markWhere(const QString &condition, int key)
{
    database().exec(R"(UPDATE firm."DOKST" SET "@I_OPERACJI"=
                           (SELECT min("o"."@IOper") FROM firm."OPERDOK" AS "o" WHERE "o"."@IDoc"="DOKST"."@I")
                       WHERE )"
                        + condition,
                    {key});
}

void markAssigned(int asset)
{
    markWhere(R"("@I_ST"=?1)", asset);
}

void markAssignedTo(int operation)
{
    // The first half finds documents that still name the operation though their join is gone, and
    // so clears them; the second finds those joined since, which don't name it yet.
    markWhere(R"("@I_OPERACJI"=?1 OR "@I" IN (SELECT "@IDoc" FROM firm."OPERDOK" WHERE "@IOper"=?1))", operation);
}

QList<int> freeDocuments(int asset, OperationKind kind)
{
    // Documents must be dated later than the acceptance: with an asset accepted on 10 March, one
    // of 10 March is not offered and one of 11 March is. Without an acceptance date the limit
    // falls back to 1900.
    const QDate accepted = kind == Improvement || kind == Correction
        ? storedRows("OPERACST", R"("@I_ST"=?1 AND "Rodzaj"=0)", {asset}).value(0)["Data"].asDate()
        : QDate();
    // The kind must be one that takes documents, because the optional is read without a test.
    // missingDocuments keeps to this: other kinds count as worth zero there and return before the
    // call.
    return listOf<int>(
        R"(SELECT "@I" FROM firm."DOKST" AS "d" WHERE "@I_ST"=?1 AND "Rodzaj"=?2 AND "Data">?3
           AND NOT EXISTS(SELECT 1 FROM firm."OPERDOK" AS "o" WHERE "o"."@IDoc"="d"."@I") ORDER BY "Data","@I")",
        {asset, int(*documentsOf(kind)), accepted.isValid() ? accepted : QDate(1900, 1, 1)});
}

// Only the joins are written. The operation named in DOKST stays as it was until markAssigned or
// markAssignedTo runs.
void assign(const QList<int> &documents, int operation)
{
    for (const int document : documents)
        insertRow("OPERDOK", {{"@IOper", operation}, {"@IDoc", document}});
}

/// One that waits, or all of them, when they make what the operation is worth beyond those that it has.
static QList<int> missingDocuments(const Row &operation)
{
    const auto kind = OperationKind(operation["Rodzaj"].asInteger());
    // An operation worth 1000 that has documents for 400 misses 600. Of waiting 200 and 600 it
    // takes the second alone; of 200 and 400 it takes both; of 200 and 300 it takes none, as a
    // partial match could belong elsewhere.
    const Currency value = documentsOf(kind) ? operation[valueColumns(kind, true).front()].asCurrency() : Currency(),
                   missing = value - sumOfDocuments(operation["@I"].asInteger()).value<Currency>();
    if (value.isZero() || missing.isZero())
        return {};
    const QList<int> waiting = freeDocuments(operation["@I_ST"].asInteger(), kind);
    Currency sum;
    for (const int document : waiting) {
        const Currency amount = storedRows("DOKST", R"("@I"=?1)", {document}).value(0)["Kwota"].asCurrency();
        // A single match wins over the sum of all, and the earliest wins among equals, because the
        // list is ordered by date.
        if (amount == missing)
            return {document};
        sum += amount;
    }
    return sum == missing ? waiting : QList<int>();
}

void assignWaiting(int asset)
{
    // The order by date lets earlier operations choose first. Each choice is written before the
    // next operation is looked at, so freeDocuments no longer offers the same document to a later
    // one.
    for (const Row &operation : storedRows("OPERACST", R"("@I_ST"=?1 ORDER BY "Data","@I")", {asset}))
        assign(missingDocuments(operation), operation["@I"].asInteger());
    markAssigned(asset);
}

void followInParts(const Row &before)
{
    // Read after the write, while `before` still holds the old values; the comparison below needs
    // both.
    const Row now = storedRows("DOKST", R"("@I"=?1)", {before["@I"].value()}).value(0);
    for (const auto &[document, ofPart, column] : {std::array{"@IDokZ", "Data od", "Data"},
                                                   {"@IDokZ", "Wartosc", "Kwota"},
                                                   {"@IDokS", "Data do", "Data"},
                                                   {"@IDokS", "Wartosc_sprz", "Kwota"}})
        if (now[column].value() != before[column].value())
            database().exec(
                QString(R"(UPDATE firm."CZESCIST" SET "%1"=?1 WHERE "%2"=?2 AND "%1"=?3)").arg(ofPart, document),
                {now[column].value(), before["@I"].value(), before[column].value()});
}

Row storedOperation(int operation)
{
    // An unknown number gives an empty row, which followDocuments recognises by its null "@I".
    return storedRows("OPERACST", R"("@I"=?1)", {operation}).value(0);
}

QString valueQuestion(const Row &operation, Currency documents, Currency value, const QString &name)
{
    const bool accepts = OperationKind(operation["Rodzaj"].asInteger()) == Acceptance;
    return (accepts ? "Dokumenty przyjęcia " : "Dokumenty operacji ") + operation["Numer dokumentu"].asString()
        + " dają razem " + formatAmount(documents) + ", a wartość " + (accepts ? "" : "tej operacji dla ") + "środka "
        + name + " wynosi " + formatAmount(value) + ". Zmienić wartość " + (accepts ? "środka?" : "operacji?");
}

/// The value of an operation becomes `now`; whether that for taxes follows, its user is asked.
static ColumnValues changedValue(const AssetBook &book, const Row &operation, Currency now)
{
    const auto kind = OperationKind(operation["Rodzaj"].asInteger());
    const QStringList columns = valueColumns(kind, book.isSeparate());
    const auto stored = [](Currency amount) { return amount.isZero() ? QVariant() : QVariant::fromValue(amount); };
    ColumnValues values;
    for (const QString &column : columns)
        values.emplaceBack(column, stored(now));
    // Both columns are already in the list here, so there is nothing left to ask.
    if (kind == Sale || !book.isSeparate())
        return values;
    const QString ofTaxes = columns.front() + PVariantSuffix(TaxTrack);
    // The value for taxes moves by the same difference instead of becoming equal: with 1000 in the
    // books and 800 for taxes, a new 1200 proposes 1000.
    const Currency value = operation[columns.front()].asCurrency(), taxed = operation[ofTaxes].asCurrency();
    if (agrees("Wartość podatkowa środka " + book.shoutedName() + " wynosi " + formatAmount(taxed)
                   + ". Zmienić także ją, na " + formatAmount(taxed + now - value) + "?",
               taxed == value))
        values.emplaceBack(ofTaxes, stored(taxed + now - value));
    return values;
}

ColumnValues followingValue(const Row &operation, Currency change)
{
    // The sum comes from the database and the change is added to it, so this must be called before
    // the changed document is stored; afterwards the change would count twice.
    const auto before = sumOfDocuments(operation["@I"].asInteger()).value<Currency>();
    const Currency now = before + change;
    const auto kind = OperationKind(operation["Rodzaj"].asInteger());
    if (operation["@I"].isNull() || change.isZero() || !documentsOf(kind) || (now.isZero() && kind != Correction))
        return {};
    const AssetBook book(operation["@I_ST"].asInteger());
    const Currency value = operation[valueColumns(kind, book.isSeparate()).front()].asCurrency();
    // With documents for 500 and a change of 100, an improvement worth 500 goes to 600 without
    // this question, while one worth 550 is asked about. An acceptance is asked about even when it
    // agreed, unless it already equals the new sum.
    const bool isTyped = kind == Acceptance || value != before;
    if (now == value || (isTyped && !agrees(valueQuestion(operation, now, value, book.shoutedName()), value == before)))
        return {};
    return changedValue(book, operation, now);
}

void checkAgainstWrittenOff(const Row &operation, const ColumnValues &values)
{
    if (values.isEmpty() || !changesValue(OperationKind(operation["Rodzaj"].asInteger())))
        return;
    const int asset = operation["@I_ST"].asInteger();
    // The stored version of the operation is left out and the given row, with the new values set,
    // takes its place. The test thus sees the state after the change while nothing is written yet.
    QList<Row> after = storedRows("OPERACST", R"("@I_ST"=?1 AND "@I"<>?2)", {asset, operation["@I"].asInteger()});
    after << operation;
    for (const auto &[column, value] : values)
        after.last().set(column, value);
    AssetBook(asset).refuseBelowWrittenOff(after);
}

void storeValue(int operation, const ColumnValues &values)
{
    if (values.isEmpty())
        return;
    const Row row = storedOperation(operation);
    // The row is written first, and only then is the asset's book made and stored, so that it can
    // start from the new value.
    updateChanged("OPERACST", row, values);
    AssetBook(row["@I_ST"].asInteger()).store();
}

void followDocuments(int operation)
{
    // Unlike followingValue this asks nothing and doesn't test the write-offs. Without a sum the
    // old value stays. In a separate book, documents of 300 and 200 make an improvement worth 500
    // in the books, and its value for taxes is left alone.
    const Row row = storedOperation(operation);
    const auto kind = OperationKind(row["Rodzaj"].asInteger());
    const QVariant sum = sumOfDocuments(operation);
    if (row["@I"].isNull() || !documentsOf(kind) || sum.isNull())
        return;
    ColumnValues values;
    for (const QString &column : valueColumns(kind, AssetBook(row["@I_ST"].asInteger()).isSeparate()))
        values.emplaceBack(column, sum);
    storeValue(operation, values);
}
