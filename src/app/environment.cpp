#include "app/environment.h"

#include "app/iglowo.h"
#include "app/shades.h"
#include "core/administratorsini.h"
#include "core/condmessages.h"
#include "core/session.h"
#include "core/sessionlog.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/usersettings.h"
#include "data/dm.h"
#include "edecl/gateway.h"
#include "mail/server.h"
#include "network/windows/servicefolder.h"
#include "print/settings.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QSpinBox>

namespace {

using Path = SettingControls::Path;
constexpr int lastPort = 65535;
enum Greys { OfEachPrintout, InAllPrintouts, InNoPrintout };

struct Row {
    Row(QWidget *control) : control(control) { }
    Row(const char *label, QWidget *control) : label(label), control(control) { }
    QString label;
    QWidget *control;
};

/// One under the other; in a frame when they have a title.
QWidget *rows(const QList<Row> &rows, const QString &title = {})
{
    QWidget *box = title.isEmpty() ? new QWidget : new QGroupBox(title);
    auto *layout = new QFormLayout(box);
    for (const Row &row : rows)
        if (row.label.isEmpty())
            layout->addRow(row.control);
        else
            layout->addRow(row.label, row.control);
    return box;
}

QBoxLayout *beside(const QList<QWidget *> &parts)
{
    auto *layout = bareLayout<QHBoxLayout>(new QWidget);
    for (QWidget *part : parts)
        layout->addWidget(part);
    return layout;
}

QWidget *atLeft(QWidget *part)
{
    QBoxLayout *line = beside({part});
    line->addStretch();
    return line->parentWidget();
}

/// Runs now and whenever the box is ticked or cleared.
void follow(QCheckBox *box, const std::function<void(bool on)> &apply)
{
    apply(box->isChecked());
    QObject::connect(box, &QCheckBox::toggled, box, apply);
}

QWidget *proxySettings(QCheckBox *use, const QList<Row> &fields)
{
    QWidget *box = rows(fields, "Ustawienia proxy");
    follow(use, [box](bool on) { box->setEnabled(on); });
    return box;
}

} // namespace

TParamSysF::TParamSysF()
    : m_user(userIni(1)), m_program(programIni()), m_administrators(administratorsIni()), m_proxy(proxyIni()),
      m_computer(computerIni())
{
    setObjectName("ParamSysF");
    setUsesScrollButtons(false);
    addTab(rows({m_user.choice({"EnterKey", "Active"}, "Klawisz ENTER",
                               {"zatwierdza całe okienko", "przechodzi do następnego pola (tak jak klawisz TAB)"}, 1)}),
           "&Nawigacja");
    addTab(m_sounds = soundsPage(), "&Dźwięki");
    addTab(printoutsPage(), "&Wydruki");
    addTab(exportPage(), "&Eksport");
    addTab(internetPage(), "&Internet");
    addTab(rows({m_user.choice({"Serwer", "Klient"}, "Tryb pracy", {"Lokalnie", "Klient"}, 0),
                 m_user.flag({"Serwer", "Message"}, "Włącz powiadamianie stacji roboczej", false),
                 new QLabel("Z danymi na innym komputerze łączy „Zmiana bazy danych” (menu Zbiory, Narzędzia).")}),
           "&Klient/Serwer");
    addTab(advancedPage(), "&Zaawansowane");
}

QWidget *TParamSysF::soundsPage()
{
    const auto sound = [this](const char *key, const char *text) { return m_user.flag({"Dźwięki", key}, text, false); };
    return rows({rows({sound("Error", "&Błąd"), sound("Warning", "&Ostrzeżenie"), sound("Information", "&Informacja"),
                       sound("Confirmation", "&Potwierdzenie")},
                      "Dźwięk przed komunikatem")});
}

QWidget *TParamSysF::printoutsPage()
{
    const QString section = "Wydruki HTML";
    m_shades = new ShadesBox(HtmlPalette());
    m_greys = m_program.choice(
        {section, "Wydruki"}, "Odcienie na wydrukach",
        {"Indywidualne dla każdego wydruku", "Wszystkie wydruki domyślne", "Wszystkie wydruki bez odcieni szarości"},
        InAllPrintouts);
    return rows({m_shades, m_greys,
                 m_program.flag({section, "DataICzasWStopce"}, "Data i czas w stopce wydruków", false),
                 m_program.flag({section, "NieUzywajObrazkow"}, "Nie używaj obrazków", false),
                 atLeft(commandButton("Wydruki i&głowe - tryb znakowy", [this] { showPinSettings(window()); }))});
}

