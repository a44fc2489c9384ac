#pragma once

#include "ui/tlform.h"

class QFormLayout;
class QGroupBox;
class QPushButton;

/// A list window with an entry page, on which one row is entered, edited or viewed; a third page shows list and entry
/// side by side. Windows that edit rows one at a time derive from it and add their controls to the entry:
///
///     TfrmBank::TfrmBank(QWidget *parent) : TLPRForm(parent)
///     {
///         … settings as in `TLForm`
///         AddEntry("&Nazwa:", new QzDBEdit(Source, "Nazwa"));
///     }
///
/// Inserting and editing switch to the entry page, OK, PgDn, Anuluj and Esc go back to the page where they began.
class TLPRForm : public TLForm {
    Q_OBJECT

public:
    explicit TLPRForm(QWidget *parent = nullptr);

    // --- Settings of a window
    QWidget *FirstEntryControl = nullptr; ///< focused first; null takes the first in tab order
    bool ConfirmCancel = true; ///< Anuluj asks before it drops changes
    QString NewEntryTitle = QStringLiteral("Nowa pozycja");
    QString EditEntryTitle = QStringLiteral("Poprawa danych");
    QString ViewEntryTitle = QStringLiteral("Przegląd danych");
    /// Versions of the current row, the present one last with an empty "DataDo"; buttons browse them.
    QzTable *HistoryTable = nullptr;
    DataSource *HistorySource = nullptr;
    QString HistoryHintPrefix;

    // --- Parts that windows use
    QWidget *Pozycja = nullptr; ///< the entry page
    QWidget *Razem = nullptr; ///< list and entry side by side
    QGroupBox *PGroupBox = nullptr; ///< the entry, with its title
    QPushButton *OKBtn = nullptr;
    QPushButton *AnulujBtn = nullptr;
    QWidget *StartPage = nullptr; ///< the page on which the window opens; null is the list
    /// A labelled control of the entry, under those added before. "" spans the control over the row.
    void AddEntry(const QString &label, QWidget *control);
    /// Takes the place of these rows, for entries with a layout of their own.
    void SetEntryLayout(QLayout *layout);

    void OkBtnClick(); ///< posts the row
    void AnulujBtnClick();

protected:
    void FormShow() override;
    bool FormCloseQuery() override; ///< asks what to do with a row being typed
    void tableMessage(QzTable &table, TableMessage message) override;
    void SourceStateChange() override;
    bool FormKeyDown(QKeyEvent &key) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void EditOrInsert() override;
    void MySetFocus() override;
    void SetActivePage(QWidget *page) override;

    /// Keys on the entry page that its controls leave: PgDn, Esc and the commands.
    virtual bool PozycjaKeyDown(QKeyEvent &key);
    /// Keys of a grid on the entry page, for its `keyDown`: Tab leaves it to its neighbours, Insert, Delete and F6 work
    /// on its rows.
    virtual bool GridKeyAction(DataGrid &grid, QKeyEvent &key, QWidget *previous, QWidget *next,
                               QWidget *escape = nullptr);
    virtual void MainPageChange(); ///< another page is shown
    virtual void UpdateEntryTitle();
    virtual void BeforeCancelConfirmed() { } ///< Anuluj was confirmed, nothing cancelled yet

    virtual void RefreshHistory();
    virtual void UpdateHistoryHints();
    virtual void AfterCurrentDataShown() { }
    virtual void AfterHistoryChange() { }

    /// Gives a combo the texts of a field of every row and selects one.
    static void FillComboFromTable(QComboBox &combo, Dataset &table, const QString &selected, const QString &field);
};
