#pragma once

class QMenu;
class QWidget;

/// "Dla biur rachunkowych": what to pay, and statements over the books of all firms that the firms' window shows.
void addOfficePrintouts(QMenu &menu, QWidget &window);
