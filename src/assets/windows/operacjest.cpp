/*
 * Builds the window for what happened to the asset on which tblST stands and reshapes its entry to
 * suit the kind of each operation. The constructor makes the controls for all kinds once, and
 * followRow later only shows, hides or relabels them, so a control must exist before it is looked
 * up by its column. The "Rodzaj" column steers both that layout and, through formOf, the document
 * offered for printing. Purchase and sale documents lie in a details grid of their own, on the
 * table tblOperDok.
 */
#include "assets/forms/assetforms.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/recordwindow.h"
#include "templates/documents.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/offerrows.h"
#include <QGroupBox>
#include <QKeyEvent>
#include <QMenu>

using enum OperationKind;

/// What is printed for each kind of operation; 0 where the document has no layout.
static int formOf(OperationKind kind)
{
    switch (kind) {
    case Acceptance:
        return AssetForm::OT;
    case Improvement:
    case Revaluation:
    case Correction:
        return AssetForm::WT;
    case Liquidation:
    case Sale:
        return AssetForm::LT;
    case Transfer:
        return AssetForm::PT;
    default:
        // Move, for example, ends here; PrintMenuPopup then still lists the document but leaves
        // the entry disabled.
        return 0;
    }
}

static const char notThisYear[] = "Nowa wartość zmienia odpisy dopiero od stycznia";

// m_documents takes its table from m_module, which is ready by then because base classes are
// initialised before members.
TfrmOperacjeST::TfrmOperacjeST(QWidget *parent)
    : AssetRecordWindow(dataModule<TSrDM>().tblOperacST, "OperacjeST", "803", "STO", parent),
      m_documents(
          new DetailsBox("Do&kumenty zakupu / sprzedaży", m_module.tblOperDok,
                         {{"Nr dowodu", 120}, {"Data", 90}, {"Kontrahent", 180}, {"Kwota", 100}},
                         "Dokumenty, których kwoty składają się na wartość operacji. Wpisuje się je w oknie Dokumenty "
                         "(Ctrl+Shift+D)."))
{
    DefaultSearchField = "Numer dokumentu";
    ListWidth = 860;
    LGrid->setColumns({{"Data", 90},
                       {"Rodzaj", 190},
                       {"Numer dokumentu", 100, "Nr dokumentu"},
                       {"Wartość operacji", 110},
                       {"Amortyzacja", 100},
                       {"Stawka %", 80},
                       {"Wspolczynnik", 90}});
    m_documents->grid->emptyText = "Ins wybiera z dokumentów środka (Ctrl+Shift+D), które czekają na operację.";
    m_documents->grid->lookupCells["Nr dowodu"].listFields = {"Nr dowodu", "Rodzaj", "Data", "Kontrahent", "Kwota"};
    FieldControls &fields = entryFields();
    addControl(
        {},
        fields.block(
            {{"&Rodzaj", "Rodzaj"}, {"Rodzaj &ulepszenia", "Typ"}, {"&Data", "Data"}, {"&Nr kolejny", "Numer kolejny"}},
            2));
    m_values[BalanceTrack] = fields.block({{"&Wartość", "Wartosc"},
                                           {"A&mortyzacja", "Amortyzacja", "Dotychczasowa amortyzacja lub jej zmiana"},
                                           {"Kwota nieamort&yz.", "Kwota nieamortyzowana"},
                                           {"Stawka &%", "Stawka %"},
                                           {"Współc&zynnik", "Wspolczynnik"},
                                           {"Odpisy tego roku bez zmian", "Nie zmn amort rocznej", notThisYear}},
                                          1, "Bilansowa");
    m_values[TaxTrack] = fields.block({{"Wartość", "Wartosc P"},
                                       {"Amortyzacja", "Amortyzacja P", "Dotychczasowa amortyzacja lub jej zmiana"},
                                       {"Kwota nieamortyz.", "Kwota nieamortyzowana P"},
                                       {"Stawka %", "Stawka % P"},
                                       {"Współczynnik", "Wspolczynnik P"},
                                       {"Odpisy tego roku bez zmian", "Nie zmn amort rocznej P", notThisYear}},
                                      1, "Podatkowa");
    m_sale[BalanceTrack] = fields.block({{"&Wartość księgowa", "WartoscSprz"}});
    m_sale[TaxTrack] = fields.block({{"Podatkowa", "WartoscSprz P"}});
    // Values stand above sale amounts within each track, so a hidden block leaves the two tracks
    // in their own columns. All four blocks have to be made by now.
    addControl({}, beside(column({m_values[0], m_sale[0]}), column({m_values[1], m_sale[1]})));
    addControl({},
               fields.block({{"&Lokalizacja", "Lokalizacja"}, {"Oso&ba odpowiedzialna", "Osoba odpowiedzialna"}}, 2));
    addFields({{"Przeka&zano do", "Przekazano do"}, {"Przyczyn&y", "Przyczyny likwidacji", "", 2}});
    addControl({}, m_documents);
    addControl({},
               fields.block({{"Uwa&gi", "Uwagi", "Drukowane na dokumencie", 2}, {"No&tatki", "Notatki", "", 2}}, 2));
    // control() is dereferenced at once, so a column named here must match one from the blocks
    // above.
    offerRows<TfrmLokalizacja>(*fields.control("Lokalizacja"));
    offerRows<TfrmOsoby>(*fields.control("Osoba odpowiedzialna"));
}

