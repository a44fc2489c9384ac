#include "pit/windows/prognoza.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "pit/dtmpit.h"
#include "pit/forecast.h"
#include "print/forms/pit/forecast.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/dialogs/okcancel.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSpinBox>

TfrmPrognoza::TfrmPrognoza(QWidget *parent)
    : QDialog(parent), m_base(new QSpinBox), m_year(new QSpinBox), m_growth(new CalcEdit), m_method(new QComboBox),
      m_highlighted(new QCheckBox("Drukuj tylko podświetlonych właścicieli"))
{
    setWindowTitle("Prognoza PIT-5 i PIT-5L");
    addHelpKey(*this, "1106");
    for (QSpinBox *year : {m_base, m_year})
        year->setRange(1, 9999);
    const int year = forecastYear(WorkingDate());
    m_base->setValue(year - 2);
    m_year->setValue(year);
    m_growth->isRate = true;
    m_growth->setToolTip("Przewidywany procent, o jaki dochód w roku prognozy zwiększy się w \r\nstosunku do roku "
                         "poprzedniego.\r\nJeżeli przewidujemy obniżenie dochodu, należy wpisać liczbę ujemną.");
    m_method->addItems({"proporcjonalna", "sezonowa"});
    m_method->setCurrentIndex(IniReadInteger(u"PrognozaPIT", u"Metoda", 1, 0));
    m_highlighted->setChecked(DM().OwnerT.HighlightedOnly());
    m_highlighted->setEnabled(!m_highlighted->isChecked());

    auto *rows = new QFormLayout(this);
    rows->addRow("Na podstawie dochodów osiągniętych w", m_base);
    rows->addRow("Prognoza na", m_year);
    rows->addRow("Zwiększenie dochodu [%]", m_growth);
    rows->addRow("Metoda przybliżenia", m_method);
    rows->addRow(m_highlighted);
    auto *buttons = new OkCancel(
        *this, [this] { print(); }, "&Drukuj");
    connect(buttons->addButton("&Ustaw", QDialogButtonBox::ActionRole), &QPushButton::clicked, this,
            [this] { guarded([this] { set(); }); });
    rows->addRow(buttons);
}

void TfrmPrognoza::print()
{
    IniWriteInteger(u"PrognozaPIT", u"Metoda", 1, m_method->currentIndex());
    ForecastYears years{.base = m_base->value(),
                        .forecast = m_year->value(),
                        .growth = m_growth->value(),
                        .seasonal = m_method->currentIndex() == 1};
    const std::vector<OwnerIncome> owners = incomeForForecast(years, m_highlighted->isChecked());
    constexpr int forecast = 266;
    Printout printout(forecast);
    printout.ownName = windowTitle();
    WriteOwnersPitForecastPage(printout, 1, owners, years);
    accept();
    ShowPrintout(std::move(printout));
}

void TfrmPrognoza::set()
{
    checkTaxPeriods(currentOwner(), m_year->value());
    const FixedAdvance advance = fixedAdvanceFor(currentOwner(), m_base->value(), m_year->value());
    if (!confirmed(QString("Czy chcesz ustawić temu właścicielowi uproszczoną formę odprowadzania zaliczek na podatek "
                           "PIT-5%1 i stałą miesięczną kwotę zaliczki w wysokości %2 PLN?")
                       .arg(advance.linear ? "L" : "", formatAmount(advance.amount))))
        return;
    setFixedAdvance(m_year->value(), advance);
    done(AdvanceSet);
}
