// Every window that the menus lead to, as its user finds it.

#include "app/bookkeeping.h"
#include "app/logon.h"
#include "data/closingdates.h"
#include "data/windows/help.h"
#include "engine/database_p.h"
#include "engine/server/serverlogins.h"
#include "engine/server/serverstore.h"
#include "engine/server/serverupkeep.h"
#include "firms/dtmowners.h"
#include "firms/windows/owners.h"
#include "support/accesskeys.h"
#include "support/server.h"
#include "ui/controls/pagestyle.h"
#include "ui/windows/tlprform.h"
#include "users/rdm.h"
#include "users/rights.h"
#include <QDir>
#include <QHeaderView>
#include <QLineEdit>
#include <QTableView>

namespace {

/// A sole trader's January.
class EachWindow : public Bookkeeping {
protected:
    // Builds the least that the windows need to show something: a firm, an owner who also has a
    // row of her own in tblUdzialowcy, a contractor, a stored sale and a report. A row that others
    // refer to comes before them, as its "@I" or its name must exist by then.
    EachWindow() : Bookkeeping({2014, 1, 2})
    {
        // QApplication owns the style it is given and deletes it when another one is set, so
        // nothing here deletes PageStyle.
        QApplication::setStyle(new PageStyle); // as the program does
        set(DM().FirmT, {{"Nazwa", "ŻAK"}, {"Data rozp. działalności", QDate(2010, 1, 1)}});
        CloseAllWindows();
        QzTable &owner = DM().OwnerT, &contractors = dataModule<TKDM>().KontrT;
        owner.append();
        set(owner, {{"Nazwisko", "Żak"}, {"Imię", "Anna"}});
        dataModule<TdtmOwners>().tblUdzialowcy.append();
        set(dataModule<TdtmOwners>().tblUdzialowcy, {{"@IOwner", owner["@I"].asInteger()}});
        contractors.append();
        set(contractors, {{"Skrot", "JEŻ"}, {"Termin", 14}, {"@IWaluta", 1}});
        const QDate january(2014, 1, 1);
        workIn(january);
        store({"S", "FS/1", "JEŻ", 5, "", {"7 23 10000"}}, january);
        newReport(false, january);
        // Empties the messages that the preparation has caused, so that a test reads only its own.
        him.take();
    }
    // Styles belong to the whole application and would outlast the fixture, so the earlier one is
    // made anew from its name.
    ~EachWindow() override { QApplication::setStyle(m_usualStyle); }

    /// Labels, buttons and titles of columns that lack room.
    static QStringList cutOff(const QWidget &window)
    {
        // Collects instead of stopping at the first, so that one failure names all the texts of a
        // window. Hidden widgets are passed over, so each page has to be looked at while it shows.
        QStringList texts;
        for (const QWidget *widget : window.findChildren<QWidget *>()) {
            if (!widget->isVisible())
                continue;
            const auto *label = qobject_cast<const QLabel *>(widget);
            const auto *button = qobject_cast<const QAbstractButton *>(widget);
            // A label that wraps its words can go on in the next line, so its width says nothing
            // and it counts as having no text.
            const QString text = label && !label->wordWrap() ? label->text() : button ? button->text() : QString();
            if (!text.isEmpty() && widget->minimumSizeHint().width() > widget->width())
                texts << text;
            const auto *table = qobject_cast<const QTableView *>(widget);
            const QHeaderView *titles = table ? table->horizontalHeader() : nullptr;
            // Without a table the null header ends the loop at once. A title needs its own width
            // and 4 pixels more: one of 60 pixels is reported in a section of 63, but not in one
            // of 64. Brackets tell titles from labels.
            for (int column = 0; titles && titles->isVisible() && column < titles->count(); ++column)
                if (const QString title = table->model()->headerData(column, Qt::Horizontal).toString();
                    !titles->isSectionHidden(column)
                    && titles->fontMetrics().horizontalAdvance(title) + 4 > titles->sectionSize(column))
                    texts << '[' + title + ']';
        }
        return texts;
    }
    /// Labels whose letter leads to nothing that takes the keyboard.
    static QString deadLetters(const QWidget &window)
    {
        QStringList texts;
        // A label passes its letter on to its buddy. It is dead if there is no buddy, or if the
        // buddy's focus policy keeps the keyboard away.
        for (const QLabel *label : window.findChildren<QLabel *>())
            if (label->isVisible() && label->text().contains('&')
                && (!label->buddy() || label->buddy()->focusPolicy() == Qt::NoFocus))
                texts << label->text();
        return texts.join(", ");
    }
    static bool hasHelp(const QString &topic)
    {
        // All entries below :/help are joined into one text, which is then searched for the
        // anchor: the topic "abc" is found as name="abc", with its quotes, so that a longer name
        // that merely begins alike doesn't count.
        QByteArray pages;
        helpWindow();
        for (const QString &module : QDir(":/help").entryList())
            pages += readFile(":/help/" + module);
        return pages.contains("name=\"" + topic.toUtf8() + '"');
    }

