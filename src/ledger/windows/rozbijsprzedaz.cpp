#include "ledger/windows/rozbijsprzedaz.h"

#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "data/vatrates.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/positionmarks.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/grid/datagrid.h"
#include "ui/windows/windowprint.h"
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

TfrmRozbijSprzedaz::TfrmRozbijSprzedaz(TdtmKsiega &ledger)
    : m_ledger(ledger), m_day(ledger.current.dayOfVatRate()), m_rows(database(),
                                                                     {{"Stawka", FieldType::Text, 5},
                                                                      {"Zakup", FieldType::Currency},
                                                                      {"Udzial", FieldType::Text, 12},
                                                                      {"Brutto", FieldType::Currency},
                                                                      {"Vat", FieldType::Currency},
                                                                      {"Netto", FieldType::Currency}}),
      m_from(new QzDateEdit), m_to(new QzDateEdit), m_takings(new CalcEdit), m_marks(new PositionMarks)
{
    const QDate date = ledger.tblKsiega["Data wpisu"].asDate();
    m_from->setDate(QDate(date.year(), date.month(), 1));
    m_to->setDate(QDate(date.year(), date.month(), date.daysInMonth()));
    const QzTable &entry = ledger.tblKsiega, &position = ledger.tblKsgPoz;
    const bool isTyped = position.state() == DatasetState::Insert;
    m_takings->setValue(entry["Kwota brutto"].isNull() && isTyped ? position["Brutto"].asCurrency()
                                                                  : entry["Pozostalo"].asCurrency());

    auto *grid = new DataGrid;
    grid->setSource(&m_source);
    grid->setColumns({{"Stawka", 50},
                      {"Zakup", 195, "Zakup brutto (tow.handlowe)"},
                      {"Udzial", 95, "Udział%"},
                      {"Brutto", 90},
                      {"Vat", 80},
                      {"Netto", 90}});
    grid->editable = false;
    grid->setFocusPolicy(Qt::NoFocus);
    grid->setFixedHeight(grid->fontMetrics().lineSpacing() * 12);
    grid->setMinimumWidth(630);
    m_source.setDataset(&m_rows);
    m_rows.open();
    showSplit({}, {});

    auto *period = new QHBoxLayout;
    period->addWidget(m_from);
    period->addWidget(new QLabel("do"));
    period->addWidget(m_to);
    period->addStretch();
    auto *layout = bareLayout<QFormLayout>(this);
    layout->addRow(new QLabel("ROZBICIE SPRZEDAŻY BEZRACHUNKOWEJ WG STRUKTURY ZAKUPÓW"));
    layout->addRow(labelFor("&Okres od", m_from), period);
    layout->addRow("&Sprzedaż brutto", m_takings);
    layout->addRow(m_marks);
    layout->addRow(grid);
}

TfrmRozbijSprzedaz::~TfrmRozbijSprzedaz()
{
    m_source.setDataset(nullptr);
}

void TfrmRozbijSprzedaz::showSplit(const ByRate &bought, const ByRate &sold)
{
    m_sold = sold;
    m_rows.emptyTable();
    const Currency allBought = sumOf(bought);
    PositionAmounts sum;
    const auto add = [this](const QString &label, Currency of, const QString &share, const PositionAmounts &amounts) {
        m_rows.append();
        m_rows["Stawka"] = label;
        m_rows["Udzial"] = share;
        for (const auto &[column, amount] :
             {std::pair{"Zakup", of}, {"Brutto", amounts.gross}, {"Vat", amounts.vat}, {"Netto", amounts.net}})
            setFieldOrNull(m_rows[column], amount);
        m_rows.post();
    };
    const auto percent = [&](Currency part) {
        return part.isZero()
            ? QString()
            : QString::number(100 * part.toDouble() / allBought.toDouble(), 'f', 8).replace(u'.', u',');
    };
    for (std::size_t i = 0; i < sold.size(); ++i) {
        const VatRate rate = rateInForce(takingsRates[i], m_day);
        const PositionAmounts amounts = completeAmounts(Typed::Gross, sold[i], rate);
        const QString text = vatRateTexts[std::size_t(rate)];
        add(rate == VatRate::Zw ? text : text + '%', bought[i], percent(bought[i]), amounts);
        sum = {sum.net + amounts.net, sum.vat + amounts.vat, sum.gross + amounts.gross};
    }
    add("Σ", allBought, percent(allBought), sum);
    m_rows.first();
}

bool TfrmRozbijSprzedaz::split()
{
    const ByRate bought = goodsBought(m_from->date(), m_to->date(), m_marks->branch());
    showSplit(bought, splitTakings(m_takings->value(), bought));
    const bool done = !sumOf(m_sold).isZero();
    if (done)
        InfoMsg("OK. Sprzedaż rozbita.");
    else
        WarningMsg("Nie udało się rozbić sprzedaży wg struktury zakupów.");
    return done;
}

void TfrmRozbijSprzedaz::addPositions()
{
    const bool ledger = booksOfFirm().kind == Books::Ledger;
    std::vector<Position> positions;
    for (std::size_t i = 0; i < m_sold.size(); ++i)
        if (const VatRate rate = rateInForce(takingsRates[i], m_day); !m_sold[i].isZero())
            positions.push_back({.column = ledger ? goodsSoldColumn : 0,
                                 .rate = rate,
                                 .purpose = rate == VatRate::Zw ? Purpose::Bo : Purpose::So,
                                 .branch = m_marks->branch(),
                                 .from = Position::From::Gross,
                                 .gross = m_sold[i]});
    if (m_ledger.tblKsgPoz.state() == DatasetState::Insert)
        m_ledger.tblKsgPoz.cancel();
    m_ledger.positions.addPositions(positions, m_marks->contract());
}

bool TfrmRozbijSprzedaz::Execute(QWidget *parent)
{
    PanelDialog dialog("ROZBICIE SPRZEDAŻY", *this, parent, "635");
    dialog.onOk = [this] { addPositions(); };
    QPushButton *split = dialog.addButton("&Rozbij");
    split->setToolTip("Rozbij wprowadzoną kwotę sprzedaży brutto na stawki vat wg struktury zakupów z zadanego okresu");
    QPushButton *print = dialog.addButton("&Drukuj");
    const auto typed = [&] { // what was divided before no longer holds
        const bool any = !Currency::fromText(m_takings->text()).value_or(0).isZero();
        split->setEnabled(any);
        print->setEnabled(any);
        dialog.okButton->setEnabled(false);
        if (!sumOf(m_sold).isZero())
            showSplit({}, {});
    };
    typed();
    if (split->isEnabled())
        dialog.FirstControl = split;
    connect(m_takings, &QLineEdit::textChanged, &dialog, typed);
    m_from->onChange = m_to->onChange = m_marks->onBranch = typed;
    connect(split, &QPushButton::clicked, &dialog, [&] {
        guarded([&] {
            dialog.okButton->setEnabled(this->split());
            if (dialog.okButton->isEnabled())
                (m_marks->contracts ? m_marks->contracts : dialog.okButton)->setFocus();
        });
    });
    connect(print, &QPushButton::clicked, &dialog,
            [&] { guarded([&] { printWindow(dialog, "okno ROZBICIE SPRZEDAŻY BEZRACHUNKOWEJ"); }); });
    return dialog.Execute() == PanelDialog::Ok;
}
