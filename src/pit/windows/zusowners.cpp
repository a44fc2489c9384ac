#include "pit/windows/zusowners.h"

#include "base/formats.h"
#include "base/polish.h"
#include "core/fieldhelpers.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "pit/windows/naliczzus.h"
#include "pit/zusregister.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/namescombo.h"
#include "ui/windows/statuspanels.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QMenu>

static const QString everything = "<Wszystkie>";

TfrmZusOwners::TfrmZusOwners(QWidget *parent)
    : TLPRForm(parent), m_kind(new QComboBox), m_type(new QComboBox), m_dueYear(new QComboBox),
      m_paidYear(new QComboBox), m_unpaid(new QCheckBox("Tylko niezapłacone"))
{
    setObjectName("frmZusOwners");
    Table = &dataModule<TdtmPIT>().tblZUS;
    IniSection = "SkladkiZusWlasciciela";
    HelpTopic = "1107";
    LGrid->setColumns({{"MC", 100, "Miesiąc"},
                       {"Rok", 60},
                       {"Typ", 50},
                       {"Rodzaj", 90},
                       {"ToPay", 110},
                       {"Paid", 110},
                       {"Data", 100},
                       {"DoOdliczenia", 110}});
    m_kind->addItems({everything, "zapłacona", "należna"});
    m_type->addItems({everything, "51", "52", "53"});
    addProperty("Rodzaj", m_kind);
    addProperty("Typ", m_type);
    addProperty("Składki należne z roku", m_dueYear);
    addProperty("Zapłaty z roku", m_paidYear);
    addProperty({}, m_unpaid);
    addButton({.icon = "run-build",
               .hint = "Nalicz składki",
               .click = [this] { computeDue(); },
               .always = true,
               .entry = "&Nalicz składki"});

    QStringList months;
    for (int number = 1; number <= 12; ++number)
        months << MonthName(number);
    auto *type = new NamesCombo(Source, "Typ", {});
    addControl("&Typ składki", type);
    addControl("Składka za &miesiąc", new NamesCombo(Source, "MC", months));
    addFields({{"&rok", "Rok"}});
    addControl("Rodzaj", shownField(Source, "Rodzaj"));
    addFields({{"&Data wpłaty", "Data"},
               {"&Zapłacono", "Paid"},
               {"Do za&płaty", "ToPay"},
               {"Do odli&czenia", "DoOdliczenia"}});
    FirstEntryControl = type;
}

/// The types that this owner pays or has paid.
static QStringList typesOf(const Row &owner)
{
    QList<int> types = contributionTypesOf(owner);
    for (const auto &[type] :
         rowsOf<int>(R"(SELECT DISTINCT "Typ" FROM bin."ZUSOWNER" WHERE "@IOwner"=?1)", {owner["@I"].value()}))
        if (!types.contains(type))
            types << type;
    std::ranges::sort(types);
    return mapped(types, [](int type) { return QString::number(type); });
}

void TfrmZusOwners::FormShow()
{
    BaseCaption = "Składki ZUS " + DM().OwnerT["NazwiskoImie"].asString();
    setWindowTitle(BaseCaption);
    static_cast<NamesCombo *>(FirstEntryControl)->SetItems(typesOf(currentRow(DM().OwnerT)));
    const QDate start = DM().OwnerT["DataStartZus"].asDate();
    const int first = start.year() < 1950 ? 2010 : start.year();
    for (QComboBox *years : {m_dueYear, m_paidYear}) {
        years->clear();
        years->addItem(everything);
        for (int year = first; year <= first + 30; ++year)
            years->addItem(QString::number(year));
    }
    TLPRForm::FormShow();
}

void TfrmZusOwners::followRow()
{
    TLPRForm::followRow();
    if (!Table->active() || (Table->isEmpty() && !Table->isEditing()))
        return;
    const bool payment = ContributionRow((*Table)["Rodzaj"].asInteger()) == ContributionRow::Payment;
    showWithLabel(*entryFields().control("ToPay"), !payment);
    showWithLabel(*entryFields().control("Data"), payment);
    QWidget &paid = *entryFields().control("Paid");
    const auto *rows = static_cast<QFormLayout *>(paid.parentWidget()->layout());
    static_cast<QLabel *>(rows->labelForField(&paid))->setText(payment ? "&Kwota" : "&Zapłacono");
    QWidget &deducted = *entryFields().control("DoOdliczenia");
    const bool comes = deducted.isHidden() && (*Table)["Typ"].asInteger() == HealthInsurance;
    showWithLabel(deducted, (*Table)["Typ"].asInteger() == HealthInsurance);
    if (comes && MainPage->currentWidget() == Pozycja)
        sizeToPage();
    for (const char *field : {"Typ", "MC", "Rok", "Paid", "DoOdliczenia"})
        if (auto *control = Pozycja->findChild<QWidget *>(field))
            setControlReadOnly(*control, !payment);
}

