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

void showInEditor(const QString &fileName, const QString &text)
{
    const QString file = session().tempFolder + '/' + fileName;
    replaceFile(file, text.toUtf8());
    if (!QProcess::startDetached("xdg-open", {file}))
        DetailErrorMsg("Nie można otworzyć pliku " + file, text, true);
}

void OpenInNotepad(const QString &file)
{
    showInEditor(QFileInfo(file).fileName(), decodeWin1250(readFile(file)));
}
