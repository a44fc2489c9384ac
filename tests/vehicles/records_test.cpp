#include "core/settings.h"
#include "support/rows.h"
#include "vehicles/fixture.h"
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

struct Vehicles : VehicleTest {
    /// "Koszty" of the first months with "KosztyN" in brackets.
    QString costs(int year, int months) const
    {
        QStringList texts;
        const VehicleYear costs = records.yearOfCosts(year);
        for (int month = 0; month < months; ++month)
            texts << costs[std::size_t(month)].cost.toString() + " (" + costs[std::size_t(month)].costSum.toString()
                    + ')';
        return texts.join(' ');
    }
    void book(int year, int month) const
    {
        database().exec(R"(UPDATE firm."KOSPRZEB" SET "@IDowodu"=1 WHERE "Rok"=?1 AND "Miesiac"=?2)", {year, month});
    }
};

} // namespace

TEST_F(Vehicles, CostsFollowEveryTripAndInvoice)
{
    invoice("20.1.2014", "500");
    EXPECT_EQ(months.recordCount(), 12);
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);
    EXPECT_EQ(trips["Wartosc"].asCurrency(), 417.90_zl);
    EXPECT_EQ(costs(2014, 3), "334.32 (334.32) 165.68 (500.00) 0.00 (500.00)");

    trips.edit(); // from February into April
    trips["Data"] = day("30.4.2014");
    trips.post();
    EXPECT_EQ(costs(2014, 4), "334.32 (334.32) 0.00 (334.32) 0.00 (334.32) 165.68 (500.00)");
    invoices.remove();
    EXPECT_EQ(costs(2014, 1), "0.00 (0.00)");
    EXPECT_EQ(column(months, "Koszty").join(""), "") << "nothing is stored as empty";

    invoice("12.2.2014", "-150"); // a correcting invoice stays negative
    EXPECT_EQ(costs(2014, 4), "0.00 (0.00) -150.00 (-150.00) 0.00 (-150.00) 0.00 (-150.00)");
}

TEST_F(Vehicles, TripsKeepTheirRateWhenTheEngineIsCorrected)
{
    const auto correctEngine = [this](int engine) {
        vehicles.edit();
        vehicles["Pojemnosc"] = engine;
        vehicles.post();
        return user.take();
    };
    EXPECT_EQ(correctEngine(2), "") << "there are no trips yet";
    correctEngine(0);
    trip("14.1.2014", 100);
    EXPECT_EQ(correctEngine(1), "W Stawkę za kilometr w przejazdach otwartych miesięcy trzeba naliczyć od nowa.");
    EXPECT_EQ(trips["Wartosc"].asCurrency(), 83.58_zl);
}

TEST_F(Vehicles, ACostThatTheUserChoosesMovesTheRestIntoTheNextMonth)
{
    invoice("20.1.2014", "500");
    trip("14.1.2014", 400);
    months.first();
    months.edit();
    months["Koszty"] = 300;
    months.post();
    EXPECT_EQ(costs(2014, 3), "300.00 (300.00) 34.32 (334.32) 0.00 (334.32)");
    EXPECT_EQ(months["KosztyN"].asCurrency(), 300);
    EXPECT_EQ(months["Okres"].asString(), "Styczeń 2014");
}

/// Months with a document are closed in their own year only, but in every year.
TEST_F(Vehicles, ABookedMonthClosesItsYearUpToItsEnd)
{
    invoice("15.2.2013", "10");
    invoice("15.2.2014", "10");
    book(2013, 11);
    book(2014, 3);
    const auto refusal = [this](const char *date) -> QString {
        try {
            invoice(date, "1");
        } catch (const Error &error) {
            invoices.cancel();
            return error.message;
        }
        return {};
    };
    EXPECT_EQ(refusal("15.3.2014"),
              "Nie możesz zatwierdzić tej pozycji.\rOkres do daty 31-03-2014 (włącznie) jest zamknięty ze względu na "
              "zaksięgowane dowody wewnętrzne z kosztami użytkowania pojazdu.");
    EXPECT_TRUE(refusal("30.11.2013").contains("30-11-2013"));
    EXPECT_EQ(refusal("1.4.2014"), "");
    EXPECT_EQ(refusal("1.12.2013"), "");

    invoices.first();
    EXPECT_THAT([&] { invoices.edit(); }, ThrowsMessage<Error>(HasSubstr("Nie możesz poprawić")));
    EXPECT_THAT([&] { invoices.remove(); }, ThrowsMessage<Error>(HasSubstr("Nie możesz usunąć")));
    EXPECT_THAT([&] { vehicles.remove(); }, ThrowsMessage<Error>(HasSubstr("Usuń najpierw ten dowód.")));

    WorkDates dates = session().dates();
    dates.generalClose = day("30.4.2014");
    session().setDates(dates);
    EXPECT_EQ(refusal("15.3.2014"),
              "Nie możesz zatwierdzić tej pozycji.\rOkres do daty 30-04-2014 (włącznie) jest zamknięty.");
}

