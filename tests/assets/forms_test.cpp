#include "assets/assets.h"
#include "assets/forms/assetforms.h"
#include "base/codepages.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "data/dm.h"
#include "templates/documents.h"
#include <QDir>

using enum OperationKind;
using testing::HasSubstr;
using testing::Not;

namespace {

struct AssetForms : Assets {
    AssetForms()
    {
        database().exec(R"(UPDATE bin."FIRM" SET "NazwaPelna"='Młyn "Pod Lipą" s.c. <Łódź>')");
        database().exec(R"(INSERT INTO firm."LOKAL"("@I","Nazwa","@UC") VALUES(1,'Hala',0))");
        DM().FirmT.EnsureOpen();
        dataModule<TKDM>().KontrT.EnsureOpen();
        RegisterFixedAssetTemplates();
        assets.append();
        assets["Nazwa"] = "Prasa & <tłok>\r\nhydrauliczna";
        assets["@I_KST"] = 741;
        assets["@I_Lokalizacji"] = 1;
        assets["Wartosc poczatkowa"] = 12000;
        assets["Charakterystyka"] = "Nacisk 40 t";
        assets.post();
    }
    /// The text of the page, with its markup. It is kept where LIDVAR_PICTURES says so.
    static std::string print(int form, const QzTable &shown)
    {
        const Printout printout = PrintDocument(form, {}, &shown);
        const QByteArray page = readFile(printout.firstFile());
        if (const QString folder = qEnvironmentVariable("LIDVAR_PICTURES"); !folder.isEmpty()) {
            QDir().mkpath(folder);
            replaceFile(folder + QString("/form%1.htm").arg(form), page);
        }
        return decodeWin1250(page).replace(QChar::Nbsp, u'~').replace("&nbsp;", "~").toStdString();
    }
};

} // namespace

TEST_F(AssetForms, EveryTagOfAStandardLayoutIsKnown)
{
    for (const int form : {AssetForm::OT, AssetForm::LT, AssetForm::PT, AssetForm::KS, AssetForm::WT}) {
        const auto document = findDocument(form);
        EXPECT_NO_THROW(document->check(document->standardLayout(), "")) << form;
    }
}

TEST_F(AssetForms, OTShowsTheDocumentsOfItsOperation)
{
    for (const char *number : {"FV 1", "FV 2"}) {
        documents.append();
        documents["Nr dowodu"] = number;
        documents["Kwota"] = 7000; // more than the asset is worth: the user says which are its
        documents.post();
    }
    operations.edit();
    module.tblOperDok.append();
    module.tblOperDok["@IDoc"] = documents["@I"];
    user.answer(Answer::No); // it is worth 12 000 all the same
    module.tblOperDok.post();
    operations.post();
    const std::string page = print(AssetForm::OT, operations);
    for (const char *text : {"OT/1", "Prasa &amp; &lt;tłok&gt;<BR>hydrauliczna", "741/1", "Hala", "FV 2", "12~000,00",
                             "Liniowa", "Młyn &quot;Pod Lipą&quot; s.c. &lt;Łódź&gt;"})
        EXPECT_THAT(page, HasSubstr(text));
    for (const char *text : {"FV 1", "Amortyzacja podatkowa", "Amortyzacja bilansowa", "#S"})
        EXPECT_THAT(page, Not(HasSubstr(text)));
}

