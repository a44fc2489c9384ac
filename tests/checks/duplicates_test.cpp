// The same document, noticed when it is typed again.

#include "core/settings.h"
#include "support/booksfixture.h"
#include <gmock/gmock.h>

using enum EntryKind;

namespace {
struct SameDocuments : BooksTest { };
} // namespace

TEST_F(SameDocuments, TheSameDocumentTwiceIsNoticed)
{
    add(Sale, QDate(2014, 3, 5), 100);
    begin(Sale, QDate(2014, 3, 9));
    addPosition("Netto", 100);
    for (const char *similar : {"FV-1", "fv 01"}) {
        user.take();
        entries["Nr dowodu"] = similar;
        entries.post();
        EXPECT_TRUE(user.take().startsWith("W Nr dowodu podobny do wpisanego")) << similar;
        entries.edit();
    }
    entries["Nr dowodu"] = "FV 1";
    user.answer(Answer::No);
    EXPECT_THROW(entries.post(), AbortError);
    EXPECT_EQ(user.byDefault, Answer::No) << "Enter must not store it twice";
    EXPECT_TRUE(user.take().startsWith("? Ten sam nr dowodu (FV 1) i kontrahent (JEŻ)"));
    entries["Nr dowodu"] = "FV 2";
    entries.post();
    user.take();

    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'INNY',1),(9,'SKLEP',1))");
    for (const auto &[kind, asked] : {std::pair{Purchase, false}, {Sale, true}}) { // own numbers are given once
        begin(kind, QDate(2014, 3, 9));
        entries["@IKontrah"] = isSale(kind) ? 8 : 9;
        entries["Nr dowodu"] = "FV 1";
        addPosition("Netto", 100);
        user.take();
        if (asked)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().startsWith("? Ten sam nr dowodu (FV 1) figuruje już w następujących wpisach sprzedaży"),
                  asked);
    }
}

TEST_F(SameDocuments, TheSameBillIsNoticedWithPartOfItsNumber)
{
    const auto bill = [this](const char *number, QDate issued, Currency gross) {
        begin(Purchase, QDate(2014, 3, 20));
        entries["Data wystawienia"] = issued;
        entries["Nr dowodu"] = number;
        addPosition("Brutto", gross);
        user.take();
    };
    const QDate day(2014, 3, 5);
    bill("FV 0123/2014", day, 100);
    entries.post();
    for (const char *same : {"123/2014", "FV 123/14", "123", "F123/03/2014"}) {
        bill(same, day, 100);
        user.answer(Answer::No);
        EXPECT_THROW(entries.post(), AbortError) << same;
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("Nr dowodu: \"FV 0123/2014\"")) << same;
        entries.cancel();
    }
    for (const char *number : {"RF/07", "RF 07"}) { // takings, of no contractor
        begin(Sale, day);
        entries["@IKontrah"].clear();
        entries["Nr dowodu"] = number;
        addPosition("Brutto", 100);
        user.take();
        if (QString(number) == "RF 07")
            user.answer(Answer::Yes);
        entries.post();
    }
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("Ta sama data wystawienia i kwota, a inaczej zapisany"));
    const std::tuple<const char *, QDate, int> others[]{{"FV 0124/2014", day, 100},      {"124/2014", day, 100},
                                                        {"12/2014", day, 100},           {"KOR 123/2014", day, 100},
                                                        {"123/14", day.addDays(1), 100}, {"123", day, 101}};
    for (const auto &[number, issued, gross] : others) {
        bill(number, issued, gross);
        entries.post();
        EXPECT_EQ(user.take(), "") << number;
        entries.remove();
    }
}

/// Bills of different sellers may have one number, or a word in its place, and a voucher several lines.
TEST_F(SameDocuments, TheSameCostWithoutAContractorIsNoticed)
{
    QDate day(2014, 5, 8);
    const auto type = [this](EntryKind kind, const char *number, QDate issued, Currency gross, const char *text) {
        begin(kind, issued);
        entries["@IKontrah"].clear();
        entries["Nr dowodu"] = number;
        entries["Zdarzenie2"] = text;
        addPosition("Brutto", gross);
        user.take();
    };
    for (const EntryKind kind : {Purchase, Payroll, InternalDocument}) {
        day = day.addMonths(1);
        type(kind, "ODS 1", day, 410.25_zl, "odsetki");
        entries.post();
        for (const char *same : {"ODS 1", "ods/01"}) {
            type(kind, same, day, 410.25_zl, "Odsetki");
            user.answer(Answer::No);
            EXPECT_THROW(entries.post(), AbortError) << int(kind) << same;
            EXPECT_TRUE(user.take().contains("figurują już w następujących wpisach:\r- Data wpisu: 08-"));
            entries.cancel();
        }
        type(kind, "ODS 1", day, 410, "odsetki");
        entries.post();
        type(kind, "ODS 1", day.addDays(1), 410.25_zl, "odsetki");
        entries.post();
        for (int i = 0; i < 2; ++i) {
            type(kind, "bilet", day, 5, "parking");
            entries.post();
        }
        EXPECT_EQ(user.take(), "") << int(kind);
    }
    type(InternalDocument, "ODS 1", day, 410.25_zl, "prowizja"); // another line of the voucher
    entries.post();
    EXPECT_EQ(user.take(), "");
}

/// Numbers begin anew each year, but a document of December is the same one in January.
TEST_F(SameDocuments, TheSameDocumentIsNoticedAcrossTheTurnOfTheYear)
{
    userIni(1).open(session().binFile("user1.ini"));
    const std::tuple<QDate, QDate, bool> documents[]{
        {{2014, 12, 20}, {2014, 12, 15}, false},
        {{2015, 12, 20}, {2015, 12, 15}, false},
        {{2016, 1, 4}, {2015, 12, 15}, true},
        {{2014, 12, 31}, {2014, 12, 15}, true},
    };
    for (const auto &[entered, issued, isSame] : documents) {
        begin(Purchase, entered);
        entries["Data wystawienia"] = issued;
        entries["Nr dowodu"] = "E/12";
        addPosition("Netto", 100);
        user.take();
        if (isSame)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().contains("figuruje już"), isSame) << entered.toString().toStdString();
    }
}