    // The checks common to windows, pages and dialogs. They are all EXPECT, so that one run
    // reports everything that is wrong with a window, and the trace adds its name to each failure.
    static void look(QWidget &window, const QString &name)
    {
        // Layout and focus settle only when pending events have been handled; before that, widths
        // and the focus widget could be out of date.
        QApplication::processEvents();
        picture(window, name);
        SCOPED_TRACE(name.toStdString());
        EXPECT_NE(window.windowTitle(), "");
        // With no focus widget at all this fails too, as a null pointer has no ancestor.
        EXPECT_TRUE(window.isAncestorOf(QApplication::focusWidget())) << "the keyboard is elsewhere";
        EXPECT_EQ(doubledNow(window).toStdString(), "") << "letters that reach two controls";
        EXPECT_EQ(cutOff(window).join(", ").toStdString(), "");
        EXPECT_EQ(deadLetters(window).toStdString(), "");
        if (const auto *list = qobject_cast<GridWindow *>(&window)) {
            EXPECT_TRUE(hasHelp(list->HelpTopic)) << list->HelpTopic.toStdString();
        }
    }
    /// Also the pages of an entry.
    static void lookAtAll(QWidget &window, const QString &name)
    {
        look(window, name);
        auto *list = qobject_cast<TLPRForm *>(&window);
        if (!list || !list->Table->active() || list->Table->isEmpty())
            return;
        // Return on a row opens its entry. Without an open table that has rows there is nothing to
        // open, hence the return above.
        press(Qt::Key_Return);
        if (!window.isActiveWindow()) // it led on to another one
            return;
        look(window, name + "-entry");
        // Page 0 counts as seen with the entry itself, so three tabs give the further names
        // "-entry1" and "-entry2". Tabs that lie on a hidden page are passed over.
        for (QTabWidget *tabs : list->Pozycja->findChildren<QTabWidget *>())
            for (int page = 1; tabs->isVisible() && page < tabs->count(); ++page)
                if (tabs->isTabVisible(page)) {
                    tabs->setCurrentIndex(page);
                    look(window, name + "-entry" + QString::number(page));
                }
    }

    // Opens a window, hands it to `action` and closes it, whether it is modal or not. A modal one
    // is dealt with by the timer while open() still waits, any other one after open() has
    // returned.
    static void use(const QString &name, const std::function<void()> &open,
                    const std::function<void(QWidget &window, const QString &name)> &action)
    {
        QTimer modal; // such windows keep the caller until they close
        QObject::connect(&modal, &QTimer::timeout, [&] {
            QWidget *window = QApplication::activeModalWidget();
            if (!window)
                return;
            // Stopped before the action, which handles events itself and would otherwise be
            // entered again for the same window. A stopped timer also tells the code after open()
            // that the work is done.
            modal.stop();
            showAndActivate(*window);
            action(*window, name);
            window->close();
        });
        modal.start(1);
        open();
        QWidget *window = WindowRegistry::instance().window(name);
        // A timer still running means that no modal window came. The registry may know no window
        // of this name, and then nothing is done.
        if (modal.isActive() && window) {
            modal.stop();
            showAndActivate(*window);
            action(*window, name);
            window->close();
        }
        QApplication::processEvents();
    }

