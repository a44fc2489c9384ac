/*
 * Drives the dialog that asks for the purpose and the sender's authorization before a declaration
 * is sent. Each test builds a DeclarationSubject and starting options, works the controls through
 * Shown as a user would, and reads the outcome from options(), document() or the state of the
 * fields. Controls are found by their visible Polish texts, so a changed label fails these tests
 * as well.
 */
#include "edecl/windows/evatcel.h"

#include "core/program.h"
#include "support/scripted_messages.h"
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <gtest/gtest.h>

using Form = DeclarationSubject::Form;

namespace {

/// The dialog as its user sees it: controls by their texts.
struct Shown {
    Shown(const DeclarationSubject &subject, const DeclarationOptions &start) : dialog(subject, start)
    {
        // Visibility checks and simulated clicks need a dialog that is really shown.
        dialog.show();
    }

    // The match includes the & of a shortcut key, hence "&OK". A miss records a failure without
    // ending the test and gives null.
    template <typename Widget> Widget *named(const QString &text) const
    {
        for (Widget *widget : dialog.findChildren<Widget *>())
            if (widget->text().trimmed() == text)
                return widget;
        ADD_FAILURE() << "nothing is called " << text;
        return nullptr;
    }
    // Finds a field through its label's buddy, so each label asked for needs one.
    QLineEdit *edit(const QString &label) const { return qobject_cast<QLineEdit *>(named<QLabel>(label)->buddy()); }
    bool isRed(const QString &label) const { return edit(label)->palette().color(QPalette::Text) == Qt::red; }
    void click(const QString &choice) { QTest::mouseClick(named<QRadioButton>(choice), Qt::LeftButton); }

    TfrmEVatCel dialog;
};

} // namespace

TEST(EVatCel, AllowsOnlyWhatTheDocumentHas)
{
    Shown vat({Form::Vat7, 2011, 2, "VAT-7K"}, {true, "Pomyłka", true, 100_zl, {}});
    auto *reason = vat.dialog.findChild<QPlainTextEdit *>();
    QLineEdit *income = vat.edit("Przychód za poprzedni rok");
    EXPECT_TRUE(reason->isEnabled() && income->isEnabled());

    // VAT-UE takes neither a correction nor an income, so both options read false although the
    // dialog started with them set.
    vat.click("VAT-UE");
    EXPECT_EQ(vat.dialog.document(), TfrmEVatCel::Document::VatUE);
    EXPECT_FALSE(vat.dialog.options().correction);
    EXPECT_FALSE(vat.dialog.options().authorizationData);
    EXPECT_FALSE(reason->isEnabled() || income->isEnabled() || vat.named<QRadioButton>("korekta")->isEnabled());

    // Coming back restores the authorization data but not the correction, which has to be chosen
    // again.
    vat.click("VAT-7K");
    EXPECT_TRUE(vat.dialog.options().authorizationData);
    EXPECT_FALSE(vat.dialog.options().correction);
    vat.click("korekta");
    vat.click("Podpis elektroniczny");
    EXPECT_TRUE(reason->isEnabled());
    // The income serves only as proof of the sender, so an electronic signature locks it, while
    // the reason depends on the correction alone.
    EXPECT_FALSE(income->isEnabled());
    EXPECT_EQ(vat.dialog.options().reason, "Pomyłka");

    // Starting options that ask for authorization data are overruled, because this form does not
    // offer the choice.
    const Shown vat12({Form::Vat12, 2011, 2}, {false, "", true, {}, {}});
    EXPECT_FALSE(vat12.dialog.options().authorizationData);
    EXPECT_FALSE(vat12.named<QRadioButton>("Podpis elektroniczny")->isVisible());
}

TEST(EVatCel, NamesTheYearWhoseIncomeProvesTheSender)
{
    struct Case {
        Form form;
        int year, month, incomeYear;
        const char *place;
    };
    // For VAT-7, December moves the year on: stored month 10 of 2012 asks for 2010, month 11 for
    // 2011. The PIT forms take the year before their own, even for month 0.
    for (const Case &c : {Case{Form::Vat7, 2012, 10, 2010, "kwotę z poz. 43 "},
                          {Form::Vat7, 2012, 11, 2011, "kwotę z poz. 42 "},
                          {Form::Pit36L, 2011, 11, 2010, "kwotę z poz. 24 lub poz. 29 "},
                          {Form::Pit28, 2014, 0, 2013, "czyli za rok 2013."}}) {
        const DeclarationSubject subject{c.form, c.year, c.month};
        EXPECT_EQ(subject.incomeYear(), c.incomeYear);
        const QString hint = Shown(subject, {}).edit("Przychód za poprzedni rok")->toolTip();
        EXPECT_TRUE(hint.contains(c.place)) << hint;
    }
}

