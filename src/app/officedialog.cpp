#include "app/officedialog.h"

#include "core/messages.h"
#include "database/officemove.h"
#include "engine/foldertables.h"
#include "engine/server/serverlogins.h"
#include "ui/dialogs/paneldialog.h"
#include "users/users.h"
#include "users/windows/passwordedit.h"
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

/// Logs ADMIN on there, and answers the database's name.
static QString askServer(QWidget *parent)
{
    QWidget panel;
    auto *text =
        new QLabel("Program skopiuje tę bazę danych na komputer, który będzie ją przechowywał dla całego biura.\n"
                   "Obecny katalog pozostanie bez zmian.\n\n"
                   "Najpierw na tamtym komputerze trzeba wykonać polecenie:  sudo lidvar-server\n"
                   "Podaje ono nazwę komputera i pierwsze hasło użytkownika ADMIN.");
    auto *computer = new QLineEdit;
    auto *password = new QLineEdit;
    password->setEchoMode(QLineEdit::Password);
    typeInCapitals(*password);
    auto *fields = new QFormLayout;
    fields->addRow("&Komputer", computer);
    fields->addRow("&Hasło ADMIN", password);
    auto *layout = new QVBoxLayout(&panel);
    layout->addWidget(text);
    layout->addLayout(fields);
    PanelDialog dialog("Udostępnij innym komputerom", panel, parent, "1502");
    QString root;
    dialog.onOk = [&] {
        const QString typed = computer->text().trimmed();
        if (typed.isEmpty())
            throw Error("Podaj nazwę komputera");
        root = isServerPlace(typed) ? typed : rootOnServer(typed);
        logOnToServer(root, "ADMIN", password->text());
    };
    return dialog.Execute() == PanelDialog::Ok ? root : QString();
}

static void showPasswords(const QList<FirstPassword> &passwords, QWidget *parent)
{
    if (passwords.isEmpty())
        return;
    QWidget panel;
    auto *list = new QPlainTextEdit;
    list->setReadOnly(true);
    for (const FirstPassword &one : passwords)
        list->appendPlainText(one.user.leftJustified(22) + one.password);
    QFont font = list->font();
    font.setFamily("monospace");
    list->setFont(font);
    auto *layout = new QVBoxLayout(&panel);
    layout->addWidget(new QLabel("Pierwsze hasła użytkowników. Zapisz je i przekaż: program pokazuje je tylko teraz.\n"
                                 "Przy pierwszym logowaniu każdy ustali własne."));
    layout->addWidget(list);
    PanelDialog dialog("Hasła użytkowników", panel, parent);
    dialog.cancelButton->hide();
    dialog.Execute();
}

QString moveToServer(QWidget *parent)
{
    const QString root = askServer(parent);
    if (root.isEmpty())
        return {};
    showPasswords(copyDatabaseToServer(root), parent);
    InfoMsg("Dane zostały skopiowane i sprawdzone. Program otworzy je teraz na komputerze " + computerOf(root)
            + ".\r\n\r\nNa pozostałych komputerach wybierz \"Zmiana bazy danych\" i wpisz tę nazwę.");
    return root;
}
