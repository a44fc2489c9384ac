#include "core/closedperiod.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/program.h"
#include "core/qztable.h"
#include "core/session.h"
#include "engine/rowrules.h"

void refuseReader()
{
    if (!hasRight("PRZELEWY"))
        throw Error("Nie masz praw do zmian w księgach tej firmy.");
}

void refuseToCreate(QzTable &table)
{
    if (program().applyTableRights) // its own window may never have been open
        program().applyTableRights(table);
    if (!table.MayCreate)
        throw Error("Nie masz praw do tworzenia nowych pozycji (" + table.outTableName() + ")");
}

/// As a colleague may have set it since the session took it over.
static QDate storedCloseDate()
{
    const int firm = session().firm().number;
    if (firm == 0)
        return {};
    return database().value(R"(SELECT "CloseDate" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toDate();
}

static void check(RowOperation operation, bool soft, QDate date, QDate closed)
{
    static const struct {
        const char *once;
        const char *ever;
    } verbs[]{{"usunąć", "usuwać"}, {"zatwierdzić", "zatwierdzać"}, {"poprawić", "poprawiać"}, {"wkleić", "wklejać"}};

    refuseReader();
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

void CheckClosedPeriod(RowOperation operation, bool soft, QDate date)
{
    check(operation, soft, date, std::max(GeneralCloseDate(), storedCloseDate()));
}

/// The date that guards the row; that of one in edit may have been moved out of a period which is closed by now.
static QDate guardingDate(const QzTable &row, const QStringList &columns)
{
    QDate earliest;
    const auto add = [&earliest](QDate date) {
        if (date.isValid() && (earliest.isNull() || date < earliest))
            earliest = date;
    };
    for (const QString &column : columns) {
        add(row[column].asDate());
        if (row.state() == DatasetState::Edit)
            add(row[column].oldValue().toDate());
    }
    return earliest;
}

void checkClosedRow(RowOperation operation, const QzTable &row, bool soft)
{
    const QStringList &dates = rowRulesOf(row.tableName()).closed;
    const QDate date = guardingDate(row, dates);
    if (dates.size() == 1 || date.isValid())
        check(operation, soft, date, GeneralCloseDate()); // see `refuseClosedMeanwhile`
}

void refuseClosedMeanwhile(const QzTable &row, QDate known)
{
    if (const QStringList &dates = rowRulesOf(row.tableName()).closed; !dates.isEmpty())
        refuseClosedMeanwhile(guardingDate(row, dates), known);
}

void refuseClosedMeanwhile(QDate date, QDate known)
{
    const QDate closed = storedCloseDate();
    const bool isNew = closed.isValid() && (known.isNull() || closed > known);
    if (isNew && date.isValid() && date <= closed)
        throw Error("Inny użytkownik zamknął tymczasem okres do daty " + formatDate(closed)
                    + " (włącznie), do którego należy ta pozycja.");
}

bool isClosedMeanwhile(const QzTable &row, QDate known)
{
    const QStringList &dates = rowRulesOf(row.tableName()).closed;
    QDate stored;
    for (const QString &column : dates)
        if (const QDate date = row[column].oldValue().toDate(); date.isValid() && (stored.isNull() || date < stored))
            stored = date;
    return stored.isValid() && (known.isNull() || stored > known) && stored <= storedCloseDate();
}

void refuseAllClosed(QDate last)
{
    if (const QDate closed = GeneralCloseDate(); last.isValid() && last <= closed)
        throw Error("Nie możesz dodać pozycji.\rOkres do daty " + formatDate(closed)
                    + " (włącznie) jest zamknięty. Zmień okres albo datę zamknięcia (F12).");
}

void noteClosedPeriod(const Field &date)
{
    const QDate closed = GeneralCloseDate();
    const bool isClosed = closed.isValid() && !date.isNull() && date.asDate() <= closed;
    showFieldNote(date,
                  isClosed ? "Okres do daty " + formatDate(closed)
                          + " (włącznie) jest zamknięty. Wpisz późniejszą datę albo zrezygnuj (Esc) i zmień datę "
                            "zamknięcia (F12)."
                           : QString());
}
