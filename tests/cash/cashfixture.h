#pragma once

#include "cash/dtmkasa.h"
#include "currencies/currencylist.h"
#include "payments/dtmplatnosc.h"
#include "support/booksfixture.h"

/// A firm with a cash desk, its ledger and its cashier, in January 2013.
struct CashTest : BooksTest {
    static constexpr int zloty = 1, euro = 2, forint = 3;

    CashTest()
    {
        WorkDates dates;
        dates.date = QDate(2013, 1, 10);
        dates.periodBegin = QDate(2013, 1, 1);
        dates.periodEnd = QDate(2013, 12, 31);
        dates.periodKind = WholeYear;
        session().setDates(dates);
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1),(3,?2))",
                        {currencyPlace("EUR"), currencyPlace("HUF")});
        for (const auto &[day, euros, forints] :
             {std::tuple{14, 4.12, 1.4}, {15, 4.125, 1.41}, {16, 4.13, 1.43}, {17, 4.14, 1.435}})
            storeUncounted(QString(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                                      VALUES(%1,2,'2013-01-%1',%2),(%1+100,3,'2013-01-%1',%3))")
                               .arg(day)
                               .arg(euros)
                               .arg(forints));
        payments.tblForma.open();
        addDesk("KASA 1");
        cash.open();
        cash.tblKP.BeforePostConfirmation = false;
    }

    int addDesk(const QString &name)
    {
        QzTable desks("DOCTYPE");
        desks.open();
        desks.append();
        const std::pair<const char *, QVariant> values[]{
            {"Nazwa", name},     {"Rodzaj", 7},     {"@IWaluta", zloty}, {"@IForma", payments.CashFormId()},
            {"Uklad", "RK/#"},   {"Pierwszy", 1},   {"Wroku", 2013},     {"Wmiesiacu", 1},
            {"UkladKP", "KP #"}, {"PierwszyKP", 1}, {"WrokuKP", 2013},   {"WmiesiacuKP", 1},
            {"UkladKW", "KW #"}, {"PierwszyKW", 1}, {"WrokuKW", 2013},   {"WmiesiacuKW", 1}};
        for (const auto &[field, value] : values)
            desks[field].setValue(value);
        desks.post();
        return desks["@I"].asInteger();
    }
    static int contractor(const QString &name, int currency = zloty)
    {
        const QVariant known = database().value(R"(SELECT "@I" FROM firm."KONTRAH" WHERE "Skrot"=?1)", {name});
        if (!known.isNull())
            return known.toInt();
        storeUncounted(QString(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta")
                                  SELECT max("@I")+1,'%1',14,%2 FROM firm."KONTRAH")")
                           .arg(name)
                           .arg(currency));
        return contractor(name);
    }

    /// A document that is due on the last day of January; answers the key of its one instalment.
    int invoice(EntryKind kind, const QString &number, const QString &buyer, Currency gross, int currency = zloty,
                Currency rate = 1, QDate day = {2013, 1, 5})
    {
        begin(kind, day);
        entries["Nr dowodu"] = number;
        entries["@IKontrah"] = contractor(buyer, currency);
        if (currency == zloty) {
            if (entries["@IWaluta"].asInteger() != zloty)
                entries["@IWaluta"] = zloty;
        } else {
            entries["@IWaluta"] = currency;
            entries["Kurs"] = rate;
            entries["VatInPLN"] = false;
        }
        positions.append();
        positions["Vat%"] = int(VatRate::Np);
        positions[currency == zloty ? "Brutto" : "BruttoWaluta"] = gross;
        positions.post();
        entries["Termin"] = QDate(2013, 1, 31);
        entries.post();
        return database()
            .value(R"(SELECT max("@I") FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {entries["@I"].value()})
            .toInt();
    }

    int report(int from, int to, int desk = 0)
    {
        cash.tblKasa.append();
        if (desk != 0)
            cash.tblKasa["@IKasa"] = desk;
        cash.tblKasa["Od"] = QDate(2013, 1, from).startOfDay();
        cash.tblKasa["Do"] = QDateTime(QDate(2013, 1, to), QTime(23, 59));
        cash.tblKasa.post();
        return cash.tblKasa["@I"].asInteger();
    }
    static int item(const CashItemValues &values) { return bookCashItems({values})[0]; }
    static QDateTime day(int day) { return QDate(2013, 1, day).startOfDay(); }

    // What the stories of the books tell, a line each.
    static std::string items()
    {
        return stored(R"(SELECT i."NumerKp",r."@Nr",substr(i."Data",9,2),coalesce(c."Skrot",'nobody'),i."Obrot_WN",
                                i."Obrot_MA",i."Liczba_pozycji"
                         FROM firm."KP" i JOIN firm."KASA" r ON r."@I"=i."@IKB"
                         LEFT JOIN firm."KONTRAH" c ON c."@I"=i."@IKontrah" ORDER BY i."@I")");
    }
    static std::string paid()
    {
        return stored(R"(SELECT p."Nr_faktury",p."ToPayWaluta",p."PaidWaluta",i."NumerKp"
                         FROM firm."PLATNOSC" p LEFT JOIN firm."KP" i ON i."@I"=p."@IKP" ORDER BY p."Nr_faktury",p."@I")");
    }
    static std::string documents()
    {
        return stored(
            R"(SELECT "Nr dowodu",coalesce("DoZaplatyWaluta",0),"KasaBank" FROM firm."KSIEGA" ORDER BY "@I")");
    }
    static std::string reports()
    {
        return stored(R"(SELECT "@Nr","Saldo","Stan" FROM firm."KASA" ORDER BY "@IKasa","Od")");
    }

    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
    TdtmKasa &cash = dataModule<TdtmKasa>();
};
