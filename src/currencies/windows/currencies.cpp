/*
 * Builds the window in which currencies and their average rates are edited, and starts the reading
 * of the bank's tables: the current one, those of a period, or one from a file. The currencies
 * come from the data module's tblWaluty and the rates beside them from tblWalutyPoz. Each change
 * of row goes through followRow, which decides what may be edited and how the rates are titled.
 * The reading is the data module's work; the window asks, passes on the input and reports.
 */
#include "currencies/windows/currencies.h"

#include "base/clock.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/session.h"
#include "currencies/currencies.h"
#include "currencies/currencylist.h"
#include "data/dm.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/namescombo.h"
#include "ui/controls/navigator.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/windowmenus.h"
#include <QAction>
#include <QFileDialog>
#include <QFormLayout>

static TdtmWaluty &module()
{
    return dataModule<TdtmWaluty>();
}

// Works on a copy of the coded values. The entry without a currency is removed by its place, 160,
// so that has to happen before sorting moves the places. Codes listed twice are offered once.
static QStringList sortedCodes()
{
    QStringList codes = module().tblWaluty["NAZWA_NUM"].codedValues;
    codes.remove(noCurrency);
    codes.sort();
    codes.removeDuplicates();
    return codes;
}

TfrmWaluty::TfrmWaluty(QWidget *parent)
    : TLPRForm(parent), m_rates(new DetailsBox("Średnie kursy NBP", module().tblWalutyPoz,
                                               {{"DATA", 100}, {"KURS", 90}, {"Tabela", 145}})),
      m_current(addButton({.icon = "download",
                           .hint = "Odczyt aktualnej tabeli kursów średnich NBP",
                           .click = [this] { readCurrentTable(); },
                           .onEntry = false})),
      m_archive(addButton({.icon = "view-calendar",
                           .hint = "Odczyt archiwalnych tabel kursowych",
                           .click = [this] { readArchiveTables(); },
                           .onEntry = false}))
{
    beDictionary(module().tblWaluty, "Waluty", "1411", "NAZWA_NUM");
    IniKind = 2;
    LGrid->setColumns({{"NAZWA_NUM", 80}, {"Kraj", 230}, {"Mnoznik", 80}});

    addControl("&Waluta", m_code = new NamesCombo(Source, "NAZWA_NUM", sortedCodes()));
    addControl("Kraj", shownField(Source, "Kraj"));
    addControl({}, m_rates);
    FirstEntryControl = m_code;
    m_rates->grid->setMinimumSize(400, m_rates->grid->minimumHeight() * 2);
}

void TfrmWaluty::FormShow()
{
    // Until this table is open, followRow neither jumps to the last rate nor locks the code
    // because of existing rates.
    module().tblWalutyPoz.EnsureOpen();
    TLPRForm::FormShow();
    m_rates->grid->typedFromTop = false; // the last rate is the newest
    // The switch belongs to the current firm, so it is asked at each showing and not once in the
    // constructor.
    for (QAction *button : {m_current, m_archive})
        button->setVisible(DM().CurrenciesOn());
}

void TfrmWaluty::followRow()
{
    TLPRForm::followRow();
    QzTable &rates = module().tblWalutyPoz;
    const int currency = (*Table)["@I"].asInteger();
    // The key is exchanged before the other conditions are tested, so `m_shown` is up to date even
    // when no jump follows. A repeated call for the same currency leaves the user's place among
    // the rates alone, and so does a rate being edited.
    if (std::exchange(m_shown, currency) != currency && rates.active() && !rates.isEditing())
        rates.last();
    // The zł is what the rates are expressed in, so it gets none of its own and its code stays
    // fixed.
    const bool zloty = currency == DM().zlotyId();
    setControlReadOnly(*m_code, zloty || (rates.active() && !rates.isEmpty())); // they are rates of this one
    m_rates->grid->editable = !zloty;
    m_rates->navigator->setEnabled(!zloty);
    // A currency quoted per hundred is titled "Średnie kursy NBP / 100"; for a unit of 1 the title
    // has no number.
    const int unit = CurrencyUnit((*Table)["NAZWA_NUM"].asInteger());
    m_rates->setTitle("Średnie kursy NBP" + (unit > 1 ? " / " + QString::number(unit) : QString()));
}

void TfrmWaluty::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    addFirstEntry(*GridPopupMenu, "Wczytanie tabeli kursowej NBP z pliku", [this] { readTableFile(); });
    addFirstEntry(*GridPopupMenu, "Odczyt archiwalnych tabel kursowych NBP", [this] { readArchiveTables(); });
    addFirstEntry(*GridPopupMenu, "Odczyt aktualnej tabeli kursowej NBP", [this] { readCurrentTable(); });
}

// An exception from the module skips the message, so success is reported only after the reading
// has returned. The same holds for reading from a file.
void TfrmWaluty::readCurrentTable()
{
    if (!userAgrees("Odczytać aktualną tabelę kursów NBP ?"))
        return;
    module().ReadCurrentTable();
    InfoMsg("Tabela została odczytana");
}

void TfrmWaluty::readArchiveTables()
{
    // Declared before the dialog, so it is destroyed after it. The layout makes both date fields
    // its children, and they are deleted with it.
    QGroupBox period("Odczyt tabel za okres");
    auto *from = new QzDateEdit, *to = new QzDateEdit;
    // Each end falls back to today on its own when the working period lacks that bound.
    from->setDate(WorkingPeriodBegin().isValid() ? WorkingPeriodBegin() : Clock::today());
    to->setDate(WorkingPeriodEnd().isValid() ? WorkingPeriodEnd() : Clock::today());
    auto *rows = new QFormLayout(&period);
    rows->addRow("O&d:", from);
    rows->addRow("D&o:", to);
    PanelDialog dialog("Odczyt archiwalnych tabel kursowych", period, this);
    dialog.onOk = [&] {
        if (from->date().isNull() || to->date().isNull())
            throw Error("Data nie może być pusta");
    };
    if (dialog.Execute() != PanelDialog::Ok || !userAgrees("Odczytać archiwalne tabele kursów NBP z podanego okresu?"))
        return;
    // With no table read, nothing is reported here.
    if (const int read = module().ReadArchiveTables(from->date(), to->date()))
        InfoMsg("Liczba odczytanych tabel: " + QString::number(read));
}

void TfrmWaluty::readTableFile()
{
    const QString file = QFileDialog::getOpenFileName(this, "Tabela kursów średnich NBP", {}, "Tabele kursów (*.xml)");
    // The name is empty when the user cancels the choice.
    if (file.isEmpty())
        return;
    module().ReadRateTableFile(readFile(file));
    InfoMsg("Tabela została odczytana");
}
