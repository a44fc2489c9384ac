#pragma once

#include "data/dm.h"

/// The rules of the localities with their communes, districts and voivodeships, and of the postal codes. Users only
/// read them. They come from files in the folder PREFILES of the database, and are replaced when those are newer:
///
///     PreMSC.csv with PreGMN.csv, PrePOW.csv and, if they aren't the usual sixteen, PreWOJ.csv;  PreKOD.csv
///
/// The first line of a file names columns of its table, each further one is a row; ";" stands between the values.
/// UTF-8 or Windows-1250. A set with a fault is told and changes nothing.
class TdtmLocalities : public DataModule {
public:
    TdtmLocalities();
};

/// The fields of one address in the current row of a table: those whose names begin with `prefix`, such as "B ".
class AddressGroup {
public:
    AddressGroup(QzTable &table, const QString &prefix) : m_table(table), m_prefix(prefix) { }

    /// The "@I" of the locality with the name and the commune's code of this address; 0 when there is none.
    int locality() const;
    /// Takes name, commune, district and voivodeship from that locality, and puts the row into edit for it.
    void setLocality(int id) const;

    Field &town() const;
    Field &operator[](const QString &name) const { return m_table[m_prefix + name]; }

private:
    bool ownsCode() const;

    QzTable &m_table;
    QString m_prefix;
};
