#include "core/desktop.h"

#include "base/codepages.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/session.h"
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

void RunCalculator()
{
    for (const char *program :
         {"gnome-calculator", "kcalc", "mate-calc", "galculator", "qalculate-gtk", "speedcrunch", "xcalc"})
        if (const QString path = QStandardPaths::findExecutable(program);
            !path.isEmpty() && QProcess::startDetached(path, {}))
            return;
    ErrorMsg("Uruchomienie kalkulatora jest niemożliwe.");
}

void OpenInNotepad(const QString &file)
{
    const QString copy = session().tempFolder + '/' + QFileInfo(file).fileName();
    replaceFile(copy, decodeWin1250(readFile(file)).toUtf8());
    if (!QProcess::startDetached("xdg-open", {copy}))
        ErrorMsg("Nie można otworzyć pliku " + file);
}
