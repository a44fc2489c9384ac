#include "app/mainwindow.h"
#include "app/modules.h"
#include "app/services.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "base/inistore.h"
#include "core/session.h"
#include "support/books.h"
#include <QApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// An accounting office with 250 firms begins its day: the main window is there within 1.5 seconds, with every table
// open.

namespace {

void makeOffice(const QString &folder)
{
    CreateDatabase(folder);
    Database database(folder);
    makeBooks(database, {.firms = 2, .emptyFirms = 248, .documents = 3000});
    IniStore(folder + "/BIN/user1.ini").write(u"PMainF", u"FirmaIde", 1);
}

void startProgram(benchmark::State &state)
{
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8() + "/.config");
    makeOffice(home.path() + "/Lidvar");
    session().connectionId = "ABC1234";
    installServices();
    registerModules();
    for (auto _ : state) {
        TSplashF splash;
        TPMainF window({.userName = "ADMIN"}, splash);
        window.start();
        QApplication::processEvents(); // opens the tables
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
    CloseWorkplace();
}
BENCHMARK(startProgram)->Unit(benchmark::kMillisecond);

} // namespace
