#include "app/verifydatabase.h"

#include "app/logon.h"
#include "app/workplace.h"
#include "core/opendatabase.h"
#include "core/soleuse.h"
#include "maintenance/windows/verifydb.h"
#include <QScopeGuard>

bool MayVerifyDatabase()
{
    return CurrentUserNumber() > 0 ? MayVerify(session().user()) : !DamagedWorkplace().folder.isEmpty();
}

/// Name and password are checked against the users that can still be read. Only when none of those who may verify is
/// among them does nobody have to say who he is.
static User askWhoVerifies(const QString &folder, const CommandLine &line)
{
    const Rescue general(folder + "/BIN");
    const auto closed = qScopeGuard(closeDatabase);
    openDatabase(general.root());
    User known;
    if (CanAnybodyVerify())
        Logon(line, [&known](const User &user) {
            if (!MayVerify(user))
                throw Error("Użytkownik " + user.name + " nie ma prawa do weryfikacji bazy danych");
            known = user;
        });
    return known;
}

std::optional<Reopening> VerifyDatabase(QWidget &mainWindow, const CommandLine &line,
                                        const std::function<bool()> &leave)
{
    const bool wasOpen = isDatabaseOpen();
    const bool damaged = HasDatabaseFailed();
    const auto [folder, firm] =
        damaged ? DamagedWorkplace() : Workplace{session().databaseFolder, session().firm().number};
    const auto inFolder = [&folder] { session().databaseFolder = folder; }; // for its settings and its log
    const auto outOfIt = qScopeGuard([] {
        if (!isDatabaseOpen())
            session().databaseFolder.clear();
    });
    inFolder();

    std::optional<SoleUse> alone;
    if (wasOpen)
        alone.emplace();
    else
        alone.emplace(folder);
    const User user = wasOpen ? session().user() : askWhoVerifies(folder, line);

    auto *dialog = mainWindow.findChild<TVerifyDbF *>();
    if (!dialog)
        dialog = new TVerifyDbF(&mainWindow);
    Verification verification(folder, firm);
    bool left = false;
    const bool finished = dialog->Execute(verification, firm > 0, [&] {
        alone.reset(); // the run takes the database for itself
        if (!leave())
            throw AbortError();
        left = true;
        inFolder();
    });
    if (!left || (damaged && !finished))
        return {};
    return Reopening{folder, verification.usersChanged() ? User() : user};
}
