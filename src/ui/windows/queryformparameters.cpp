/*
 * Keeps what the user sets for a query: the period, the selection and whatever a window adds to
 * the filter panel. The values live in two places, the single row of `tblU` and the named controls
 * not bound to it, and both are handled together when the dialog is cancelled, saved or restored.
 * The period passes from `OkresBox` through OkresComboChange into DataOd and DataDo.
 * makeFilterPanel has to run first, since the rest relies on `UPanel` and `OkresBox`.
 */
#include "base/formats.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/settings.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/periodbox.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/queryform.h"
#include <QFormLayout>
#include <QPushButton>
#include <QSpinBox>

// The query window: its parameters, the dialog in which the user sets them, and where they are kept.

namespace {

/// A control of the filter panel that is kept under its name, with its value now.
struct KeptControl {
    // The object name is also the key in the settings, so renaming a control loses its stored
    // value.
    QString name;
    QVariant value;
    // Holds a plain pointer to the control, so it may be called only while the panel exists.
    std::function<void(const QVariant &value)> set;
};

/// Controls bound to the parameter record are kept with it, and those without a name not at all.
QList<KeptControl> keptControls(const QWidget &panel)
{
    QList<KeptControl> kept;
    // The search goes through all levels, so controls inside nested groups are found too.
    for (QWidget *control : panel.findChildren<QWidget *>()) {
        const QString name = control->objectName();
        if (name.isEmpty() || dynamic_cast<DBControl *>(control))
            continue;
        // A list is kept by position, not by text: reordering its items changes what a stored
        // number selects. Named controls of a type not tested here are skipped.
        if (auto *combo = qobject_cast<QComboBox *>(control))
            kept.append({name, combo->currentIndex(), [=](const QVariant &v) { combo->setCurrentIndex(v.toInt()); }});
        else if (auto *number = qobject_cast<QSpinBox *>(control))
            kept.append({name, number->value(), [=](const QVariant &v) { number->setValue(v.toInt()); }});
        else if (auto *button = qobject_cast<QAbstractButton *>(control); button && button->isCheckable())
            kept.append({name, button->isChecked(), [=](const QVariant &v) { button->setChecked(v.toBool()); }});
        else if (auto *group = qobject_cast<RadioBox *>(control))
            kept.append({name, group->chosen(), [=](const QVariant &v) { group->choose(v.toInt()); }});
        else if (auto *date = qobject_cast<QzDateEdit *>(control))
            kept.append({name, date->date(), [=](const QVariant &v) { date->setDate(v.toDate()); }});
    }
    return kept;
}

void write(IniFile &ini, const QString &section, const QString &key, const QVariant &value)
{
    // The cases must match those in `read`, which picks its reader by the same types.
    switch (value.typeId()) {
    case QMetaType::Int:
        return ini.write(section, key, value.toInt());
    case QMetaType::Bool:
        return ini.write(section, key, value.toBool());
    case QMetaType::Double:
        return ini.write(section, key, value.toDouble());
    case QMetaType::QDate:
        return ini.write(section, key, value.toDate());
    default:
        return ini.write(section, key, value.toString());
    }
}

/// What is stored under the key, in the type of `byDefault`.
QVariant read(const IniFile &ini, const QString &section, const QString &key, const QVariant &byDefault)
{
    // `byDefault` is the present value at the call sites, so a key that isn't stored leaves the
    // field or control as it is.
    switch (byDefault.typeId()) {
    case QMetaType::Int:
        return ini.readInteger(section, key, byDefault.toInt());
    case QMetaType::Bool:
        return ini.readBool(section, key, byDefault.toBool());
    case QMetaType::Double:
        return ini.readFloat(section, key, byDefault.toDouble());
    case QMetaType::QDate:
        return ini.readDate(section, key, byDefault.toDate());
    default:
        return ini.readString(section, key, byDefault.toString());
    }
}

/// A field of the parameter record as it is stored: -1 stands for an empty number. Nothing for what is not kept.
QVariant storedValue(const Field &field)
{
    // An invalid result makes both saving and restoring pass over the field.
    if (field.kind() != Field::Kind::Data)
        return {};
    switch (field.type()) {
    case FieldType::Text:
        return field.asString();
    case FieldType::Smallint:
    case FieldType::Integer:
        // A genuine -1 can't be told from an empty number and comes back as empty.
        return field.isNull() ? -1 : field.asInteger();
    case FieldType::Boolean:
        return field.asBoolean();
    case FieldType::Currency:
        return field.asFloat();
    case FieldType::Date:
        return field.asDate();
    default:
        return {};
    }
}

void setStored(Field &field, const QVariant &value)
{
    // Only a whole number counts as the marker: a Currency field holding -1 arrives as a Double
    // and keeps its value.
    const bool empty = value.typeId() == QMetaType::Int && value.toInt() == -1;
    field.setValue(empty ? QVariant() : value);
}

} // namespace

