#include "core/closedperiod.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/session.h"

void CheckClosedPeriod(RowOperation operation, bool soft, QDate date)
{
    static const struct {
        const char *once;
        const char *ever;
    } verbs[]{{"usunąć", "usuwać"}, {"zatwierdzić", "zatwierdzać"}, {"poprawić", "poprawiać"}, {"wkleić", "wklejać"}};

    const QDate closed = GeneralCloseDate();
    if (closed.isNull() || date > closed)
        return;
    const auto &verb = verbs[int(operation)];
    const QString rest = QString(date.isNull() ? " pozycji bez daty." : " tej pozycji.") + "\rOkres do daty "
        + formatDate(closed) + " (włącznie) jest zamknięty.";
    if (!soft)
        throw Error(QString("Nie możesz ") + verb.once + rest);
    if (!confirmed(QString("Nie powinieneś ") + verb.ever + rest + " Kontynuować?"))
        throw AbortError();
}
