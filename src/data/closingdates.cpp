#include "data/closingdates.h"

#include "core/opendatabase.h"
#include "core/program.h"
#include "core/session.h"

static void checkMove(QDate from, QDate to)
{
    if (from == to)
        return;
    const bool opens = to.isNull() || (!from.isNull() && to < from);
    if (!opens && !hasRight("Zamykanie"))
        throw Error("Należysz do grupy użytkowników, która nie ma prawa do zamykania, czyli do ustawiania daty "
                    "zamknięcia.");
    if (opens && !hasRight("Otwieranie"))
        throw Error("Należysz do grupy użytkowników, która nie ma prawa do otwierania, czyli do usuwania ani cofania "
                    "daty zamknięcia.");
}

void ChangeClosingDates(QDate general, QDate payments)
{
    WorkDates dates = session().dates();
    checkMove(dates.generalClose, general);
    checkMove(dates.paymentsClose, payments);
    if (payments.isValid() && (general.isNull() || general < payments))
        general = payments;
    if (general == dates.generalClose && payments == dates.paymentsClose)
        return;
    // Past the firm's card, which may show another firm or have this one in edit.
    database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"=?2,"CloseDateP"=?3 WHERE "@I"=?1)",
                    {session().firm().number, general, payments});
    dates.generalClose = general;
    dates.paymentsClose = payments;
    session().setDates(dates);
}