/// The document keeps the cost that it was made with.
TEST_F(Vehicles, AMonthThatAColleagueBooksMeanwhileStaysAsItIs)
{
    struct Booked : ScriptedMessages {
        std::function<void()> book;
        Answer confirm(const QString &, Buttons, Answer) override
        {
            book();
            return Answer::Yes;
        }
    } booked;
    booked.book = [this] { book(2014, 1); };
    const auto isRefused = [this](const std::function<void()> &change, const char *reason = "dowody wewnętrzne") {
        EXPECT_THAT(change, ThrowsMessage<Error>(HasSubstr(reason)));
        for (QzTable *table : {&trips, &invoices, &months})
            table->cancel();
        EXPECT_EQ(costs(2014, 2), "334.32 (334.32) 165.68 (500.00)");
        database().exec(R"(UPDATE firm."KOSPRZEB" SET "@IDowodu"=NULL)");
    };
    invoice("20.1.2014", "500");
    trip("14.1.2014", 400);
    trip("11.2.2014", 500);

    isRefused([this] { trip("15.1.2014", 0); }); // asks about its length
    isRefused([this] {
        invoices.edit();
        book(2014, 1);
        invoices["Data"] = day("20.2.2014");
        invoices.post();
    });
    isRefused([this] {
        months.first();
        months.edit();
        book(2014, 1);
        months["Koszty"] = 300;
        months.post();
    });
    isRefused([this] { vehicles.remove(); }, "Usuń najpierw ten dowód.");
}

TEST_F(Vehicles, AnOdometerTellsTheLengthOfATripAndTheReverse)
{
    settleAlsoVat();
    trips.append();
    trips["Data"] = day("1.4.2014");
    trips["Trasa"] = "Łódź";
    trips["StanPo"] = 12400.4;
    EXPECT_TRUE(trips["Dlugosc"].isNull()) << "nor is the trip worth what the car has driven in its life";
    trips["StanPrzed"] = 12345;
    EXPECT_EQ(trips["Dlugosc"].asInteger(), 55);
    EXPECT_EQ(trips["StanPo"].asFloat(), 12400);
    EXPECT_EQ(trips["Wartosc"].asCurrency(), 45.97_zl);
    trips.post();

    trips.append();
    trips["Data"] = day("2.4.2014");
    trips["Trasa"] = "Łódź";
    EXPECT_EQ(trips["StanPrzed"].asFloat(), 12400);
    trips["Dlugosc"] = 12.5;
    EXPECT_EQ(trips["StanPo"].asFloat(), 12412.5);
    EXPECT_EQ(trips["Dlugosc"].asFloat(), 12.5);
    trips["StanPrzed"] = 12300;
    EXPECT_EQ(user.take(), "W Długość trasy nie zgadza się z różnicą stanów licznika");
    user.answer(Answer::No);
    EXPECT_THROW(trips.post(), AbortError);
    EXPECT_EQ(user.take(), "? Długość trasy nie zgadza się z różnicą stanów licznika\rKontynuować?");
    trips["StanPrzed"] = 12500;
    EXPECT_THAT([&] { trips.post(); }, ThrowsMessage<Error>(HasSubstr("Stan licznika 'przed' nie może")));
    trips.cancel();
}

TEST_F(Vehicles, AForgottenTripFitsBetweenTheReadingsOfTheOthers)
{
    settleAlsoVat();
    const auto drive = [&](const char *date, double length) {
        trips.append();
        trips["Trasa"] = "Łódź";
        trips["Data"] = day(date);
        if (trips["StanPrzed"].isNull())
            trips["StanPrzed"] = 10000;
        trips["Dlugosc"] = length;
        trips.post();
        return trips["StanPrzed"].asFloat();
    };
    EXPECT_EQ(drive("3.10.2014", 120), 10000);
    EXPECT_EQ(drive("9.10.2014", 250), 10120);
    EXPECT_EQ(drive("7.10.2014", 500), 10120);
    EXPECT_EQ(user.take(), "");
}