void T_frmQueryForm::makeFilterPanel()
{
    UPanel = new QWidget(this);
    UPanel->hide();
    m_properties = new QFormLayout(UPanel);
    OkresBox = new PeriodBox("Data wystawienia", nullptr, PeriodBox::DatesOfYear);
    // The flag is read at each change, so a window can raise it just while it sets the period
    // itself.
    OkresBox->onChange = [this] {
        if (!PeriodEventsOff)
            OkresComboChange();
    };
    // The box was made without a parent; adding the row puts it under `UPanel`, where filterDialog
    // looks for period boxes.
    m_properties->addRow(OkresBox);
    auto *selection = new DBRadioGroup(Parameters, "Selekcja", "Selekcja", {"Wszystkie", "Podświetlone"});
    selection->setToolTip("Podświetlone: Ctrl+\nWszystkie: Ctrl-");
    m_properties->addRow(selection);
}

void T_frmQueryForm::setParameter(const QString &field, const QVariant &value)
{
    // If the record is already being edited, as in filterDialog and RestoreParameters, whoever
    // began the edit also ends it. Posting here would put the value beyond the reach of Anuluj.
    const bool editing = tblU.isEditing();
    if (!editing)
        tblU.edit();
    tblU[field].setValue(value);
    if (!editing)
        tblU.post();
}

// --- The period ------------------------------------------------------------------------------------------------------

void T_frmQueryForm::OkresComboChange()
{
    const ChosenPeriod period = OkresBox->period();
    setParameter("DataOd", period.from);
    setParameter("DataDo", period.to);
}

QString T_frmQueryForm::PeriodText() const
{
    const ChosenPeriod period = OkresBox->period();
    if (period.kind == Everything)
        return {};
    // A free range is read from the record, so it shows the dates that were last set there.
    if (period.kind == FromTo)
        return formatDate(tblU["DataOd"].asDate()) + " - " + formatDate(tblU["DataDo"].asDate());
    // For a month, `kind` is its number: kind 3 with year 2024 gives "MARZEC 2024".
    const QString name = period.kind == WholeYear ? "Cały rok" : MonthName(period.kind);
    return PolishUpperCase(name + ' ' + QString::number(period.year));
}

// --- The properties dialog -------------------------------------------------------------------------------------------

/// Leaving it with Anuluj puts everything back.
void T_frmQueryForm::filterDialog()
{
    // F4 calls this directly, not through the action, so the action's state has to be asked here.
    if (!FilterAllowed || !m_filter->isEnabled())
        return;
    // Cancelling the record restores only what is bound to it. Unbound controls and period boxes
    // need their own copies, taken before the dialog opens.
    const QList<KeptControl> controls = keptControls(*UPanel);
    QList<std::pair<PeriodBox *, ChosenPeriod>> periods;
    for (PeriodBox *box : UPanel->findChildren<PeriodBox *>())
        periods.append({box, box->period()});

    // The record stays in editing while the dialog is open, so setParameter only writes into it
    // and nothing is posted before OK.
    tblU.edit();
    PanelDialog dialog("Właściwości", *UPanel, this, HelpTopic);
    dialog.ListsCanBeEmpty = true;
    dialog.setWindowIcon(m_filter->icon());
    dialog.onOk = [&] {
        for (const auto &[box, before] : periods) {
            box->period(); // a wrong date keeps it open
            if (box->onChange)
                box->onChange(); // the date being typed counts too
        }
        // Posted last, so that the record includes the dates written by the onChange calls, and a
        // refused date leaves it open for correction or Anuluj.
        tblU.post();
    };
    QPushButton *defaults = dialog.addButton("Do&myślne");
    defaults->setToolTip("Ustaw domyślny filtr");
    connect(defaults, &QPushButton::clicked, &dialog, [&] {
        if (userAgrees("Przywrócić domyślne ustawienia parametrów?"))
            DefaultParameters();
        dialog.okButton->click();
    });
    if (dialog.Execute() != PanelDialog::Ok) {
        for (const KeptControl &control : controls)
            control.set(control.value);
        for (const auto &[box, before] : periods)
            box->setPeriod(before);
        // Must follow the setters: a change event from them may write dates into the record, and
        // this drops those as well. After an earlier cancel, setParameter would post them.
        return tblU.cancel();
    }
    // Compared with the last run, not with the value before the dialog, so a selection that was
    // changed and changed back asks for nothing.
    if (tblU["Selekcja"].asInteger() != SelectionAtLastRun)
        DataChanged = true;
    AfterFilterChange();
    UpdateCaption();
    UpdateButtons();
}

