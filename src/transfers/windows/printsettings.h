#pragma once

#include "transfers/printconfig.h"

class QWidget;

/// "Parametry wydruku": how transfers of one kind are printed, with a test print to be held against a real form. False
/// when the user left it without a change.
bool editPrintConfig(TPrintPrzelCfg &config, QWidget *parent);

/// The same for the settings kept in `section`; they are stored when the user confirms them.
void editPrintSettings(TransferKind kind, const QString &section, bool perUser, QWidget *parent);

/// "Parametry wydruków": a button for each kind.
QWidget *printSettingsButtons(const std::function<void(TransferKind kind)> &click);

/// "Konfiguracja przelewów": the settings that all users share, and whether they may have their own.
void configureTransferPrint();

/// Before transfers are printed for the first time: on what paper. False when the user gives up.
bool remindOfPrintSettings(const Row &transfer, QWidget *parent);
