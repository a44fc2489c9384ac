// Whatever period of work shows and however far the books are closed: nobody types a document that can't be stored, and
// each that was stored stands in the list.

#include "base/formats.h"
#include "ledger/windows/ledgerwindow.h"
#include "support/stories.h"
#include <random>

namespace {

struct AnyPeriod : LedgerWindow, testing::WithParamInterface<int> {
    int number(int below) { return int(m_random() % unsigned(below)); }
    QDate day() { return QDate(2014, 1, 1).addDays(number(181)); }

    /// As F12 does.
    void chooseDates()
    {
        WorkDates dates = session().dates();
        const int month = 1 + number(6), months = number(3) ? 1 : 3;
        dates.date = day();
        dates.periodBegin = QDate(2014, month, 1);
        dates.periodEnd = dates.periodBegin.addMonths(months).addDays(-1);
        dates.generalClose = number(4) == 0 ? QDate() : number(2) ? day() : dates.periodBegin.addMonths(1).addDays(-1);
        session().setDates(dates);
        user.take();
    }
    static bool isClosed(QDate date) { return date <= GeneralCloseDate(); }
    static bool isShown(QDate date) { return date >= WorkingPeriodBegin() && date <= WorkingPeriodEnd(); }

    void typeDate()
    {
        goTo("Data wpisu");
        user.take();
        const QDate typed = day();
        type(formatDate(typed));
        press(Qt::Key_Return);
        const QDate kept = entries["Data wpisu"].asDate();
        const QString told = user.take();
        EXPECT_EQ(told.count("Wprowadzona data"), !isShown(typed)) << told;
        EXPECT_EQ(told.count("Wpisz późniejszą datę"), isClosed(kept)) << told;
        EXPECT_TRUE(isShown(typed) ? kept == typed : isShown(kept) && !isClosed(kept)) << formatDate(kept);
    }
    void store()
    {
        const QDate date = entries["Data wpisu"].asDate();
        const int id = ledger.current.id();
        if (isClosed(date)) {
            EXPECT_THROW(entries.post(), Error) << formatDate(date);
            return entries.cancel();
        }
        entries.post();
        EXPECT_TRUE(entries.locateKnown("@I", {id})) << formatDate(date) << " isn't in the list";
        m_stored = true;
    }

    bool m_stored = false;

private:
    std::mt19937 m_random{unsigned(GetParam())};
};

} // namespace

TEST_P(AnyPeriod, ShowsWhatIsTypedInIt)
{
    for (int round = 0; round < 12 && !HasFailure(); ++round) {
        chooseDates();
        SCOPED_TRACE((formatDate(WorkingPeriodBegin()) + " - " + formatDate(WorkingPeriodEnd()) + ", closed up to "
                      + formatDate(GeneralCloseDate()) + ", on " + formatDate(WorkingDate()))
                         .toStdString());
        if (isClosed(WorkingPeriodEnd())) {
            press(Qt::Key_Insert);
            EXPECT_TRUE(user.take().endsWith("(F12)."));
            ASSERT_FALSE(entries.isEditing());
            continue;
        }
        begin(m_stored && number(2) ? "O" : "Z");
        const QDate proposed = entries["Data wpisu"].asDate();
        EXPECT_TRUE(isShown(proposed) && !isClosed(proposed)) << formatDate(proposed);
        EXPECT_FALSE(user.take().contains("Wprowadzona")) << "nobody has typed a date";
        entries["Nr dowodu"] = QString("F/%1").arg(round);
        addPosition("Netto", 100);
        for (int times = number(3); times > 0; --times)
            typeDate();
        store();
    }
}

INSTANTIATE_TEST_SUITE_P(Story, AnyPeriod, testing::Range(0, stories()));
