#include "ui/windows/offerrows.h"

#include "core/messages.h"
#include "core/program.h"
#include "core/qztable.h"

int AddToDictionary(QzTable &dictionary, const QString &field, const QString &text)
{
    if (ConfirmMsg("Dopisać \"" + text + "\" do okna " + dictionary.OutTableName() + "?") != Answer::Yes)
        return 0;
    if (program().applyTableRights)
        program().applyTableRights(dictionary);
    dictionary.EnsureOpen();
    dictionary.append();
    dictionary[field] = text;
    dictionary.post();
    return dictionary["@I"].asInteger();
}
