#include "cash/statements/samplefirm.h"
#include "cash/statements/windows/impkasa.h"
#include "cash/statements/windows/impkasaaskkontr.h"
#include "cash/statements/windows/impkasakontr.h"
#include "core/settings.h"
#include "data/dm.h"
#include "support/accesskeys.h"
#include "support/windows.h"
#include <QLineEdit>
#include <gmock/gmock.h>

namespace {

struct ImportWindow : SampleFirm {
    ImportWindow()
    {
        userIni(1).open(session().binFile("user1.ini"));
        DM().FirmT.EnsureOpen();
    }
    ~ImportWindow() override { userIni(1).close(); }

    /// Reads a sample; `meanwhile` prepares what happens in the dialogs that follow.
    static void read(
        const QString &file, const std::function<void()> &meanwhile = [] {})
    {
        inDialog<TfrmImpKasa>([=](TfrmImpKasa &window) {
            window.findChild<QLineEdit *>()->setText('"' + QString(SAMPLES "files/") + file + '"');
            picture(window, "import-" + file);
            EXPECT_EQ(doubledNow(window), "");
            meanwhile();
            click(window, "&Start");
            if (window.isVisible())
                click(window, "&Zakończ");
        });
    }
    static std::string contractorsOfItems()
    {
        return stored(
            R"(SELECT c."Skrot" FROM firm."KP" k JOIN firm."KONTRAH" c ON c."@I"=k."@IKontrah" ORDER BY k."@I")");
    }
};

} // namespace

TEST(TfrmImpKasa, ShowsWhatWillHappenAndAsksWhoPaid)
{
    ImportWindow firm;
    const int report = SampleFirm::reportOf("MULTI", "2013-01-01", "2013-01-31");
    ScriptedMessages user;
    const auto chooseContractor = [&](TfrmImpKasaKontr &dialog) {
        picture(dialog, "contractor");
        EXPECT_EQ(doubledNow(dialog), "");
        click(dialog, "&Wybierz");
        EXPECT_EQ(user.take(),
                  "W W podanym pliku znajdują się transakcje z bankomatu. Do tych transakcji zostanie "
                  "przypisane kontrahent tymczasowy.\nE Nieokreślony kontrahent");
        type("MUE");
        press(Qt::Key_Enter); // chosen, and on to the tax number
        showAndActivate(dialog);
        press(Qt::Key_Enter);
        picture(dialog, "contractor-chosen");
        EXPECT_EQ(dialog.focusWidget()->property("text").toString(), "&Wybierz");
        click(dialog, "&Wybierz");
    };
    const auto preview = [&](QDialog &dialog) {
        picture(dialog, "preview");
        EXPECT_EQ(doubledNow(dialog), "");
        inDialog<TfrmImpKasaAskKontr>([&](TfrmImpKasaAskKontr &asking) {
            picture(asking, "unidentified");
            EXPECT_EQ(doubledNow(asking), "");
            inDialog<TfrmImpKasaKontr>(chooseContractor);
            click(asking, "&Utwórz");
        });
        EXPECT_EQ(ImportWindow::contractorsOfItems(), "") << "nothing is written before all is answered";
        press(Qt::Key_Enter);
    };
    ImportWindow::read("mt940-b.txt", [&] { inDialog<QDialog>(preview); });
    TfrmImpKasa::Execute(report, "Multibank (MT940)", nullptr);
    EXPECT_EQ(user.take(),
              "W Saldo końcowe wyciągu z 17-01-2013 to 13 973,02, a raport ma na ten dzień -1 744,99 (różnica "
              "15 718,01).\r\rSprawdź stan początkowy raportu, pozycje wpisane ręcznie i czy odczytano wszystkie "
              "wcześniejsze wyciągi.\n"
              "W Uwaga! W trakcie importu program nie mógł zidentyfikować niektórych kontrahentów. Pozycje te "
              "zostały przypisane do specjalnego kontrahenta o nazwie NIEZNANY (IMPORT PŁATNOŚCI).\r\rAby "
              "księgowania i rozrachunki były poprawne, należy w tych pozycjach wpisać odpowiedniego "
              "kontrahenta.\r\rZaimportowano 5 (w tym 1 z niezidentyfikowanym kontrahentem), pominięto 0 "
              "pozycji.\r\rZapłaty trzeba jeszcze połączyć z dokumentami: w oknie kontrahentów, menu okna (F3), "
              "\"Rozrachunki\", \"Skojarz\".");
    EXPECT_EQ(ImportWindow::contractorsOfItems(), "ŻÓŁW\nNieznany (import płatności)\nMUELLER\nŻÓŁW\nURZĄD SKARBOWY");

    ImportWindow::read("mt940-b.txt");
    TfrmImpKasa::Execute(report, "Multibank (MT940)", nullptr);
    EXPECT_EQ(user.take(), "I OK. Import zakończony pomyślnie.\r\rZaimportowano 0, pominięto 5 pozycji.");

    ImportWindow::read("mt940-cut.sta");
    TfrmImpKasa::Execute(report, "Multibank (MT940)", nullptr);
    EXPECT_THAT(user.take().toStdString(), testing::StartsWith("E Błąd. Import przerwany.\rLiczba zaimportowanych"));
}

TEST(TfrmImpKasa, ReadsWholeReports)
{
    ImportWindow firm;
    ScriptedMessages user{Answer::No};
    ImportWindow::read("kasa-cut.buf");
    TfrmImpKasa::Execute("Import z programu KORVAN - Quendra", nullptr);
    EXPECT_EQ(user.take(),
              "? Przed importem raportów kasowych i bankowych należy wykonać import faktur i PZ. Wykonano już "
              "taki import?");
    user.answer(Answer::Yes);
    ImportWindow::read("kasa-cut.buf", [] {
        inDialog<QDialog>([](QDialog &dialog) {
            picture(dialog, "preview-reports");
            click(dialog, "&Tak");
        });
    });
    TfrmImpKasa::Execute("Import z programu KORVAN - Quendra", nullptr);
    EXPECT_EQ(user.texts().last(),
              "E Błąd. Import przerwany.\rZaimportowano 1 raport. Pominięto 0 raportów.\r\rBłędny "
              "format pliku.\rPlik jest niekompletny.\rLinia nr: 13");
}