TEST_F(Vehicles, ATripIsWorthTheRateOfItsDay)
{
    database().exec(R"(INSERT INTO bin."PARAM"("@I","Od","Do","Stawka_pow900_km") VALUES
                       (1,'2007-11-14','2014-03-31',0.8358),(2,'2014-04-01',NULL,0.9))");
    trip("31.3.2014", 100);
    EXPECT_EQ(trips["Wartosc"].asCurrency(), 83.58_zl);
    trip("1.4.2014", 100);
    EXPECT_EQ(trips["Wartosc"].asCurrency(), 90);
    EXPECT_EQ(user.take(), "");
}

TEST_F(Vehicles, TripsAreNumberedInTheirMonthSinceApril2014)
{
    trip("31.3.2014", 1);
    trip("5.4.2014", 1);
    trip("2.5.2014", 1);
    trip("1.4.2014", 1);
    trips.first();
    EXPECT_EQ(column(trips, "NrLp"), QStringList({"", "1", "1", "2"}));
    trips.next();
    trips.remove();
    EXPECT_EQ(column(trips, "NrLp"), QStringList({"", "1", "1"}));
}

TEST_F(Vehicles, ARowTellsWhatIsMissingAndWrong)
{
    user.answer(Answer::No);
    EXPECT_THROW(trip("1.4.2014", 0), AbortError);
    EXPECT_EQ(user.take(), "? Nieokreślone pola w oknie PRZEJAZDY:\r- Długość\r\r\rKontynuować?");
    trips.cancel();
    EXPECT_THAT([&] { trip("31.12.2012", 5); },
                ThrowsMessage<Error>(HasSubstr("okresu użytkowania samochodu (od 01-01-2013 do ...)")));
    trips.cancel();
    EXPECT_THAT([&] { trip("1.4.2014", -5); }, ThrowsMessage<Error>(HasSubstr("nie może być ujemna")));
    trips.cancel();

    trip("1.4.2014", 5);
    vehicles.edit();
    vehicles["Data Do"] = day("31.3.2014");
    vehicles["Prywatny"] = false;
    EXPECT_THAT([&] { vehicles.post(); }, ThrowsMessage<Error>(HasSubstr("Nieokreślone pole ROZLICZENIA")));
    EXPECT_THAT(user.take().toStdString(),
                HasSubstr("W W ewidencji przejazdów znajdują się wpisy z datą nienależącą do okresu "
                          "użytkowania samochodu (01-04-2014)"));
    vehicles["Data Do"] = day("31.12.2012");
    EXPECT_THAT([&] { vehicles.post(); }, ThrowsMessage<Error>(HasSubstr("Data OD nie może być późniejsza")));
    vehicles.cancel();
}

TEST_F(Vehicles, AVehicleGoesWithAllItsRecords)
{
    EXPECT_EQ(vehicles["Skrot nazwy"].asString(), "WX 12345 Skoda");
    trip("1.4.2014", 5);
    user.answer(Answer::Yes);
    vehicles.remove();
    for (const char *table : {"PRZEJ", "KOSPRZEB", "SAM"})
        EXPECT_EQ(database().value(QString("SELECT count(*) FROM firm.\"%1\"").arg(table)), 0) << table;
}

TEST_F(Vehicles, UsersThatWereTextsBecomeRowsOnce)
{
    vehicles.close();
    database().exec(R"(INSERT INTO firm."SAM"("@I","Uzytkownik") VALUES(7,'Jeż'),(8,'Jeż'),(9,'Żuk'))");
    database().exec(R"(UPDATE firm."SAM" SET "Prywatny"=1 WHERE "@I"=9)");
    ProgIniWriteBool(session().firm().section(), u"UzytSamInitialize", false);
    vehicles.open();
    records.tblUzytSam.open();
    EXPECT_EQ(column(records.tblUzytSam, "Uzytkownik"), QStringList({"Jeż", "Żuk"}));
    vehicles.Locate("@I", {8});
    EXPECT_EQ(vehicles["UzytBibl"].asString(), "Jeż");
    EXPECT_TRUE(vehicles["Prywatny"].asBoolean());
}
