#pragma once

#include "ui/files/filetransfer.h"
#include "ui/files/textlines.h"

class DataGrid;
class FieldLengths;
class FieldSigns;
class QCheckBox;
class RadioBox;
class Table;
class TLForm;

/// "Eksport danych do pliku tekstowego": the rows of a grid as lines of a file in Windows-1250, its columns as fields.
/// The file is replaced whole: after an error or a break it is as before. For a table the settings are remembered.
class TExportTxtF : public FileTransferDialog {
    Q_OBJECT

public:
    explicit TExportTxtF(DataGrid &grid, QWidget *parent = nullptr);

    /// The layouts that the banking program MultiCash takes, for a grid of banks and one of contractors. Over another
    /// table the ordinary one is written.
    enum MultiCash { Banks = 2, Contractors = 3 };
    void ExecuteMultiCash(MultiCash list);

    void done(int result) override; ///< remembers the settings

protected:
    void transfer() override;

private:
    QWidget *makeSettings();
    FieldLengths *makeLengths() const;
    QString section() const; ///< of the user's settings
    QString fileKey() const;
    void readSettings();
    void writeSettings() const;
    void showKind();
    TextLayout lineLayout() const;
    QByteArray text();

    DataGrid &m_grid;
    const Table *m_table; ///< null for a query
    std::function<QString()> m_line; ///< of the current row, in a layout of its own
    RadioBox *m_kind;
    FieldSigns *m_signs;
    FieldLengths *m_lengths;
    QCheckBox *m_headers;
};

/// Offers the list in the window's "Eksport danych"; for its `GridPopupMenuPopup`, after the inherited one.
void addMultiCashExport(TLForm &window, TExportTxtF::MultiCash list);