TEST(EVatCel, MarksAdvancesThatDifferFromTheBooks)
{
    // The books say 1200 due, of which 100 for the last quarter. Only the paid sum, 1100, differs
    // from the expected 1200, so it alone starts out red.
    Shown pit({Form::Pit36L, 2012, 11, "", true, 1200_zl, 100_zl}, {false, "", false, {}, {1200_zl, 100_zl, 1100_zl}});
    EXPECT_FALSE(pit.isRed("Należna zaliczka"));
    EXPECT_TRUE(pit.isRed("Suma wpłaconych zaliczek"));

    QLineEdit *last = pit.edit("w tym za IV kwartał");
    last->selectAll();
    QTest::keyClicks(last, "150,5");
    // Raising the last part from 100 to 150.5 lifts the due advance by the same 50.5, to 1250.5;
    // the paid sum stays as it was.
    EXPECT_EQ(pit.dialog.options().advances, (Advances{1250.5_zl, 150.5_zl, 1100_zl}));
    EXPECT_TRUE(pit.isRed("Należna zaliczka") && pit.isRed("w tym za IV kwartał"));

    QTest::keyClick(last, Qt::Key_Down, Qt::AltModifier); // the calculator
    QWidget *calculator = QApplication::activePopupWidget();
    ASSERT_TRUE(calculator);
    // The calculator starts from the field's amount: 150.5 + 50 gives 200.5, and the due advance
    // follows to 1300.5.
    QTest::keyClicks(calculator, "+50");
    QTest::keyClick(calculator, Qt::Key_Return);
    EXPECT_EQ(pit.dialog.options().advances, (Advances{1300.5_zl, 200.5_zl, 1100_zl}));

    QTest::mouseClick(pit.named<QPushButton>("Do&myślne"), Qt::LeftButton);
    // The defaults take the paid sum to be equal to the due one, so it becomes 1200 and not the
    // 1100 from the start.
    EXPECT_EQ(pit.dialog.options().advances, (Advances{1200_zl, 100_zl, 1200_zl}));
    EXPECT_FALSE(pit.isRed("Suma wpłaconych zaliczek"));
    EXPECT_FALSE(Shown({Form::Pit36L, 2011, 11}, {}).edit("w tym za grudzień")->isEnabled());
}

TEST(EVatCel, StaysOpenWhileAnAmountMakesNoSense)
{
    ScriptedMessages user;
    Shown vat({Form::Vat7, 2011, 2, "VAT-7"}, {false, "", true, 100_zl, {}});
    QLineEdit *income = vat.edit("Przychód za poprzedni rok");
    // Text that is no amount gives one message on OK and keeps the dialog open for another try.
    income->setText("12x");
    vat.named<QPushButton>("&OK")->click();
    EXPECT_TRUE(vat.dialog.isVisible());
    EXPECT_EQ(user.texts().size(), 1);
    // A space between thousands and a decimal comma are accepted, giving 1200.5.
    income->setText("1 200,5");
    vat.named<QPushButton>("&OK")->click();
    EXPECT_EQ(vat.dialog.result(), QDialog::Accepted);
    EXPECT_EQ(vat.dialog.options().previousIncome, 1200.5_zl);
}

TEST(EVatCel, ExplainsItselfFromAnyField)
{
    QString topic;
    program().showHelp = [&topic](const QString &asked) { topic = asked; };
    Shown pit({Form::Pit36L, 2012, 11}, {});
    QApplication::setActiveWindow(&pit.dialog);
    QTest::keyClick(pit.edit("Suma wpłaconych zaliczek"), Qt::Key_F1);
    EXPECT_EQ(topic, "645");
    // The handler refers to the local topic, so it must be gone before this test returns.
    program() = {};
}
