#include "app/application.h"

#include "core/exceptions.h"
#include "data/databasefolder.h"
#include <QLibraryInfo>
#include <QTranslator>

Application::Application(int &argc, char **argv) : QApplication(argc, argv)
{
    setApplicationName(ProgramName);
    setApplicationVersion(ProgramVersion);
    setDesktopFileName("lidvar");
    setQuitOnLastWindowClosed(false); // module windows come and go; the main window ends the program
    QLocale::setDefault(QLocale(QLocale::Polish, QLocale::Poland)); // names of months in calendars
    auto *qtTexts = new QTranslator(this);
    if (qtTexts->load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(qtTexts);
}

bool Application::notify(QObject *receiver, QEvent *event)
{
    try {
        return QApplication::notify(receiver, event);
    } catch (...) {
        handleCurrentException();
        return false;
    }
}
