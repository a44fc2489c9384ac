#pragma once

class QMenu;

/// What is printed about contractors: all that their card says, envelopes and labels with their address. For the
/// highlighted ones, or the current one.
void addContractorPapers(QMenu &menu);
