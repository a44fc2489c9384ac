#include "assets/assets.h"
#include "assets/pages/assetpages.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/srodkitrwale.h"
#include "assets/windows/writeoffdialogs.h"
#include "assets/windows/wyposazenie.h"
#include "base/files.h"
#include "core/usersettings.h"
#include "data/dm.h"
#include "html/htmlpage.h"
#include "support/accesskeys.h"
#include "support/windows.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/entryarea.h"
#include "ui/windows/offerrows.h"
#include <QComboBox>
#include <QLineEdit>
#include <QTabWidget>

// The register of assets, used by keyboard as a bookkeeper does.

struct AssetWindows : Assets {
    AssetWindows() { ApplyUserSettings(session().user()); }
    ~AssetWindows() override
    {
        for (QzTable *table : module.tables())
            if (table->isEditing())
                table->cancel();
        releaseUserSettings();
    }
    template <class Window> static Window *visible()
    {
        for (QWidget *window : QApplication::topLevelWidgets())
            if (auto *found = dynamic_cast<Window *>(window); found && found->isVisible())
                return found;
        return nullptr;
    }
};

TEST_F(AssetWindows, ANewAssetIsTypedAndHasItsPlan)
{
    TfrmST window;
    showAndActivate(window);
    press(Qt::Key_F7);
    type("Prasa hydrauliczna");
    picture(window, "st-entry");
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 12000;
    auto *tabs = window.findChild<QTabWidget *>(QString(), Qt::FindChildrenRecursively);
    for (QTabWidget *pages : window.findChildren<QTabWidget *>())
        if (pages != window.MainPage)
            tabs = pages;
    for (int page = 1; page < tabs->count(); ++page) {
        tabs->setCurrentIndex(page);
        picture(window, QString("st-entry-%1").arg(page));
    }
    press(Qt::Key_PageDown);
    EXPECT_FALSE(assets.isEditing());
    EXPECT_EQ(assets["Planowany odpis"].asCurrency(), 12000);
    picture(window, "st-list");
    press(Qt::Key_Return);
    tabs->setCurrentIndex(1);
    picture(window, "st-view");
    press(Qt::Key_Escape);

    press(Qt::Key_W, Qt::ControlModifier | Qt::ShiftModifier);
    auto *operationsWindow = visible<TfrmOperacjeST>();
    auto *monthsWindow = visible<TfrmAmortST>();
    ASSERT_TRUE(operationsWindow && monthsWindow && visible<TfrmDokST>() && visible<TfrmCzesciST>());
    EXPECT_EQ(monthsWindow->windowTitle(), "AMORTYZACJA - Prasa hydrauliczna");
    picture(*operationsWindow, "operations");
    picture(*monthsWindow, "months");
    picture(*visible<TfrmDokST>(), "documents");
    picture(*visible<TfrmCzesciST>(), "parts");
    showAndActivate(*operationsWindow);
    operationsWindow->LGrid->setFocus();
    press(Qt::Key_Return);
    picture(*operationsWindow, "operation-view");
    press(Qt::Key_Escape);
    press(Qt::Key_F7);
    picture(*operationsWindow, "operation-new");
    operations["Rodzaj"] = int(OperationKind::Sale);
    picture(*operationsWindow, "operation-sale");
    operations.cancel();
    window.close();
    EXPECT_FALSE(visible<TfrmOperacjeST>());
}

