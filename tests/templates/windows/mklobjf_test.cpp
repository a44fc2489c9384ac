#include "base/codepages.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "data/dm.h"
#include "print/windows/pageseef.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "templates/windows/layouteditor.h"
#include "templates/windows/mklobjf.h"
#include "ui/dialogs/paneldialog.h"
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTreeWidget>

// "Makiety dokumentów", used by keyboard.

namespace {

class Manager : public testing::Test, PrintoutViewer {
protected:
    Manager() : m_before(setPrintoutViewer(this))
    {
        DM();
        dataModule<TKDM>();
    }
    ~Manager() override { setPrintoutViewer(m_before); }

    void open()
    {
        window = std::make_unique<TMKLObjF>();
        showAndActivate(*window);
    }
    /// Presses a key that opens a dialog, and works in it.
    template <class Dialog> void in(Qt::Key key, const std::function<void(Dialog &)> &work)
    {
        inDialog<Dialog>([&](Dialog &dialog) {
            work(dialog);
            EXPECT_FALSE(dialog.isVisible());
            if (dialog.isVisible())
                dialog.QDialog::done(0);
        });
        press(key);
        showAndActivate(*window);
    }
    static QStringList rows(const QTreeWidget &list)
    {
        QStringList lines;
        for (int row = 0; row < list.topLevelItemCount(); ++row) {
            QStringList cells;
            for (int column = 0; column < list.columnCount(); ++column)
                cells << list.topLevelItem(row)->text(column);
            lines << (list.currentIndex().row() == row ? ">" : "") + cells.join(u'|');
        }
        return lines;
    }

    OpenDatabase db;
    ScriptedMessages user;
    std::unique_ptr<TMKLObjF> window;
    QString previewed;

private:
    void show(Printout printout) override { previewed = decodeWin1250(readFile(printout.firstFile())); }
    void print(Printout) override { }
    PrintoutViewer *m_before;
};

} // namespace

TEST_F(Manager, DocumentsAreMadeRenamedAndDeleted)
{
    open();
    for (const Qt::Key key : {Qt::Key_F6, Qt::Key_Delete, Qt::Key_Tab, Qt::Key_Insert, Qt::Key_F2, Qt::Key_Tab})
        press(key); // nothing to work on
    in<PanelDialog>(Qt::Key_Insert, [&](PanelDialog &dialog) {
        dialog.okButton->click();
        EXPECT_EQ(user.take(), "E Podaj nazwę dokumentu.");
        type("Umowa");
        click(dialog, "Kontrahenci");
        picture(dialog, "makiety-dokument");
        dialog.okButton->click();
    });
    EXPECT_EQ(rows(*window->DocumentList), QStringList(">Umowa|900|Menu główne - Raporty, Kontrahenci"));
    EXPECT_EQ(rows(*window->LayoutList), QStringList(">Standard|0900.mkl|Tak|Tak"));

    storeOwnDocument({900, "Umowa", {"MEN", "POJ"}});
    press(Qt::Key_Tab);
    in<PanelDialog>(Qt::Key_Return, [&](PanelDialog &dialog) {
        press(Qt::Key_End);
        type(" najmu");
        click(dialog, "Menu główne - Raporty");
        dialog.okButton->click();
    });
    EXPECT_EQ(rows(*window->DocumentList), QStringList(">Umowa najmu|900|Pojazdy"))
        << "a window that isn't offered stays";

    user.answer(Answer::No);
    user.answer(Answer::Yes);
    press(Qt::Key_Delete);
    EXPECT_TRUE(findDocument(900));
    press(Qt::Key_Delete);
    EXPECT_EQ(rows(*window->DocumentList) + rows(*window->LayoutList), QStringList());
}

