#include "firms/dtmfirms.h"
#include "firms/windows/firmcard.h"
#include "firms/windows/places.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QTabWidget>

class FirmCard : public testing::Test {
protected:
    FirmCard()
    {
        User admin;
        admin.number = 1;
        admin.administrator = true;
        session().setUser(admin);
        firms.BeforePostConfirmation = false;
        dataModule<TdtmFirms>();
        for (const char *row :
             {R"("KRAJ"("@I","Nazwa") VALUES(1,'Polska'))",
              R"("VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7Typ") VALUES(1,1,'2026-01-01',1,0))",
              R"("FIRM"("@I","Nazwa","NazwaPelna","Katalog","RodzajPodatnika","Ksiegowosc","EnableVat","Vat7",
                        "Pierwsza strona","Pierwszy wpis","W roku","VS","VZ","CZ")
                 VALUES(1,'PIERWSZA','Pierwsza Firma Handlowa','DANE.1',0,0,1,1,1,1,2026,10,10,1))"})
            database().exec("INSERT INTO bin." + QString(row));
        showAndActivate(window);
        for (QTabWidget *each : window.findChildren<QTabWidget *>())
            if (each != window.MainPage)
                (each->tabPosition() == QTabWidget::South ? settings : tabs) = each;
    }
    ~FirmCard() override
    {
        if (firms.isEditing())
            firms.cancel();
        window.close();
    }

    OpenDatabase db;
    ScriptedMessages user;
    QzTable &firms = DM().FirmT;
    TFirmF window;
    QTabWidget *tabs = nullptr;
    QTabWidget *settings = nullptr;
};

TEST_F(FirmCard, LooksAsItShould)
{
    picture(window, "firms-list");
    press(Qt::Key_Return);
    for (int page = 0; page < tabs->count(); ++page) {
        tabs->setCurrentIndex(page);
        picture(window, "firm-" + QString::number(page));
    }
    tabs->setCurrentWidget(settings);
    for (int page = 0; page < settings->count(); ++page) {
        settings->setCurrentIndex(page);
        picture(window, "firm-settings-" + QString::number(page));
    }
    TfrmAdrMjPD places;
    showAndActivate(places);
    picture(places, "places-list");
    press(Qt::Key_Insert);
    picture(places, "places-new");
    user.answer(Answer::No);
    places.close();
}
