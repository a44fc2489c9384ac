#include "import/windows/sqldlg.h"

#include "core/exceptions.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "import/sqlserver/transfer.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSysInfo>
#include <QTimer>

namespace {

/// A list that is made when it is wanted.
class ListWhenOpened : public QComboBox {
public:
    explicit ListWhenOpened(std::function<void()> fill) : m_fill(std::move(fill)) { setEditable(true); }
    void showPopup() override
    {
        guarded(m_fill);
        QComboBox::showPopup();
    }

private:
    std::function<void()> m_fill;
};

/// The password belongs to the firm, as its other settings do.
QString secretName()
{
    return "firm " + QString::number(session().firm().number) + " insert";
}

QString nameOf(VendorProgram program)
{
    return program == VendorProgram::Rewizor ? "Rewizor" : "Rachmistrz";
}

} // namespace

TfrmSQLDlg::TfrmSQLDlg(VendorProgram program, QWidget *parent)
    : QDialog(parent), connectTo([](const VendorServer &server, const QString &name) { return server.open(name); }),
      m_program(program), eSerwer(new QLineEdit), Edit4(new QLineEdit), Edit3(new QLineEdit),
      Edit2(new ListWhenOpened([this] { refreshList(); })), lbNazwaPodmiotu(new QLabel),
      ckWszystkiePodmioty(new QCheckBox("Przenieś &wszystkie podmioty")),
      ckNadpisacDaneFirmy(new QCheckBox("Dopisz dane wybranego podmiotu do &bieżącej firmy ")),
      ckOwners(new QCheckBox("Wspó&lnicy (właściciele)")), ckKontrahenci(new QCheckBox("&Kontrahenci")),
      ckST(new QCheckBox("Śro&dki trwałe")), ckWyposazenie(new QCheckBox("Wyposażeni&e")),
      ckPojazdy(new QCheckBox("P&ojazdy")), ckZdarzenia(new QCheckBox("Zdarzenia &gospodarcze"))
{
    setWindowTitle("Inicjalizacja na podstawie danych z " + nameOf(program) + 'a');
    addHelpKey(*this, program == VendorProgram::Rewizor ? "211" : "210");
    ckNadpisacDaneFirmy->setToolTip("Jeżeli nie zaznaczysz tego pola,  program utworzy nową firmę,");
    lbNazwaPodmiotu->setAlignment(Qt::AlignCenter);
    lbNazwaPodmiotu->setStyleSheet("font-weight: bold");
    lbNazwaPodmiotu->setTextFormat(Qt::PlainText);

    auto *ok = commandButton("OK", [this] { OKBtnClick(); });
    ok->setDefault(true);
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(ok);
    buttons->addWidget(commandButton("Powrót", [this] { reject(); }));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(makeLogon());
    layout->addWidget(lbNazwaPodmiotu);
    layout->addWidget(ckWszystkiePodmioty);
    layout->addWidget(ckNadpisacDaneFirmy);
    layout->addWidget(makeKinds());
    layout->addLayout(buttons);

    loadSettings();
    UpdateOptions();
    for (const QCheckBox *option : {ckWszystkiePodmioty, ckNadpisacDaneFirmy})
        connect(option, &QCheckBox::toggled, this, &TfrmSQLDlg::UpdateOptions);
    connect(Edit2, &QComboBox::activated, this, [this] { guarded([this] { showEntity(); }); });
    connect(Edit2, &QComboBox::editTextChanged, lbNazwaPodmiotu, &QLabel::clear);
}

QWidget *TfrmSQLDlg::makeLogon()
{
    auto *kind = new QComboBox;
    kind->addItems({"Microsoft SQL Server", "IBM DB2", "Oracle"});
    kind->setEnabled(false);
    auto *windowsLogon = new QCheckBox("Zaloguj jako użytkownik Windows NT");
    windowsLogon->setEnabled(false); // there is none here
    Edit3->setEchoMode(QLineEdit::Password);
    eSerwer->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    for (const auto &[control, name] : std::initializer_list<std::pair<QWidget *, const char *>>{
             {eSerwer, "eSerwer"}, {Edit4, "Edit4"}, {Edit3, "Edit3"}, {Edit2, "Edit2"}})
        control->setObjectName(name);
    auto *box = new QGroupBox("Parametry bazy danych programu " + nameOf(m_program));
    auto *form = new QFormLayout(box);
    form->addRow(kind);
    form->addRow("&Serwer", eSerwer);
    form->addRow(windowsLogon);
    form->addRow("&Użytkownik", Edit4);
    form->addRow("&Hasło", Edit3);
    form->addRow("&Podmiot", Edit2);
    return box;
}

