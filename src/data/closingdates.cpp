/*
 * Moves the closing dates of the current firm's books and payments, and keeps the session's copy
 * in step with the FIRM row. A change starts from freshly read dates, passes the checks of rights
 * and the user's confirmation, and is written to the row and then to the session. An exception
 * before the write leaves the row as it was.
 */
#include "data/closingdates.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/program.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/typednow.h"

void checkClosingRights(QDate from, QDate to)
{
    if (from == to)
        return;
    // Removing a date or moving it back opens; setting a first date or moving it forward closes.
    // From 31 March to 28 February is an opening, from null to any date a closing.
    const bool opens = to.isNull() || (!from.isNull() && to < from);
    if (!opens && !hasRight("Zamykanie"))
        throw Error("Należysz do grupy użytkowników, która nie ma prawa do zamykania, czyli do ustawiania daty "
                    "zamknięcia.");
    if (opens && !hasRight("Otwieranie"))
        throw Error("Należysz do grupy użytkowników, która nie ma prawa do otwierania, czyli do usuwania ani cofania "
                    "daty zamknięcia.");
}

void followClosingDates()
{
    const int firm = session().firm().number;
    if (!isDatabaseOpen() || firm == 0)
        return;
    const auto stored = rowOf<QDate, QDate>(R"(SELECT "CloseDate","CloseDateP" FROM bin."FIRM" WHERE "@I"=?1)", {firm});
    WorkDates dates = session().dates();
    // Without a stored row, or with equal dates, the session isn't touched.
    if (!stored || *stored == std::tuple(dates.generalClose, dates.paymentsClose))
        return;
    std::tie(dates.generalClose, dates.paymentsClose) = *stored;
    session().setDates(dates);
}

void changeClosingDates(QDate general, QDate payments)
{
    followClosingDates(); // what is opened or closed is measured from there
    // A copy, kept as the starting point: rights are measured from it, and it is compared with the
    // session again before writing.
    WorkDates dates = session().dates();
    checkClosingRights(dates.generalClose, general);
    checkClosingRights(dates.paymentsClose, payments);
    // With books to 31 January and payments to 31 March, the books are raised to 31 March. A null
    // date sorts before valid ones, so books that were open lead to the question and not to the
    // mere warning.
    if (payments.isValid() && (general.isNull() || general < payments)) {
        if (payments <= dates.generalClose) // nothing more is closed than before
            WarningMsg("Księga pozostaje zamknięta do " + formatDate(payments)
                       + ", bo do tego dnia są zamknięte płatności. Żeby ją otworzyć, zmień obie daty.");
        else
            goOnOnlyIfConfirmed("Zamknięcie płatności do " + formatDate(payments)
                                + " zamyka do tego dnia całą księgę, nie tylko płatności: jej wpisów nie będzie można "
                                  "dodawać, poprawiać ani usuwać. Kontynuować?");
        general = payments;
    }
    if (general == dates.generalClose && payments == dates.paymentsClose)
        return;
    const bool closesPayments = payments.isValid() && (dates.paymentsClose.isNull() || payments > dates.paymentsClose);
    if (closesPayments || (general.isValid() && (dates.generalClose.isNull() || general > dates.generalClose))) {
        // `general` is valid here, as it reaches at least as far as valid payments. The range
        // begins the day after the previous closing, but goes back no more than a year: closed to
        // 28 February of a common year, it starts on 1 March.
        const QDate yearBefore = general.addYears(-1);
        const QDate closed = closesPayments ? dates.paymentsClose : dates.generalClose;
        askAboutTyping(closed.isNull() ? yearBefore : std::max(closed, yearBefore).addDays(1), general);
        // Somebody may have stored other dates while the user was answering; reading them again
        // keeps this change from overwriting theirs.
        followClosingDates();
        const WorkDates &now = session().dates();
        if (now.generalClose != dates.generalClose || now.paymentsClose != dates.paymentsClose)
            throw Error("Inny użytkownik zmienił tymczasem daty zamknięcia. Sprawdź je i spróbuj jeszcze raz.");
    }
    // Past the firm's card, which may show another firm or have this one in edit.
    database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"=?2,"CloseDateP"=?3 WHERE "@I"=?1)",
                    {session().firm().number, general, payments});
    dates.generalClose = general;
    dates.paymentsClose = payments;
    session().setDates(dates);
}
