#include "assets/pages/assetpages.h"
#include "assets/windows/recordwindow.h"
#include "assets/windows/writeoffdialogs.h"
#include "core/session.h"
#include "internal/windows/dw.h"
#include "ui/controls/guarded.h"
#include "ui/windows/registry.h"
#include <QMenu>

const std::array<TfrmAmortST::Command, 5> TfrmAmortST::commands{
    {{"dialog-ok-apply", "Dokonaj odpisu", &TfrmAmortST::writeOff},
     {"run-build", "Dokonaj odpisów dla wszystkich środków", &TfrmAmortST::writeOffAll},
     {"edit-undo", "Usuń odpis", &TfrmAmortST::undo},
     {"edit-clear-all", "Usuń odpisy wszystkich środków", &TfrmAmortST::undoAll},
     {"document-edit", "Dowód wewnętrzny z odpisem", &TfrmAmortST::showDocument}}};

TfrmAmortST::TfrmAmortST(QWidget *parent)
    : AssetRecordWindow(dataModule<TSrDM>().tblAmortST, "AmortST", "805", "STA", parent)
{
    CanInsert = CanDelete = false; // the plan has its months
    IndexLocked = true;
    ListWidth = 1180; // with both tracks
    for (const Command &command : commands)
        addButton({.icon = command.icon,
                   .hint = command.caption,
                   .click = [this, run = command.run] { (this->*run)(); },
                   .entry = command.caption});
}

void TfrmAmortST::FormShow()
{
    showTracks();
    AssetRecordWindow::FormShow();
    goToWorkingMonth();
}

void TfrmAmortST::SetDate()
{
    AssetRecordWindow::SetDate();
    if (isVisible() && Table->active() && !Table->isEditing())
        goToWorkingMonth();
}

/// An asset with one track has no columns for the other.
void TfrmAmortST::showTracks()
{
    m_asset = m_module.tblST.active() ? m_module.tblST["@I"].asInteger() : 0;
    const bool separate = m_asset != 0 && m_module.tblST["Oddzielna amortyzacja"].asBoolean();
    QList<GridColumn> columns{{"Okres", 130},      {"Plan", 90},      {"Amortyzacja", 90},
                              {"Wartosc BZ", 105}, {"Kwota BZ", 105}, {"Wartosc ksiegowa", 105}};
    if (separate)
        columns += QList<GridColumn>{{"Plan P", 90, "Plan podatk."},
                                     {"Amortyzacja P", 105, "Amort. podatk."},
                                     {"Wartosc ksiegowa P", 135, "W.księgowa podatk."}};
    columns.append({"Nr dowodu", 90});
    for (GridColumn &column : columns)
        column.readOnly = !column.field.startsWith("Plan") && !column.field.startsWith("Amortyzacja");
    LGrid->setColumns(columns);
}

/// Nobody wants to begin with the acceptance of years ago.
void TfrmAmortST::goToWorkingMonth()
{
    const TRokMiesiac month = TRokMiesiac::of(WorkingDate());
    m_notChosen.reset();
    if (!Table->locateKnown("Rok;Miesiac", {month.rok, month.miesiac}) && !Table->isEmpty())
        m_notChosen = currentMonth();
}

void TfrmAmortST::tableMessage(QzTable &table, TableMessage message)
{
    AssetRecordWindow::tableMessage(table, message);
    if (!isVisible() || message != TableMessage::AfterScroll || m_module.tblST["@I"].asInteger() == m_asset)
        return;
    showTracks();
    goToWorkingMonth();
}

TRokMiesiac TfrmAmortST::currentMonth() const
{
    if (Table->isEmpty())
        throw Error("Ten środek nie ma planu amortyzacji.");
    return {(*Table)["Rok"].asInteger(), (*Table)["Miesiac"].asInteger()};
}

// --- Commands

void TfrmAmortST::writeOff()
{
    currentMonth();
    const TrackMask mask = askTracks(m_module.tblST["Oddzielna amortyzacja"].asBoolean(), this);
    if (mask == NoTrack)
        return;
    if (const int document = m_module.WriteOffAsset(mask).value_or(0); document != 0)
        showInternalDocument(document);
}

/// The month chosen in the list. An asset that was sold or written off may have none to choose: the others go on.
void TfrmAmortST::writeOffAll()
{
    const bool isChosen = !Table->isEmpty() && currentMonth() != m_notChosen;
    writeOffAllAssets(isChosen ? currentMonth() : TRokMiesiac::of(WorkingDate()), this);
}

void TfrmAmortST::undo()
{
    const TRokMiesiac month = currentMonth();
    m_module.UndoAssetWriteOff(month, askTracks(m_module.tblST["Oddzielna amortyzacja"].asBoolean(), this));
}

void TfrmAmortST::undoAll()
{
    const TRokMiesiac month = currentMonth();
    m_module.UndoMonthWriteOffs(*allAssets(), month, askTracks(m_module.isAnySeparate(), this));
}

void TfrmAmortST::showDocument()
{
    currentMonth();
    const int document = (*Table)["@I_NR_DOWODU"].asInteger();
    if (document <= 0)
        throw Error("Odpis za ten miesiąc nie jest ujęty na dowodzie wewnętrznym.");
    showInternalDocument(document);
}

void TfrmAmortST::PrintMenuPopup()
{
    AssetRecordWindow::PrintMenuPopup();
    QAction *print = addEntry(*PrintMenu, PrintoutKindName(208), [] { ShowPrintout(depreciationPlanPages()); });
    PrintMenu->insertAction(PrintMenu->actions().first(), print);
}
