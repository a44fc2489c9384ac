#pragma once

#include "core/session.h"
#include <functional>
#include <optional>

class QWidget;
struct CommandLine;

/// Whether the command is offered. Over a damaged database where nobody could log on it is: it asks who is there.
bool MayVerifyDatabase();

/// A database that was closed and is to be opened again, by `user` without a logon unless his number is 0.
struct Reopening {
    QString folder;
    User user;
};

/// The verification's window, with nobody else in the database; throws when others work there. `leave` closes windows
/// and database before the run, or answers false. Nothing is to be opened again when there was no run, or when a
/// damaged database stayed so.
std::optional<Reopening> VerifyDatabase(QWidget &mainWindow, const CommandLine &line,
                                        const std::function<bool()> &leave);
