#include "app/logon.h"

#include "app/commandline.h"
#include "base/system.h"
#include "core/datamodule.h"
#include "core/messages.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "database/databasefolder.h"
#include "engine/server/serverconnection.h"
#include "engine/server/serverlogins.h"
#include "ui/controls/helpkey.h"
#include "ui/dialogs/okcancel.h"
#include "users/otherstarts.h"
#include "users/windows/passwordedit.h"
#include <QFormLayout>
#include <QLineEdit>
#include <QVBoxLayout>

static QString lastUserKey()
{
    return machineId() + "_LastUserName";
}

/// The server tells nothing before he has logged on.
static const QString serverSection = "Serwer";

void rememberLastUser()
{
    if (isDatabaseOnServer())
        return rememberHere(serverSection, u"LastUserName", session().user().name);
    ProgIniWriteString(u"Ogólne", lastUserKey(), session().user().name);
}

TUserPass::TUserPass(const QString &fixedName, QWidget *parent)
    : QDialog(parent), m_name(new QLineEdit), m_password(new QLineEdit)
{
    setObjectName("UserPass");
    setWindowTitle(ProgramName + " w." + ProgramVersion);
    m_name->setText(!fixedName.isEmpty()   ? fixedName
                        : isDatabaseOpen() ? ProgIniReadString(u"Ogólne", lastUserKey())
                                           : computerIni().read().readString(serverSection, u"LastUserName"));
    logOn = [this](const QString &name, const QString &password) { admit(checkPassword(name, password)); };
    m_name->setEnabled(fixedName.isEmpty());
    m_password->setEchoMode(QLineEdit::Password);
    typeInCapitals(*m_name);
    typeInCapitals(*m_password);

    auto *buttons = new OkCancel(
        *this, [this] { OkBtnClick(); }, "OK", "&Powrót");
    m_ok = buttons->ok;

    auto *fields = new QFormLayout;
    fields->addRow("Użytkownik", m_name);
    fields->addRow("Hasło", m_password);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(fields);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    addHelpKey(*this, "logowanie");
    m_name->setMinimumWidth(fontMetrics().averageCharWidth() * 30);
    (m_name->text().isEmpty() ? m_name : m_password)->setFocus();
}

void TUserPass::OkBtnClick()
{
    if (m_name->hasFocus() && m_password->text().isEmpty())
        return m_password->setFocus(); // Enter goes to the next field, as everywhere
    try {
        logOn(m_name->text(), m_password->text());
        accept();
    } catch (const ShownElsewhere &) {
        reject();
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        ErrorMsg(error.message);
        if (++m_failures == 3)
            return reject();
        QLineEdit *wrong = dynamic_cast<const UnknownUser *>(&error) ? m_name : m_password;
        wrong->setFocus();
        wrong->selectAll();
        m_ok->setDefault(true); // it loses that when it had the keyboard itself
    }
}

/// The one user of a database that has no other, when he has no password.
static User soleUserWithoutPassword()
{
    const auto users =
        rowsOf<int, std::optional<QString>>(R"(SELECT "@I", "Haslo" FROM bin."USERS" ORDER BY "@I" LIMIT 2)");
    if (users.size() != 1)
        return {};
    const auto &[number, password] = users.front();
    return password ? User() : userNumbered(number);
}

static User userOfCommandLine(const CommandLine &line)
{
    try {
        return line.userName.isEmpty() ? User() : checkPassword(line.userName, line.password);
    } catch (const Error &) {
        return {}; // the dialog asks
    }
}

void askWhoLogsOn(const QString &database, const CommandLine &line)
{
    if (!isServerThere(database)) // the main window opens all the same, and another database can be chosen there
        throw Error(ErrorKind::FileError,
                    "Komputer " + computerOf(database) + " nie odpowiada. Sprawdź, czy jest włączony.");
    if (!line.userName.isEmpty()) {
        try {
            return logOnToServer(database, line.userName, line.password);
        } catch (const WrongLogon &) { // the dialog asks
        }
    }
    TUserPass dialog;
    dialog.setWindowTitle(dialog.windowTitle() + " - " + computerOf(database));
    dialog.logOn = [&](const QString &name, const QString &password) { logOnToServer(database, name, password); };
    if (dialog.exec() != QDialog::Accepted)
        throw AbortError();
}

void Logon(const CommandLine &line, const Admission &admit)
{
    User user = soleUserWithoutPassword();
    if (user.number == 0)
        user = userOfCommandLine(line);
    if (user.number > 0)
        return admit(user);
    TUserPass dialog;
    dialog.admit = admit;
    if (dialog.exec() != QDialog::Accepted)
        throw AbortError();
}
