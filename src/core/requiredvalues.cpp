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

void AskWithout(const QzTable &row, RequiredValues values)
{
    try {
        AskWithout("oknie " + row.OutTableName(), values);
    } catch (AbortError &goesBack) { // to the first one that is missing
        for (const RequiredValue &value : values)
            if (const QString field = value.field.isEmpty() ? value.name : value.field;
                !value.given && goesBack.field.isEmpty() && row.findField(field))
                goesBack.field = field;
        throw;
    }
}
