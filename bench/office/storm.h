#pragma once

#include <chrono>

/// An office at its worst: eight stations keep the books of three firms with the whole program, while stations are
/// killed and hang, cables are out, and the server crashes and restarts. Afterwards the books are compared with what
/// each user was told. Prints the faults, every message that a user saw, and how long clicks took; answers the
/// process's result, 0 when nothing was lost and nobody waited long for other people's trouble.
int storm(std::chrono::seconds duration);
