#pragma once

#include "app/mainwindow.h"
#include "app/modules.h"
#include "app/services.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "core/program.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "database/databasefolder.h"
#include "print/windows/browsef.h"
#include "support/scripted_messages.h"
#include "support/server.h"
#include "support/windows.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include <QMenu>
#include <QTemporaryDir>

/// The printout that is shown, if any.
inline TBrowseF *preview()
{
    for (QWidget *window : QApplication::topLevelWidgets())
        if (auto *found = qobject_cast<TBrowseF *>(window); found && found->isVisible())
            return found;
    return nullptr;
}

/// The whole program, on a computer of its own. LIDVAR_ON_SERVER gives it an office's server, where ADMIN works.
class Program : public testing::Test {
protected:
    Program()
    {
        qputenv("HOME", home.path().toUtf8());
        qputenv("XDG_CONFIG_HOME", home.path().toUtf8() + "/.config");
        static const ProgramServices services = (installServices(), registerModules(), program());
        program() = services;
    }
    ~Program() override
    {
        closeWorkplace();
        forgetTheEnd();
        if (!server.isEmpty()) {
            hasSharedFile({}); // lets it go
            TestServer::instance().drop(server);
        }
        program() = {}; // tests without the program know no users and rights
    }

    /// Else dialogs end at once, because the program has ended.
    static void forgetTheEnd()
    {
        QTimer::singleShot(0, qApp, [] { QApplication::exit(); });
        QApplication::exec();
    }

    void start(CommandLine line = {})
    {
        if (window) {
            closeWorkplace(); // else its lists would outlive what they show
            forgetTheEnd();
        }
        if (areTestsOnServer() && line.databaseFolder.isEmpty()) {
            if (server.isEmpty()) {
                server = TestServer::instance().newOffice({}, TestServer::Empty);
                createDatabase(server);
            }
            line.databaseFolder = server;
            line.userName = "ADMIN";
        }
        session().connectionId = "ABC1234";
        window = std::make_unique<TPMainF>(line, splash);
        window->dueArchives = [] { return QString(); }; // else each test would be asked at its end
        window->start();
        QApplication::processEvents(); // opens tables and the windows that stood open
    }
    /// The list window of a command, with the keyboard. A new database begins with the card of its firm open.
    static TLForm &open(const QString &command)
    {
        WindowRegistry &windows = WindowRegistry::instance();
        EXPECT_TRUE(windows.isOpen(command) || windows.open(command));
        auto &list = dynamic_cast<TLForm &>(*windows.window(command));
        showAndActivate(list);
        return list;
    }
    /// What the menus of the main window offer, "-" for a separator.
    QStringList offered(const QString &menu) const
    {
        QStringList captions;
        for (const QMenu *found : window->findChildren<QMenu *>())
            if (found->title() == menu)
                for (const QAction *action : found->actions())
                    if (action->isEnabled() && !action->isSeparator())
                        captions << action->text().remove(u'&');
        return captions;
    }
    QString folder() const { return home.path() + "/Lidvar"; }

    QTemporaryDir home;
    QString server;
    ScriptedMessages user;
    TSplashF splash;
    std::unique_ptr<TPMainF> window;
};
