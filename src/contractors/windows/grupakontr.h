#pragma once

#include "ui/windows/tlprform.h"

/// "Grupy kontrahentów".
class TfrmGrupaKontr : public TLPRForm {
public:
    explicit TfrmGrupaKontr(QWidget *parent = nullptr);
};
