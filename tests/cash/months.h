#pragma once

#include "cash/anymoney.h"
#include "support/stories.h"
#include "vat/eusummaries.h"
#include "vat/vatdeclarations.h"

/// Who goes on whenever he is asked, but not where a declaration is closed.
struct CarefulUser : Messages {
    CarefulUser() : m_before(setMessages(this)) { }
    ~CarefulUser() override { setMessages(m_before); }

    void error(const QString &, const QString &) override { }
    void warning(const QString &text, const QString &) override { told << text; }
    void info(const QString &, const QString &) override { }
    void detailError(const QString &, const QString &, bool) override { }
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        told << question;
        for (const char *mistake : {"Deklaracja", "Zamknięte", "Dla tego dokumentu wybrano sposób rozliczenia VAT"})
            if (question.startsWith(mistake))
                return Answer::No;
        return Answer::Yes;
    }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes}; }

    QStringList told; ///< and asked

private:
    Messages *m_before;
};

/// A firm in March, which keeps its books of January and February.
struct Months : AnyMoney {
    Months()
    {
        m_months = 2;
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                          SELECT "@I"+1000,"@I_WALUTY",'2013-02-'||substr("DATA",9),"KURS"+0.01 FROM bin."WALPOZ"
                          WHERE "DATA" IS NOT NULL)");
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',1))");
        WorkDates dates = session().dates();
        dates.date = QDate(2013, 3, 10);
        session().setDates(dates);
        beginWork();
        cash.tblKasa.edit();
        cash.tblKasa["Do"] = QDate(2013, 2, 28).startOfDay();
        cash.tblKasa.post();
        vat.tblVat7.BeforePostConfirmation = false;
    }

    /// All that the books say, but for keys and the numbers that follow from the order of typing. Instalments that are
    /// open on one day may count as one: so they are joined when a payment is taken back.
    enum class Open { Apart, Together };
    static std::string everything(Open instalments = Open::Apart)
    {
        const QString isApart = instalments == Open::Apart ? "1=1" : R"(coalesce(p."Paid",0)<>0)";
        const auto part = [](const char *what, const QString &sql) { return what + (":\n" + stored(sql)) + '\n'; };
        return part("documents",
                    R"(SELECT k."Nr dowodu",c."Skrot",k."Data wpisu",k."Data wystawienia",k."Data otrzymania",
                                           k."Data sprzedazy",k."Data otrzym./sprzed.",k."@IWaluta",
                                           k."Kurs",k."Termin",k."Sposob rozlicz. vat",k."Okres Vat",k."Przychod",
                                           k."Rozchod",k."Do zaplaty",k."DoZaplatyWaluta",k."RoznicaKurs",k."KasaBank"
                                    FROM firm."KSIEGA" k LEFT JOIN firm."KONTRAH" c ON c."@I"=k."@IKontrah"
                                    ORDER BY k."Nr dowodu")")
            + part("payments",
                   QString(R"(SELECT k."Nr dowodu",c."Skrot",CASE WHEN %1 THEN p."Rodzaj" END,p."@IWalutaToPay",
                                     p."Termin",CASE WHEN %1 THEN p."@IForma" END,p."Data",p."Kurs",p."Nr_faktury",
                                     CASE WHEN p."@IKP">0 THEN 'in a report' END,
                                     CASE WHEN p."@IKomp">0 AND p."@IDoc">0 THEN 'set off' END,
                                     round(sum(CASE WHEN %1 OR p."Rodzaj"=0 THEN p."ToPay" ELSE -p."ToPay" END),2),
                                     round(sum(CASE WHEN %1 OR p."Rodzaj"=0 THEN p."ToPayWaluta"
                                                    ELSE -p."ToPayWaluta" END),2),
                                     sum(p."Paid"),sum(p."PaidWaluta"),sum(coalesce(p."RoznicaKurs",0))
                              FROM firm."PLATNOSC" p LEFT JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
                              LEFT JOIN firm."KONTRAH" c ON c."@I"=p."@IKontrah"
                              GROUP BY 1,2,3,4,5,6,7,8,9,10,11 ORDER BY 1,2,3,4,5,6,7,8,9,10,11)")
                       .arg(isApart))
            + part("VAT", R"(SELECT k."Nr dowodu",v."Rodzaj",v."Vat%",v."Data Vat",sum(v."Netto"),sum(v."Vat")
                             FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
                             GROUP BY 1,2,3,4 ORDER BY 1,2,3,4)")
            + "VAT-UE: " + (filesEuSummariesMonthly({2013, 1, 1}) ? "months\n" : "quarters\n")
            + part("cash", R"(SELECT c."Skrot",i."Data",i."Obrot_WN",i."Obrot_MA" FROM firm."KP" i
                              LEFT JOIN firm."KONTRAH" c ON c."@I"=i."@IKontrah" ORDER BY 1,2,3,4)")
            + part("desks", R"(SELECT "Saldo" FROM firm."KASA" ORDER BY "@I")")
            + part("assets",
                   R"(SELECT "Rodzaj","Data","Wartosc" FROM firm."OPERACST" ORDER BY "@I_ST","Data","Rodzaj")");
    }
    std::string declarations()
    {
        vat.openVat7Year(2013, true);
        return stored(R"(SELECT "Miesiac","Vs_razem","Vz_razem","V_do_zaplaty","V_do_przen"
                         FROM firm."VAT7" ORDER BY "Miesiac")");
    }
    void declareJanuary()
    {
        vat.openVat7Year(2013);
        vat.tblVat7.EnsureOpen();
        ASSERT_TRUE(vat.tblVat7.Locate("Miesiac", {0}));
        vat.tblVat7.edit();
        vat.tblVat7["Closed"] = true;
        vat.tblVat7.post();
    }
    static std::string declaredInJanuary()
    {
        return stored(
            R"(SELECT "@IKsiega","Rodzaj","Vat%",round(sum("Netto"),2),round(sum("Vat"),2) FROM firm."KSIEGVAT"
                         WHERE "Data Vat" BETWEEN '2013-01-01' AND '2013-01-31'
                         GROUP BY "@IKsiega","Rodzaj","Vat%" ORDER BY "@IKsiega","Rodzaj","Vat%")");
    }

    VatDeclarations &vat = dataModule<VatDeclarations>();
};
