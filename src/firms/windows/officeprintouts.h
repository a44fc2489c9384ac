#pragma once

class QMenu;

/// "Dla biur rachunkowych": statements over the books of all firms that the firms' window shows.
void addOfficePrintouts(QMenu &menu);
