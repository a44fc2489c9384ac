#include "data/dm.h"

#include "entries/books.h"
#include "firms/windows/owners.h"
#include "oldbooks.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QTabWidget>
#include <QTimer>
#include <benchmark/benchmark.h>

// The clicks of a day beside those in lists (lists_bench.cpp), in books of five years with 100,000 documents each: a
// window opens, and each counter is a further click in it, in milliseconds. None may take longer than 100.

namespace {

double waited(const std::function<void()> &click)
{
    QElapsedTimer timer;
    timer.start();
    click();
    QApplication::processEvents();
    return double(timer.nsecsElapsed()) / 1e6;
}

using Click = std::function<void(const QString &name, const std::function<void()> &what)>;

/// Some windows open before their rows are there: then a key waits for a step of that.
bool isFilling(const QWidget &window)
{
    return std::ranges::any_of(window.findChildren<QTimer *>(), [](const QTimer *timer) {
        return timer->isActive() && timer->isSingleShot() && timer->interval() == 0;
    });
}

void clickIn(QWidget &window, benchmark::State &state)
{
    const Click click = [&state](const QString &name, const std::function<void()> &what) {
        state.counters[name.toStdString()] = waited(what);
    };
    QApplication::processEvents(); // it is painted
    for (int step = 1; isFilling(window); ++step)
        click("step" + QString::number(step), [] {});
    auto *list = dynamic_cast<TLForm *>(&window);
    if (!window.isModal()) {
        click("year", [] { workIn(0); });
        click("month", [] { workIn(12); });
    }
    if (auto *tabs = list ? list->MainPage : window.findChild<QTabWidget *>())
        for (int page = 0; page < tabs->count(); ++page)
            if (tabs->isTabVisible(page) && tabs->isTabEnabled(page))
                click("tab" + QString::number(page), [&] { tabs->setCurrentIndex(page); });
}

/// `open` shows a window, or runs a dialog to its end: that is closed after `inside`. Answers the seconds until it was
/// there.
double opened(const std::function<void()> &open, const std::function<void(QWidget &dialog)> &inside)
{
    QElapsedTimer timer;
    double seconds = 0;
    QTimer dialogs;
    QObject::connect(&dialogs, &QTimer::timeout, [&] {
        QWidget *dialog = QApplication::activeModalWidget();
        if (seconds > 0 || !dialog || !dialog->isVisible())
            return;
        seconds = double(timer.nsecsElapsed()) / 1e9;
        dialogs.stop();
        inside(*dialog);
        dialog->close();
    });
    timer.start();
    dialogs.start(0);
    open();
    QApplication::processEvents();
    return seconds > 0 ? seconds : double(timer.nsecsElapsed()) / 1e9;
}

/// A dialog is opened twice: the first time it may have the work of a year to do.
bool measure(benchmark::State &state, const std::function<void()> &open)
{
    bool isDialog = false;
    for (auto _ : state)
        state.SetIterationTime(opened(open, [&](QWidget &dialog) {
            isDialog = true;
            clickIn(dialog, state);
        }));
    if (isDialog)
        state.counters["again"] = opened(open, [](QWidget &) {}) * 1000;
    return isDialog;
}

void openWindow(benchmark::State &state, const char *name)
{
    openBooksOf<OldBooks>();
    WindowRegistry &windows = WindowRegistry::instance();
    const bool isDialog = measure(state, [&] { windows.open(name); });
    QWidget *window = windows.window(name);
    if (window && window->isVisible())
        clickIn(*window, state);
    else if (!isDialog)
        state.SetLabel("not open");
    windows.closeMainWindows();
}

/// A command of the owners' window.
void openForOwner(benchmark::State &state, const char *caption, int owner)
{
    openBooksOf<OldBooks>();
    // The firm pays a lump sum, too, as far as its third owner is concerned.
    database().exec(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=?1 WHERE "@I"=1)",
                    {int(owner == 9003 ? Books::LumpSum : Books::Ledger)});
    DM().OwnerT.EnsureOpen();
    DM().OwnerT.refresh();
    if (!DM().OwnerT.locateKnown("@I", {owner}))
        return state.SkipWithError("no owner");
    const auto command = std::ranges::find(ownerCommands(), QString(caption),
                                           [](const OwnerCommand &one) { return QString(one.caption).remove('&'); });
    QWidget owners;
    if (!measure(state, [&] { command->run(owners); }))
        state.SetLabel("not open");
}

benchmark::internal::Benchmark *once(benchmark::internal::Benchmark *one)
{
    return one->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

const bool registered = [] {
    for (const char *name : {"actVat7", "actVat12", "actOwners"})
        once(benchmark::RegisterBenchmark((std::string("click/") + name).c_str(), openWindow, name));
    for (const auto &[caption, owner] : {std::pair{"Przychody", 9001},
                                         {"PIT-5", 9001},
                                         {"PIT-5L", 9002},
                                         {"PIT-28", 9003},
                                         {"ZUS", 9001},
                                         {"Prognoza PIT-5 i PIT-5L", 9001},
                                         {"Rozliczenie składek ZUS", 9001}})
        once(benchmark::RegisterBenchmark((std::string("click/") + caption).c_str(), openForOwner, caption, owner));
    return true;
}();

} // namespace
