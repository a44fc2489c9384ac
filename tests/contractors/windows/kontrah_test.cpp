#include "base/clock.h"
#include "contractors/windows/kontrah.h"
#include "contractors/windows/odsetki.h"
#include "support/books.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QToolButton>

struct ContractorsWindow : testing::Test {
    ContractorsWindow()
    {
        makeBooks(database(), {.contractors = 40, .documents = 20});
        showAndActivate(window);
    }
    ~ContractorsWindow() override
    {
        if (contractors.isEditing())
            contractors.cancel();
        window.close();
    }

    OpenDatabase db;
    ScriptedMessages user;
    QzTable &contractors = dataModule<TKDM>().KontrT;
    TfrmKontrah window;
};

TEST_F(ContractorsWindow, AContractorIsTypedWithoutTheMouse)
{
    picture(window, "kontrah-list");
    press(Qt::Key_Insert);
    type("Żółw");
    press(Qt::Key_Return);
    press(Qt::Key_Return); // the country stays
    type("5260001246");
    press(Qt::Key_Return);
    type("Żółw s.c.");
    picture(window, "kontrah-entry");
    auto *pages = window.Pozycja->findChild<QTabWidget *>();
    for (int page = 1; page < pages->count(); ++page) {
        pages->setCurrentIndex(page);
        picture(window, "kontrah-entry-" + QString::number(page));
    }
    pages->setCurrentIndex(0);
    window.Pozycja->findChild<QWidget *>("Dane")->setFocus();
    press(Qt::Key_PageDown);
    EXPECT_FALSE(contractors.isEditing());
    EXPECT_EQ(contractors["Skrot"].asString(), "Żółw");
    EXPECT_EQ(contractors["Nip1"].asString(), "5260001246");
    EXPECT_EQ(contractors["Dane"].asString(), "Żółw s.c.");
}

TEST_F(ContractorsWindow, OneInUseStays)
{
    contractors.Locate("@I", {database().value(R"(SELECT min("@IKontrah") FROM firm."KSIEGA")")});
    const int before = contractors.recordCount();
    press(Qt::Key_Delete);
    EXPECT_EQ(contractors.recordCount(), before);
    EXPECT_TRUE(user.take().contains("- KSIĘGA"));
}

TEST_F(ContractorsWindow, EarlierAddressesAreOfferedWhereThereAreSome)
{
    database().exec(R"(UPDATE firm."KONTRADR" SET "@UC"=1)"); // documents use them
    auto *data = window.Pozycja->findChild<QPlainTextEdit *>("Dane");
    const auto earlier = [&]() -> QToolButton * {
        for (auto *button : window.PGroupBox->findChildren<QToolButton *>())
            if (button->isVisible() && button->toolTip() == "Adresy kontrahenta\nPokaż poprzednie dane")
                return button;
        return nullptr;
    };
    press(Qt::Key_F6);
    EXPECT_FALSE(earlier());
    const QString before = data->toPlainText();
    data->selectAll();
    data->setFocus();
    type("Nowy adres");
    press(Qt::Key_PageDown);

    press(Qt::Key_Return);
    ASSERT_TRUE(earlier());
    earlier()->click();
    EXPECT_EQ(data->toPlainText(), before);
    press(Qt::Key_Escape);
    press(Qt::Key_Down);
    press(Qt::Key_Return);
    EXPECT_FALSE(earlier());
}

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
    press(Qt::Key_Tab);
    type("02-01-2024");
    press(Qt::Key_Tab);
    picture(dialog, "calcodsetki");
    QStringList texts;
    for (const QLabel *label : dialog.findChildren<QLabel *>())
        texts << label->text();
    EXPECT_TRUE(texts.contains("30")) << texts.join('|');
    EXPECT_TRUE(texts.contains("10,68 zł")) << texts.join('|');
}
