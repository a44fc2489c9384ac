#include "assets/assets.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/srodkitrwale.h"
#include "assets/windows/wyposazenie.h"
#include "core/usersettings.h"
#include "support/accesskeys.h"
#include "support/windows.h"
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
    template <class Window> static Window *shown()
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
    auto *operationsWindow = shown<TfrmOperacjeST>();
    auto *monthsWindow = shown<TfrmAmortST>();
    ASSERT_TRUE(operationsWindow && monthsWindow && shown<TfrmDokST>() && shown<TfrmCzesciST>());
    EXPECT_EQ(monthsWindow->windowTitle(), "AMORTYZACJA - Prasa hydrauliczna");
    picture(*operationsWindow, "operations");
    picture(*monthsWindow, "months");
    picture(*shown<TfrmDokST>(), "documents");
    picture(*shown<TfrmCzesciST>(), "parts");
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
    EXPECT_FALSE(shown<TfrmOperacjeST>());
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
}

TEST_F(AssetWindows, EquipmentIsTyped)
{
    TfrmWYP window;
    showAndActivate(window);
    press(Qt::Key_F7);
    picture(window, "wyp-entry");
    module.tblWYP["Nazwa"] = "Krzesło";
    module.tblWYP["Wartosc przyjecia"] = 100;
    press(Qt::Key_PageDown);
    EXPECT_EQ(module.tblWYP["Nr ewidencyjny"].asString(), "1");
    picture(window, "wyp-list");
}

TEST_F(AssetWindows, TheClassificationIsNarrowed)
{
    FillDictionaries();
    TfrmKST window;
    showAndActivate(window);
    picture(window, "kst");
    press(Qt::Key_Return);
    picture(window, "kst-view");
}
