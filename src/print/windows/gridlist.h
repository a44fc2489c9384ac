#pragma once

class GridWindow;

/// "Lista" in the print menu of a window: asks for a title, then shows the rows of its grid as they stand there.
void PrintGridList(GridWindow &window);
/// "Eksport danych do pliku HTML": the same list as one file.
void ExportGridHtml(GridWindow &window);
