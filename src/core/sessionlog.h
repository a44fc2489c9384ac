#pragma once

#include "base/errors.h"

// The session log, BIN/log<user>.txt: starts and ends of the user's sessions and every error that he saw. A lock beside
// it is held from logon to the end, so that others can tell who is working. Where it can't be had, entries go to
// BIN/log.txt. Nothing here ever throws.

void OpenSessionLog(); ///< once after the logon
bool ownsSessionLog(); ///< false while another program has the user's
void CloseSessionLog();
void LogException(const QString &original, const QString &polish, bool terminate, bool raiseAgain);
void LogErrorMsg(const QString &message);

bool IsUserSessionLogInUse(int user);
bool IsAnySessionLogInUse();

// The timing log, BIN/diag<user>.txt, in diagnostics mode only: each line with the milliseconds since the one before.

void OpenDiagLog();
void WriteDiagLog(const QString &text);
void CloseDiagLog();

/// Whether an error text points at damaged tables, so that the user is offered a verification of the database.
bool NeedsDatabaseVerification(const Error &error);