TEST_F(Manager, ALayoutIsWrittenCheckedAndChosen)
{
    storeOwnDocument({.name = "Umowa", .windows = {"KON"}});
    storeOwnDocument({.name = "Wezwanie", .windows = {"F", "MEN"}});
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Regon") VALUES(1,'NASZA','123'))");
    open();
    press(Qt::Key_Tab);
    in<LayoutEditor>(Qt::Key_Insert, [&](LayoutEditor &editor) {
        const auto *text = editor.findChild<QPlainTextEdit *>();
        type("Krótka");
        press(Qt::Key_Return);
        type("#Regon#");
        press(Qt::Key_F9);
        EXPECT_EQ(user.take(), "E Błąd składni - nieznany tag (#Regon#) w makiecie 0900_2.mkl dokumentu Umowa");
        EXPECT_EQ(text->textCursor().selectedText(), "#Regon#");
        user.answer(Answer::No);
        press(Qt::Key_S, Qt::ControlModifier);
        EXPECT_TRUE(user.take().endsWith("Zapisać makietę mimo to?"));

        press(Qt::Key_G, Qt::AltModifier);
        type("regon");
        press(Qt::Key_Down); // behind "Regon" stands "Data REGON"
        press(Qt::Key_Up);
        picture(editor, "makiety-edytor");
        press(Qt::Key_Return);
        type("!");
        press(Qt::Key_F9);
        EXPECT_EQ(user.take(), "I Makieta nie zawiera błędów.");
        press(Qt::Key_F2);
        EXPECT_TRUE(previewed.contains("</P>\n123!\n")) << previewed;
        EXPECT_EQ(layoutFiles(900).size(), 1) << "not stored yet";

        inDialog<TPageSeeF>([](TPageSeeF &page) {
            click(page, "Po&zioma");
            page.accept();
        });
        click(editor, "&Ustawienia strony...");
        click(editor, "Stop&ka");
        click(editor, "&Zapisz");
    });
    const Layout stored = loadLayout(900, "0900_2.mkl");
    EXPECT_TRUE(stored.text.contains("\n#F_Regon#!\n") && stored.page.landscape && stored.header && !stored.footer);
    press(Qt::Key_Space);
    EXPECT_EQ(rows(*window->LayoutList), QStringList({"Standard|0900.mkl||Tak", ">Krótka|0900_2.mkl|Tak|Tak"}));
    picture(*window, "makiety");

    user.answer(Answer::Yes);
    press(Qt::Key_Delete);
    saveLayout(900, freeLayoutFile(900), {});
    EXPECT_EQ(activeLayoutFile(900), "0900.mkl");
}

TEST_F(Manager, TypedTextIsNotLostUnasked)
{
    storeOwnDocument({.name = "Umowa"});
    const Layout first = loadLayout(900, "0900.mkl");
    saveLayout(900, "0900.mkl", {.text = QString("a") + QChar::Nbsp + "b\n"});
    open();
    press(Qt::Key_Tab);
    in<LayoutEditor>(Qt::Key_F6, [](LayoutEditor &) { press(Qt::Key_Escape); });
    for (const Answer answer : {Answer::No, Answer::Yes})
        in<LayoutEditor>(Qt::Key_F6, [&](LayoutEditor &editor) {
            type("x");
            user.answer(Answer::Cancel);
            press(Qt::Key_Escape);
            EXPECT_TRUE(editor.isVisible());
            user.answer(answer);
            editor.close();
        });
    EXPECT_EQ(loadLayout(900, "0900.mkl").text, QString("xa") + QChar::Nbsp + "b\n");

    user.answer(Answer::Yes);
    press(Qt::Key_Delete);
    EXPECT_EQ(loadLayout(900, "0900.mkl"), first) << "the standard one starts anew";
}

TEST_F(Manager, OfADocumentOfTheProgramOnlyCopiesAreChanged)
{
    struct Note : TMKL {
        Note() : TMKL(740, "Nota korygująca", "_nk") { }
        QStringList Body() const override { return {"nota"}; }
    };
    RegisterDocument(std::make_shared<Note>());
    const auto gone = qScopeGuard([] { programDocuments().clear(); });
    open();
    for (const Qt::Key key : {Qt::Key_F6, Qt::Key_Delete, Qt::Key_Tab, Qt::Key_F6, Qt::Key_Delete})
        press(key);
    in<LayoutEditor>(Qt::Key_Insert, [](LayoutEditor &editor) {
        type("Moja");
        press(Qt::Key_Return);
        type("moja");
        click(editor, "&Zapisz");
    });
    press(Qt::Key_Space);
    EXPECT_TRUE(readFile(PrintDocument(740).firstFile()).contains("nota\nmoja"));
}
