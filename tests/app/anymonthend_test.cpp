// A year whose months end in any order: documents of any date and copies of them, other periods of work, books and
// declarations that are closed and opened again, cards that change meanwhile. What was declared stays, each document is
// taxed as its own days say, each month of insurance is paid and deducted alike, and nothing changes or vanishes
// without a word.

#include "core/fieldhelpers.h"
#include "data/closingdates.h"
#include "firms/dtmfirms.h"
#include "ledger/windows/ledgerwindow.h"
#include "pit/dtmpit.h"
#include "pit/zusregister.h"
#include "support/agreement.h"
#include "support/stories.h"
#include "vat/vatdeclarations.h"
#include <QRegularExpression>
#include <map>
#include <random>

namespace {

using enum EntryKind;

/// Agrees to nearly everything, and hears what is said.
class Listener : public Messages {
public:
    explicit Listener(std::mt19937 &random) : m_random(random), m_before(setMessages(this)) { }
    ~Listener() override { setMessages(m_before); }

    void error(const QString &text, const QString &) override { hear(text); }
    void warning(const QString &text, const QString &) override { hear(text); }
    void info(const QString &text, const QString &) override { hear(text); }
    void detailError(const QString &text, const QString &, bool) override { hear(text); }
    Answer confirm(const QString &text, Buttons, Answer) override
    {
        hear(text);
        return m_random() % 8 == 0 ? Answer::No : Answer::Yes;
    }
    CondReply conditional(const QString &text, CondKind) override
    {
        hear(text);
        return {Answer::Yes};
    }
    void hear(const QString &text)
    {
        const bool isRepeated = told.contains(text);
        told << text;
        if (isRepeated) {
            ADD_FAILURE() << "said twice: " << text.toStdString();
            throw AbortError(); // it might never end
        }
    }

    QStringList told; ///< since the user's last deed

private:
    std::mt19937 &m_random;
    Messages *m_before;
};

struct AnyMonthEnd : LedgerWindow, testing::WithParamInterface<int> {
    static constexpr int year = 2014;

