#pragma once

#include "assets/assetbook.h"
#include "assets/forms/assetforms.h"
#include "assets/forms/formtable.h"
#include "assets/srdm.h"
#include "templates/mkl.h"

// What the documents of fixed assets share. Each reads the rows on which the tables of the module stand.

class AssetDocumentForm : public TMKL {
protected:
    using TMKL::TMKL;

    static TSrDM &module() { return dataModule<TSrDM>(); }
    static OperationKind operationKind() { return OperationKind(module().tblOperacST["Rodzaj"].asInteger()); }

    /// What happened to the current asset, by dates, whatever the list shows and however it was typed.
    static QList<Row> history();

    void setFlag(const QString &tag, bool value) { SetTagValue(tag, value ? Html("Tak") : Html("Nie")); }
    /// Whether the tax track has values of its own, of the asset or of its current operation.
    static bool tracksDiffer();
    /// Why the current operation was made, if it is of that kind.
    static Html operationReasons(OperationKind kind);
    /// The documents of the current operation, as rows of the form's table with these columns.
    Html operationDocuments(int date, int number, int contractor, int amount) const;
};

inline const Html blankValue = Html::markup(QChar(QChar::Nbsp));

/// What all of them say of the asset.
QList<AssetFormTable::Cell> assetNames(int name, int number, int symbol);
QList<AssetFormTable::Cell> assetTexts(int description, int makersData);
QList<AssetFormTable::Cell> remarks(const QString &tag, int columns);

std::shared_ptr<TMKL> makeAssetCard(); ///< KS
std::shared_ptr<TMKL> makeValueChange(); ///< WT
