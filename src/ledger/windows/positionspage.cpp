#include "ledger/windows/positionspage.h"

#include "contractors/kdm.h"
#include "contractors/windows/kontrakt.h"
#include "core/settings.h"
#include "ledger/windows/codehints.h"
#include "ledger/windows/paymentspage.h"
#include "ledger/windows/rozbijsprzedaz.h"
#include "ledger/windows/samosob.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/guarded.h"
#include "ui/controls/navigator.h"
#include "ui/windows/offerrows.h"
#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

void offerChoices(DataGrid &grid, const CurrentEntry &entry, QList<OfferedCell> cells)
{
    cells << OfferedCell{"Vat%", &CurrentEntry::rates} << OfferedCell{"Cel", &CurrentEntry::purposes}
          << OfferedCell{"UE", &CurrentEntry::euMarks};
    for (const auto &[field, choices] : cells)
        grid.cellEditors[field] = [&entry, field = field, choices = choices](DataSource &rows,
                                                                             QWidget *parent) -> QWidget * {
            auto *box = new ChoiceBox(
                rows, field, [&entry, choices] { return (entry.*choices)(); }, parent);
            if (!meaningOf(field, 0).isEmpty()) // the first code of all that have meanings
                box->Meaning = [field](int code) { return meaningOf(field, code); };
            return box;
        };
    explainTitles(grid);
}

PositionsPage::PositionsPage(TdtmKsiega &ledger, DataSource &entry)
    : DetailsBox({}, ledger.tblKsgPoz, {}), m_ledger(ledger),
      m_salesTotals(valuesLine(
          entry, {{"SPRZEDAŻ: Netto", "Sprzedaz Netto"}, {"Vat", "Sprzedaz Vat"}, {"Brutto", "Sprzedaz Brutto"}})),
      m_purchaseTotals(
          valuesLine(entry, {{"ZAKUP: Netto", "Zakup Netto"}, {"Vat", "Zakup Vat"}, {"Brutto", "Zakup Brutto"}})),
      m_revenue(valuesLine(entry, {{"PRZYCHÓD", "Przychod"}})), m_cost(valuesLine(entry, {{"ROZCHÓD", "Rozchod"}})),
      m_reckon(commandButton({}, [this] { reckonPositions(); }))
{
    setFlat(true);
    auto *line = new QHBoxLayout;
    line->addWidget(navigator);
    line->addWidget(m_reckon);
    line->addStretch();
    for (QWidget *totals : {m_salesTotals, m_purchaseTotals, m_revenue, m_cost})
        line->addWidget(totals);
    static_cast<QBoxLayout &>(*layout()).addLayout(line);
    offerChoices(*grid, ledger.current, {{"Kolumna", &CurrentEntry::columns}});
    grid->lookupCells["Kontrakt"].dictionary = offerRows<TfrmKontrakt>;
}

/// Takings are divided among the VAT rates, and the VAT of cars into what is deducted and what isn't.
static bool hasReckonedPositions(const EntryLook &look)
{
    using enum EntryKind;
    const bool hasDialog = look.kind == Sale || look.kind == Purchase || look.kind == EuAcquisition
        || look.kind == ServiceImport || look.kind == GoodsImport;
    return look.withVat && hasDialog && (look.books == Books::Ledger || look.books == Books::LumpSum);
}

void PositionsPage::arrange(const EntryLook &look)
{
    const bool otherColumns =
        !m_arranged || look.kind != m_look.kind || look.foreign != m_look.foreign || look.branches != m_look.branches;
    m_arranged = true;
    grid->setReadOnly(look.isLocked());
    navigator->SetDataSource(look.isLocked() ? nullptr : &source);
    m_salesTotals->setVisible(look.hasVat() && !isPurchase(look.kind));
    m_purchaseTotals->setVisible(look.hasVat() && isPurchase(look.kind));
    m_revenue->setVisible(!isPurchase(look.kind) && look.kind != EntryKind::InternalInvoice);
    m_cost->setVisible(!isSale(look.kind));
    const bool sale = isSale(look.kind);
    m_reckon->setVisible(hasReckonedPositions(look));
    m_reckon->setEnabled(!look.isLocked());
    m_reckon->setText(sale ? "Struktura" : "Samochód");
    m_reckon->setToolTip(sale ? "Rozbicie sprzedaży bezrachunkowej na stawki vat wg struktury zakupów - F4"
                              : "Zakup lub leasing samochodu osobowego - F4");
    m_look = look;
    if (!otherColumns)
        return;
    QList<GridColumn> columns = positionColumns(look);
    readWidths(columns);
    grid->setColumns(columns);
    m_stored = grid->columns();
}

