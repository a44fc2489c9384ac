#pragma once

#include "app/commandline.h"
#include "app/logon.h"
#include "app/openwindows.h"
#include "app/program.h"
#include "core/sharedfiles.h"
#include "data/dm.h"
#include "support/cable.h"
#include "support/server.h"
#include "users/rdm.h"
#include <QAction>
#include <QLineEdit>

/// The program of an office, whose books lie on a server. That has no database yet, and knows ADMIN.
class OfficeProgram : public Program {
protected:
    ~OfficeProgram() override
    {
        closeWorkplace();
        hasSharedFile({}); // lets the server go
        workOnServerAs(socket, "");
        TestServer::instance().drop(socket);
    }
    /// ADMIN's program makes the database and works there, until somebody pulls the cable.
    void startBehind(const Cable &cable)
    {
        user.answer(Answer::Yes);
        start(parseCommandLine({"/DB:server:127.0.0.1:" + QString::number(cable.port()) + '/' + socket.section('/', -1),
                                "/U:ADMIN", "/H:PIERWSZE1"}));
    }
    void choose(const QString &caption) const
    {
        for (QAction *action : window->findChildren<QAction *>())
            if (action->text().remove(u'&') == caption)
                action->trigger();
    }
    void logOn(const QString &name, const QString &password) const
    {
        inDialog<TUserPass>([=](TUserPass &dialog) {
            const auto edits = dialog.findChildren<QLineEdit *>();
            edits.first()->setText(name);
            edits.last()->setText(password);
            picture(dialog, "office-logon");
            QTest::keyClick(edits.last(), Qt::Key_Return);
        });
    }
    /// Into a group of her own, with the password "WIOSNA 7".
    static void addAnna()
    {
        QzTable &groups = dataModule<TRDM>().RightsT;
        groups.BeforePostConfirmation = DM().UserT.BeforePostConfirmation = false;
        groups.append();
        groups["NAZWA"] = "Księgowe";
        groups.post();
        DM().UserT.append();
        DM().UserT["Nazwa"] = "ANNA";
        DM().UserT["Haslo"].setText("WIOSNA 7");
        DM().UserT["@IRights"] = groups["@I"].asInteger();
        DM().UserT.post();
    }
    void startWithAnna()
    {
        user.answer(Answer::Yes); // to make the database there
        start(parseCommandLine({"/DB:" + root, "/U:ADMIN", "/H:PIERWSZE1"}));
        CloseAllWindows();
        addAnna();
    }

    const QString socket = TestServer::instance().newOffice("PIERWSZE1", TestServer::Empty);
    const QString root =
        QString("server:127.0.0.1:%1/%2").arg(TestServer::instance().port).arg(socket.section('/', -1));
};
