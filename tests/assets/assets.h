#pragma once

#include "assets/srdm.h"
#include "core/fieldhelpers.h"
#include "data/prefilled.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

/// A firm with the register of assets open, and the user who answers its questions.
struct Assets : testing::Test {
    Assets()
    {
        WorkDates dates;
        dates.date = {2014, 1, 10};
        dates.periodBegin = {2014, 1, 1};
        dates.periodEnd = {2014, 12, 31};
        dates.periodKind = WholeYear;
        dates.year = 2014;
        session().setDates(dates);
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Ksiegowosc","OdpisWMiesiacuLikwidacji",
                           "@STAutoNrEwid","@WYPAutoNrEwid") VALUES(1,'FIRMA',0,1,1,1))");
        database().exec(R"(INSERT INTO bin."RKST"("@I","@I_GRUPY","@I_PODGRUPY","@RODZAJ","Rodzaj","Stawka%")
                           VALUES(491,4,9,1,'Zespoły komputerowe',30),(741,7,4,1,'Samochody osobowe',20))");
        for (QzTable *table : module.tables()) {
            table->BeforePostConfirmation = false;
            table->EnsureOpen();
        }
    }

    /// A computer, accepted on 10 January 2014, written off with 200.00 a month.
    void addAsset(Currency value = 12000, const QString &name = "Prasa")
    {
        assets.append();
        assets["Nazwa"] = name;
        assets["@I_KST"] = 741;
        assets["Wartosc poczatkowa"] = value;
        assets.post();
    }
    void addOperation(OperationKind kind, QDate date, Currency value = {})
    {
        operations.append();
        operations["Rodzaj"] = int(kind);
        operations["Data"] = date;
        if (!value.isZero())
            operations["Wartosc"] = value;
        operations.post();
    }
    void closeUpTo(const char *date)
    {
        WorkDates dates = session().dates();
        dates.generalClose = day(date);
        session().setDates(dates);
    }
    bool goToMonth(int year, int month) { return months.Locate("Rok;Miesiac", {year, month}); }
    void typeInto(const char *field, const QVariant &value)
    {
        months.edit();
        months[field].setValue(value);
        months.post();
    }
    /// "2014-01 0.00; 2014-02 200.00 done 200.00"
    std::string shown(int from, int to) const
    {
        QStringList texts;
        for (int row = 0; row < months.recordCount(); ++row) {
            const RowPeek peek(months, row);
            const int month = months["Rok"].asInteger() * 100 + months["Miesiac"].asInteger();
            if (month < from || month > to)
                continue;
            const auto text = [&](const char *column) { return months[column].asCurrency().toString(); };
            texts << QString("%1").arg(month) + (months["Plan"].isNull() ? "" : ' ' + text("Plan"))
                    + (months["Amortyzacja"].isNull() ? "" : " done " + text("Amortyzacja"));
        }
        return texts.join("; ").toStdString();
    }

    OpenDatabase db;
    ScriptedMessages user;
    TSrDM &module = dataModule<TSrDM>();
    QzTable &assets = module.tblST;
    QzTable &operations = module.tblOperacST;
    QzTable &months = module.tblAmortST;
    QzTable &documents = module.tblDokST;
};
