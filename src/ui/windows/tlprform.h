#pragma once

#include "ui/controls/fieldcontrols.h"
#include "ui/windows/tlform.h"
#include <QElapsedTimer>
#include <QPointer>

class QBoxLayout;
class QComboBox;
class QGroupBox;
class QToolButton;

/// A list window with an entry page, on which one row is entered, edited or viewed; a third page shows list and entry
/// side by side. Windows that edit rows one at a time derive from it and name the fields of the entry:
///
///     TfrmBank::TfrmBank(QWidget *parent) : TLPRForm(parent)
///     {
///         … settings as in `TLForm`
///         addFields({{"&Nazwa:", "Nazwa"}, {"Numer &rozliczeniowy:", "Nr banku"}});
///     }
///
/// Inserting and editing switch to the entry page; OK, PgDn, Anuluj and Esc go back to the page where they began.
class TLPRForm : public TLForm {
    Q_OBJECT

public:
    explicit TLPRForm(QWidget *parent = nullptr);
    ~TLPRForm() override;

    // --- Settings of a window
    QWidget *FirstEntryControl = nullptr; ///< focused first; null takes the first in tab order
    bool ConfirmCancel = true; ///< Anuluj asks before it drops changes
    bool EnterTurnsPages = false; ///< Enter goes from the last field of a page behind tabs to the next page
    QString NewEntryTitle = QStringLiteral("Nowa pozycja");
    QString EditEntryTitle = QStringLiteral("Poprawa danych");
    QString ViewEntryTitle = QStringLiteral("Przegląd danych");
    /// Versions of the current row, the present one last with an empty "DataDo"; buttons browse them. While an older
    /// one shows, the control named "Dane" shows it from `HistorySource`.
    QzTable *HistoryTable = nullptr;
    DataSource *HistorySource = nullptr;
    QString HistoryHintPrefix;
    QWidget *StartPage = nullptr; ///< the page on which the window opens; null is the list

    // --- Parts that windows use
    QWidget *Pozycja; ///< the entry page
    QWidget *Razem; ///< list and entry side by side
    QGroupBox *PGroupBox; ///< the entry, with its title
    QPushButton *OKBtn;
    QPushButton *AnulujBtn;
    /// The entry, line by line: a label and the control of a field of `Table`, which is set before.
    void addFields(const QList<EntryField> &fields);
    FieldControls &entryFields(); ///< gives the controls made so, and makes blocks of them for pages and columns
    /// A labelled control under those added before; "" spans the control over the row.
    void addControl(const QString &label, QWidget *control);
    /// For entries with a layout of their own, in place of such rows.
    void setEntryLayout(QLayout *layout);

    void EditOrInsert() override;
    /// Shows the window to add one row, which begins with this value; answers its "@I", 0 when the user gave it up.
    int chooseNew(const QString &field, const QString &text);
    void OkBtnClick(); ///< posts the row
    void AnulujBtnClick(); ///< gives the row up, as Esc does. What goes back then: core/halftyped.cpp

protected:
    void FormShow() override;
    bool FormCloseQuery() override; ///< asks what to do with a row being typed
    void FormClose() override;
    QRect normalBounds() const override;
    void changeEvent(QEvent *event) override;
    bool FormKeyDown(QKeyEvent &key) override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void SourceStateChange() override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void keyLeft(QKeyEvent &key) override;
    void MySetFocus() override;
    void ArrangeToolbar() override;

    /// Keys on the entry page that its controls leave: PgDn, Esc and the commands.
    virtual bool PozycjaKeyDown(QKeyEvent &key);
    /// Keys of a grid on the entry page, for its `keyDown`: Tab leaves it at its edges to the neighbours named here,
    /// else in tab order; Insert, Delete and F6 work on its rows, Alt+PgDn confirms row and entry.
    virtual bool GridKeyAction(DataGrid &grid, QKeyEvent &key, QWidget *previous = nullptr, QWidget *next = nullptr,
                               QWidget *escape = nullptr);
    // Each grid of details on the entry page calls these two; its keys are those of `GridKeyAction` until the window
    // gives it others.
    virtual void EnterDetailGrid(DataGrid &grid); ///< shows what changed meanwhile, from the first column on
    /// Stores the row being typed. What can't be stored is told and dropped, here and not at OK.
    virtual void LeaveDetailGrid(DataGrid &grid);
    virtual void showFirstPages(); ///< behind all tabs of the entry: a new row, and each one opened from the list
    virtual void MainPageChange(); ///< another page is shown
    void sizeToPage(); ///< also for windows whose row shows another field now
    void growToPage(); ///< the same, but never smaller: rows that need less don't make the window jump
    void UpdateEntryTitle();
    virtual QString kindOfEntry() const { return {}; } ///< stands behind that title

    virtual void BtnUpClick(); ///< an older version
    virtual void BtnDownClick();
    virtual void BtnCenterClick(); ///< the present one
    virtual void BtnDelClick();
    virtual void RefreshHistory();
    virtual void UpdateHistoryHints();
    virtual void AfterHistoryChange() { }

private:
    bool onList() const;
    void makeEntry();
    void makeHistoryButtons(QBoxLayout &layout);
    void orderTabs();
    void joinDetailGrids();
    void updateEntryButtons();
    bool turnPage();
    void resizeOnScreen(const QSize &whole);
    void placeEntry(); ///< puts list and entry on the page that shows
    void returnToPage();
    void addOnlyRow(TableMessage message); ///< of `chooseNew`
    void endChoiceLater(int id);
    void viewEntry();
    bool leaveGrid(DataGrid &grid, bool back, QWidget *previous, QWidget *next);
    void showVersion(bool older);

    int m_rowListener = 0;
    std::unique_ptr<FieldControls> m_fields;
    QWidget *m_entry = nullptr; ///< where the window's controls lie
    QWidget *m_returnPage = nullptr;
    std::pair<QString, QString> m_newRow; ///< the field and text with which the only row to add begins
    QPointer<QWidget> m_leftForOk; ///< where the keyboard was before it went to OK
    QWidget *m_placedPage = nullptr; ///< for which list and entry were placed last
    QWidget *m_historyPanel = nullptr;
    QToolButton *m_historyButtons[4] = {};
    bool m_older = false; ///< the entry shows an older version
    QRect m_listBounds; ///< of the window, while it is maximised or shows another page
    QPoint m_entryPlace; ///< where the window was put for the entry
    QPoint m_normalPlace; ///< of the window without its frame, while it is maximised
    QElapsedTimer m_began; ///< the row that is typed or was typed last, if it is new
};

/// Gives a combo the texts of a field of every row and selects one.
void FillComboFromTable(QComboBox &combo, Dataset &table, const QString &selected, const QString &field);
