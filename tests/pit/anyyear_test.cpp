// An owner's year in which documents are booked late and deleted while his declarations are closed and opened again. In
// the end they are as if they had been made once.

#include "pit/dtmpit.h"
#include "pit/owner_fixture.h"
#include "support/agreeing_user.h"
#include <random>

namespace {

struct AnyTaxYear : OwnerYear, testing::WithParamInterface<int> {
    AnyTaxYear()
    {
        DM().OwnerT.EnsureOpen();
        addFirm(1, Books::Ledger);
        addShare(1, 100, "1.1.2021", "31.5.2021");
        addShare(1, 60, "1.6.2021");
        addParameters("2019-01-01", "2021-12-31", 1000);
        goTo(1);
    }

    int number(int below) { return int(m_random() % unsigned(below)); }
    void goTo(int month)
    {
        m_month = month;
        setToday(qPrintable(QString("28.%1.2021").arg(month)));
    }
    void bookSomething()
    {
        const QString date = QString("%1.%2.2021").arg(1 + number(27)).arg(1 + number(m_month)),
                      amount = QString::number((1 + number(40)) * 50);
        const bool isCost = number(2);
        book(1, qPrintable(date), {{isCost ? 13 : 7, qPrintable(amount)}},
             isCost ? EntryKind::Purchase : EntryKind::Sale);
    }
    static void deleteOldest()
    {
        const QString oldest = R"((SELECT min("@I") FROM firm."KSIEGA"))";
        exec(R"(DELETE FROM firm."KSIEGPOZ" WHERE "@IKsiega"=)" + oldest);
        exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=)" + oldest);
    }
    std::string declared()
    {
        dataModule<TdtmPIT>().OpenYear(kind, 2021);
        QString months;
        for (const QVariantList &row : database().select(
                 R"(SELECT "Miesiac","D_przychod","D_koszty","D_dochod","O0_spoleczne","P_podstawa","P_podatek",
                           "L_zdrowotne","T_do_zaplaty","Z_suma" FROM bin."PIT5" ORDER BY "Miesiac")")) {
            for (const QVariant &amount : row)
                months += amount.toString() + ' ';
            months += '\n';
        }
        return months.toStdString();
    }

    const TaxKind kind = GetParam() % 2 ? TaxKind::Pit5 : TaxKind::Pit5L;
    int m_month = 1;

private:
    const AgreeingUser m_agreeing;
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnyTaxYear, ClosingLeavesNoTrace)
{
    for (int step = 0; step < 70; ++step) {
        const int what = number(8);
        if (what < 3)
            bookSomething();
        else if (what == 3)
            deleteOldest();
        else if (what == 4)
            goTo(std::min(m_month + 1, 12));
        else if (what == 5)
            exec(QString(R"(UPDATE bin."PIT5" SET "Closed"=%1 WHERE "Miesiac"=%2)").arg(number(2)).arg(number(12)));
        else
            declared();
    }
    goTo(12);
    exec(R"(UPDATE bin."PIT5" SET "Closed"=0)");
    const std::string kept = declared();
    for (const char *table : {"PIT5", "POZPIT5", "POZPIT5A"})
        exec(QString(R"(DELETE FROM bin."%1")").arg(table));
    EXPECT_EQ(kept, declared());
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyTaxYear, testing::Range(1, 5));
