#pragma once

#include <QDialog>

class QLineEdit;
class QPushButton;
struct CommandLine;

/// Asks for a name and a password and starts the user's session with them.
class TUserPass : public QDialog {
    Q_OBJECT

public:
    /// With `fixedName` the password of that user is asked for, else the name last used at this computer is offered.
    explicit TUserPass(const QString &fixedName = {}, QWidget *parent = nullptr);

private:
    void OkBtnClick();

    QLineEdit *m_name;
    QLineEdit *m_password;
    int m_failures = 0;
};

/// The logon at the start: without a dialog for a sole user who has no password and for the user of the command line.
/// Throws `AbortError` when nobody logged on.
void Logon(const CommandLine &line);
void RememberLastUser(); ///< for the next logon at this computer
