#pragma once

#include "ui/windows/tlprform.h"

/// "Kontrakty": the contracts by which the positions of the ledger are analysed.
class TfrmKontrakt : public TLPRForm {
public:
    explicit TfrmKontrakt(QWidget *parent = nullptr);
};