    AnyMonthEnd() : LedgerWindow(prepare)
    {
        dataModule<TdtmFirms>();
        entries.BeforeDeleteConfirmation = false;
        for (QzTable *card : {&DM().FirmT, &DM().OwnerT}) {
            card->BeforePostConfirmation = false;
            card->EnsureOpen();
        }
        work(1, 1);
    }
    static void prepare()
    {
        OpenDatabase::setUser(1, true);
        for (const char *number : {"Pierwsza strona", "Pierwszy wpis"})
            setFirm(number, 1);
        setFirm("W roku", year);
        for (const char *kind : {"Ksiegowosc", "RodzajPodatnika", "MetodaKasowaNew"})
            setFirm(kind, 0);
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2010-01-01',1))");
        storeUncounted(R"(UPDATE firm."KONTRAH" SET "UE"=1)");
        storeUncounted(R"(DELETE FROM bin."PARAM")");
        storeUncounted(R"(INSERT INTO bin."PARAM"("@I","Od","procent1","prog1","prog2","Proc_skladki_E_zakl",
                              "Proc_skladki_Z","Proc_skladki_Z_odl","Podst_wlasciciel_ER","Podst_wlasciciel_ER_o",
                              "Podst_wlasciciel_Z")
                          VALUES(1,'2013-01-01',18,1000000,2000000,10,9,7.75,1000,300,1000))");
        storeUncounted(R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię","Ograniczenie_podatku","Ubezp. E.",
                              "Ubezp. Z.","ZusDataZapl","Ilosc_skladek","Ilosc_skladek_zdrow","Obnizone_podstawy_ERCW")
                          VALUES(1,'Żak','Jan',2,1,1,1,1,1,1))");
        storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))");
        storeUncounted(R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(1,1,'2013-01-01',100))");
    }

    int number(int below) { return int(m_random() % unsigned(below)); }
    static QDate begin(int month) { return {year, month, 1}; }
    static QDate end(int month) { return EndOfMonthDate(begin(month)); }
    QDate anyDay() { return begin(1).addDays(number(365)); }

    bool choose()
    {
        entries.refresh();
        entries.setRecNo(1 + number(std::max(entries.recordCount(), 1)));
        return !entries.isEmpty();
    }

    // --- What its bookkeeper does

    /// F12
    void work(int first, int last)
    {
        WorkDates dates = session().dates();
        dates.year = year;
        dates.periodKind = first == last ? first : int(FromTo);
        dates.periodBegin = begin(first);
        dates.periodEnd = end(last);
        dates.date = end(std::max(m_month, last)).addDays(-number(20));
        session().setDates(dates);
        m_month = std::max(m_month, last);
    }
    void workElsewhere()
    {
        const int next = std::min(m_month + 1, 12), month = number(2) ? next : 1 + number(next);
        number(3) ? work(month, month) : work(QuarterFirstMonth(month), QuarterLastMonth(month));
    }
    void closeBooks()
    {
        const int month = number(m_month + 1);
        changeClosingDates(month ? end(month) : QDate(), QDate());
    }
    void typeDocument()
    {
        static constexpr EntryKind kinds[]{Sale, Sale, Purchase, Purchase, EuSupply};
        entries.append();
        entries["Rodzaj"] = int(kinds[number(std::size(kinds))]);
        entries["Nr dowodu"] = "D " + QString::number(++m_count);
        entries["@IKontrah"] = 7;
        if (number(2))
            entries["Data wpisu"] = anyDay();
        if (number(4) == 0)
            entries["Data sprzedazy"] = entries["Data wpisu"].asDate().addDays(-number(40));
        addPosition("Netto", (1 + number(30)) * 100);
        store();
    }
    void copyDocument()
    {
        if (!choose())
            return typeDocument();
        const bool isChosen = m_chosen.contains(entries["@I"].asInteger());
        TLForm &list = window;
        list.CopyRecord();
        list.PasteRecord();
        entries["Nr dowodu"] = "D " + QString::number(++m_count);
        store(isChosen);
    }
    void changeDocument()
    {
        if (!choose())
            return;
        entries.edit();
        switch (number(5)) {
        case 0:
        case 1:
            pay();
            break;
        case 2:
            entries["Data wpisu"] = anyDay();
            break;
        case 3:
            entries["Sposob rozlicz. vat"] = isPurchase(ledger.current.kind()) ? 3 : 9;
            entries["Termin rozlicz. vat"] = anyDay();
            m_chosen.insert(entries["@I"].asInteger());
            break;
        default:
            positions.edit();
            positions["Netto"] = (1 + number(30)) * 100;
            positions.post();
        }
        store(true);
    }
    /// A half of it, or what is left: on the cash method its VAT follows.
    void pay()
    {
        QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
        payment.last();
        if (!payment["Paid"].asCurrency().isZero())
            return;
        payment.edit();
        payment["Paid"] = payment["ToPay"].asCurrency().share(1 + number(2), 2, 2);
        payment["Data"] = anyDay();
        payment.post();
    }
    void changeMethod()
    {
        QzTable &firm = DM().FirmT;
        const auto method = Books::Method((firm["MetodaKasowaNew"].asInteger() + 1 + number(2)) % 3);
        const QDate since = begin(1 + 3 * number(4));
        firm.edit();
        firm["MetodaKasowaNew"] = int(method);
        firm["MetodaKasowaOd"] = since;
        firm.post();
        m_methods.erase(m_methods.lower_bound(since), m_methods.end());
        m_methods[since] = method;
    }
    /// Declarations of another length begin with a quarter that is still open.
    void changeDeclarations()
    {
        const QDate since = begin(1).addMonths((monthsClosed("firm.\"VAT7\"") + 2) / 3 * 3);
        database().exec(R"(DELETE FROM bin."VATTYPE" WHERE "Od">=?1)", {since});
        database().exec(R"(UPDATE bin."VATTYPE" SET "Do"=?1 WHERE "Do" IS NULL OR "Do">?1)", {since.addDays(-1)});
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7K")
                           VALUES((SELECT max("@I")+1 FROM bin."VATTYPE"),1,?1,1,?2))",
                        {since, number(2)});
    }
    void changeOwner()
    {
        QzTable &owner = DM().OwnerT;
        owner.edit();
        owner["Obnizone_podstawy_ERCW"] = !owner["Obnizone_podstawy_ERCW"].asBoolean();
        owner.post();
    }
    void closeVat()
    {
        vat.openVat7Year(year);
        const auto next = database().value(R"(SELECT min("Miesiac") FROM firm."VAT7" WHERE coalesce("Closed",0)=0)");
        if (next.isNull() || next.toInt() >= m_month)
            return;
        database().exec(R"(UPDATE firm."VAT7" SET "Closed"=1 WHERE "Miesiac"=?1)", {next});
        m_filed = filed();
    }
    void openVat()
    {
        database().exec(R"(UPDATE firm."VAT7" SET "Closed"=0 WHERE "Miesiac">=?1)", {number(12)});
        m_filed = filed();
    }
    void closeTax()
    {
        dataModule<TdtmPIT>().openYear(TaxKind::Pit5, year);
        database().exec(R"(UPDATE bin."PIT5" SET "Closed"=1 WHERE "Miesiac"<?1)", {1 + number(m_month)});
        m_filed = filed();
    }
    void openTax()
    {
        database().exec(R"(UPDATE bin."PIT5" SET "Closed"=0 WHERE "Miesiac">=?1)", {number(12)});
        m_filed = filed();
    }

    void act()
    {
        listener.told.clear();
        const int closed = monthsClosed("firm.\"VAT7\"");
        const std::string books = declaredVat(), closedBooks = declaredVat(closed);
        const int what = number(20);
        try {
            if (what < 6)
                typeDocument();
            else if (what < 8)
                copyDocument();
            else if (what < 10)
                changeDocument();
            else if (what < 13)
                workElsewhere();
            else if (what == 13)
                closeBooks();
            else if (what < 16)
                number(3) ? closeVat() : openVat();
            else if (what == 16)
                number(3) ? closeTax() : openTax();
            else if (what == 17)
                changeOwner();
            else if (what == 18)
                changeMethod();
            else
                changeDeclarations();
        } catch (const AbortError &) { // he was asked
        } catch (const Error &error) {
            listener.told << error.message;
        }
        for (QzTable *table : {&entries, &DM().FirmT, &DM().OwnerT})
            if (table->isEditing())
                table->cancel();
        if (what >= 10) {
            EXPECT_EQ(declaredVat(), books) << "no document was changed";
        }
        if (!wasTold("zamknięt")) {
            EXPECT_EQ(declaredVat(closed), closedBooks) << "a closed declaration lacks something";
        }
    }
    bool wasTold(const char *what) const { return !listener.told.filter(what).isEmpty(); }

    // --- What must hold

    /// The document being typed is where its user looks for it, or he was told; and its VAT is settled as on its days.
    void store(bool isWayChosen = false)
    {
        const QDate sold = entries["Data sprzedazy"].asDate(), entered = entries["Data wpisu"].asDate();
        if (!isWayChosen) {
            EXPECT_EQ(entries["Sposob rozlicz. vat"].asInteger(),
                      defaultVatMode(methodOn(sold.isValid() ? sold : entered), ledger.current.kind(), year))
                << qPrintable(sold.toString(Qt::ISODate));
        }
        entries.post();
        const int stored = entries["@I"].asInteger();
        entries.refresh();
        EXPECT_TRUE(entries.Locate("@I", {stored}) || wasTold("nie mieści się w okresie"))
            << "stored on " << qPrintable(entered.toString(Qt::ISODate)) << " and out of sight";
    }
    Books::Method methodOn(QDate day) const
    {
        const auto after = m_methods.upper_bound(day);
        return after == m_methods.begin() ? Books::Accrual : std::prev(after)->second;
    }
    /// VAT in the registers of so many months.
    static std::string declaredVat(int months = 24)
    {
        return stored(QString(R"(SELECT substr("Data Vat",1,7),"Rodzaj",round(sum("Vat"),2) FROM firm."KSIEGVAT"
                                 WHERE coalesce("Debt",0)=0 AND "Data Vat">='2014-01-01' AND "Data Vat"<'%1'
                                 GROUP BY 1,2 ORDER BY 1,2)")
                          .arg(begin(1).addMonths(months).toString(Qt::ISODate)));
    }
    static int monthsClosed(const QString &declarations)
    {
        return database()
                   .value(R"(SELECT coalesce(max("Miesiac"),-1) FROM )" + declarations + R"( WHERE "Closed"=1)")
                   .toInt()
            + 1;
    }
    static std::string filed()
    {
        return stored(R"(SELECT "Miesiac","Vs_razem","Vz_razem","Vz_poprz","V_do_zaplaty","V_do_przen" FROM firm."VAT7"
                         WHERE "Closed"=1 ORDER BY "Miesiac")")
            + "\nincome tax\n"
            + stored(R"(SELECT "Miesiac","D_dochod","O0_spoleczne","L0_zdrowotne","T_do_zaplaty" FROM bin."PIT5"
                        WHERE "Closed"=1 ORDER BY "Miesiac")");
    }
    void expectClosedDeclarationsStay()
    {
        vat.openVat7Year(year);
        dataModule<TdtmPIT>().openYear(TaxKind::Pit5, year);
        EXPECT_EQ(filed(), m_filed);
    }
    /// What is paid for a month is what the next one deducts.
    static void expectPaidContributionsDeducted()
    {
        const QList<Row> months = storedRows("PIT5", R"("@IOwner"=1)", {});
        for (const Row &month : months)
            for (const Row &next : months)
                if (next["Miesiac"].asInteger() == month["Miesiac"].asInteger() + 1) {
                    EXPECT_EQ(contributionsToPay(currentRow(DM().OwnerT), month).social,
                              next["O0_spoleczne"].asCurrency())
                        << "of month " << month["Miesiac"].asInteger() + 1;
                }
    }

    VatDeclarations &vat = dataModule<VatDeclarations>();

private:
    std::mt19937 m_random{unsigned(GetParam())};
    int m_month = 1; ///< the last one that has begun
    int m_count = 0;
    std::set<int> m_chosen; ///< documents whose way of settling VAT somebody chose
    std::map<QDate, Books::Method> m_methods; ///< since when
    std::string m_filed = filed();

public:
    Listener listener{m_random};
};

} // namespace

TEST_P(AnyMonthEnd, NothingChangesWithoutAWord)
{
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        act();
        if (step % 5 == 4) {
            listener.told.clear();
            expectClosedDeclarationsStay();
            expectPaidContributionsDeducted();
        }
    }
    EXPECT_EQ(disagreements().filter(QRegularExpression("^(?!WatpliweDaty)")), QStringList());
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyMonthEnd, testing::Range(1, 1 + stories(24)));