QWidget *TParamSysF::exportPage()
{
    QList<Row> folders{{"Program Płatnika:", m_program.path({"ZUS", "PPDir"}, Path::Folder)}};
    if (DM().EInvoicesOn())
        folders.append({"Kopie e-faktur",
                        m_program.path({"eFaktury", "eFakturyDir"}, Path::Folder, folderForFiles() + "/EFAKTURY")});
    const QList<Row> gates{{"Bramka:", m_computer.text({"eDeklaracja", "Bramka"}, liveGate)},
                           {"Bramka testowa:", m_computer.text({"eDeklaracja", "BramkaTestowa"}, testGate)}};
    return rows({rows({{"Edytor wydruków:", m_computer.path({"Wydruki HTML", "EditorExe"}, Path::File)},
                       {"Program Płatnika:", m_computer.path({"ZUS", "PPExe"}, Path::File)},
                       {"DLL podpisu elektronicznego", m_computer.path({"eDeklaracja", "PodpisDLL"}, Path::File)}},
                      "Programy"),
                 rows(folders, "Katalogi eksportowe"), rows(gates, "e-Deklaracje")});
}

/// An empty one says in a word or two what belongs there, and its hint says more.
static QLineEdit *explained(QLineEdit *edit, const QString &brief, const QString &hint)
{
    edit->setPlaceholderText(brief);
    edit->setToolTip(hint);
    return edit;
}

/// An address that administrators choose.
QLineEdit *TParamSysF::forAll(const QString &section, const QString &key, const QString &byDefault)
{
    QLineEdit *edit = m_administrators.text({section, key}, byDefault);
    setControlReadOnly(*edit, !IsAdministrator());
    return edit;
}

QWidget *TParamSysF::mailBox()
{
    const QString section = "SMTP";
    QLineEdit *host = m_user.text({section, "Host"});
    QLineEdit *port = m_user.text({section, "Port"}, "25");
    const auto address = [=] { return host->text().trimmed() + ':' + port->text().trimmed(); };
    const QList<Row> server{
        {"Host:", explained(host, "serwer poczty", "Serwer, przez który wychodzi poczta użytkownika")},
        {"Port:", port},
        {"Nazwa użytkownika:",
         explained(m_user.text({section, "Name"}), "nadawca", "Kto podpisany jest jako nadawca listów")},
        {"E-mail użytkownika:", m_user.text({section, "Email"}, "@")},
        {"Nazwa konta:", explained(m_user.text({section, "User"}), "login", "Login na serwerze poczty")},
        {"Hasło:", m_user.secret(mailSecret(), address)}};
    QCheckBox *logon = m_user.flag({section, "Auth"}, "Serwer wymaga uwierzytelniania", false);
    QCheckBox *encrypted = m_user.flag({section, "TLS"}, "Szyfrowane połączenie (TLS)", true);

    // One server for the whole installation, which takes the place of the user's own.
    QLineEdit *relayHost = forAll(section, "RelayHost");
    QLineEdit *relayPort = forAll(section, "RelayPort", "25");
    const auto relayAddress = [=] { return relayHost->text().trimmed() + ':' + relayPort->text().trimmed(); };
    QWidget *installation = rows(
        {{"Host:", explained(relayHost, "serwer poczty", "Wspólny serwer poczty, dla tych, którzy nie mają własnego")},
         {"Port:", relayPort},
         {"E-mail:", forAll(section, "RelayEmail")},
         {"Nazwa konta:", forAll(section, "RelayUser")},
         {"Hasło:", m_program.secret(relaySecret, relayAddress)}},
        "Serwer KORVAN");
    QCheckBox *relay = m_user.flag({section, "Relay"}, "Serwer KORVAN", hasRelay());
    QWidget *box = rows(QList<Row>{relay} + server + QList<Row>{logon, encrypted}, "E-mail");
    const auto apply = [=] {
        relay->setEnabled(!relayHost->text().trimmed().isEmpty());
        const bool on = relay->isChecked() && relay->isEnabled();
        for (const Row &row : server)
            setControlReadOnly(*row.control, on);
        logon->setEnabled(!on);
        encrypted->setEnabled(!on);
    };
    connect(relayHost, &QLineEdit::textChanged, relay, apply);
    follow(relay, [=](bool) { apply(); });
    return beside({box, installation})->parentWidget();
}

