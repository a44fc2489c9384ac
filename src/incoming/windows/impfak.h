#pragma once

#include "incoming/documentimport.h"
#include "incoming/windows/importprogram.h"
#include "ui/files/filetransfer.h"

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QRadioButton;

/// Imports the documents of another program: first their files become an import text, where the program doesn't write
/// one itself, then that text is booked.
class TfrmImpFak : public FileTransferDialog {
public:
    static void Execute(QWidget *parent); ///< for the current firm's program
    explicit TfrmImpFak(int program, QWidget *parent);

    void done(int result) override; ///< remembers the settings

private:
    QWidget *makeSettings();
    void addFiles(QFormLayout &rows);
    QWidget *makeKinds();
    QWidget *makeSubiektSettings();
    void fillLists();
    void readSettings();
    QString key(const char *suffix) const { return QString(m_program.prefix) + suffix; }

    ImportChoices choices() const;
    bool isReady() const; ///< after the questions that come first
    QString importText() const; ///< where it stands
    bool convert();
    void importDocuments();
    bool showProgress(const ImportResults &results, int place, const QString &name); ///< false: the user breaks it off
    void preview(const QString &file, CodePage page);

    void transfer() override;
    bool mayBreak() override;

    const int m_number;
    const ImportProgram &m_program;
    QLabel *m_status; ///< how far it is
    QLineEdit *m_secondFile = nullptr;
    QLineEdit *m_textFile = nullptr; ///< of a converter
    QPushButton *m_showText = nullptr;
    struct Option {
        QCheckBox *box;
        const char *key; ///< "": not remembered
        bool byDefault;
    };
    QList<Option> m_options;
    QCheckBox *m_skipOthers, *m_skipDuplicates, *m_paidInCash, *m_enteredWhenSold, *m_internalInvoices, *m_highlight;
    QCheckBox *m_onlyVat, *m_inSummary;
    QComboBox *m_sales, *m_purchases, *m_contract;
    QRadioButton *m_costs = nullptr, *m_eventIsItem = nullptr; ///< the second ones of two, for Subiekt
    QCheckBox *m_keepEvents = nullptr;
};
