/*
 * Fills the books of VatOffice with three firms, so that declaring can be tried on several of them
 * together. The constructor selects each firm in turn, lists it in firms and in FIRM and rebuilds
 * its VAT7 rows. states() later reads row 1 of each firm through the schema of its folder,
 * whichever firm is selected.
 */
#pragma once

#include "edecl/serialvat7.h"
#include "edecl/vatoffice.h"

constexpr TRokMiesiac declaredMonth{2011, 1};

/// Three firms that can declare: the first is open, the third has closed nothing.
struct VatFirms : VatOffice {
    VatFirms()
    {
        const UsesCountedByHand quick(database());
        // The base left this table open on VAT7, whose rows are replaced below while the selected
        // firm changes.
        table.close();
        session().tempFolder = books.folder();
        database().exec(R"(INSERT INTO bin."KRAJ"("@I","Nazwa","Kod") VALUES(1,'Polska','PL'))");
        database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Nazwa","Kod") VALUES(1,'Urząd','1438'))");
        for (int number = 1; number <= 3; ++number) {
            books.setFirm(number);
            firms << OfficeFirm{session().firm(), true, number == 2};
            database().exec(
                R"(INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna","Katalog","NIP","REGON","RodzajPodatnika","@IUrzad","@IKraj",)"
                R"("Województwo","Powiat","Gmina","Nr domu_7","Miejscowosc","Kod pocztowy","Poczta")"
                R"() VALUES(?1,?2,?2,?3,'1111111111','123456785',1,1,1,1,'p','g','1','m','00-001','p'))",
                {number, session().firm().name, "DANE." + QString::number(number)});
            database().exec(R"(DELETE FROM firm."VAT7")");
            // Miesiac counts from 0, so firms 1 and 2 get a closed January 2011 and firm 3 keeps
            // an empty table.
            if (number < 3)
                database().exec(
                    R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","Closed","V_do_zaplaty") VALUES(1,2011,0,1,5))");
        }
        // The loop ends on firm 3, but tests start from the first one.
        books.setFirm(1);
    }
    QStringList states() const
    {
        QStringList all;
        for (const OfficeFirm &firm : firms)
            all << database()
                       .value("SELECT \"STATUS\" FROM " + database().schema(firm.folder) + R"(."VAT7" WHERE "@I"=1)")
                       .toString();
        return all;
    }

    OfficeFirms firms;
};
