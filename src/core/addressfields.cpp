#include "core/addressfields.h"

#include "base/accounts.h"
#include "base/errors.h"
#include "core/messages.h"
#include "engine/dataset.h"

/// Numbers of houses and flats were widened twice; the widest column that the table has counts.
static QString widest(const Dataset &dataset, const QString &name)
{
    for (const char *width : {"_7", "_5"})
        if (const Field *field = dataset.findField(name + width))
            return field->asString();
    return dataset[name].asString();
}

QString FormatAddress(const Dataset &dataset, const QString &prefix)
{
    const auto text = [&](const char *name) { return dataset[prefix + name].asString().trimmed(); };
    return formatAddress({text("Ulica"), widest(dataset, prefix + "Nr domu"), widest(dataset, prefix + "Nr lokalu"),
                          text("Kod pocztowy"), text("Miejscowość"), text("Poczta")});
}

void CheckBankAccountField(const Dataset &dataset, const QString &accountField, const QString &checkField,
                           WrongAccount reaction)
{
    const QString fault = bankAccountFault(dataset[accountField].asString(), dataset[checkField].asString());
    if (fault.isEmpty())
        return;
    if (reaction == WrongAccount::Raise)
        throw Error(fault);
    WarningMsg(fault);
}
