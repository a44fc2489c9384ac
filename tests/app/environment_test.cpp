/*
 * Drives the dialog of the working environment and checks where each choice ends up: in the
 * running program, in the shared settings, in those of this computer or among the secrets. Most
 * tests write settings first, let edit open the dialog and press a button, and then read the
 * result. Dialogs opened from within it are handled by nested handlers. The last two tests need no
 * database and check the arithmetic of the page shades.
 */
#include "app/environment.h"
#include "app/shades.h"
#include "base/files.h"
#include "core/condmessages.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "core/usersettings.h"
#include "print/pin/pindrivers.h"
#include "print/settings.h"
#include "print/windows/pindriversf.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/gridwindow.h"
#include <QComboBox>
#include <QLineEdit>
#include <QSlider>

namespace {

class Environment : public testing::Test {
protected:
    Environment() { ApplyUserSettings(session().user()); }
    ~Environment() override
    {
        // The sounds are global to the program, so they are reset for the next test.
        releaseUserSettings();
        sounds() = {};
    }

    /// Opens the dialog, lets the user work in it, and leaves it by that button.
    static void edit(const std::function<void(QWidget &dialog)> &work, const QString &button = "&OK")
    {
        inDialog([&](QWidget &dialog) {
            work(dialog);
            click(dialog, button);
        });
        TParamSysF().Execute();
    }

    OpenDatabase books;
    ScriptedMessages user;
};

} // namespace

TEST_F(Environment, HoldsFromOkOn)
{
    const auto change = [](QWidget &dialog) {
        for (const char *box :
             {"zatwierdza całe okienko", "&Ostrzeżenie", "Przypominaj o archiwizacji", "Tryb diagnostyczny"})
            click(dialog, box);
        dialog.findChild<QSlider *>("Jasny")->setValue(200);
        auto *pages = dialog.findChild<QTabWidget *>();
        for (int page = 0; page < pages->count(); ++page) {
            pages->setCurrentIndex(page);
            picture(dialog, "environment" + QString::number(page));
        }
    };
    // The same changes are first cancelled and then confirmed, which shows that they take effect
    // through OK and not while they are being made.
    edit(change, "&Anuluj");
    EXPECT_TRUE(enterMovesFocus());
    EXPECT_FALSE(sounds().error || session().diagnostics);
    EXPECT_EQ(HtmlPalette(), PageColours().palette);

    edit(change);
    EXPECT_FALSE(enterMovesFocus());
    EXPECT_FALSE(sounds().error) << "OK alone turns nothing on";
    EXPECT_TRUE(sounds().warning);
    EXPECT_TRUE(ProgIniReadBool(u"Zaawansowane", u"ArchRemain")) << "true is: no reminder";
    EXPECT_TRUE(pathExists(session().binFile("diag1.txt")));
    // The slider's 200 is C8 in hexadecimal, the same for red, green and blue.
    EXPECT_EQ(HtmlPalette()[1], "#C8C8C8");

    // Both files are compared byte by byte, so an OK without changes may not even add a default or
    // reorder an entry.
    const QByteArray stored = programIni().read().contents() + userIni(1).read().contents();
    edit([](QWidget &) {});
    EXPECT_EQ(programIni().read().contents() + userIni(1).read().contents(), stored) << "what it shows is what it read";
}

TEST_F(Environment, KeepsPasswordsOutOfTheSharedFiles)
{
    edit([](QWidget &dialog) {
        for (const auto &[field, text] : {std::pair{"HProxy/Host", "proxy.biuro"},
                                          {"SMTP/Host", "poczta.biuro"},
                                          {"proxy", "Tajne123"},
                                          {"user 1 mail", "Tajne123"}})
            dialog.findChild<QLineEdit *>(field)->setText(text);
    });
    // Just the hosts were typed. The passwords are filed under host and port, here with the ports
    // 8080 and 25 that apply when none is given.
    EXPECT_EQ(readSecret("proxy", "proxy.biuro:8080"), "Tajne123");
    EXPECT_EQ(readSecret("user 1 mail", "poczta.biuro:25"), "Tajne123");
    EXPECT_FALSE((programIni().read().contents() + userIni(1).read().contents()).contains("Tajne123"));
}

/// The settings are shared: a colleague who writes his own host there must not be sent the password.
TEST_F(Environment, APasswordStaysWithTheServerItWasTypedFor)
{
    programIni().write(u"HProxy", u"Port", 3128);
    writeSecret("proxy", "Tajne123", "proxy.biuro:3128");
    programIni().write(u"HProxy", u"Host", "obcy.example");
    // The field stays empty for the foreign host, and this OK must not delete the password kept
    // for the old one.
    edit([](QWidget &dialog) { EXPECT_EQ(dialog.findChild<QLineEdit *>("proxy")->text(), ""); });
    EXPECT_EQ(readSecret("proxy", "obcy.example:3128"), "");
    EXPECT_EQ(readSecret("proxy", "proxy.biuro:3129"), "");
    // Capitals in the host make no difference, while another port does.
    EXPECT_EQ(readSecret("proxy", "Proxy.biuro:3128"), "Tajne123") << "it is there when the host is back";
}

