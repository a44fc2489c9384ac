#include "app/program.h"
#include "base/codepages.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "core/session.h"
#include "data/dm.h"
#include "templates/windows/mklobjf.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/tlform.h"
#include <QDirIterator>
#include <QMenuBar>
#include <QPushButton>

// A document of the user's own, from its making to the preview.

namespace {

QMenu *submenu(const QWidget &parent, const QString &title)
{
    for (QAction *entry : parent.actions())
        if (entry->text() == title && entry->isVisible())
            return entry->menu();
    return nullptr;
}

/// The page that the preview shows; closes it.
QString previewed(const QString &pictureName)
{
    TBrowseF *shown = preview();
    if (!shown)
        return {};
    picture(*shown, pictureName);
    QDirIterator pages(session().tempFolder, {"_wl*.htm"}, QDir::Files, QDirIterator::Subdirectories);
    const QString page = decodeWin1250(readFile(pages.next()));
    shown->close();
    return page;
}

} // namespace

using OwnDocuments = Program;

TEST_F(OwnDocuments, ArePrintedFromTheMenusAtOnce)
{
    start();
    DM().FirmT.cancel(); // the card of the first firm stands open

    QMenu *reports = submenu(*window->menuBar(), "Rapor&ty");
    const auto inReports = [&] {
        Q_EMIT reports->aboutToShow();
        return submenu(*reports, "&Dokumenty własne");
    };
    EXPECT_FALSE(inReports());

    inDialog<TMKLObjF>([](TMKLObjF &manager) {
        inDialog<PanelDialog>([](PanelDialog &dialog) {
            type("Umowa A&B");
            click(dialog, "Kontrahenci");
            dialog.okButton->click();
        });
        press(Qt::Key_Insert);
        click(manager, "Pod&gląd");
        EXPECT_TRUE(previewed("makiety-podglad").contains("UMOWA A&amp;B"));
        manager.close();
    });
    ASSERT_TRUE(WindowRegistry::instance().open("actMakiety"));
    ASSERT_TRUE(inReports());
    EXPECT_EQ(inReports()->actions().first()->text(), "Umowa A&&B");
    inReports()->actions().first()->trigger();
    EXPECT_TRUE(previewed("makiety-z-menu").contains("Pełna nazwa Twojej Firmy"));

    QzTable &contractors = dataModule<TKDM>().KontrT;
    for (const QString name : {"ALFA", "BETA", "GAMMA"}) {
        contractors.append();
        contractors["Skrot"] = name;
        contractors["Dane"] = name + " sp. z o.o.\r\nul. Długa 1\r\n90-001 Łódź";
        contractors.post();
    }
    storeLayout(900, freeLayoutFile(900),
                {.description = "Lista", .text = "#LOOP Kontrahenci##KON_Skrót_nazwy#,#ENDLOOP#"});
    ASSERT_TRUE(WindowRegistry::instance().open("actKontrahenci"));
    auto &list = static_cast<TLForm &>(*WindowRegistry::instance().window("actKontrahenci"));
    contractors.Locate("Skrot", {"BETA"});
    Q_EMIT list.PrintMenu->aboutToShow();
    const auto layouts = submenu(*submenu(*list.PrintMenu, "&Dokumenty własne"), "Umowa A&&B")->actions();
    layouts[0]->trigger();
    EXPECT_TRUE(previewed("makiety-kontrahent").contains("BETA sp. z o.o.<BR>ul. Długa 1"));
    layouts[1]->trigger();
    EXPECT_EQ(previewed("makiety-lista"), "ALFA,BETA,GAMMA,");

    for (const QString code : {"F", "OWN", "PRZY"}) // what a new document starts with has no fault in any window
        EXPECT_NO_THROW({
            const auto document = findDocument(storeOwnDocument({.name = code, .windows = {code}}));
            document->check(document->standardLayout(), {});
            PrintDocument(document->number);
        }) << code;

    deleteLayout(900, "0900_2.mkl"); // by another user, while the menu is open
    layouts[1]->trigger();
    EXPECT_EQ(user.take(), "E Błąd wydruku dokumentu.\rDokument nie ma już makiety Lista.");
    EXPECT_TRUE(window->close());
}
