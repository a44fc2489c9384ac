#include "core/progress.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/controllooks.h"
#include "ui/dialogs/messageboxes.h"
#include "ui/dialogs/messagedialogs.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/dialogs/progressdialogs.h"
#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>

static void pressInDialog(Qt::Key key)
{
    inDialog([key](QWidget &) { press(key); });
}

TEST(MessageBoxes, AnswerByKeyboard)
{
    const MessageBoxes boxes;
    struct Case {
        Buttons buttons;
        Answer byDefault;
        Qt::Key key;
        Answer answer;
    };
    for (auto [buttons, byDefault, key, answer] :
         {Case{Buttons::YesNo, Answer::None, Qt::Key_Return, Answer::Yes},
          {Buttons::YesNo, Answer::No, Qt::Key_Return, Answer::No},
          {Buttons::YesNo, Answer::None, Qt::Key_Escape, Answer::No},
          {Buttons::YesNo, Answer::No, Qt::Key_T, Answer::Yes},
          {Buttons::YesNoCancel, Answer::None, Qt::Key_Escape, Answer::Cancel},
          {Buttons::OkCancel, Answer::Cancel, Qt::Key_Return, Answer::Cancel}}) {
        pressInDialog(key);
        EXPECT_EQ(ConfirmMsg("Na pewno?", buttons, byDefault), answer) << int(buttons) << ' ' << key;
    }
}

/// What the user sees is what he confirms, also when a number or a list has the keyboard.
TEST(PanelDialogs, ConfirmByPgDnWithoutAnotherValue)
{
    for (const bool inList : {false, true}) {
        QWidget panel;
        QBoxLayout layout(QBoxLayout::TopToBottom, &panel);
        QSpinBox month;
        QComboBox list;
        month.setRange(1, 12);
        list.addItems({"NIP", "PESEL"});
        layout.addWidget(&month);
        layout.addWidget(&list);
        PanelDialog dialog("Informacja", panel, nullptr);
        dialog.FirstControl = inList ? static_cast<QWidget *>(&list) : &month;
        inDialog<PanelDialog>([](PanelDialog &shown) {
            press(Qt::Key_PageDown);
            if (shown.isVisible())
                shown.done(PanelDialog::Cancel);
        });
        EXPECT_EQ(dialog.Execute(), PanelDialog::Ok) << inList;
        EXPECT_EQ(month.value(), 1);
        EXPECT_EQ(list.currentIndex(), 0);
    }
}

/// Most dialogs use the choice as it is.
TEST(PanelDialogs, LoseAChoiceByDeleteOnlyWhereNoneMeansAll)
{
    for (const auto &[canBeEmpty, left] : {std::pair{false, 1}, {true, -1}})
        for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Backspace}) {
            QWidget panel;
            QBoxLayout layout(QBoxLayout::TopToBottom, &panel);
            QComboBox list;
            list.addItems({"należności", "zobowiązania"});
            list.setCurrentIndex(1);
            layout.addWidget(&list);
            PanelDialog dialog("Zestawienie", panel, nullptr);
            dialog.ListsCanBeEmpty = canBeEmpty;
            inDialog<PanelDialog>([key](PanelDialog &shown) {
                press(key);
                shown.accept();
            });
            dialog.Execute();
            EXPECT_EQ(list.currentIndex(), left) << canBeEmpty << key;
        }
}

TEST(PanelDialogs, ThatOnlyAskHowTakeEnterForOk)
{
    for (const bool ownPeriod : {false, true}) {
        QWidget panel;
        auto *rows = new QVBoxLayout(&panel);
        auto *from = new QLineEdit;
        for (QWidget *control : std::initializer_list<QWidget *>{new QComboBox, from, new QCheckBox, new QCheckBox})
            rows->addWidget(control);
        from->setEnabled(ownPeriod);
        PanelDialog dialog("Wydruk", panel, nullptr);
        dialog.EnterConfirms = true;
        inDialog<PanelDialog>([=](PanelDialog &shown) {
            press(Qt::Key_Return);
            EXPECT_EQ(shown.isVisible(), ownPeriod) << "there is something to type on the way";
            if (ownPeriod)
                press(Qt::Key_Return);
            if (shown.isVisible())
                shown.reject();
        });
        EXPECT_EQ(dialog.Execute(), PanelDialog::Ok);
    }
}