QWidget *TfrmSQLDlg::makeKinds()
{
    auto *box = new QGroupBox("Dane do przeniesienia");
    auto *kinds = new QGridLayout(box);
    for (int i = 0; QCheckBox * kind : {ckOwners, ckKontrahenci, ckST, ckWyposazenie, ckPojazdy, ckZdarzenia}) {
        kinds->addWidget(kind, i % 3, i / 3);
        ++i;
    }
    return box;
}

// --- Settings

/// Where each box is remembered.
static QList<std::pair<QString, QCheckBox *>> remembered(const QList<QCheckBox *> &boxes)
{
    QList<std::pair<QString, QCheckBox *>> keys;
    for (int i = 0; const char *key : {"InsertDaneFirmy", "InsertWspolnicy", "InsertST", "InsertWyp", "InsertPojazdy",
                                       "InsertKontrah", "InsertZdarzenia"})
        keys.append({key, boxes[i++]});
    return keys;
}

void TfrmSQLDlg::loadSettings()
{
    const QString section = session().firm().section();
    QString server = IniReadString(section, u"SQLSerwer", 1, "local");
    if (server == "local")
        server = QSysInfo::machineHostName().toUpper() + "\\INSERTGT";
    eSerwer->setText(server);
    Edit4->setText(ProgIniReadString(section, u"SQLUżytkownik", "sa"));
    Edit3->setText(readSecret(secretName(), server));
    Edit2->setEditText(ProgIniReadString(section, u"SQLBaza"));
    for (const auto &[key, box] :
         remembered({ckNadpisacDaneFirmy, ckOwners, ckST, ckWyposazenie, ckPojazdy, ckKontrahenci, ckZdarzenia}))
        box->setChecked(ProgIniReadBool(section, key, true));
}

void TfrmSQLDlg::saveSettings() const
{
    const QString section = session().firm().section();
    IniWriteString(section, u"SQLSerwer", 1, eSerwer->text()); // his own: he types a password for it
    ProgIniWriteString(section, u"SQLUżytkownik", Edit4->text());
    ProgIniWriteString(section, u"SQLBaza", Edit2->currentText());
    writeSecret(secretName(), Edit3->text(), eSerwer->text());
    for (const auto &[key, box] :
         remembered({ckNadpisacDaneFirmy, ckOwners, ckST, ckWyposazenie, ckPojazdy, ckKontrahenci, ckZdarzenia}))
        if (!box->isHidden())
            ProgIniWriteBool(section, key, box->isChecked());
}

/// Full accounting has neither equipment nor vehicles to give. Whoever takes all entities makes new firms of them.
void TfrmSQLDlg::UpdateOptions()
{
    if (m_program == VendorProgram::Rewizor)
        for (QCheckBox *box : {ckPojazdy, ckWyposazenie}) {
            box->setChecked(false);
            box->hide();
        }
    const bool all = ckWszystkiePodmioty->isChecked();
    if (all) {
        ckNadpisacDaneFirmy->setChecked(false);
        Edit2->setCurrentIndex(-1);
        Edit2->clearEditText();
    }
    ckNadpisacDaneFirmy->setEnabled(!all);
    Edit2->setEnabled(!all);
    lbNazwaPodmiotu->setVisible(!all);
}

// --- The server

VendorServer TfrmSQLDlg::server() const
{
    return {eSerwer->text().trimmed(), Edit4->text(), Edit3->text()};
}

VendorDatabase TfrmSQLDlg::open(const QString &name) const
{
    try {
        return connectTo(server(), name);
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        throw Error("Nie udało się podłączenie do bazy danych MS-SQL. " + reasonOf(error));
    }
}

/// A server that is known answers at once with its entities; any other one is asked when the list is opened.
void TfrmSQLDlg::showEvent(QShowEvent *event)
{
    QDialog::showEvent(event);
    if (m_listedFor.isEmpty() && !Edit3->text().isEmpty())
        QTimer::singleShot(0, this, [this] {
            guarded([this] {
                refreshList();
                showEntity();
            });
        });
}

