#include "app/modules.h"
#include "app/openwindows.h"
#include "app/workplace.h"
#include "core/datamodule.h"
#include "core/session.h"
#include "core/settings.h"
#include "firms/currentfirm.h"
#include "period.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include <QApplication>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTabWidget>
#include <benchmark/benchmark.h>
#include <memory>

// The clicks of a day in books of five years with 100,000 documents each: a window opens, and each counter is a further
// click in it, in milliseconds. None may take longer than 100.

namespace {

struct OldBooks {
    OldBooks()
    {
        registerModules();
        makeBooks(database(), {.contractors = 2000, .documents = 100'000, .year = lastYear, .years = 5});
        database().exec(R"(INSERT OR REPLACE INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
        database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?1,"KasaWlaczona"=1,"WindykacjaWlaczona"=1)",
                        {QDate(2010, 1, 1)});
        OpenDatabase::setUser(1, true);
        userIni(1).open(session().binFile("user1.ini"));
        DataModules::makeKept();
        SetCurrentFirm(1);
        workIn(12);
        OpenAllTables();
    }
    ~OldBooks()
    {
        DeleteWindows(); // they are made for this database
        userIni(1).close();
    }
    AgreeingUser user;
    OpenDatabase db;
};

double waited(const std::function<void()> &click)
{
    QElapsedTimer timer;
    timer.start();
    click();
    QApplication::processEvents();
    return double(timer.nsecsElapsed()) / 1e6;
}

void clickIn(TLForm &window, benchmark::State &state)
{
    const auto click = [&state](const QString &name, const std::function<void()> &what) {
        state.counters[name.toStdString()] = waited(what);
    };
    click("last", [&] { window.Table->last(); });
    click("first", [&] { window.Table->first(); });
    click("sums", [&] { window.ToggleSums(); });
    click("noSums", [&] { window.ToggleSums(); });
    const QString order = window.Table->indexName();
    for (const IndexDef &index : window.Table->indexes())
        if (index.name != order) {
            click("sort", [&] { window.Table->setIndexName(index.name); });
            click("sortBack", [&] { window.Table->setIndexName(order); });
            break;
        }
    click("filter", [&] { window.Table->PushFilter("[@I]<>7"); });
    click("noFilter", [&] { window.Table->PopFilter(); });
    click("year", [] { workIn(0); });
    click("month", [] { workIn(12); });
    for (int page = 0; page < window.MainPage->count(); ++page)
        if (window.MainPage->isTabVisible(page) && window.MainPage->isTabEnabled(page))
            click("tab" + QString::number(page), [&] { window.MainPage->setCurrentIndex(page); });
}

void openWindow(benchmark::State &state, const char *name)
{
    static std::unique_ptr<OldBooks> books;
    if (!books) {
        qAddPostRoutine([] { books.reset(); });
        books = std::make_unique<OldBooks>();
    }
    WindowRegistry &windows = WindowRegistry::instance();
    for (auto _ : state)
        waited([&] { windows.open(name); });
    if (auto *list = dynamic_cast<TLForm *>(windows.window(name)); list && list->isVisible())
        clickIn(*list, state);
    else if (QWidget *other = windows.window(name); other && other->isVisible()) {
        state.counters["year"] = waited([] { workIn(0); });
        state.counters["month"] = waited([] { workIn(12); });
        if (auto *tabs = other->findChild<QTabWidget *>())
            for (int page = 0; page < tabs->count(); ++page)
                state.counters["tab" + std::to_string(page)] = waited([&] { tabs->setCurrentIndex(page); });
    } else
        state.SetLabel("not open");
    windows.closeMainWindows();
}

const bool registered = [] {
    for (const char *name :
         {"actKsiega", "actPozycjeKsiegi", "actKontrahenci", "actKasaBank", "actRozrachunki", "actWindykacja",
          "actWindykacjaKontrah", "actPrzelewy", "actDW", "actVat7", "actZdarzenie"})
        benchmark::RegisterBenchmark((std::string("click/") + name).c_str(), openWindow, name)
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
