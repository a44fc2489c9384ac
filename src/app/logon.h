#pragma once

#include "users/users.h"
#include <QDialog>
#include <functional>

class QLineEdit;
class QPushButton;
struct CommandLine;

/// What happens with a user who gave his password; it may refuse him with an error.
using Admission = std::function<void(const User &)>;

/// Asks for a name and a password and starts the user's session with them.
class TUserPass : public QDialog {
    Q_OBJECT

public:
    /// With `fixedName` the password of that user is asked for, else the name last used at this computer is offered.
    explicit TUserPass(const QString &fixedName = {}, QWidget *parent = nullptr);

    Admission admit = StartUserSession;
    /// Checks what was typed and admits the user; throws what he is to be told.
    std::function<void(const QString &name, const QString &password)> logOn;

private:
    void OkBtnClick();

    QLineEdit *m_name;
    QLineEdit *m_password;
    QPushButton *m_ok;
    int m_failures = 0;
};

/// The logon at the start: without a dialog for a sole user who has no password and for the user of the command line.
/// Throws `AbortError` when nobody logged on.
void Logon(const CommandLine &line, const Admission &admit = StartUserSession);
/// The same before a database on a server is opened: the server checks who he is. `StartUserSession` comes then.
void askWhoLogsOn(const QString &database, const CommandLine &line);
void rememberLastUser(); ///< for the next logon at this computer
