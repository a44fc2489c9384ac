#include "firms/windows/owners.h"

#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "firms/dtmowners.h"
#include "registration/windows/commands.h"
#include "taxinfo/windows/infopodatki.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/windows/statuspanels.h"
#include <QKeyEvent>
#include <QMenu>

QList<OwnerCommand> &ownerCommands()
{
    static QList<OwnerCommand> commands;
    return commands;
}

TfrmOwners::TfrmOwners(QWidget *parent)
    : TLPRForm(parent), m_currentFirmOnly(new QCheckBox("&Tylko właściciele aktualnej firmy"))
{
    dataModule<TdtmOwners>();
    setObjectName("frmOwners");
    HelpTopic = "307";
    Table = &DM().OwnerT;
    IniSection = "Owner";
    DocumentWindowCode = "OWN";
    DefaultSearchField = "Nazwisko";
    IndexLocked = true;
    EnterTurnsPages = true;
    LGrid->setColumns({{"Nazwisko", 260}, {"Imię", 180}});
    m_currentFirmOnly->setToolTip("Właściciele aktualnej firmy / Wszyscy (ShiftF4)");
    addProperty({}, m_currentFirmOnly);
    for (const OwnerCommand &command : ownerCommands()) {
        if (command.onlyInPrintMenu)
            continue;
        m_commands.emplaceBack(
            command,
            addButton({.icon = command.icon, .hint = command.hint, .click = [this, command] { command.run(*this); }}));
    }
    makeEntry();
}

void TfrmOwners::FormShow()
{
    Table->BeforePostConfirmation = true;
    TLPRForm::FormShow();
    dataModule<TdtmOwners>().tblPitType.EnsureOpen();
    dataModule<TdtmOwners>().tblPit28Type.EnsureOpen();
}

void TfrmOwners::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::AfterScroll)
        showTaxPageOfOwner();
    TLPRForm::tableMessage(table, message);
}

// --- What other modules offer

void TfrmOwners::enableCommands()
{
    const bool chosen = Table->active() && !Table->isEmpty() && !Table->isEditing();
    for (const auto &[command, button] : m_commands) {
        button->setEnabled(chosen && command.enabled());
        QString caption = command.caption;
        QString hint = command.hint;
        if (button->isEnabled())
            command.refine(caption, hint);
        else if (const QString why = chosen ? command.whyNot() : QString(); !why.isEmpty())
            hint += "\n\n" + why;
        button->setText(caption);
        if (command.icon.isEmpty())
            button->setIconText(caption.remove(u'&'));
        button->setToolTip(hint);
    }
}

void TfrmOwners::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    for (const auto &[command, button] : m_commands)
        if (button->isEnabled())
            addEntry(*GridPopupMenu, button->text(), [this, command = command] { command.run(*this); });
}

void TfrmOwners::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    addOwnerForms(*PrintMenu, *this);
    addEntry(*PrintMenu->addMenu("Dla &biur rachunkowych"), "&Informacja o podatkach i ZUS", [this] {
        prepareNotesForOwners(this);
    })->setEnabled(!Table->isEmpty() && !Table->isEditing());
    for (const OwnerCommand &command : ownerCommands())
        if (command.onlyInPrintMenu)
            addEntry(*PrintMenu, command.caption, [this, command] {
                command.run(*this);
            })->setEnabled(!Table->isEmpty() && !Table->isEditing() && command.enabled());
}

// --- The pages

void TfrmOwners::showFirstPages()
{
    TLPRForm::showFirstPages();
    showTaxPageOfOwner();
}

void TfrmOwners::showTaxPageOfOwner()
{
    const IncomeKinds income = OwnerIncomeKinds((*Table)["@I"].asInteger());
    const QSignalBlocker quiet(m_taxes);
    if (income.byIncome || income.lumpSum)
        m_taxes->setCurrentIndex(income.byIncome ? 0 : 1);
}

