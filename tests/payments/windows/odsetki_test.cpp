#include "payments/windows/odsetki.h"

#include "base/clock.h"
#include "payments/dtmplatnosc.h"
#include "support/open_database.h"
#include "support/windows.h"
#include <QLabel>

TEST(InterestCalculator, FollowsWhatIsTyped)
{
    const OpenDatabase db;
    QzTable &rates = dataModule<TdtmPlatnosc>().tblOdsetki;
    rates.open();
    rates.append();
    rates["Od"] = QDate(2024, 1, 1);
    rates["Wartość %"] = Currency(13);
    rates.post();
    Clock::set(QDateTime(QDate(2024, 2, 1), QTime(8, 0)));
    TfrmCalcOdsetki dialog;
    showAndActivate(dialog);
    Clock::set({});
    type("1000");
    press(Qt::Key_Return);
    ASSERT_TRUE(dialog.isVisible());
    type("02-01-2024");
    press(Qt::Key_Return);
    picture(dialog, "calcodsetki");
    QStringList texts;
    for (const QLabel *label : dialog.findChildren<QLabel *>())
        texts << label->text();
    EXPECT_TRUE(texts.contains("30")) << texts.join('|');
    EXPECT_TRUE(texts.contains("10,68 zł")) << texts.join('|');
}