void T_frmQueryForm::DefaultParameters()
{
    // Works inside the properties dialog, where the edit is already open, and outside it, where
    // each value is posted at once. The period is left alone.
    setParameter("Uporzadkowanie", 0);
    setParameter("Selekcja", 0);
    // The field and the marker in the grid go together; otherwise the title would show an order
    // that the next query doesn't use.
    SortField.clear();
    FGrid->setSortMarker({}, Qt::AscendingOrder);
}

// --- What is kept ----------------------------------------------------------------------------------------------------

void T_frmQueryForm::SaveParameters()
try {
    // Ends an edit still in progress, so that its values are saved too.
    tblU.finishEdit();
    const ChosenPeriod period = OkresBox->period();
    userIni(1).update([&](IniFile &ini) {
        // The prefix is put before field names only; control names and the two period keys go
        // without it.
        for (const auto &field : tblU.fields())
            if (const QVariant value = storedValue(*field); value.isValid())
                write(ini, IniSection, ParameterKeyPrefix() + field->name(), value);
        for (const KeptControl &control : keptControls(*UPanel))
            write(ini, IniSection, control.name, control.value);
        // Stored counting from zero: kind 3 is written as 2, and RestoreParameters adds the 1
        // again.
        ini.write(IniSection, u"OkresCombo", period.kind - 1);
        ini.write(IniSection, u"YearSpinEdit", period.year);
    });
} catch (const Error &) {
    // A failed save ends in this warning and doesn't stop the caller.
    WarningMsg("Wystąpił błąd podczas zapisu ustawień filtrów do pliku.");
}

/// A month without a year, or everything with one, was never chosen: then everything shows.
void T_frmQueryForm::RestoreParameters()
{
    const IniFile &ini = userIni(1).read();
    // One edit spans the whole restore, so OkresComboChange below writes into it without posting
    // by itself.
    tblU.edit();
    // The present value supplies both the type to read and the default. An empty number passes
    // through as -1 and becomes empty again.
    for (const auto &field : tblU.fields())
        if (const QVariant value = storedValue(*field); value.isValid())
            setStored(*field, read(ini, IniSection, ParameterKeyPrefix() + field->name(), value));
    for (const KeptControl &control : keptControls(*UPanel))
        control.set(read(ini, IniSection, control.name, control.value));

    // Comes after the fields, because a free range takes its dates from the record just restored.
    // With nothing stored, -1 + 1 gives kind 0, which the next test rejects.
    ChosenPeriod period{ini.readInteger(IniSection, u"OkresCombo", -1) + 1,
                        ini.readInteger(IniSection, u"YearSpinEdit"), tblU["DataOd"].asDate(), tblU["DataDo"].asDate()};
    // The year must be 0 exactly when the kind is Everything: kind 3 with year 0 is dropped, and
    // so is Everything with 2024.
    if (period.kind < 1 || period.kind > Everything || (period.year == 0) != (period.kind == Everything))
        period = {};
    OkresBox->setPeriod(period);
    // Called explicitly, so the dates follow the period even while PeriodEventsOff silences the
    // box.
    OkresComboChange();
    tblU.post();
}
