#pragma once

#include "core/datamodule.h"

/// Numbers that a definition keeps, and the layout that prints what has them. In DOCTYPE their columns end with the
/// suffix: "Uklad", "UkladKP".
struct DocumentSeries {
    QString suffix;
    QString caption; ///< "Raporty kasowe", above its fields; "" for the only one of a kind
    QString pattern; ///< proposed: "FW/#/RRRR"
    int printout = 0; ///< the document of templates/documents.h that its layouts belong to
};

/// A kind of documents whose names, numbers and layouts users define in "Definicje dokumentów". The data module that
/// has them says so for its own table on DOCTYPE, which then shows only these:
///
///     bindDefinitions(tblFWewType, {5, "Faktura wewnętrzna", {{"", "", "FW/#/RRRR", 261}}});
struct DocumentKind {
    int kind; ///< "Rodzaj" of DOCTYPE
    QString name; ///< also of new definitions
    QList<DocumentSeries> series;
    bool takesMoney = false; ///< a definition also names currency and form of payment, as that of a cash desk
};
void bindDefinitions(QzTable &definitions, const DocumentKind &kind);
const QList<DocumentKind> &documentKinds(); ///< of all modules
const DocumentKind *findDocumentKind(int kind); ///< null when no module has it

/// The "@I" of the first definition of that kind in the current firm; 0 for none.
int firstDefinition(int kind);

/// Definitions of all kinds, for their window.
class TdtmDocType : public DataModule {
public:
    TdtmDocType();

    QzTable tblDocType{*this, "tblDocType", "DOCTYPE"};
    void showKind(int kind); ///< only its definitions, and new ones are of it; 0: all

private:
    int m_kind = 0;
};
