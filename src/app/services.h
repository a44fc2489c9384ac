#pragma once

/// Fills what windows and rules ask of the running program.
void installServices();
