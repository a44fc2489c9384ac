#pragma once

#include <QDate>
#include <QStringList>
#include <vector>

/// What became of one document of a file.
struct DocumentOutcome {
    enum What { Imported, Skipped, Refused };

    What what = Skipped;
    int firstLine = 0, lastLine = 0; ///< in the file
    QString number, contractor; ///< as far as they could be read
    int entry = 0; ///< in the ledger
    int line = 0; ///< where it was refused, in the file …
    QString reason; ///< … and why
};

/// What an import leaves behind beside the entries, in the order of the file.
struct ImportResults {
    struct Noted {
        QDate date;
        QString number, contractor;
    };
    struct OtherName {
        QString account, inFile, known;
    };

    QString file;
    int documents = 0; ///< in the file
    int internalInvoices = 0;
    std::vector<DocumentOutcome> outcomes;
    std::vector<Noted> advances, finals; ///< invoices
    std::vector<Noted> empty; ///< documents of value 0
    std::vector<Noted> toReceipts; ///< invoices whose revenue is booked, though the till's takings should have it
    std::vector<Noted> otherVat; ///< documents with VAT that isn't that of its rate
    std::vector<Noted> missing; ///< left out: they belong to an earlier or closed period, whose books don't have them
    std::vector<OtherName> otherNames; ///< short names that differ from the file's

    int count(DocumentOutcome::What what) const;
    int skipped() const { return count(DocumentOutcome::Skipped) + count(DocumentOutcome::Refused); }
};

QString successText(const ImportResults &results);
QString failureText(const ImportResults &results, const QString &reason);

/// A list that the user may want to see after an import.
struct ResultList {
    QString question;
    QString fileName;
    QStringList lines;
};
/// Those that hold something, in the order in which they are offered.
std::vector<ResultList> listsToOffer(const ImportResults &results);
