// A month of ordinary work, typed rightly: nobody asks or tells anything but what settles an advance.

#include "app/bookkeeping.h"
#include "assets/srdm.h"

namespace {

/// Stores what he typed, and refuses whatever else he isn't prepared for.
struct TerseUser : ScriptedMessages {
    // Yes is given only to the question that stores a new entry. All else goes to the script,
    // where an answer must have been prepared, so an unexpected question shows up in the test.
    Answer confirm(const QString &text, Buttons set, Answer first) override
    {
        return text.startsWith("Zatwierdzić nową pozycję") ? Answer::Yes : ScriptedMessages::confirm(text, set, first);
    }
};

struct OrdinaryMonth : Bookkeeping {
    OrdinaryMonth() : Bookkeeping({2014, 3, 3})
    {
        set(DM().FirmT, {{"Nazwa", "ŻAK"}, {"NazwaPelna", "Anna Żak"}, {"NIP", "526-025-02-74"}});
        CloseAllWindows();
        // Each day from 3 to 31 March gets a rate of 4.2, under the keys 100003 to 100031, so a
        // document in euros finds one whatever its day.
        for (int day = 3; day <= 31; ++day)
            storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(?1,?2,?3,4.2))",
                           {100'000 + day, euro, QDate(2014, 3, day)});
        // MÜLLER alone is kept in euros; the others have currency 1.
        for (const auto &[name, currency] : {std::pair{"JEŻ", 1}, {"ŻÓŁW", 1}, {"MÜLLER", euro}}) {
            QzTable &contractors = dataModule<TKDM>().KontrT;
            contractors.append();
            set(contractors, {{"Skrot", name}, {"Termin", 14}, {"@IWaluta", currency}});
        }
        workIn({2014, 3, 1});
    }
};

} // namespace

TEST_F(OrdinaryMonth, BringsNoQuestions)
{
    auto &books = dynamic_cast<TfrmKsiega &>(open("actKsiega"));
    TerseUser user;
    // Types one document and returns all that was said meanwhile; empty means silence. The day 5
    // is typed as "05-03-2014". The document is taken by value because its event is filled in
    // here.
    const auto heard = [&](TypedDocument document) {
        document.event = "Marzec";
        enter(books, document, QDate(2014, 3, document.day).toString("dd-MM-yyyy"));
        return user.take().toStdString();
    };
    // The order matters: FS/1 precedes its correction FS/1/K, and ZAL/1 must be stored before FS/3
    // can settle it. Totals include the tax: 1000 at 23% and 500 at 8% make 1230 + 540 = 1770.
    for (const TypedDocument &document :
         std::initializer_list<TypedDocument>{{"S", "FS/1", "JEŻ", 5, "1770", {"7 23 1000", "- 8 500"}},
                                              {"Z", "ZT/1", "ŻÓŁW", 6, "492", {"10 23 400 -"}},
                                              {"Z", "PAL/1", "ŻÓŁW", 7, "123", {"13 23 100 bp"}},
                                              {"Z", "KOMP", "ŻÓŁW", 10, "5904", {"ST 23 4800 -"}},
                                              {"S", "FS/2", "MÜLLER", 12, "1000", {"7 23 1000 -"}},
                                              {"S", "ZAL/1", "JEŻ", 14, "246", {"S 23 200"}, "Zaliczka"},
                                              {"S", "FS/1/K", "JEŻ", 17, "-123", {"7 23 -100"}},
                                              {"L", "LP/3", "", 31, "2500", {"12 2500"}}})
        EXPECT_EQ(heard(document), "") << document.number;
    // The answer for the one question expected, about the advance. ZAL/1 came to 246, which is 200
    // net at 23%, the amount named in the question; FS/3 itself is 800 net, thus 984.
    user.answer(Answer::Yes);
    EXPECT_EQ(heard({"S", "FS/3", "JEŻ", 20, "984", {"7 23 800", "advance 200"}}),
              "? Czy chcesz rozliczyć fakturę zaliczkową nr ZAL/1 z dnia 14-03-2014 na kwotę netto 200,00 z bieżącą "
              "fakturą?\nI Faktura zaliczkowa nr ZAL/1 została rozliczona.");

    auto &assets = dataModule<TSrDM>();
    assets.tblST.append();
    set(assets.tblST,
        {{"Nazwa", "Komputer"},
         {"@I_KST", database().value(R"(SELECT "@I" FROM bin."RKST" WHERE "KST" LIKE '491%')")},
         {"Data przyjecia", QDate(2014, 3, 10)},
         {"Wartosc poczatkowa", 4800}});
    // The asset's document refers to the current row of the book, so that must be the purchase
    // KOMP, whose net amount of 4800 is the asset's initial value.
    ASSERT_TRUE(books.Table->Locate("Nr dowodu", {"KOMP"}));
    assets.tblDokST.append();
    set(assets.tblDokST, {{"@I_KSIEGI", (*books.Table)["@I"].value()}});
    EXPECT_EQ(user.take(), "");
    // close() returns false if the window refuses to go.
    EXPECT_TRUE(books.close());
}
