#pragma once

class GridWindow;
struct ListPrint;

/// "Lista" in the print menu of a window: asks for a title, then shows the rows of its grid as they stand there.
void printGridList(GridWindow &window);
void showGridList(GridWindow &window, const ListPrint &print); ///< as it says
/// "Eksport danych do pliku HTML": the same list as one file.
void exportGridHtml(GridWindow &window);
