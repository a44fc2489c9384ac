/*
 * Adds to the shared dBase import a box that names the source field holding a bank account, and
 * writes that account for the firms it imports. For a record, readRecord notes the account and the
 * row count, and rowStored uses both once the firm is stored, editing or appending the account row
 * "Główny". The chosen field name is read from the settings in the constructor and goes back
 * through writeSettings.
 */
#include "firms/windows/firmimport.h"

#include "core/exceptions.h"
#include "core/messages.h"
#include "data/dm.h"
#include "engine/values.h"
#include "ui/files/fieldjoins.h"
#include <QComboBox>
#include <QScopedValueRollback>

TFImportDbfF::TFImportDbfF(QWidget *parent) : TImportDbfF(DM().FirmT, parent), m_accountField(new QComboBox)
{
    asIfTyped = true;
    m_accountField->setEditable(true);
    Joins->addOwnJoin(m_accountField, "Rachunek bank.");

    // Set before the list is filled, because fillAccountFields carries over whatever text stands
    // in the box.
    m_accountField->setEditText(SettingsFile.read().readString(Section, u"RachunekBankowy"));
    fillAccountFields();
    connect(Joins, &FieldJoins::sourcesChanged, this, &TFImportDbfF::fillAccountFields);
    connect(Joins, &FieldJoins::allParted, m_accountField, &QComboBox::clearEditText);
}

void TFImportDbfF::fillAccountFields()
{
    // Clearing the list can also clear the text, so it is taken first. A name that is not among
    // the sources gives index -1, and setEditText then puts it back as typed.
    const QString chosen = m_accountField->currentText();
    m_accountField->clear();
    m_accountField->addItems(Joins->sources());
    m_accountField->setCurrentIndex(m_accountField->findText(chosen));
    m_accountField->setEditText(chosen);
}

void TFImportDbfF::writeSettings(IniFile &ini) const
{
    TImportDbfF::writeSettings(ini);
    ini.write(Section, u"RachunekBankowy", m_accountField->currentText());
}

std::optional<ImportDialog::Existing> TFImportDbfF::askExisting(int count)
{
    const QString question =
        "W oknie " + Table.outTableName() + " jest już " + QString::number(count) + " pozycji. Kontynuować?";
    if (!confirmed(question))
        return {};
    return Existing::Stay;
}

void TFImportDbfF::readRecord(int record)
{
    TImportDbfF::readRecord(record);
    m_firmsBefore = Table.recordCount();
    // Blanks alone count as no field: the account stays empty and rowStored returns at once.
    const QString field = m_accountField->currentText().trimmed();
    m_account = field.isEmpty() ? QString() : plainText(sourceValue(field));
}

/// The accounts follow the firms. These stand on the new one, unless it is one that the user's group may not see.
void TFImportDbfF::rowStored()
{
    if (m_account.isEmpty())
        return;
    const QString without = "Firma została dodana bez rachunku bankowego";
    if (Table.recordCount() == m_firmsBefore)
        throw Error(without);
    QzTable &accounts = DM().BankAccT;
    accounts.EnsureOpen();
    const FilteredMeanwhile all(accounts, {});
    // Both flags return to their former values when the method ends, also when an error leaves it.
    const QScopedValueRollback unasked(accounts.BeforePostConfirmation, false);
    const QScopedValueRollback dropped(accounts.BeforeCancelConfirmation, false);
    try {
        // A row already named "Główny" is edited, so that the firm does not get a second one.
        accounts.Locate("Nazwa", {"Główny"}) ? EditWithRetry(accounts) : accounts.append();
        accounts["Nazwa"] = "Główny";
        accounts["Konto"] = m_account;
        PostWithFieldCheck(accounts);
    } catch (const Error &error) {
        accounts.cancel();
        throw Error(without + " (" + Table["Nazwa"].asString() + "). " + translateError(error).text);
    }
}
