#pragma once

class QWidget;

/// "Konfiguracja": how the ledger, declarations and interest work, most of it for everybody. What is chosen holds from
/// "&Zamknij" on; the frame's button and Esc change nothing.
void showConfiguration(QWidget *parent = nullptr);
