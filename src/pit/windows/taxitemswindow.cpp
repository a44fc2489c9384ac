#include "pit/windows/taxitemswindow.h"

#include "base/dates.h"
#include "base/polish.h"
#include "core/fieldhelpers.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/windows/statuspanels.h"
#include <QComboBox>
#include <QKeyEvent>

TaxItemsWindow::TaxItemsWindow(TaxKind settlement, QWidget *parent)
    : TLPRForm(parent), m_settlement(settlement), m_period(new QComboBox), m_firm(new QComboBox)
{
    const bool lumpSum = settlement == TaxKind::Pit28;
    Table = &dataModule<TdtmPIT>().itemsOf(settlement);
    IniSection = lumpSum ? "PozPIT28" : "PozPIT5";
    HelpTopic = lumpSum ? "1104" : "1101";
    CanInsert = CanDelete = CanDeleteHighlighted = false;
    ViewEntryTitle = lumpSum ? "Przychody z firmy" : "Dochody z firmy";
    if (lumpSum)
        LGrid->setColumns({{"Firma", 220},
                           {"Rodzaj", 90},
                           {"Udzial", 60},
                           {"Okres", 110},
                           {"F_razem", 110, "Firma"},
                           {"W_razem", 110, "Udział"},
                           {"Wpisany", 70}});
    else
        LGrid->setColumns({{"Firma", 220},
                           {"Udzial", 60},
                           {"Okres", 110},
                           {"F_przychod", 110, "Przychód"},
                           {"F_koszty", 110, "Koszty"},
                           {"W_dochod", 110, "Dochód wg udz."},
                           {"W_strata", 110, "Strata wg udz."},
                           {"Remanent", 80},
                           {"Wpisany", 70}});
    m_period->addItems({"aktualny miesiąc", "narastająco"});
    addProperty("Okres", m_period);
    addProperty("Firma", m_firm);
    m_firm->addItem("WSZYSTKIE");
    m_fromBooks = addButton(
        {.icon = "edit-undo", .hint = "Kwoty z ksiąg firmy w miejsce wpisanych", .click = [this] { takeFromBooks(); }});
    makeEntry();
}

void TaxItemsWindow::makeEntry()
{
    const auto shown = [this](const char *label, const char *field) {
        QWidget *control = shownField(Source, field);
        addControl(label, control);
    };
    shown("Firma", "Firma");
    shown("Okres", "Okres");
    shown("od", "Od");
    shown("do", "Do");
    shown("Udział %", "Udzial");
    shown("Przychody z", "Rodzaj");
    if (m_settlement != TaxKind::Pit28) {
        addControl({},
                   amountsBlock(entryFields(), Source, "Dochód/strata", {"ogółem", "wg udziału"},
                                {{"Przychód", {"F_przychod", "=W_przychod"}},
                                 {"Koszty", {"F_koszty", "=W_koszty"}},
                                 {"Dochód", {"=F_dochod", "=W_dochod"}},
                                 {"Strata", {"=F_strata", "=W_strata"}}}));
        return;
    }
    const auto byRate = [this](const QString &title, const QString &mark, const QString &whose) {
        QList<AmountsLine> lines;
        const auto add = [&](const QString &label, const QString &mark, const QString &ending) {
            lines << AmountsLine{label, {mark + whose + '_' + ending, mark + whose + "A_" + ending}};
        };
        for (const char *rate : {"3,0%", "5,5%", "8,5%", "10%", "17%", "20%"})
            add(rate, mark, 'p' + QString::number(lines.size() + 1));
        add("Razem", "=", "razem");
        return amountsBlock(entryFields(), Source, title, {"ewid.", "art.17"}, lines);
    };
    addControl({},
               beside(byRate("Przychód według stawki", "", "F"),
                      byRate("Przychód przypadający na podatnika według stawki", "=", "W")));
}

const QzTable &TaxItemsWindow::declaration() const
{
    return dataModule<TdtmPIT>().rowsOf(m_settlement);
}

void TaxItemsWindow::FormShow()
{
    const Row row = currentRow(declaration());
    BaseCaption = QString(m_settlement == TaxKind::Pit28       ? "Przychody do PIT28 - "
                              : m_settlement == TaxKind::Pit5L ? "Dochody do PIT5L - "
                                                               : "Dochody do PIT5 - ")
        + MonthName(row["Miesiac"].asInteger() + 1) + ' ' + row["Rok"].asString();
    setWindowTitle(BaseCaption);
    m_firm->clear();
    m_firm->addItem("WSZYSTKIE", 0);
    for (const IncomeSource &source : sourcesOf(currentOwner()))
        m_firm->addItem(source.name, source.firm);
    TLPRForm::FormShow();
}

void TaxItemsWindow::followRow()
{
    TLPRForm::followRow();
    m_fromBooks->setEnabled(Table->active() && !Table->isEditing() && (*Table)["Wpisany"].asBoolean());
}

void TaxItemsWindow::takeFromBooks()
{
    dataModule<TdtmPIT>().takeFromBooks(*Table);
}

bool TaxItemsWindow::FormKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_G || !key.modifiers().testFlag(Qt::ControlModifier))
        return TLPRForm::FormKeyDown(key);
    close(); // back to the records
    return true;
}

void TaxItemsWindow::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    if (m_fromBooks->isEnabled())
        addEntry(*GridPopupMenu, "Kwoty z ksiąg firmy", [this] { takeFromBooks(); });
}

void TaxItemsWindow::AfterCallStatus()
{
    const Row row = currentRow(declaration());
    Table->PropertiesFilter = QString("([Rok]=%1)AND([Miesiac]%2%3)")
                                  .arg(row["Rok"].asInteger())
                                  .arg(m_period->currentIndex() == 1 ? "<=" : "=")
                                  .arg(row["Miesiac"].asInteger());
    if (m_settlement != TaxKind::Pit28)
        Table->PropertiesFilter += m_settlement == TaxKind::Pit5L ? "AND([@PIT5L]=True)" : "AND([@PIT5L]=False)";
    if (const int firm = m_firm->currentData().toInt())
        Table->PropertiesFilter += QString("AND([@IFirma]=%1)").arg(firm);
}

void TaxItemsWindow::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    StatusBar->setText(5, "Okres: " + PolishUpperCase(m_period->currentText()));
    StatusBar->setText(6, "Firma: " + PolishUpperCase(m_firm->currentText()));
}

QString TaxItemsWindow::shownSum(const Field &field, Currency sum) const
{
    return field.name() == "Udzial" ? QString() : TLPRForm::shownSum(field, sum);
}
