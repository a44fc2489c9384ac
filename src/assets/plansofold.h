#pragma once

/// What assets of earlier books lack, once for each firm.
void renewOldAssets();
