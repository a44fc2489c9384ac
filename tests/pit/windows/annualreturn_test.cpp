// From the books of a year to what the tax office gets.

#include "base/files.h"
#include "edecl/pit28.h"
#include "edecl/pit36l.h"
#include "pit/annual.h"
#include "pit/owner_fixture.h"
#include "pit/statements.h"
#include "pit/windows/annualoptions.h"
#include "print/forms/declarations.h"
#include "support/windows.h"
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class YearsEnd : public OwnerYear {
protected:
    YearsEnd()
    {
        setToday("15.1.2014");
        exec(R"(UPDATE bin."PARAM" SET "Od"='2010-01-01',"Do"='2013-12-31')");
        insert(R"("URZSKARB"("@I","Nazwa","Kod") VALUES(5,'US Wola','1435'))");
        insert(R"("KRAJ"("@I","Nazwa","Kod") VALUES(5,'Polska','PL'))");
        exec(R"(UPDATE bin."OWNERS" SET "@IUrządSkarbowy"=5,"NIP"='5260250274',"PESEL"='70010112341',
                  "Data urodzenia"='1970-01-01',"Z @IKraj"=5,"Województwo"=6,"Z Województwo"=6,"Z Powiat"='Warszawa',
                  "Z Gmina"='Wola',"Z Ulica"='Polna',"Z Nr Domu_7"='1',"Z Miejscowość"='Warszawa',
                  "Z Kod pocztowy"='01-001',"Z Poczta"='Warszawa')");
        insert(R"("PITTYPE"("@I","@IOwner","Od","Pit5L") VALUES(1,1,'2010-01-01',1))");
        addFirm(1, Books::Ledger);
        addFirm(2, Books::LumpSum);
        exec(R"(UPDATE bin."FIRM" SET "NazwaPelnaPIT"='Żak i syn',"RodzajDzialalnosci"='handel',"NIP"='5260250274',
                  "Regon"='012100784',"MiejsceDzialalnosci"='Warszawa')");
        for (int firm = 1; firm <= 2; ++firm)
            addShare(firm, 100, "1.1.2013");
        book(1, "10.3.2013", {{7, "50000"}, {13, "20000"}});
        book(2, "10.3.2013", {{0, "10000"}});
    }
    Row december(TaxKind kind) const
    {
        TaxYear year(owner, kind, 2013);
        year.gather();
        return year.rows().last();
    }
    static std::string written(void (*write)(const QString &, const Declaration &), const Declaration &declaration)
    {
        const QTemporaryDir folder;
        write(folder.filePath("x"), declaration);
        return readFile(folder.filePath("x")).toStdString();
    }
};

} // namespace

TEST_F(YearsEnd, TheLinearTaxIsPrintedAndSent)
{
    const Declaration declaration = annualDeclaration(december(TaxKind::Pit5L));
    for (const int kind : {PrintKind::Pit36L, PrintKind::PitB}) {
        Printout printout(kind);
        PrintDeclaration(printout, declaration);
        EXPECT_THAT(readFile(printout.firstFile()).toStdString(), HasSubstr("5260250274")) << kind;
    }
    const std::string xml = written(MakeEPit36L, declaration);
    EXPECT_THAT(xml, HasSubstr(">50000.00</")); // revenue
    EXPECT_THAT(xml, HasSubstr(">5700</")); // 19 % of 30,000
    EXPECT_EQ(user.take(), "");
}

/// The return would contradict itself: the sum has it, and so must the list of months.
TEST_F(YearsEnd, TheAdvanceTypedForDecemberStandsAmongTheMonths)
{
    book(1, "10.12.2013", {{7, "1000"}});
    Declaration declaration = annualDeclaration(december(TaxKind::Pit5L));
    EXPECT_EQ(declaration.months[11]->advance, 190);
    inDialog<QDialog>([](QDialog &dialog) {
        for (const QLabel *label : dialog.findChildren<QLabel *>())
            if (label->text().trimmed() == "w tym za grudzień")
                static_cast<QLineEdit *>(label->buddy())->setText("7");
        dialog.accept();
    });
    ASSERT_TRUE(askAnnualOptions(declaration, true, nullptr));
    EXPECT_EQ(declaration.months[11]->advance, 7);
    EXPECT_THAT(written(MakeEPit36L, declaration), HasSubstr(">7</"));
}

/// Until 2011 December's advance wasn't paid apart.
TEST_F(YearsEnd, NoAdvanceOfAnOldDecemberStandsApart)
{
    exec(R"(UPDATE bin."UDZIAL" SET "Od"='2011-01-01')");
    book(1, "10.12.2011", {{7, "1000"}});
    TaxYear year(owner, TaxKind::Pit5L, 2011);
    year.gather();
    ASSERT_EQ(year.rows().last()["Z_miesiac"].asCurrency(), 190);
    Declaration declaration = annualDeclaration(year.rows().last());
    inDialog<QDialog>([](QDialog &dialog) {
        picture(dialog, "pit36l-2011");
        for (const QLabel *label : dialog.findChildren<QLabel *>())
            if (label->text().trimmed() == "w tym za grudzień")
                for (const char *button : {"", "Do&myślne"}) {
                    if (*button)
                        click(dialog, button);
                    const auto *advance = static_cast<QLineEdit *>(label->buddy());
                    EXPECT_EQ(advance->text(), "0,00");
                    EXPECT_NE(advance->palette().color(QPalette::Text), Qt::red);
                }
        dialog.accept();
    });
    EXPECT_TRUE(askAnnualOptions(declaration, true, nullptr));
}

TEST_F(YearsEnd, TheLumpSumIsPrintedAndSent)
{
    const Declaration declaration = annualDeclaration(december(TaxKind::Pit28));
    for (const int kind : {PrintKind::Pit28, PrintKind::Pit28A, PrintKind::LumpSumDue}) {
        Printout printout(kind);
        PrintDeclaration(printout, declaration);
        EXPECT_NE(printout.firstFile(), "") << kind;
    }
    EXPECT_THAT(written(makeEPit28, declaration), HasSubstr(">300</")); // 3 % of 10,000
    EXPECT_EQ(user.take(), "");
}
