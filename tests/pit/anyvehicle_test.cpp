// The costs of a private car on their way through the books. Where closing the owner's tax has no question, the year
// has what the law allows: the invoices, up to the value of the trips.

#include "core/typedrows.h"
#include "internal/ksdm.h"
#include "internal/posting.h"
#include "pit/closing.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/stories.h"
#include "vehicles/costdocument.h"
#include "vehicles/records.h"
#include <QRegularExpression>
#include <random>

namespace {

/// Leaves no cost behind.
struct Careful : AgreeingUser {
    // Says No only where the question warns that something will be lost, and Yes otherwise. Costs
    // given up here would be missing from the sum that the test expects at the end.
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        told << "? " + question;
        return question.contains("przepadną") ? Answer::No : Answer::Yes;
    }
    void warning(const QString &text, const QString &) override { told << "W " + text; }
    QStringList told;
};

struct AnyVehicle : BooksTest, testing::WithParamInterface<int> {
    AnyVehicle()
    {
        for (
            const char *sql : {
                R"(DELETE FROM bin."PARAM")",
                R"(INSERT INTO bin."PARAM"("@I","Od","procent1","prog1","prog2") VALUES(1,'2010-01-01',18,85528,1000000))",
                R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię","Ograniczenie_podatku") VALUES(1,'Żak','Jan',2))",
                R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))",
                R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(1,1,'2013-01-01',100))",
            })
            storeUncounted(sql);
        WorkDates dates = session().dates();
        dates.date = {2014, 12, 31};
        session().setDates(dates);
        open();
        entries.BeforeDeleteConfirmation = documents.BeforeDeleteConfirmation = false;
        documents.EnsureOpen();
        vehicles.EnsureOpen();
        for (QzTable *table : records.tables())
            table->BeforePostConfirmation = table->BeforeDeleteConfirmation = false;
        // The only car, in use since before the year begins, so no drawn day is too early for it.
        // The table stays on this row, and the steps type its trips and invoices without choosing
        // a car.
        vehicles.append();
        vehicles["Nr rej"] = "WX 12345";
        vehicles["Marka"] = "Skoda";
        vehicles["Data Od"] = QDate(2013, 1, 1);
        vehicles.post();
    }
    int below(int end) { return int(random() % unsigned(end)); }
    QDate someDay() { return {2014, 1 + below(12), 1 + below(28)}; }
    // Puts the table on a random row. False for an empty one, where below() would have to divide
    // by zero.
    bool choose(QzTable &rows)
    {
        rows.refresh();
        if (rows.isEmpty())
            return false;
        rows.first();
        rows.moveBy(below(rows.recordCount()));
        return true;
    }
    void book(int month)
    {
        months.refresh();
        // The conditions are checked from left to right: the month must be found first, because
        // the other two look at the current row of the records. A month without a row, or with
        // earlier ones left behind, is passed over.
        if (months.Locate("Rok;Miesiac", {2014, month}) && mayBookCosts(records) && monthsLeftBehind(records).isEmpty())
            bookInternalDocument(bookCosts(records));
    }

    void step()
    {
        const int kind = below(11);
        static constexpr const char *names[]{"trip",   "trip", "invoice", "invoice", "change", "change it",
                                             "delete", "book", "unbook",  "engine",  "cost"};
        did = names[kind];
        // Drawn for each kind of step, though only changing and deleting use it.
        QzTable &rows = below(2) ? trips : invoices;
        switch (kind) {
        case 0:
        case 1:
            trips.append();
            trips["Data"] = someDay();
            trips["Trasa"] = "Łódź";
            trips["Dlugosc"] = 50 + below(900);
            return trips.post();
        case 2:
        case 3:
            invoices.append();
            invoices["Data"] = someDay();
            invoices["Dowod"] = "F 1";
            // One invoice in ten is a correction of -50, the others are 50 to 549. The sum of the
            // invoices can therefore fall as well as rise.
            invoices["Kwota"] = below(10) == 0 ? -50 : 50 + below(500);
            return invoices.post();
        case 4:
        case 5:
            if (!choose(rows))
                return;
            rows.edit();
            // Either the day changes, which can move the row into another month, or the amount:
            // the length for a trip, the sum for an invoice.
            if (below(2))
                rows["Data"] = someDay();
            else if (&rows == &trips)
                rows["Dlugosc"] = 50 + below(900);
            else
                rows["Kwota"] = 50 + below(500);
            return rows.post();
        case 6:
            return choose(rows) ? rows.remove() : void();
        case 7:
            return book(1 + below(12));
        case 8:
            if (!choose(documents))
                return;
            // A booked document loses its entry first. The documents are then read again before
            // the document itself goes.
            if (const int entry = documents["@I_KSIEGI"].asInteger(); entry > 0) {
                entries.refresh();
                entries.Locate("@I", {entry});
                entries.remove();
                documents.refresh();
            }
            return documents.remove();
        case 9:
            vehicles.edit();
            vehicles["Pojemnosc"] = below(2);
            return vehicles.post();
        default: // the next month makes up for it
            months.refresh();
            // January to November only. What is withheld in December would have no later month in
            // this year to make up for it.
            if (!months.Locate("Rok;Miesiac", {2014, 1 + below(11)}))
                return;
            months.edit();
            months["Koszty"] = below(300);
            return months.post();
        }
    }
    static Currency sum(const QString &sql) { return Currency::fromDouble(database().value(sql).toDouble()); }
    static QStringList questions()
    {
        TaxYear year(1, TaxKind::Pit5, 2014);
        year.gather();
        // Keeps what is asked about trips and internal documents and leaves other gaps in the
        // books aside.
        static const QRegularExpression ofVehicles("przejazdów|dowodów wewnętrznych");
        return lacksOfBooks(year, {2014, 11}).filter(ofVehicles);
    }

    std::mt19937 random{unsigned(GetParam())};
    Careful user;
    QString did;
    VehicleRecords &records = dataModule<VehicleRecords>();
    QzTable &vehicles = records.tblSam, &trips = records.tblPrzej, &invoices = records.tblFaktSam,
            &months = records.tblKosztPrzeb, &documents = dataModule<TKsDM>().tblDowWew;
};

} // namespace

