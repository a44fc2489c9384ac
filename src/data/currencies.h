#pragma once

#include "core/datamodule.h"

/// The currencies that the firms of the installation work with. The zł is always one of them.
class TdtmWaluty : public DataModule {
public:
    TdtmWaluty();

    QzTable tblWaluty{*this, "tblWaluty", "WALUTY"};
};
