#pragma once

#include "ui/files/dbftable.h"
#include "ui/files/importdialog.h"

class QLabel;

/// "Import danych w formacie .DBF": the records of a dBase file become rows of a table.
class TImportDbfF : public ImportDialog {
    Q_OBJECT

public:
    explicit TImportDbfF(QzTable &table, QWidget *parent = nullptr);

protected:
    void preview() override;
    int openFile() override;
    void readRecord(int record) override;
    void fillRow() override;

    const Field &sourceField(const QString &name) const; ///< while the import runs; throws when the file has none
    QVariant sourceValue(const QString &name) const; ///< of the record being imported

private:
    void FillSourceList();

    struct Join {
        const Field *source;
        Field *target;
        QVariant value; ///< of the record being imported, in the target's type
    };
    QLabel *m_fault; ///< why the file can't be read
    std::unique_ptr<DbfTable> m_file;
    QList<Join> m_joins;
    int m_record = 0;
};
