#include "firms/libraries.h"

#include "engine/database.h"
#include "engine/dataset.h"

Libraries Libraries::of(const Dataset &firm)
{
    return {firm["KontrGlobal"].asBoolean(), firm["ZdarzGlobal"].asBoolean(), firm["KontraktGlobal"].asBoolean()};
}

Libraries Libraries::of(Database &database, int firm)
{
    const QVariantList row =
        database.select(R"(SELECT "KontrGlobal","ZdarzGlobal","KontraktGlobal" FROM bin."FIRM" WHERE "@I"=?1)", {firm})
            .value(0);
    return {row.value(0).toBool(), row.value(1).toBool(), row.value(2).toBool()};
}

Libraries Libraries::beforeEdit(const Dataset &firm)
{
    const auto was = [&](const char *field) { return firm[field].oldValue().toBool(); };
    return {was("KontrGlobal"), was("ZdarzGlobal"), was("KontraktGlobal")};
}

const QList<Dictionary> &dictionaries()
{
    static const QList<Dictionary> all = {
        {.table = "KONTRADR",
         .shared = &Libraries::contractors,
         .identity = {R"("DataOd")", R"("Dane")"},
         .ofContractor = true},
        {.table = "KONTAB",
         .shared = &Libraries::contractors,
         .identity = {R"(coalesce("BankKonto1","BankKonto"))", R"(nullif("@IWaluta",0))"},
         .ofContractor = true},
        {.table = "KONTRAH",
         .shared = &Libraries::contractors,
         .identity = {R"(upper("Nip"))", R"(upper("Skrot"))"},
         .logged = {"@I", "Skrot", "Nip"}},
        {.table = "ZDARZEN",
         .shared = &Libraries::events,
         .identity = {R"(upper("Zdarzenie"))"},
         .logged = {"@I", "Zdarzenie"}},
        {.table = "GRKONTR",
         .shared = &Libraries::contractors,
         .identity = {R"(upper("Nazwa"))"},
         .logged = {"@I", "Nazwa"}},
        {.table = "KNTRKTKS",
         .shared = &Libraries::contracts,
         .identity = {R"(upper("Kontrakt"))"},
         .logged = {"@I", "Kontrakt"}},
    };
    return all;
}

const Dictionary *findDictionary(const QString &table)
{
    const auto found = std::ranges::find(dictionaries(), table, &Dictionary::table);
    return found == dictionaries().end() ? nullptr : &*found;
}
