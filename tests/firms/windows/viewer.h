#pragma once

#include "core/program.h"
#include "support/open_database.h"
#include "users/rdm.h"

/// While it lives, the user is one whose group may only look.
struct Viewer {
    Viewer()
    {
        QzTable &groups = dataModule<TRDM>().RightsT;
        groups.EnsureOpen();
        groups.append();
        groups["NAZWA"] = "Praktykanci";
        groups["PRZELEWY"] = int(AccessLevel::View);
        dataModule<TRDM>().SetAccessRights();
        groups.post();
        storeUncounted(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights") VALUES(7,'JAN',?1))",
                       {groups["@I"].value()});
        OpenDatabase::setUser(7);
        program().applyTableRights = CheckRightsTable;
    }
    ~Viewer() { program().applyTableRights = {}; }
};
