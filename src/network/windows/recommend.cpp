#include "network/windows/recommend.h"

#include "base/errors.h"
#include "base/system.h"
#include "core/messages.h"
#include "network/windows/onlineservice.h"
#include "ui/controls/guarded.h"
#include <QCoreApplication>
#include <QDesktopServices>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QUrl>

static QString withNames(QString text)
{
    return text.replace("[OpisProgramu]", "programu księga przychodów i rozchodów")
        .replace("[NazwaProgramu]", QCoreApplication::applicationName());
}

TfrmZnajomy::TfrmZnajomy(QWidget *parent)
    : QDialog(parent), m_heading(new QLabel("Jeśli jesteś zadowolony z tego programu, to poleć go znajomemu.")),
      m_name(new QLineEdit), m_email(new QLineEdit), m_friend(new QLineEdit), m_text(new QPlainTextEdit),
      m_rules(new QLabel("<a href='promotion'>Regulamin promocji</a>"))
{
    setObjectName("frmZnajomy");
    setWindowTitle("POLEĆ ZNAJOMEMU");
    m_heading->setWordWrap(true);
    m_rules->setTextFormat(Qt::RichText);
    m_name->setMaxLength(30);
    m_email->setMaxLength(50);
    m_friend->setMaxLength(50);
    m_text->setTabChangesFocus(true);
    m_text->setPlainText(withNames("Witam,\n\nJestem użytkownikiem [OpisProgramu] [NazwaProgramu] firmy KORVAN.\n"
                                   "POLECAM TEN PROGRAM.\n\nPozdrawiam"));
    auto *box = new QGroupBox("Polecam ten program");
    auto *fields = new QFormLayout(box);
    fields->addRow("&Imię i nazwisko", m_name);
    fields->addRow("&Mój e-mail", m_email);
    fields->addRow("&E-mail znajomego", m_friend);
    fields->addRow("&Treść", m_text);
    auto *send = new QPushButton("&Wyślij");
    connect(send, &QPushButton::clicked, this, [this] { guarded([this] { this->send(); }); });
    connect(m_rules, &QLabel::linkActivated, this, [] {
        guarded([] { QDesktopServices::openUrl(QUrl(ServiceEndpoint(ServiceAddress::Web) + "/promotion")); });
    });
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_heading);
    layout->addWidget(box);
    auto *bottom = new QHBoxLayout;
    bottom->addWidget(m_rules);
    bottom->addStretch();
    bottom->addWidget(send);
    layout->addLayout(bottom);
    resize(fontMetrics().averageCharWidth() * 75, fontMetrics().lineSpacing() * 22);
    readRecommendation();
}

void TfrmZnajomy::readRecommendation()
{
    Recommendation now;
    try {
        now = GetRecomendation();
    } catch (const Error &) { // without the service the usual text is offered
    }
    m_promotion = now.promotion;
    m_rules->setVisible(m_promotion);
    if (!m_promotion)
        return;
    m_heading->setText(now.heading.replace("<br>", "\n"));
    m_heading->setTextFormat(Qt::PlainText);
    m_text->setPlainText(withNames(now.text.replace("<br>", "\n")));
}

void TfrmZnajomy::send()
{
    const auto isEmail = [](const QLineEdit &edit) { return edit.text().contains('@') && edit.text().size() > 4; };
    if (!isEmail(*m_friend))
        return WarningMsg("Podaj właściwy e-mail znajomego");
    if (!m_name->text().contains(' ') || m_name->text().size() <= 4)
        return WarningMsg("Podaj swoje imię i nazwisko");
    if (!isEmail(*m_email))
        return WarningMsg("Podaj właściwy swój e-mail");
    if (!isServiceSetUp())
        return ErrorMsg("Serwis internetowy programu nie jest skonfigurowany.");
    if (!IsInternetConnected())
        return ErrorMsg("Brak dostępu do internetu.");
    bool sent = false;
    try {
        sent = SendRecomendation({m_promotion,
                                  QCoreApplication::applicationName(),
                                  m_friend->text(),
                                  m_text->toPlainText(),
                                  m_name->text(),
                                  m_email->text(),
                                  {}});
    } catch (const Error &) {
    }
    if (!sent)
        return ErrorMsg("Nie można ustanowić połączenia z serwerem producenta");
    InfoMsg("E-mail do znajomego został wysłany");
    accept();
}