// --- Typing

void PositionsPage::beginPosition()
{
    grid->setFocus();
    m_ledger.tblKsgPoz.append();
    grid->setCurrentField(grid->columns().first().field);
    grid->dropDown();
}

static bool hasContracts()
{
    QzTable &contracts = dataModule<TKDM>().tblKontrakt;
    contracts.EnsureOpen();
    return !contracts.isEmpty();
}

bool PositionsPage::enterPressed()
{
    QzTable &position = m_ledger.tblKsgPoz;
    if (!position.isEditing()) {
        position.edit();
        grid->openEditor();
        return true;
    }
    grid->closeEditor(true);
    const QString left = grid->currentField()->name();
    const bool isAmount = left == "Netto" || left == "Brutto";
    const QString next = isAmount && !position[left].isNull()
        ? fieldAfterAmount(m_look, position["Kolumna"].asInteger())
        : left == "Cel" ? fieldAfterPurpose(m_look)
                        : grid->editableField(1);
    if (next.isEmpty() || next == "R" || (next == "Kontrakt" && !hasContracts())) {
        endRow();
    } else {
        grid->setCurrentField(next);
        grid->openEditor();
    }
    return true;
}

bool PositionsPage::reckonPositions()
{
    if (!m_reckon->isVisible() || !m_reckon->isEnabled())
        return false;
    QzTable &position = m_ledger.tblKsgPoz;
    grid->closeEditor(true);
    const bool sale = isSale(m_look.kind);
    const bool isNew = position.state() == DatasetState::Insert;
    if (isNew && position["Netto"].isNull())
        position.cancel(); // it was only begun
    else if (!isNew || (sale && !isWholeAmount())) // the dialogs take a new one over
        position.finishEdit();
    if (sale && m_ledger.tblKsiega["Data otrzym./sprzed."].isNull())
        throw Error("Nieokreślona data sprzedaży");
    if (sale && m_ledger.tblKsiega["NabywcaPodatnikiem"].asBoolean())
        throw Error("VAT tej sprzedaży rozlicza nabywca (\"Nabywca podat.\"), więc nie dzieli się jej na stawki.");
    const bool added = sale ? TfrmRozbijSprzedaz(m_ledger).Execute(window()) : TfrmSamOsob(m_ledger).Execute(window());
    grid->setFocus();
    if (added && isBooked())
        done();
    return true;
}

bool PositionsPage::isBooked() const
{
    const QzTable &entry = m_ledger.tblKsiega;
    return entry["Pozostalo"].asCurrency().isZero() || entry["Kwota brutto"].isNull();
}

/// The position being typed is all that was left to book: takings that are about to be divided.
bool PositionsPage::isWholeAmount() const
{
    const QzTable &entry = m_ledger.tblKsiega;
    const Currency left = entry["Pozostalo"].asCurrency();
    const Currency typed = m_ledger.tblKsgPoz[m_look.foreign ? "BruttoWaluta" : "Brutto"].asCurrency();
    return entry["Kwota brutto"].isNull() || (left < 0 ? typed <= left : typed >= left);
}

void PositionsPage::endRow()
{
    grid->setCurrentField(grid->columns().first().field);
    m_ledger.tblKsgPoz.next(); // which stores it
    if (isBooked())
        return done();
    beginPosition();
}

// --- Widths

static constexpr int noWidth = -5555;

QString PositionsPage::widthKey(const QString &field) const
{
    return QString::number(int(m_look.kind)) + (m_look.foreign ? "Tak" : "Nie") + field;
}

void PositionsPage::saveWidths()
{
    const QList<GridColumn> columns = grid->columns();
    if (std::exchange(m_stored, columns) == columns)
        return; // nobody changed them
    userIni(1).update([&](IniFile &ini) {
        for (const GridColumn &column : columns)
            ini.write(WidthsSection, widthKey(column.field), column.width);
    });
}

void PositionsPage::readWidths(QList<GridColumn> &columns) const
{
    for (GridColumn &column : columns)
        if (const int width = IniReadInteger(WidthsSection, widthKey(column.field), 1, noWidth); width != noWidth)
            column.width = width;
}

void PositionsPage::resetWidths()
{
    userIni(1).update([this](IniFile &ini) { ini.eraseSection(WidthsSection); });
    m_arranged = false;
}
