#pragma once

#include <QStringList>
#include <functional>

class Dataset;
class GridWindow;
class QMenu;
class TLForm;

/// What can be done with the rows of a window. Text files and conditions are there from the start; other modules fill
/// their own at the program's start. A command whose module isn't there does not show.
struct GridMenus {
    using Command = std::function<void(GridWindow &window)>;
    Command statements; ///< "Zestawienia"
    Command printList; ///< "Lista": the grid as a page, printed as the user says in `askListPrint`
    Command exportDbf, exportText, exportHtml;
    Command importDbf, importText;

    /// The user's own documents: their layouts for the print menu, the active one first, and printing one of them; ""
    /// is the active layout. `shown` is what the window shows, null in the main menu.
    std::function<QStringList(int document)> documentLayouts;
    std::function<void(const Dataset *shown, int document, const QString &layout)> printDocument;

    enum ConditionsMode { Highlight, Unhighlight, Leave };
    /// The dialog that finds rows by conditions.
    std::function<void(TLForm &window, ConditionsMode mode)> conditions;
};
GridMenus &gridMenus();

// What the menus of every window with a grid offer.

/// "Wydruki": the own documents of windows with this code, statements, the window as it stands, its list.
void fillPrintMenu(GridWindow &window, QMenu &menu, const QString &documentsCode, bool statements);
void addExportMenu(GridWindow &window, QMenu &menu); ///< "Eksport danych"
void addImportMenu(GridWindow &window, QMenu &menu);

/// Fills "Dokumenty własne" anew with those of windows with this code, and hides it when there are none.
void fillOwnDocuments(QMenu &documents, const QString &windowCode, const Dataset *shown);
/// The user's own documents that a window offers: their number and name.
QList<std::pair<int, QString>> ownDocuments(const QString &windowCode);