    // --- Dialogs behind the menus of a window

    /// Runs `command` and leaves whatever it opens by Esc.
    static void lookAtDialogOf(const QWidget &owner, const QString &name, const std::function<void()> &command)
    {
        // Counts the presses of Esc for the whole command, not for each dialog. Only the first
        // dialog is examined; those that follow, such as a question on leaving, are just left.
        int tries = 0;
        bool busy = false; // looking lets the timer go on
        QTimer opened;
        QObject::connect(&opened, &QTimer::timeout, [&] {
            auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            // If the owner is itself a modal dialog, it is the active one until the command opens
            // another, and Esc would close it too early.
            if (busy || !dialog || dialog == &owner)
                return;
            busy = true;
            showAndActivate(*dialog);
            if (tries == 0)
                lookAtDialog(*dialog, name);
            QTest::keyClick(QApplication::focusWidget() ? QApplication::focusWidget() : dialog, Qt::Key_Escape);
            // Five presses are allowed. The sixth is reported and ends the dialog by done(), since
            // the command would otherwise wait in it forever and the test would hang.
            if (++tries > 5) {
                ADD_FAILURE() << name.toStdString() << " stays after Esc";
                dialog->done(0);
            }
            busy = false;
        });
        opened.start(1);
        // Remembered before the command, so that only windows it has added are closed afterwards,
        // and the owner and the main window stay.
        const QWidgetList before = visibleWindows();
        command();
        QApplication::processEvents();
        for (QWidget *beside : visibleWindows()) // a printout, or another list
            if (!before.contains(beside))
                beside->close();
    }
    static QWidgetList visibleWindows()
    {
        QWidgetList windows = QApplication::topLevelWidgets();
        // Qt's list of top-level widgets also holds hidden ones, such as menus that aren't open.
        windows.removeIf([](const QWidget *window) { return !window->isVisible(); });
        return windows;
    }
    static void lookAtDialog(const QDialog &dialog, const QString &name)
    {
        look(const_cast<QDialog &>(dialog), name);
        SCOPED_TRACE(name.toStdString());
        // A null point stands for a button that wasn't found; the order is compared only when both
        // were.
        QPoint ok, cancel;
        for (const QPushButton *button : dialog.findChildren<QPushButton *>()) {
            if (!button->isVisible())
                continue;
            const QString caption = QString(button->text()).remove('&');
            if (caption == "OK") {
                ok = button->mapTo(&dialog, QPoint());
                EXPECT_EQ(button->text(), "&OK");
            } else if (QStringList{"Anuluj", "Powrót"}.contains(caption)) {
                cancel = button->mapTo(&dialog, QPoint());
            }
        }
        if (!ok.isNull() && !cancel.isNull()) {
            // Either beside or above will do: OK at (200, 300) passes with Anuluj at (290, 300),
            // and OK at (200, 40) with Anuluj at (200, 80).
            EXPECT_TRUE(ok.x() < cancel.x() || ok.y() < cancel.y()) << "OK comes first";
        }
    }
    using Entries = std::function<QList<QAction *>()>;

