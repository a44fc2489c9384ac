#pragma once

#include <functional>

/// Runs what a signal of Qt asks for. An error is shown as every other one, but does not fly through Qt's own code.
void guarded(const std::function<void()> &action);
