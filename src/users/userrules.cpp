#include "users/userrules.h"

#include "base/clock.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/secrets.h"
#include "core/sessionlog.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "engine/server/serverlogins.h"
#include "users/rdm.h"
#include "users/serverusers.h"
#include "users/users.h"

void checkNewPassword(const QString &password)
{
    if (password.isEmpty() && isDatabaseOpen() && isDatabaseOnServer())
        throw Error("Na serwerze każdy użytkownik musi mieć hasło");
    if (!password.isEmpty() && (password.size() < 6 || !HasLetters(password)))
        throw Error("Hasło powinno składać się z co najmniej sześciu znaków i zawierać jakiekolwiek litery");
}

bool isPasswordChangeDue()
{
    return database().value(R"(SELECT "@PassChange" FROM bin."USERS" WHERE "@I"=?1)", {CurrentUserNumber()}).toBool();
}

void changePassword(const QString &old, const QString &fresh, const QString &repeated)
{
    const auto user =
        rowOf<QString, bool>(R"(SELECT "Haslo","@PassChange" FROM bin."USERS" WHERE "@I"=?1)", {CurrentUserNumber()});
    if (!user)
        throw AbortError();
    const auto &[password, mustChange] = *user;
    if (mustChange && samePolishText(old, fresh))
        throw Error("Nowe hasło musi różnić się od starego");
    const bool onServer = isDatabaseOnServer();
    if (onServer ? !isServerPassword(database(), session().user().name, PolishUpperCase(old))
                 : !verifyPassword(old, password))
        throw Error("Nieprawidłowe stare hasło");
    if (!samePolishText(fresh, repeated))
        throw Error("Nieprawidłowe powtórzenie hasła");
    checkNewPassword(fresh);
    if (onServer) {
        changeOwnLogin(database(), PolishUpperCase(fresh));
        database().exec(R"(UPDATE bin."USERS" SET "@PassChange"=0,"@LastPassDate"=?2 WHERE "@I"=?1)",
                        {CurrentUserNumber(), Clock::today()});
        return;
    }
    database().exec(R"(UPDATE bin."USERS" SET "Haslo"=?2,"PasswordEncrypted"=1,"@PassChange"=0,"@LastPassDate"=?3
                       WHERE "@I"=?1)",
                    {CurrentUserNumber(), hashPassword(fresh), Clock::today()});
}

static QVariant administratorsGroup()
{
    dataModule<TRDM>().RightsT.EnsureOpen(); // makes the group when there is none
    return database().value(R"(SELECT "@I" FROM bin."RIGHTS" WHERE "NAZWA"='Administratorzy')");
}

/// ADMIN can always do everything.
static void ensureAdministrator()
{
    const QVariant group = administratorsGroup();
    if (database().value(R"(SELECT 1 FROM bin."USERS" WHERE "@I"=1 AND coalesce("@IRights",0)<>?1)", {group}).isNull())
        return;
    QzTable users("USERS");
    users.SetSilentFlags(true);
    users.open();
    users.locateKnown("@I", {1});
    users.edit();
    users["@IRights"].setValue(group);
    users.post();
}

static void requireAdministrator()
{
    if (!IsAdministrator())
        throw Error("Tylko użytkownik z uprawnieniami ADMINISTRATORA może dodawać i usuwać użytkowników");
}

/// Two users of one name: the second could never log on.
static void checkName(QzTable &user)
{
    Field &name = user["Nazwa"];
    if (name.readOnly)
        return;
    name = PolishUpperCase(name.asString().trimmed());
    const User other = userNamed(name.asString());
    if (other.number > 0 && other.number != user["@I"].asInteger() && name.asString() != name.oldValue().toString())
        throw Error("Użytkownik " + name.asString() + " już istnieje");
}

/// Typed for a user of a server, until his row is stored.
static QString newPassword;

/// A server keeps them itself, and lets in nobody without one.
bool hasPassword(const Dataset &user)
{
    return isDatabaseOnServer() ? user.state() != DatasetState::Insert || !newPassword.isEmpty()
                                : !user["Haslo"].isNull();
}

/// On a server every user is a login with the rights of his group, and has a password.
static void keepLoginOf(QzTable &user)
{
    if (!isDatabaseOnServer())
        return;
    const QString name = user["Nazwa"].asString();
    if (!IsAdministrator()) { // his own row
        if (!newPassword.isEmpty())
            changeOwnLogin(database(), newPassword);
        return;
    }
    const bool isNew = user.state() == DatasetState::Insert;
    if (isNew && newPassword.isEmpty())
        throw Error(ErrorKind::FieldRequired, "Nieokreślone pole HASŁO. Na serwerze każdy użytkownik musi mieć hasło");
    if (const QString before = user["Nazwa"].oldValue().toString(); !isNew && before != name) {
        if (database().otherUsers().contains(before)) // his line would find him no more when it breaks
            throw Error("Użytkownik " + before + " właśnie pracuje. Zmień jego nazwę, gdy zakończy program.");
        renameLogin(database(), before, name);
    }
    keepLogin(database(), name, user["@IRights"].value() == administratorsGroup(), newPassword);
}

int FirstFreeKey(const QzTable &table)
{
    const QString rows = QString(R"(bin."%1")").arg(table.tableName());
    return database()
        .value(QString(R"(SELECT min(k) FROM (SELECT 1 AS k UNION ALL SELECT "@I"+1 FROM %1 WHERE "@I">0) AS follows
                          WHERE k NOT IN (SELECT "@I" FROM %1))")
                   .arg(rows))
        .toInt();
}

