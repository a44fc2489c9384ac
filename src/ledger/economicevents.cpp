#include "ledger/economicevents.h"

#include "contractors/kdm.h"
#include "core/countedrows.h"
#include "core/messages.h"
#include "data/vatmodes.h"
#include "entries/columns.h"

EconomicEvents::EconomicEvents(QzTable &events) : tblZdarzenie(events)
{
    tblZdarzenie.setIndexName("Zdarzenie");
    tblZdarzenie.BeforePostConfirmation = true;
    bindVatMode(tblZdarzenie);
    tblZdarzenie["Termin"].onValidate += [](const Field &days) {
        if (days.asInteger() < 0)
            throw Error("Nieprawidłowa wartość");
    };
    tblZdarzenie.on.calcFields += [this] {
        const Field &column = tblZdarzenie["@IKolumna"];
        tblZdarzenie["Kolumna"] = column.isNull() ? QString() : LedgerColumnName(column.asInteger());
    };
    tblZdarzenie.on.newRecord += [this] { tblZdarzenie["Stale"] = false; };
    tblZdarzenie.on.beforePost += [this] { askAboutContractors(); };
    tblZdarzenie.on.afterPost += [this] { passOnDefaults(); };
}

void EconomicEvents::askAboutContractors()
{
    m_changedDefaults.clear();
    if (tblZdarzenie.state() != DatasetState::Edit)
        return;
    for (const QString &column : eventDefaults)
        if (const Field &field = tblZdarzenie[column]; field.value() != field.oldValue())
            m_changedDefaults.emplaceBack(column, field.value());
    if (m_changedDefaults.isEmpty())
        return;
    const int count = database()
                          .value(R"(SELECT count(*) FROM )" + sqlNameOf("KONTRAH") + R"( WHERE "@IZdarzenie"=?1)",
                                 {tblZdarzenie["@I"].value()})
                          .toInt();
    if (count > 0
        && !userAgrees("To zdarzenie jest ustawione jako zdarzenie domyślne u " + QString::number(count)
                       + (count == 1 ? " kontrahenta. " : " kontrahentów. ")
                       + "Domyślne parametry u tych kontrahentów zostaną zaktualizowane na takie jak w zdarzeniu. "
                         "Kontynuować?"))
        throw AbortError();
}

/// Contractors may lie in another file than events, so this follows the write of the event.
void EconomicEvents::passOnDefaults()
{
    const ColumnValues defaults = std::exchange(m_changedDefaults, {});
    if (defaults.isEmpty())
        return;
    Transaction together(database(), database().folderOf("KONTRAH"));
    updateCountedRows("KONTRAH", defaults, R"("@IZdarzenie"=?1)", {tblZdarzenie.lastPosted()});
    together.commit();
    QzTable &contractors = dataModule<TKDM>().KontrT;
    contractors.showWritten();
}

int EconomicEvents::AddZdarzenie(const QString &text)
{
    tblZdarzenie.EnsureOpen();
    const bool confirmation = std::exchange(tblZdarzenie.BeforePostConfirmation, false);
    const auto restore = qScopeGuard([&] { tblZdarzenie.BeforePostConfirmation = confirmation; });
    tblZdarzenie.append();
    tblZdarzenie["Zdarzenie"] = text;
    PostWithFieldCheck(tblZdarzenie);
    return tblZdarzenie.lastPosted();
}