TEST_F(AssetWindows, EnterAloneLeadsThroughANewAsset)
{
    database().exec(R"(UPDATE bin."RKST" SET "KST"='741 - Samochody osobowe' WHERE "@I"=741)");
    module.tblRKST.refresh();
    TfrmST window;
    showAndActivate(window);
    press(Qt::Key_Insert);
    const auto enter = [](int times) {
        for (; times > 0; --times)
            press(Qt::Key_Return);
    };
    type("Samochód");
    enter(3); // over the short name and the group
    type("741");
    enter(1);
    EXPECT_EQ(assets["@I_KST"].asInteger(), 741);
    for (int fields = 0; fields < 30 && focused()->objectName() != "Wartosc poczatkowa"; ++fields)
        enter(1);
    type("60000.123");
    enter(1);
    const QPointer<QWidget> amount = focused();
    EXPECT_TRUE(amount->isVisible()) << "the refused amount is on this page";
    window.findChildren<QTabWidget *>().last()->setCurrentIndex(0);
    EXPECT_FALSE(amount->isVisible());
    user.take();
    press(Qt::Key_PageDown);
    EXPECT_TRUE(amount->isVisible()) << "OK leads back to it";
    EXPECT_EQ(user.texts().size(), 1) << user.take().toStdString();
    window.findChildren<QTabWidget *>().last()->setCurrentIndex(0);
    user.answer(Answer::Yes);
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(amount->isVisible()) << "and so does closing";
    user.take();
    press(Qt::Key_A, Qt::ControlModifier);
    type("60000");
    press(Qt::Key_PageDown);
    EXPECT_EQ(assets["Odpis miesieczny"].asCurrency(), 1000);

    press(Qt::Key_A, Qt::ControlModifier | Qt::ShiftModifier);
    auto *list = visible<TfrmAmortST>();
    ASSERT_TRUE(list);
    showAndActivate(*list);
    goToMonth(2014, 3);
    list->LGrid->setCurrentField("Plan");
    list->LGrid->setFocus();
    enter(1);
    type("0");
    enter(2); // over the write-off to the next month
    EXPECT_FALSE(months.isEditing());
    EXPECT_EQ(shown(201402, 201404), "201402 1000.00; 201403 0.00; 201404 1000.00");
    picture(*list, "months-typed");
    window.close();
}

TEST_F(AssetWindows, AMonthIsWrittenOffForAllWhateverTheListShows)
{
    addAsset();
    addAsset(6000, "Wózek");
    user.take();
    assets.PushFilter("[Skrot]='Prasa'");
    user.answer(Answer::Yes);
    inDialog<QDialog>([](QDialog &dialog) {
        picture(dialog, "writeoff-documents");
        press(Qt::Key_Return);
    });
    writeOffAllAssets({2014, 2}, nullptr);
    EXPECT_EQ(user.take(), "? Dokonujesz odpisu za LUTY 2014 dla WSZYSTKICH środków. Kontynuować?");
    EXPECT_EQ(database().value(R"(SELECT sum("Kwota") FROM firm."DWPOZ")").toInt(), 300);
    assets.PopFilter();
}

TEST_F(AssetWindows, AfterASaleTheOtherAssetsAreWrittenOffInTheMonthOfWork)
{
    addAsset(6000, "Wózek");
    addAsset();
    user.answer(Answer::Yes); // without a last write-off
    addOperation(OperationKind::Liquidation, day("5.2.2014"));
    WorkDates dates = session().dates();
    dates.date = day("31.3.2014");
    session().setDates(dates);
    TfrmAmortST window;
    showAndActivate(window);
    user.take();
    const auto asked = [&] {
        user.answer(Answer::No);
        for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
            if (button->toolTip().startsWith("Dokonaj odpisów dla wszystkich"))
                button->click();
        return user.take();
    };
    EXPECT_EQ(asked(), "? Dokonujesz odpisu za MARZEC 2014 dla WSZYSTKICH środków. Kontynuować?");
    ASSERT_TRUE(goToMonth(2014, 2));
    EXPECT_EQ(asked(), "? Dokonujesz odpisu za LUTY 2014 dla WSZYSTKICH środków. Kontynuować?") << "chosen";
}

TEST_F(AssetWindows, AnOperationKeepsItsValueBesideAnEmptyRowOfDocuments)
{
    addAsset();
    TfrmOperacjeST window;
    showAndActivate(window);
    press(Qt::Key_Insert);
    window.Pozycja->findChild<QWidget *>("Wartosc")->setFocus();
    type("6000");
    press(Qt::Key_Tab);
    for (QAbstractButton *button : window.findChild<DetailsBox *>()->findChildren<QAbstractButton *>())
        if (button->toolTip() == "Nowy")
            button->click();
    EXPECT_EQ(module.tblOperDok.state(), DatasetState::Insert);
    press(Qt::Key_PageDown);
    EXPECT_FALSE(operations.isEditing());
    EXPECT_EQ(assets["Wartosc zaktualizowana"].asCurrency(), 18000);
    EXPECT_EQ(module.tblOperDok.recordCount(), 0);
}

