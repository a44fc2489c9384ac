#pragma once

#include <functional>

class Database;

/// Runs `action` inside the open transaction at its very end, for what follows from all that it writes together. It is
/// dropped when the part of the transaction that asked for it is taken back; what it throws takes back everything.
void beforeCommit(Database &database, std::function<void()> action);
