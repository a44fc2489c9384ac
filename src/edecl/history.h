#pragma once

#include "core/datamodule.h"
#include "edecl/filing.h"
#include <QSet>

/// The e-declarations that were sent: those of the current firm's VAT in its own folder, and in the installation's
/// those of the owners' income tax and the registration forms of all firms.
class TdtmEdek : public DataModule {
public:
    TdtmEdek();

    QzTable tblEdekHist{*this, "tblEdekHist", "EDEKHIST"}; ///< of the current firm
    QzTable tblEdekHistBin{*this, "tblEdekHistBin", "EDEKHIST"}; ///< of owners and registrations

private:
    void readQuarterly();
    QStringList periodNames(const QzTable &history) const; ///< of the current row's kind, for each month

    QSet<int> m_quarterly; ///< the months (year * 12 + month) whose VAT-7 is that of a quarter
};

// What `Filing` stores in the history of a folder, in its transaction. A declaration is known there by its number.

/// Adds it as sent now, or brings what is there up to date.
void SaveEdekHistory(const QString &folder, EdekTyp type, const StoredDeclaration &declaration);
void forgetInEdekHistory(const QString &folder, const QString &refId); ///< one that was refused and thrown away

/// Starts a firm's history with the VAT declarations that have their receipts, all or none, unless it was begun
/// already: their rows may be older than the history.
void beginEdekHistory(const QString &folder);

/// Document, signer, number, gateway's status, receipt and state, as rows keep them: empty is null.
QVariantList storedValues(const StoredDeclaration &declaration);
