/*
 * Opens a list window and works through it as a user would: jumping, sorting, filtering,
 * highlighting, searching and printing, for a month, a year and all years. Windows of type TLForm
 * are driven through their table, those of type T_frmQueryForm through the dataset of their grid.
 * Each click goes through one Clicks object, which times it and writes slow ones into the
 * counters, while the iteration's own time is only that of the first opening. ListBooks prepares
 * the data that the clicks count on, such as contractor 1 and the group Stali.
 */
#include "contractors/kdm.h"
#include "engine/values.h"
#include "oldbooks.h"
#include "print/printout.h"
#include "print/windows/gridlist.h"
#include "settlements/windows/itemswindow.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/listtitle.h"
#include "ui/windows/queryform.h"
#include "ui/windows/tlform.h"
#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QTabWidget>
#include <QTimer>
#include <benchmark/benchmark.h>
#include <ctime>

// Clicks in list windows, in milliseconds: a window opens, and of the further clicks in it the worst one and all that
// take longer than half of what they may. None may take longer than 100. "cpu" is the processor time of all threads:
// where others work on the same computer, a click of one thread takes no longer than that when they don't.

namespace {

/// Beside the ledger: 20,000 transfers and 20,000 internal documents.
void addOtherDocuments()
{
    // Five years of 100,000 entries are 500,000, and every 25th gives 20,000 transfers. The
    // documents below take the remainder 1, so no entry serves twice.
    storeUncounted(R"(INSERT INTO firm."NPRZELEW"("Data","@Kontrahent","@IOdbiorca","Kwota","Tytułem 1","WP","Rodzaj")
        SELECT "Data wpisu",1,"@IKontrah","Kwota brutto","Nr dowodu",'P',0 FROM firm."KSIEGA" WHERE "@I"%25=0)");
    storeUncounted(R"(INSERT INTO firm."DOWWEW"("@I","Data","Rodzaj","Nr kolejny","Nr dowodu","Tresc","Kwota")
        SELECT "@I","Data wpisu",0,"@I","@I"||'/DW',"Zdarzenie2","Kwota brutto"
        FROM firm."KSIEGA" WHERE "@I"%25=1)");
}

/// Each tenth payment is between the firm and its first contractor, on whom the list of contractors stands. A third of
/// them is in a group.
void changeContractors()
{
    // Contractors 11, 21, 31 and so on hand their payments to contractor 1.
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKontrah"=1 WHERE "@IKontrah"%10=1)");
    storeUncounted("INSERT INTO " + sqlNameOf("GRKONTR") + R"(("@I","Nazwa") VALUES(1,'Stali'))");
    // Takes 1, 4, 7 and so on, so contractor 1 with his many payments is in the group, too.
    storeUncounted("UPDATE " + sqlNameOf("KONTRAH") + R"( SET "@IGrupa"=1 WHERE "@I"%3=1)");
}

struct ListBooks : OldBooks {
    ListBooks()
    {
        addOtherDocuments();
        changeContractors();
        database().value("PRAGMA firm.wal_checkpoint(TRUNCATE)"); // as after a while of work
        DataModules::forEachTable([](QzTable &table) { table.refresh(); });
    }
};

double processorTime() ///< in milliseconds
{
    // On POSIX systems this sums the threads: four that work 30 ms side by side count as 120,
    // though the click took 30.
    return double(std::clock()) * 1000 / CLOCKS_PER_SEC;
}

/// Measures one click after the other.
class Clicks {
public:
    explicit Clicks(benchmark::State &state) : m_state(state) { }
    ~Clicks() { m_state.counters["worst"] = m_worst; }

    double operator()(const QString &name, const std::function<void()> &click)
    {
        const double before = processorTime();
        QElapsedTimer timer;
        timer.start();
        click();
        QApplication::processEvents();
        const double waited = double(timer.nsecsElapsed()) / 1e6;
        m_worst = std::max(m_worst, waited);
        // A click of 50 ms or less only counts towards the worst. The counters are keyed by name,
        // so of two slow clicks with one name just the later would stay: clicks repeated for each
        // period carry it in their names.
        if (waited > 50) {
            m_state.counters[name.toStdString()] = waited;
            m_state.counters[name.toStdString() + " cpu"] = processorTime() - before;
        }
        return waited;
    }

private:
    benchmark::State &m_state;
    double m_worst = 0;
};

/// What a row shows, as it is typed into the search.
QString textIn(const Dataset &rows, int row, const Field &field)
{
    const RowPeek peek(rows, row);
    // Lookups and coded values are stored otherwise than they are shown, and a user types what he
    // sees.
    const bool isAsShown = field.kind() == Field::Kind::Lookup || !field.codedValues.isEmpty();
    return isAsShown ? field.displayText() : plainText(field.value());
}

