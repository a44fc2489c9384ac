// Every window that the menus lead to, as its user finds it.

#include "app/bookkeeping.h"
#include "data/windows/help.h"
#include "engine/database_p.h"
#include "engine/server/serverstore.h"
#include "firms/dtmowners.h"
#include "firms/windows/owners.h"
#include "support/accesskeys.h"
#include "support/server.h"
#include "ui/controls/pagestyle.h"
#include "ui/windows/tlprform.h"
#include <QDir>
#include <QHeaderView>
#include <QTableView>

namespace {

/// A sole trader's January.
class EachWindow : public Bookkeeping {
protected:
    EachWindow() : Bookkeeping({2014, 1, 2})
    {
        QApplication::setStyle(new PageStyle);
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
        him.take();
    }

    /// Labels, buttons and titles of columns that lack room.
    static QStringList cutOff(const QWidget &window)
    {
        QStringList texts;
        for (const QWidget *widget : window.findChildren<QWidget *>()) {
            if (!widget->isVisible())
                continue;
            const auto *label = qobject_cast<const QLabel *>(widget);
            const auto *button = qobject_cast<const QAbstractButton *>(widget);
            const QString text = label && !label->wordWrap() ? label->text() : button ? button->text() : QString();
            if (!text.isEmpty() && widget->minimumSizeHint().width() > widget->width())
                texts << text;
            const auto *table = qobject_cast<const QTableView *>(widget);
            const QHeaderView *titles = table ? table->horizontalHeader() : nullptr;
            for (int column = 0; titles && titles->isVisible() && column < titles->count(); ++column)
                if (const QString title = table->model()->headerData(column, Qt::Horizontal).toString();
                    !titles->isSectionHidden(column)
                    && titles->fontMetrics().horizontalAdvance(title) + 4 > titles->sectionSize(column))
                    texts << '[' + title + ']';
        }
        return texts;
    }
    static bool hasHelp(const QString &topic)
    {
        QByteArray pages;
        HelpWindow();
        for (const QString &module : QDir(":/help").entryList())
            pages += readFile(":/help/" + module);
        return pages.contains("name=\"" + topic.toUtf8() + '"');
    }

    static void look(QWidget &window, const QString &name)
    {
        QApplication::processEvents();
        picture(window, name);
        SCOPED_TRACE(name.toStdString());
        EXPECT_NE(window.windowTitle(), "");
        EXPECT_TRUE(window.isAncestorOf(QApplication::focusWidget())) << "the keyboard is elsewhere";
        EXPECT_EQ(doubledNow(window).toStdString(), "") << "letters that reach two controls";
        EXPECT_EQ(cutOff(window).join(", ").toStdString(), "");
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
        press(Qt::Key_Return);
        if (!window.isActiveWindow()) // it led on to another one
            return;
        look(window, name + "-entry");
        for (QTabWidget *tabs : list->Pozycja->findChildren<QTabWidget *>())
            for (int page = 1; tabs->isVisible() && page < tabs->count(); ++page)
                if (tabs->isTabVisible(page)) {
                    tabs->setCurrentIndex(page);
                    look(window, name + "-entry" + QString::number(page));
                }
    }

    static void use(const QString &name, const std::function<void()> &open,
                    const std::function<void(QWidget &window, const QString &name)> &action)
    {
        QTimer modal; // such windows keep the caller until they close
        QObject::connect(&modal, &QTimer::timeout, [&] {
            QWidget *window = QApplication::activeModalWidget();
            if (!window)
                return;
            modal.stop();
            showAndActivate(*window);
            action(*window, name);
            window->close();
        });
        modal.start(1);
        open();
        QWidget *window = WindowRegistry::instance().window(name);
        if (modal.isActive() && window) {
            modal.stop();
            showAndActivate(*window);
            action(*window, name);
            window->close();
        }
        QApplication::processEvents();
    }
};

} // namespace

TEST_F(EachWindow, IsOfOneHand)
{
    for (const ModuleWindow &command : WindowRegistry::instance().all())
        if (!command.run && mayOpen(command))
            use(
                command.name, [&] { WindowRegistry::instance().open(command.name); }, lookAtAll);
}

/// Each question is a wait. The first opening reads what others need, too.
TEST_F(EachWindow, AsksAServerOnlyAFewTimes)
{
    if (!areTestsOnServer())
        GTEST_SKIP() << "only a server is asked";
    const ServerConnection &line = dynamic_cast<ServerStore &>(*database().d().store).line();
    constexpr int atMost = 40;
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
