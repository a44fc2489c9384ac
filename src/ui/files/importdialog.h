#pragma once

#include "base/codepages.h"
#include "base/inistore.h"
#include "ui/files/filetransfer.h"
#include <optional>

class Field;
class FieldJoins;
class QCheckBox;
class QGroupBox;
class QzTable;
class RadioBox;

/// What the imports share: the records of a file become rows of a table, field by field as the user joined them. The
/// user is warned and asked first; old rows go only after that, when the whole file could be read and all of them may
/// go. Rows before an error or a break stay. What goes where is remembered for each table, for all users.
class ImportDialog : public FileTransferDialog {
    Q_OBJECT

public:
    bool offersDeleting = true; ///< the rows that the table has; else the new ones come beside them

    void done(int result) override; ///< remembers the settings

protected:
    /// `format` is the suffix of the files, "TXT"; `settingsFile` lies in the installation's folder. The constructor of
    /// a kind of import lays out the controls below among its own, then calls `start`.
    ImportDialog(QzTable &table, const QString &format, const QString &settingsFile, FieldJoins *joins,
                 QWidget *parent);
    void start(QWidget *settings);

    virtual void readSettings(const IniFile &ini);
    virtual void writeSettings(IniFile &ini) const;
    virtual void preview() = 0;

    virtual int openFile() = 0; ///< answers the number of its records, 0 when they hold nothing for the table
    virtual void readRecord(int record) = 0; ///< from 0; an error ends the import
    virtual void fillRow() = 0; ///< from that record; after an error the user may go on with the next one
    virtual void rowStored() { }

    enum class Existing { Stay, Go }; ///< the rows that the table has
    virtual std::optional<Existing> askExisting(int count); ///< nothing: no import
    /// Rows are stored silently and many at once. With this they go one by one through the rules of the table's owner,
    /// as if they were typed.
    bool asIfTyped = false;

    /// For `readRecord`: what `read` answers, in the type of `target`. An error is told with its place in the file.
    static QVariant valueFor(const Field &target, int record, const QString &source,
                             const std::function<QVariant()> &read);

    CodePage page() const;
    void setPage(CodePage page);

    QzTable &Table;
    IniStore SettingsFile;
    const QString Section;
    RadioBox *const PolishStandardBox;
    QGroupBox *const LkBox;
    FieldJoins *const Joins;

private:
    void transfer() override;
    void checkFileName() const;
    bool hasCheckDigits() const;
    std::optional<Existing> askStart();
    int countRows();
    void importAll(Existing existing);
    int importTogether(int first, int end);
    void storeRow();

    QCheckBox *m_payer;
    QCheckBox *m_payee;
};
