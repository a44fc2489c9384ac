#pragma once

#include "ui/files/importdialog.h"
#include "ui/files/textimport.h"

class FieldLengths;
class FieldSigns;

/// "Import danych w formacie .TXT": the lines of a text file become rows of a table.
class TImportTxtF : public ImportDialog {
    Q_OBJECT

public:
    explicit TImportTxtF(QzTable &table, QWidget *parent = nullptr);

protected:
    void readSettings(const IniFile &ini) override;
    void writeSettings(IniFile &ini) const override;
    void preview() override;
    int openFile() override;
    void readRecord(int record) override;
    void fillRow() override;

private:
    QWidget *makeFields();
    QWidget *makeFormats();
    void showKind();

    RadioBox *m_kind;
    FieldSigns *m_signs;
    FieldLengths *m_lengths;
    QLineEdit *m_dateFormat;
    QLineEdit *m_dateSeparator;
    QLineEdit *m_decimalPoint;

    TextImport m_how; ///< these three while the import runs
    QStringList m_lines;
    QVariantList m_values; ///< of the line being imported, one for each join
};
