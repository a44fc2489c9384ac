#include "edecl/windows/ordzu.h"

#include "print/printout.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QFile>
#include <QPlainTextEdit>

namespace {

/// Reads what would be shown.
struct Reader : PrintoutViewer {
    Reader() : before(setPrintoutViewer(this)) { }
    ~Reader() override { setPrintoutViewer(before); }
    void show(Printout printout) override
    {
        QFile page(printout.firstFile());
        EXPECT_TRUE(page.open(QIODevice::ReadOnly));
        shown << plainText(QString::fromLatin1(page.readAll()));
    }
    void print(Printout) override { }

    PrintoutViewer *before;
    QStringList shown;
};

} // namespace

TEST(OrdZu, PrintsTheReasonAndRemembersIt)
{
    OpenDatabase open;
    ScriptedMessages user;
    Reader reader;
    Declaration declaration;
    declaration.row = {{"Rok", 2013}, {"Miesiac", 3}};
    declaration.taxpayer.fullName = "ZABA";

    inDialog([](QWidget &dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Uzasadnienie przyczyn korekty");
        type("Faktura 12 <kopia>"); // over the hint, which is marked
        picture(dialog, "ordzu");
        click(dialog, "&OK");
    });
    printOrdZu("VAT7", declaration);
    ASSERT_EQ(reader.shown.size(), 1);
    EXPECT_TRUE(reader.shown[0].contains("ZABA") && reader.shown[0].contains("Faktura 12 <kopia>"));

    inDialog([](QWidget &dialog) {
        EXPECT_EQ(dialog.findChild<QPlainTextEdit *>()->toPlainText(), "Faktura 12 <kopia>");
        click(dialog, "&Anuluj");
    });
    printOrdZu("VAT7", declaration);
    EXPECT_EQ(reader.shown.size(), 1) << "declined";
}
