#pragma once

#include <QString>
#include <functional>

class Database;

/// Runs `step` until it answers false. Each step is whole by itself, but as a commit costs more than most of them, many
/// share one transaction. What was done before one that throws stays. Nobody waits long for others' steps: the
/// transaction ends after a while, and `endSteps` ends it before the user is asked or told anything.
void runInSteps(Database &database, const QString &folder, const std::function<bool()> &step);
/// Between two parts of a step. Does nothing where no steps run, and inside a transaction that a step has begun.
void endSteps(Database &database);
