#include "cash/windows/printing.h"
#include "contractors/kdm.h"
#include "core/closedperiod.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "entries/books.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/entryheader.h"
#include "ledger/windows/internalcommands.h"
#include "ledger/windows/ksieganv.h"
#include "ledger/windows/printmenu.h"
#include "payments/dtmplatnosc.h"
#include "settlements/windows/windykacja.h"
#include "transfers/windows/polprzel.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QBoxLayout>
#include <QEvent>
#include <QMenu>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <map>

// The ledger window's menus beside the typing of entries.

void TfrmKsiegaNV::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    for (QAction *ofRows : PrintMenu->actions())
        ofRows->setEnabled(!Table->isEmpty());
    addLedgerPrintouts(*PrintMenu, booksOfFirm(), *this); // a month without entries has its page
    addCashDocuments(*PrintMenu->addMenu("KP/KW"));
}

/// One entry for each receipt and payout that the entry was paid with.
void TfrmKsiegaNV::addCashDocuments(QMenu &menu)
{
    std::map<QString, int> documents;
    if (mayOpen("actKasaBank") && !Table->isEmpty())
        for (const auto &[number, item] : rowsOf<QString, int>(
                 R"(SELECT "KP","@IKP" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "@IKP">0 AND "@IForma"=?2)",
                 {(*Table)["@I"].value(), dataModule<TdtmPlatnosc>().CashFormId()}))
            documents.emplace(number, item);
    for (const auto &[number, item] : documents)
        addEntry(menu, number, [item = item] { PrintKpKwById(item); });
    menu.setEnabled(!documents.empty());
}

void TfrmKsiegaNV::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    if (Table->isEditing())
        return;
    GridPopupMenu->addSeparator();
    addListActions(*GridPopupMenu);
}

/// A transfer for each instalment of the entry that waits for one.
static void prepareTransfers(const QzTable &entry, QWidget *parent)
{
    const QList<int> payments =
        listOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND coalesce("Paid",0)=0 AND "@IForma"=?2
                       ORDER BY "Termin","@I")",
                    {entry["@I"].asInteger(), dataModule<TdtmPlatnosc>().TransferFormId()});
    prepareTransfers(payments, parent);
}

static QString importCaption()
{
    const ModuleWindow *import = WindowRegistry::instance().find(importCommand);
    return import ? import->caption : QString();
}

void TfrmKsiegaNV::addListActions(QMenu &menu)
{
    addEntry(menu, "Windykacja należności", [this] {
        showDebtCollection((*Table)["@I"].asInteger());
    })->setEnabled(!Table->isEmpty());
    addEntry(menu, "Przygotuj przelew", [this] {
        prepareTransfers(*Table, this);
    })->setEnabled(!Table->isEmpty() && (*Table)["Do zaplaty"].asCurrency().sign() < 0);
    if (!Table->isEmpty() && (*Table)["Data wpisu"].asDate() <= session().dates().generalClose)
        addEntry(menu, "Edycja notatek", [this] {
            editNotes();
        })->setToolTip("Edycja notatek we wpisie należącym do zamkniętego okresu");
    for (const InternalDocumentCommand &command : internalDocumentCommands())
        if (command.isOffered(booksOfFirm().kind, m_withVat))
            addEntry(menu, command.caption, [&command] { WindowRegistry::instance().open(command.name); });
    if (mayOpen(importCommand))
        addEntry(menu, importCaption(), [] { WindowRegistry::instance().open(importCommand); });
    if (const QString notes = "actNotyKoKsiega"; WindowRegistry::instance().find(notes))
        addEntry(menu, "Noty korygujące", [notes] { WindowRegistry::instance().open(notes); });
    if (session().serviceMode)
        addEntry(menu, "!SERWIS!", [this] {
            if (!confirmed("Czy chcesz wykonać tę operację?"))
                return;
            m_ledger.details.createMissingInstalments();
            InfoMsg("Operacja zakończona");
        });
}

// --- Internal documents

void TfrmKsiegaNV::offerDocuments()
{
    m_import->setVisible(mayOpen(importCommand));
    m_import->setToolTip(importCaption());
    const Books::Kind books = booksOfFirm().kind;
    for (const auto &[name, button] : m_documents)
        for (const InternalDocumentCommand &command : internalDocumentCommands())
            if (name == command.name) {
                button->setVisible(command.isOffered(books, m_withVat));
                button->setToolTip(command.caption);
            }
}

/// A double click on the number of an entry that was made from an internal document shows that one.
bool TfrmKsiegaNV::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonDblClick || !m_header || watched != m_header->control("Nr dowodu")
        || Table->isEmpty() || (*Table)["Powiazanie_DW"].asInteger() <= 0)
        return TLPRForm::eventFilter(watched, event);
    guarded([] { WindowRegistry::instance().open("actDWWpisu"); });
    return true;
}

/// Notes are the user's own: they can be changed in a closed period as well.
void TfrmKsiegaNV::editNotes()
{
    Table->takeBackEditedRows(); // its post would take what was left half typed for good
    const SilentMeanwhile silent(*Table); // without the checks of an edit
    EditWithRetry(*Table);
    const auto giveUp = qScopeGuard([this] { guarded([this] { Table->cancel(); }); });
    QWidget panel;
    auto *rows = new QVBoxLayout(&panel);
    auto *notes = new DBMemo(Source, "Notatki", 8);
    notes->setToolTip("Własne notatki, niedrukowane w księdze przychodów");
    rows->addWidget(notes);
    PanelDialog dialog("Edycja notatek", panel, this);
    dialog.onOk = [this] { PostWithFieldCheck(*Table); };
    dialog.Execute();
}

// --- Copies

void TfrmKsiegaNV::CopyRecord()
{
    TLPRForm::CopyRecord();
    m_copied = {session().firm().number, m_ledger.current.id(), m_ledger.positions.copyPositions()};
}

/// The new entry takes along the positions of the one that was copied. Not those of an entry from elsewhere: in another
/// firm they would name other columns, branches and contracts, and who pays no VAT has other amounts.
void TfrmKsiegaNV::PasteRecord()
{
    CheckClosedPeriod(RowOperation::Paste, false, WorkingDate());
    const int source = [this] {
        const QScopedValueRollback filling(Table->FillFromBuffer, true);
        return Table->copiedId();
    }();
    TLPRForm::PasteRecord();
    if (source == 0 || !Table->isEditing())
        return;
    if (const int contractor = (*Table)["@IKontrah"].asInteger(); contractor != 0) // he may have moved
        setFieldOrNull((*Table)["@IKontrAdr"], dataModule<TKDM>().CurrentAddressId(contractor));
    const auto &[firm, entry, positions] = m_copied;
    if (firm == session().firm().number && entry == source)
        m_ledger.positions.pastePositions(positions);
    else
        InfoMsg("Wklejono wpis bez pozycji, bo skopiowano go w innej firmie albo w okresie, w którym firma inaczej "
                "rozliczała VAT. Pozycje trzeba wpisać.");
    if (m_ledger.current.isForeign())
        (*Table)["NBP"] = true; // a typed rate was that of the other day
}
