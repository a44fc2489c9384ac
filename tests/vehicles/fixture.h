#pragma once

#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "vehicles/records.h"
#include <gtest/gtest.h>

/// A firm in 2014 with one private car since 2013.
struct VehicleTest : testing::Test {
    VehicleTest()
    {
        setPeriod("1.1.2014", "31.12.2014");
        vehicles.EnsureOpen();
        vehicles.append();
        vehicles["Nr rej"] = "WX 12345";
        vehicles["Marka"] = "Skoda";
        vehicles["Wlasciciel"] = "Jan Jeż";
        vehicles["Data Od"] = day("1.1.2013");
        vehicles.post();
    }

    static void setPeriod(const char *begin, const char *end)
    {
        WorkDates dates;
        dates.date = day("1.4.2014");
        dates.periodBegin = day(begin);
        dates.periodEnd = day(end);
        session().setDates(dates);
    }
    void trip(const char *date, double kilometres, double before = -1)
    {
        trips.append();
        trips["Data"] = day(date);
        trips["Trasa"] = "Łódź";
        if (before >= 0)
            trips["StanPrzed"] = before;
        trips["Dlugosc"] = kilometres;
        trips.post();
    }
    void invoice(const char *date, const char *amount)
    {
        invoices.append();
        invoices["Data"] = day(date);
        invoices["Dowod"] = "F 1";
        invoices["Kwota"] = *Currency::fromText(QString(amount));
        invoices.post();
    }
    void settleAlsoVat()
    {
        vehicles.edit();
        vehicles["Vat100Procent"] = true;
        vehicles.post();
    }

    OpenDatabase db;
    ScriptedMessages user;
    VehicleRecords &records = dataModule<VehicleRecords>();
    QzTable &vehicles = records.tblSam, &trips = records.tblPrzej, &invoices = records.tblFaktSam,
            &months = records.tblKosztPrzeb;
};
