#include "ledger/windows/samosob.h"

#include "data/vatrates.h"
#include "entries/storedrows.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/positionmarks.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QFormLayout>

TfrmSamOsob::TfrmSamOsob(TdtmKsiega &ledger)
    : m_ledger(ledger), m_deduction(carDeduction(ledger.tblKsiega["Data wystawienia"].asDate())),
      m_rate(rateInForce(VatRate::R23, ledger.current.dayOfVatRate())),
      m_row(database(),
            {{"Netto", FieldType::Currency},
             {"Vat", FieldType::Currency},
             {"Brutto", FieldType::Currency},
             {.name = "Procent", .type = FieldType::Currency, .isRate = true},
             {"Max", FieldType::Currency},
             {"DoOdliczenia", FieldType::Currency},
             {"WKoszty", FieldType::Currency}}),
      m_kind(new RadioBox("Rodzaj", {"zakup", m_deduction.limit ? "leasing" : "koszty"}, Qt::Horizontal)),
      m_purpose(new RadioBox("Cel", {"so", "sm"}, Qt::Horizontal)), m_marks(new PositionMarks)
{
    m_row.open();
    m_row.append();
    m_row["Procent"] = m_deduction.percent;
    if (m_deduction.limit)
        m_row["Max"] = *m_deduction.limit;
    m_row.post();
    for (const auto &[field, which] : {std::pair{"Netto", Typed::Net},
                                       {"Vat", Typed::Vat},
                                       {"Brutto", Typed::Gross},
                                       {"Procent", Typed::Rate},
                                       {"Max", Typed::Rate}})
        m_row[field].onChange += [this, which = which](const Field &) { amountTyped(which); };
    m_source.setDataset(&m_row);

    m_kind->choose(1);
    m_kind->setEnabled(ledger.current.kind() != EntryKind::ServiceImport);
    m_purpose->choose(0);
    const auto amounts = [this](const QString &title,
                                std::initializer_list<std::pair<const char *, const char *>> rows) {
        auto *box = new QGroupBox(title);
        auto *layout = new QFormLayout(box);
        for (const auto &[label, field] : rows)
            layout->addRow(label, new CalcEdit(m_source, field));
        return box;
    };
    QGroupBox *document = amounts("Dokument", {{"&Netto", "Netto"}, {"&Vat", "Vat"}, {"&Brutto", "Brutto"}});
    m_net = document->findChild<CalcEdit *>();
    QGroupBox *deduction = m_deduction.limit ? amounts("Vat do odliczenia", {{"&%", "Procent"}, {"&Max", "Max"}})
                                             : amounts("Vat do odliczenia", {{"&%", "Procent"}});
    auto &results = static_cast<QFormLayout &>(*deduction->layout());
    QWidget *deducted = shownField(m_source, "DoOdliczenia");
    QFont bold = font();
    bold.setBold(true);
    deducted->setFont(bold);
    results.addRow("Do odliczenia", deducted);
    results.addRow("W koszty", shownField(m_source, "WKoszty"));

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    for (QWidget *part : {beside(m_kind, m_purpose), beside(document, deduction), static_cast<QWidget *>(m_marks)})
        rows->addWidget(part);
    if (ledger.tblKsgPoz.state() == DatasetState::Insert)
        beginWithPosition();
}

TfrmSamOsob::~TfrmSamOsob()
{
    m_source.setDataset(nullptr);
}

void TfrmSamOsob::beginWithPosition()
{
    const QzTable &position = m_ledger.tblKsgPoz;
    const Position typed = positionOf(position);
    if (typed.column == fixedAssetColumn && m_kind->isEnabled())
        m_kind->choose(0);
    if (typed.purpose == Purpose::Sm)
        m_purpose->choose(1);
    m_marks->choose(typed.branch, position["@IKontrakt"].asInteger());
    m_row.edit();
    m_row["Netto"] = typed.net;
    m_row["Vat"] = typed.vat;
    m_row.post();
}

void TfrmSamOsob::amountTyped(Typed which)
{
    if (m_row.isCompleting())
        return;
    const auto completing = m_row.completing();
    const auto amount = [this](const char *field) { return m_row[field].asCurrency(); };
    PositionAmounts document{amount("Netto"), amount("Vat"), amount("Netto") + amount("Vat")};
    if (which == Typed::Net || which == Typed::Gross)
        document = completeAmounts(which, which == Typed::Net ? amount("Netto") : amount("Brutto"), m_rate);
    CarDeduction deduction{amount("Procent"), {}};
    if (m_deduction.limit)
        deduction.limit = amount("Max");
    const Currency deducted = deduction.of(document.vat);
    for (const auto &[field, value] : {std::pair{"Netto", document.net},
                                       {"Vat", document.vat},
                                       {"Brutto", document.gross},
                                       {"DoOdliczenia", deducted},
                                       {"WKoszty", document.vat - deducted}})
        m_row[field] = value;
}

bool TfrmSamOsob::Execute(QWidget *parent)
{
    PanelDialog dialog(m_deduction.limit ? "ZAKUP/LEASING SAMOCHODU OSOBOWEGO" : "ZAKUP/KOSZTY SAMOCHODU OSOBOWEGO",
                       *this, parent, "640");
    dialog.FirstControl = m_net;
    dialog.onOk = [this] {
        m_row.finishEdit();
        m_ledger.positions.addCar({.kind = m_ledger.current.kind(),
                                   .purchase = m_kind->chosen() == 0,
                                   .costColumn = otherCostsColumnOf(booksOfFirm().kind),
                                   .rate = m_rate,
                                   .purpose = m_purpose->chosen() == 0 ? Purpose::So : Purpose::Sm,
                                   .net = m_row["Netto"].asCurrency(),
                                   .vat = m_row["Vat"].asCurrency(),
                                   .deducted = m_row["DoOdliczenia"].asCurrency()},
                                  m_marks->branch(), m_marks->contract());
    };
    return dialog.Execute() == PanelDialog::Ok;
}
