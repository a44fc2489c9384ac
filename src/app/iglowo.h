#pragma once

class QWidget;

/// "Wydruki igłowe - tryb znakowy": the user's dot-matrix printer and its paper.
void showPinSettings(QWidget *parent);