/// By every field that the search offers: what stands nowhere, and what the last row has.
void search(GridWindow &window, const QString &period, Clicks &click)
{
    Dataset &rows = *window.dataset();
    for (const Field *field : window.offeredFields(false)) {
        // Without rows there is no last row to take texts from: recordCount() - 1 would be -1.
        if (field->type() == FieldType::Boolean || rows.isEmpty())
            continue;
        const auto find = [&](const QString &how, const QString &text, TextPart part) {
            if (text.isEmpty())
                return;
            if (auto *query = dynamic_cast<Query *>(&rows))
                query->refresh(); // else one search reads rows for the next one
            click("find" + how + period + ' ' + field->name(), [&] {
                findRow(rows, {.text = text, .field = field->name(), .match = part}, false, [] { return false; });
            });
        };
        const auto text = [&](const char *typed) { return isTextual(field->type()) ? "QX" : typed; };
        const bool isDate = field->type() == FieldType::Date || field->type() == FieldType::DateTime;
        find("", text(isDate ? "-1911" : "-12345"), TextPart::Fragment);
        find("Beginning", text(isDate ? "11-11-1911" : "-12345"), TextPart::Beginning);
        const QString last = textIn(rows, rows.recordCount() - 1, *field);
        find("Last", last, TextPart::Beginning);
        // Of FV/123/2024, 11 characters, a third is 3: the part is 123/2, and the text for the
        // whole is FV/123/2, which no longer equals the value it came from. With one or two
        // characters nothing is cut.
        find("Part", last.mid(last.size() / 3, 5), TextPart::Fragment);
        find("Whole", last.chopped(last.size() / 3), TextPart::Whole);
        if (field->kind() == Field::Kind::Data && dynamic_cast<Table *>(&rows))
            click("findQuickly" + period + ' ' + field->name(), [&] {
                rows.locateKnown(field->name(), {text(isDate ? "11-11-1911" : "-12345")},
                                 LocateOption::CaseInsensitive | LocateOption::Partial);
            });
    }
}

/// The list on paper, in the preview.
void print(GridWindow &window, const QString &period, Clicks &click)
{
    click("print" + period, [&] { showGridList(window, {.title = {window.windowTitle()}}); });
    // The preview isn't handed back by showGridList(), so it is sought among the open windows by
    // its viewer interface.
    for (QWidget *preview : QApplication::topLevelWidgets())
        if (dynamic_cast<PrintoutViewer *>(preview))
            click("closePreview" + period, [&] { preview->close(); });
}

/// To the entries of the positions that are shown.
void passHighlightsOn(TLForm &window, const QString &period, Clicks &click)
{
    // Found by the start of its tooltip: a window without such a button skips this, and so would
    // one whose tooltip is reworded.
    for (auto *button : window.findChildren<QAbstractButton *>())
        if (button->toolTip().startsWith("Podświetla w księdze"))
            click("passOn" + period, [&] { button->click(); });
}

void clickInList(TLForm &window, const QString &period, Clicks &click)
{
    // Sums, order and filter are put back after use and the highlights cleared, so the next period
    // starts from the same kind of list.
    QzTable &table = *window.Table;
    click("last" + period, [&] { table.last(); });
    click("first" + period, [&] { table.first(); });
    click("sums" + period, [&] { window.toggleSums(); });
    click("noSums" + period, [&] { window.toggleSums(); });
    const QString order = table.indexName();
    for (const IndexDef &index : table.indexes())
        if (!table.master() && !index.name.startsWith(u'@'))
            click("sort" + period + ' ' + index.name, [&] { table.setIndexName(index.name); });
    click("sort" + period + " back", [&] { table.setIndexName(order); });
    // Leaves out only key 7, so nearly all rows pass the filter and stay.
    click("filter" + period, [&] { table.PushFilter("[@I]<>7"); });
    click("noFilter" + period, [&] { table.PopFilter(); });
    // Everything is highlighted before the highlights are passed on and shown alone, so these
    // clicks meet as many rows as there are. Inverting then leaves none.
    click("highlight" + period, [&] { table.HighlightAll(); });
    passHighlightsOn(window, period, click);
    click("highlighted" + period, [&] { window.ShowHighlightedOnly(true); });
    click("all" + period, [&] { window.ShowHighlightedOnly(false); });
    click("invert" + period, [&] { table.InvertHighlights(); });
    click("unhighlight" + period, [&] { table.UnhighlightAll(); });
    search(window, period, click);
    print(window, period, click);
}

void clickInList(T_frmQueryForm &window, const QString &period, Clicks &click)
{
    Dataset &rows = *window.FGrid->dataset();
    click("last" + period, [&] { rows.last(); });
    click("first" + period, [&] { rows.first(); });
    click("sums" + period, [&] { window.toggleSums(); });
    click("noSums" + period, [&] { window.toggleSums(); });
    for (const char command : {'A', 'N'})
        click("highlight" + period + ' ' + command, [&] { window.HighlightCommand(QChar(command)); });
    // Nothing sets the first order back afterwards, unlike in the other clickInList();
    // chooseInList() clears SortField itself.
    for (const GridColumn &column : window.FGrid->columns())
        click("sort" + period + ' ' + column.field, [&] { window.FGrid->titleClick(column.field); });
    search(window, period, click);
    print(window, period, click);
}

