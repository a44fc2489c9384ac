#include "app/newdatabase.h"

#include "base/files.h"
#include "core/administratorsini.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/settings.h"
#include "data/prefilled.h"
#include "database/databasefolder.h"
#include "ui/controls/folderedit.h"
#include "ui/dialogs/paneldialog.h"
#include <QDir>
#include <QLabel>
#include <QVBoxLayout>

static QString askFolder(QWidget *parent)
{
    QWidget panel;
    auto *text = new QLabel("Wybierz lub wpisz folder dla nowej bazy danych\n"
                            "Jeśli podanego folderu nie będzie na Twoim komputerze,\nzostanie on utworzony");
    text->setAlignment(Qt::AlignCenter);
    auto *folder = new FolderEdit(QDir::homePath() + "/");
    auto *layout = new QVBoxLayout(&panel);
    layout->addWidget(text);
    layout->addWidget(folder);
    PanelDialog dialog("Utwórz nową bazę danych", panel, parent, "1502");
    return dialog.Execute() == PanelDialog::Ok ? folder->folder() : QString();
}

/// What holds for the whole installation, without the settings of this database's firms.
static void copyInstallationSettings(const QString &folder)
{
    IniStore(folder + "/BIN/program.ini").update([](IniFile &target) {
        const IniFile &source = programIni().read();
        for (const QString &section : source.sections())
            if (!section.startsWith("Firma_") && section != TakenLists)
                for (const QString &key : source.keys(section))
                    target.write(section, key, source.readString(section, key));
        for (const auto own : {u"Ostatnia archiwizacja BIN", u"FTPDir"}) // what was archived, and sent for servicing
            target.deleteKey(u"Ogólne", own);
    });
    replaceFile(folder + "/BIN/administrator.ini", administratorsIni().read().contents());
}

QString makeNewDatabase(QWidget *parent)
{
    if (!userAgrees("Program utworzy dodatkową pustą bazę danych.\r\n"
                    "Utworzenie nowej bazy danych nie spowoduje usunięcia dotychczasowych danych,\r\n"
                    "do których powrót umożliwia funkcja \"Zmiana bazy danych\".\r\n"
                    "Kontynuować tworzenie nowej bazy danych? "))
        return {};
    const QString folder = askFolder(parent);
    if (folder.isEmpty() || !userAgrees("Czy na pewno utworzyć nową bazę danych w folderze " + folder + " ?"))
        return {};
    createDatabase(folder);
    copyInstallationSettings(folder);
    ReenableCondWarning(CondMessage::UnknownDiskSpace, CondScope::Computer);
    return folder;
}
