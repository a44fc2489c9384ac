#include "app/program.h"
#include "base/files.h"
#include "core/opendatabase.h"
#include "core/settings.h"
#include "import/windows/hvdos.h"
#include "import/windows/hvdoseksport.h"
#include <QAction>
#include <QLineEdit>

// A database that goes out into a buffer file and begins anew from it.

namespace {

class Initialisation : public Program {
protected:
    Initialisation() { start(); }
    ~Initialisation() override { EXPECT_TRUE(window->close()); }

    void choose(const QString &text) const
    {
        for (QAction *action : window->findChildren<QAction *>())
            if (action->text().remove(u'&') == text)
                return action->trigger();
        ADD_FAILURE() << "no command " << text;
    }
    /// The window opens, gets the file's name, and starts.
    template <class Dialog> void run(const QString &command, const std::function<void()> &then)
    {
        inDialog<Dialog>([=, this](Dialog &dialog) {
            dialog.template findChild<QLineEdit *>("edtKatalog")->setText(file);
            then();
            click(dialog, "&Start");
            dialog.close();
        });
        choose(command);
    }

    const QString file = home.path() + "/plik.buf";
};

} // namespace

TEST_F(Initialisation, EndsTheProgramAndTheNextStartHasTheNewFirm)
{
    EXPECT_EQ(
        offered("&Inicjalizacja bazy danych"),
        (QStringList{"Inicjalizacja na podstawie pliku buforowego", "Eksport danych do pliku buforowego",
                     "Inicjalizacja na podstawie programu Rachmistrz", "Inicjalizacja na podstawie programu Rewizor"}));
    run<TfrmEksportHvDos>("Eksport danych do pliku buforowego", [] {});
    EXPECT_EQ(user.take(), "I Eksport zakończony pomyślnie.");

    QByteArray contents = readFile(file);
    replaceFile(file, contents.replace("Nazwa Twojej Firmy", "Zupelnie Nowa"));
    ProgIniWriteString(u"Firma_1", u"Cos", "dawne");
    const auto deleteAll = [this] {
        click(*QApplication::activeModalWidget(), "Kasuj &istniejące dane");
        user.answer(Answer::Yes);
        user.answer(Answer::No);
    };
    run<TfrmHvDos>("Inicjalizacja na podstawie pliku buforowego", deleteAll);
    EXPECT_EQ(user.texts().last().left(28), "I Import zakończony pomyślni") << user.take();
    EXPECT_FALSE(isDatabaseOpen());

    start();
    EXPECT_EQ(session().firm().name, "Zupelnie Nowa");
    EXPECT_EQ(ProgIniReadString(u"Firma_1", u"Cos"), "");
    EXPECT_FALSE(hasDatabaseFailed());
    EXPECT_TRUE(IniReadBool(u"ImportZPliku", u"Kasowac", 1, false));
}

TEST_F(Initialisation, GoesOnAsBeforeWhenItFails)
{
    WindowRegistry::instance().open("actKontrahenci");
    replaceFile(file, "*F\r\nInna;;;;;;;32-13-2020;\r\n*K\r\n");
    run<TfrmHvDos>("Inicjalizacja na podstawie pliku buforowego", [this] { user.answer(Answer::Yes); });
    EXPECT_EQ(user.texts().last(),
              "E Import przerwany. Baza danych nie została zmieniona.\r"
              "(Źle wprowadzona data: '32-13-2020' (linia 2))");
    EXPECT_EQ(session().firm().name, "Nazwa Twojej Firmy");
    EXPECT_EQ(database().firmFolder(), folder() + "/DANE.1");
    EXPECT_TRUE(WindowRegistry::instance().isOpen("actKontrahenci"));
}