/// What the dialog of a window's properties does when it is confirmed.
struct Properties : T_frmQueryForm {
    // Naming the members through the derived class gives access to protected ones, and the
    // pointers still fit a plain T_frmQueryForm, so no Properties object is needed. All values are
    // set before the one call that applies them.
    static void choose(T_frmQueryForm &window, const ColumnValues &choices)
    {
        for (const auto &[field, value] : choices)
            (window.*&Properties::setParameter)(field, value);
        (window.*&Properties::AfterFilterChange)();
    }
};

void chooseInList(ItemsWindow &window, Clicks &click)
{
    const QVariant none;
    const QDate newYear(lastYear, 1, 1);
    for (const auto &[name, range] : {std::pair{" all", none},
                                      {" paid", ItemsWindow::Paid},
                                      {" unpaid", ItemsWindow::Unpaid},
                                      {" overdue", ItemsWindow::Overdue},
                                      {" unsettled", ItemsWindow::Unsettled}}) {
        const auto choose = [&, name = QString(name)](const char *what, const ColumnValues &choices) {
            click("choose" + name + what, [&] { Properties::choose(window, choices); });
        };
        choose("", {{"Range", range}});
        clickInList(window, name, click);
        // Else the choices below would pay for the sorting that clickInList() left.
        window.SortField.clear();
        // A choice stays until it is set again, so each narrow one is followed by its undoing, and
        // the next is measured without it.
        choose(" received", {{"Rodzaj", 0}});
        choose(" of both sides", {{"Rodzaj", none}});
        choose(" issued this year", {{"DataOd", newYear}});
        choose(" issued ever", {{"DataOd", none}});
        choose(" due this year", {{"TerminOd", newYear}});
        choose(" due ever", {{"TerminOd", none}});
        if (!window.tblU.findField("Grupa"))
            continue;
        choose(" of a contractor", {{"@IKontrah", 1}});
        // The contractor is lifted in the same step that sets the group, so the two don't narrow
        // the list together.
        choose(" of a group", {{"@IKontrah", none}, {"Grupa", "Stali"}});
        choose(" of everybody", {{"Grupa", none}});
    }
}

void openWindow(benchmark::State &state, const char *name)
{
    openBooksOf<ListBooks>();
    WindowRegistry &windows = WindowRegistry::instance();
    // An opening that runs a dialog waits for its end; the timer still fires in the dialog's event
    // loop and closes it.
    QTimer dialogs; // some ask first
    QObject::connect(&dialogs, &QTimer::timeout, [] {
        if (QWidget *dialog = QApplication::activeModalWidget())
            dialog->close();
    });
    dialogs.start(100);
    Clicks click(state);
    dataModule<TKDM>().KontrT.Locate("@I", {1}); // whose settlements two of them show
    // Click times are in milliseconds, manual times in seconds: 80 becomes 0.08.
    for (auto _ : state)
        state.SetIterationTime(click("open", [&] { windows.open(name); }) / 1000);
    QWidget *window = windows.window(name);
    if (!window || !window->isVisible())
        return state.SkipWithError("it didn't open");
    for (const auto &[month, period] : {std::pair{12, ""}, {0, " year"}, {everything, " ever"}}) {
        click("period" + QString(period), [&] { workIn(month); });
        if (auto *list = dynamic_cast<TLForm *>(window))
            clickInList(*list, period, click);
        else if (auto *query = dynamic_cast<T_frmQueryForm *>(window); query && query->FGrid->dataset())
            clickInList(*query, period, click);
    }
    // The loop ended with all years; the choices and tabs are measured in December again.
    click("month", [] { workIn(12); });
    if (auto *items = dynamic_cast<ItemsWindow *>(window))
        chooseInList(*items, click);
    if (auto *tabs = window->findChild<QTabWidget *>())
        for (int page = 0; page < tabs->count(); ++page)
            if (tabs->isTabVisible(page) && tabs->isTabEnabled(page))
                click("tab" + QString::number(page), [&] { tabs->setCurrentIndex(page); });
    // Closing may destroy the window, so `window` isn't used from here on. The second opening is
    // timed against the first, and the last closing, untimed, leaves no window to the next case.
    click("close", [&] { windows.closeMainWindows(); });
    click("again", [&] { windows.open(name); });
    windows.closeMainWindows();
}

const bool registered = [] {
    for (const char *name :
         {"actKsiega", "actPozycjeKsiegi", "actKontrahenci", "actKasaBank", "actRozrachunki", "actWindykacja",
          "actWindykacjaKontrah", "actPrzelewy", "actDW", "actSrodkiTrwale", "actWyposazenie", "actSamochody"})
        benchmark::RegisterBenchmark((std::string("list/") + name).c_str(), openWindow, name)
            ->Iterations(1)
            ->UseManualTime()
            ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
