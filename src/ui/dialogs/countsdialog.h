#pragma once

class QWidget;
struct RowCounts;

/// "Pozycje w oknie": how many rows each filter leaves. `shown` is what the window shows now.
void showRowCounts(QWidget &window, const RowCounts &counts, int shown, bool withPeriod);