TEST(PanelDialogs, KeepTheirButtonsInSight)
{
    QWidget panel;
    QBoxLayout layout(QBoxLayout::TopToBottom, &panel);
    for (int i = 0; i < 100; ++i)
        layout.addWidget(new QLineEdit);
    PanelDialog dialog("Środowisko", panel, nullptr);
    inDialog<PanelDialog>([](PanelDialog &shown) {
        EXPECT_LE(shown.frameGeometry().height(), shown.screen()->availableGeometry().height());
        EXPECT_TRUE(shown.rect().contains(shown.okButton->geometry()));
        QLineEdit *last = shown.findChildren<QLineEdit *>().last();
        EXPECT_TRUE(last->visibleRegion().isEmpty());
        last->setFocus();
        EXPECT_FALSE(last->visibleRegion().isEmpty());
        shown.okButton->click();
    });
    EXPECT_EQ(dialog.Execute(), PanelDialog::Ok);
}

TEST(MessageBoxes, AreNotAnsweredByWhatIsBeingTyped)
{
    makeWindowsWorkByKeyboard();
    const MessageBoxes boxes;
    QLineEdit name;
    showAndActivate(name);
    type("Firma");
    inDialog<QMessageBox>([](QMessageBox &box) {
        press(Qt::Key_Space);
        type("Nowa");
        EXPECT_TRUE(box.isVisible());
        QTest::qWait(400); // the typing pauses
        press(Qt::Key_Return);
    });
    WarningMsg("Zły numer");

    showAndActivate(name);
    press(Qt::Key_Delete); // commands something: the answer may come at once
    inDialog<QMessageBox>([](QMessageBox &) { press(Qt::Key_Return); });
    EXPECT_EQ(ConfirmMsg("Usunąć?"), Answer::Yes);

    showAndActivate(name);
    type("100");
    QPushButton ok("OK"); // a fast hand presses Enter for it, and again for its question
    Answer answer = Answer::None;
    QObject::connect(&ok, &QPushButton::clicked, [&] { answer = ConfirmMsg("Zatwierdzić?"); });
    name.hide();
    showAndActivate(ok);
    ok.setFocus();
    inDialog<QMessageBox>([](QMessageBox &box) {
        press(Qt::Key_Return);
        if (box.isVisible())
            box.reject();
    });
    press(Qt::Key_Return);
    EXPECT_EQ(answer, Answer::Yes);
}

TEST(MessageBoxes, ShowTextsAsTheyAre)
{
    const MessageBoxes boxes;
    inDialog([](QWidget &dialog) {
        auto &box = dynamic_cast<QMessageBox &>(dialog);
        EXPECT_EQ(box.windowTitle(), "Uwaga");
        EXPECT_EQ(box.text(), "a\nb\nc <b>\nkwota -3\u00a0335,21\u00a0zł z 2 faktur 2014 r.");
        EXPECT_EQ(box.textFormat(), Qt::PlainText);
        box.accept();
    });
    WarningMsg("a\rb\r\nc <b>\rkwota -3 335,21 zł z 2 faktur 2014 r.");
}

/// Whatever somebody pasted, its message can be answered.
TEST(MessageBoxes, FitTheScreen)
{
    const MessageBoxes boxes;
    for (const QString &pasted :
         {QString("słowo ").repeated(50'000), QString(50'000, 'x'), QString("a\r\n").repeated(500)}) {
        inDialog([](QWidget &dialog) {
            EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height());
            EXPECT_LE(dialog.width(), dialog.screen()->availableSize().width());
            EXPECT_TRUE(dynamic_cast<QMessageBox &>(dialog).text().endsWith("Kontynuować?"));
            static_cast<QDialog &>(dialog).reject();
        });
        ConfirmMsg("Jest już: " + pasted + "\r\nKontynuować?");
    }
}

TEST(MessageBoxes, LetWhoDecidesReadItAll)
{
    const MessageBoxes boxes;
    QString reasons;
    for (int i = 1; i <= 60; ++i)
        reasons += QString("%1. Brakuje odpisów:\r- FIRMA: Styczeń 300,00\r\r").arg(i);
    for (const auto &[key, answer] : {std::pair{Qt::Key_Return, Answer::No}, {Qt::Key_T, Answer::Yes}}) {
        inDialog<ListQuestion>([key = key](ListQuestion &question) {
            picture(question, "long-question");
            EXPECT_LE(question.height(), question.screen()->availableSize().height());
            EXPECT_TRUE(question.findChild<QPlainTextEdit *>()->toPlainText().contains("\n31. Brakuje"));
            press(key);
        });
        EXPECT_EQ(ConfirmMsg(reasons + "Kontynuować?", Buttons::YesNo, Answer::No), answer);
    }
}

