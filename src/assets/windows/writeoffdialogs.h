#pragma once

#include "assets/srdm.h"

class QWidget;

/// In which tracks something is to be done: asked only where they are separate. `NoTrack`: given up.
TrackMask askTracks(bool separate, QWidget *parent);

std::unique_ptr<QzTable> allAssets(); ///< whatever the register shows

/// Writes off that month of all assets, after asking how to book it.
void writeOffAllAssets(TRokMiesiac month, QWidget *parent);
