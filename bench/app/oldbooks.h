#pragma once

#include "app/modules.h"
#include "app/openwindows.h"
#include "app/workplace.h"
#include "core/datamodule.h"
#include "core/settings.h"
#include "firms/currentfirm.h"
#include "taxbooks.h"
#include "ui/windows/registry.h"

/// The program at work in books of five years with 100,000 documents each.
struct OldBooks : TaxBooks {
    OldBooks() : TaxBooks(100'000, 5)
    {
        if (WindowRegistry::instance().all().isEmpty())
            registerModules();
        database().exec(R"(INSERT OR REPLACE INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
        database().exec(R"(UPDATE bin."FIRM" SET "KasaWlaczona"=1,"WindykacjaWlaczona"=1)");
        OpenDatabase::setUser(1, true);
        userIni(1).open(session().binFile("user1.ini"));
        DataModules::makeKept();
        SetCurrentFirm(1);
        workIn(12);
        OpenAllTables();
    }
    ~OldBooks()
    {
        deleteWindows(); // they are made for this database
        userIni(1).close();
    }
};
