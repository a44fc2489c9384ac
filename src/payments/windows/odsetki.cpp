#include "payments/windows/odsetki.h"

#include "base/clock.h"
#include "base/formats.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

TfrmOdsetkiN::TfrmOdsetkiN(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TdtmPlatnosc>().tblOdsetki, "OdsetkiN", "odsetki", {});
    IniKind = 2;
    LGrid->setColumns({{"Od", 90}, {"Do", 90}, {"Wartość %", 90}, {"@Rodzaj", 120, "Rodzaj"}});

    addControl("Od d&nia", new QzDBDate(Source, "Od"));
    addControl("&Do dnia", new QzDBDate(Source, "Do"));
    addControl("&Wartość (% w skali roku)", new CalcEdit(Source, "Wartość %"));
    addControl("&Rodzaj", new QzDBComboBox(Source, "@Rodzaj"));
}

TfrmCalcOdsetki::TfrmCalcOdsetki(QWidget *parent)
    : QDialog(parent), m_kind(new QComboBox), m_amount(new CalcEdit), m_due(new QzDateEdit), m_paid(new QzDateEdit),
      m_days(new QLabel), m_rate(new QLabel), m_interest(new QLabel), m_total(new QLabel)
{
    setWindowTitle("Kalkulator odsetkowy");
    m_kind->addItems({"Ustawowe", "Podatkowe"});
    m_due->setDate(Clock::today());
    m_paid->setDate(Clock::today());

    auto *rows = new QFormLayout(this);
    rows->addRow("&Rodzaj odsetek:", m_kind);
    rows->addRow("&Kwota:", m_amount);
    rows->addRow("&Termin płatności:", m_due);
    rows->addRow("&Data zapłaty:", m_paid);
    rows->addRow("Dni zwłoki:", m_days);
    rows->addRow("Ostatnia stawka:", m_rate);
    rows->addRow("Odsetki:", m_interest);
    rows->addRow("Razem do zapłaty:", m_total);
    auto *buttons = new QDialogButtonBox;
    QPushButton *close = buttons->addButton("&Zamknij", QDialogButtonBox::RejectRole);
    stopsEnter(*close);
    rows->addRow(buttons);

    const auto changed = [this] { guarded([this] { compute(); }); };
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_kind, &QComboBox::currentIndexChanged, this, changed);
    connect(m_amount, &QLineEdit::editingFinished, this, changed);
    m_due->onChange = m_paid->onChange = changed;
    for (QWidget *field : std::initializer_list<QWidget *>{m_kind, m_amount, m_due, m_paid})
        field->installEventFilter(this);
    addHelpKey(*this, "odsetki");
    m_amount->setFocus();
    compute();
}

/// Enter goes from field to field, and only then closes.
bool TfrmCalcOdsetki::eventFilter(QObject *field, QEvent *event)
{
    return event->type() == QEvent::KeyPress
        && enterKey(static_cast<QWidget &>(*field), static_cast<QKeyEvent &>(*event));
}

void TfrmCalcOdsetki::compute()
{
    const InterestRules rules = dataModule<TdtmPlatnosc>().interestRulesOf(InterestKind(m_kind->currentIndex()));
    const QDate due = m_due->date(), paid = m_paid->date();
    const InterestRate *first = rateOn(rules.rates, due.addDays(1)), *last = rateOn(rules.rates, paid);
    const Currency interest = CalcLateInterest(rules, m_amount->value(), due, paid);
    const int days = DaysLate(due, paid, rules.freeDays);
    m_days->setText(QString::number(days));
    // Rates change several times a year: who sees since when the last one holds knows whether a newer one is missing.
    m_rate->setText(last ? formatAmount(last->percent) + "% od " + formatDate(last->from) : QString());
    const bool known = (first && last) || days == 0;
    m_interest->setText(known ? formatMoney(interest) : "brak stawki na te dni (okno ODSETKI)");
    m_total->setText(known ? formatMoney(m_amount->value() + interest) : QString());
}
