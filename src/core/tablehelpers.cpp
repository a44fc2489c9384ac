#include "core/tablehelpers.h"

#include "base/errors.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/session.h"

void DeleteAllRecordsSilently(QzTable &table)
{
    const LinkSuspended link(table);
    const SilentMeanwhile silence(table);
    table.DeleteAll();
}

void OpenTableClone(Table &source, Table &second, ClonePosition position)
{
    second.close();
    second.setDatabaseName(source.databaseName());
    second.setTableName(source.tableName());
    second.setIndexFieldNames(source.indexFieldNames());
    second.setMasterOf(source);
    second.open();
    if (position == ClonePosition::Anywhere || source.isEmpty() || second.locateKnown("@I", {source["@I"].value()})
        || position == ClonePosition::SameRowIfThere)
        return;
    if (source.state() == DatasetState::Insert)
        throw Error("W zbiorze danych " + source.tableName()
                    + " jest wstawiony rekord, który musi być zatwierdzony lub anulowany.");
    throw Error("Błąd w trakcie ustawiania pozycji w zbiorze danych: " + source.tableName());
}

static QString askInWindow(const QzTable &table, const char *ofNewRow, const char *ofChanges)
{
    const QString window = table.outTableName().isEmpty() ? QString() : " w oknie " + table.outTableName();
    return (table.state() == DatasetState::Insert ? ofNewRow : ofChanges) + window + "?";
}

QString postQuestion(const QzTable &table)
{
    return askInWindow(table, "Zatwierdzić nową pozycję", "Wprowadzić zmiany");
}

QString cancelQuestion(const QzTable &table)
{
    return askInWindow(table, "Zrezygnować z nowej pozycji", "Zrezygnować ze zmian");
}

std::optional<Row> storedRow(const QString &table, int key)
{
    Table rows(database(), table);
    rows.open();
    return rows.findKey({key}) ? std::optional(currentRow(rows)) : std::nullopt;
}

int NextMaxPlusOne(const QString &folder, const QString &table, const QString &field)
{
    const QString from = database().schema(folder) + '.' + quotedName(table);
    return database().value("SELECT max(" + quotedName(field) + ") FROM " + from).toInt() + 1;
}

bool GetFirmBoolean(const QString &field)
{
    return database()
        .value("SELECT " + quotedName(field) + " FROM bin.\"FIRM\" WHERE \"@I\"=?1", {session().firm().number})
        .toBool();
}