    /// What is done with the list itself leads to the same dialogs everywhere: the first window shows them.
    bool isToBeTried(const QAction &entry, const QString &text)
    {
        // Captions are compared without the ampersand and the shortcut. Those in `changing` are
        // never tried, those in `common` once for each fixture.
        static const QStringList changing{"Nowy", "Usuń", "Popraw", "Kopiuj", "Wklej", "Odśwież", "Wydruki"},
            common{"Szukaj",         "Filtr",         "Kolumny listy", "Systemowe",
                   "Eksport danych", "Import danych", "Zestawienia",   "Podświetlenia"};
        if (entry.isSeparator() || !entry.isEnabled() || changing.contains(text))
            return false;
        // The first time, m_tried[text] is created as false; exchange() returns that and leaves
        // true, so the entry is tried. From the second time on it returns true and the entry is
        // skipped.
        return !common.contains(text) || !std::exchange(m_tried[text], true);
    }
    /// The entries are made anew each time the menu opens.
    void tryAll(const QWidget &owner, const QString &name, const Entries &entries)
    {
        // An action must not be kept from one step to the next, because opening the menu again may
        // have deleted it. So the index is kept, and entries() is asked each time, for the size
        // too.
        for (qsizetype i = 0; i < entries().size(); ++i) {
            // "&Filtr\tCtrl+F" becomes "Filtr".
            const QString text = entries()[i]->text().remove('&').section('\t', 0, 0);
            if (!isToBeTried(*entries()[i], text))
                continue;
            const QString called = name + '-' + QString(text).replace('/', ' ');
            // A submenu is walked in the same way. Its own list of entries first opens the parent
            // menu again and then the submenu, so both are fresh; `entries` is held by reference,
            // which lasts as long as the recursive call.
            if (entries()[i]->menu())
                tryAll(owner, called, [&entries, i] { return opened(*entries()[i]->menu()); });
            else
                lookAtDialogOf(owner, called, [&] { entries()[i]->trigger(); });
        }
    }
    // Menus that are filled on opening do so on aboutToShow. Emitting it fills them without
    // showing anything, so no popup takes the keyboard.
    static QList<QAction *> opened(QMenu &menu)
    {
        Q_EMIT menu.aboutToShow();
        return menu.actions();
    }
    // A list has its context and print menus tried; a form with an entry also has the buttons of
    // that entry pressed, provided there is a row to show.
    void lookAtDialogsOf(QWidget &window, const QString &name)
    {
        if (auto *list = qobject_cast<TLForm *>(&window))
            for (QMenu *menu : {list->GridPopupMenu, list->PrintMenu})
                tryAll(window, name, [menu] { return opened(*menu); });
        if (auto *entry = qobject_cast<TLPRForm *>(&window);
            entry && entry->Table->active() && !entry->Table->isEmpty())
            pressButtonsOf(*entry, name);
    }
    /// Of every page of the entry.
    static void pressButtonsOf(TLPRForm &window, const QString &name)
    {
        window.MainPage->setCurrentWidget(window.Pozycja);
        QList<QTabWidget *> tabs = window.Pozycja->findChildren<QTabWidget *>();
        // An entry without tabs counts as one page, so that the loop below still runs once.
        const int pages = tabs.isEmpty() ? 1 : tabs[0]->count();
        // Buttons beside the tabs are visible on every page; remembering them keeps them from
        // being pressed again on the next one.
        QSet<QPushButton *> pressed;
        for (int page = 0; page < pages; ++page) {
            if (!tabs.isEmpty())
                tabs[0]->setCurrentIndex(page);
            for (QPushButton *button : window.Pozycja->findChildren<QPushButton *>())
                if (button->isVisible() && button->isEnabled() && !pressed.contains(button) && button != window.OKBtn
                    && !QString(button->text()).remove('&').contains("Anuluj")) {
                    pressed << button;
                    lookAtDialogOf(window, name + "-button-" + QString(button->text()).remove('&').replace('/', ' '),
                                   [button] { button->click(); });
                }
        }
        // A button may have begun to edit the row. That is given up here, so that no change is
        // stored and closing has nothing to ask about.
        if (window.Table->isEditing())
            window.Table->cancel();
        window.MainPage->setCurrentWidget(window.Lista);
    }

private:
    QMap<QString, bool> m_tried;
    // Members are initialised before the constructor's body runs, so this still holds the style
    // from before PageStyle.
    const QString m_usualStyle = QApplication::style()->name();
};

// Sets the variable for as long as the object lives, so a later test in the same process doesn't
// inherit it.
struct OnServer {
    OnServer() { qputenv("LIDVAR_ON_SERVER", "1"); }
    ~OnServer() { qunsetenv("LIDVAR_ON_SERVER"); }
};
// The order of the bases matters: OnServer is constructed first and destroyed last, so the
// variable is there during the whole set-up and clearing away of the books.
class EachWindowOfOffice : OnServer, public EachWindow { };

} // namespace

