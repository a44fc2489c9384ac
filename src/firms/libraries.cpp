#include "firms/libraries.h"

#include "engine/dataset.h"

Libraries Libraries::of(const Dataset &firm)
{
    return {firm["KontrGlobal"].asBoolean(), firm["ZdarzGlobal"].asBoolean(), firm["KontraktGlobal"].asBoolean()};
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
         .references = {{"KSIEGA", "@IKontrAdr"}, {"KSIEGA", "@IKontrAdrVat"}, {"KP", "@IKontrAdr"}},
         .ofContractor = true},
        {.table = "KONTAB",
         .shared = &Libraries::contractors,
         .identity = {R"(ifnull("BankKonto1","BankKonto"))", R"(nullif("@IWaluta",0))"},
         .references = {{"KSIEGA", "@IKontoBankowe"}},
         .ofContractor = true},
        {.table = "KONTRAH",
         .shared = &Libraries::contractors,
         .identity = {R"(upper("Nip"))", R"(upper("Skrot"))"},
         .logged = {"@I", "Skrot", "Nip"},
         .references = {{"KSIEGA", "@IKontrah"},
                        {"KSIEGA", "@IKontrahVat"},
                        {"PLATNOSC", "@IKontrah"},
                        {"NOTYKO", "@IKontrahent"},
                        {"NOTYKO", "@IAdresat"},
                        {"KP", "@IKontrah"},
                        {"NPRZELEW", "@IZleceniodawca"},
                        {"NPRZELEW", "@IOdbiorca", R"("@Kontrahent")"}, // else it is a tax office
                        {"ST", "@IProducent"},
                        {"ST", "@ISprzedawca"},
                        {"ST", "@ISerwis"},
                        {"CZESCIST", "@IProducent"},
                        {"CZESCIST", "@ISerwis"},
                        {"DOKST", "@I_KONTRAHENTA"},
                        {"WYP", "@IProducent"},
                        {"WYP", "@IDostawca"},
                        {"WYP", "@ISerwis"},
                        {"WYP", "@INabywca"},
                        {"UEKDOST", "@IKontrah"},
                        {"UEKNABY", "@IKontrah"},
                        {"UEKWEWEX", "@IKontrah"},
                        {"KONTRADR", "@IKontr"},
                        {"KONTAB", "@IKontr"}}},
        {.table = "ZDARZEN",
         .shared = &Libraries::events,
         .identity = {R"(upper("Zdarzenie"))"},
         .logged = {"@I", "Zdarzenie"},
         .references = {{"KSIEGA", "@IZdarzenie1"},
                        {"DOWWEW", "@IZdarzenie1"},
                        {"KONTRAH", "@IZdarzenie"},
                        {"KONTRAH", "@IZdarzenieZ"}}},
        {.table = "GRKONTR",
         .shared = &Libraries::contractors,
         .identity = {R"(upper("Nazwa"))"},
         .logged = {"@I", "Nazwa"},
         .references = {{"KONTRAH", "@IGrupa"}}},
        {.table = "KNTRKTKS",
         .shared = &Libraries::contracts,
         .identity = {R"(upper("Kontrakt"))"},
         .logged = {"@I", "Kontrakt"},
         .references = {{"KSIEGPOZ", "@IKontrakt"},
                        {"DWPOZ", "@IKontrakt"},
                        {"RODZKOST", "@I_Kontrakt"},
                        {"MPK", "@I_Kontrakt"},
                        {"KONTRAH", "@IKontrakt"},
                        {"ZDARZEN", "@IKontrakt"}}},
    };
    return all;
}

const Dictionary *findDictionary(const QString &table)
{
    const auto found = std::ranges::find(dictionaries(), table, &Dictionary::table);
    return found == dictionaries().end() ? nullptr : &*found;
}