QWidget *TParamSysF::internetPage()
{
    // At first those that earlier versions had for FTP.
    const IniFile &former = proxyIni().read();
    QCheckBox *httpProxy = m_proxy.flag({"HProxy", "Use"}, "Użyj proxy", former.readBool(u"Proxy", u"Use"));
    QLineEdit *httpHost = m_proxy.text({"HProxy", "Host"}, former.readString(u"Proxy", u"Host"));
    QSpinBox *httpPort = m_proxy.number({"HProxy", "Port"}, 8080, lastPort);
    QLineEdit *account = m_proxy.text({"HProxy", "Account"});
    const auto server = [=] { return httpHost->text().trimmed() + ':' + httpPort->text(); };
    QWidget *proxy = rows(
        {httpProxy,
         proxySettings(httpProxy,
                       {{"Nazwa hosta:",
                         explained(httpHost, "pośrednik", "Komputer, przez który sieć firmy łączy się z internetem")},
                        {"Port:", httpPort},
                        {"Konto:", account},
                        {"Hasło:", m_program.secret("proxy", server)}})},
        "Proxy");
    if (isDatabaseOnServer() && !IsAdministrator()) {
        httpProxy->setEnabled(false);
        for (QWidget *edit : std::initializer_list<QWidget *>{httpHost, httpPort, account})
            setControlReadOnly(*edit, true);
    }
    QLineEdit *exchange = m_computer.text({"Serwis", "Wymiana"});
    const auto exchangeServer = [=] { return ServiceFolder::server(exchange->text().trimmed()); };
    QWidget *lists = rows({{"Kursy walut:",
                            explained(forAll("Serwis", "Kursy"), "skąd pobierać tabele kursów",
                                      "Adres, z którego okno Waluty pobiera tabele kursów")},
                           {"Parametry naliczania:",
                            explained(forAll("Serwis", "Parametry"), "skąd pobierać skale i składki",
                                      "Adres, z którego program pobiera nowe skale podatkowe i składki ZUS")}});
    QWidget *service =
        rows({{"Serwisowanie danych:",
               explained(exchange, "dokąd wysyłać dane",
                         "Adres, pod który polecenie Serwisowanie danych wysyła je opiekunowi programu")},
              {"Konto do serwisowania:", m_computer.text({"Serwis", "WymianaKonto"})},
              {"Hasło do niego:", m_program.secret("service", exchangeServer)}});
    for (QWidget *half : {lists, service})
        half->layout()->setContentsMargins({});
    QWidget *services = rows({beside({lists, service})->parentWidget()}, "Adresy serwisów (https://…)");
    return rows({beside({mailBox(), proxy})->parentWidget(), services,
                 m_user.flag({"FTP", "NewVersion"}, "Sprawdzaj automatycznie czy jest dostępna nowa wersja", true)});
}

QWidget *TParamSysF::advancedPage()
{
    const QString section = "Zaawansowane";
    QCheckBox *remind = m_program.oppositeFlag({section, "ArchRemain"}, "Przypominaj o archiwizacji");
    QWidget *days =
        beside({new QLabel("co"), m_program.number({section, "ArchDays"}, 7, 9999), new QLabel("dni")})->parentWidget();
    QBoxLayout *reminder = beside({remind, days});
    reminder->addStretch();
    follow(remind, [days](bool on) { days->setVisible(on); });

    m_diagnostics = new QCheckBox("Tryb diagnostyczny");
    m_diagnostics->setChecked(session().diagnostics);
    QWidget *messages = atLeft(commandButton("Przywróć warunkowe komunikaty", [] {
        reenableAllCondWarnings();
        InfoMsg("OK. Wszystkie warunkowe komunikaty zostały przywrócone");
    }));
    return rows({reminder->parentWidget(), m_program.flag({section, "Database"}, "Pokaż nazwę bazy danych", false),
                 m_program.flag({section, "Raport"}, "Włącz raportowanie błędów", false), m_diagnostics, messages});
}

void TParamSysF::save()
{
    m_user.save();
    readSoundSettings();
    m_program.save();
    if (IsAdministrator())
        m_administrators.save();
    if (IsAdministrator() || !isDatabaseOnServer())
        m_proxy.save();
    m_computer.save();
    setHtmlPalette(m_shades->shades());
    if (m_greys->chosen() != OfEachPrintout)
        setGreysOfAllKinds(m_greys->chosen() == InAllPrintouts);
    if (m_diagnostics->isChecked() != session().diagnostics) {
        session().diagnostics = m_diagnostics->isChecked();
        CloseDiagLog();
        OpenDiagLog();
    }
}

void TParamSysF::Execute(QWidget *parent)
{
    PanelDialog dialog("Środowisko", *this, parent, "1404");
    dialog.okButton->setText("&OK");
    dialog.cancelButton->setText("&Anuluj");
    dialog.onOk = [this] { save(); };
    const QShortcut confirm(Qt::Key_PageDown, m_sounds, dialog.okButton, &QPushButton::click,
                            Qt::WidgetWithChildrenShortcut);
    dialog.Execute();
}
