#pragma once

#include "core/datamodule.h"

/// Payments of documents, and the forms in which they are made.
class TdtmPlatnosc : public DataModule {
public:
    TdtmPlatnosc() : DataModule("dtmPlatnosc") { }

    QzTable tblForma{*this, "tblForma", "FORMA"};
};
