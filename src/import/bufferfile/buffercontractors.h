#pragma once

#include "import/bufferfile/bufferfile.h"
#include "import/bufferfile/known.h"
#include "import/bufferfile/names.h"
#include <functional>

class Table;

/// Puts the contractors of a buffer file among those of one firm. Who is there already stays as he is.
class BufferContractors {
public:
    /// `folder` is where the firm has its contractors, `identify` its "ImportIdent".
    BufferContractors(Database &database, const QString &folder, int identify, BufferNames &names);

    std::function<void(int line)> onRecord;

    void add(const QList<BufferRecord> &records);
    int added() const { return m_added; }
    const QStringList &renamed() const { return m_renamed; } ///< "Nowak_1" for a second "Nowak"

private:
    struct Contractor {
        const BufferRecord *record;
        QString skrot;
        QString nip;
    };
    QList<Contractor> missing(const QList<BufferRecord> &records);
    void addForms(const QList<Contractor> &contractors);
    bool isKnown(const Contractor &contractor) const;
    void fill(Table &row, const Contractor &contractor);
    void storeDetails(const Table &row);

    Database &m_database;
    QString m_folder;
    int m_identify;
    BufferNames &m_names;
    KnownRows m_bySkrot, m_byNip, m_byBoth;
    int m_added = 0;
    QStringList m_renamed;
};
