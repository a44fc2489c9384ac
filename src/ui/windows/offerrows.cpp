/*
 * Turns text typed into a lookup list into a new dictionary row, once the user agrees.
 */
#include "ui/windows/offerrows.h"

#include "core/closedperiod.h"
#include "core/messages.h"
#include "core/qztable.h"
#include "engine/catalogue.h"

QString columnTypedInto(const QzTable &dictionary, const QString &shown)
{
    const TableDef &table = *Catalogue::instance().find(dictionary.tableName());
    const auto needed = std::ranges::find_if(table.columns, &ColumnDef::required);
    // A real column is taken as it is; otherwise the first required one, or `shown` again when
    // none is required.
    return table.column(shown) || needed == table.columns.end() ? shown : needed->name;
}

int addToDictionary(QzTable &dictionary, const QString &field, const QString &text)
{
    if (!userAgrees("Dopisać \"" + text + "\" do okna " + dictionary.outTableName() + "?"))
        return 0;
    refuseToCreate(dictionary);
    dictionary.EnsureOpen();
    dictionary.append();
    dictionary[field] = text;
    dictionary.post();
    return dictionary.lastPosted();
}
