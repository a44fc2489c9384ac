// What a correction changes is stored while it is typed. Beside it stands what was there before, until the entry is
// posted: it goes back when the edit is given up, and after a crash when somebody opens the ledger, reads it whole or
// begins to change an entry.

#include "core/datamodule.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "engine/othercomputers.h"
#include "engine/readtogether.h"
#include "ledger/dtmksiega.h"
#include <QScopedValueRollback>

void TdtmKsiega::bindCorrections()
{
    tblKsiega.RestoresCorrections = true;
    tblKsiega.inside.afterWrite += [this] { forgetCorrection(tblKsiega["@I"].asInteger()); };
    tblKsiega.on.beforeCancel += [this] {
        if (tblKsiega.state() == DatasetState::Insert)
            refuseWhenBooked(
                "Nie możesz zrezygnować ze zmian jeśli płatności w tym wpisie zostały powiązane z wpisami do raportu "
                "kasowego lub bankowego albo skompensowane z płatnościami do innego dokumentu.");
        if (const int entry = tblKsiega["@I"].asInteger(); isCorrectionNoted(entry))
            restoreDetails(entry, m_before);
    };
    tblKsiega.on.afterOpen += [this] { tryTakeBack(); };
    tblKsiega.on.beforeEdit += tblKsiega.on.beforeDelete += [this] {
        if (takeBackUnfinished().contains(tblKsiega["@I"].asInteger()))
            throw AbortError(); // the user first sees what is there now
    };
}

void TdtmKsiega::rememberDetails()
{
    m_before = {};
    if (tblKsiega.state() != DatasetState::Edit)
        return;
    const ReadTogether together(database());
    m_before.read(tblKsiega["@I"].asInteger());
    m_before.payments = payments().PaymentsOf(DocumentToPay());
}

/// To be called in each transaction that changes them: the first one may have been taken back.
void TdtmKsiega::noteCorrection()
{
    if (const int entry = tblKsiega["@I"].asInteger(); !isCorrectionNoted(entry))
        database().exec("INSERT INTO firm.lidvar_corrected VALUES(?1,?2)", {entry, m_before.toBytes()});
}

bool TdtmKsiega::isCorrectionNoted(int entry) const
{
    return !database().value("SELECT 1 FROM firm.lidvar_corrected WHERE entry=?1", {entry}).isNull();
}

void TdtmKsiega::forgetCorrection(int entry)
{
    database().exec("DELETE FROM firm.lidvar_corrected WHERE entry=?1", {entry});
}

/// Payments are as they were `before`, but what the cash desk did meanwhile stays. Answers whether it did anything.
static bool keepBookings(Payments &before, const Payments &now)
{
    bool differ = false;
    for (const Payment &payment : now) {
        const auto same = std::ranges::find(before, payment.id, &Payment::id);
        if (payment.isBooked() == (same != before.end() && same->isBooked()))
            continue;
        differ = true;
        same == before.end() ? before.push_back(payment) : void(*same = payment);
    }
    const auto isGone = [&](const Payment &payment) {
        return std::ranges::find(now, payment.id, &Payment::id) == now.end();
    };
    differ |= std::erase_if(before, [&](const Payment &p) { return p.isBooked() && isGone(p); }) > 0;
    const auto firstGone = std::ranges::find_if(before, isGone);
    for (auto payment = firstGone; payment != before.end(); ++payment)
        if (!payment->isBooked())
            payment->id = 0; // it was deleted, and is written anew; so are those behind it, as keys tell their order
    return differ;
}

void TdtmKsiega::restoreDetails(int entry, const DetailsBefore &before)
{
    const QScopedValueRollback settling(m_settling, true);
    Transaction together(database(), database().firmFolder());
    const Row row = storedRow(entry);
    before.restore(entry);
    bool bookedMeanwhile = false;
    payments().ChangePayments(payingDocument(entry, row), [&](const Payments &now) -> Settlement {
        Payments rows = before.payments;
        bookedMeanwhile = keepBookings(rows, now);
        return {rows, {}};
    });
    if (bookedMeanwhile) { // the instalments may ask for what was typed
        m_dueOfInstalments = row["Termin"].asDate();
        UpdateRow("KSIEGA", entry, settle(entry, row));
    }
    forgetCorrection(entry);
    together.commit();
}

/// For those who only read. It disturbs nobody: the next edit tries again.
void TdtmKsiega::tryTakeBack()
{
    showErrors([this] {
        const Impatient quick(database());
        try {
            takeBackUnfinished();
        } catch (const Error &error) {
            if (error.kind != ErrorKind::FileLocked)
                throw;
        }
    });
}

/// Answers the entries that were given back, after the user was told.
QList<int> TdtmKsiega::takeBackUnfinished()
{
    if (database().value("SELECT 1 FROM firm.lidvar_corrected LIMIT 1").isNull())
        return {};
    QList<int> restored;
    QStringList numbers;
    Transaction together(database(), database().firmFolder()); // others may open the ledger too
    for (const QVariantList &row : database().select("SELECT entry,before FROM firm.lidvar_corrected")) {
        const int entry = row[0].toInt();
        if (database().isRowHeld(database().firmFolder(), "KSIEGA", entry))
            continue; // it is being typed
        const auto stored = database().select(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
        const auto before = DetailsBefore::fromBytes(row[1].toByteArray());
        if (stored.isEmpty() || !before) {
            forgetCorrection(entry);
            continue;
        }
        restoreDetails(entry, *before);
        restored << entry;
        numbers << stored[0][0].toString();
    }
    together.commit();
    if (restored.isEmpty())
        return {};
    if (tblKsiega.active())
        showNumbers();
    WarningMsg("Program zakończył się w trakcie poprawiania wpisu " + numbers.join(", ")
               + ".\r\rPrzywrócono dane sprzed poprawiania.");
    return restored;
}
