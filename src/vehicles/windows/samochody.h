#pragma once

#include "ui/windows/masterform.h"

/// The firm's vehicles, with windows for the trips, invoices and costs of each.
class TfrmSamochody : public MasterForm {
public:
    explicit TfrmSamochody(QWidget *parent = nullptr);
};