TEST_P(AnyVehicle, CostsWhatTheLawAllows)
{
    QString story;
    // Runs one piece of work and adds a line to the story. A refusal is written down instead of
    // ending the test, and rows left half typed are cancelled so that the next piece starts clean.
    const auto attempt = [&](const auto &work) {
        user.told.clear();
        try {
            work();
        } catch (const Error &refused) {
            user.told << "! " + refused.message;
        }
        for (QzTable *table : {&trips, &invoices, &vehicles, &months, &documents})
            if (table->isEditing())
                table->cancel();
        story += did + ": " + user.told.join(" | ").replace('\r', ' ') + '\n';
    };
    for (int i = 0; i < 40; ++i)
        attempt([this] { step(); });
    did = "end";
    // From January on, since book() passes over a month while earlier ones are left behind.
    for (int month = 1; month <= 12; ++month)
        attempt([&] { book(month); });
    // Documents that were made but are still without an entry are booked last. Otherwise they
    // would be asked about below, and their costs would be missing.
    attempt([] {
        for (const auto &[id] : rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE coalesce("@I_KSIEGI",0)=0)"))
            bookInternalDocument(id);
    });
    EXPECT_EQ(questions().join('|'), "") << story;
    // The limit is compared over the whole year, not month by month, since unused costs carry
    // over. With trips worth 900 and invoices of 1200 the costs must be 900; with invoices of 700
    // they must be 700.
    EXPECT_EQ(
        sum(R"(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "Kolumna"=13)"),
        std::min(sum(R"(SELECT sum("Wartosc") FROM firm."PRZEJ")"), sum(R"(SELECT sum("Kwota") FROM firm."FAKTSAM")")))
        << story << stored(R"(SELECT "Miesiac","Rachunki","Przejazdy","Koszty","Nr Dowodu" FROM firm."KOSPRZEB")");
}

// Each seed is a story of its own, and its number is enough to repeat it.
INSTANTIATE_TEST_SUITE_P(Any, AnyVehicle, testing::Range(1, 1 + stories(19)));
