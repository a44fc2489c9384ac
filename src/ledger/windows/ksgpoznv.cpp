#include "ledger/windows/ksgpoznv.h"

#include "base/plurals.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "ledger/dtmksiega.h"
#include "ui/windows/windowmenus.h"

static const char highlightText[] = "Podświetl wpisy w księdze";
static const char highlightHint[] = "Podświetla w księdze wszystkie wpisy zawierające aktualnie podświetlone pozycje";

TfrmKsgPozNV::TfrmKsgPozNV(bool withVat, QWidget *parent) : TLForm(parent), m_ledger(dataModule<TdtmKsiega>())
{
    setObjectName(withVat ? "frmKsgPoz" : "frmKsgPozNV");
    setWindowTitle("POZYCJE KSIĘGI (ZESTAWIENIA)");
    Table = &m_ledger.tblKsgPoz;
    HelpTopic = "zestawienia";
    IniSection = withVat ? "KsgPoz" : "KsgPozNV";
    PeriodMode = Period::Working;
    DateField = "Data wpisu";
    CanInsert = CanEdit = CanDelete = false;
    HiddenIndexes = ";Glowny;";
    DefaultIndexName = "Data wpisu";
    StatementsOffered = true;
    ListWidth = 980;
    LGrid->editable = false;
    QList<GridColumn> columns{
        {"Data wpisu", 85, "Data"}, {"Nr dowodu", 120}, {"Kontrahent", 140}, {"Zdarzenie", 180}, {"Kolumna", 60}};
    if (withVat)
        columns << GridColumn{"Vat%", 45} << GridColumn{"Netto", 85} << GridColumn{"Vat", 75}
                << GridColumn{"Brutto", 85};
    else
        columns << GridColumn{"Netto", 85};
    columns << GridColumn{"Kontrakt", 120};
    LGrid->setColumns(columns);
    addButton({.icon = "draw-highlight", .hint = highlightHint, .click = [this] { highlightEntries(); }});
}

void TfrmKsgPozNV::FormShow()
{
    m_ledger.tblKsiega.EnsureOpen();
    Table->close(); // else it would read the positions of all years on the way
    m_ledger.UnbindPositions();
    const Books books = booksOfFirm();
    const char *of = books.isRental() ? "najmu" : books.kind == Books::LumpSum ? "ewidencji" : "księgi";
    setWindowTitle(PolishUpperCase(QString("Pozycje %1 (Zestawienia)").arg(of)));
    TLForm::FormShow();
}

/// The ledger opens on the entry of the position that was left.
void TfrmKsgPozNV::FormClose()
{
    if (Table->active() && !Table->isEmpty()) {
        m_ledger.tblKsiega.Locate("@I", {(*Table)["@IKsiega"].asInteger()});
        m_ledger.tblKsiega.storeCurrentId();
    }
    Table->changeRows([this] { // closed before those of all years are read
        TLForm::FormClose();
        Table->close();
    });
    m_ledger.BindPositionsToLedger();
}

void TfrmKsgPozNV::GridPopupMenuPopup()
{
    TLForm::GridPopupMenuPopup();
    addFirstEntry(*GridPopupMenu, highlightText, [this] { highlightEntries(); })->setToolTip(highlightHint);
}

void TfrmKsgPozNV::highlightEntries()
{
    if (Table->isEmpty())
        return ShowNoItems();
    const QList<int> positions = Table->highlightedIds();
    if (positions.isEmpty())
        return InfoMsg("Brak podświetlonych pozycji.");
    QzTable ledger("KSIEGA");
    ledger.open();
    const QString newOnes = R"(SELECT "@I" FROM firm."KSIEGA" WHERE NOT ()" + currentUserMark()
        + R"() AND "@I" IN (SELECT "@IKsiega" FROM firm."KSIEGPOZ" WHERE "@I" IN (SELECT value FROM json_each(?1))))";
    const QList<int> changed = listOf<int>(newOnes, {jsonOf(positions)});
    ledger.highlightRows(changed, true);
    if (changed.isEmpty())
        return InfoMsg("Nie zmieniono żadnych podświetleń w księdze/ewidencji. Wszystkie wpisy, do których należą "
                       "podświetlone pozycje, były już wcześniej podświetlone.");
    const int count = int(changed.size());
    InfoMsg(QString("OK. Podświetlono %1 %2 w księdze/ewidencji.").arg(count).arg(PluralWpis(count)));
}
