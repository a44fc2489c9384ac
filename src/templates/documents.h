#pragma once

#include "core/sharedfiles.h"
#include "templates/mkl.h"
#include <map>

// The documents that are printed from layouts: those of the program's modules, and the users' own, which
// BIN/Dokument.ini keeps for all firms. Nothing is remembered here, so what one user changes holds for all at once.

std::map<int, std::shared_ptr<TMKL>> &programDocuments(); ///< by number
void RegisterDocument(std::shared_ptr<TMKL> document); ///< of the program; once, at its start
/// One without tags of its own; `body` stands between <BODY> and </BODY> of its standard layout.
void RegisterDocument(int number, const QString &name, const QString &outputPrefix, const PageSettings &page,
                      const QStringList &body);
QList<std::shared_ptr<TMKL>> allDocuments(); ///< by number
std::shared_ptr<TMKL> findDocument(int number); ///< null when there is none

/// What a user says of a document of his own.
struct OwnDocument {
    int number = 0; ///< 0: a new one
    QString name;
    QStringList windows; ///< prefixes of the data groups whose windows offer it
};
OwnDocument ownDocument(int number);
/// Answers its number; a new one gets a standard layout. Throws for a name that is empty or taken.
int storeOwnDocument(OwnDocument document);
void deleteOwnDocument(int number); ///< with its layouts

/// A layout as lists and menus show it.
struct ListedLayout {
    QString file;
    QString caption; ///< its description; with the file's name where that alone would not tell which is meant
    bool active = false;
    bool inPrintMenu = false; ///< never a damaged one
};
QList<ListedLayout> layoutsOf(int document);
QList<ListedLayout> printMenuLayouts(int document); ///< the active one first
QString activeLayoutFile(int document); ///< the standard one when the chosen one is gone
void setActiveLayout(int document, const QString &file);
/// Throws for a description that is empty or another layout's.
void storeLayout(int document, const QString &file, const Layout &layout);

/// The printout of a document by the layout in `file`, by the active one for "". `shown` and `values`: see
/// `TMKL::Render`.
Printout PrintDocument(int number, const QString &file = {}, const Dataset *shown = nullptr,
                       const QList<Html> &copies = {TMKL::unmarkedCopy}, const TagValues &values = {});

// Documents of the program are printed by a layout that their definition or settings name as "Standard [0740.mkl]".
QStringList layoutChoices(int document); ///< all such texts
QString chosenLayout(int document, const QString &choice); ///< its file; the standard one when that is gone

/// "Oryginał/Kopia" as users choose it before they print; programs remember the numbers.
enum class Copies { OriginalAndCopy, Original, Copy, OriginalOrCopy, Duplicate, OriginalAndTwo, OriginalAndThree };
QList<Html> copyMarks(Copies copies); ///< one for each page that is to be made

/// One user at a time changes documents and layouts: the one who holds this. It ends with his program at the latest.
/// Throws with the name of the other one.
class LayoutsLock {
public:
    LayoutsLock();
    ~LayoutsLock();

private:
    SharedLock m_lock;
};