// Goes through the registered windows that the user may open. Entries with a `run` are commands of
// their own and are left out, here and in the tests below.
TEST_F(EachWindow, IsOfOneHand)
{
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            use(
                command.name, [&] { WindowRegistry::instance().open(command.name); }, lookAtAll);
}

/// Whatever is typed there could have no date: its list shows closed days only.
TEST_F(EachWindow, BeginsNothingInAClosedPeriod)
{
    // Closes everything up to the end of the working period, so no day that such a list shows is
    // still open.
    changeClosingDates(session().dates().periodEnd, {});
    QStringList dated;
    const auto begin = [&](QWidget &window, const QString &name) {
        const auto *list = qobject_cast<TLForm *>(&window);
        if (!list || list->PeriodMode != Period::Working || !list->CanInsert)
            return;
        dated << name;
        // Older messages are dropped first, so that the take() below returns the refusal alone.
        him.take();
        EXPECT_THROW(list->Table->insert(), AbortError) << name;
        EXPECT_TRUE(him.take().endsWith("(F12).")) << name;
        EXPECT_FALSE(list->Table->isEditing()) << name;
    };
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            use(
                command.name, [&] { WindowRegistry::instance().open(command.name); }, begin);
    // Guards against a test that passes because no window met the conditions above.
    EXPECT_GE(dated.size(), 4) << dated.join(' ');
}

/// Each question is a wait. The first opening reads what others need, too.
TEST_F(EachWindowOfOffice, AsksTheServerOnlyAFewTimes)
{
    // The cast to a reference throws if the books aren't on a server, so the test can't pass by
    // counting nothing.
    const ServerConnection &line = dynamic_cast<ServerStore &>(*database().d().store).line();
    constexpr int atMost = 50; // eight of them may be the main window's: it follows colleagues all the time
    // Counts from before the opening until the window has handled its events, but not its closing.
    // With 120 waits before, 170 pass and 171 fail.
    const auto count = [&](const QString &name, const std::function<void()> &open) {
        const int before = line.waits();
        use(name, open, [&](QWidget &, const QString &) {
            QApplication::processEvents();
            EXPECT_LE(line.waits() - before, atMost) << name;
        });
    };
    for (const OwnerCommand &command : ownerCommands())
        if (!command.onlyInPrintMenu)
            count(command.caption, [&] { command.run(*window); });
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            count(command.name, [&] { WindowRegistry::instance().open(command.name); });
}

