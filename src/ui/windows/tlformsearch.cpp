#include "core/messages.h"
#include "core/program.h"
#include "core/session.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/highlightsdialog.h"
#include "ui/windows/tlform.h"

// The list window: finding, highlighting and painting rows.

void TLForm::SearchBtnClick(const QString &firstCharacter)
{
    if (Table->isEmpty())
        return ShowNoItems();
    if (!SearchBtn->isEnabled())
        return;
    const ButtonHeld held(*SearchBtn);
    TFindRecDlg &dialog = TFindRecDlg::instance();
    if (const auto which = dialog.Execute(*this, firstCharacter); which != TFindRecDlg::Cancel)
        dialog.run(*this, which, [this] { return Table->IsHighlighted(); });
}

void TLForm::SearchAgain()
{
    TFindRecDlg &dialog = TFindRecDlg::instance();
    if (!SearchBtn->isEnabled() || dialog.lastWindow() != this)
        return;
    const ButtonHeld held(*SearchBtn);
    dialog.run(*this, TFindRecDlg::Next, [this] { return Table->IsHighlighted(); });
}

void TLForm::ConditionsDialog(GridMenus::ConditionsMode mode)
{
    if (!QueryBtn->isEnabled())
        return;
    const ButtonHeld held(*QueryBtn);
    gridMenus().conditions(*this, mode);
}

// --- Highlights ------------------------------------------------------------------------------------------------------

void TLForm::ShowHighlightedOnly(bool only)
{
    if (!Table || Table->HighlightedOnly() == only)
        return;
    Table->SetHighlightedOnly(only);
    QString caption = windowTitle();
    if (caption.endsWith(onlyHighlighted))
        caption = BaseCaption.isEmpty() ? caption.chopped(onlyHighlighted.size()) : BaseCaption;
    const bool carries = Table->findField("@P") != nullptr;
    setWindowTitle(only && carries ? (BaseCaption.isEmpty() ? caption : BaseCaption) + onlyHighlighted : caption);
    HideSums();
    SetStatusBar();
    UpdateNavigatorButtons();
}

void TLForm::deleteHighlighted()
{
    if (CanDelete && CanDeleteHighlighted)
        Table->DeleteHighlighted();
    else
        WarningMsg("W tym oknie nie można usunąć od razu wszystkich podświetlonych pozycji.");
}

void TLForm::saveHighlights()
{
    saveHighlightDefinition(objectName(), Table->highlightedIds());
}

void TLForm::readHighlights()
{
    const auto ids = chooseHighlightDefinition(objectName());
    if (!ids)
        return;
    const QSet<int> wanted(ids->begin(), ids->end());
    QList<int> on, off;
    for (int row = 0; row < Table->recordCount(); ++row) {
        const RowPeek peek(*Table, row);
        const int id = Table->bookmark().key.value(0).toInt(); // without reading the row
        (wanted.contains(id) ? on : off).append(id);
    }
    Table->highlightRows(on, true);
    Table->highlightRows(off, false);
}

// --- Painting --------------------------------------------------------------------------------------------------------

void TLForm::drawCell(CellPaint &cell) const
{
    if (!cell.field)
        return;
    const Field &field = *cell.field;
    paintValue(cell);
    if ((field.name() == "@F6" || field.name() == "@F7") && program().userName)
        if (const QString name = program().userName(field.asInteger()); !name.isEmpty())
            cell.text = name;
    if (Table->IsHighlighted())
        paintHighlight(cell);
}
