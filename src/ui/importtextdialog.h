#pragma once

#include "ui/filetransfer.h"
#include "ui/textimport.h"
#include <optional>

class FieldJoins;
class FieldLengths;
class FieldSigns;
class QCheckBox;
class QzTable;
class RadioBox;

/// "Import danych w formacie .TXT": the lines of a text file become rows of a table. What goes where is remembered for
/// each table, for all users. Rows before an error or a break stay.
class TImportTxtF : public FileTransferDialog {
    Q_OBJECT

public:
    explicit TImportTxtF(QzTable &table, QWidget *parent = nullptr);
    void done(int result) override; ///< remembers the settings

protected:
    void transfer() override;

private:
    QWidget *makeSettings();
    QWidget *makeFormats();
    void readSettings();
    void writeSettings();
    void showKind();
    TextImport chosen() const;
    enum class Existing { Stay, Go }; ///< the rows that the table has
    std::optional<Existing> askStart(); ///< nothing when the user doesn't want the import
    std::optional<Existing> askExisting();
    void importLines(const TextImport &how, Existing existing);
    int importTogether(const QStringList &lines, int first, const TextImport &how);
    void preview();

    QzTable &m_table;
    QString m_section;
    RadioBox *m_kind;
    FieldSigns *m_signs;
    FieldLengths *m_lengths;
    RadioBox *m_page;
    QLineEdit *m_dateFormat;
    QLineEdit *m_dateSeparator;
    QLineEdit *m_decimalPoint;
    QCheckBox *m_payer;
    QCheckBox *m_payee;
    FieldJoins *m_joins;
};
