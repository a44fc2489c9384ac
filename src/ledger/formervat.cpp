#include "ledger/formervat.h"

#include "base/formats.h"
#include "core/countedrows.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "ledger/editchecks.h"
#include "ledger/storedrows.h"
#include "ledger/totals.h"
#include "ledger/vatperiods.h"

FormerVat::FormerVat(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgPoz)
    : m_entry(entry), m_details(details), tblKsgPoz(tblKsgPoz)
{
    m_entry.tblKsiega.on.afterEdit += [this] { m_dayBefore = vatDay(); };
    m_entry.tblKsiega.on.beforePost += [this] {
        askToBook();
        if (m_entry.modes.ImportMode || !m_entry.IsSaleOrPurchase() || !m_entry.tblKsiega["IsVat"].asBoolean())
            return;
        askAboutUndeclared();
        askAboutCorrectionOfUntaxed();
    };
}

QDate FormerVat::vatDay() const
{
    const Field &mode = m_entry.tblKsiega["Sposob rozlicz. vat"];
    return mode.isNull() ? QDate() : ::vatDay(vatEntryOf(m_entry.tblKsiega));
}

Currency FormerVat::typedVat() const
{
    return std::get<0>(
        *rowOf<Currency>(R"(SELECT sum("Vat") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)", {m_entry.id()}));
}

/// What was sold or delivered before the firm pays VAT may be invoiced afterwards.
void FormerVat::askAboutUndeclared() const
{
    const QDate day = vatDay();
    if (m_entry.tblKsiega["KorektaVat"].asBoolean() || !day.isValid() || (m_entry.isCorrected() && day == m_dayBefore)
        || PaysVatIn(day))
        return;
    const Currency vat = typedVat();
    if (!vat.isZero())
        GoOnOnlyIfConfirmed("VAT z tego dokumentu (" + formatMoney(vat) + ") przypada na " + formatDate(day)
                            + ". Firma nie jest wtedy płatnikiem VAT i nie składa za ten okres deklaracji.\r\r"
                            + (isSale(m_entry.Kind())
                                   ? "Jeśli to sprzedaż bez VAT, zmień stawkę pozycji na \"zw\". "
                                   : "Jeśli nie będzie odliczony, wpisz kwotę brutto ze stawką \"np\". ")
                            + "W innym razie wybierz na zakładce Rozliczenie VAT \"inna data\" i wpisz dzień, w którym "
                              "firma już jest płatnikiem VAT.\r\rZatwierdzić mimo to?");
}

/// A credit note for what was bought before can't take back a deduction that there never was.
void FormerVat::askAboutCorrectionOfUntaxed() const
{
    const int corrected = m_entry.tblKsiega["@KorektaDoI"].asInteger();
    if (corrected == 0 || (m_entry.isCorrected() && !m_entry.differs("@KorektaDoI")))
        return;
    const auto day =
        rowOf<QDate>(R"(SELECT "Data wpisu" FROM firm."KSIEGA" WHERE "@I"=?1 AND coalesce("IsVat",0)=0)", {corrected});
    if (!day || PaysVatIn(std::get<0>(*day)))
        return;
    if (const Currency vat = typedVat(); vat < 0)
        GoOnOnlyIfConfirmed(
            "Korygowany zakup jest z " + formatDate(std::get<0>(*day))
            + ", gdy firma nie była płatnikiem VAT: jego VAT nie był odliczony, ale jest w kosztach. Ta "
              "korekta zmniejszy odliczenie o "
            + formatMoney(-vat)
            + ". Odpowiedz \"Nie\" i wpisz ją z kwotą brutto i stawką \"np\".\r\rZatwierdzić mimo to?");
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
