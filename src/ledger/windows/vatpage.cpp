#include "ledger/windows/vatpage.h"

#include "core/messages.h"
#include "ledger/windows/positionspage.h"
#include "payments/dtmplatnosc.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/guarded.h"
#include "ui/controls/navigator.h"
#include <QBoxLayout>
#include <QCheckBox>

VatPage::VatPage(TdtmKsiega &ledger, DataSource &entry)
    : DetailsBox({}, ledger.tblKsgVat, {}), m_ledger(ledger),
      m_mode(new ChoiceBox(entry, "Sposob rozlicz. vat", [&ledger] { return ledger.typed.vatModes(); })),
      m_settled(new QzDBDate(entry, "Termin rozlicz. vat")), m_correction(new QCheckBox("&Korekta VAT"))
{
    setFlat(true);
    m_mode->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_mode->setMinimumContentsLength(24); // a former VAT payer has none to choose from
    m_settled->setToolTip("Data całkowitego rozliczenia VAT");
    auto *line = new QHBoxLayout;
    for (const auto &[text, control] :
         {std::pair<const char *, QWidget *>{"Ki&edy", m_mode}, {"Data całkowitego rozliczenia", m_settled}}) {
        line->addWidget(labelFor(text, control));
        line->addWidget(control);
    }
    line->addStretch();
    line->addWidget(m_correction);
    static_cast<QBoxLayout &>(*layout()).insertLayout(0, line);
    connect(m_mode, &QComboBox::currentIndexChanged, this, [this] {
        if (m_mode->chosen() >= 0)
            offerDate();
    });
    connect(m_correction, &QCheckBox::clicked, this, [this] { guarded([this] { switchCorrection(); }); });

    offerChoices(*grid, ledger.current, {{"Rodzaj", &CurrentEntry::vatRowKinds}});
    grid->paintCell = [this](CellPaint &cell) {
        if (source.rows()["Debt"].asBoolean() && !cell.selected)
            cell.color = Qt::red;
    };
}

void VatPage::arrange(const EntryLook &look)
{
    const bool otherColumns =
        !m_arranged || look.kind != m_look.kind || look.branches != m_look.branches || look.vatTyped != m_look.vatTyped;
    m_arranged = true;
    const bool plain = look.kind == EntryKind::Sale || look.kind == EntryKind::Purchase;
    const bool typed = look.vatTyped && look.editing;
    setControlReadOnly(*m_mode, look.isLocked());
    m_correction->setVisible(plain || look.books == Books::FullAccounting);
    m_correction->setChecked(look.vatTyped);
    m_correction->setEnabled(look.closed ? !typed : look.editing);
    navigator->setVisible(typed);
    grid->setReadOnly(!typed);
    m_look = look;
    offerDate();
    if (otherColumns)
        grid->setColumns(vatRowColumns(look));
}

/// As soon as a mode that asks for it stands in the box: Tab goes there.
void VatPage::offerDate()
{
    const int mode = m_mode->chosen() < 0 ? m_mode->field()->asInteger() : m_mode->chosen();
    const bool dated = vatMode(mode).date == VatMode::DateOf::Settlement;
    m_settled->setEnabled(dated);
    setControlReadOnly(*m_settled, m_look.isLocked() || !dated);
}

bool VatPage::hasBadDebts() const
{
    const Dataset &rows = m_ledger.tblKsgVat;
    for (int row = 0; row < rows.recordCount(); ++row)
        if (const RowPeek peek(rows, row); rows["Debt"].asBoolean())
            return true;
    return false;
}

/// Bad-debt rows come from printouts and declarations: switching the correction off again can't bring them back.
void VatPage::switchCorrection()
{
    const bool on = m_correction->isChecked();
    m_correction->setChecked(!on); // until the entry says so
    if (m_look.closed) // its rows stand; the box leads to those of later months, in an edit as for a payment
        dataModule<TdtmPlatnosc>().startDocumentEdit();
    if (!m_ledger.tblKsiega.isEditing())
        return;
    if (!on && m_look.closed)
        return grid->setFocus();
    if (on && hasBadDebts()
        && !confirmed("Rozliczenie VAT zawiera naliczone automatycznie korekty podatku VAT ze złych długów. Jeśli po "
                      "dokonaniu korekty zrezygnujesz z niej, te pozycje nie zostaną przywrócone, gdyż tworzą się one "
                      "jedynie przy wydruku rejestru zakupów VAT bądź przygotowywaniu deklaracji VAT. Kontynuować?"))
        return;
    m_ledger.tblKsiega["KorektaVat"] = on;
    if (on)
        grid->setFocus();
}