TEST_F(AssetWindows, ATypedGroupBecomesANewOneWithThatName)
{
    for (const char *shown : {"SymbolNazwa", "Nazwa"})
        EXPECT_EQ(columnTypedInto(dataModule<TSrDM>().tblGrupy, shown), "Nazwa") << shown;
}

TEST_F(AssetWindows, EachLetterReachesOneField)
{
    assets.append();
    assets["Nazwa"] = "Samochód";
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 12000;
    assets["Oddzielna amortyzacja"] = true;
    assets.post();
    const auto check = [](TLPRForm &window) {
        showAndActivate(window);
        window.MainPage->setCurrentWidget(window.Pozycja);
        EXPECT_EQ(doubledMnemonics(*window.Pozycja), "") << window.objectName().toStdString();
    };
    TfrmST assetWindow;
    check(assetWindow);
    TfrmWYP equipment;
    check(equipment);
    TfrmDokST documentWindow;
    check(documentWindow);
    TfrmCzesciST parts;
    check(parts);
    TfrmKST kinds;
    check(kinds);
    TfrmOperacjeST operationWindow;
    check(operationWindow);
    picture(operationWindow, "operation-separate");
    assetWindow.findChildren<QTabWidget *>().last()->setCurrentIndex(1);
    picture(assetWindow, "st-separate");
    TfrmAmortST list;
    showAndActivate(list);
    picture(list, "months-separate");
}

TEST_F(AssetWindows, BothTracksFitASmallScreen)
{
    assets.append();
    assets["Nazwa"] = "Samochód";
    assets["@I_KST"] = 741;
    assets["Wartosc poczatkowa"] = 12000;
    assets["Oddzielna amortyzacja"] = true;
    assets.post();
    TfrmST window;
    showAndActivate(window);
    press(Qt::Key_Return);
    window.findChildren<QTabWidget *>().last()->setCurrentIndex(1);
    QApplication::processEvents();
    const int around = 50; // of the window, with its scroll bar
    EXPECT_LE(window.findChild<EntryArea *>()->widget()->minimumSizeHint().width(), 1366 / 1.5 - around);
}

TEST_F(AssetWindows, LargeAmountsStayInOneLineOnPaper)
{
    DM().FirmT.EnsureOpen();
    const auto height = [] {
        HtmlPage page(readFile(depreciationTablePages({}).firstFile()), {});
        page.layOut({1045, 700});
        return page.height();
    };
    addAsset(12000);
    const double small = height();
    assets.remove();
    addAsset(1200000);
    EXPECT_LE(height(), small);
}

TEST_F(AssetWindows, EquipmentIsTyped)
{
    TfrmWYP window;
    showAndActivate(window);
    press(Qt::Key_F7);
    picture(window, "wyp-entry");
    module.tblWYP["Nazwa"] = "Krzesło";
    module.tblWYP["Wartosc przyjecia"] = 100;
    QStringList fields;
    for (int field = 0; field < 11; ++field) {
        fields << focused()->objectName();
        if (fields.last() == "Wartosc przyjecia") {
            type("1.234");
            press(Qt::Key_Return);
            EXPECT_EQ(focused()->objectName(), fields.last()) << "refused";
            user.take();
            press(Qt::Key_A, Qt::ControlModifier);
            type("100");
        }
        press(Qt::Key_Return);
    }
    EXPECT_EQ(fields.join(", "),
              "Grupa, Skrot, Nr ewidencyjny, Nazwa, Data przyjecia, Wartosc przyjecia, Charakterystyka, "
              "Dane_fabryczne, Producent, Uwagi, Notatki")
        << "the short way";
    press(Qt::Key_PageDown);
    EXPECT_EQ(module.tblWYP["Nr ewidencyjny"].asString(), "1");
    picture(window, "wyp-list");
}

TEST_F(AssetWindows, TheClassificationIsNarrowed)
{
    fillDictionaries();
    TfrmKST window;
    showAndActivate(window);
    picture(window, "kst");
    const int all = module.tblRKST.recordCount();
    auto *group = window.findChild<QComboBox *>();
    group->setCurrentIndex(1);
    Q_EMIT group->activated(1);
    EXPECT_LT(module.tblRKST.recordCount(), all);
    press(Qt::Key_Return);
    picture(window, "kst-view");
    window.close();
    EXPECT_EQ(module.tblRKST.recordCount(), all) << "assets look up their kinds there";
}
