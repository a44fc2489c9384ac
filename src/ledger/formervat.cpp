#include "ledger/formervat.h"

#include "base/formats.h"
#include "core/countedrows.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "ledger/editchecks.h"
#include "ledger/storedrows.h"
#include "ledger/totals.h"
#include "ledger/vatperiods.h"

FormerVat::FormerVat(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgPoz)
    : m_entry(entry), m_details(details), tblKsgPoz(tblKsgPoz)
{
    m_entry.tblKsiega.on.beforePost += [this] { askToBook(); };
}

static Position withVatInside(Position p)
{
    p.rate = VatRate::Np;
    p.from = Position::From::Gross;
    p.net = p.gross;
    p.netForeign = p.grossForeign;
    p.vat = p.vatNotDeducted = {};
    return p;
}

void FormerVat::askToBook()
{
    const QzTable &tblKsiega = m_entry.tblKsiega;
    if (!m_entry.isCorrected() || !m_entry.followsTyping() || !m_entry.IsSaleOrPurchase()
        || m_entry.modes.PaymentsEditMode || m_entry.modes.ImportMode
        || VatStatusAt(tblKsiega["Data wpisu"].asDate()).vatPayer)
        return;
    CheckVatWindow(m_entry); // it may refuse the day: then the VAT stays
    std::vector<Position> positions;
    Currency vat;
    for (const StoredPosition &stored : PositionsOf(m_entry.id())) {
        positions.push_back(stored.position);
        vat += stored.position.vat;
    }
    if (vat.isZero()
        || !confirmed("Firma nie jest tego dnia płatnikiem VAT, a pozycje dokumentu wpisano z VAT (" + formatMoney(vat)
                      + "), którego nie ma w księdze.\r\rZaksięgować kwoty razem z VAT?"))
        return;
    tblKsgPoz.finishEdit();
    const std::vector<std::optional<int>> vatOf = vatCosts(positions);
    Transaction together(database(), database().firmFolder());
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (vatOf[i].value_or(0) != 0)
            DeleteCountedRows("KSIEGPOZ", R"("@I"=?1)", {positions[i].id});
        else
            UpdateRow("KSIEGPOZ", positions[i].id, valuesOf(withVatInside(positions[i])));
    m_details.storeSettled(m_entry.id());
    together.commit();
    m_details.SetPositionsChanged();
    m_details.refresh();
}
