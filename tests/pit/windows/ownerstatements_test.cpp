// What an owner writes to his tax office.

#include "pit/ownerletters.h"
#include "pit/windows/ownerstatements.h"

#include "base/codepages.h"
#include "base/files.h"
#include "core/settings.h"
#include "data/dm.h"
#include "pit/owner_fixture.h"
#include "print/printout.h"
#include "support/windows.h"
#include <QCheckBox>
#include <QDialog>
#include <QLineEdit>

namespace {

class OwnerStatements : public OwnerYear, public PrintoutViewer {
protected:
    OwnerStatements()
    {
        OpenDatabase::setUser(1, true);
        userIni(1).open(session().binFile("user1.ini"));
        DM().OwnerT.EnsureOpen();
        registerOwnerLetters();
        insert(R"("PITTYPE"("@I","@IOwner","Od","Pit5L") VALUES(1,1,'2020-01-01',1))");
        addFirm(1, Books::Ledger);
        addFirm(2, Books::LumpSum);
        before = setPrintoutViewer(this);
    }
    ~OwnerStatements() override
    {
        setPrintoutViewer(before);
        userIni(1).close();
    }
    void show(Printout printout) override
    {
        pages.clear();
        for (const PrintoutPage &page : printout.documents().front().pages)
            pages << decodeWin1250(readFile(page.file));
    }
    void print(Printout) override { }

    QStringList pages;
    PrintoutViewer *before;
};

} // namespace

TEST_F(OwnerStatements, TheStatementTellsHowEachBusinessIsTaxed)
{
    addShare(1, 100, "1.1.2021");
    addShare(2, 100, "1.1.2021");
    inDialog<QDialog>([](QDialog &dialog) { click(dialog, "&OK"); });
    printFormOfTaxationStatement(nullptr);
    ASSERT_EQ(pages.size(), 1);
    for (const char *text : {"Jan Żak", "w roku 2021", "podatkiem liniowym 19%", "ryczałtem od"})
        EXPECT_TRUE(pages[0].contains(text)) << text;
    EXPECT_FALSE(pages[0].contains("FIRMA 1"));
    exec(R"(UPDATE bin."PITTYPE" SET "Pit5L"=0)");
    inDialog<QDialog>([](QDialog &dialog) { click(dialog, "&OK"); });
    printFormOfTaxationStatement(nullptr);
    EXPECT_TRUE(pages[0].contains("na zasadach ogólnych, wg skali"));
    EXPECT_FALSE(pages[0].contains("podatkiem liniowym"));
    exec(R"(UPDATE bin."PITTYPE" SET "Pit5L"=1)");

    inDialog<QDialog>([](QDialog &dialog) {
        picture(dialog, "form-of-taxation");
        for (QCheckBox *box : dialog.findChildren<QCheckBox *>())
            box->click();
        click(dialog, "&OK");
    });
    printFormOfTaxationStatement(nullptr);
    ASSERT_EQ(pages.size(), 2) << "a page for each business";
    EXPECT_TRUE(pages[0].contains("FIRMA 1 - podatkiem liniowym 19%"));
    EXPECT_TRUE(pages[1].contains("FIRMA 2 - ryczałtem od"));
}

TEST_F(OwnerStatements, TheRequestNamesItsPurpose)
{
    EXPECT_THROW(printNoArrearsRequest(nullptr), Error) << "no business";
    addShare(1, 100, "1.1.2021");
    inDialog<QDialog>([](QDialog &dialog) {
        picture(dialog, "no-arrears");
        dialog.findChild<QLineEdit *>()->setText("kredyt <A&B>");
        click(dialog, "&Ok");
    });
    printNoArrearsRequest(nullptr);
    ASSERT_EQ(pages.size(), 1);
    EXPECT_TRUE(pages[0].contains("w celu: kredyt &lt;A&amp;B&gt;"));
}