/// Whatever earlier versions or other programs have left to be done there: opening writes nothing for her.
TEST_F(EachWindowOfOffice, OpensToWhoMayOnlyRead)
{
    CloseAllWindows();
    QzTable &groups = dataModule<TRDM>().RightsT;
    // Otherwise each post() below would ask for a confirmation.
    groups.BeforePostConfirmation = DM().UserT.BeforePostConfirmation = false;
    groups.append();
    groups["NAZWA"] = "Podgląd";
    groups["PRZELEWY"] = int(AccessLevel::View);
    dataModule<TRDM>().SetAccessRights();
    groups.post();
    DM().UserT.append();
    DM().UserT["Nazwa"] = "ANNA";
    DM().UserT["Haslo"].setText("WIOSNA 7");
    DM().UserT["@IRights"] = groups["@I"].asInteger();
    DM().UserT.post();
    // Takes the month from every row of the book, which leaves work that a window might want to
    // make up for on opening.
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "@Miesiac"=NULL)");
    ProgIniEraseSection(session().firm().section()); // tells what has been done
    const auto changes = [] { return database().value("SELECT sum(commits) FROM firm.lidvar_changes").toInt(); };
    // Read only after the preparation, whose own writes must not count.
    const int before = changes();

    // Prepared before switchUser(), which doesn't return until its dialog has been answered.
    inDialog<TUserPass>([](TUserPass &dialog) {
        dialog.findChildren<QLineEdit *>().last()->setText("WIOSNA 7");
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    ASSERT_TRUE(switchUser("ANNA"));
    // If she could write, the rest would prove nothing, so the test ends here.
    ASSERT_FALSE(mayWrite(database(), database().firmFolder()));
    EXPECT_EQ(him.take(), "");
    const auto open = [&](const QString &name, const std::function<void()> &command) {
        use(name, command, [this](QWidget &shown, const QString &called) {
            QApplication::processEvents();
            if (const auto *list = qobject_cast<TLForm *>(&shown))
                tryAll(shown, called, [list] { return opened(*list->PrintMenu); });
        });
        // An attempt to write shows in two ways: as this refusal, tied to the window's name, or as
        // a commit, which the sum at the end reveals.
        EXPECT_FALSE(him.take().contains("Nie masz prawa do tej zmiany")) << name;
    };
    for (const OwnerCommand &command : ownerCommands())
        open(command.caption, [&] { command.run(*window); });
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            open(command.name, [&] { WindowRegistry::instance().open(command.name); });
    EXPECT_EQ(changes(), before);
}

// All windows share one m_tried, so an entry common to many lists is tried only in the first that
// offers it.
TEST_F(EachWindow, OpensDialogsOfOneHand)
{
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            use(
                command.name, [&] { WindowRegistry::instance().open(command.name); },
                [this](QWidget &window, const QString &name) { lookAtDialogsOf(window, name); });
}

/// What runs by itself: a colleague moves the closing date and writes, the keyboard comes and goes, all is painted.
static void letRun(QWidget &mainWindow, QWidget &seen)
{
    // One day later at each call, so the dates do differ from those the windows know.
    WorkDates dates = session().dates();
    dates.generalClose = dates.generalClose.addDays(1);
    session().setDates(dates);
    followColleagues();
    for (QWidget *next : {&mainWindow, &seen})
        if (next->isVisible()) {
            next->activateWindow();
            QApplication::processEvents();
            // Paints the window into a picture that is thrown away, so its painting code runs even
            // where other windows cover it.
            next->grab();
        }
    QApplication::processEvents();
}

// No value is checked in the body: it is enough that nothing crashes or throws while windows have
// no data.
TEST_F(EachWindow, LosesItsDataAndStays)
{
    const auto lose = [this](QWidget &seen, const QString &name) {
        auto *list = qobject_cast<GridWindow *>(&seen);
        Dataset *rows = list ? list->dataset() : nullptr;
        if (!rows)
            return;
        SCOPED_TRACE(name.toStdString());
        if (auto *pages = dynamic_cast<TLPRForm *>(list))
            pages->MainPage->setCurrentWidget(pages->Razem); // list and entry
        // Two kinds of loss are tried: first the data set is still attached but closed, then it is
        // open but detached. It is attached again before the window closes, so closing finds the
        // usual state.
        rows->close();
        letRun(*window, seen);
        rows->open();
        list->Source.setDataset(nullptr);
        letRun(*window, seen);
        list->Source.setDataset(rows);
        seen.close();
    };
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            use(
                command.name, [&] { WindowRegistry::instance().open(command.name); }, lose);
    letRun(*window, *window); // for those that are hidden now
}