void TfrmOperacjeST::followRow()
{
    TLPRForm::followRow();
    const OperationKind kind = OperationKind((*Table)["Rodzaj"].asInteger());
    // The asset decides on separate tracks, not the operation, so this is read from the row of
    // tblST.
    const bool separate = m_module.tblST["Oddzielna amortyzacja"].asBoolean();
    for (const Track track : tracks) {
        const bool shown = track == BalanceTrack || separate;
        m_values[track]->setVisible(shown && changesValue(kind));
        m_sale[track]->setVisible(shown && isDisposal(kind));
    }
    // A lone track needs no heading. The cast is unchecked and relies on a block with a title
    // being a QGroupBox.
    static_cast<QGroupBox *>(m_values[BalanceTrack])->setTitle(separate ? "Bilansowa" : QString());
    setLabel(*entryFields().control("WartoscSprz"), kind == Sale ? "&Wartość sprzedaży" : "&Wartość księgowa");
    // Both showing and hiding are set again for each row, since the controls keep the state of the
    // previous one. For Acceptance the location and the person appear, while "Typ" and "Przekazano
    // do" are hidden.
    const auto show = [this](const char *field, bool shown) { showWithLabel(*entryFields().control(field), shown); };
    show("Typ", kind == Improvement);
    show("Lokalizacja", kind == Acceptance || kind == Move);
    show("Osoba odpowiedzialna", kind == Acceptance || kind == NewPerson);
    show("Przekazano do", kind == Transfer);
    show("Przyczyny likwidacji", isDisposal(kind));
    m_documents->setVisible(kind == Acceptance || kind == Improvement || kind == Correction || kind == Sale);
    growToPage();
}

/// A new row in which no document was chosen is nothing to store.
bool TfrmOperacjeST::GridKeyAction(DataGrid &grid, QKeyEvent &key, QWidget *previous, QWidget *next, QWidget *escape)
{
    QzTable &documents = m_module.tblOperDok;
    // Cancelling comes before the base class sees the key, so it no longer meets an open insert. A
    // row that was touched counts as modified and passes through unchanged.
    if (key.key() == Qt::Key_PageDown && documents.state() == DatasetState::Insert && !documents.modified())
        documents.cancel();
    return AssetRecordWindow::GridKeyAction(grid, key, previous, next, escape);
}

void TfrmOperacjeST::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    if (Table->isEmpty())
        return;
    const int form = formOf(OperationKind((*Table)["Rodzaj"].asInteger()));
    QAction *print = addEntry(*PrintMenu, "Dokument " + (*Table)["Numer dokumentu"].asString(),
                              [this, form] { ShowPrintout(PrintDocument(form, {}, Table)); });
    // Printing reads Table itself, so the entry is off while a row is being edited.
    print->setEnabled(form != 0 && !Table->isEditing());
    // addEntry has already put the action in the menu; inserting an action that a menu holds moves
    // it, here to the top, and makes no second one.
    PrintMenu->insertAction(PrintMenu->actions().first(), print);
}
