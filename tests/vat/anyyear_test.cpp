// A year in which documents are typed, corrected, paid and deleted while its declarations are closed and opened again,
// and while the card says otherwise how often there is one.
// In the end they are as if they had been made once.

#include "core/typedrows.h"
#include "payments/dtmplatnosc.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include "vat/vatdeclarations.h"
#include <map>
#include <random>

namespace {

struct AnyYear : BooksTest, testing::WithParamInterface<int> {
    AnyYear()
    {
        declareAnyhow();
        database().exec(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","Uklad","Pierwszy","Wroku")
                           VALUES(1,'FW',5,'#/RRRR',1,2014))");
        setFirm("AutoVatDebt", true);
        setFirm("MetodaKasowaNew", GetParam() % 2);
        WorkDates dates = session().dates();
        dates.date = QDate(2014, 12, 31);
        session().setDates(dates);
        open();
        entries.BeforeDeleteConfirmation = false;
    }

    int number(int below) { return int(m_random() % unsigned(below)); }
    QDate day() { return QDate(2014, 1, 1).addDays(number(360)); }
    Currency amount() { return (1 + number(30)) * 100; }
    void declareAnyhow()
    {
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        const QDate change(2014, 4 + 3 * number(3), 1);
        for (const auto &[from, to] : {std::pair{QDate(2000, 1, 1), change.addDays(-1)}, {change, QDate()}}) {
            const auto kind = VatDeclaration(number(3));
            database().exec(
                R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat","Vat7K","Vat7D")
                               VALUES(?1,1,?2,?3,1,?4,?5))",
                {from.year(), from, to, kind == VatDeclaration::Quarterly, kind == VatDeclaration::WithAdvances});
        }
    }

    void addDocument()
    {
        using enum EntryKind;
        static constexpr EntryKind kinds[]{Sale, Sale, Purchase, Purchase, EuAcquisition, ServiceImport};
        begin(kinds[number(std::size(kinds))], day());
        if (number(3) == 0) // its invoice comes later
            entries["Data sprzedazy"] = entries["Data wpisu"].asDate().addDays(-number(40));
        positions.append();
        if (ledger.current.kind() == EntryKind::Purchase && number(3) == 0)
            positions["Cel"] = int(Purpose::Sm); // partly deducted
        else if (number(4) == 0)
            positions["Vat%"] = int(number(2) ? VatRate::R8 : VatRate::Zw);
        positions["Netto"] = amount();
        positions.post();
        entries.post();
    }
    void addCorrection()
    {
        const bool isNamed = ledger.current.kind() == EntryKind::Purchase && entries["@KorektaDoI"].asInteger() == 0;
        const int purchase = entries["@I"].asInteger();
        const QDate bought = entries["Data wpisu"].asDate();
        if (!isNamed || entries["VatToPay"].asCurrency() <= 0)
            return;
        begin(EntryKind::Purchase, std::min(bought.addDays(number(200)), QDate(2014, 12, 31)));
        entries["@KorektaDoI"] = purchase;
        addPosition("Netto", number(3) ? -100 : 200);
        entries.post();
    }
    void change()
    {
        entries.setRecNo(1 + number(entries.recordCount()));
        switch (number(6)) {
        case 0:
            entries.remove();
            break;
        case 2:
            entries.edit();
            entries["Termin"] = entries["Data wystawienia"].asDate().addDays(number(120));
            entries.post();
            break;
        case 3:
            addCorrection();
            break;
        case 1:
            entries.edit();
            entries["Data wpisu"] = day();
            positions.edit();
            positions["Netto"] = amount();
            if (ledger.current.kind() == EntryKind::Purchase && number(3) == 0)
                positions["Cel"] = int(number(2) ? Purpose::So : Purpose::Sm);
            positions.post();
            entries.post();
            break;
        default:
            auto &payments = dataModule<TdtmPlatnosc>();
            payments.ChangePayments(payments.currentDocument(), [&](const Payments &rows) -> Settlement {
                const auto open = std::ranges::find_if(rows, &Payment::isOpen);
                if (open == rows.end())
                    return {rows, {}};
                return payInstalment(rows, open->id, open->toPay.foreign.share(1 + number(3), 3, 2), {1}, day(), 2);
            });
            entries.refresh();
        }
    }
    void tryToChange()
    {
        try {
            change();
        } catch (const Error &) { // its credit notes come first
            entries.cancel();
        }
    }
    /// Of unpaid purchases, in all declarations together.
    static std::map<int, Currency> takenBack()
    {
        std::map<int, Currency> sums;
        for (const auto &[entry, vat] :
             rowsOf<int, Currency>(R"(SELECT "@IKsiega",sum("Vat") FROM firm."KSIEGVAT" WHERE "Debt"=1 GROUP BY 1)"))
            sums[entry] = vat;
        return sums;
    }
    std::string declared()
    {
        for (int i = 0; i < 2; ++i) // the share of taxed sales may follow
            vat.openVat7Year(2014);
        return stored(
                   R"(SELECT "Miesiac","Vs_razem","Vz_razem","V_do_zaplaty","V_do_przen","V7d_do_zaplaty" FROM firm."VAT7"
                         ORDER BY "Miesiac")")
            + '\n' + stored(R"(SELECT "@IKsiega","Netto","Vat","Data Vat" FROM firm."KSIEGVAT" WHERE "Debt"=1
                               ORDER BY "@IKsiega","Data Vat","Vat")");
    }

    VatDeclarations &vat = dataModule<VatDeclarations>();

private:
    const AgreeingUser m_agreeing;
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnyYear, ClosingLeavesNoTrace)
{
    for (int step = 0; step < 60; ++step) {
        const int what = number(4);
        if (entries.recordCount() < 8 || what == 0)
            addDocument();
        else if (what < 3)
            tryToChange();
        else if (number(12) == 0)
            declareAnyhow();
        else if (number(2))
            vat.openVat7Year(2014);
        else
            database().exec(R"(UPDATE firm."VAT7" SET "Closed"=?2 WHERE "Miesiac"=?1)", {number(12), number(2)});
    }
    database().exec(R"(UPDATE firm."VAT7" SET "Closed"=0 WHERE "Miesiac"=11)");
    declared();
    const std::map<int, Currency> inDecember = takenBack();
    database().exec(R"(UPDATE firm."VAT7" SET "Closed"=0)");
    const std::string kept = declared();
    database().exec(R"(DELETE FROM firm."VAT7")");
    storeUncounted(R"(DELETE FROM firm."KSIEGVAT" WHERE "Debt"=1)");
    EXPECT_EQ(kept, declared());
    std::map<int, Currency> all = takenBack();
    for (const auto &[entry, vat] : inDecember)
        EXPECT_EQ(vat, all[entry]) << "closed declarations have what they had, and December balances it: " << entry;
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyYear, testing::Range(1, 1 + stories()));
