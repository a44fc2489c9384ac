// How code, not the user, changes rows.

#include "base/polish.h"
#include "core/datamodule.h"
#include "core/exceptions.h"
#include "core/messages.h"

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
            if (ConfirmMsg(question) != Answer::Yes)
                throw;
        }
    }
}

void PostWithFieldCheck(Dataset &dataset)
{
    try {
        dataset.post();
    } catch (const Error &error) {
        if (error.kind != ErrorKind::FieldRequired || !error.isSystemText) // a rule names them itself
            throw;
        const Field *empty = dataset.findField(error.field);
        QString name = empty ? empty->label() : error.field;
        for (const auto &field : dataset.fields()) // the user knows the name of the list, not of the key behind it
            if (field->kind() == Field::Kind::Lookup && field->lookup.key == error.field)
                name = field->label();
        Error told(ErrorKind::FieldRequired, "Nieokreślone pole " + PolishUpperCase(name));
        told.field = error.field;
        throw told;
    }
}
