#pragma once

#include "base/errors.h"
#include "core/session.h"

class Dataset;

// Who works in the database. A user is at work while a running program holds the lock of his session log; it goes with
// that program, however it ends. The marks in USERS only tell others of it, so a stale one hinders nobody.

User userNumbered(int number); ///< with `number` 0 when there is none
User userNamed(const QString &name); ///< in any case; "ADMINISTRATOR" is "ADMIN"

/// Before a database on a server is opened: the server checks who he is. Throws what the user is to be told.
void logOnToServer(const QString &database, const QString &name, const QString &password);

struct UnknownUser : Error {
    using Error::Error;
};
/// The user with this name and password; throws what the user is to be told, `UnknownUser` for the name.
User checkPassword(const QString &name, const QString &password);

/// At least six characters, one of them a letter; an empty password is allowed. Throws otherwise.
void checkNewPassword(const QString &password);
bool hasPassword(const Dataset &user); ///< of the row shown, also one that was just typed
bool isPasswordChangeDue(); ///< the administrator asks the logged-on user for a new one
/// Of the logged-on user. Throws what is wrong with one of the three.
void changePassword(const QString &old, const QString &fresh, const QString &repeated);

/// Logs the user on, in place of the one before, and makes his settings the program's. Throws when he has no group, and
/// so no rights, or works in another running program; ADMIN may end his session there.
void StartUserSession(const User &user);
void endUserSession(); ///< logs off; the program keeps nothing open of the user

/// An order of the administrator: the user's program ends when it asks next.
void forceSessionEnd(int user);
bool isSentAway(); ///< this user by that order, or because he logged on elsewhere in place of this program
/// Ends this program when its user is sent away.
void CheckSessionAlive();
bool isFirmClosedToUser(); ///< the current one, since he began to work in it; also by a newer program
void leaveClosedFirm(); ///< ends this program then

/// Clears the marks of users whose program ended without logging off; answers how many users work.
int clearDeadMarks();
