#pragma once

#include "core/qztable.h"

void bindAssetParts(QzTable &parts); ///< the rules of component parts, CZESCIST
void bindAssetCosts(QzTable &costs); ///< and of the cost centres that bear an asset's cost, RODZKOST