TEST(DetailError, UnfoldsAndFoldsBack)
{
    TDetailErrF dialog("Tej pozycji nie można usunąć.", "KSIĘGA: 3\r\nPŁATNOŚCI: 1", false);
    dialog.show();
    QCoreApplication::processEvents();
    const QSize folded = dialog.size();
    dialog.DetailsBtn->click();
    QCoreApplication::processEvents();
    EXPECT_TRUE(dialog.Memo->isVisible());
    EXPECT_GT(dialog.height(), folded.height());
    dialog.DetailsBtn->click();
    QCoreApplication::processEvents();
    EXPECT_EQ(dialog.size(), folded);
}

TEST(CondWarning, AnswersAndRemembersTheTick)
{
    const MessageBoxes boxes;
    inDialog([](QWidget &dialog) {
        QTest::keyClick(&dialog, Qt::Key_W);
        QTest::keyClick(&dialog, Qt::Key_N); // as in all questions, without Alt
    });
    const CondReply reply = showConditional("Utworzyć płatność?", CondKind::Question);
    EXPECT_EQ(reply.answer, Answer::No);
    EXPECT_TRUE(reply.dontShowAgain);
}

TEST(ProgressDialogs, BlockTheRestAndAskBeforeBreaking)
{
    ProgressDialogs dialogs;
    ScriptedMessages user{Answer::No, Answer::Yes};
    {
        Progress shortWork(0, 100, "Kopiowanie", "Zbiory");
        shortWork.step();
        EXPECT_FALSE(QApplication::activeModalWidget());
    }
    dialogs.appearAfter = 0;
    Progress work(0, 100, "Kopiowanie", "Zbiory");
    QWidget *dialog = QApplication::activeModalWidget();
    ASSERT_TRUE(dialog);
    work.step();
    QTest::keyClick(dialog, Qt::Key_Escape);
    EXPECT_FALSE(work.broken());
    dialog->findChild<QPushButton *>()->click();
    EXPECT_TRUE(work.broken());
    EXPECT_TRUE(QApplication::activeModalWidget()) << "the work still runs";
    EXPECT_EQ(user.take(), "? Przerwać operację?\n? Przerwać operację?");
}

TEST(ProgressDialogs, EscapeIsNothingWhereABreakIsForbidden)
{
    ProgressDialogs dialogs;
    dialogs.appearAfter = 0;
    ScriptedMessages user;
    Progress work(0, 100, "Kopiowanie", "Zbiory", Progress::NoBreak);
    QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Escape);
    EXPECT_FALSE(work.broken());
}

TEST(Controls, ReadOnlyAndBack)
{
    QWidget window;
    QLineEdit edit(&window);
    QComboBox combo(&window);
    combo.addItems({"a", "b"});
    QCheckBox box(&window);
    window.show();
    for (QWidget *control : std::initializer_list<QWidget *>{&edit, &combo, &box})
        setControlReadOnly(*control, true, Qt::lightGray);
    QTest::keyClick(&edit, Qt::Key_X);
    QTest::keyClick(&combo, Qt::Key_Down);
    EXPECT_EQ(edit.text() + combo.currentText(), "a");
    EXPECT_TRUE(edit.isEnabled() && combo.isEnabled() && !box.isEnabled());
    EXPECT_FALSE(FocusControlOrFirst(Focus::Set, window, &edit));

    for (QWidget *control : std::initializer_list<QWidget *>{&edit, &combo, &box})
        setControlReadOnly(*control, false, Qt::lightGray);
    QTest::keyClick(&edit, Qt::Key_X);
    QTest::keyClick(&combo, Qt::Key_Down);
    EXPECT_EQ(edit.text() + combo.currentText(), "xb");
    EXPECT_NE(edit.palette().color(QPalette::Base), QColor(Qt::lightGray));
    EXPECT_TRUE(FocusControlOrFirst(Focus::Set, window, &combo));
}
