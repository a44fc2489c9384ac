#include "core/requiredvalues.h"

#include "core/messages.h"
#include "core/qztable.h"

/// "" when nothing is missing.
static QString missingText(const QString &place, RequiredValues values)
{
    QString missing;
    for (const RequiredValue &value : values)
        if (!value.given)
            missing += value.name.endsWith('.') ? '\r' + value.name : "- " + value.name + '\r';
    return missing.isEmpty() ? missing : "Nieokreślone pola w " + place + ":\r" + missing;
}

void GoOnOnlyIfConfirmed(const QString &question)
{
    if (!confirmed(question))
        throw AbortError();
}

void RefuseWithout(const QString &place, RequiredValues values)
{
    if (const QString text = missingText(place, values); !text.isEmpty())
        throw Error(ErrorKind::FieldRequired, text);
}

void AskWithout(const QString &place, RequiredValues values)
{
    if (const QString text = missingText(place, values); !text.isEmpty())
        GoOnOnlyIfConfirmed(text + "\r\rKontynuować?");
}

void RefuseWithout(const QzTable &row, RequiredValues values)
{
    RefuseWithout("oknie " + row.OutTableName(), values);
}

/// The column of a value, which its window calls by its name or label.
static QString columnOf(const QzTable &row, const RequiredValue &value)
{
    const QString &name = value.field.isEmpty() ? value.name : value.field;
    if (const Field *field = row.findField(name))
        return field->name();
    const auto &fields = row.fields();
    const auto labelled = std::ranges::find_if(fields, [&](const auto &field) { return field->label() == name; });
    return labelled == fields.end() ? QString() : (*labelled)->name();
}

void AskWithout(const QzTable &row, RequiredValues values)
{
    try {
        AskWithout("oknie " + row.OutTableName(), values);
    } catch (AbortError &goesBack) { // to the first one that is missing
        for (const RequiredValue &value : values)
            if (!value.given && goesBack.field.isEmpty())
                goesBack.field = columnOf(row, value);
        throw;
    }
}
