/*
 * Checks which registration forms a firm is offered, how their questions are asked and remembered,
 * and how the data of a registrant are gathered from the tables. The fixture fills the database
 * and makes itself the viewer of printouts, so a finished form ends up as plain text in `shown`.
 * In the menu tests entries() comes first, because it selects the firm and fills the menu from
 * which choose() takes an entry. Answers to a dialog are handed over before the call that opens
 * it.
 */
#include "base/errors.h"
#include "core/fieldhelpers.h"
#include "core/settings.h"
#include "data/dm.h"
#include "print/printout.h"
#include "registration/registrants.h"
#include "registration/windows/ceidgdialog.h"
#include "registration/windows/commands.h"
#include "registration/windows/formquestions.h"
#include "support/accesskeys.h"
#include "support/formreading.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/paneldialog.h"
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <gmock/gmock.h>

namespace {

/// Anna Lis runs LIS alone; SPÓŁKA has no owner yet.
struct Cards : testing::Test, PrintoutViewer {
    // The constructor's argument list keeps the former viewer, which the destructor puts back, so
    // printouts never go to a fixture that is gone.
    Cards() : before(setPrintoutViewer(this))
    {
        WorkDates dates;
        // A fixed working date keeps the forms independent of the day on which the tests run.
        dates.date = QDate(2014, 5, 6);
        dates.year = 2014;
        session().setDates(dates);
        // In "PRZYCH" owner 1 is tied to firms 3 and 1, owner 2 to firm 3 alone, and firm 2 to
        // nobody. Firm 1 has two addresses, of which the later one, Sopot, is the default. The
        // expectations below rest on these rows.
        for (const char *rows :
             {R"("FIRM"("@I","Nazwa","NazwaPelnaPIT","Katalog","RodzajPodatnika","Ksiegowosc")
                 VALUES(1,'LIS','Lis Anna','DANE.1',0,0),(2,'SPÓŁKA','Spółka','DANE.2',1,0),(3,'NAJEM','','DANE.3',0,2))",
              R"("OWNERS"("@I","Nazwisko","Imię") VALUES(1,'Lis','Anna'),(2,'Rak','Ewa'))",
              R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,3),(2,1,1),(3,2,3))",
              R"("ADRMPD"("@I","@IFirma","Miejscowość","Domyslny") VALUES(1,1,'Gdynia',0),(2,1,'Sopot',1))"})
            storeUncounted("INSERT INTO bin." + QString(rows));
    }
    ~Cards() override { setPrintoutViewer(before); }
    void show(Printout printout) override
    {
        // Text is added up over the whole test and not cleared between forms, so a check that
        // something is absent covers the earlier forms too.
        for (const PrintoutDocument &document : printout.documents())
            for (const PrintoutPage &page : document.pages)
                shown += plainText(pageText(page.file)).simplified() + '\n';
    }
    void print(Printout) override { }

    /// The entries of the firms' print menu for a firm: "-" before those that can't be used.
    QString entries(int firm)
    {
        DM().FirmT.EnsureOpen();
        // addFirmForms() is not told the firm; it goes by the current record of the shared table,
        // which is set here.
        DM().FirmT.Locate("@I", {firm});
        // The menu is filled anew on each call. Without this, choose() would find the entry of an
        // earlier firm first.
        menu.clear();
        addFirmForms(menu, window);
        QStringList texts;
        for (const QAction *action : menu.actions())
            if (!action->isSeparator())
                texts << (action->isEnabled() ? "" : "-") + action->text();
        return texts.join(' ');
    }
    void choose(const QString &text)
    {
        // Texts are compared as the menu has them, without the "-" that entries() puts before
        // disabled ones.
        for (QAction *action : menu.actions())
            if (action->text() == text)
                return action->trigger();
        ADD_FAILURE() << text.toStdString();
    }

    OpenDatabase db;
    ScriptedMessages user;
    PrintoutViewer *before;
    QString shown;
    QWidget window;
    QMenu menu;
};

} // namespace

