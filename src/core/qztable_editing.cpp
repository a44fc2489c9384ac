// How code, not the user, changes rows.

#include "base/polish.h"
#include "core/datamodule.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/qztable_p.h"

void EditWithRetry(Dataset &dataset, const QString &operation)
{
    while (true) {
        try {
            return dataset.edit();
        } catch (const Error &error) {
            if (error.kind != ErrorKind::RecordLocked)
                throw;
            const QString wanted = operation.isEmpty() ? "żądanej operacji" : "operacji \"" + operation + "\"";
            const QString question = "Nie można wykonać " + wanted + " ze względu na wystąpienie błędu:\r\r"
                + translateError(error, DataModules::displayName).text + "\rPonowić próbę?";
            if (!userAgrees(question))
                throw;
        }
    }
}

QString nameForUser(const Dataset &dataset, const QString &column)
{
    for (const auto &field : dataset.fields())
        if (field->kind() == Field::Kind::Lookup && field->lookup.key == column && !field->label().startsWith('@'))
            return field->label();
    const Field *known = dataset.findField(column);
    return known ? known->label() : column;
}

void PostWithFieldCheck(Dataset &dataset)
{
    try {
        dataset.post();
    } catch (const Error &error) {
        if (error.kind != ErrorKind::FieldRequired || !error.isSystemText) // a rule names them itself
            throw;
        Error told(ErrorKind::FieldRequired, "Nieokreślone pole " + PolishUpperCase(nameForUser(dataset, error.field)));
        told.field = error.field;
        throw told;
    }
}

void stayOn(QzTable &table, int id)
{
    if (table["@I"].asInteger() != id && !table.Locate("@I", {id}))
        throw Error("Pozycja jest zapisana, ale lista jej teraz nie pokazuje. Pokaż ją, żeby wpisać coś do niej.");
}

void postAndStay(QzTable &table)
{
    PostWithFieldCheck(table);
    stayOn(table, table.lastPosted());
}
