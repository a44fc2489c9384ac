#include "app/program.h"
#include "base/files.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/dm.h"
#include "support/dbf.h"
#include "ui/files/fieldjoins.h"
#include "ui/files/importdbfdialog.h"
#include "ui/windows/tlform.h"
#include <QComboBox>
#include <QMenu>
#include <QScopedValueRollback>

// Imports from the menus of the program's own windows.

namespace {

class ImportInProgram : public Program {
protected:
    ImportInProgram()
    {
        start();
        DM().FirmT.cancel(); // the first start leaves the first firm to be filled in
        session().diagnostics = true; // windows with an entry page offer imports only then
        user.take();
    }
    ~ImportInProgram() override { session().diagnostics = false; }

    void import(TLForm &window, const QStringList &joins, const std::function<void(TImportDbfF &)> &more = {})
    {
        Q_EMIT window.GridPopupMenu->aboutToShow();
        for (QAction *entry : window.GridPopupMenu->findChildren<QAction *>())
            if (entry->text() == "Format DBF") {
                inDialog<TImportDbfF>([&](TImportDbfF &dialog) {
                    dialog.setFileName(file);
                    dialog.findChild<FieldJoins *>()->setJoins(joins);
                    if (more)
                        more(dialog);
                    click(dialog, "&Start");
                    dialog.reject();
                });
                return entry->trigger();
            }
        ADD_FAILURE() << "the menu has no import";
    }

    const QString file = home.filePath("in.dbf");
};

} // namespace

TEST_F(ImportInProgram, FillsAnEmptyList)
{
    replaceFile(file,
                dbfOf({{"SKROT", 'C', 5}, {"ADRES", 'C', 20}}, {{"Cis", "Jan Cis\r\nPolna 5"}, {"Buk", "Ewa Buk"}}));
    TLForm &window = open("actKontrahenci");
    ASSERT_FALSE(window.SearchBtn->isEnabled());
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    import(window, {"SKROT -> Skrot", "ADRES -> Dane"});
    EXPECT_EQ(user.texts().last(), "I OK. Import zakończony pomyślnie");
    EXPECT_EQ(window.LGrid->model()->rowCount(), 2);
    EXPECT_TRUE(window.SearchBtn->isEnabled());
    picture(window, "imported-contractors");
    user.take();

    window.Table->BeforePostConfirmation = false;
    showAndActivate(window);
    press(Qt::Key_F6); // they can be worked with like any other
    type("2");
    picture(window, "imported-contractor");
    press(Qt::Key_PageDown);
    EXPECT_FALSE(window.Table->isEditing());
    EXPECT_EQ(user.take(), "");
}

TEST_F(ImportInProgram, TellsOfAllDoubtfulNumbersAtOnce)
{
    replaceFile(file, dbfOf({{"SKROT", 'C', 5}, {"NIP", 'C', 10}}, {{"Cis", "1111111112"}, {"Buk", "1111111113"}}));
    TLForm &window = open("actKontrahenci");
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    import(window, {"SKROT -> Skrot", "NIP -> Nip"});
    ASSERT_EQ(user.texts().size(), 4) << user.take();
    EXPECT_TRUE(user.texts()[2].startsWith("D Liczba ostrzeżeń: 2."));
}

TEST_F(ImportInProgram, DoesNotOfferToDeleteWhatAWindowKeeps)
{
    TLForm &window = open("actKontrahenci");
    const QScopedValueRollback keeps(window.CanDelete, false);
    for (const char *name : {"Cis", "Buk"}) {
        replaceFile(file, dbfOf({{"SKROT", 'C', 5}}, {{name}}));
        user.answer(Answer::Yes);
        user.answer(Answer::Yes);
        import(window, {"SKROT -> Skrot"});
    }
    EXPECT_FALSE(user.take().contains("Usunąć"));
    EXPECT_EQ(window.Table->recordCount(), 2);
}

TEST_F(ImportInProgram, FoundsFirmsWithTheirAccounts)
{
    replaceFile(file,
                dbfOf({{"NAZWA", 'C', 5}, {"KONTO", 'C', 26}},
                      {{"CIS", "61109010140000071219812874"}, {"BUK", ""}, {"IWA", "27114020040000300201355387"}}));
    for (int question = 0; question < 3; ++question)
        user.answer(Answer::Yes);
    import(open("actFirmy"), {"NAZWA -> Nazwa"}, [](TImportDbfF &dialog) {
        dialog.findChild<QComboBox *>()->setCurrentText("KONTO");
    picture(dialog, "import-firms");
});
EXPECT_EQ(user.texts().value(1), "? W oknie FIRMY jest już 1 pozycji. Kontynuować?");
EXPECT_EQ(user.texts().last(), "I OK. Import zakończony pomyślnie");
EXPECT_EQ(database()
              .value(R"(SELECT group_concat(f."Nazwa"||' '||f."Katalog"||' '||ifnull(substr(a."Konto",-4),'-'))
                            FROM bin."FIRM" f LEFT JOIN bin."BANKACC" a ON a."@IFirma"=f."@I" AND a."Nazwa"='Główny'
                            WHERE f."@I">1)")
              .toString(),
          "CIS DANE.2 2874,BUK DANE.3 -,IWA DANE.4 5387");
EXPECT_TRUE(pathExists(session().databaseFolder + "/DANE.4"));
}