void TfrmSQLDlg::refreshList()
{
    const QString now = QStringList{eSerwer->text(), Edit4->text(), Edit3->text()}.join(u'\n');
    if (std::exchange(m_listedFor, now) != now)
        ListDatabases();
}

void TfrmSQLDlg::ListDatabases()
{
    const QString chosen = Edit2->currentText();
    const QSignalBlocker quiet(Edit2);
    Edit2->clear();
    const auto keep = qScopeGuard([&] { Edit2->setEditText(chosen); });
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const auto ended = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
    try {
        Edit2->addItems(entitiesOf(m_program, [this](const QString &name) { return connectTo(server(), name); }));
    } catch (const Error &error) {
        m_listedFor.clear(); // so that it is tried again
        if (error.kind == ErrorKind::Aborted)
            throw;
        throw Error("Nie udało się podłączenie do baz danych programu INSERT-GT. " + reasonOf(error));
    }
}

void TfrmSQLDlg::showEntity()
{
    if (const QString name = Edit2->currentText(); !name.isEmpty())
        lbNazwaPodmiotu->setText(entityName(open(name)));
}

// --- Taking over

void TfrmSQLDlg::checkEmpty() const
{
    const auto holdsRows = [](const char *table) {
        return !database().value(QString(R"(SELECT 1 FROM firm."%1" LIMIT 1)").arg(table)).isNull();
    };
    if (ckST->isChecked() && holdsRows("ST"))
        throw Error("Kartoteka środków trwałych nie jest pusta");
    if (ckWyposazenie->isChecked() && holdsRows("WYP"))
        throw Error("Kartoteka wyposażenia nie jest pusta");
}

QString TfrmSQLDlg::transferInto(const QString &name, bool newFirm) const
{
    Transfer transfer(open(name));
    transfer.kinds = {ckOwners->isChecked(),      ckKontrahenci->isChecked(), ckST->isChecked(),
                      ckWyposazenie->isChecked(), ckZdarzenia->isChecked(),   ckPojazdy->isChecked()};
    newFirm ? transfer.takeAsFirm(name, m_program == VendorProgram::Rachmistrz) : transfer.run();
    if (!transfer.warnings().isEmpty())
        WarningMsg("Uwaga - " + transfer.warnings());
    return transfer.summary();
}

/// Entities that are firms already are passed over: they came before one of the others was refused.
QString TfrmSQLDlg::transferAll() const
{
    const int longest = Catalogue::instance().find("FIRM")->column("Nazwa")->size;
    int taken = 0;
    QStringList known;
    const auto summary = [&] {
        return "Liczba przeniesionych firm: " + QString::number(taken) + '.'
            + (known.isEmpty() ? QString() : "\r\nTakie firmy już były: " + known.join(", ") + '.');
    };
    Progress progress(1, Edit2->count(), "Przenoszenie podmiotów (INSERT) do firm (KORVAN)", {}, Progress::NoBreak);
    for (int i = 0; i < Edit2->count(); ++i) {
        const QString name = Edit2->itemText(i);
        progress.step(name);
        if (hasRows(R"(bin."FIRM" WHERE upper("Nazwa")=upper(?1))", {name.left(longest)})) {
            known << name;
            continue;
        }
        try {
            transferInto(name, true);
            ++taken;
        } catch (const AbortError &) {
            throw;
        } catch (const Error &error) { // those before it stay
            throw Error(name + ": " + reasonOf(error) + "\r\n" + summary());
        }
    }
    return summary();
}

void TfrmSQLDlg::OKBtnClick()
{
    const bool all = ckWszystkiePodmioty->isChecked(), append = ckNadpisacDaneFirmy->isChecked();
    if (all)
        refreshList();
    else if (Edit2->currentText().trimmed().isEmpty())
        throw Error("Wybierz podmiot.");
    if (append) {
        checkEmpty();
        if (!userAgrees("Czy na pewno chcesz dopisać dane do bieżącej firmy?"))
            return;
    }
    open(all ? QString() : Edit2->currentText()); // before anything is closed
    saveSettings();
    try {
        if (prepare)
            prepare();
        const QString summary = all ? transferAll() : transferInto(Edit2->currentText(), !append);
        InfoMsg("Przenoszenie danych zakończone.\r\n" + summary
                + "\r\n Aplikacja zostanie teraz zamknięta, aby baza danych mogła zostać poprawnie zainicjalizowana.");
    } catch (...) {
        reject();
        throw;
    }
    accept();
}
