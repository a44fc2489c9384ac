#include "edecl/windows/podpis.h"

#include "edecl/card.h"
#include "edecl/vatoffice.h"
#include "edecl/windows/edekhist.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

static void choosePin(QWidget &window, const QString &pin)
{
    for (QLineEdit *edit : window.findChildren<QLineEdit *>())
        if (edit->echoMode() == QLineEdit::Password)
            edit->setText(pin);
}

static bool shows(const QWidget &window, const QString &text)
{
    const auto labels = window.findChildren<QLabel *>();
    return std::ranges::any_of(labels, [&](const QLabel *label) { return label->text().startsWith(text); });
}

TEST(Podpis, LeadsFromTheCardToTheReceipt)
{
    VatOffice office;
    const HttpsServer::Trusted trusted;
    ScriptedMessages user;
    computerIni().open(office.books.folder() + "/komputer.ini");
    computerIni().write(u"eDeklaracja", u"PodpisDLL", TestCard::library);
    const QByteArray document =
        "<Deklaracja><Naglowek><KodFormularza kodSystemowy=\"VAT-7K (8)\">VAT-7K</KodFormularza>"
        "<Kwartal>1</Kwartal></Naglowek></Deklaracja>";

    inDialog<TfrmPodpis>([&](TfrmPodpis &window) {
        EXPECT_EQ(window.windowTitle(), "e-Deklaracja VAT-7K za I kwartał 2014");
        EXPECT_TRUE(shows(window, "Niepodpisana"));
        EXPECT_EQ(window.findChild<QPlainTextEdit *>()->toPlainText(), "KodFormularza: VAT-7K\nKwartal: 1");
        picture(window, "podpis");
        click(window, "&Podpisz");
        EXPECT_EQ(user.take(), "E Wprowadź PIN");
        choosePin(window, "9999");
        click(window, "&Podpisz");
        EXPECT_TRUE(user.take().startsWith("E Nieprawidłowy PIN"));
        choosePin(window, "1234");
        click(window, "&Podpisz");
        EXPECT_TRUE(shows(window, "Podpisana"));
        click(window, "&Wyślij");
        EXPECT_TRUE(shows(window, "Wysłana"));
        click(window, "Pobierz &UPO");
        EXPECT_TRUE(shows(window, "302 - Opis 302"));
        picture(window, "podpis-wyslana");
        click(window, "Pobierz &UPO");
        EXPECT_TRUE(shows(window, "Potwierdzona, wpłynęła 20-02-2014"));
        picture(window, "podpis-potwierdzona");
        click(window, "&Zamknij");
    });
    signAndSend(office.table, EdekTyp::Vat7, document);
    EXPECT_EQ(office.table["STATUS"].asInteger(), int(EdekStatus::Confirmed));

    inDialog<TfrmEdekHist>([](TfrmEdekHist &window) {
        EXPECT_EQ(window.Table->recordCount(), 1);
        picture(window, "historia");
        window.close();
    });
    TfrmEdekHist::showVatHistory(2014);
    TfrmEdekHist::showVatHistory(2013);
    EXPECT_EQ(user.take(), "I Za ten okres nie wystawiono żadnych e-deklaracji");
    computerIni().close();
}

/// Signed one evening, corrected the next morning.
TEST(Podpis, SendsNoFormerAmountsUnasked)
{
    VatOffice office;
    const HttpsServer::Trusted trusted;
    SignatureCard card(TestCard::library);
    card.login(card.certificates().front(), "1234");
    office.filing(unsignedDocument)->SignDocument(card);
    office.table.refresh();
    office.table.edit();
    noteFiledAmounts(office.table); // it is opened again
    office.table["V_do_zaplaty"] = 300;
    office.table.post();
    ScriptedMessages user{Answer::No, Answer::Yes};
    const auto filing = office.filing();
    TfrmPodpis window(*filing, EdekTyp::Vat7);
    window.show();
    click(window, "&Wyślij");
    EXPECT_EQ(filing->stored().status, EdekStatus::Signed);
    EXPECT_TRUE(user.take().startsWith("? Po podpisaniu tej e-deklaracji zmieniły się kwoty deklaracji"));
    click(window, "&Wyślij");
    EXPECT_EQ(filing->stored().status, EdekStatus::Sent);
}

TEST(Podpis, AsksByItselfForTheReceiptAndOffersToThrowARefusedDocumentAway)
{
    VatOffice office;
    const HttpsServer::Trusted trusted;
    office.filing(withIncome)->SendSignedDocument();
    office.gateway.statuses = {301, 303, 412};
    ScriptedMessages user{Answer::Yes};
    const auto filing = office.filing();
    TfrmPodpis window(*filing, EdekTyp::Vat7);
    EXPECT_EQ(window.windowTitle(), "e-Deklaracja VAT-7 za Styczeń 2014");
    window.AskAfter = {0};
    window.show();
    click(window, "Pobierz &UPO");
    EXPECT_TRUE(QTest::qWaitFor([&] { return filing->isRefused(); }, 60'000));
    window.reject();
    EXPECT_EQ(user.take(), "? Deklaracja zawiera błędy. Czy chcesz ją skasować?");
    EXPECT_TRUE(filing->stored().document.isEmpty());
}
