#include "payments/windows/odsetki.h"

#include "base/clock.h"
#include "payments/dtmplatnosc.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/dateedit.h"
#include <QComboBox>
#include <QLabel>
#include <gmock/gmock.h>

TEST(InterestCalculator, FollowsWhatIsTyped)
{
    const OpenDatabase db;
    const ScriptedMessages user;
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
    type("1.234");
    press(Qt::Key_Return);
    EXPECT_EQ(user.texts().size(), 1) << "a refusal is told once";
    press(Qt::Key_A, Qt::ControlModifier);
    type("1000");
    press(Qt::Key_Return);
    ASSERT_TRUE(dialog.isVisible());
    type("02-01-2024");
    press(Qt::Key_Return);
    picture(dialog, "calcodsetki");
    const auto told = [&dialog] {
        QStringList texts;
        for (const QLabel *label : dialog.findChildren<QLabel *>())
            texts << label->text();
        return texts.join('|').toStdString();
    };
    EXPECT_THAT(told(), testing::HasSubstr("|30|"));
    EXPECT_THAT(told(), testing::HasSubstr("|10,68 zł|"));
    EXPECT_THAT(told(), testing::HasSubstr("|1 010,68 zł"));
    dialog.findChild<QComboBox *>()->setCurrentIndex(int(InterestKind::Tax)); // whose rates are missing
    EXPECT_THAT(told(), testing::HasSubstr("|brak stawki"));
    EXPECT_THAT(told(), testing::Not(testing::HasSubstr("1 000,00 zł")));
    dialog.findChildren<QzDateEdit *>().first()->setDate({2024, 2, 1});
    dialog.findChildren<QzDateEdit *>().first()->onChange();
    EXPECT_THAT(told(), testing::HasSubstr("|1 000,00 zł")) << "paid in time";
}