TEST_F(Cards, OfferTheFormsOfAFirm)
{
    EXPECT_EQ(entries(1), "NIP-1 -NIP-B -NIP-C VAT-R VAT-Z UPL-1 OPL-1");
    EXPECT_EQ(entries(2), "NIP-2 -NIP-B -NIP-C VAT-R VAT-Z UPL-1 OPL-1");
    // Two addresses are not enough for NIP-C; the third enables it. The form then lists Reda but
    // not Gdynia, the second one.
    storeUncounted(R"(INSERT INTO bin."ADRMPD"("@I","@IFirma","Miejscowość") VALUES(3,1,'Reda'))");
    EXPECT_EQ(entries(1), "NIP-1 -NIP-B NIP-C VAT-R VAT-Z UPL-1 OPL-1");
    choose("NIP-C");
    EXPECT_TRUE(shown.contains("Reda"));
    EXPECT_FALSE(shown.contains("Gdynia"));
    // Without an owner NIP-1 is disabled, while VAT-R can still be chosen and answers with an
    // error message.
    storeUncounted(R"(DELETE FROM bin."PRZYCH")");
    EXPECT_EQ(entries(1), "-NIP-1 -NIP-B -NIP-C VAT-R VAT-Z UPL-1 OPL-1");
    choose("VAT-R");
    EXPECT_EQ(user.take(), "E Nieokreślony właściciel firmy.");
}

/// What was answered for a firm stands there the next time, and for no other firm.
TEST_F(Cards, KeepTheAnswersOfAFirm)
{
    // Set before the first dialog, in which the card is the sole source of the name. Later the
    // stored answer "Adam" goes before it.
    storeUncounted(R"(UPDATE bin."FIRM" SET "Imię os. reprez."='Jan' WHERE "@I"=2)");
    entries(2);
    const auto firstName = [](const QWidget &dialog) { return dialog.findChild<QLineEdit *>("eImie1"); };
    inDialog<PanelDialog>([&](PanelDialog &dialog) {
        picture(dialog, "nip2");
        EXPECT_EQ(firstName(dialog)->text(), "Jan") << "as the card has it";
        EXPECT_FALSE(dialog.findChild<QWidget *>("chkNazwa")->isEnabled()) << "nothing changes at first";
        firstName(dialog)->setFocus();
        firstName(dialog)->selectAll();
        type("Adam");
        press(Qt::Key_PageDown);
    });
    choose("NIP-2");
    EXPECT_TRUE(shown.contains("Adam"));
    inDialog<PanelDialog>([&](PanelDialog &dialog) {
        EXPECT_EQ(firstName(dialog)->text(), "Adam");
        press(Qt::Key_Escape);
    });
    choose("NIP-2");
    // Answers are kept in a section with the number of the firm, here under the name of the
    // control without its leading "e".
    EXPECT_EQ(ProgIniReadString(u"Firma_2", u"Imie1"), "Adam");
    EXPECT_EQ(user.take(), "W Nieokreślony urząd skarbowy");
}

TEST_F(Cards, GiveNoAnswerToWhatIsNotAsked)
{
    QuestionPanel panel(nip1Questions());
    panel.setAnswer("RGPrzeznaczenieForm", 1);
    panel.setAnswer("CheckBoxZmianaWlasNaczel", true);
    panel.setAnswer("edPoprzedniNaczelnikUS", "Wola");
    EXPECT_EQ(panel.answers()["edPoprzedniNaczelnikUS"].asString(), "Wola");
    // Going back to purpose 0 closes the questions that hang on purpose 1. Both answers become
    // null, though nobody cleared their controls.
    panel.setAnswer("RGPrzeznaczenieForm", 0);
    EXPECT_TRUE(panel.answers()["edPoprzedniNaczelnikUS"].isNull());
    EXPECT_TRUE(panel.answers()["CheckBoxZmianaWlasNaczel"].isNull());
}