UserRules::UserRules(QzTable &users) : UserT(users)
{
    UserT.on.beforeOpen += ensureAdministrator;
    UserT.on.afterOpen += [this] {
        bindFields();
        protectFields();
    };
    UserT.on.beforeInsert += [this] {
        CheckSessionAlive();
        requireAdministrator();
        for (const char *field : {"Nazwa", "@IRights", "@PassChange"})
            UserT[field].readOnly = false;
    };
    UserT.on.newRecord += [this] { newUser(); };
    UserT.on.beforeEdit += [this] {
        if (!IsAdministrator() && UserT["@I"].asInteger() != CurrentUserNumber())
            throw AbortError();
    };
    UserT.on.afterScroll += [this] { protectFields(); };
    UserT.on.beforePost += [this] {
        checkName(UserT);
        if (UserT.Window && UserT["@IRights"].asInteger() == 0)
            throw wrongField("@IRights", "Nieokreślone pole GRUPA PRAW DOSTĘPU");
    };
    UserT.on.afterPost += [this] {
        if (UserT.lastPosted() == CurrentUserNumber())
            session().setUser(userNumbered(CurrentUserNumber()));
    };
    UserT.on.afterEdit += UserT.on.beforeInsert += UserT.on.afterPost += UserT.on.afterCancel +=
        [] { newPassword.clear(); };
    UserT.on.afterPost += settleServerRights;
    UserT.inside.afterWrite += [this] { keepLoginOf(UserT); };
    UserT.inside.beforeDelete += [this] {
        if (isDatabaseOnServer())
            removeLogin(database(), UserT["Nazwa"].asString());
    };
    UserT.on.beforeDelete += [this] {
        checkDelete();
        if (isDatabaseOnServer())
            endWorkOf(database().root(), UserT["Nazwa"].asString());
    };
    UserT.on.afterDelete += [this] { // the next new user gets the number
        for (const char *file : {"user%1.ini", "user%1_2.ini", "userQ%1.ini", "log%1.txt", "diag%1.txt"})
            deleteSharedFiles(QString(file).arg(m_deletedUser));
        forgetSecrets("user " + QString::number(m_deletedUser));
        forgetHighlightsOf(m_deletedUser);
    };
}

void UserRules::bindFields()
{
    UserT["Grupa"].lookupDataset = &dataModule<TRDM>().RightsT;
    Field &password = UserT["Haslo"];
    password.visible = false;
    password.onGetText = [](const Field &, bool) { return QString(); };
    password.onSetText = [this](Field &field, const QString &text) {
        if (isDatabaseOnServer() && text.isEmpty())
            return; // there the present one stays
        checkNewPassword(text);
        if (!isDatabaseOnServer()) {
            field = hashPassword(text);
            return;
        }
        newPassword = PolishUpperCase(text);
        UserT["@LastPassDate"] = Clock::today();
    };
    const auto changedToday = [this](Field &) {
        if (UserT.isEditing())
            UserT["@LastPassDate"] = Clock::today();
    };
    password.onChange += changedToday;
    UserT["@PassChange"].onChange += [changedToday](Field &field) {
        if (field.asBoolean())
            changedToday(field);
    };
    UserT["@InUse"].onGetText = [](const Field &field, bool) { return field.asBoolean() ? "X" : QString(); };
    UserT["CRM"].onGetText = [](const Field &, bool) { return QString(); };
    UserT["CRM"].onSetText = [](Field &, const QString &) {};
    UserT.on.calcFields += [this] {
        UserT["Imię i nazwisko"] = (UserT["Imie"].asString() + ' ' + UserT["Nazwisko"].asString()).trimmed();
    };
}

/// ADMIN stays what he is, and only administrators give rights.
void UserRules::protectFields()
{
    const bool admin = UserT["@I"].asInteger() == 1;
    UserT["Nazwa"].readOnly = admin;
    UserT["@IRights"].readOnly = admin || !IsAdministrator();
    UserT["@PassChange"].readOnly = !IsAdministrator();
}

void UserRules::newUser()
{
    const int number = FirstFreeKey(UserT);
    UserT["@I"] = number;
    UserT["Symbol"] = QString::number(number);
    for (const char *mark : {"@InUse", "@PassChange", "@ForceEnd"})
        UserT[mark] = false;
    UserT["PasswordEncrypted"] = true;
    UserT["Haslo"].clear(); // also of a copied user
    if (number == 1) {
        UserT["Nazwa"] = "ADMIN";
        UserT["@IRights"].setValue(administratorsGroup());
    }
}

void UserRules::checkDelete()
{
    requireAdministrator();
    m_deletedUser = UserT["@I"].asInteger();
    if (m_deletedUser == 1)
        throw AbortError();
    if (!IsUserSessionLogInUse(m_deletedUser))
        return;
    const QString open = "Użytkownik " + UserT["Nazwa"].asString() + " ma otwartą sesję.";
    if (!isDatabaseOnServer() || m_deletedUser == CurrentUserNumber())
        ErrorMsg(open + " Najpierw go odłącz.");
    else if (confirmed(open + "\r\n\r\nOdłączyć go i usunąć? Straci to, czego jeszcze nie zapisał."))
        return; // `endWorkOf` ends it, whatever he does against that
    throw AbortError();
}
