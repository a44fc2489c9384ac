#pragma once

#include "ui/windows/tlprform.h"

// What trips and invoices of vehicles are chosen from.

class TfrmTrasy : public TLPRForm {
public:
    explicit TfrmTrasy(QWidget *parent = nullptr);
};

class TfrmCele : public TLForm {
public:
    explicit TfrmCele(QWidget *parent = nullptr);
};

class TfrmRodzZak : public TLForm {
public:
    explicit TfrmRodzZak(QWidget *parent = nullptr);
};

class TfrmUzytkownikSamochodu : public TLPRForm {
public:
    explicit TfrmUzytkownikSamochodu(QWidget *parent = nullptr);
};

/// Lets a lookup combo choose a user, or add one who isn't known yet.
void offerVehicleUsers(QWidget &combo);
