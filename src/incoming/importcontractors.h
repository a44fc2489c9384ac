#pragma once

#include "contractors/kdm.h"
#include "incoming/importdocument.h"
#include <QHash>

/// The contractors of imported documents. While it lives, their table is free for it; afterwards it is as before.
class ImportContractors {
public:
    ImportContractors();
    ~ImportContractors();

    struct Found {
        int id = 0; ///< 0: the document names nobody
        int address = 0; ///< the version with this name and address
    };
    void expect(const ImportDocument::Contractor &contractor); ///< outside of transactions, before he is taken
    /// "@I" of the one that is meant, by the firm's setting; 0 when he isn't known yet. Throws without his account,
    /// where contractors are known by it.
    int find(const ImportDocument::Contractor &contractor);
    /// Makes him when he is new, and notes what the document of that day says about him. Nothing when he may not be
    /// changed yet.
    std::optional<Found> take(const ImportDocument::Contractor &contractor, int currency, QDate issued);
    /// Whether one that was known may be changed now. What names his address has to be stored before: one that nothing
    /// names is overwritten.
    std::function<bool(int id)> mayChange;

    /// Known by their account, but under another short name.
    struct OtherName {
        QString account, inFile, known;
    };
    std::vector<OtherName> otherNames;

private:
    int findAnew(const ImportDocument::Contractor &contractor, const QString &skrot);
    int withNip(const QString &nip) const; ///< 0 for none
    int withoutNipAt(const QStringList &name) const;
    bool locate(const QString &skrot, int identify, const QString &nip = {});
    int addressOf(int contractor, const QString &name); ///< 0 when he has none like it
    bool hasLaterDocument(int contractor, QDate issued) const;
    void noteOtherName(const ImportDocument::Contractor &contractor, const QString &known);

    TKDM &m_kdm = dataModule<TKDM>();
    QzTable &m_table = m_kdm.KontrT;
    FilteredMeanwhile m_all;
    const TKDM::SameNip m_onSameNip;
    const bool m_confirms;
    const int m_identify;
    bool m_knowsPostalCodes = false;
    QHash<QString, int> m_found; ///< by what documents say
    QHash<std::pair<int, QString>, int> m_addresses; ///< of a contractor with that name
    QHash<int, QDate> m_latest; ///< document that was taken, of a contractor
};