void TfrmZusOwners::computeDue()
{
    if (Table->isEditing())
        return;
    TfrmNaliczZUS(this).exec();
    Table->refresh();
    RecomputeSums();
}

// --- Which rows are shown

void TfrmZusOwners::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    const auto read = [this](QComboBox &box, QStringView key) {
        box.setCurrentIndex(std::max(0, box.findText(IniReadString(IniSection, key, 1, everything))));
    };
    read(*m_kind, u"URodzaj");
    read(*m_type, u"UTyp");
    read(*m_dueYear, u"RokNalezne");
    read(*m_paidYear, u"RokZaplacone");
    m_unpaid->setChecked(IniReadBool(IniSection, u"TylkoNiezap", 1, true));
}

void TfrmZusOwners::WriteFormStatus()
{
    TLPRForm::WriteFormStatus();
    IniWriteString(IniSection, u"URodzaj", 1, m_kind->currentText());
    IniWriteString(IniSection, u"UTyp", 1, m_type->currentText());
    IniWriteString(IniSection, u"RokNalezne", 1, m_dueYear->currentText());
    IniWriteString(IniSection, u"RokZaplacone", 1, m_paidYear->currentText());
    IniWriteBool(IniSection, u"TylkoNiezap", 1, m_unpaid->isChecked());
}

void TfrmZusOwners::AfterCallStatus()
{
    const auto kind = ContributionRow(m_kind->currentIndex() - 1); // below 0: both
    QStringList conditions;
    if (int(kind) >= 0)
        conditions << QString("([Rodzaj]=%1)").arg(int(kind));
    if (m_type->currentIndex() > 0)
        conditions << "([Typ]=" + m_type->currentText() + ")";
    if (m_unpaid->isChecked() && kind != ContributionRow::Payment)
        conditions << "([Saldo]<>0 and [Rodzaj]=1)";
    if (kind != ContributionRow::Payment && m_dueYear->currentIndex() > 0)
        conditions << "([Rodzaj]=0 or [Rok]=" + m_dueYear->currentText() + ")";
    if (kind != ContributionRow::Due && m_paidYear->currentIndex() > 0) {
        const int year = m_paidYear->currentText().toInt();
        conditions << QString(R"(([Rodzaj]=1 or ([Data]>='%1' AND [Data]<='%2')))")
                          .arg(formatDate(QDate(year, 1, 1)), formatDate(QDate(year, 12, 31)));
    }
    Table->PropertiesFilter = conditions.join(" AND ");
}

void TfrmZusOwners::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    const auto show = [this](int panel, const QString &what, const QComboBox &box) {
        StatusBar->setText(panel, box.currentIndex() > 0 ? what + PolishUpperCase(box.currentText()) : QString());
    };
    show(5, "Rodzaj: ", *m_kind);
    show(6, "Typ: ", *m_type);
    show(7, "Składki należne z roku ", *m_dueYear);
    show(8, "Zapłaty z roku ", *m_paidYear);
    StatusBar->setText(9, m_unpaid->isChecked() ? m_unpaid->text() : QString());
}

bool TfrmZusOwners::KeepPostedEntryVisible()
{
    const QzTable &row = *Table;
    bool lifted = false;
    const auto lift = [&](QComboBox &box, bool hides) {
        if (box.currentIndex() > 0 && hides) {
            box.setCurrentIndex(0);
            lifted = true;
        }
    };
    lift(*m_kind, row["Rodzaj"].asInteger() != m_kind->currentIndex() - 1);
    lift(*m_type, row["Typ"].asString() != m_type->currentText());
    if (ContributionRow(row["Rodzaj"].asInteger()) == ContributionRow::Due) {
        lift(*m_dueYear, row["Rok"].asString() != m_dueYear->currentText());
        return lifted;
    }
    lift(*m_paidYear, QString::number(row["Data"].asDate().year()) != m_paidYear->currentText());
    if (m_unpaid->isChecked()) {
        m_unpaid->setChecked(false);
        lifted = true;
    }
    return lifted;
}
