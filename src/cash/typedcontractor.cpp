#include "cash/typedcontractor.h"

#include "base/text.h"
#include "cash/importcontractor.h"
#include "contractors/kdm.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "currencies/currencies.h"
#include "data/dm.h"

void TypedContractor::check(int contractor) const
{
    if (m_cash.hasDocuments())
        throw Error("Przed zmianą kontrahenta usuń z listy dokumentów automatycznie powiązane operacje.");
    const int own = database()
                        .value("SELECT \"@IWaluta\" FROM " + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)",
                               {contractor})
                        .toInt();
    const int ofReport = m_cash.report().currency;
    const auto isSame = [](int a, int b) { return a == b || (!isForeignCurrency(a) && !isForeignCurrency(b)); };
    if (contractor == 0 || isSame(own, ofReport))
        return;
    const auto code = [](int currency) {
        return dataModule<TdtmWaluty>().CodeOf(currency == 0 ? DM().zlotyId() : currency);
    };
    goOnOnlyIfConfirmed("Domyślna waluta rozrachunków tego kontrahenta to " + code(own) + ", a waluta tego raportu to "
                        + code(ofReport) + ". Kontynuować?");
}

void TypedContractor::changed()
{
    const int contractor = tblKP["@IKontrah"].asInteger();
    const QList<Row> found = contractor == 0 ? QList<Row>() : storedRows("KONTRAH", R"("@I"=?1)", {contractor});
    const bool customer = !found.isEmpty() && found[0]["Odbiorca"].asBoolean();
    const bool supplier = !found.isEmpty() && found[0]["Dostawca"].asBoolean();
    if (CashItemKind(tblKP["Rodzaj"].asInteger()) == CashItemKind::Other && customer != supplier)
        tblKP["RodzajKonta"] = supplier ? 1 : 0;
    tblKP["@IKontrAdr"].clear();
    tblKP.NotifyWindow(CashContractorChanged);
    if (found.isEmpty())
        return;
    tblKP["Osoba"] = found[0]["Osoba"].asString();
    setFieldOrNull(tblKP["@IKontrAdr"], dataModule<TKDM>().CurrentAddressId(contractor));
}

/// An item of a statement whose contractor wasn't known brings the account from which he pays. It comes to his card,
/// where another one gives way only when asked. The next statement knows him by it in any case.
void TypedContractor::keepAccount()
{
    const int contractor = tblKP["@IKontrah"].asInteger(), before = std::exchange(m_before, contractor);
    const QString paidFrom = tblKP["KontoBankowe"].asString();
    if (!m_cash.isFromStatement() || contractor == 0 || contractor == before || before != importContractor()
        || accountDigits(paidFrom).isEmpty())
        return;
    auto &contractors = dataModule<TKDM>();
    const QString known =
        database()
            .value("SELECT \"BankKonto\" FROM " + contractors.KontrT.sqlName() + R"( WHERE "@I"=?1)", {contractor})
            .toString();
    const bool replaces = known.isEmpty()
        || (DigitsOnly(known) != DigitsOnly(paidFrom)
            && userAgrees(CondMessage::OtherAccount,
                          "Wpisany kontrahent ma w kartotece konto bankowe " + known
                              + "\r\nnatomiast w pliku, na podstawie którego odczytano tę płatność, jego konto to "
                              + paidFrom + "\r\nCzy zmodyfikować konto w kartotece?"));
    replaces ? contractors.replaceAccount(contractor, paidFrom) : contractors.addAccount(contractor, paidFrom);
}
