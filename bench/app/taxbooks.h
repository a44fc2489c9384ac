#pragma once

#include "../keptbooks.h"
#include "period.h"
#include "support/agreeing_user.h"
#include "support/uncounted.h"

/// Books of that size with what declarations need: a scale of tax, and owners who pay by it (9001), at 19 % (9002) and
/// a lump sum (9003).
struct TaxBooks {
    TaxBooks(int documents, int years)
        : db({.contractors = 2000, .documents = documents, .year = lastYear, .years = years})
    {
        database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?1,"AutoVatDebt"=1,"Vat7"=1,"Taxi"=1)",
                        {QDate(lastYear - 10, 1, 1)});
        storeUncounted(
            R"(INSERT INTO bin."PARAM"("@I","Od","Do","procent1") VALUES(9001,'2000-01-01','2050-12-31',17))");
        for (const int owner : {9001, 9002, 9003}) {
            for (const char *rows :
                 {R"("OWNERS"("@I","Nazwisko","Imię","EwidencjaSkladekZUS") VALUES(?1,'Żak '||?1,'Jan',1))",
                  R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(?1,?1,1))",
                  R"("UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(?1,?1,'2021-01-01',100))",
                  R"("PITTYPE"("@I","@IOwner","Od","Pit5L") VALUES(?1,?1,'2010-01-01',?1=9002))",
                  R"("PIT28TYPE"("@I","@IOwner","Od","Ryczalt","Udzial") VALUES(?1,?1,'2010-01-01',0,0))"})
                storeUncounted("INSERT INTO bin." + QString(rows), {owner});
        }
    }
    AgreeingUser user;
    KeptBooks db;
};