TEST_F(AssetForms, LTOfASaleListsItsDocuments)
{
    documents.append();
    documents["Rodzaj"] = 1;
    documents["Nr dowodu"] = "FS <7>";
    documents["Kwota"] = 9000;
    documents.post();
    user.answer(Answer::Yes);
    addOperation(Sale, day("5.3.2014"));
    const std::string page = print(AssetForm::LT, operations);
    for (const char *text : {"SPRZEDAŻ ŚRODKA TRWAŁEGO", "Dokumenty sprzedaży", "Nabywca", "FS &lt;7&gt;",
                             "<B>9~000,00</B>", "Wartość sprzedaży"})
        EXPECT_THAT(page, HasSubstr(text));
    operations.remove();
    operations.append();
    operations["Rodzaj"] = int(Liquidation);
    operations["Data"] = day("5.3.2014");
    operations["Przyczyny likwidacji"] = "Pożar\r\nhali";
    user.answer(Answer::Yes);
    operations.post();
    const std::string other = print(AssetForm::LT, operations);
    for (const char *text : {"LIKWIDACJA ŚRODKA TRWAŁEGO", "Wartość księgowa", "Pożar<BR>hali"})
        EXPECT_THAT(other, HasSubstr(text));
    EXPECT_THAT(other, Not(HasSubstr("Dokumenty")));
    operations.remove();
    user.answer(Answer::Yes);
    addOperation(Transfer, day("5.3.2014"));
    EXPECT_THAT(print(AssetForm::PT, operations), HasSubstr("PROTOKÓŁ PRZEKAZANIA-PRZYJĘCIA"));
}

TEST_F(AssetForms, WTShowsValuesBeforeAndAfter)
{
    addOperation(Improvement, day("20.2.2014"), 2000);
    const std::string page = print(AssetForm::WT, operations);
    for (const char *text :
         {"ULEPSZENIE ŚRODKA TRWAŁEGO - modernizacja", "12~000,00", "14~000,00", "2~000,00", "Dokumenty zakupu"})
        EXPECT_THAT(page, HasSubstr(text));
    addOperation(Correction, day("21.2.2014"), -500);
    for (const char *text : {"Korekta", "14~000,00", "13~500,00", "Dokumenty zakupu", "Dostawca/Wykonawca"})
        EXPECT_THAT(print(AssetForm::WT, operations), HasSubstr(text));
}

/// An improvement can be typed after a later one, and a filter of the list takes nothing out of the history.
TEST_F(AssetForms, TheHistoryGoesByDates)
{
    addOperation(Improvement, day("20.6.2014"), 2000);
    addOperation(Improvement, day("15.5.2014"), 1000);
    const std::string page = print(AssetForm::WT, operations);
    EXPECT_THAT(page, HasSubstr("13~000,00"));
    EXPECT_THAT(page, Not(HasSubstr("14~000,00"))) << "before it there was only the acceptance";
    operations.ApplyFilterText("[Rodzaj]=3");
    const QString card = QString::fromStdString(print(AssetForm::KS, assets));
    const auto history = card.indexOf("Amort. rocznie"), may = card.indexOf("13~000,00", history),
               june = card.indexOf("15~000,00", history);
    EXPECT_TRUE(0 < may && may < june) << may << ' ' << june;
    EXPECT_TRUE(card.contains("Data: 20-06-2014"));
}

TEST_F(AssetForms, KSTellsTheHistoryOfTheValueInEachTrack)
{
    addOperation(Move, day("1.2.2014"));
    addOperation(Improvement, day("20.2.2014"), 6000);
    std::string page = print(AssetForm::KS, assets);
    for (const char *text : {"Modernizacja", "18~000,00", "300,00", "3~600,00", "Data: 20-02-2014"})
        EXPECT_THAT(page, HasSubstr(text));
    EXPECT_THAT(page, Not(HasSubstr("Zmiana lokalizacji")));
    EXPECT_THAT(page, Not(HasSubstr("Amortyzacja podatkowa")));

    assets.edit();
    assets["Oddzielna amortyzacja"] = true;
    assets.post();
    operations.last();
    operations.edit();
    operations["Wartosc P"] = 3000;
    operations.post();
    page = print(AssetForm::KS, assets);
    for (const char *text : {"Amortyzacja bilansowa", "Amortyzacja podatkowa", "15~000,00", "250,00"})
        EXPECT_THAT(page, HasSubstr(text));

    database().exec(R"(UPDATE firm."ST" SET "@IKonto"=NULL)");
}