void TfrmOwners::showTaxPeriods()
{
    SetActivePage(Pozycja);
    m_tabs->setCurrentIndex(m_tabs->count() - 1);
    m_taxes->setCurrentIndex(0);
    m_taxes->currentWidget()->findChild<DataGrid *>()->setFocus();
}

// --- What the controls allow

void TfrmOwners::followRow()
{
    const QzTable &owner = *Table;
    SetPageReadOnly("Z ", owner["@ZOps"].asInteger() != OwnResidence);
    SetPageReadOnly("K ", owner["@KOps"].asInteger() != OwnMail);
    for (const char *base : {"Podstawa E-R", "Podstawa C-W", "Podstawa Zdr"})
        entryFields().control(base)->setEnabled(owner["PStInd"].asBoolean());
    const bool keepsRegister = owner["EwidencjaSkladekZUS"].asBoolean();
    entryFields().control("ZusDataZapl")->setEnabled(!keepsRegister);
    entryFields().control("CzyZUS53")->setEnabled(keepsRegister);
    entryFields().control("DataStartZus")->setEnabled(keepsRegister);
    m_scale->setEnabled(!owner["PIT5L"].asBoolean());
    enableCommands();
}

void TfrmOwners::SetPageReadOnly(const QString &prefix, bool readOnly)
{
    const AddressPage &page = m_addressPages[prefix];
    if (page.chooser->isEnabled() != readOnly)
        return;
    page.chooser->setEnabled(!readOnly);
    for (QWidget *control : page.fields->findChildren<QWidget *>())
        if (dynamic_cast<DBControl *>(control))
            setControlReadOnly(*control, readOnly);
}

void TfrmOwners::askAboutRegister()
{
    Field &keepsRegister = (*Table)["EwidencjaSkladekZUS"];
    if (Table->isEditing() && keepsRegister.asBoolean()
        && !confirmed(
            "UWAGA! Włączenie parametru \"Ewidencja składek\" spowoduje konieczność ręcznego wpisywania wpłat "
            "składek ZUS do programu. W razie wątpliwości zajrzyj do instrukcji - rozdział \"Ewidencja "
            "składek ZUS\". Czy na pewno chcesz zaznaczyć ten parametr?"))
        keepsRegister = false;
}

// --- All owners, or those of the current firm

void TfrmOwners::ReadFormStatus()
{
    m_currentFirmOnly->setChecked(IniReadBool(IniSection, u"UOWN", 1, false));
    TLPRForm::ReadFormStatus();
    Table->setIndexFieldNames("Nazwisko;Imię");
}

void TfrmOwners::WriteFormStatus()
{
    IniWriteBool(IniSection, u"UOWN", 1, m_currentFirmOnly->isChecked()); // there is one order only
}

void TfrmOwners::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    auto *order = UPanel->findChild<QComboBox *>("IndexCombo");
    order->clear();
    order->addItem("Nazwisko i imię");
}

void TfrmOwners::AfterCallStatus()
{
    QStringList owners;
    for (const int owner : shareholdersOf(session().firm().number))
        owners << QString("([@I]=%1)").arg(owner);
    Table->PropertiesFilter = !m_currentFirmOnly->isChecked() ? QString()
        : owners.isEmpty()                                    ? "[@I]=-1"
                                                              : owners.join("OR");
}

void TfrmOwners::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    StatusBar->setText(5,
                       m_currentFirmOnly->isChecked() ? PolishUpperCase(m_currentFirmOnly->text().remove(u'&')) : "");
}

bool TfrmOwners::LGridKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F4 || !isOnly(key, Qt::ShiftModifier))
        return TLPRForm::LGridKeyDown(key);
    m_currentFirmOnly->toggle();
    ApplyFilters();
    return true;
}

/// He may have no share in the current firm yet.
bool TfrmOwners::KeepPostedEntryVisible()
{
    if (!m_currentFirmOnly->isChecked() || shareholdersOf(session().firm().number).contains((*Table)["@I"].asInteger()))
        return false;
    m_currentFirmOnly->setChecked(false);
    return true;
}