/// What is run here, nobody chooses by writing into the shared files.
TEST_F(Environment, ProgramsAreThoseOfThisComputer)
{
    // Both shared files name a program, and the dialog must show neither. What is typed instead
    // goes to the settings of this computer.
    programIni().write(u"Wydruki HTML", u"EditorExe", "/obcy");
    userIni(1).write(u"eDeklaracja", u"PodpisDLL", "/obcy");
    edit([](QWidget &dialog) {
        for (const char *program : {"Wydruki HTML/EditorExe", "eDeklaracja/PodpisDLL"}) {
            EXPECT_EQ(dialog.findChild<QLineEdit *>(program)->text(), "");
            dialog.findChild<QLineEdit *>(program)->setText("/usr/bin/moj");
        }
    });
    EXPECT_EQ(computerIni().read().readString(u"Wydruki HTML", u"EditorExe"), "/usr/bin/moj");
    EXPECT_EQ(computerIni().read().readString(u"eDeklaracja", u"PodpisDLL"), "/usr/bin/moj");
}

TEST_F(Environment, LeadsToTheDotMatrixPrinter)
{
    edit([](QWidget &dialog) {
        // Each handler is set before the click that opens its dialog, so the code reads from the
        // inside out.
        inDialog<PanelDialog>([](PanelDialog &settings) {
            EXPECT_EQ(settings.windowTitle(), "Wydruki igłowe - tryb znakowy");
            picture(settings, "dot-matrix");
            // Selecting the old width first makes 96 replace it instead of being added to its
            // digits.
            press(Qt::Key_A, Qt::ControlModifier);
            type("96"); // the width has the keyboard
            auto *driver = settings.findChild<QComboBox *>();
            EXPECT_EQ(driver->currentText(), "EPSON");
            inDialog<TfrmPinDrivers>([](TfrmPinDrivers &drivers) {
                picture(drivers, "drivers");
                press(Qt::Key_F7);
                type("Star");
                press(Qt::Key_Tab);
                type("27,64");
                picture(drivers, "driver");
                press(Qt::Key_PageDown);
                press(Qt::Key_Escape);
            });
            click(settings, "Sterowniki &drukarek");
            // setCurrentText picks an existing entry in a list that cannot be edited, so the new
            // driver must have reached this list while the settings stayed open.
            driver->setCurrentText("Star");
            click(settings, "&OK");
        });
        click(dialog, "Wydruki i&głowe - tryb znakowy");
    });
    EXPECT_EQ(pinSettings().width, 96);
    EXPECT_EQ(pinSettings().height, 56);
    // The codes typed as "27,64" are the characters ESC and @.
    EXPECT_EQ(pinPrintCodes().start, "\x1B@");
}

TEST_F(Environment, SetsTheGreysOfAllPrintouts)
{
    SavePrintSettings(PrintKind::Vat7, {});
    // The order matters: the second choice leaves each printout as it is, so it still finds the
    // greys turned off by the first, and the third turns them on again.
    for (const auto &[choice, noGreys] : {std::pair{"Wszystkie wydruki bez odcieni szarości", true},
                                          {"Indywidualne dla każdego wydruku", true},
                                          {"Wszystkie wydruki domyślne", false}}) {
        edit([choice = choice](QWidget &dialog) { click(dialog, choice); });
        EXPECT_EQ(LoadPrintSettings(PrintKind::Vat7, {}).colours.noGreys, noGreys) << choice;
    }
}

TEST_F(Environment, BringsMessagesBackAlsoWhenItIsCancelled)
{
    // One message is switched off for the user and one for the computer. The button brings back
    // both at once, without waiting for OK.
    userIni(1).write(u"Komunikaty", u"15", false);
    IniStore(programFile()).write(u"Komunikaty", u"14", false);
    edit([](QWidget &dialog) { click(dialog, "Przywróć warunkowe komunikaty"); }, "&Anuluj");
    EXPECT_EQ(user.take(), "I OK. Wszystkie warunkowe komunikaty zostały przywrócone");
    EXPECT_TRUE(CondWarningEnabled(CondMessage::MissingTableFile));
    EXPECT_TRUE(CondWarningEnabled(CondMessage::UnknownDiskSpace, CondScope::Computer));
}

TEST(Shades, KeepTheirHueAtAnotherBrightness)
{
    // The results fit a brightness taken as the mean of the three channels. Red at 42 needs 3 × 42
    // = 126, which is 7e; at 170 it would need 510 and stops at 255. Black has no hue to keep and
    // becomes a grey of 100, which is 64.
    for (const auto &[base, brightness, result] :
         {std::tuple{"#ff0000", 170, "#ff0000"}, {"#ff0000", 42, "#7e0000"}, {"#000000", 100, "#646464"}})
        EXPECT_EQ(withBrightness(QColor(base), brightness).name(), result) << base;
}

TEST(Shades, MoveTogetherAndBack)
{
    const ShadesBox::Palette chosen{"#FFFFFF", "#C8C8C8", "#804020", "#141414", "#000001"};
    ShadesBox box(chosen);
    auto *joint = box.findChild<QSlider *>("Wszystkie");
    joint->setValue(-50);
    // At -50 the inner shades are halved, C8 (200) to 64 (100), while the first and the last stay.
    EXPECT_EQ(box.shades(), ShadesBox::Palette({"#FFFFFF", "#646464", "#412010", "#0A0A0A", "#000001"}));
    // The shades are worked out from the chosen ones and not from those shown: 80 has become 41,
    // and doubling that would give 82.
    joint->setValue(0);
    EXPECT_EQ(box.shades(), chosen);
    click(box, "Domyślne");
    EXPECT_EQ(box.shades()[1], "#ECECEC");
}
