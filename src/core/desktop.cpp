#include "core/desktop.h"

#include "base/files.h"
#include "core/messages.h"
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
    if (!QProcess::startDetached("xdg-open", {findPath(file)}))
        ErrorMsg("Nie można otworzyć pliku " + file);
}
