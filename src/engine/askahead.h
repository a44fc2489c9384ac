#pragma once

#include <functional>

class Database;

/// For what the next transaction will surely read: the SELECTs in `questions` go to a server with its beginning, so
/// that whoever asks them in it needn't wait, nor keep others waiting. Now they find no rows. With files nothing
/// happens.
void askAhead(Database &database, const std::function<void()> &questions);
