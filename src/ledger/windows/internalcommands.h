#pragma once

#include "entries/books.h"
#include <span>

/// A command that makes an internal document from the books. The room that does it announces it by this name; here
/// stands which ledgers offer it.
struct InternalDocumentCommand {
    const char *name, *caption;
    const char *icon; ///< of its button; null: it is only in the menu
    bool onlyVat; ///< of firms that pay VAT
    bool (*hasIt)(Books::Kind books);

    bool isOffered(Books::Kind books, bool withVat) const;
};
std::span<const InternalDocumentCommand> internalDocumentCommands();

/// The command that imports documents; its caption names the program that they come from.
inline const QString importCommand = QStringLiteral("actImportDokumentow");