/// A business that only rents out is none; partnerships register by themselves.
TEST_F(Cards, FindTheBusinessOfAnOwner)
{
    // Owner 1 has firms 3 and 1, but 3 has "Ksiegowosc" 2 and only rents out, so 1 is found. Owner
    // 2 has nothing but firm 3, hence 0.
    EXPECT_EQ(ownBusinessOf(1), 1);
    EXPECT_EQ(ownBusinessOf(2), 0);
    // Now firm 3 counts as a business as well. Of the two, it is taken, and a warning names it.
    storeUncounted(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=1 WHERE "@I"=3)");
    EXPECT_EQ(ownBusinessOf(1), 3);
    EXPECT_EQ(user.take(), "W Ten właściciel ma kilka firm jako osoba fizyczna. Przyjęto dane z firmy NAJEM");
    const Registrant registrant = ownerAsRegistrant({}, 1);
    // The default address comes first although Gdynia was entered before it. Of these two places,
    // 0 leads to the second one and 2 to none.
    EXPECT_EQ(registrant.places[0]["Miejscowość"].asString(), "Sopot");
    EXPECT_EQ((*secondPlaceOf(registrant, 0))["Miejscowość"].asString(), "Gdynia");
    EXPECT_FALSE(secondPlaceOf(registrant, 2));
}

TEST_F(Cards, AskWhatTheRegisterWantsToKnow)
{
    const Row owner = {{"@I", 2}, {"Imię", "Ewa"}, {"Nazwisko", "Rak"}, {"@ZOps", 1}};
    inDialog<PanelDialog>([this](PanelDialog &dialog) {
        auto &panel = *dialog.findChild<QuestionPanel *>();
        picture(dialog, "ceidg");
        EXPECT_EQ(panel.answer("edFirmaWniosekDotyczy"), "Ewa Rak");
        // OK with something missing gives a warning and leaves the dialog open, so the same
        // handler can go on; the last click closes it.
        dialog.okButton->click();
        EXPECT_EQ(user.take(), "W Brak przewidywanej liczby osób pracujących");
        EXPECT_EQ(focused(), panel.control("edPracujacy"));
        // "edPracujacy" stays empty to the end, yet the last click passes: with this box off, the
        // number of workers no longer holds up the form.
        panel.setAnswer("chkW1", false);
        dialog.okButton->click();
        EXPECT_EQ(user.take(), "W Nie określono rodzaju wniosku");
        panel.setAnswer("chkW2", true);
        dialog.okButton->click();
        EXPECT_EQ(user.take(), "W Brak daty powstania zmiany");
        panel.setAnswer("dtDataPowstZmiany", QDate(2014, 5, 1));
        dialog.okButton->click();
    });
    const auto application = askCeidg1(owner, &window);
    ASSERT_TRUE(application);
    // Her one firm just rents out, so she has no business of her own to take data from.
    EXPECT_FALSE(application->registrant.ownFirm);
    EXPECT_TRUE(application->answers["chkW2"].asBoolean());
    EXPECT_EQ(ProgIniReadString(u"Firma_1", u"EDG1w2"), "") << "the answers are hers, not those of the open firm";
}

/// Each dialog: no letter reaches two controls, and every page fits a screen of 768 lines.
TEST_F(Cards, AskWithinAScreen)
{
    // The first entry is written as a std::pair so that the type of the list can be deduced from
    // it; the braces after it convert to that type.
    for (const auto &[name, pages] : {std::pair("nip1", &nip1Questions()),
                                      {"nip2", &nip2Questions()},
                                      {"vatr", &vatRQuestions()},
                                      {"vatz", &vatZQuestions()},
                                      {"upl1", &attorneyQuestions(false)},
                                      {"ceidg1", &ceidg1Questions()}}) {
        QuestionPanel panel(*pages);
        showAndActivate(panel);
        picture(panel, name);
        EXPECT_EQ(doubledMnemonics(panel), "") << name;
        // The panel is measured without the dialog around it: 680 of 768 lines leave 88 for the
        // rest.
        EXPECT_LE(panel.height(), 680) << name;
        EXPECT_LE(panel.width(), 1200) << name;
    }
}
