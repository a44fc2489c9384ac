// What a correction changes is stored while it is typed. Beside it stands what was there before, until the entry is
// posted or given up: after a crash the next one who opens the ledger gets the entry back as it was. Who had it open
// gets it back before he changes or deletes an entry.

#include "core/datamodule.h"
#include "core/messages.h"
#include "engine/othercomputers.h"
#include "ledger/dtmksiega.h"
#include <QIODevice>

static bool isStored(int entry)
{
    return !database().value(R"(SELECT 1 FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).isNull();
}

void TdtmKsiega::bindCorrections()
{
    tblKsiega.RestoresCorrections = true;
    tblKsiega.inside.afterWrite += [this] {
        if (!m_storedBefore.isEmpty())
            forgetCorrection(tblKsiega["@I"].asInteger());
    };
    tblKsiega.on.afterOpen += [this] {
        const Impatient quick(database());
        try {
            takeBackUnfinished();
        } catch (const Error &error) {
            if (error.kind != ErrorKind::FileLocked) // else the next edit does it
                throw;
        }
    };
    tblKsiega.on.beforeEdit += tblKsiega.on.beforeDelete += [this] {
        if (takeBackUnfinished()) // the user first sees what is there now
            throw AbortError();
    };
}

/// In the transaction that changes the entry.
void TdtmKsiega::noteCorrection()
{
    QByteArray before;
    QDataStream out(&before, QIODevice::WriteOnly);
    QList<QVariantList> paid;
    for (const Payment &payment : m_paymentsBefore)
        paid << storedPayment(payment);
    out << m_storedBefore << m_detailsBefore << paid;
    database().exec("INSERT INTO firm.lidvar_corrected VALUES(?1,?2) ON CONFLICT(entry) DO UPDATE SET before=?2",
                    {tblKsiega["@I"].value(), before});
}

void TdtmKsiega::forgetCorrection(int entry)
{
    database().exec("DELETE FROM firm.lidvar_corrected WHERE entry=?1", {entry});
}

/// Answers whether there was any.
bool TdtmKsiega::takeBackUnfinished()
{
    if (database().value("SELECT 1 FROM firm.lidvar_corrected LIMIT 1").isNull())
        return false;
    QStringList numbers;
    Transaction together(database(), database().firmFolder()); // others may open the ledger too
    for (const QVariantList &row : database().select("SELECT entry,before FROM firm.lidvar_corrected")) {
        const int entry = row[0].toInt();
        if (database().isRowHeld(database().firmFolder(), "KSIEGA", entry))
            continue; // it is being typed
        ColumnValues stored;
        QList<QVariantList> paid;
        QDataStream in(row[1].toByteArray());
        in >> stored >> m_detailsBefore >> paid;
        if (in.status() != QDataStream::Ok || !isStored(entry)) {
            forgetCorrection(entry);
            continue;
        }
        m_paymentsBefore.clear();
        for (const QVariantList &payment : paid)
            m_paymentsBefore.push_back(paymentFrom(payment));
        m_before = decidingRow(entry);
        for (const auto &[column, value] : stored)
            m_before.set(column, value);
        restoreEntry(entry, stored);
        numbers << m_before["Nr dowodu"].asString();
        m_before = {};
    }
    together.commit();
    if (numbers.isEmpty())
        return false;
    tblKsiega.refresh();
    WarningMsg("Program zakończył się w trakcie poprawiania wpisu " + numbers.join(", ")
               + ".\r\rPrzywrócono dane sprzed poprawiania.");
    return true;
}
