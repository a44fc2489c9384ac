#include "core/closedperiod.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/qztable.h"
#include "core/session.h"
#include "engine/rowrules.h"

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

void CheckClosedRow(RowOperation operation, const QzTable &row, bool soft)
{
    const QStringList &dates = rowRulesOf(row.tableName()).closed;
    QDate earliest;
    for (const QString &column : dates)
        if (const QDate date = row[column].asDate(); date.isValid() && (earliest.isNull() || date < earliest))
            earliest = date;
    if (dates.size() == 1 || earliest.isValid())
        CheckClosedPeriod(operation, soft, earliest);
}

void NoteClosedPeriod(const Field &date)
{
    const QDate closed = GeneralCloseDate();
    const bool isClosed = closed.isValid() && !date.isNull() && date.asDate() <= closed;
    FieldNote(date,
              isClosed ? "Okres do daty " + formatDate(closed)
                      + " (włącznie) jest zamknięty. Wpisz późniejszą datę albo zrezygnuj (Esc) i zmień datę "
                        "zamknięcia (F12)."
                       : QString());
}
